#include "player/nesting.h"

namespace qorin {

namespace {

// Event loops and the host's own functions stand between the statements, and all of them share one stack.
constexpr int MaxDepth = 100;

int depth = 0;
unsigned overflows = 0;

} // namespace

Nesting::Nesting()
{
    ++depth;
    if (isTooDeep())
        ++overflows;
}

Nesting::~Nesting() { --depth; }
bool Nesting::isTooDeep() const { return depth > MaxDepth; }
unsigned Nesting::overflowCount() { return overflows; }

} // namespace qorin
