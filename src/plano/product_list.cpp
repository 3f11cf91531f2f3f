#include "plano/product_list.h"

#include "core/numbers.h"
#include "core/sql_text.h"
#include "core/tab_fields.h"

#include <algorithm>
#include <array>
#include <optional>

namespace qorin {

namespace {

enum Column {
    Reference,
    Brand,
    ProductLine,
    Name,
    Width,
    Depth,
    Height,
    Primitive,
    Image,
    Category,
    Subcategory,
    Weight,
    Stackable,
    Behavior,
    ColumnCount
};

struct HeaderWord {
    std::string_view word;
    Column column;
    bool isMillimetres = false; // the database has centimetres
};

constexpr HeaderWord HeaderWords[] = {{"REFERENCE", Reference}, {"BRAND", Brand},
                                      {"LEVEL2", Brand},        {"PRODUCTLINE", ProductLine},
                                      {"LEVEL3", ProductLine},  {"NAME", Name},
                                      {"WIDTH", Width},         {"DEPTH", Depth},
                                      {"HEIGHT", Height},       {"WIDTHMM", Width, true},
                                      {"DEPTHMM", Depth, true}, {"HEIGHTMM", Height, true},
                                      {"PRIMITIVE", Primitive}, {"IMAGE", Image},
                                      {"CATEGORY", Category},   {"SUBCATEGORY", Subcategory},
                                      {"WEIGHT", Weight},       {"STACKABLE", Stackable},
                                      {"BEHAVIOR", Behavior}};

// What a database takes for a number, with a decimal comma or point.
std::optional<Str> decimalNumber(std::optional<std::string_view> field)
{
    if (!field)
        return std::nullopt;
    Str number(*field);
    replaceChar(number, ',', '.');
    std::string_view digits(number);
    digits.remove_prefix(std::min(digits.find_first_not_of(' '), digits.size()));
    if (digits.starts_with('-') || digits.starts_with('+'))
        digits.remove_prefix(1);
    const std::string_view mantissa = digits.substr(0, digits.find_first_not_of(".0123456789"));
    digits.remove_prefix(mantissa.size());
    cutExponent(digits);
    const auto points = std::count(mantissa.begin(), mantissa.end(), '.');
    const bool isNumber = points <= 1 && mantissa.size() > static_cast<std::size_t>(points) && digits.empty();
    return isNumber ? std::optional(number) : std::nullopt;
}

class ListReader {
public:
    explicit ListReader(std::string_view header)
    {
        constexpr int MostColumns = 99;
        for (int number = 1; number <= MostColumns; ++number) {
            const Str name = toUpper(tabField(header, number).value_or(""));
            for (const HeaderWord& known : HeaderWords) {
                if (name != known.word)
                    continue;
                columns_[known.column] = number;
                isMillimetres_[known.column] |= known.isMillimetres;
            }
        }
    }

    std::optional<ProductInsertion> read(std::string_view line) const
    {
        const auto field = [&](Column column) { return tabField(line, columns_[column]); };
        const auto textOr = [&](Column column, std::string_view otherwise) {
            return Str(field(column).value_or(otherwise));
        };
        const bool hasCategory = columns_[Category], hasSubcategory = hasCategory && columns_[Subcategory];
        const auto group = field(hasCategory ? Category : ProductLine);
        const auto width = size(line, Width), depth = size(line, Depth), height = size(line, Height);
        const auto weight = field(Weight) ? decimalNumber(field(Weight)) : Str("0");
        if (!field(Reference) || !field(Brand) || !group || (hasSubcategory && !field(Subcategory)) ||
            !field(Name) || !width || !depth || !height || (hasCategory && !hasSubcategory && !weight))
            return std::nullopt;

        Str reference(*field(Reference));
        std::erase(reference, '#');
        const Str brand(*field(Brand)), name = sqlQuote(*field(Name)), primitive = textOr(Primitive, "box"),
                                        sizes = *width + ',' + *depth + ',' + *height,
                                        image = textOr(Image, "");
        if (hasSubcategory)
            return insertion(reference,
                             "reference,brand,productline,name,width,depth,height,primitive,texture_front",
                             {sqlQuote(brand + ' ' + Str(*group)), sqlQuote(*field(Subcategory)), name, sizes,
                              sqlQuote(primitive), sqlQuote(pictureFile(image, reference))});
        if (hasCategory) {
            const bool isReadyMade = primitive == "drink can standard" || primitive == "drink can tall";
            return insertion(reference,
                             "reference,brand,brand_category,productline,name,width,depth,height,primitive,"
                             "readymade_primitive,texture_front,side_color_top,weight",
                             {sqlQuote(brand), sqlQuote(*group), sqlQuote(""), name, sizes,
                              sqlQuote(primitive), sqlQuote(isReadyMade ? "1" : "0"),
                              sqlQuote("zProducts\\" + image), "16777215", *weight});
        }
        return insertion(
            reference,
            "reference,brand,productline,name,width,depth,height,primitive,texture_front,stackable,"
            "category",
            {sqlQuote(brand), sqlQuote(*group), name, sizes, sqlQuote(primitive), sqlQuote(image),
             sqlQuote(textOr(Stackable, "0")), sqlQuote(textOr(Behavior, "0"))});
    }

private:
    std::optional<Str> size(std::string_view line, Column column) const
    {
        std::optional<Str> number = decimalNumber(tabField(line, columns_[column]));
        if (number && isMillimetres_[column])
            *number += "*0.1";
        return number;
    }

    static Str pictureFile(const Str& image, const Str& reference)
    {
        const Str& file = image.empty() ? reference : image;
        return file + (image.find('.') == Str::npos ? ".png" : "");
    }

    static ProductInsertion insertion(const Str& reference, std::string_view columns,
                                      std::initializer_list<Str> values)
    {
        Str statement = "INSERT INTO PRODUCT (" + Str(columns) + ") VALUES(" + sqlQuote(reference);
        for (const Str& value : values)
            statement.append(",").append(value);
        return {reference, statement + ')'};
    }

    std::array<int, ColumnCount> columns_{};
    std::array<bool, ColumnCount> isMillimetres_{};
};

} // namespace

ProductList readProductList(std::string_view text)
{
    constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF";
    if (text.starts_with(ByteOrderMark))
        text.remove_prefix(ByteOrderMark.size());
    const ListReader reader(cutLine(text));
    ProductList list;
    for (int number = 2; !text.empty(); ++number) {
        const std::string_view line = cutLine(text);
        if (line.empty())
            continue;
        if (auto product = reader.read(line))
            list.products.push_back(std::move(*product));
        else
            list.unreadLines.push_back(number);
    }
    return list;
}

} // namespace qorin
