#include "scene/node_ref.h"

namespace qorin {

void NodeLink::relink(SceneItem* item)
{
    if (item == item_)
        return;
    if (item_) {
        (previous_ ? previous_->next_ : item_->links_) = next_;
        if (next_)
            next_->previous_ = previous_;
    }
    item_ = item;
    previous_ = nullptr;
    next_ = item ? item->links_ : nullptr;
    if (next_)
        next_->previous_ = this;
    if (item)
        item->links_ = this;
}

SceneItem::~SceneItem()
{
    while (links_) {
        NodeLink& link = *links_;
        link.relink(nullptr);
        if (link.getUser())
            link.getUser()->touch();
    }
}

Refresher* SceneItem::latestUser() const
{
    const NodeLink* link = links_;
    while (link && !link->getUser())
        link = link->next();
    return link ? link->getUser() : nullptr;
}

void SceneItem::refreshUsers(std::uint32_t changeId)
{
    for (const NodeLink* link = links_; link; link = link->next())
        if (link->getUser())
            link->getUser()->propagate(changeId);
}

} // namespace qorin
