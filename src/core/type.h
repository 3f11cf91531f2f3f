// The classes of objects: making an object, finding its class by name, and walking over all that live.
//
//     Ref<Group> group = create<Group>("Shelf");
//     Ref<Command> undo = createByName<Command>("Undo");
//
// A class needs nothing for this. Only one that is to be made by name says so in its .cpp file, and can be
// found as soon as the library is loaded; its constructor takes no arguments then:
//
//     const CreatableByName<Undo, Redo> creatable;
#pragma once

#include "core/ref.h"
#include "core/str.h"

#include <string_view>
#include <typeinfo>
#include <utility>

namespace qorin {

class Type {
public:
    // Null when there is no such class. One that cannot be made by name is known from its first object on.
    static const Type* findByName(std::string_view name);

    // What create<T>() gives its objects.
    template <class T>
    static Type& of()
    {
        static Type& type = *new Type(typeid(T));
        return type;
    }

    std::string_view getName() const { return name_; }

    bool isCreatable() const { return make_ != nullptr; }

    // Empty for a class that cannot be made by name.
    Ref<Obj> createInstance() const { return make_ ? make_() : Ref<Obj>(); }

    // The objects of exactly this class, in the order they were made. Positions begin at 1.
    int countInstances() const { return count_; }
    Obj* firstInstance() const { return instances_.first(); }
    Obj* instanceAt(int position) const;

    // After the last one comes the first again. Null for an object of another class.
    Obj* nextInstance(const Obj& instance) const;

    // -1 for an object of another class.
    int indexOfInstance(const Obj& instance) const;

private:
    friend class Obj;
    template <class T, class... Args>
    friend Ref<T> create(Args&&... args);
    template <class... Classes>
    friend class CreatableByName;

    explicit Type(const std::type_info& type);

    // Its construction ends.
    void addInstance(Obj& object);
    void removeInstance(Obj& object);

    const Str name_;
    Ref<Obj> (*make_)() = nullptr;
    int count_ = 0;
    Ring<Obj, Type> instances_;
};

// A new object. Nothing collects it while its constructor runs; if that throws, references to the object that
// were made meanwhile are emptied.
template <class T, class... Args>
Ref<T> create(Args&&... args)
{
    Ref<T> object = new T(std::forward<Args>(args)...);
    Type::of<T>().addInstance(*object);
    return object;
}

// Empty when there is no such class, when it cannot be made by name, or when it is no T.
template <class T>
Ref<T> createByName(std::string_view className)
{
    const Type* const type = Type::findByName(className);
    const Ref<Obj> object = type ? type->createInstance() : Ref<Obj>();
    return dynamic_cast<T*>(object.get());
}

template <class... Classes>
class CreatableByName {
public:
    CreatableByName()
    {
        ((Type::of<Classes>().make_ = [] { return Ref<Obj>(create<Classes>()); }), ...);
    }
};

} // namespace qorin
