#include "scene/keepsake.h"

#include "core/attempt.h"
#include "scene/qor_universe.h"

namespace qorin {

Keepsake::Keepsake(UniNode& node) : node_(&node)
{
    // There may be thousands of objects, and whoever keeps them has their models.
    if (&node.listIn(*node.getUniverse()) == &node.getUniverse()->objects)
        return;
    next_ = first_;
    if (next_)
        next_->place_ = &next_;
    first_ = this;
    place_ = &first_;
}

Keepsake::~Keepsake()
{
    if (place_)
        *place_ = next_;
    if (next_)
        next_->place_ = place_;
}

void Keepsake::giveAway()
{
    if (own_)
        own_->leaveOutsiders();
}

void Keepsake::keepCopiesOf(UniNode& node)
{
    for (Keepsake* keepsake = first_; keepsake; keepsake = keepsake->next_) {
        if (keepsake->node_ != &node || node.getUniverse() == keepsake->own_.get())
            continue;
        attempt("A copy for undo", [&] { // the node goes anyway
            auto own = std::make_unique<QorUniverse>();
            UniNode& copy = node.copyInto(*own, UniNode::KeptApart);
            copy.setIdentity(node.getIdentity());
            keepsake->node_ = &copy;
            keepsake->own_ = std::move(own);
        });
    }
}

} // namespace qorin
