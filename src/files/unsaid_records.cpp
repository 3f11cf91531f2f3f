#include "files/node_records.h"
#include "files/record_fields.h"
#include "scene/lighting.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

constexpr std::uint16_t RemoteFileName = 0x8F05;

// One of another model stays what it is, as all of that does.
SnapshotParts::InstancePlace findPlace(const QorUniverse& universe, const SO* instance)
{
    if (!instance || instance->getUniverse() != &universe)
        return {};
    return {placeOf(&instance->getHolder(), universe.objects),
            placeOf(instance, instance->getHolder().getSOs())};
}

SO* findInstance(const QorUniverse& universe, SnapshotParts::InstancePlace place)
{
    const QorObject* const holder = universe.objects.nodeAt(place.holder);
    return holder ? holder->getSOs().nodeAt(place.place) : nullptr;
}

struct UniverseState {
    SnapshotParts::InstancePlace current;
    Place isLitByDefault = 0;
};

} // namespace

void writeUnsaid(ModelWriter& writer)
{
    if (writer.form == ModelForm::File)
        return;
    QorUniverse& universe = writer.universe;
    const auto record = writer.open(UnsaidRecord);
    writer.text(RemoteFileName, universe.getRemoteFileName());
    std::ranges::transform(universe.lists(), writer.kept.currentNodes.begin(),
                           [](const UniListBase* list) { return placeOf(list->getCurrentNode(), *list); });
    writer.kept.pointed = findPlace(universe, universe.pointed.instance);
    writer.kept.isPointerOnScene = universe.pointed.isOnScene;
    UniverseState state;
    state.current = findPlace(universe, universe.getCurrentSO());
    state.isLitByDefault = universe.workLighting.wasSetLitByDefault();
    writer.unsaid(state);
    writer.kept.models = universe.multiverse.getUniRefs();
}

void readUnsaid(ModelReader& reader, const StreamItem& record)
{
    const auto state = reader.unsaid<UniverseState>(record);
    if (!state)
        return;
    QorUniverse& universe = reader.universe;
    universe.setRemoteFileName(record.find(RemoteFileName).text());
    universe.setCurrentSO(findInstance(universe, state->current));
    if (SO* const pointed = findInstance(universe, reader.kept->pointed);
        pointed || !universe.isPointedInside())
        universe.pointed = {NodeWatch<SO>(pointed), reader.kept->isPointerOnScene};
    universe.workLighting.setLitByDefault(state->isLitByDefault != 0);
}

} // namespace qorin
