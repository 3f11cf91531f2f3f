// An object: a mesh, a light, and instances of other objects placed inside it. So objects nest into a graph
// without circles; what no instance shows stands at the top of it.
//
// What an object holds at any depth is measured together, its box, its counts and whether it has lights or
// scripts, and remembered until something in it changes.
#pragma once

#include "core/property_map.h"
#include "scene/change_note.h"
#include "scene/hooks.h"
#include "scene/placed_instances.h"
#include "scene/qor_shape.h"
#include "scene/so.h"
#include "scene/uni_node.h"

#include <functional>
#include <vector>

namespace qorin {

struct ElementEntry;
class QorLightSource;

class QorObject : public UniNode {
public:
    QorObject();
    ~QorObject() override;

    // Takes over everything but the name and the number. The new instances show the same objects as the old
    // ones, and hang on each other as those do.
    QorObject& operator=(const QorObject& source);

    bool isPart() const override { return true; }
    void visitReferences(const LinkVisitor& visit) override;
    void releaseReferences() override;
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;

    // Given by the universe, and never again there.
    int getNumber() const { return number_; }
    void setNumber(int number) { number_ = number; }

    QorShape* getShape() const { return shape_; }
    void setShape(QorShape* shape) { set(shape_, shape); }
    QorLightSource* getLightSource() const;
    void setLightSource(QorLightSource* light);

    // Free for the host.
    const Str& getUserData() const { return userData_; }
    void setUserData(std::string_view text);

    // Where the text is a property string. It is taken apart once; a missing value is empty.
    const PropertyMap& getProperties() const;
    const ElementEntry& getElement() const; // what it is in a planogram, as they say
    Str getUserDataValue(std::string_view key) const { return getProperties().get(key); }
    void setUserDataValue(std::string_view key, std::string_view value);

    // A label or a sticker, by its properties: what it lies on never hides it.
    bool isStuckOn() const;

    enum Flag {
        Hidden,       // neither drawn nor counted
        AlwaysHidden, // a helper in a hierarchy, as some files say: never drawn, and without a box
        NoShadows,
        Pickable,      // with the mouse
        LookedThrough, // a helper of the program: seen, but whoever points at it means what lies behind
        MeshPart,      // the mesh of the object that holds it. Kept for model files
        FlagCount
    };
    bool hasFlag(Flag flag) const { return flags_[flag]; }
    void setFlag(Flag flag, bool value) { set(flags_[flag], value); }

    const List<SO>& getSOs() const { return sos_; }
    // Each after the one that it hangs on. An instance moves all that hangs on it, so whoever hangs up many
    // takes this order, and whoever removes many the reverse one.
    std::vector<SO*> getSOsFromHighest() const;
    // Null when the new instance would make this object contain itself.
    SO* createSO(QorObject* object);
    SO* createSOAt(const Vect3& position, const Vect3& orientation, const Vect3& scales, float size,
                   QorObject* object);
    SO* createSOWithFrame(const Mat4& frame, QorObject* object);
    SO* duplicateSO(const SO& model); // of any object
    // Brings back one that has gone, or its like, to where it stood among the others. It shows nothing yet.
    SO& returnSO(std::uint64_t identity);
    void removeSO(SO& instance);
    void releaseAllSOs();
    // New instances like those of another object, which hang on each other as those do.
    void duplicateSOsOf(const QorObject& source);

    // The instances that show this object, the latest first. Nothing else refers to an object as its user.
    std::vector<SO*> getSOsShowingThis() const { return usersAs<SO>(); }
    bool hasSOsShowingThis() const { return latestUser(); }

    // How many objects of its own universe have instances of this one.
    std::size_t countHolders() const;

    // Whether an instance of `other` may stand here.
    bool canShow(const QorObject& other) const;

    // This object and all that it holds at any depth, each once; what is held comes before its holder.
    std::vector<QorObject*> withContents() const
    {
        return collect([](const QorObject&) { return true; });
    }

    // Its contents as far as they are reached through objects that `isWanted` accepts.
    std::vector<QorObject*> collect(const std::function<bool(const QorObject&)>& isWanted) const;

    // A copy in the same universe that shares no object with this one, only meshes and lights.
    QorObject& duplicateDeep() const;

    const List<ParentHookReference>& getParentHooks() const { return parentHooks_; }
    const List<ChildHookReference>& getChildHooks() const { return childHooks_; }
    const List<HotSpot>& getHotSpots() const { return hotSpots_; }
    const List<HotSegment>& getHotSegments() const { return hotSegments_; }

    // New ones are copies of a model, but for its name, when there is one.
    ParentHookReference& newParentHook(const ParentHookReference* model = nullptr);
    ChildHookReference& newChildHook(const ChildHookReference* model = nullptr);
    HotSpot& newHotSpot(const HotSpot* model = nullptr);
    HotSegment& newHotSegment(const HotSegment* model = nullptr);

    // What an object holds gets its name here, so that a statement finds it in the whole universe.
    void renameItem(Node& item, std::string_view name);

    // Instances that hang by a removed hook stay where they are.
    void removePoint(ObjectPoint& point);
    void clearHooks();

    ParentHookReference& addParentHook(int hookClass, const Vect3& position, const Vect3& orientation,
                                       bool exclusive);
    ChildHookReference& addChildHook(int hookClass, const Vect3& position, const Vect3& orientation,
                                     bool xMoves, bool yMoves);

    ParentHookReference* findParentHook(int hookClass) const;
    ChildHookReference* findChildHook(int hookClass) const;

    // The first hot spot that is no farther from the point than the radius, and the first hot segment whose
    // ends are so near to two points. Which end is near to which does not matter.
    HotSpot* findHotSpotNear(const Vect3& point, float radius) const;
    HotSegment* findHotSegmentNear(const Vect3& a, const Vect3& b, float radius) const;

    // Moves all that the object holds: its mesh, its points and the instances with their keys. What is frozen
    // stays, and so does a light of its own, which has no place but the origin.
    void move(const Movement& movement);
    Movement movementToOrigin() const { return {.way = -getBox().center()}; }

    // Remembered. After a change only what has changed is measured again.
    const ObjectMeasures& getMeasures() const
    {
        if (!isMeasured_)
            measureWithContents();
        return measures_;
    }
    using Counts = ObjectMeasures::Counts;
    const Counts& getCounts() const { return getMeasures().counts; }
    bool hasLightSource() const;

    // Around all that is visible, but for the lamps in it: they have a ball only once their scene has been
    // opened. Exact for small contents, otherwise around the boxes of the instances.
    const Box3& getBox() const { return getMeasures(), box_; }
    // For whoever draws or picks, and must not miss a lamp.
    const Box3& getBoxWithLights() const { return getMeasures(), boxWithLights_; }

    // Around the boxes of the instances, those of lights only when asked for, and the object's own mesh.
    Box3 computeBox(bool withLights) const;

    // What is drawn of the instances, in their order, for whoever goes through them once a frame.
    std::span<const PlacedInstance> getPlacedInstances() const
    {
        placed_.update();
        return placed_.getDrawn();
    }

    // The placed instances in groups, with a box around what each group shows.
    template <class Visit>
    void visitInstanceGroups(Visit visit) const
    {
        getMeasures();
        placed_.visitDrawnGroups(visit);
    }
    // The same with a box around the hooks on which others can hang there.
    template <class Visit>
    void visitHookGroups(Visit visit) const
    {
        getMeasures();
        placed_.visitHookGroups(visit);
    }

    // An instance in here has changed, or what it shows or wears.
    void instanceChanged(SO& instance);
    void instanceGoes(SO& instance);

    // Before a frame: works out all that is remembered here, or in all objects that have changed.
    void prepareForFrame();
    static void prepareChanged(QorUniverse& universe);

    // What has changed since it was taken last: the objects of a universe, and the instances in this one. An
    // object that stands in one place less counts as changed, too.
    static std::vector<QorObject*> takeChanged(QorUniverse& universe);
    std::vector<SO*> takeChangedInstances();
    void noteChange(); // tells nobody

    // Changes with the tree of instances and names below this object.
    std::uint32_t getTreeVersion() const { return tree_.getChangeId(); }
    void contentsChanged() { tree_.touch(); }

protected:
    void refresh(std::uint32_t changeId) override;
    void nameChanged() override { contentsChanged(); }
    void joined(QorUniverse& universe) override;
    void left(QorUniverse& universe) override;
    void referencesReplaced() override;

private:
    // Passes a change of the tree on to the objects that hold this one.
    class Tree : public Refresher {
    public:
        explicit Tree(QorObject& object) : object_(object) {}

    private:
        void refresh(std::uint32_t changeId) override;
        QorObject& object_;
    };

    void moveShape(const Movement& movement);
    void movePoints(const Movement& movement);
    void enlargeReach(float factor);

    void measureWithContents() const;
    void measure() const;
    void measureOwn(ObjectMeasures& sum) const;
    Box3 measureBox(const Box3& ofInstances, bool withLights) const;
    Box3 exactBox(bool withLights) const;
    void outdateMeasures();

    template <class Visit>
    void visitItems(Visit visit);

    template <class Point>
    Point& addPoint(List<Point>& points, const Point* model);

    int number_ = 0;
    NodeRef<QorShape> shape_{*this};
    NodeRef<QorLightSource> lightSource_{*this};
    std::array<bool, FlagCount> flags_{};
    Str userData_;
    mutable std::optional<PropertyMap> properties_; // until the text changes
    mutable const ElementEntry* element_ = nullptr; // known as soon as they are

    List<ParentHookReference> parentHooks_;
    List<ChildHookReference> childHooks_;
    List<HotSpot> hotSpots_;
    List<HotSegment> hotSegments_;
    List<SO> sos_;

    Tree tree_{*this};
    mutable PlacedInstances placed_{sos_};
    mutable ObjectMeasures measures_;
    mutable Box3 box_, boxWithLights_;
    mutable bool isMeasured_ = false;
    mutable std::uint64_t lastWalk_ = 0; // the last one that came by
    ChangeNote<QorObject> awaitsFrame_{*this}, change_{*this};
    SceneItem changedInstances_;
};

// Deletes an object and nothing else, but for a mesh that only it used. Instances of it show nothing any
// more.
void deleteObjectAlone(QorObject& object);

// Deletes an object that nothing shows, and with it all objects that only it held. Answers whether it went.
// What it held of another model stays there: others share that model, and the undo history does.
bool deleteObject(QorObject& object);

// Deletes what an instance in this universe has shown, if nothing shows it any more. An object of another
// model stays.
void deleteLeftover(QorObject& object, const QorUniverse* universe);

// Deletes an instance with all that hangs on it, and the objects that nothing shows any more.
void destroySOTree(SO& instance);

} // namespace qorin
