// What can be dragged into a view. A payload only watches what it stands for: with that it is gone.
#pragma once

#include "objects/qor_object.h"

#include <variant>

namespace qorin {

class QorColor;
class QorMaterial;
class QorPicture;

template <class T>
struct UniNodeDAD {
    explicit UniNodeDAD(T* carried) : node(carried) {}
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

    // It finds room on a shelf, if that may take it, and its neighbours give way.
    bool isPlanogramItem = false;

    QorObject* getObject() const { return so ? so->getObject() : object.get(); }
};

using DragAndDropAble = std::variant<ColorDAD, MaterialDAD, DPictureDAD, MoveSODAD>;

} // namespace qorin
