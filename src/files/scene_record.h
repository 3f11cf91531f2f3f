// All that there is to know of a scene, thing by thing, for its snapshots to share. It is brought up to date
// where something has changed, so a snapshot costs as much as has changed since the last one, and not as the
// scene.
//
// What changes without a stamp (scene/refresher.h) is missed here. Debug builds and tests compare with a
// record that is made anew, and stop where the two differ.
#pragma once

#include "core/shared_map.h"
#include "files/model_writer.h"
#include "files/models_inside.h"
#include "scene/qor_color.h"

#include <memory>
#include <unordered_map>

namespace qorin {

using Pieces = SharedMap<PieceRef>;

class SceneRecord {
public:
    // The one that all snapshots of the universe share, for as long as there are any.
    static std::shared_ptr<SceneRecord> of(QorUniverse& universe);

    explicit SceneRecord(QorUniverse& universe);
    ~SceneRecord();

    void update();

    // As of the last update, by identity.
    const Pieces& getPieces() const { return pieces_; }
    const std::shared_ptr<const ModelsInside>& getInside() const { return inside_; }

    // Whether the scene is what it was then. Somebody may have put others in the place of instances that were
    // the same, as whoever fills a column anew does.
    bool isStill(const Pieces& before) const;

    // Null for what is not there.
    RecordedItem* find(std::uint64_t identity) const;
    // For whoever makes one or takes it away, and asks again before the next update.
    void add(RecordedItem& item);
    void forget(std::uint64_t identity) { items_.erase(identity); }

    // Whether each update is compared.
    static inline bool isChecked =
#ifdef NDEBUG
        false;
#else
        true;
#endif

private:
    void beginAnew();
    template <class Visit>
    void visitAll(Visit visit) const;
    void record(RecordedItem& item);
    PieceRef write(const RecordedItem& item);
    template <class Write>
    PieceRef write(std::uint8_t kind, Write writeIt);
    void keep(std::uint64_t identity, PieceRef piece);
    using Instances = std::vector<std::pair<std::uint64_t, PieceRef>>; // in the order of their list
    bool isReplaced(std::uint64_t holder, const Instances& gone, const Instances& there) const;
    void check();

    ModelWriter writer_;
    const NodeWatch<QorColor> universe_; // its default colour, which goes with it
    Pieces pieces_;
    std::shared_ptr<const ModelsInside> inside_;
    std::unordered_map<std::uint64_t, RecordedItem*> items_;
    bool isNew_ = true;
};

} // namespace qorin
