#include "core/name_index.h"

#include "core/list.h"
#include "core/numbers.h"

#include <algorithm>

namespace qorin {

// The last node in the list needs no position to be compared, so that a list that only grows at its end
// counts none. Of two others, `add` has had at least one counted, and whoever is not counted lies behind.
bool InListOrder::operator()(const Node* a, const Node* b) const
{
    if (!a->next_ || !b->next_)
        return a->next_;
    const ListPositions& positions = a->list_->positions_;
    return positions.contains(*a) && (!positions.contains(*b) || a->place_ < b->place_);
}

NameIndex::NameIndex(Node* first)
{
    for (Node* node = first; node; node = node->next_)
        add(*node);
}

void NameIndex::add(Node& node)
{
    if (node.name_.empty())
        return;
    if (node.next_)
        node.list_->position(node);
    Namesakes& namesakes = namesakes_[toLower(node.name_)];
    node.namesakes_ = &namesakes;
    node.amongNamesakes_ = namesakes.insert(namesakes.end(), &node);
    countNumber(node.name_, true);
}

void NameIndex::remove(Node& node)
{
    if (node.name_.empty())
        return;
    node.namesakes_->erase(node.amongNamesakes_);
    if (node.namesakes_->empty())
        namesakes_.erase(toLower(node.name_));
    countNumber(node.name_, false);
}

Node* NameIndex::find(std::string_view name, bool exact)
{
    const auto found = namesakes_.find(toLower(name));
    if (found == namesakes_.end())
        return nullptr;
    for (Node* node : found->second)
        if (!exact || node->name_ == name)
            return node;
    return nullptr;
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
            for (const Node* node : namesakes)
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
