// What can be dragged into a view. A payload only watches what it stands for: with that it is gone.
#pragma once

#include "core/color24.h"
#include "scene/qor_object.h"

#include <memory>
#include <variant>

namespace qorin {

class QorColor;
class QorMaterial;
class QorPicture;
struct ProductBox;

template <class T>
struct UniNodeDAD {
    explicit UniNodeDAD(T* carried) : node(carried) {}
    bool isGone() const { return !node; }
    NodeWatch<T> node;
};

using ColorDAD = UniNodeDAD<QorColor>;
using MaterialDAD = UniNodeDAD<QorMaterial>;
using DPictureDAD = UniNodeDAD<QorPicture>;

// An instance to be moved, or an object of which a new instance is to be made.
struct MoveSODAD {
    explicit MoveSODAD(SO* instance) : so(instance) {}
    explicit MoveSODAD(QorObject* shown) : object(shown) {}

    NodeWatch<SO> so;
    NodeWatch<QorObject> object;

    // After the drop the user gets a tool to move the instance, unless the one in use works on instances.
    bool switchToMoveTool = true;

    QorObject* getObject() const { return so ? so->getObject() : object.get(); }
    bool isGone() const { return !getObject(); }
};

// Something new for the shelves of a planogram: a model out of a catalogue, or a product that the program
// draws as a box.
struct PlanoItemDAD {
    explicit PlanoItemDAD(QorObject* item) : model(item) {}
    explicit PlanoItemDAD(std::shared_ptr<const ProductBox> product) : box(std::move(product)) {}
    bool isGone() const { return !box && !model; }
    NodeWatch<QorObject> model;
    std::shared_ptr<const ProductBox> box;
};

// A colour out of the picture, for a product of a planogram.
struct PlanoColorDAD {
    bool isGone() const { return false; }
    Color24 color;
};

using DragAndDropAble =
    std::variant<ColorDAD, MaterialDAD, DPictureDAD, MoveSODAD, PlanoItemDAD, PlanoColorDAD>;

} // namespace qorin
