#include "core/text_sequence.h"

#include "core/type.h"

#include <algorithm>
#include <unordered_set>

namespace qorin {

namespace {

const CreatableByName<TextElt, TextSequence> creatable;

} // namespace

void TextSequence::addText(std::string_view text) { elts.add(create<TextElt>(text)); }

void TextSequence::prependText(std::string_view text) { elts.prepend(create<TextElt>(text)); }

bool TextSequence::containsText(std::string_view text) const
{
    for (const TextElt& elt : elts)
        if (elt.str == text)
            return true;
    return false;
}

bool containsAllTexts(const TextSequence& a, const TextSequence& b)
{
    std::unordered_set<std::string_view> texts;
    for (const TextElt& elt : a.elts)
        texts.insert(elt.str);
    for (const TextElt& elt : b.elts)
        if (!texts.contains(elt.str))
            return false;
    return true;
}

bool sameTexts(const TextSequence& a, const TextSequence& b)
{
    if (a.elts.count() != b.elts.count())
        return false;
    auto other = b.elts.begin();
    for (const TextElt& elt : a.elts) {
        if (elt.str != (*other).str)
            return false;
        ++other;
    }
    return true;
}

} // namespace qorin
