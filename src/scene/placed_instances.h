// The instances in an object as a frame reads them: one array, in the order of the scene. An instance itself
// is a node of a thousand bytes somewhere in memory, and a walk over a hundred thousand of those takes many
// times as long.
//
// The array remembers who has changed. Bringing it up to date costs what has changed and not what is there.
// The instances are also measured together, in groups, so that one that moves has only its own group measured
// again.
#pragma once

#include "core/list.h"
#include "core/vect_math.h"
#include "scene/object_measures.h"

#include <algorithm>
#include <limits>
#include <span>
#include <vector>

namespace qorin {

class QorMaterial;
class QorObject;
class SO;

// Fills two cache lines. Whatever is larger or seldom wanted stays with the instance.
struct alignas(64) PlacedInstance {
    Mat4 matrix; // from the coordinates of the object to those of the holder
    const QorObject* object = nullptr;
    bool isOnlyMoved = false; // neither turned nor scaled
    bool isSelected = false;
    bool isStuckOn = false; // see QorObject
    bool hasScripts = false, hasTooltip = false;

    bool hasGlobalTextures = false;        // they keep their place in the world when the instance moves
    const QorMaterial* material = nullptr; // null when the instance has none of its own
    const Mat4* textureMatrix = nullptr;   // null when the textures lie as the material itself says
    SO* instance = nullptr;
};

// Where others can hang on some instances.
struct HookPlaces {
    Box3 box;
    float leastParameter = std::numeric_limits<float>::max();
};

class PlacedInstances {
public:
    explicit PlacedInstances(const List<SO>& instances) : instances_(instances) {}

    // An instance has come to the end of the list or has changed in any way; or one is about to go.
    void noteChange(SO& instance);
    void noteNewOrder(); // also when one has gone

    // Places anew what has changed.
    void update();

    // The instances to draw. Those that show nothing, and those to be skipped since others hang on them, are
    // not among them.
    std::span<const PlacedInstance> getDrawn() const { return {placed_.data(), drawn_}; }
    std::span<const PlacedInstance> getAll() const { return placed_; }

    // Those to draw by neighbours in the list, for whoever looks for something at one place. `visit` gets a
    // box around what is shown, and the instances. Everything must have been measured.
    template <class Visit>
    void visitDrawnGroups(Visit visit) const
    {
        for (std::size_t first = 0; first < drawn_; first += GroupSize)
            visit(groups_[first / GroupSize].measures.box,
                  getDrawn().subspan(first, std::min(GroupSize, drawn_ - first)));
    }
    // The same for whoever looks for a hook.
    template <class Visit>
    void visitHookGroups(Visit visit) const
    {
        for (std::size_t first = 0; first < drawn_; first += GroupSize)
            visit(groups_[first / GroupSize].hooks,
                  getDrawn().subspan(first, std::min(GroupSize, drawn_ - first)));
    }

    // Measuring looks only at groups in which something has changed. The objects that are shown there are to
    // be measured before.
    template <class Visit>
    void visitObjectsToMeasure(Visit visit) const
    {
        for (std::size_t i = 0; i < groups_.size(); ++i)
            if (groups_[i].isOutdated)
                for (const PlacedInstance& placed : getGroup(i))
                    if (placed.object)
                        visit(*placed.object);
    }
    ObjectMeasures measure();

private:
    static constexpr std::size_t GroupSize = 128;
    struct Group {
        bool isOutdated = true;
        ObjectMeasures measures;
        HookPlaces hooks;
    };

    // False when its place is somewhere between the others.
    bool place(SO& instance);
    void placeNew(SO& instance, bool isDrawn);
    void placeAll();
    void putAt(std::size_t place, const PlacedInstance& placed);
    Group measureGroup(std::size_t group) const;
    std::span<const PlacedInstance> getGroup(std::size_t group) const
    {
        const std::size_t first = group * GroupSize;
        return getAll().subspan(first, std::min(GroupSize, placed_.size() - first));
    }

    const List<SO>& instances_;

    // False until somebody asks, and again when the order of the array no longer follows from what is there.
    bool isComplete_ = false;
    std::vector<SO*> changed_; // each once; new ones are in the order of the list

    std::vector<PlacedInstance> placed_; // those to draw come first
    std::size_t drawn_ = 0;
    std::vector<Group> groups_;
};

} // namespace qorin
