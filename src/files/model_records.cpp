#include "files/model_records.h"

#include "files/model_reader.h"
#include "files/model_stream.h"
#include "files/node_records.h"
#include "scene/background.h"
#include "scene/catalogue_item.h"
#include "scene/element_kinds.h"
#include "scene/lighting.h"
#include "scene/qor_animation.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"

#include <unordered_map>
#include <unordered_set>

namespace qorin {

namespace {

// In the order in which they are written: what others refer to comes first, and the password before all that
// it protects, since a file may lack its end. Where the universe itself has a text to be stored, a field will
// do: see files/record_fields.h.
const ModelPart Parts[] = {
    parts::versions(),      parts::ownerPassword(), parts::modelsInside(),    parts::animation(),
    parts::colors(),        parts::scripts(),       parts::colorMaps(),       parts::noiseGenerators(),
    parts::solidTextures(), parts::pictures(),      parts::materials(),       parts::lightSources(),
    parts::workLighting(),  parts::realLighting(),  parts::cameraTracks(),    parts::meshes(),
    parts::events(),        parts::metadata(),      parts::objects(),         parts::hookAssociations(),
    parts::background(),    parts::selectionBox(),  parts::pictureSettings(),
};

void selectObject(QorUniverse& universe, QorObject& object)
{
    object.markUsed();
    const LinkVisitor mark = [](const NodeLink& link) {
        if (auto* const node = static_cast<UniNode*>(link.getItem()))
            node->markUsed();
    };
    universe.background.visitReferences(mark);
    universe.realLighting.visitReferences(mark);
}

// Takes the marks from nodes, and from what nobody else needs.
class Omission {
public:
    void add(UniNode& node)
    {
        node.mark = false;
        node.visitReferences([this](const NodeLink& link) {
            auto* const needed = static_cast<UniNode*>(link.getItem());
            if (!needed)
                return;
            const auto [others, isNew] = others_.try_emplace(needed);
            if (isNew)
                others->second = countUsers(*needed);
            if (--others->second == 0)
                add(*needed);
        });
    }

private:
    static int countUsers(const UniNode& node)
    {
        int count = 0;
        node.visitUsersAs<Refresher>([&](Refresher&) { ++count; });
        return count;
    }

    std::unordered_map<const UniNode*, int> others_; // who need it
};

// Marks what is to be written.
void select(const ModelWriter& writer)
{
    QorUniverse& universe = writer.universe;
    for (UniListBase* const list : universe.lists())
        list->setAllMarks(!writer.object);
    if (writer.object)
        selectObject(universe, *writer.object);
    if (writer.isPlanogram) {
        universe.objects.setAllMarks(false);
        for (QorObject* const object : writer.shown->withContents())
            object->mark = true;
    }
    // Names that somebody has seen in place of products are written on them again when he wants it.
    Omission omission;
    for (QorObject& object : universe.objects)
        if (object.mark && &object != writer.object && object.hasFlag(QorObject::Hidden) &&
            object.getProperties().has("view", "schematic"))
            omission.add(object);
}

// Objects of other models are not among these: their models are written beside them.
std::vector<UniNode*> findBorrowed(QorUniverse& universe)
{
    std::vector<UniNode*> borrowed;
    std::unordered_set<const UniNode*> met;
    const LinkVisitor visit = [&](const NodeLink& link) {
        auto* const node = static_cast<UniNode*>(link.getItem());
        if (node && node->getUniverse() != &universe && &node->listIn(universe) != &universe.objects &&
            met.insert(node).second)
            borrowed.push_back(node);
    };
    universe.background.visitReferences(visit);
    universe.realLighting.visitReferences(visit);
    for (UniListBase* const list : universe.lists())
        list->visitMarkedReferences(visit);
    for (std::size_t i = 0; i < borrowed.size(); ++i)
        borrowed[i]->visitReferences(visit);
    return borrowed;
}

// Those whose objects are not in the file. They were needed until now: others count their places with them.
void removeEmptyInstances(QorUniverse& universe)
{
    const auto isEmpty = [](const SO& instance) { return !instance.getObject(); };
    for (const QorObject& object : universe.objects) {
        if (std::none_of(object.getSOs().begin(), object.getSOs().end(), isEmpty))
            continue;
        const std::vector<SO*> instances = object.getSOsFromHighest();
        for (auto instance = instances.rbegin(); instance != instances.rend(); ++instance)
            if (isEmpty(**instance))
                (*instance)->releaseHookAssociations();
    }
}

// Older files do not say how large a product was that cannot be had.
void measureByColumns(const ModelReader& reader)
{
    for (const ModelReader::Inside& model : reader.modelsInside) {
        if (!model.standIn || model.standIn->getShape())
            continue;
        const std::vector<SO*> instances = model.standIn->getSOsShowingThis();
        const auto inColumn = std::ranges::find_if(instances, [](const SO* instance) {
            return kindOf(instance->getHolder()) == ElementKind::Column;
        });
        if (inColumn != instances.end())
            keepRoomAsIn((*inColumn)->getHolder(), *model.standIn);
    }
}

// Answers whether there is a universe.
bool readBody(ModelReader& reader, const StreamItems& body)
{
    bool isModel = false;
    for (const StreamItem& item : body) {
        if (item.id != UniverseChunk)
            continue;
        readFields(reader, Parts, item, reader.universe);
        isModel = true;
    }
    return isModel;
}

} // namespace

void writeModel(ModelWriter& writer)
{
    select(writer);
    writer.borrowed = findBorrowed(writer.universe);
    const auto universe = writer.open(UniverseChunk);
    writeFields(writer, Parts, writer.universe);
}

std::vector<ItemEntry> modelParts() { return itemsOf<Parts>(); }

std::unique_ptr<QorUniverse> readModel(const ModelStream& stream, std::string_view folder,
                                       LoadSession& session)
{
    auto universe = std::make_unique<QorUniverse>(folder);
    ModelReader reader(*universe, session);
    if (!readBody(reader, stream.items()) || (stream.isCut() && universe->objects.isEmpty()))
        return nullptr;
    removeEmptyInstances(*universe);
    measureByColumns(reader);
    universe->numberObjects();
    universe->animation.refreshAll(); // it may have been saved while a frame was shown
    return universe;
}

} // namespace qorin
