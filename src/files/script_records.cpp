#include "files/node_records.h"
#include "scene/qor_script.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t { ScriptList = 0x806C, ScriptRecord = 0x806B };

const RecordField<QorScript> ScriptFields[] = {
    field<0x806D>("its statements", &QorScript::getCode, &QorScript::setCode),
};

void writeScripts(ModelWriter& writer)
{
    writer.nodes(ScriptList, ScriptRecord, writer.universe.scripts,
                 [&](const QorScript& script) { writeFields(writer, ScriptFields, script); });
}

void readScripts(ModelReader& reader, const StreamItem& list)
{
    reader.nodes(list, ScriptRecord, reader.universe.scripts,
                 [&](QorScript& script, const StreamItem& record) {
                     readFields(reader, ScriptFields, record, script);
                 });
}

} // namespace

ModelPart parts::scripts()
{
    return makePart({ScriptList, "scripts", holds::records<ScriptRecord, ModelWriter::Name, ScriptFields>},
                    writeScripts, readScripts);
}

} // namespace qorin
