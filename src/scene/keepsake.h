// A node of another scene, for somebody who wants to refer to it again some day: a snapshot. That is no use
// of it, so the node may go, and leaves a copy here.
#pragma once

#include "scene/node_ref.h"

#include <memory>

namespace qorin {

class QorUniverse;
class UniNode;

class Keepsake {
public:
    explicit Keepsake(UniNode& node);
    ~Keepsake();
    Keepsake(const Keepsake&) = delete;

    UniNode* get() const { return node_; }

    // Scenes that refer to the copy by now get copies of their own.
    void giveAway();

    // Before a node goes.
    static void keepCopiesOf(UniNode& node);

private:
    NodeWatch<UniNode> node_;
    std::unique_ptr<QorUniverse> own_; // once it has a copy

    // All of them are chained, since a node must be able to go when there is no memory left.
    static inline Keepsake* first_ = nullptr;
    Keepsake* next_ = nullptr;
    Keepsake** place_ = nullptr; // what points to this
};

} // namespace qorin
