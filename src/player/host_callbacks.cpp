#include "player/host_callbacks.h"

#include "core/encoding.h"

namespace qorin {

namespace {
Str textOrEmpty(const char* text) { return text ? textFromOutside(text) : Str(); }
} // namespace

HostCallbacks::HostCallbacks(void* hostWindow, QorinEventCallback event, QorinTextCallback text,
                             const char* startText)
    : hostWindow_(hostWindow),
      event_(event),
      text_(text),
      startText_(textOrEmpty(startText))
{
}

void HostCallbacks::signal(const Str& eventText)
{
    if (event_)
        event_(hostWindow_, eventText.c_str());
}

Str HostCallbacks::askText()
{
    Str answer;
    return text_ ? textOrEmpty(text_(this, &answer)) : answer;
}

} // namespace qorin
