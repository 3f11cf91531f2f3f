// Most of a record is a list of plain values, each with an id, a getter and a setter. Such a list serves the
// writer and the reader alike, and reads like the page that tells the format:
//
//     const RecordField<QorLamp> LampFields[] = {
//         field<45>(&QorLamp::getWatts, &QorLamp::setWatts),
//         field<58>(&QorLamp::isOn, &QorLamp::setOn).unless(false),   // left out when off
//         reference<14, QorColor>(&QorLamp::getColor, &QorLamp::setColor),
//     };
//     writeFields(writer, LampFields, lamp);
//     readFields(reader, LampFields, record, lamp);
#pragma once

#include "core/small_function.h"
#include "files/model_reader.h"
#include "files/model_writer.h"

#include <algorithm>

namespace qorin {

template <class Node>
struct RecordField {
    std::uint16_t id;
    SmallFunction<void(ModelWriter&, const Node&), 6> write;
    SmallFunction<void(ModelReader&, const StreamItem&, Node&)> read;
};

// A value that a record always has.
struct NeverUsual {};
template <class T>
bool isUsual(const T&, NeverUsual)
{
    return false;
}
template <class T>
bool isUsual(const T& value, T usual)
{
    return value == usual;
}
// Each number is compared.
inline bool isUsual(const Vect3& value, float usual) { return value == Vect3{usual, usual, usual}; }

template <std::uint16_t Id, class Get, class Set, class Usual = NeverUsual>
struct ValueField {
    Get get;
    Set set;
    Usual usual{};

    template <class Node>
    operator RecordField<Node>() const
    {
        using Value = std::remove_cvref_t<std::invoke_result_t<Get, const Node&>>;
        return {Id,
                [get = get, usual = usual](ModelWriter& writer, const Node& node) {
                    const auto& value = std::invoke(get, node);
                    if (!isUsual(value, usual))
                        writer.value<Id>(value);
                },
                [set = set](ModelReader&, const StreamItem& item, Node& node) {
                    if (const auto value = item.as<Value>())
                        std::invoke(set, node, *value);
                }};
    }

    // Not written while it has this value, which a new node has anyway.
    template <class T>
    ValueField<Id, Get, Set, T> unless(T value) const
    {
        return {get, set, value};
    }
};

template <std::uint16_t Id, class Get, class Set>
ValueField<Id, Get, Set> field(Get get, Set set)
{
    return {get, set};
}

// To a node that was written before, if there is one.
template <std::uint16_t Id, class Target, class Get, class Set>
struct ReferenceField {
    Get get;
    Set set;

    template <class Node>
    operator RecordField<Node>() const
    {
        return {Id,
                [get = get](ModelWriter& writer, const Node& node) {
                    writer.reference<Id>(std::invoke(get, node));
                },
                [set = set](ModelReader& reader, const StreamItem& item, Node& node) {
                    if (Target* target = reader.find<Target>(item))
                        std::invoke(set, node, target);
                }};
    }
};

template <std::uint16_t Id, class Target, class Get, class Set>
ReferenceField<Id, Target, Get, Set> reference(Get get, Set set)
{
    return {get, set};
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

} // namespace qorin
