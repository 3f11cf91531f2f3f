#include "files/model_reader.h"
#include "files/model_writer.h"
#include "files/node_records.h"
#include "scene/qor_script.h"
#include "scene/qor_universe.h"

namespace qorin {

namespace {

enum : std::uint16_t { ScriptList = 0x806C, ScriptRecord = 0x806B, Code = 0x806D };

} // namespace

void writeScripts(ModelWriter& writer)
{
    writer.nodes(ScriptList, ScriptRecord, writer.universe.scripts,
                 [&](const QorScript& script) { writer.text(Code, script.getCode()); });
}

void readScripts(ModelReader& reader, const StreamItem& list)
{
    reader.nodes(
        list, ScriptRecord, reader.universe.scripts,
        [](QorScript& script, const StreamItem& record) { script.setCode(record.find(Code).text()); });
}

} // namespace qorin
