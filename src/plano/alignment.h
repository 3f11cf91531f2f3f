// Brings the selected items of a planogram in line, or puts equal gaps between them.
#pragma once

namespace qorin {

class QorObject;

int countSelected(const QorObject& planogram);

enum class Edge { Left, Right, Top, Bottom };
void alignSelected(const QorObject& planogram, Edge edge);

// The outer two stay where they are. Fewer than three have no gaps to make equal.
enum class Along { Shelf, Height };
void spaceSelected(const QorObject& planogram, Along along);

} // namespace qorin
