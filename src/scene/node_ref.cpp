#include "scene/node_ref.h"

namespace qorin {

Refresher* NodeLink::firstUser(const NodeLink* link)
{
    while (link && !link->getUser())
        link = link->next();
    return link ? link->getUser() : nullptr;
}

void NodeLink::relink(SceneItem* item)
{
    if (item == item_)
        return;
    if (item_) {
        if (item_->quietLinks_ == this)
            item_->quietLinks_ = next_;
        (previous_ ? previous_->next_ : item_->links_) = next_;
        if (next_)
            next_->previous_ = previous_;
    }
    item_ = item;
    previous_ = next_ = nullptr;
    if (item)
        insert(user_ && user_->isQuietUser() && user_->getUniverse() == item->getUniverse());
}

void NodeLink::insert(bool isQuiet)
{
    next_ = isQuiet ? item_->quietLinks_ : item_->links_;
    if (next_)
        previous_ = next_->previous_;
    else if (isQuiet)
        previous_ = item_->lastLink();
    (previous_ ? previous_->next_ : item_->links_) = this;
    if (next_)
        next_->previous_ = this;
    if (isQuiet)
        item_->quietLinks_ = this;
}

NodeLink* SceneItem::lastLink() const
{
    NodeLink* last = links_;
    while (last && last->next())
        last = last->next();
    return last;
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

void SceneItem::refreshUsers(std::uint32_t changeId)
{
    for (const NodeLink* link = links_; link != quietLinks_; link = link->next())
        if (link->getUser())
            link->getUser()->propagate(changeId);
}

} // namespace qorin
