// The universes inside a universe: whole models that a scene brings in, each under a name and a number.
#pragma once

#include "os/shared_files.h"

#include <list>
#include <memory>
#include <optional>

namespace qorin {

class QorUniverse;
class Refresher;

struct QorUniRef {
    std::shared_ptr<QorUniverse> universe; // several models may bring in the same one
    Str name;
    int value = 0;

    // The model could not be had. Its universe holds one empty object, for the instances that show it, so
    // that a later opening finds them again.
    bool isMissing = false;

    // What was read. Another model may have taken its place since.
    FileVersion file = {};
};

class QorMultiverse {
public:
    explicit QorMultiverse(Refresher& universe);
    ~QorMultiverse();

    // Whoever has read the universe knows what its file was then.
    QorUniRef& add(std::shared_ptr<QorUniverse> universe, std::string_view name, int value,
                   const std::optional<FileVersion>& file = {});

    // The first one of that name or number, or null. A missing one is not found by its name.
    const QorUniRef* findByName(std::string_view name) const;
    const QorUniRef* findByValue(int value) const;

    // The one that has come from the path or address, by whatever name. Null when it was missing, or the file
    // or one that it names has changed since.
    const QorUniRef* findByFile(const Str& place) const;

    // From 0; -1 for a universe that is not in here.
    int indexOf(const QorUniverse& universe) const;

    void adoptFrom(QorMultiverse& other) { uniRefs_.splice(uniRefs_.end(), other.uniRefs_); }

    // Makes this what it was. Between the two steps, all are there.
    void bringBack(const std::list<QorUniRef>& before);
    void removeAllBut(const std::list<QorUniRef>& before);

    const std::list<QorUniRef>& getUniRefs() const { return uniRefs_; }

private:
    Refresher& universe_;          // the one around the others
    std::list<QorUniRef> uniRefs_; // which stay where they are while others come and go
};

} // namespace qorin
