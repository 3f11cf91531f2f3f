// The classes "3DSImporter" and "DXFImporter": what "Model Open" does with such files.
#include "api/command_classes.h"
#include "api/commands.h"
#include "workspace/player_settings.h"

namespace qorin {

namespace {

template <class Options>
std::vector<CommandWord> commonOptions()
{
    return commandsFor<Options>({
        property("AutoSmoothing", as::boolean, &Options::getAutoSmoothing, &Options::setAutoSmoothing,
                 "Whether faces that bend by less than the SmoothingAngle look like one round surface."),
        property("CenterScene", as::boolean, &Options::getCenterScene, &Options::setCenterScene,
                 "Whether the middle of the scene comes to lie at 0,0,0."),
        property("MergeTriangles", as::boolean, &Options::getMergeTriangles, &Options::setMergeTriangles,
                 "Whether two triangles become one face where they can."),
        property("SmoothingAngle", as::degrees, &Options::getSmoothingAngle, &Options::setSmoothingAngle, ""),
        property("TwoSidedFaces", as::boolean, &Options::getTwoSidedFaces, &Options::setTwoSidedFaces,
                 "Whether faces are drawn from both sides."),
        property("UnifyNormals", as::boolean, &Options::getUnifyNormals, &Options::setUnifyNormals,
                 "Whether faces that share an edge are turned to the same side."),
    });
}

} // namespace

const CommandClass& threeDSImporterCommands()
{
    using Options = ThreeDSImportOptions;
    static const CommandClass commands = ClassCommands<Options>(
        "3DSImporter", [](Call& call) { return &call.player.getSettings().threeDSImport; },
        {
            property("FixBadParity", as::boolean, &Options::getFixBadParity, &Options::setFixBadParity,
                     "Whether meshes that the file has mirrored are turned the right way round again."),
            property("LightsSize", as::real, &Options::getLightsSize, &Options::setLightsSize,
                     "How large the symbols of lights become, as a part of the size of the scene."),
        },
        commonOptions<Options>());
    return commands;
}

const CommandClass& dxfImporterCommands()
{
    using Options = DXFImportOptions;
    static const CommandClass commands = ClassCommands<Options>(
        "DXFImporter", [](Call& call) { return &call.player.getSettings().dxfImport; },
        {
            property("ArcsAngle", as::degrees, &Options::getArcsAngle, &Options::setArcsAngle,
                     "How much of a circle or an arc becomes one straight piece."),
        },
        commonOptions<Options>());
    return commands;
}

} // namespace qorin
