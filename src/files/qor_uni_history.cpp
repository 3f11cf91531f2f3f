#include "files/qor_uni_history.h"

#include "scene/qor_universe.h"

#include <algorithm>

namespace qorin {

void QorUniHistory::push(std::shared_ptr<QorUniMemento> memento)
{
    dropLaterThan(*memento);
    if (!memos_.empty())
        memos_.back()->setNext(*memento);
    memos_.push_back(std::move(memento));
    trim();
}

void QorUniHistory::addToAll(const QorUniMemento& before, const QorUniMemento& after)
{
    SideChange change(before.getPieces(), after.getPieces());
    const QorUniMemento* next = nullptr;
    for (auto memento = memos_.rbegin(); memento != memos_.rend(); ++memento) {
        if (!(*memento)->add(change, before, after))
            break;
        if (next)
            (*memento)->setNext(*next);
        next = memento->get();
    }
}

bool QorUniHistory::dropLaterThan(const QorUniMemento& memento)
{
    const std::size_t before = memos_.size();
    while (!memos_.empty() && memos_.back()->isLaterThan(memento))
        memos_.pop_back();
    return memos_.size() < before;
}

void QorUniHistory::trim()
{
    std::size_t total = 0;
    for (const auto& memento : memos_)
        total += memento->getSize();
    for (; total > budget_; memos_.pop_front())
        total -= memos_.front()->getSize();
}

void QorUniHistory::addReply(std::function<void()> reply)
{
    replies_.push_back({QorUniMemento::countTaken(), std::move(reply)});
}

void QorUniHistory::replyAfter(const QorUniMemento& restored)
{
    while (!replies_.empty() && restored.isTakenBefore(replies_.back().mementos)) {
        const Reply reply = std::move(replies_.back());
        replies_.pop_back();
        reply.call();
    }
}

std::shared_ptr<QorUniMemento> QorUniHistory::pop()
{
    std::shared_ptr<QorUniMemento> last = latest();
    if (last) {
        memos_.pop_back();
        goOnFrom(*last);
    }
    return last;
}

} // namespace qorin
