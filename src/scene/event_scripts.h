// The scripts that an instance or a whole universe runs when something happens to it.
#pragma once

#include "scene/node_ref.h"

#include <algorithm>
#include <array>
#include <vector>

namespace qorin {

class QorScript;

enum class SceneEvent { Load, Click, MouseDown, MouseUp, MouseOver, MouseOut, ActionRefresh, Count };

class EventScripts {
public:
    explicit EventScripts(Refresher& user)
        : scripts_{{NodeRef<QorScript>(user), NodeRef<QorScript>(user), NodeRef<QorScript>(user),
                    NodeRef<QorScript>(user), NodeRef<QorScript>(user), NodeRef<QorScript>(user),
                    NodeRef<QorScript>(user)}}
    {
        static_assert(std::tuple_size_v<decltype(scripts_)> == static_cast<std::size_t>(SceneEvent::Count));
    }

    NodeRef<QorScript>& operator[](SceneEvent event) { return scripts_[static_cast<std::size_t>(event)]; }
    const NodeRef<QorScript>& operator[](SceneEvent event) const
    {
        return scripts_[static_cast<std::size_t>(event)];
    }

    // Whether there is one for any of them.
    bool hasAny(const std::vector<SceneEvent>& events) const
    {
        return std::any_of(events.begin(), events.end(),
                           [&](SceneEvent event) { return (*this)[event].getItem(); });
    }

    auto begin() { return scripts_.begin(); }
    auto end() { return scripts_.end(); }
    auto begin() const { return scripts_.begin(); }
    auto end() const { return scripts_.end(); }

private:
    std::array<NodeRef<QorScript>, 7> scripts_;
};

} // namespace qorin
