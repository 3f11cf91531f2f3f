// The models inside this one. A file has their names only: what they hold is in files of their own.
#include "core/addresses.h"
#include "core/file_names.h"
#include "core/trace.h"
#include "files/file_reference.h"
#include "files/model_downloads.h"
#include "files/model_reader.h"
#include "files/model_writer.h"
#include "files/node_records.h"
#include "os/files.h"
#include "scene/catalogue_item.h"
#include "scene/multiverse.h"
#include "scene/qor_universe.h"

#include <filesystem>
#include <unordered_map>
#include <unordered_set>

namespace qorin {

namespace {

enum : std::uint16_t { ModelList = 0x804B, ModelRecord = 0x804C };

// For whoever opens this model without that one.
constexpr ItemEntry ItemText{0x8F0A, "the text of the product, tester or shop tool in it", holds::a<Str>},
    ItemCorner{1, "the corner of the box around that where all coordinates are lowest", holds::a<Vect3>},
    ItemSize{3, "the size of that box", holds::a<Vect3>};

// Those that the written objects show: the scene may hold others, which the user has in hand or has deleted.
// Nobody would find one again that has no file, as the one with the names of bays. What shows it is not
// written either.
std::vector<const QorUniRef*> modelsToWrite(const ModelWriter& writer)
{
    std::unordered_set<const QorUniverse*> shown;
    for (const QorObject& object : writer.universe.objects)
        if (object.mark)
            for (const SO& instance : object.getSOs())
                if (instance.getObject())
                    shown.insert(instance.getObject()->getUniverse());
    std::vector<const QorUniRef*> models;
    for (const QorUniRef& model : writer.universe.multiverse.getUniRefs())
        if (shown.contains(model.universe.get()) && !model.universe->getRemoteFileName().empty())
            models.push_back(&model);
    return models;
}

// Somebody may have given another name to a folder around the model and the scene, which is open meanwhile.
// Then the same file is below one of the folders around the new one.
Str findPlace(const QorUniRef& model, const Str& newFolder)
{
    const Str& name = model.universe->getRemoteFileName();
    if (model.isMissing || isAddress(name) || fileExists(name))
        return name;
    const auto& [place, size, time] = model.file;
    for (std::filesystem::path folder = newFolder; folder.has_relative_path(); folder = folder.parent_path())
        for (auto rest = place.find('/'); rest != Str::npos; rest = place.find('/', rest + 1)) {
            const FileVersion found = findVersion(folder.native() + place.substr(rest));
            if (fileExists(std::get<Str>(found)) && found == FileVersion(std::get<Str>(found), size, time))
                return std::get<Str>(found);
        }
    traceMessage("The scene that is saved shows objects out of a file that has gone: " + name);
    return name;
}

Str itemTextOf(const QorUniverse& model)
{
    QorObject* const top = model.firstTopObject();
    const QorObject* const item = top ? productInside(*top, Tools::Included) : nullptr;
    return item ? item->getUserData() : Str();
}

void writeItem(ModelWriter& writer, const QorUniverse& model)
{
    const Str text = itemTextOf(model);
    if (text.empty())
        return;
    writer.text(ItemText, text);
    if (const Box3& box = model.firstTopObject()->getBox(); box.valid()) {
        writer.value<ItemCorner.id>(box.min);
        writer.value<ItemSize.id>(box.size());
    }
}

void writeSubUniverses(ModelWriter& writer)
{
    const std::vector<const QorUniRef*> models = modelsToWrite(writer);
    if (models.empty())
        return;
    const auto list = writer.open(ModelList);
    std::int32_t place = 0;
    for (const QorUniRef* model : models) {
        const auto record = writer.open(ModelRecord);
        const Str file = findPlace(*model, writer.folder);
        writeFileReference(writer, file, directoryOf(file));
        writeItem(writer, *model->universe);
        writer.modelPlaces.try_emplace(model->universe.get(), place++);
    }
}

// Reads the models that a record names, most of them one.
class ModelsToRead {
public:
    explicit ModelsToRead(ModelReader& reader) : reader_(reader) {}

    void add(const Str& name, const StreamItem& record)
    {
        const std::vector<Str> places = reader_.session.findInside(name, reader_.universe);
        const auto known = reader_.session.readInside(places);
        isWhole_ = isWhole_ && known;
        if (!isWhole_)
            return;
        const std::shared_ptr<QorUniverse>& model = *known;
        const Str itemText = record.find(ItemText).text();
        if (!model) {
            QorObject* const standIn =
                addStandIn(name, absoluteStoredPath(name, reader_.universe.getName()), itemText, record);
            reader_.modelsInside.push_back({standIn->getUniverse(), standIn, true, standIn});
            return;
        }
        const auto [top, isNew] = shown_.try_emplace(model.get());
        if (isNew)
            top->second = model->firstTopObject();
        addToScene(model, name);
        QorObject* const standIn = reader_.session.isDamaged(*model)
                                       ? addStandIn(name, model->getRemoteFileName(),
                                                    itemText.empty() ? itemTextOf(*model) : itemText, record)
                                       : nullptr;
        reader_.modelsInside.push_back({model.get(), top->second, false, standIn});
    }

    // False when some are on their way. All that is missing is asked for by now.
    bool isWhole() const { return isWhole_; }

private:
    QorUniRef& addToScene(std::shared_ptr<QorUniverse> model, const Str& name)
    {
        const FileVersion file = reader_.session.findVersion(model->getRemoteFileName());
        return reader_.universe.multiverse.add(std::move(model), name, 0, file);
    }

    // See QorUniRef::isMissing.
    QorObject* addStandIn(const Str& name, const Str& place, const Str& itemText, const StreamItem& record)
    {
        constexpr std::size_t Size = 10'000; // bytes, of a universe with one object
        reader_.spend(Size + itemText.size());
        auto universe = std::make_shared<QorUniverse>();
        QorObject& standIn = universe->objects.add(name);
        standIn.setUserData(itemText);
        const auto corner = record.find(ItemCorner).as<Vect3>(), size = record.find(ItemSize).as<Vect3>();
        if (corner && size)
            keepRoomFor(standIn, {*corner, *corner + *size});
        universe->setRemoteFileName(place);
        addToScene(std::move(universe), name).isMissing = true;
        return &standIn;
    }

    ModelReader& reader_;
    std::unordered_map<const QorUniverse*, QorObject*> shown_; // a file may name one model thousands of times
    bool isWhole_ = true;
};

void readSubUniverses(ModelReader& reader, const StreamItem& list)
{
    ModelsToRead models(reader);
    reader.records(list, ModelRecord, [&](const StreamItem& record) {
        reader.records(record, FileName, [&](const StreamItem& item) {
            models.add(readFileReference(item, record, reader.universe.getName()), record);
        });
    });
    if (!models.isWhole())
        throw FileOnItsWay();
}

} // namespace

ModelPart parts::modelsInside()
{
    return makePart({ModelList, "other models whose objects this one shows",
                     holds::records<ModelRecord, FileName, FilePlace, ItemText, ItemCorner, ItemSize>},
                    writeSubUniverses, readSubUniverses);
}

} // namespace qorin
