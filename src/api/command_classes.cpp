#include "api/command_classes.h"

#include "api/commands.h"

#include <algorithm>

namespace qorin {

std::span<const CommandClass* const> commandClasses()
{
    static const CommandClass* const classes[] = {
        &threeDSImporterCommands(),
        &animationCommands(),
        &backgroundCommands(),
        &cameraCommands(),
        &childHookCommands(),
        &colorCommands(),
        &colorMapCommands(),
        &colorMapStripCommands(),
        &dxfImporterCommands(),
        &faceCommands(),
        &hotSegmentCommands(),
        &hotSpotCommands(),
        &instanceCommands(),
        &lightSourceCommands(),
        &materialCommands(),
        &meshCommands(),
        &modelCommands(),
        &noiseGeneratorCommands(),
        &objectCommands(),
        &parentHookCommands(),
        &pictureCommands(),
        &planoCommands(),
        &playerCommands(),
        &realisticLightCommands(),
        &realisticLightingCommands(),
        &rendererCommands(),
        &soCommands(),
        &sceneCommands(),
        &scriptCommands(),
        &snapshotCommands(),
        &solidTextureCommands(),
        &solidTextureComponentCommands(),
        &stageCommands(),
        &toolCommands(),
        &toolsPreferencesCommands(),
        &uiCommands(),
        &vertexCommands(),
        &viewCommands(),
        &workLightCommands(),
        &workLightingCommands(),
    };
    return classes;
}

const CommandClass* findCommandClass(std::string_view word)
{
    const auto classes = commandClasses();
    const auto found = std::find_if(classes.begin(), classes.end(), [&](const CommandClass* commands) {
        return commands->getWord() == word;
    });
    return found == classes.end() ? nullptr : *found;
}

} // namespace qorin
