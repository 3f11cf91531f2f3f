// The classes of the command language, each in the file that has its name.
#pragma once

#include <span>
#include <string_view>

namespace qorin {

class CommandClass;

const CommandClass& animationCommands();
const CommandClass& backgroundCommands();
const CommandClass& cameraCommands();
const CommandClass& childHookCommands();
const CommandClass& colorCommands();
const CommandClass& colorMapCommands();
const CommandClass& colorMapStripCommands();
const CommandClass& dxfImporterCommands();
const CommandClass& faceCommands();
const CommandClass& hotSegmentCommands();
const CommandClass& hotSpotCommands();
const CommandClass& instanceCommands();
const CommandClass& lightSourceCommands();
const CommandClass& materialCommands();
const CommandClass& meshCommands();
const CommandClass& modelCommands();
const CommandClass& noiseGeneratorCommands();
const CommandClass& objectCommands();
const CommandClass& parentHookCommands();
const CommandClass& pictureCommands();
const CommandClass& planoCommands();
const CommandClass& playerCommands();
const CommandClass& realisticLightCommands();
const CommandClass& realisticLightingCommands();
const CommandClass& rendererCommands();
const CommandClass& sceneCommands();
const CommandClass& scriptCommands();
const CommandClass& snapshotCommands();
const CommandClass& soCommands();
const CommandClass& solidTextureCommands();
const CommandClass& solidTextureComponentCommands();
const CommandClass& stageCommands();
const CommandClass& threeDSImporterCommands();
const CommandClass& toolCommands();
const CommandClass& toolsPreferencesCommands();
const CommandClass& uiCommands();
const CommandClass& vertexCommands();
const CommandClass& viewCommands();
const CommandClass& workLightCommands();
const CommandClass& workLightingCommands();

// All classes, in the order of their words.
std::span<const CommandClass* const> commandClasses();

// The class of exactly this word, or null.
const CommandClass* findCommandClass(std::string_view word);

} // namespace qorin
