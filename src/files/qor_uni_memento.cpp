#include "files/qor_uni_memento.h"

#include "files/scene_return.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

namespace {

template <class Item>
std::uint64_t identityOf(const Item* item)
{
    return item ? item->getIdentity() : 0;
}

} // namespace

QorUniMemento::QorUniMemento(QorUniverse& universe)
    : wasModified(universe.isModified()),
      record_(SceneRecord::of(universe)),
      isPointerOnScene_(universe.pointed.isOnScene),
      folder_(universe.getName()),
      defaultColor_(&universe.getDefaultColor()),
      changeId_(universe.getChangeId())
{
    record_->update();
    pieces_ = record_->getPieces();
    inside_ = record_->getInside();
    std::ranges::transform(universe.lists(), currentNodes_.begin(),
                           [](const UniListBase* list) { return identityOf(list->getCurrentNode()); });
    if (const SO* const current = universe.getCurrentSO(); current && current->getUniverse() == &universe)
        currentSO_ = current->getIdentity();
    if (!universe.isPointedInside()) // what is in there stays what it is
        pointed_ = identityOf(universe.pointed.instance.get());
}

std::unique_ptr<QorUniverse> QorUniMemento::restore(QorUniverse& now)
{
    auto universe = std::make_unique<QorUniverse>(folder_);
    inside_->bringBack(*universe);
    record_ = SceneRecord::of(*universe);
    returnTo(pieces_, *universe, *record_);
    returnFocus(*universe);
    universe->numberObjects();
    const auto lists = universe->lists();
    for (std::size_t i = 0; i < lists.size(); ++i)
        if (auto* const node = dynamic_cast<UniNode*>(record_->find(currentNodes_[i])))
            lists[i]->setCurrentNode(node);
    universe->takeSettings(now);
    return universe;
}

bool QorUniMemento::restoreIn(QorUniverse& universe)
{
    if (isAlwaysRefused)
        return false;
    inside_->bringBack(universe);
    record_ = SceneRecord::of(universe);
    if (!returnTo(pieces_, universe, *record_))
        return false;
    inside_->removeOthers(universe);
    returnFocus(universe);
    return true;
}

void QorUniMemento::returnFocus(QorUniverse& universe) const
{
    universe.setCurrentSO(dynamic_cast<SO*>(record_->find(currentSO_)));
    if (auto* const instance = dynamic_cast<SO*>(record_->find(pointed_));
        instance || !universe.isPointedInside())
        universe.pointed = {NodeWatch<SO>(instance), isPointerOnScene_};
}

void QorUniMemento::setNext(const QorUniMemento& next)
{
    size_ = 0;
    Pieces::compare(pieces_, next.pieces_, [&](std::uint64_t, const PieceRef& mine, const PieceRef&) {
        if (mine)
            size_ += mine->countBytes();
    });
}

bool QorUniMemento::add(SideChange& change, const QorUniMemento& before, const QorUniMemento& after)
{
    if (record_ != after.record_)
        return false;
    pieces_ = change.addTo(pieces_);
    inside_ = *inside_ == *before.inside_
                  ? after.inside_
                  : std::make_shared<ModelsInside>(inside_->withLabelsOf(*after.inside_));
    return true;
}

bool QorUniMemento::isOf(const QorUniverse& universe) const
{
    return defaultColor_ == &universe.getDefaultColor();
}

bool QorUniMemento::isOutdated(QorUniverse& universe) const
{
    if (!isOf(universe) || universe.getChangeId() == changeId_)
        return false;
    record_->update();
    return !record_->isStill(pieces_) || !(*inside_ == *record_->getInside());
}

} // namespace qorin
