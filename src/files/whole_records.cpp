// What snapshots keep of a scene as a whole, beside all the things in it.
#include "files/node_records.h"
#include "scene/lighting.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

const ModelPart Parts[] = {
    parts::animation(), parts::workLighting(), parts::realLighting(), parts::cameraTracks(),
    parts::events(),    parts::background(),   parts::selectionBox(),
};

constexpr std::uint16_t RemoteFileName = 0x8F05;

struct State {
    std::int32_t isLitByDefault = 0;
};

} // namespace

const std::array<NodeRecord, Piece::NodeKinds>& nodeRecords()
{
    static const std::array<NodeRecord, Piece::NodeKinds> all{
        records::color(),        records::script(),  records::colorMap(), records::noiseGenerator(),
        records::solidTexture(), records::picture(), records::material(), records::mesh(),
        records::lightSource(),  records::object()};
    return all;
}

void records::writeWhole(ModelWriter& writer)
{
    const QorUniverse& universe = writer.universe;
    writeFields(writer, Parts, universe);
    writer.text(RemoteFileName, universe.getRemoteFileName());
    writer.unsaid(State{universe.workLighting.wasSetLitByDefault()});
}

void records::readWhole(ModelReader& reader, const StreamItem& record)
{
    QorUniverse& universe = reader.universe;
    readFieldsOver(reader, Parts, record, universe);
    universe.setRemoteFileName(record.find(RemoteFileName).text());
    const State state = reader.unsaid<State>(record).value_or(State());
    universe.workLighting.setLitByDefault(state.isLitByDefault != 0);
}

} // namespace qorin
