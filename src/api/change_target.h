// What a statement changes besides the lists that its class is about. It does nothing where that belongs to
// another model: see workspace/own_scene.h. So a script of a model inside the scene can do no more than
// change its own model, say how the user looks at things, and open another scene.
#pragma once

#include <string_view>

namespace qorin {

class Call;
class QorUniverse;

enum class ChangeTarget {
    Nothing,
    Element, // that the statement names, as properties and deletions do
    Shown,   // what the statement means by the object that is shown
    View,    // what the user sees
    Scene,   // that of the player
    User     // his files, and how he and the host want the player to work
};

ChangeTarget targetOf(std::string_view commandClass, std::string_view word, ChangeTarget otherwise);

// Why a statement may not change that, or an empty text. The owner of the element is null where that belongs
// to no scene.
std::string_view whyKept(ChangeTarget target, Call& call, const QorUniverse* owner = nullptr);

} // namespace qorin
