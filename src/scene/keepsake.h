// A node of another scene, for somebody who wants to refer to it again some day: a snapshot. That is no use
// of it, so the node may go, and leaves a copy here.
#pragma once

#include "core/str.h"
#include "scene/node_ref.h"

#include <memory>
#include <unordered_map>

namespace qorin {

class QorUniverse;
class SoughtFile;
class UniNode;

class Keepsake {
public:
    explicit Keepsake(UniNode& node);

    // For all who want the same node again.
    static std::shared_ptr<Keepsake> of(UniNode& node);

    // Whether one of those is for an object out of the file, or of a model that needs it.
    static bool isForFile(const SoughtFile& file);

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

    static std::unordered_map<const UniNode*, std::weak_ptr<Keepsake>>& shared();

    // All of them are chained, since a node must be able to go when there is no memory left.
    static inline Keepsake* first_ = nullptr;
    Keepsake* next_ = nullptr;
    Keepsake** place_ = nullptr; // what points to this
};

} // namespace qorin
