#include "player/context_menu.h"

#include "core/numbers.h"
#include "platform/message_box.h"
#include "platform/popup_menu.h"
#include "player/i_qorin_application.h"
#include "player/log.h"
#include "player/version.h"
#include "render/kernels/kernels.h"
#include "scene/qor_universe.h"
#include "view/i_qorin_view.h"

namespace qorin {

namespace {

enum Choice { HighQuality = 1, FullScreen, Information, About, ErrorLog };

MenuItem::Mark checkedWhen(bool on) { return on ? MenuItem::Check : MenuItem::Unmarked; }

Str playerVersion() { return "Qorin 3D Player v" + intToText(MajorVersion) + '.' + intToText(MinorVersion); }

Str buildText() { return &getKernels() == &avx2::kernels ? "  ( 64-bit AVX2 )" : "  ( 64-bit )"; }

Menu makeMenu(IQorinApplication& player, const Log& errors)
{
    const IQorinView& view = player.getView();
    Menu menu{
        {HighQuality, "High Visual Quality", true, checkedWhen(view.hasHighQuality())},
        {FullScreen, "Full Screen (Press Esc to exit)", true, checkedWhen(view.isFullScreen())},
        {},
        {Information, "Information...", player.getUniverse()->hasMetadata()},
        {About, "About " + playerVersion() + "..." + buildText()},
    };
    if (!errors.isEmpty())
        menu.push_back({ErrorLog, "Error Log"});
    return menu;
}

Str describe(const QorUniverse& universe)
{
    using U = QorUniverse;
    Str text;
    for (const auto& [name, key] :
         {std::pair("Title", U::Title), std::pair("Date", U::Date), std::pair("Creator", U::Creator),
          std::pair("Description", U::Description), std::pair("Publisher", U::Publisher),
          std::pair("Rights", U::Rights)})
        if (const Str& value = universe.getMetadata(key); !value.empty())
            text.append(name).append(": ").append(value).append("\n");
    return text;
}

} // namespace

void showContextMenu(IQorinApplication& player, const Log& errors, void* hostWindow)
{
    const auto tell = [&](const Str& text) { player.showMessageBox({MessageBox::Info, "Qorin 3D", text}); };
    const int choice = showPopupMenu(makeMenu(player, errors), hostWindow);
    IQorinView& view = player.getView();
    switch (choice) {
    case HighQuality:
        return view.setHighQuality(!view.hasHighQuality());
    case FullScreen:
        return view.setFullScreen(!view.isFullScreen());
    case Information:
        return tell(describe(*player.getUniverse()));
    case About:
        return tell(playerVersion() + buildText());
    case ErrorLog:
        return tell(errors.text());
    default:
        return;
    }
}

} // namespace qorin
