#include "reports/replace_files.h"

#include "core/file_names.h"
#include "core/numbers.h"
#include "os/files.h"
#include "plano/planogram.h"
#include "platform/message_box.h"
#include "workspace/i_qorin_application.h"

namespace qorin {

std::optional<Str> findPicturesFolder(IQorinApplication& player)
{
    const Planogram* const planogram = player.getPlanogram();
    if (!planogram || planogram->prefs->defaultFolder.empty())
        return std::nullopt;
    const Str folder = player.resolvePath(planogram->prefs->defaultFolder);
    if (canWriteInto(folder))
        return folder;
    tellPlanner(player, (fileExists(folder) ? "No files can be written into the folder \""
                                            : "There is no folder \"") +
                            folder + "\".");
    return std::nullopt;
}

bool mayReplaceFiles(IQorinApplication& player, const std::vector<Str>& paths)
{
    constexpr int Named = 10; // the box has to fit on the screen
    Str names;
    int count = 0;
    for (const Str& path : paths)
        if (fileExists(path) && ++count <= Named)
            names += '\n' + Str(fileNameOf(path));
    if (count > Named)
        names += "\nand " + intToText(count - Named) + " more";
    const Str question =
        count > 1 ? "These files exist already. Replace them?\n" : "This file exists already. Replace it?\n";
    return count == 0 ||
           player.showMessageBox({MessageBox::YesNo, "Gondolux", question + names}) == Answer::Yes;
}

} // namespace qorin
