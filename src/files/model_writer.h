// What the records of a model file share while they are written: the stream, and the numbers by which they
// refer to each other.
//
// Nodes are written list by list, and numbered as they come, each kind from 0. So a record can refer only to
// what was written before it: colours come before materials, and objects before those that show them.
#pragma once

#include "core/str.h"
#include "files/chunk_writer.h"
#include "files/item_entry.h"
#include "files/piece.h"
#include "scene/anim_value.h"
#include "scene/uni_list.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

namespace qorin {

class QorUniverse;
class SO;

// Files are small and can be read by older programs. A snapshot gives back exactly what was there, and lives
// only as long as this process.
enum class ModelForm { File, Snapshot };

class ModelWriter : public ChunkWriter {
public:
    // Without an object the whole universe is written, else that object with all that it needs.
    ModelWriter(QorUniverse& writtenUniverse, QorObject* singleObject, ModelForm modelForm);

    QorUniverse& universe;
    QorObject* const object;
    const ModelForm form;

    // What the view shows of the universe, if anything. Files begin with it, or else with the topmost object
    // that holds it: what is left over from earlier must not be taken for the scene.
    const QorObject* shown = nullptr;

    // Leaves out the pictures that are elsewhere, and the objects that the shown one does not hold.
    bool isPlanogram = false;

    // Where the names of files start from when the model is read.
    Str folder;

    // What the scene has taken from other models and players, such as a material. A file gets it as if it
    // were the scene's own.
    std::vector<UniNode*> borrowed;

    // Of a snapshot, which takes one thing after the other: the one that is being written.
    mutable Piece piece;

    // What a file does not say, or not exactly. Records of snapshots have one such value at most.
    static constexpr std::uint16_t Unsaid = 0x8F02;
    template <class T>
    void unsaid(const T& value)
    {
        static_assert(std::is_trivially_copyable_v<T>);
        if (form == ModelForm::Snapshot)
            data(Unsaid, {reinterpret_cast<const std::uint8_t*>(&value), sizeof value});
    }

    static constexpr ItemEntry Name{0x8000, "its name", holds::a<Str>};
    void name(const Str& name)
    {
        if (!name.empty())
            text(Name, name);
    }

    // Writes the nodes of a list that are marked, and those of its kind that are borrowed, each as a chunk
    // with what `write` puts into it.
    template <class T, class Write>
    void nodes(std::uint16_t nodeTag, const UniList<T>& list, Write write)
    {
        const auto writeNode = [&](T& node) {
            number(node);
            const Chunk record = open(nodeTag);
            name(node.getName());
            write(node);
        };
        for (T& node : list)
            if (node.mark)
                writeNode(node);
        for (UniNode* const node : borrowed)
            if (&node->listIn(universe) == &list)
                writeNode(static_cast<T&>(*node));
    }

    // Writes such nodes as a list, which is a chunk of its own, unless there are none.
    template <class T, class Write>
    void nodes(std::uint16_t listTag, std::uint16_t nodeTag, const UniList<T>& list, Write write)
    {
        if (list.isEmpty() && std::ranges::none_of(borrowed, [&](const UniNode* node) {
                return &node->listIn(universe) == &list;
            }))
            return;
        const Chunk all = open(listTag);
        nodes(nodeTag, list, write);
    }

    // Gives a node the next number of its kind.
    void number(const UniNode& node);

    // Nothing for null, and for what is not written. A snapshot knows nodes of other models as well.
    std::optional<std::int32_t> numberOf(const UniNode* node) const;

    template <std::uint16_t Id>
    void reference(const UniNode* node)
    {
        if (const auto number = numberOf(node))
            value<Id>(*number);
    }

    // The track of a value that is animated, when the animation is written as well.
    template <std::uint16_t Id>
    void track(const AnimValue& animated)
    {
        if (form == ModelForm::Snapshot) {
            if (const AnimTrack* const track = animated.getTrack())
                value<Id>(piece.addTrack(*track));
        } else if (const auto number = trackNumbers.find(animated.getTrack()); number != trackNumbers.end())
            value<Id>(number->second);
    }
    std::unordered_map<const AnimTrack*, std::int32_t> trackNumbers; // from 1

    // Of the models inside this one that are written, from 0.
    std::unordered_map<const QorUniverse*, std::int32_t> modelPlaces;

    // Refers to an object of such a model.
    static constexpr ItemEntry ModelPlace{147, "which of the models inside, from 0", holds::a<std::int32_t>};
    static constexpr ItemEntry NumberInModel{148, "the number of the object there", holds::a<std::int32_t>};
    void objectInside(const QorObject& inside);

    // Whether others can refer to the object, here or in a model inside this one.
    bool isStored(const QorObject* target) const;

    // Of the instances that are written, among those of their object.
    std::unordered_map<const SO*, std::int32_t> instancePlaces;

private:
    std::unordered_map<const UniNode*, std::int32_t> numbers_;
    std::unordered_map<const void*, std::int32_t> counts_; // by the list of their kind
};

} // namespace qorin
