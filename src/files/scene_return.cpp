#include "files/scene_return.h"

#include "files/load_session.h"
#include "files/model_records.h"
#include "files/node_records.h"
#include "scene/qor_animation.h"
#include "scene/qor_material.h"
#include "scene/qor_object.h"
#include "scene/qor_picture.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <unordered_set>

namespace qorin {

namespace {

struct Change {
    std::uint64_t identity;
    PieceRef then;  // none for what was not there yet
    bool isMissing; // now
};

std::vector<Change> findChanges(const Pieces& now, const Pieces& then)
{
    std::vector<Change> changes;
    Pieces::compare(now, then, [&](std::uint64_t identity, const PieceRef& here, const PieceRef& there) {
        changes.push_back({identity, there, !here});
    });
    return changes;
}

StreamItem recordOf(const Piece& piece) { return {UniverseChunk, piece.record, ValueSizes}; }

// One step back. What others do when something comes or goes, such as letting go of a hook, may make another
// one necessary.
class Step {
public:
    Step(QorUniverse& universe, SceneRecord& record, const std::vector<Change>& changes)
        : universe_(universe),
          record_(record),
          reader_(universe, session_)
    {
        reader_.known = &record;
        reader_.versions = ModelReader::Latest;
        for (const Change& change : changes)
            (!change.then ? gone_ : change.isMissing ? missing_ : changed_).push_back(&change);
    }

    // Answers the identities of instances whose object has gone with its model, and they with it.
    std::vector<std::uint64_t> take()
    {
        removeInstances();
        removeNodes();
        returnMissing();
        changed_.insert(changed_.end(), missing_.begin(), missing_.end());
        readRecords();
        noteWords();
        hangUp();
        universe_.animation.refreshAll(); // what was read over showed a frame
        std::vector<std::uint64_t> orphans;
        for (SO* const orphan : reader_.orphans) {
            orphans.push_back(orphan->getIdentity());
            orphan->releaseHookAssociations();
        }
        return orphans;
    }

private:
    template <class Thing, class Visit>
    void visit(const std::vector<const Change*>& changes, Visit visit) const
    {
        for (const Change* const change : changes)
            if (auto* const thing = dynamic_cast<Thing*>(record_.find(change->identity)))
                visit(*thing, *change);
    }

    // Whoever hung there hangs elsewhere in a moment.
    void removeInstances()
    {
        std::vector<SO*> instances;
        visit<SO>(gone_, [&](SO& instance, const Change&) { instances.push_back(&instance); });
        for (SO* const instance : instances) {
            for (SO* const hanger : instance->getHookedInstances())
                hanger->forgetAssociation();
            instance->forgetAssociation();
        }
        for (SO* const instance : instances) {
            record_.forget(instance->getIdentity());
            instance->getHolder().removeSO(*instance);
        }
    }

    void removeNodes()
    {
        // While they all are there: copies take along what they refer to.
        visit<UniNode>(gone_, [&](UniNode& node, const Change&) { universe_.leaveToOutsiders(node); });
        visit<UniNode>(gone_, [&](UniNode& node, const Change& change) {
            record_.forget(change.identity);
            node.getList()->removeNode(node);
        });
    }

    // In a shop, lists are long. What was made shortly before a node mostly stands before it.
    const UniNode* findNear(std::uint64_t identity, const UniListBase& list) const
    {
        constexpr std::uint64_t Farthest = 100;
        for (std::uint64_t way = 1; way <= std::min(identity, Farthest); ++way)
            if (const auto* const node = dynamic_cast<const UniNode*>(record_.find(identity - way));
                node && node->getList() == &list)
                return node;
        return nullptr;
    }

    // Empty, and in the order in which they stand, so that most find their place at the end.
    void returnMissing()
    {
        std::ranges::sort(missing_, {}, [](const Change* change) {
            return std::tuple(change->then->kind, change->then->listOrder, change->identity);
        });
        for (const Change* const change : missing_) {
            const Piece& piece = *change->then;
            if (piece.kind < Piece::NodeKinds) {
                auto node = nodeRecords()[piece.kind].make();
                UniNode& returned = *node;
                UniListBase& list = *universe_.lists()[piece.kind];
                list.returnNode(std::move(node), change->identity, piece.listOrder,
                                findNear(change->identity, list));
                record_.add(returned);
            } else if (auto* const holder = dynamic_cast<QorObject*>(record_.find(piece.holder))) {
                record_.add(holder->returnSO(change->identity));
            }
        }
    }

    void readRecords()
    {
        visit<UniNode>(changed_, [&](UniNode& node, const Change& change) {
            nodeRecords()[change.then->kind].read(reader_, beginReading(change), node);
        });
        visit<SO>(changed_, [&](SO& instance, const Change& change) {
            records::readInstance(reader_, beginReading(change), instance);
        });
        for (const Change* const change : changed_)
            if (change->then->kind == Piece::Whole)
                records::readWhole(reader_, beginReading(*change));
    }

    // The words on a thing are a picture. Who keeps them in line with the scene hears of things only.
    void noteWords()
    {
        visit<QorPicture>(changed_, [](const QorPicture& picture, const Change&) {
            if (!picture.getText())
                return;
            picture.visitUsersAs<Refresher>([](const Refresher& user) {
                if (const auto* const material = dynamic_cast<const QorMaterial*>(&user))
                    material->visitUsersAs<Refresher>([](Refresher& wearer) { wearer.touch(); });
            });
        });
    }

    void hangUp()
    {
        Hangers hangers;
        visit<SO>(changed_, [&](SO& instance, const Change& change) {
            const Hanger then = records::readHooks(reader_, beginReading(change), instance);
            const HooksAssociation* const now = instance.getAssociation();
            if (now ? now->parent == then.parent && now->parentHook == then.parentHook &&
                          now->childHook == then.childHook
                    : !then.isWhole())
                return;
            instance.forgetAssociation();
            instance.placementChanged();
            hangers.add(then);
        });
        hangers.attach();
    }

    StreamItem beginReading(const Change& change)
    {
        reader_.piece = &*change.then;
        return recordOf(*change.then);
    }

    QorUniverse& universe_;
    SceneRecord& record_;
    LoadSession session_;
    ModelReader reader_;
    std::vector<const Change*> gone_, missing_, changed_;
};

} // namespace

bool returnTo(const Pieces& before, QorUniverse& universe, SceneRecord& record)
{
    constexpr int MostSteps = 5;
    std::unordered_set<std::uint64_t> orphans;
    const auto findRest = [&] {
        record.update();
        std::vector<Change> rest = findChanges(record.getPieces(), before);
        std::erase_if(rest, [&](const Change& change) { return orphans.contains(change.identity); });
        return rest;
    };
    std::vector<Change> all, changes = findRest();
    std::vector<std::shared_ptr<PictureMips>> unpacked; // where there is no memory, nothing has changed yet
    for (const Change& change : changes)
        if (change.then)
            unpacked.push_back(change.then->unpack());
    for (int step = 0; !changes.empty() && step < MostSteps; ++step) {
        const auto gone = Step(universe, record, changes).take();
        orphans.insert(gone.begin(), gone.end());
        all.insert(all.end(), changes.begin(), changes.end());
        changes = findRest();
    }
    for (const Change& change : all)
        if (change.then)
            change.then->giveAwayStrangers();
    return changes.empty();
}

} // namespace qorin
