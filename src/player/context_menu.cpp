#include "player/context_menu.h"

#include "core/numbers.h"
#include "core/version.h"
#include "platform/message_box.h"
#include "player/log.h"
#include "player/menu_builder.h"
#include "player/planogram_menu.h"
#include "render/kernels/kernels.h"
#include "scene/qor_universe.h"
#include "workspace/i_qorin_application.h"
#include "workspace/i_qorin_view.h"

namespace qorin {

namespace {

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

void tell(IQorinApplication& player, const Str& text)
{
    player.showMessageBox({MessageBox::Info, "Qorin 3D", text});
}

void fillPlainMenu(MenuBuilder& menu, IQorinApplication& player)
{
    addQualityItem(menu, player);
    addFullScreenItem(menu, player);
    menu.addLine();
    menu.add("Information...", [&player] { tell(player, describe(*player.getUniverse())); },
             {player.getUniverse()->hasMetadata()});
    menu.add("About " + playerVersion() + "..." + buildText(),
             [&player] { tell(player, playerVersion() + buildText()); });
}

} // namespace

Str playerVersion() { return "Qorin 3D Player v" + intToText(MajorVersion) + '.' + intToText(MinorVersion); }

Str buildText() { return &getKernels() == &avx2::kernels ? "  ( 64-bit AVX2 )" : "  ( 64-bit )"; }

void addQualityItem(MenuBuilder& menu, IQorinApplication& player)
{
    IQorinView& view = player.getView();
    menu.add(
        "High Visual Quality", [&view] { view.setHighQuality(!view.hasHighQuality()); },
        MenuBuilder::checkedWhen(view.hasHighQuality()));
}

void addFullScreenItem(MenuBuilder& menu, IQorinApplication& player)
{
    IQorinView& view = player.getView();
    menu.add(
        "Full Screen (Press Esc to exit)", [&view] { view.setFullScreen(!view.isFullScreen()); },
        MenuBuilder::checkedWhen(view.isFullScreen()));
}

void showContextMenu(IQorinApplication& player, const Log& errors, void* hostWindow)
{
    MenuBuilder menu;
    if (player.getPlanogram())
        fillPlanogramMenu(menu, player);
    else
        fillPlainMenu(menu, player);
    if (!errors.isEmpty())
        menu.add("Error Log", [&player, &errors] { tell(player, errors.text()); });
    menu.show(player, hostWindow);
}

} // namespace qorin
