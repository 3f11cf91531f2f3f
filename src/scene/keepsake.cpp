#include "scene/keepsake.h"

#include "core/attempt.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <unordered_set>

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

std::unordered_map<const UniNode*, std::weak_ptr<Keepsake>>& Keepsake::shared()
{
    static auto& all = *new std::unordered_map<const UniNode*, std::weak_ptr<Keepsake>>;
    return all;
}

std::shared_ptr<Keepsake> Keepsake::of(UniNode& node)
{
    static std::size_t mostBeforeCleaning = 100;
    auto& all = shared();
    if (all.size() > mostBeforeCleaning) {
        std::erase_if(all, [](const auto& each) { return each.second.expired(); });
        mostBeforeCleaning = 100 + 2 * all.size();
    }
    std::weak_ptr<Keepsake>& known = all[&node];
    std::shared_ptr<Keepsake> keepsake = known.lock();
    if (!keepsake || keepsake->get() != &node) // there was another one at this address
        known = keepsake = std::make_shared<Keepsake>(node);
    return keepsake;
}

bool Keepsake::isForFile(const SoughtFile& file)
{
    std::unordered_set<QorUniverse*> models;
    for (const auto& [place, known] : shared()) {
        const auto keepsake = known.lock();
        if (UniNode* const node = keepsake ? keepsake->get() : nullptr; dynamic_cast<QorObject*>(node))
            models.insert(node->getUniverse());
    }
    return std::ranges::any_of(models, [&](QorUniverse* model) { return model && model->needs(file); });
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
