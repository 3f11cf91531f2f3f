// Change stamps. Everything of a scene that can change carries the number of its last change, so that a view
// or a cache sees by one comparison whether it is out of date.
//
// A change draws the next number of one counter and hands it on: sideways to what depends on the changed
// thing (refresh), then up to its parent. Whoever holds the number already was reached on another way and
// ends the walk, so a change costs what depends on it, once each, and circles do no harm.
//
// Only the user-interface thread changes a scene. Others may read stamps while it waits for them.
#pragma once

#include "scene/store.h"

#include <cstdint>

namespace qorin {

class QorUniverse;

class Refresher {
public:
    Refresher() = default;
    Refresher(const Refresher&) = delete;
    virtual ~Refresher() = default;

    std::uint32_t getChangeId() const { return changeId_; }
    Refresher* getParent() const { return parent_; }
    void setParent(Refresher* parent) { parent_ = parent; }

    // This has changed.
    void touch() { propagate(drawChangeId()); }

    // Something that this depends on has changed. Answers false when the change has been here before.
    bool propagate(std::uint32_t changeId);

    // The universe that this belongs to; null for what stands alone.
    virtual QorUniverse* getUniverse() const { return parent_ ? parent_->getUniverse() : nullptr; }

    // Whether this passes the changes of what it uses on to its universe and does nothing else with them.
    // What is used tells the universe anyway, so it leaves such users out, however many they are; only those
    // in another universe hear of every change.
    virtual bool isQuietUser() const { return false; }

protected:
    // What is assigned is the content; the stamp and the place in the scene stay.
    Refresher& operator=(const Refresher&) { return *this; }

    // Passes a change on to what depends on this and is no parent of it. It takes no memory: there may be
    // none left, a destructor may be telling of the change, and who was not told would be out of date for
    // good.
    virtual void refresh(std::uint32_t) {}

    // What every setter ends with: keeps a value, and touches this when it is another one than before.
    template <class T, class Value>
    bool set(T& stored, const Value& value)
    {
        if (!store(stored, value))
            return false;
        touch();
        return true;
    }

private:
    static std::uint32_t drawChangeId();
    static Refresher* takeWaiting();

    std::uint32_t changeId_ = 0;
    bool isWaiting_ = false;
    Refresher* parent_ = nullptr;
    Refresher* nextWaiting_ = nullptr; // see propagate
};

} // namespace qorin
