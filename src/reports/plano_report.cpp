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

void addRows(ReportPage& page, const SO& shelf, const std::vector<Str>& place,
             std::span<const Column> columns)
{
    for (const SO* const item : hookedProductsOf(shelf)) {
        const QorObject& product = *productInside(*item->getObject());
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
    int bayNumber = 0;
    for (const SO* const bay : bays) {
        const Str bayName = getBayName(*bay, ++bayNumber);
        int shelfNumber = 0;
        for (const SO* const shelf : shelvesOf(*bay))
            addRows(page, *shelf, place(bayName, "Shelf " + intToText(++shelfNumber)), columns);
    }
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
