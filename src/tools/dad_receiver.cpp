#include "tools/dad_receiver.h"

#include <algorithm>
#include <vector>

namespace qorin {

namespace {

std::vector<DADReceiver*>& receivers()
{
    static std::vector<DADReceiver*> all;
    return all;
}

} // namespace

DADReceiver::DADReceiver() { receivers().push_back(this); }
DADReceiver::~DADReceiver() { std::erase(receivers(), this); }

DADReceiver* findReceiverAt(PixelPoint onScreen)
{
    const auto found = std::find_if(receivers().begin(), receivers().end(),
                                    [=](const DADReceiver* receiver) { return receiver->isAt(onScreen); });
    return found == receivers().end() ? nullptr : *found;
}

} // namespace qorin
