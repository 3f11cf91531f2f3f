#include "view/qorin_view.h"

#include "player/i_qorin_application.h"

namespace qorin {

QorinView::QorinView(std::unique_ptr<Pane> pane, IQorinApplication& application)
    : pane_(std::move(pane)),
      application_(application)
{
    pane_->setListener(this);
}

void QorinView::setVisible(bool visible)
{
    if (pane_)
        pane_->setVisible(visible);
}

void QorinView::setFocus()
{
    if (pane_)
        pane_->setFocus();
}

// The host may destroy the player in there, and this with it.
void QorinView::keyPressed(int key) { application_.keyEvent(key, true); }
void QorinView::keyReleased(int key) { application_.keyEvent(key, false); }

} // namespace qorin
