// Brings the selected items of a planogram in line, or puts equal gaps between them. Items that would stand
// in each other then make room, as after a drag. False when there is none, and all stay where they are.
#pragma once

namespace qorin {

class QorObject;

int countSelectedItems(const QorObject& planogram);

enum class Edge { Left, Right, Top, Bottom };
bool alignSelected(QorObject& planogram, Edge edge);

// The outer two stay where they are. Fewer than three have no gaps to make equal.
enum class Along { Shelf, Height };
bool spaceSelected(QorObject& planogram, Along along);

} // namespace qorin
