// Prints the page about model files anew: its guide as it is, and the tables from the records.
//
//     model_files_reference docs/model-files.md
#include "docs/guide.h"
#include "files/model_records.h"
#include "files/stream_items.h"

#include <iomanip>
#include <sstream>

using namespace qorin;

namespace {

// As the guide has them: values in decimal digits, chunks in hexadecimal ones.
std::string numberOf(std::uint16_t id)
{
    std::ostringstream text;
    if (id >= StreamItem::FirstChunk)
        text << "0x" << std::hex << std::uppercase;
    text << id;
    return text.str();
}

std::string typeOf(const ItemContent& content)
{
    std::string type(content.type);
    return content.recordTag ? type + ' ' + numberOf(content.recordTag) : type;
}

std::string meaningOf(const ItemEntry& item)
{
    std::string text(item.meaning);
    if (!item.content.getNames)
        return text;
    const char* separator = " (";
    for (const std::string_view name : item.content.getNames()) {
        text.append(separator).append(name);
        separator = ", ";
    }
    return text + ')';
}

// What is inside an item follows it, one step further in.
void printItems(const ItemContent& content, const std::string& indent)
{
    if (!content.getItems)
        return;
    for (const ItemEntry& item : content.getItems()) {
        std::cout << "| " << indent << numberOf(item) << " | " << typeOf(item.content) << " | "
                  << meaningOf(item) << " |\n";
        printItems(item.content, indent + "› ");
    }
}

void printPart(const ItemEntry& part)
{
    std::cout << "\n### " << numberOf(part) << ' ' << part.meaning << '\n';
    if (!part.content.getItems) {
        std::cout << "\nA chunk of the type \"" << part.content.type << "\".\n";
        return;
    }
    if (part.content.recordTag)
        std::cout << "\nRecords " << numberOf(part.content.recordTag) << ":\n";
    std::cout << "\n| Item | Type | |\n|---|---|---|\n";
    printItems(part.content, "");
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 2 || !printGuide(argv[1]))
        return 1;
    for (const ItemEntry& part : modelParts())
        printPart(part);
}
