#include "files/node_records.h"
#include "scene/qor_script.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t { ScriptList = 0x806C, ScriptRecord = 0x806B };

const RecordField<QorScript> ScriptFields[] = {
    field<0x806D>("its statements", &QorScript::getCode, &QorScript::setCode),
};

void writeScript(ModelWriter& writer, const QorScript& script) { writeFields(writer, ScriptFields, script); }

void readScript(ModelReader& reader, const StreamItem& record, QorScript& script)
{
    readFields(reader, ScriptFields, record, script);
}

} // namespace

NodeRecord records::script() { return nodeRecord<QorScript, writeScript, readScript>; }

ModelPart parts::scripts()
{
    return makePart({ScriptList, "scripts", holds::records<ScriptRecord, ModelWriter::Name, ScriptFields>},
                    writeNodes<ScriptList, ScriptRecord, &QorUniverse::scripts, writeScript>,
                    readNodes<ScriptRecord, &QorUniverse::scripts, readScript>);
}

} // namespace qorin
