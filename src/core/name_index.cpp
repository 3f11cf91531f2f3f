#include "core/name_index.h"

#include "core/list.h"
#include "core/numbers.h"

#include <algorithm>
#include <vector>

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
    node.namesakes_ = &namesakes;
    node.previousNamesake_ = namesakes.last;
    node.nextNamesake_ = nullptr;
    (namesakes.last ? namesakes.last->nextNamesake_ : namesakes.first) = &node;
    namesakes.last = &node;
    if (!last && namesakes.first != &node)
        namesakes.inListOrder = false;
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
    Namesakes& namesakes = found->second;
    if (!namesakes.inListOrder)
        putInListOrder(namesakes);
    Node* node = namesakes.first;
    while (exact && node && node->name_ != name)
        node = node->nextNamesake_;
    return node;
}

void NameIndex::putInListOrder(Namesakes& namesakes)
{
    std::vector<Node*> nodes;
    for (Node* node = namesakes.first; node; node = node->nextNamesake_)
        nodes.push_back(node);
    std::sort(nodes.begin(), nodes.end(),
              [](const Node* a, const Node* b) { return a->list_->position(*a) < b->list_->position(*b); });

    Node* previous = nullptr;
    for (Node* node : nodes) {
        node->previousNamesake_ = previous;
        (previous ? previous->nextNamesake_ : namesakes.first) = node;
        previous = node;
    }
    previous->nextNamesake_ = nullptr;
    namesakes.last = previous;
    namesakes.inListOrder = true;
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
