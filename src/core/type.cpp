#include "core/type.h"

#include "core/class_name.h"

#include <map>

namespace qorin {

namespace {

using Registry = std::map<std::string_view, const Type*>;

// Made by whoever needs it first while the library loads, and never destroyed.
Registry& registry()
{
    static Registry& types = *new Registry;
    return types;
}

} // namespace

Type::Type(const std::type_info& type) : name_(className(type)) { registry().emplace(name_, this); }

const Type* Type::findByName(std::string_view name)
{
    const auto found = registry().find(name);
    return found == registry().end() ? nullptr : found->second;
}

Obj* Type::instanceAt(int position) const
{
    if (position < 1)
        return nullptr;
    Obj* object = instances_.first();
    while (object && --position > 0)
        object = instances_.next(*object);
    return object;
}

Obj* Type::nextInstance(const Obj& instance) const
{
    if (instance.getType() != this)
        return nullptr;
    Obj* const next = instances_.next(instance);
    return next ? next : instances_.first();
}

int Type::indexOfInstance(const Obj& instance) const
{
    if (instance.getType() != this)
        return -1;
    int position = 1;
    for (const Obj* object = &instance; (object = instances_.previous(*object));)
        ++position;
    return position;
}

void Type::addInstance(Obj& object)
{
    object.type_ = this;
    --object.roots_;
    instances_.append(object);
    ++count_;
}

void Type::removeInstance(Obj& object)
{
    instances_.remove(object);
    --count_;
}

} // namespace qorin
