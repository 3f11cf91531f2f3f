#include "reports/plano_report.h"

#include "core/numbers.h"
#include "plano/bays.h"
#include "plano/elements.h"
#include "plano/planogram.h"
#include "plano/working_sets.h"
#include "reports/report_page.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"
#include "workspace/visu_params_x.h"

#include <algorithm>
#include <span>

namespace qorin {

namespace {

struct Column {
    const char *name, *key, *before = "";
};

constexpr Column BrandColumns[] = {
    {"Brand", "brand"}, {"Brandline", "brandline"}, {"Name", "name"}, {"EAN", "reference", "#"}};

constexpr Column StoreUnitsColumns[] = {{"Manufacturer", "manufacturer"},
                                        {"Name", "name"},
                                        {"EAN", "ean"},
                                        {"SKU", "reference"},
                                        {"HKI", "units_hki"},
                                        {"TRE", "units_tre"},
                                        {"OUL", "units_oul"}};

// What hangs on the bay itself, and carries an item or is it.
const SO& partUnder(const SO& item, const SO& bay)
{
    const SO* part = &item;
    while (part->getHookParent() != &bay)
        part = part->getHookParent();
    return *part;
}

// From the highest row of pegs down, and each from left to right.
WorkSOs peggedProductsOf(const SO& bay)
{
    WorkSOs products = hookedProductsOf(bay);
    std::erase_if(products, [&](const SO* item) {
        const QorObject* const part = partUnder(*item, bay).getObject();
        return part && isShelf(*part);
    });
    const auto height = [&](const SO* item) {
        return partUnder(*item, bay).getAssociation()->parentHook->getPosition().z;
    };
    std::stable_sort(products.begin(), products.end(),
                     [&](const SO* a, const SO* b) { return height(a) > height(b); });
    return products;
}

// Those of whom only the reference is known are undescribed.
void addRows(ReportPage& page, const WorkSOs& items, const std::vector<Str>& place,
             std::span<const Column> columns, std::set<Str>& undescribed)
{
    for (const SO* const item : items) {
        const QorObject& product = *productInside(*item->getObject());
        if (isKnownByReference(product))
            undescribed.insert(product.getUserDataValue("reference"));
        std::vector<Str> row = place;
        for (const Column& column : columns)
            row.push_back(column.before + product.getUserDataValue(column.key));
        page.addRow(row);
    }
}

Str writeTable(const QorObject* planogram, std::span<const Column> columns)
{
    const WorkSOs bays = planogram ? baysOf(*planogram) : WorkSOs();
    const auto place = [&](const Str& bay, const Str& shelf) { // one bay needs no name
        return bays.size() > 1 ? std::vector{bay, shelf} : std::vector{shelf};
    };
    std::vector<Str> names = place("Bay", "Shelf");
    for (const Column& column : columns)
        names.emplace_back(column.name);
    ReportPage page(names);
    std::set<Str> undescribed;
    int bayNumber = 0;
    for (const SO* const bay : bays) {
        const Str bayName = getBayName(*bay, ++bayNumber);
        int shelfNumber = 0;
        for (const SO* const shelf : shelvesOf(*bay))
            addRows(page, hookedProductsOf(*shelf), place(bayName, "Shelf " + intToText(++shelfNumber)),
                    columns, undescribed);
        addRows(page, peggedProductsOf(*bay), place(bayName, "Pegs"), columns, undescribed);
    }
    page.addNote(NoDescription, undescribed);
    return page.text();
}

} // namespace

Str writeBrandTable(const QorObject* planogram) { return writeTable(planogram, BrandColumns); }
Str writeStoreUnitsTable(const QorObject* planogram) { return writeTable(planogram, StoreUnitsColumns); }

bool savePlanoReport(IQorinApplication& player)
{
    const Str path = askForReportFile(player);
    const Planogram* const planogram = player.getPlanogram();
    if (path.empty() || !planogram)
        return false;
    const auto write = planogram->extendedSKU ? writeStoreUnitsTable : writeBrandTable;
    return saveReport(player, path, write(player.getView().getVisuParams().getObject()));
}

} // namespace qorin
