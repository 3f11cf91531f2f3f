#include "files/qor_uni_memento.h"

#include "files/model_records.h"
#include "files/packing.h"
#include "scene/qor_color.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

QorUniMemento::QorUniMemento(QorUniverse& universe)
    : wasModified(universe.isModified()),
      folder_(universe.getName()),
      defaultColor_(&universe.getDefaultColor()),
      changeId_(universe.getChangeId())
{
    // Memory that is new each time takes longer than what is written into it.
    static std::vector<std::uint8_t> memory;
    ModelWriter writer(universe, nullptr, ModelForm::Snapshot);
    writer.bytes().moveTo(std::move(memory));
    writeModel(writer);
    plainSize_ = static_cast<std::uint32_t>(writer.bytes().bytes().size());
    records_ = packLzo(writer.bytes().bytes());
    memory = writer.bytes().take();
    parts_ = std::move(writer.kept);
    for (QorUniverse* const model : universe.withAllInside())
        if (model != &universe)
            for (QorColor& color : model->colors)
                modelColors_.push_back({NodeWatch(&color), color.getRGB()});
}

std::unique_ptr<QorUniverse> QorUniMemento::restore(QorUniverse& now)
{
    LoadSession session;
    const Unpacked records = unpack(Packing::Lzo, records_, plainSize_);
    parts_.unpackPictures();
    restoreModelColors();
    auto universe = readSnapshot(records.plain, parts_, folder_, session);
    universe->takeSettings(now);
    giveAwayCopies();
    return universe;
}

// What could not be changed back shows in a new snapshot.
bool QorUniMemento::restoreIn(QorUniverse& universe)
{
    if (!hasSameNodes(universe))
        return false;
    const Unpacked records = unpack(Packing::Lzo, records_, plainSize_);
    parts_.unpackPictures();
    restoreModelColors();
    readSnapshotOver(records.plain, parts_, changeId_, universe);
    if (!isSameAs(QorUniMemento(universe)))
        return false;
    giveAwayCopies();
    return true;
}

void QorUniMemento::giveAwayCopies()
{
    for (Keepsake& stranger : parts_.strangers)
        stranger.giveAway();
}

void QorUniMemento::restoreModelColors()
{
    for (const ModelColor& before : modelColors_)
        if (before.color)
            before.color->setRGB(before.rgb);
}

bool QorUniMemento::hasSameNodes(QorUniverse& universe) const
{
    std::vector<std::uint64_t> before(parts_.identities.begin(), parts_.identities.end()), now;
    const auto lists = universe.lists();
    std::for_each(lists.begin(), lists.end() - 2, // which are those of the default nodes
                  [&](const UniListBase* list) { list->appendIdentities(now); });
    std::ranges::sort(before);
    std::ranges::sort(now);
    return before == now;
}

bool QorUniMemento::isSameAs(const QorUniMemento& other) const
{
    return records_ == other.records_ && parts_ == other.parts_ && modelColors_ == other.modelColors_;
}

bool QorUniMemento::ModelColor::operator==(const ModelColor& other) const
{
    return color == other.color && rgb == other.rgb;
}

bool QorUniMemento::shows(const Str& file) const
{
    return std::ranges::any_of(parts_.strangers, [&](const Keepsake& stranger) {
        return dynamic_cast<const QorObject*>(stranger.get()) && stranger.get()->getUniverse()->needs(file);
    });
}

bool QorUniMemento::isOf(const QorUniverse& universe) const
{
    return defaultColor_ == &universe.getDefaultColor();
}

bool QorUniMemento::isOutdated(QorUniverse& universe) const
{
    if (!isOf(universe) || universe.getChangeId() == changeId_)
        return false;
    return !hasSameNodes(universe) || !isSameAs(QorUniMemento(universe));
}

} // namespace qorin
