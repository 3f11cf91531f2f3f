#include "reports/planogram_stats.h"

#include "core/encoding.h"
#include "core/numbers.h"
#include "plano/elements.h"
#include "plano/working_sets.h"
#include "reports/report_page.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

#include <map>
#include <unordered_set>

namespace qorin {

namespace {

struct ProductPlanoStats {
    Str name;
    int facings = 0, capacity = 0;
    double linear = 0; // millimetres along the shelves
    bool isWidthKnown = true;
};

class PlanogramStats {
public:
    // Products on shelves first, and then those that hang or stand elsewhere.
    explicit PlanogramStats(const QorObject& planogram)
    {
        for (const SO* const bay : baysOf(planogram))
            for (const SO* const shelf : shelvesOf(*bay))
                addAll(hookedProductsOf(*shelf));
        addAll(productColumnsOf(planogram));
    }

    void writeTo(ReportPage& page) const
    {
        std::set<Str> unmeasured;
        for (const ProductPlanoStats& product : products_) {
            const double share = totalLinear_ > 0 ? 100 * product.linear / totalLinear_ : 0;
            page.addRow({product.name, intToText(product.facings), intToText(product.capacity),
                         product.isWidthKnown ? doubleToText(share) : "?"});
            if (!product.isWidthKnown)
                unmeasured.insert(product.name);
        }
        page.addNote(NoDescription, undescribed_);
        page.addNote("The shares are those of all other products, since nobody knows how wide these are",
                     unmeasured);
    }

private:
    void addAll(const WorkSOs& items)
    {
        for (const SO* const item : items)
            if (counted_.insert(item).second)
                add(*item->getObject());
    }

    void add(QorObject& item)
    {
        const QorObject& product = *productInside(item);
        ProductPlanoStats& stats = statsOf(product);
        const double width = product.getBox().size().y;
        ++stats.facings;
        stats.capacity += countProducts(item);
        stats.linear += width;
        stats.isWidthKnown &= width > 0 || !isUnread(product);
        totalLinear_ += width;
    }

    // By its reference, or by its name when it has none. Whoever comes first gives the name.
    ProductPlanoStats& statsOf(const QorObject& product)
    {
        const Str reference = product.getUserDataValue("reference"),
                  name = isKnownByReference(product) ? reference : product.getUserDataValue("name");
        if (isKnownByReference(product))
            undescribed_.insert(reference);
        const auto [place, isNew] =
            places_.try_emplace(reference.empty() ? name : reference, products_.size());
        if (isNew)
            products_.push_back({.name = name});
        return products_[place->second];
    }

    std::vector<ProductPlanoStats> products_; // in the order of the report
    std::map<Str, std::size_t, LessIgnoringCase> places_;
    std::unordered_set<const SO*> counted_;
    std::set<Str> undescribed_;
    double totalLinear_ = 0;
};

} // namespace

Str writePlanogramStatsReport(const QorObject& planogram)
{
    ReportPage page({"Description", "Facings", "Capacity", "Linear %"});
    PlanogramStats(planogram).writeTo(page);
    return page.text();
}

void savePlanogramStatsReport(IQorinApplication& player)
{
    const Str path = askForReportFile(player);
    if (path.empty())
        return;
    if (const QorObject* const planogram = player.getView().getVisuParams().getObject())
        saveReport(player, path, writePlanogramStatsReport(*planogram));
}

} // namespace qorin
