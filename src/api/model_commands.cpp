// The class "Model": the scene as a whole, and the files that it comes from and goes to.
#include "api/command_classes.h"
#include "api/drag_commands.h"
#include "api/node_commands.h"
#include "api/plano_values.h"
#include "api/viewed_items.h"
#include "core/trace.h"
#include "core/value_text.h"
#include "files/model_files.h"
#include "pictures/true_picture.h"
#include "plano/custom_bay.h"
#include "plano/elements.h"
#include "scene/event_scripts.h"
#include "scene/lighting.h"
#include "scene/preparation.h"
#include "scene/qor_material.h"
#include "scene/qor_script.h"
#include "tools/object_drop.h"
#include "tools/tool_table.h"
#include "tools/view_input.h"
#include "workspace/file_needs.h"
#include "workspace/i_qorin_view.h"
#include "workspace/model_opening.h"
#include "workspace/player_settings.h"

#include <algorithm>

namespace qorin {

namespace {

using Model = QorUniverse;
using Player = IQorinApplication;

// Models from files.

Str formatStatus(LoadStatus status)
{
    if (status == LoadStatus::ModelLoaded)
        return "OK";
    return status == LoadStatus::WrongPassword ? "WrongPassword" : "UnknownError";
}

auto load(const char* usage,
          LoadStatus (*load)(Player& player, std::string_view path, const ScriptSource& script),
          const char* sentence)
{
    const auto answer = [=](Call& call) {
        const std::optional<Str> path = as::fileName.parse(call);
        return formatStatus(path ? load(call.player, *path, call.script) : LoadStatus::NoModel);
    };
    return function(usage, answer, sentence);
}

auto loadAsync(const char* usage, void (Player::*start)(std::string_view path, const ScriptSource& script),
               const char* sentence)
{
    const auto answer = [=](Call& call) {
        const std::optional<Str> path = as::fileName.parse(call);
        if (path)
            (call.player.*start)(*path, call.script);
        return success(path.has_value());
    };
    return function(usage, answer, sentence);
}

void lightEvenly(WorkLighting& lighting)
{
    lighting.setAmbientIntensity(1);
    lighting.setSaturation(1);
    while (QorDirLight* const light = lighting.getLights().getFirst())
        lighting.deleteLight(*light);
}

Str openFromString(Call& call)
{
    auto model = readModelText(call.player, restOfStatement(call));
    if (!model)
        traceMessage("The text is damaged, or no model");
    else if (call.player.getView().getInput().hasTool(ToolId::PlanoPick))
        lightEvenly(model->workLighting); // or the user would pick colours that the products do not have
    return formatStatus(showModel(call.player, std::move(model)));
}

Str makeNew(Call& call)
{
    auto model = std::make_unique<Model>(call.player.resolvePath({}));
    model->objects.add("DUMMY");
    prepareUniverseShapes(*model); // which lights it
    call.player.setUniverse(std::move(model));
    return "1";
}

Str save(Call& call, Model& model)
{
    const std::optional<Str> path = as::fileName.parse(call);
    if (!path)
        return "0";
    const Str file = call.player.resolveNewPath(*path);
    const bool isSaved = !isFileNeeded(file, model) && saveModelFile(model, file, viewedObject(call));
    if (isSaved)
        model.setModified(false);
    else
        call.report("The model cannot be written to", file);
    return success(isSaved);
}

Str saveToString(Call& call, Model& model)
{
    const Str folder = call.player.resolvePath({});
    const QorObject* const shown = viewedObject(call);
    const bool isPlanogram = call.player.getSettings().planogram && shown && shown->getUniverse() == &model;
    return isPlanogram ? savePlanogramToBase64(*shown, folder) : saveModelToBase64(model, folder, shown);
}

Str undo(Call& call)
{
    call.player.undo();
    return {};
}

// These take their arguments without quotes, and answer nothing.

Str dragObject(Call& call)
{
    startDrag(call, MoveSODAD(resolveUniRefObject(call, restOfStatement(call))));
    return {};
}

// As an element that can stand on a shelf. A model of a whole bay takes its place at once.
Str dragPlanogramItem(Call& call)
{
    QorObject* const shown = call.player.getPlanogram() ? viewedObject(call) : nullptr;
    QorObject* const item = shown ? resolveUniRefObject(call, restOfStatement(call)) : nullptr;
    if (!item)
        return {};
    if (!isCustomBay(*item))
        startDrag(call, PlanoItemDAD(item));
    else if (!call.isInquiryOnly())
        addBayToRow(call, *shown, readCustomBay(*item), item);
    return {};
}

Str dragMaterial(Call& call)
{
    std::string_view name = restOfStatement(call);
    const std::string_view file = cutAt(name, ',');
    startDrag(call, MaterialDAD(resolveUniRefMaterial(call, file, name)));
    return {};
}

Str dropObject(Call& call)
{
    // There is no answer to inquire for, and to look for the object would bring its model into the scene.
    if (call.isInquiryOnly())
        return {};
    const std::string_view all = restOfStatement(call);
    std::string_view file = all;
    for (int i = 0; i < 3; ++i) // the name may have commas itself
        file = file.substr(0, file.rfind(','));
    const MoveSODAD object(resolveUniRefObject(call, file));
    dropSOPayload(call.player.getView(), object,
                  textToVect3(all.substr(std::min(file.size() + 1, all.size()))));
    return {};
}

// About the model.

std::optional<Model::MetadataText> parseMetadataKey(Call& call)
{
    static const as::Choice<Model::MetadataText> keys = {
        {"Creator", Model::Creator},     {"Date", Model::Date},     {"Description", Model::Description},
        {"Publisher", Model::Publisher}, {"Rights", Model::Rights}, {"Title", Model::Title},
    };
    if (restOfStatement(call).empty())
        call.report("Enumerator expected");
    return keys.parse(call);
}

Str getMetadata(Call& call, Model& model)
{
    const auto key = parseMetadataKey(call);
    return key ? model.getMetadata(*key) : Str();
}

Str setMetadata(Call& call, Model& model)
{
    const auto key = parseMetadataKey(call);
    const auto text = key && expectComma(call) ? as::text.parse(call) : std::nullopt;
    if (text)
        model.setMetadata(*key, *text);
    return success(text.has_value());
}

Str setOwnerPassword(Call& call, Model& model)
{
    const std::optional<Str> password = as::text.parse(call);
    if (password)
        model.setOwnerPassword(*password);
    return success(password.has_value());
}

Str countPictureBytes(Call&) { return intToText(getPicturesMemory()); }

Str isModified(Call&, Model& model) { return success(model.isModified()); }

Str setModified(Call& call, Model& model)
{
    if (const std::optional<bool> modified = as::boolean.parse(call))
        model.setModified(*modified);
    return {};
}

} // namespace

const CommandClass& modelCommands()
{
    static const CommandClass commands = ClassCommands<Model>(
        "Model", [](Call& call) { return &call.universe(); },
        {
            eventScript("OnClickScript", SceneEvent::Click,
                        "Runs on a click where no instance has a script for it."),
            eventScript("OnLoadScript", SceneEvent::Load,
                        "Runs when the model is opened, with all that a host may do. `ToolsPreferences "
                        "Experiencing 0` switches it off, as it does the other scripts."),
            eventScript("OnMouseDownScript", SceneEvent::MouseDown,
                        "Runs when the left button is pressed where no instance has a script for that."),
            eventScript("OnMouseOutScript", SceneEvent::MouseOut,
                        "Runs when the pointer leaves the background for an instance."),
            eventScript("OnMouseOverScript", SceneEvent::MouseOver,
                        "Runs when the pointer comes onto the background."),
            eventScript("OnMouseUpScript", SceneEvent::MouseUp,
                        "Runs when the left button is released where no instance has a script for that."),
            property("PicturesQuality", as::real, &Model::getPicturesQuality, &Model::setPicturesQuality,
                     "How well files keep the pictures; the lower, the smaller they are."),
            property("SavePictures", as::boolean, &Model::getSavePictures, &Model::setSavePictures,
                     "0 leaves those out of files that are found under their FileName. Whoever opens one "
                     "then needs them, too."),
            property("Tooltip", as::text, &Model::getTooltip, &Model::setTooltip,
                     "Shows up under a resting pointer where no instance has a tooltip."),

            withoutArguments("0", function("New", makeNew,
                                           "Puts an empty scene in place of this one. Colours, materials and "
                                           "all else go with the old one.")),
            load("Open 'file'", openModel,
                 "Puts the model of a file or an address in place of this one, runs its OnLoadScript, and "
                 "answers `OK`. What is no model answers `UnknownError`, and the scene stays."),
            loadAsync(
                "OpenAsync 'file'", &Player::openModelAsync,
                "Opens a model as Open does, but does not wait for a slow server or disk. The event "
                "`ModelOpened` or `ModelLoadAsyncFailed` tells how it went, unless the next OpenAsync or "
                "AddAsync stops it. Another scene, by New or Open, ends it as a failure."),
            function("OpenFromString base64", openFromString,
                     "Opens what SaveToString has answered. While the tool `PlanoPick` is chosen, the light "
                     "is even, so that "
                     "all colours are seen as they are."),
            load("Add 'file'", addModel,
                 "Opens a model and puts all that is in it into this one. Names that are taken get a number. "
                 "Then the OnLoadScript of this scene runs again, and never that of the added model."),
            loadAsync(
                "AddAsync 'file'", &Player::addModelAsync,
                "Adds a model as Add does, but does not wait for a slow server or disk: into the scene that "
                "is there when it comes. The event `ModelOpened` or `ModelLoadAsyncFailed` tells how it "
                "went, unless the next OpenAsync or AddAsync stops it."),
            elementFunction(
                "Save 'file'", "0", save,
                "Writes the scene into a file, as Base64 text when its name ends with `.qmo_b64`. "
                "When that fails, the file stays as it was."),
            elementFunction(
                "SaveToString", "", saveToString,
                "Answers the scene as Base64 text, for `Model OpenFromString`. In planogram mode "
                "it leaves out the pictures that are found under their FileName, and all objects but the "
                "one that the view shows with what that holds."),
            function("Undo", undo,
                     "Takes back what the user has dragged or dropped last: see \"The mouse\"."),

            elementFunction("GetMetadata Creator or Date or Description or Publisher or Rights or Title", "",
                            getMetadata, "A text about the model, for people and catalogues."),
            elementFunction("SetMetadata key,'text'", "0", setMetadata, "The key is one of those above."),
            elementFunction("SetOwnerPassword 'text'", "0", setOwnerPassword,
                            "Whoever opens what is saved from now on must know it: see \"Files\". An "
                            "empty one protects nothing."),
            withoutArguments("", elementFunction(
                                     "GetOwnerPasswordHash", "",
                                     [](Call&, Model& model) { return model.getOwnerPasswordHash(); },
                                     "What files have of the password. It cannot be found out from that.")),
            deprecated(withoutArguments("", function("GetOwnerName", [](Call&) { return Str("invalid"); }))),

            withoutArguments(
                "0",
                elementFunction("GetModified", "0", isModified,
                                "Whether anything has changed since the scene was new, opened or saved.")),
            elementFunction("IsModified", "0", isModified, "Answers as GetModified does."),
            elementFunction("SetModified 0 or 1", "", setModified,
                            "0 makes changes count from now on; 1 counts as one."),
            versionFunction(),
            elementFunction(
                "GetTreeViewVersion", "",
                [](Call&, Model& model) { return formatChangeId(model.treeViewVersion); },
                "Another number when anything in the scene comes or goes, or a name changes: for a tree of "
                "it in your program."),
            withoutArguments("", function("GetPicturesMemory", countPictureBytes,
                                          "Bytes that the pictures of all players take.")),

            function("DragDropMaterial file,material", dragMaterial,
                     "Puts a material of another model in the user's hand. The scene gets a copy where it is "
                     "dropped, one for all drops."),
            function("DragDropObject file", dragObject,
                     "Puts the first object of another model in the user's hand."),
            function("DropObject file,x,y,z", dropObject,
                     "Puts the first object of another model at a point of the scene, or on the nearest hook "
                     "that fits."),
            function("PlanoDragDropObject file", dragPlanogramItem,
                     "Puts a product of another model in the user's hand, who drops it on a shelf. A bay "
                     "stands in the row at once."),
            function("PlanoDragDropRow", answerNothing),
        });
    return commands;
}

} // namespace qorin
