#include "plano/database_files.h"

#include "core/base64.h"
#include "core/numbers.h"
#include "core/tab_fields.h"
#include "os/files.h"
#include "plano/host_database.h"
#include "platform/cursor.h"
#include "platform/file_dialog.h"
#include "workspace/i_qorin_application.h"

namespace qorin {

namespace {

constexpr std::size_t LargestFile = std::size_t{1} << 31;

} // namespace

bool uploadFile(IQorinApplication& player, const Str& path, const Str& name)
{
    constexpr std::size_t PieceSize = 60'000; // which the database can take
    const std::optional<Str> file = readWholeFile(player.resolvePath(path), LargestFile);
    if (!file || !queueGenCommand(player, "OpenFile", name))
        return false;
    for (std::size_t start = 0; start < file->size(); start += PieceSize) {
        const auto percentage = static_cast<std::int64_t>((200 * start / file->size() + 1) / 2);
        queueGenCommand(player, "WriteToFile", base64Encode(file->substr(start, PieceSize)),
                        "Uploading " + name + ' ' + intToText(percentage) + " %");
    }
    queueGenCommand(player, "CloseFile", {});
    return true;
}

std::optional<ProductList> uploadProducts(IQorinApplication& player, const Str& path)
{
    const AutoWaitCursor cursor;
    const std::optional<Str> text = readWholeFile(path, LargestFile);
    if (!text)
        return std::nullopt;
    ProductList list = readProductList(readSpreadsheet(*text));
    for (const ProductInsertion& product : list.products)
        if (queueDBCommand(player, product.statement))
            queueGenCommand(player, "BuildProduct", product.reference);
    return list;
}

void importDatabase(IQorinApplication& player)
{
    const Str path = player.askForFile({"Open", {{"TAB separated values", "txt"}}, FileDialog::ExistingFile});
    if (const auto file = readWholeFile(path, LargestFile))
        queueGenCommand(player, "ImportDB", base64Encode(*file), "Importing DB");
}

} // namespace qorin
