#include "files/scene_record.h"

#include "files/node_records.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <typeinfo>

namespace qorin {

std::shared_ptr<SceneRecord> SceneRecord::of(QorUniverse& universe)
{
    std::shared_ptr<SceneRecord> record = universe.record.lock();
    if (!record) {
        record = std::make_shared<SceneRecord>(universe);
        universe.record = record;
    }
    return record;
}

SceneRecord::SceneRecord(QorUniverse& universe)
    : writer_(universe, nullptr, ModelForm::Snapshot),
      universe_(&universe.getDefaultColor())
{
}

// The scene may have gone before.
SceneRecord::~SceneRecord()
{
    if (universe_)
        writer_.universe.changes.end();
}

void SceneRecord::update()
{
    SceneChanges& changes = writer_.universe.changes;
    do {
        const auto gone = isNew_ ? std::nullopt : changes.takeGone();
        if (gone)
            for (const std::uint64_t identity : *gone) {
                pieces_.erase(identity);
                items_.erase(identity);
            }
        else
            beginAnew();
        while (RecordedItem* const item = changes.takeChanged())
            record(*item);
    } while (isNew_);
    keep(Piece::WholeScene, write(Piece::Whole, [&] { records::writeWhole(writer_); }));
    inside_ = ModelsInside::of(writer_.universe, inside_);
    if (isChecked)
        check();
}

template <class Visit>
void SceneRecord::visitAll(Visit visit) const
{
    const auto lists = writer_.universe.lists();
    for (std::size_t kind = 0; kind < Piece::NodeKinds; ++kind)
        lists[kind]->visitNodes(visit);
    for (const QorObject& object : writer_.universe.objects)
        for (SO& instance : object.getSOs())
            visit(instance);
}

void SceneRecord::beginAnew()
{
    isNew_ = false;
    pieces_ = {};
    items_.clear();
    SceneChanges& changes = writer_.universe.changes;
    changes.begin();
    visitAll([&](RecordedItem& item) { changes.note(item); });
}

void SceneRecord::record(RecordedItem& item)
{
    PieceRef piece = write(item);
    if (!piece)
        return;
    RecordedItem*& known = items_[item.getIdentity()];
    if (known && known != &item) { // a like of it has come back from elsewhere
        item.setIdentity(RecordedItem::drawIdentity());
        isNew_ = true; // since others may be recorded already with its former identity
        return;
    }
    known = &item;
    keep(item.getIdentity(), std::move(piece));
}

void SceneRecord::keep(std::uint64_t identity, PieceRef piece)
{
    if (!(pieces_.find(identity) == piece))
        pieces_.set(identity, std::move(piece));
}

// Nothing for what stands in no list of the scene, as its default colour.
PieceRef SceneRecord::write(const RecordedItem& item)
{
    if (const auto* const instance = dynamic_cast<const SO*>(&item))
        return write(Piece::Instance, [&] {
            writer_.piece.holder = instance->getHolder().getIdentity();
            records::writeInstance(writer_, *instance);
            records::writeHooks(writer_, *instance);
        });
    const auto& node = static_cast<const UniNode&>(item);
    const auto lists = writer_.universe.lists();
    const auto kind = static_cast<std::size_t>(std::ranges::find(lists, node.getList()) - lists.begin());
    if (kind >= Piece::NodeKinds)
        return {};
    return write(static_cast<std::uint8_t>(kind), [&] {
        writer_.piece.listOrder = node.getListOrder();
        nodeRecords()[kind].write(writer_, node);
    });
}

template <class Write>
PieceRef SceneRecord::write(std::uint8_t kind, Write writeIt)
{
    writer_.piece = {};
    writer_.bytes().clear();
    writer_.piece.kind = kind;
    writeIt();
    const std::vector<std::uint8_t>& bytes = writer_.bytes().bytes();
    writer_.piece.record.assign(bytes.begin(), bytes.end());
    return PieceRef(std::make_shared<Piece>(std::move(writer_.piece)));
}

bool SceneRecord::isStill(const Pieces& before) const
{
    struct Replaced {
        Instances gone, there;
    };
    std::map<std::uint64_t, Replaced> replaced; // by holder
    bool isSame = true;
    Pieces::compare(before, pieces_, [&](std::uint64_t identity, const PieceRef& then, const PieceRef& now) {
        const PieceRef& piece = then ? then : now;
        if ((then && now) || piece->kind != Piece::Instance)
            isSame = false;
        else
            (then ? replaced[piece->holder].gone : replaced[piece->holder].there)
                .emplace_back(identity, piece);
    });
    return isSame && std::ranges::all_of(replaced, [&](const auto& entry) {
               return isReplaced(entry.first, entry.second.gone, entry.second.there);
           });
}

bool SceneRecord::isReplaced(std::uint64_t holder, const Instances& gone, const Instances& there) const
{
    const auto* const object = dynamic_cast<const QorObject*>(find(holder));
    if (!object ||
        !std::ranges::equal(gone, there, {}, &Instances::value_type::second, &Instances::value_type::second))
        return false;
    std::vector<std::uint64_t> others;
    for (const SO& instance : object->getSOs())
        if (!std::ranges::binary_search(there, instance.getIdentity(), {}, &Instances::value_type::first))
            others.push_back(instance.getIdentity());
    return std::ranges::equal(gone, there, [&](const auto& then, const auto& now) {
        return std::ranges::lower_bound(others, then.first) == std::ranges::lower_bound(others, now.first);
    });
}

void SceneRecord::add(RecordedItem& item)
{
    items_[item.getIdentity()] = &item;
    SceneChanges::setKnown(item);
}

RecordedItem* SceneRecord::find(std::uint64_t identity) const
{
    const auto found = items_.find(identity);
    return found == items_.end() ? nullptr : found->second;
}

void SceneRecord::check()
{
    const auto stop = [](const char* what, const RecordedItem* item) {
        const auto* const node = dynamic_cast<const Node*>(item);
        std::fprintf(stderr, "A snapshot %s: %s \"%s\"\n", what, node ? typeid(*node).name() : "the scene",
                     node ? node->getName().c_str() : "");
        std::abort();
    };
    std::size_t count = 0;
    visitAll([&](const RecordedItem& item) {
        ++count;
        if (find(item.getIdentity()) != &item)
            stop("does not know", &item);
        if (!(pieces_.find(item.getIdentity()) == write(item)))
            stop("has missed a change", &item);
    });
    if (count != items_.size())
        stop("has what has gone", nullptr);
}

} // namespace qorin
