#include "files/qor_uni_memento.h"

#include "files/model_records.h"
#include "scene/qor_color.h"
#include "scene/qor_universe.h"

namespace qorin {

QorUniMemento::QorUniMemento(QorUniverse& universe)
    : folder_(universe.getName()),
      defaultColor_(&universe.getDefaultColor()),
      changeId_(universe.getChangeId())
{
    ModelWriter writer(universe, nullptr, ModelForm::Snapshot);
    writeModel(writer);
    records_ = writer.bytes().take();
    parts_ = std::move(writer.kept);
}

std::unique_ptr<QorUniverse> QorUniMemento::restore() { return readSnapshot(records_, parts_, folder_); }

bool QorUniMemento::isOutdated(const QorUniverse& universe) const
{
    return defaultColor_ == &universe.getDefaultColor() && universe.getChangeId() != changeId_;
}

} // namespace qorin
