#include "core/name_index.h"

#include "core/list.h"
#include "core/numbers.h"

#include <algorithm>

namespace qorin {

NameIndex::NameIndex(const Node* first)
{
    for (const Node* node = first; node; node = node->next_)
        add(const_cast<Node&>(*node), true);
}

void NameIndex::add(Node& node, bool last)
{
    if (node.name_.empty())
        return;
    Namesakes& namesakes = namesakes_[toLower(node.name_)];
    Node* previous = namesakes.last;
    if (!last && previous) {
        const ListBase& list = *node.list_;
        if (list.isBefore(node, *namesakes.first))
            previous = nullptr;
        while (previous && list.isBefore(node, *previous))
            previous = previous->previousNamesake_;
    }
    Node* const next = previous ? previous->nextNamesake_ : namesakes.first;
    node.namesakes_ = &namesakes;
    node.previousNamesake_ = previous;
    node.nextNamesake_ = next;
    (previous ? previous->nextNamesake_ : namesakes.first) = &node;
    (next ? next->previousNamesake_ : namesakes.last) = &node;
    countNumber(node.name_, true);
}

void NameIndex::remove(Node& node)
{
    if (node.name_.empty())
        return;
    Namesakes& namesakes = *node.namesakes_;
    (node.previousNamesake_ ? node.previousNamesake_->nextNamesake_ : namesakes.first) = node.nextNamesake_;
    (node.nextNamesake_ ? node.nextNamesake_->previousNamesake_ : namesakes.last) = node.previousNamesake_;
    if (!namesakes.first)
        namesakes_.erase(toLower(node.name_));
    countNumber(node.name_, false);
}

Node* NameIndex::find(std::string_view name, bool exact)
{
    const auto found = namesakes_.find(toLower(name));
    if (found == namesakes_.end())
        return nullptr;
    Node* node = found->second.first;
    while (exact && node && node->name_ != name)
        node = node->nextNamesake_;
    return node;
}

Str NameIndex::highestNumber(std::string_view base)
{
    const Numbers* const numbers = numbersOf(base);
    return numbers ? numbers->used.rbegin()->first : Str();
}

Str NameIndex::firstFreeName(std::string_view base)
{
    Numbers* const numbers = numbersOf(base);
    std::uint64_t number = numbers ? numbers->firstFree : 1;
    const auto name = [&] { return Str(base) + intToText(static_cast<std::int64_t>(number)); };
    while (find(name(), true))
        ++number;
    if (numbers)
        numbers->firstFree = number;
    return name();
}

NameIndex::Numbers* NameIndex::numbersOf(std::string_view base)
{
    if (!numbers_) {
        numbers_.emplace();
        for (const auto& [name, namesakes] : namesakes_)
            for (const Node* node = namesakes.first; node; node = node->nextNamesake_)
                countNumber(node->name_, true);
    }
    const auto entry = numbers_->find(Str(base));
    return entry == numbers_->end() ? nullptr : &entry->second;
}

void NameIndex::countNumber(std::string_view name, bool added)
{
    const std::string_view digits = takeTrailingNumber(name);
    if (digits.empty() || !numbers_)
        return;
    const auto entry = numbers_->try_emplace(Str(name)).first;
    Numbers& numbers = entry->second;
    if (added) {
        ++numbers.used[Str(digits)];
        return;
    }
    const auto used = numbers.used.find(digits);
    if (--used->second == 0)
        numbers.used.erase(used);
    // A number too large to be read is above all that were ever given out.
    numbers.firstFree = std::min(numbers.firstFree, static_cast<std::uint64_t>(textToInt(digits)));
    numbers.firstFree = std::max<std::uint64_t>(numbers.firstFree, 1);
    if (numbers.used.empty())
        numbers_->erase(entry);
}

} // namespace qorin
