// The kinds of parts that a planogram has, and a catalogue for it. Each is an object whose user data is a
// property string, and whose "type" there says what it is. One table has them all: what somebody who plans
// can do with a part follows from its role there, and nobody else compares types.
//
// A new kind is a name here and a line in the table. Only what its role does not tell has to be written.
#pragma once

#include "scene/qor_object.h"

#include <string_view>

namespace qorin {

enum class ElementKind {
    Other,
    Column,     // of products, one behind the other
    TesterStub, // a tester with the hooks by which it stands before the products
    ToolStub,   // the same for a shop tool
    Shelf,
    Base, // the lowest shelf of a bay
    Bay,  // its back
    Side,
    Showcase,
    Product, // as a catalogue has it, and so the next two
    Tester,
    Tool,
    Label,

    Count
};

enum class ElementRole {
    None, // in nobody's way

    // One of a row. Shelves hang on it, and items on its pegs. The tools for bays move and turn it.
    Bay,
    // Items stand on it. It hangs on a bay, which is at least as wide and makes room for it in the row. The
    // tool for shelves moves it, and statements give it another size: then plano/generator.cpp builds it
    // anew, as a board with items on top, whatever it looked like.
    Shelf,
    // Makes its bay wider, and shelves cannot reach through it.
    Side,
    // Over a bay, whose name is above it. Else in nobody's way.
    Cover,
    // What the planner takes in his hand: it stands on shelves or on others of its role, or hangs on pegs,
    // and neighbours make room for it. It can be copied, aligned and enlarged.
    Item,
    // What is counted and sold. It gets into a planogram inside an item.
    Product
};

struct ElementEntry {
    ElementKind kind{};
    std::string_view type; // to the letter: a "Product" is none
    ElementRole role = ElementRole::None;
    ElementKind product = ElementKind::Other; // that it holds
    bool isBuiltIn = false;                   // its tool leaves it where it is
};

const ElementEntry& entryOf(ElementKind kind);
const ElementEntry& findElement(std::string_view type); // the one of `Other` when there is none

inline ElementKind kindOf(const QorObject& object) { return object.getElement().kind; }
inline ElementRole roleOf(const QorObject& object) { return object.getElement().role; }

// With this begins the property string of a new one.
Str typeProperty(ElementKind kind);

} // namespace qorin
