// What the records of a model file share while they are read: the universe that they fill, and the tables by
// which they find each other.
#pragma once

#include "files/load_session.h"
#include "files/model_writer.h"
#include "files/stream_items.h"
#include "scene/anim_value.h"
#include "scene/uni_list.h"

#include <map>
#include <tuple>
#include <vector>

namespace qorin {

class SceneRecord;

class ModelReader {
public:
    ModelReader(QorUniverse& filledUniverse, LoadSession& loadSession)
        : universe(filledUniverse),
          session(loadSession)
    {
    }

    QorUniverse& universe;
    LoadSession& session;

    // Of a snapshot: what is being read, and where the things are to which that refers. Null for a file.
    const Piece* piece = nullptr;
    const SceneRecord* known = nullptr;

    // What ModelWriter::unsaid has written. No file is believed here.
    template <class T>
    std::optional<T> unsaid(const StreamItem& record) const
    {
        const std::span<const std::uint8_t> bytes =
            piece ? record.find(ModelWriter::Unsaid).data : std::span<const std::uint8_t>();
        if (bytes.size() != sizeof(T))
            return {};
        T value{};
        std::memcpy(static_cast<void*>(&value), bytes.data(), sizeof value);
        return value;
    }

    // In which way the file has what is coded. Older ones do not say.
    struct Versions {
        std::int32_t pixels = 1, reals = 1, integers = 1, revision = 0;
    };
    static constexpr Versions Latest{3, 2, 2, 2};
    Versions versions;

    // See LoadSession. A snapshot only gives back what was there.
    void spend(std::size_t bytes) const
    {
        if (!piece)
            session.spend(bytes);
    }

    // Calls `read` with each chunk of the tag in a list.
    template <class Read>
    void records(const StreamItem& list, std::uint16_t tag, Read read) const
    {
        constexpr std::size_t Largest = 1000; // of what one becomes: an instance
        for (const StreamItem& record : list.items()) {
            if (record.id != tag)
                continue;
            spend(Largest);
            read(record);
        }
    }

    // Makes a node of each chunk of the tag in a list. `read` gets it with its record.
    template <class T, class Read>
    void nodes(const StreamItem& list, std::uint16_t nodeTag, UniList<T>& nodes, Read read)
    {
        records(list, nodeTag, [&](const StreamItem& record) {
            T& node = nodes.add(record.find(ModelWriter::Name).text());
            read(node, record);
            add(node);
        });
    }

    // From here on, others find the node under the next number of its kind.
    template <class T>
    void add(T& node)
    {
        std::get<std::vector<T*>>(tables_).push_back(&node);
    }

    // Null for a number that no node of the kind has, or none has yet.
    template <class T>
    T* find(std::int64_t number) const
    {
        if (piece)
            return dynamic_cast<T*>(findInPiece(number));
        const auto& table = std::get<std::vector<T*>>(tables_);
        return number >= 0 && number < static_cast<std::int64_t>(table.size()) ? table[number] : nullptr;
    }
    // Only in snapshots.
    SO* findInstance(std::int64_t number) const;

    template <class T>
    T* find(const StreamItem& item) const
    {
        return find<T>(item.as<std::int32_t>().value_or(-1));
    }

    // Instances whose object is not in the file, or has gone with its model since.
    std::vector<SO*> orphans;

    // The models inside this one, in the order in which others count them from 0. What shows an object of
    // such a model shows its first one.
    struct Inside {
        QorUniverse* universe;
        QorObject* shown;
        bool isMissing;
        QorObject* standIn; // of a model that is missing or damaged; else null
    };
    std::vector<Inside> modelsInside;

    // The one that ModelWriter::objectInside refers to; nothing for a place where no model is.
    Inside findInside(const StreamItem& reference) const
    {
        const std::int64_t number = reference.find(ModelWriter::ModelPlace).as<std::int32_t>().value_or(-1);
        const auto count = static_cast<std::int64_t>(modelsInside.size());
        return number >= 0 && number < count ? modelsInside[static_cast<std::size_t>(number)] : Inside{};
    }

    // What an animation does to a value, before that is known.
    struct Track {
        Vect3 restValue;
        std::map<int, Vect3> keys;
        bool isTaken = false;
    };
    std::vector<Track> tracks; // others count them from 1

    // Gives a value the track whose number the item has.
    void animate(AnimValue& value, const StreamItem& item);

private:
    RecordedItem* findInPiece(std::int64_t number) const;

    std::size_t sharedKeys_ = 0; // see animate

    std::tuple<std::vector<QorColor*>, std::vector<QorScript*>, std::vector<QorColorMap*>,
               std::vector<QorNoiseGenerator*>, std::vector<QorSolidTexture*>, std::vector<QorPicture*>,
               std::vector<QorMaterial*>, std::vector<QorShape*>, std::vector<QorLightSource*>,
               std::vector<QorObject*>>
        tables_;
};

} // namespace qorin
