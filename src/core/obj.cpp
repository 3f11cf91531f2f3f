#include "core/obj.h"

#include "core/class_name.h"
#include "core/collector.h"
#include "core/exceptions.h"
#include "core/trace.h"
#include "core/type.h"

namespace qorin {

void Reference::refer(Obj* object)
{
    Obj* const old = supplier_;
    if (object == old)
        return;
    detach();
    if (object)
        attach(*object);
    if (old)
        Collector::instance().letGo(*old);
}

void Reference::attach(Obj& object)
{
    supplier_ = &object;
    object.references_.append(*this);
    if (isRoot()) {
        ++object.roots_;
        Collector::instance().rootAdded(object);
    } else if (isLink()) {
        Collector::instance().linkAdded(object);
    }
}

void Reference::detach()
{
    if (!supplier_)
        return;
    Obj& object = *supplier_;
    supplier_ = nullptr;
    Ring<Reference>::remove(*this);
    if (isRoot()) {
        --object.roots_;
        Collector::instance().rootRemoved(object);
    } else if (object.keeper_ == this) {
        object.keeper_ = nullptr;
    }
}

void Reference::throwEmpty() const { throwUndefinedExcep(className(typeid(*this))); }

Obj::Obj()
{
    // Owners are mostly older than what they own, which suits the ranks.
    static std::int64_t made = 0;
    rank_ = ++made;
}

Obj::~Obj()
{
    if (type_) {
        if (!going_)
            traceMessage("Obj::~Obj : \"destroyed\" flag not set");
        type_->removeInstance(*this);
    }
    // A constructor that throws, and destructors, can leave references behind.
    going_ = true;
    releaseReferences();
}

void Obj::destroy()
{
    if (!type_ || going_)
        return;
    const CollectLater later;
    go();
}

void Obj::go()
{
    going_ = true;
    releaseReferences();
    delete this;
}

void Obj::releaseReferences()
{
    while (!references_.isEmpty())
        references_.first()->release();
}

void Obj::redirectReferencesTo(Obj& target)
{
    if (&target == this)
        return;
    const CollectLater later;
    for (Reference *reference = references_.first(), *next; reference; reference = next) {
        next = references_.next(*reference);
        reference->redirect_(*reference, target);
    }
    destroy();
}

CollectLater::CollectLater() { Collector::instance().pause(); }
CollectLater::~CollectLater() { Collector::instance().resume(); }

} // namespace qorin
