#include "files/node_records.h"
#include "files/record_fields.h"
#include "scene/lighting.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

constexpr std::uint16_t RemoteFileName = 0x8F05;

struct UniverseState {
    std::array<Place, QorUniverse::ListCount> currentNodes{}; // of each list
    Place currentHolder = 0, currentInstance = 0;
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
    UniverseState state;
    std::ranges::transform(universe.lists(), state.currentNodes.begin(),
                           [](const UniListBase* list) { return placeOf(list->getCurrentNode(), *list); });
    // One of another model stays what it is, as all of that does.
    if (const SO* const instance = universe.getCurrentSO();
        instance && instance->getUniverse() == &universe) {
        state.currentHolder = placeOf(&instance->getHolder(), universe.objects);
        state.currentInstance = placeOf(instance, instance->getHolder().getSOs());
    }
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
    auto place = state->currentNodes.begin();
    for (UniListBase* const list : universe.lists())
        list->setCurrentNode(static_cast<UniNode*>(list->nodeAtPosition(*place++)));
    const QorObject* const holder = universe.objects.nodeAt(state->currentHolder);
    universe.setCurrentSO(holder ? holder->getSOs().nodeAt(state->currentInstance) : nullptr);
    universe.workLighting.setLitByDefault(state->isLitByDefault != 0);
}

} // namespace qorin
