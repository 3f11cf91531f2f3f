// Most of a record is a list of fields, each with an id, its meaning, a getter and a setter. Such a list
// serves the writer, the reader, and the page that tells the format (files/item_entry.h). A new field gets
// its id in files/value_sizes.h.
//
//     const RecordField<QorLamp> LampFields[] = {
//         field<45>("power in watts", &QorLamp::getWatts, &QorLamp::setWatts),
//         field<58>("whether it is on", &QorLamp::isOn, &QorLamp::setOn).unless(false), // left out when off
//         reference<14, QorColor>("white without one", &QorLamp::getColor, &QorLamp::setColor),
//     };
//     writeFields(writer, LampFields, lamp);
//     readFields(reader, LampFields, record, lamp);
#pragma once

#include "core/named_kinds.h"
#include "core/small_function.h"
#include "files/model_reader.h"
#include "files/model_writer.h"

#include <algorithm>

namespace qorin {

template <class Node>
struct RecordField : ItemEntry {
    SmallFunction<void(ModelWriter&, const Node&), 6> write;
    SmallFunction<void(ModelReader&, const StreamItem&, Node&)> read;

    // The same for a node that holds something already. Fields without it stay as they are.
    SmallFunction<void(ModelReader&, const StreamItem&, Node&)> readOver = {};

    bool isSetting = false; // see below
};

// What is no part of the scene, but how somebody works with it, or has its file saved. Snapshots leave it
// out: who takes back a drag does not mean the password that he has set since. A scene that takes the place
// of another one gets this by QorUniverse::takeSettings.
template <class Node>
RecordField<Node> setting(RecordField<Node> field)
{
    field.isSetting = true;
    return field;
}

// A value that a record always has.
struct NeverUsual {};
template <class T>
bool isUsual(const T&, NeverUsual)
{
    return false;
}
template <class T, class Usual>
bool isUsual(const T& value, Usual usual)
{
    return value == usual;
}
// Each number is compared.
inline bool isUsual(const Vect3& value, float usual) { return value == Vect3{usual, usual, usual}; }

// What a record means that leaves the value out.
template <class T, class Usual>
T usualValue(const Usual& usual)
{
    if constexpr (std::is_same_v<Usual, NeverUsual>)
        return {}; // nobody asks for it
    else if constexpr (std::is_same_v<T, Vect3>)
        return {usual, usual, usual};
    else
        return usual;
}

template <std::uint16_t Id, class Get, class Set, class Usual = NeverUsual>
struct ValueField {
    std::string_view meaning;
    Get get;
    Set set;
    Usual usual{};

    template <class Node>
    operator RecordField<Node>() const
    {
        using Value = std::remove_cvref_t<std::invoke_result_t<Get, const Node&>>;
        return {{Id, meaning, holds::a<Value>},
                [get = get, usual = usual](ModelWriter& writer, const Node& node) {
                    const auto& value = std::invoke(get, node);
                    if (!isUsual(value, usual))
                        writer.value<Id>(value);
                },
                [set = set](ModelReader&, const StreamItem& item, Node& node) {
                    if (const auto value = item.as<Value>())
                        std::invoke(set, node, *value);
                },
                [set = set, usual = usual](ModelReader&, const StreamItem& item, Node& node) {
                    std::invoke(set, node, item.as<Value>().value_or(usualValue<Value>(usual)));
                }};
    }

    // Leaves the field out while it has this value, which a new node has anyway.
    template <class T>
    ValueField<Id, Get, Set, T> unless(T value) const
    {
        return {meaning, get, set, value};
    }
};

template <std::uint16_t Id, class Get, class Set>
ValueField<Id, Get, Set> field(std::string_view meaning, Get get, Set set)
{
    return {meaning, get, set};
}

// A member of a plain struct.
template <std::uint16_t Id, class Struct, class T>
auto field(std::string_view meaning, T Struct::*member)
{
    return field<Id>(meaning, member, [member](Struct& to, const T& value) { to.*member = value; });
}

// A field of another form. It fits nodes of every class that its functions take.
template <class Write, class Read, class ReadOver>
struct OtherField {
    ItemEntry entry;
    Write write;
    Read read;
    ReadOver readOver;

    template <class Node>
    operator RecordField<Node>() const
    {
        return {entry, write, read, readOver};
    }
};
template <class Write, class Read, class ReadOver>
OtherField(ItemEntry, Write, Read, ReadOver) -> OtherField<Write, Read, ReadOver>;

// To a node that was written before, if there is one.
template <std::uint16_t Id, class Target, class Get, class Set>
auto reference(std::string_view meaning, Get get, Set set)
{
    return OtherField{
        ItemEntry{Id, meaning, holds::a<Target>},
        [get](ModelWriter& writer, const auto& node) { writer.reference<Id>(std::invoke(get, node)); },
        [set](ModelReader& reader, const StreamItem& item, auto& node) {
            if (Target* target = reader.find<Target>(item))
                std::invoke(set, node, target);
        },
        [set](ModelReader& reader, const StreamItem& item, auto& node) {
            std::invoke(set, node, reader.find<Target>(item));
        }};
}
template <std::uint16_t Id, class Struct, class Target>
auto reference(std::string_view meaning, Target* Struct::*member)
{
    return reference<Id, Target>(meaning, member, [member](Struct& from, Target* to) { from.*member = to; });
}

// One of a family of kinds, by its name.
template <std::uint16_t Id, auto GetKinds, class Get, class Set>
auto kind(std::string_view meaning, Get get, Set set)
{
    const auto read = [set](ModelReader&, const StreamItem& item, auto& node) {
        std::invoke(set, node, findKind(GetKinds(), item.text()));
    };
    return OtherField{
        ItemEntry{Id, meaning, holds::nameOf<GetKinds>},
        [get](ModelWriter& writer, const auto& node) { writer.text(Id, std::invoke(get, node).name); }, read,
        read};
}

// The track of a value that an animation may move. One getter serves the writer and the reader.
template <std::uint16_t Id, class Get>
auto track(std::string_view meaning, Get get)
{
    const auto read = [get](ModelReader& reader, const StreamItem& item, auto& node) {
        reader.animate(std::invoke(get, node), item);
    };
    return OtherField{ItemEntry{Id, meaning, {"track"}},
                      [get]<class Node>(ModelWriter& writer, const Node& node) {
                          writer.track<Id>(std::invoke(get, const_cast<Node&>(node)));
                      },
                      read, read};
}

// From 1, in a list; 0 for none.
using Place = std::uint32_t;
template <class Node, class List>
Place placeOf(const Node* node, const List& list)
{
    return node ? static_cast<Place>(list.position(*node)) : 0;
}

template <class Fields, class Node>
void writeFields(ModelWriter& writer, const Fields& fields, const Node& node)
{
    for (const RecordField<Node>& field : fields)
        if (!field.isSetting || writer.form == ModelForm::File)
            field.write(writer, node);
}

// What is none of the fields goes to `readOther`.
template <class Fields, class Node, class ReadOther>
void readFields(ModelReader& reader, const Fields& fields, const StreamItem& record, Node& node,
                ReadOther readOther)
{
    for (const StreamItem& item : record.items()) {
        const auto field = std::ranges::find(fields, item.id, &RecordField<Node>::id);
        if (field != std::end(fields))
            field->read(reader, item, node);
        else
            readOther(item);
    }
}
template <class Fields, class Node>
void readFields(ModelReader& reader, const Fields& fields, const StreamItem& record, Node& node)
{
    readFields(reader, fields, record, node, [](const StreamItem&) {});
}

// Into a node that holds something already.
template <class Fields, class Node>
void readFieldsOver(ModelReader& reader, const Fields& fields, const StreamItem& record, Node& node)
{
    for (const RecordField<Node>& field : fields)
        if (field.readOver && !field.isSetting)
            field.readOver(reader, record.find(field.id), node);
}

} // namespace qorin
