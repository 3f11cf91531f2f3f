// An ordered list of texts that other objects can own: the messages of a log, the lines of an editor. Equal
// texts are not merged.
#pragma once

#include "core/links.h"
#include "core/str.h"

#include <string_view>

namespace qorin {

class TextElt : public virtual Obj {
public:
    explicit TextElt(std::string_view text = {}) : str(text) {}

    Str str;
};

class TextSequence : public virtual Obj {
public:
    void addText(std::string_view text);
    void prependText(std::string_view text);
    bool containsText(std::string_view text) const;

    Links<TextElt> elts{*this};
};

// Whether every text of `b` is one of `a`; true when `b` has none.
bool containsAllTexts(const TextSequence& a, const TextSequence& b);

// Whether both have the same texts in the same order.
bool sameTexts(const TextSequence& a, const TextSequence& b);

} // namespace qorin
