// Stands in a chain of what has changed, until somebody takes it from there. So whoever keeps something in
// line with a scene looks only at what is another than before. It takes no memory, and goes with its thing.
#pragma once

#include "scene/node_ref.h"

namespace qorin {

template <class Thing>
class ChangeNote : NodeLink {
public:
    explicit ChangeNote(Thing& thing) : NodeLink(nullptr), thing_(thing) {}

    bool isInChain() const { return getItem(); }
    void putInto(SceneItem& chain) { relink(&chain); }
    void takeOut() { relink(nullptr); }

    // The thing that came last into a chain of such notes, or null.
    static Thing* latest(const SceneItem& chain)
    {
        NodeLink* const link = chain.firstLink();
        return link ? &static_cast<ChangeNote*>(link)->thing_ : nullptr;
    }

private:
    Thing& thing_;
};

} // namespace qorin
