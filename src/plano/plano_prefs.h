// What a planner has chosen: how the next bay is built, what labels look like, which columns of a price list
// mean what. The host keeps them between two runs as one text, and asks for the version to know when that has
// become another one.
//
//     prefs.set(&PlanoValues::bayWidth, 120);     // clamped to what is allowed
//     const float width = prefs->bayWidth;
//
// Lengths are centimetres.
#pragma once

#include "pictures/picture_geometry.h"
#include "plano/generator.h"
#include "plano/products_market_data.h"

#include <span>
#include <variant>

namespace qorin {

struct PlanoValues {
    PictureSize picDims{1024, 768};
    Str schematicViewFontName = "Arial";
    int schematicViewStyle = 0, schematicViewBaysStyle = 0;
    float schematicViewFontSize = 2;

    float bayWidth = 100, bayDepth = 40, productsFrontMargin = 6;
    float baseHeight = 10, topHeight = 20, shelfHeight = 1, deltaShelfHeight = 20, baseDepth = 40;
    float pegsDepth = 40, showcaseHeight = 100, showcaseFrontMargin = 0;
    float bayBackDepth = 1, bayBackHorizMargins = -0.5f, lateralSidesThickness = 1;
    int nrOfShelves = 4;
    Vect3 bayCol{0.031f, 0.031f, 0.031f}, shelvesCol{1, 1, 1};
    bool transparentShelves = true, backPanel = true, base = true, lateralSides = false, showcase = false;
    bool inchUnit = false; // in texts; the values stay what they are

    // Of the sales file and of the price list, from 1; 0 for none.
    int salesReferenceColumn = 0, salesBrandColumn = 0, salesCategoryColumn = 0, salesDescriptionColumn = 0,
        salesRevenueColumn = 0, salesQuantityColumn = 0, salesUnitPriceColumn = 0, salesWidthColumn = 0,
        salesHeightColumn = 0, salesDepthColumn = 0;
    int priceListReferenceColumn = 0, priceListWholesalePriceColumn = 0, priceListRetailPriceColumn = 0,
        priceListQuantityColumn = 0;

    int analysisRevenueSource = 0, analysisSubject = 0, analysisRanking = 0;
    bool analysisPlacesBestSellers = true, analysisSavesTables = false, analysisSavesSummary = false,
         displayPerformanceData = false;
    float bestSellerShare = 0.8f;
    Str brandColorsFile, categorySizesFile, priceListFilename, priceListCurrency, bayName,
        projectNamePattern = "*", defaultFolder;
};

class PlanoPrefs {
public:
    const PlanoValues* operator->() const { return &values_; }
    const PlanoValues& operator*() const { return values_; }

    // Rises with every change. Setting a value to what it is changes nothing.
    int getVersion() const { return version_; }

    // Two columns of one file are never the same: the other one is let go.
    template <class T>
    void set(T PlanoValues::*field, const std::type_identity_t<T>& value);
    // Of the pictures that are saved. Too large ones lose on their shorter side.
    void setPicDims(PictureSize size);

    // By the measures of the whole bay.
    void setBayTotalWidth(float width);
    void setBayTotalHeight(float height);
    // What the next bay is built from.
    BayDesign getBayDesign() const;

    Str writePreferenceString() const;
    // A key that is missing, or has no value, changes nothing; one that nobody knows does no harm. When a
    // value cannot be decoded nothing changes at all, and the answer is false.
    bool readPreferenceString(std::string_view text);

    // Null while there is no price list, or nothing in it. It is read once, until a setting of it changes. A
    // relative name starts from the folder.
    const ProductsMarketData* productsMarketData(std::string_view folder) const;

private:
    PlanoValues values_;
    int version_ = 0;
    mutable std::optional<ProductsMarketData> marketData_;
};

} // namespace qorin
