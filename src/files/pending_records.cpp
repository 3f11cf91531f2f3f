// What is still to be written.
#include "files/node_records.h"

namespace qorin {

void writeSubUniverses(ModelWriter&) {}
void readSubUniverses(ModelReader&, const StreamItem&) {}

} // namespace qorin
