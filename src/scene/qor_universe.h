// A scene: everything that a model file holds and a player shows. Its nodes live in lists, one for each kind.
//
//     QorUniverse shop("/models/shop");
//     QorColor& red = shop.colors.add("Red");
//     red.setRGB({1, 0, 0});
//
// A universe stands alone and belongs to whoever made it. Nodes may refer to nodes of another universe; they
// follow its changes, and lose the reference when it goes.
//
// Nearly everything includes this header. So it knows its parts and nodes by name only, and whoever uses one
// includes that one's own header.
#pragma once

#include "core/range.h"
#include "scene/anim_value.h"
#include "scene/uni_list.h"

#include <algorithm>
#include <array>

namespace qorin {

class EventScripts;
class ItemNames;
class QorAnimation;
class QorBackgroundSettings;
class QorColor;
class QorColorMap;
class QorLightSource;
class QorMaterial;
class QorMultiverse;
class QorNoiseGenerator;
class QorObject;
class QorPicture;
class QorScript;
class QorShape;
class QorSolidTexture;
class RealLighting;
class SceneRecord;
class SelectionBox;
class SO;
class SoughtFile;
class WorkLighting;
enum class SceneEvent;

class QorUniverse : public Refresher, public std::enable_shared_from_this<QorUniverse> {
    struct Parts;
    const std::unique_ptr<Parts> parts_; // first, so that objects find their animation until they have gone

public:
    explicit QorUniverse(std::string_view name = {});
    ~QorUniverse() override;

    QorUniverse* getUniverse() const override { return const_cast<QorUniverse*>(this); }

    // The folder that the relative file names in the scene start from.
    const Str& getName() const { return name_; }

    // Whether the scene is another one than when it was last loaded, saved or declared unmodified.
    bool isModified() const { return isModified_; }
    void setModified(bool modified);

    // What changes while there is one of these is only shown, in whatever scene: nobody has to save it
    // because a video or an animation in it has played.
    class OnlyShown {
    public:
        OnlyShown() { ++count_; }
        ~OnlyShown() { --count_; }
        OnlyShown(const OnlyShown&) = delete;
        OnlyShown& operator=(const OnlyShown&) = delete;
        static bool isThere() { return count_ > 0; }

        // For whoever calls out meanwhile: what others do then counts.
        class Pause {
        public:
            Pause() : count_(std::exchange(OnlyShown::count_, 0)) {}
            ~Pause() { OnlyShown::count_ = count_; }
            Pause(const Pause&) = delete;
            Pause& operator=(const Pause&) = delete;

        private:
            const int count_;
        };

    private:
        static inline int count_ = 0;
    };

    QorAnimation& animation;
    WorkLighting& workLighting;
    RealLighting& realLighting;
    QorBackgroundSettings& background;

    // Other models that came with this one. They go with it.
    QorMultiverse& multiverse;

    // Of what the objects hold, and kept by them.
    ItemNames& itemNames;

    // Since the last snapshot, for whatever all snapshots of this have in common.
    SceneChanges& changes;
    std::weak_ptr<SceneRecord> record;

    // Linked by the objects that have changed since the last frame.
    SceneItem objectsToPrepare;
    // The same since QorObject::takeChanged.
    SceneItem changedObjects;

    UniList<QorColor> colors{*this};
    UniList<QorScript> scripts{*this};
    UniList<QorColorMap> colorMaps{*this};
    UniList<QorNoiseGenerator> noiseGenerators{*this};
    UniList<QorSolidTexture> solidTextures{*this};
    UniList<QorPicture> pictures{*this};
    UniList<QorMaterial> materials{*this};
    UniList<QorShape> shapes{*this};
    UniList<QorLightSource> lightSources{*this};
    UniList<QorObject> objects{*this};

    // What is used where a scene gives nothing else. They stand in lists of their own, so that nobody finds
    // them among the colours and materials of the scene.
    QorColor& getDefaultColor() const;
    QorMaterial& getDefaultMaterial() const;

    // What an animation does with the camera; a view shows it while the animation records. The last two have
    // their value in x.
    AnimValue cameraPosition, cameraOrientation, cameraFocal, cameraViewWidth;

    // Materials of other universes that instances here wear, or have worn. Who draws these needs their
    // pictures, and nobody else may have.
    void noteWorn(QorMaterial& material);
    std::vector<QorMaterial*> getForeignMaterials();

    // This one, and those inside it at any depth, each once.
    std::vector<QorUniverse*> withAllInside();
    std::vector<const QorUniverse*> withAllInside() const;

    // Another number after each change of this one or of a model inside it. A picture that comes late, the
    // next one of a video, or a material that is worn in there changes only the model that it belongs to.
    std::size_t findChanges() const;

    // Whether an instance here shows something out of the file, also by way of a model inside another one.
    bool shows(const SoughtFile& file) const;
    // Whether this, as a model inside another one, is from the file or holds one that is.
    bool needs(const SoughtFile& file);

    // Where a universe inside another one was loaded from. An address forgets its user.
    const Str& getRemoteFileName() const { return remoteFileName_; }
    void setRemoteFileName(const Str& name);

    // Whether the scene was opened from the file, or saved in it. An object may also have been saved there
    // alone.
    bool hasFile(const SoughtFile& file, const QorObject* object = nullptr) const;
    void addFile(const Str& path, const QorObject* object = nullptr);

    // Where the files are that belong to the scene: beside those in which it was opened and saved, in this
    // order. A copy that somebody has saved elsewhere leaves them where they are.
    std::vector<Str> findFolders() const;

    // Changes with the tree of objects, instances and their names.
    Refresher treeViewVersion;

    // Object numbers only ever go up.
    int nextObjectNumber() { return ++objectCounter_; }
    // After somebody else has given the objects their numbers: those that have none, which is 0, get one.
    void numberObjects();

    QorPicture* findPictureByFile(std::string_view fileName) const;

    // The first object that no instance in this universe shows: where a scene begins.
    QorObject* firstTopObject() const;

    // The instance that the view last made current; null once it has gone.
    SO* getCurrentSO() const;
    void setCurrentSO(SO* instance);

    // What the scripts of the scene have last heard of the pointer: it is on an instance that has some, or on
    // anything else. The look that they have given to things belongs to it.
    struct Pointed {
        NodeWatch<SO> instance;
        bool isOnScene = false;
    } pointed;
    // Whether that is an instance of a model inside.
    bool isPointedInside() const;

    enum MetadataText { Creator, Date, Description, Publisher, Rights, Title, MetadataCount };
    bool hasMetadata() const;
    const Str& getMetadata(MetadataText text) const { return metadata_[text]; }
    void setMetadata(MetadataText text, std::string_view value) { set(metadata_[text], value); }

    // Whoever opens the model must know it. Only a one-way form is kept, and none of an empty one.
    const Str& getOwnerPasswordHash() const { return ownerPasswordHash_; }
    void setOwnerPassword(std::string_view password);
    void setOwnerPasswordHash(std::string_view hash) { set(ownerPasswordHash_, hash); }

    const Str& getTooltip() const { return tooltip_; }
    void setTooltip(std::string_view text) { set(tooltip_, text); }
    const EventScripts& getScripts() const;
    void setScript(SceneEvent event, QorScript* script);

    // Whether model files get the pictures themselves, and how good these are, from 0 to 10.
    bool getSavePictures() const { return savePictures_; }
    float getPicturesQuality() const { return picturesQuality_; }
    void setSavePictures(bool save) { set(savePictures_, save); }
    void setPicturesQuality(float quality) { set(picturesQuality_, Range{0, 10}.clamp(quality)); }

    // Null until somebody wants one.
    SelectionBox* getSelectionBox();
    SelectionBox& makeSelectionBox();
    void removeSelectionBox();

    // Whether anything has changed since the last call. Only what prepares the universe for a frame asks.
    bool takeChange() { return store(preparedChangeId_, getChangeId()); }
    std::uint32_t getPreparedChangeId() const { return preparedChangeId_; }

    // Takes over all nodes of another universe, with its animation and the universes inside. The rest of it
    // can go.
    void mergeFrom(QorUniverse& other);

    // Before this goes: whoever shows colours, pictures or materials of it elsewhere goes on with copies of
    // his own or, where the same scene at another time takes its place, with those there.
    void leaveOutsiders(QorUniverse* successor = nullptr);
    void leaveToOutsiders(UniNode& node); // before it goes

    // This takes the place of the same scene at another time. How somebody works with that, and wants its
    // file, stays as it is.
    void takeSettings(QorUniverse& former);

    // Deletes what nothing uses, and what only that used, here and in the universes inside. Meshes, lights
    // and objects stay.
    void purgeUnused();

    // The lists of all nodes, in the order in which model files hold them.
    static constexpr std::size_t ListCount = 12;
    std::array<UniListBase*, ListCount> lists();

private:
    // What other scenes show, too.
    std::array<UniListBase*, 3> lentLists() { return {&colors, &pictures, &materials}; }
    void refresh(std::uint32_t changeId) override;
    void purgeLists();

    const Str name_;
    UniList<QorColor> defaultColors_{*this};
    UniList<QorMaterial> defaultMaterials_{*this};
    NodeWatch<SO> currentSO_;
    int objectCounter_ = 0;
    std::uint32_t preparedChangeId_ = 0;
    bool isModified_ = false;

    std::array<Str, MetadataCount> metadata_;
    Str ownerPasswordHash_;
    Str tooltip_;
    bool savePictures_ = true;
    float picturesQuality_ = 10;
    Str remoteFileName_;
    std::vector<std::pair<Str, std::uint64_t>> files_; // with the identity of the object, if it is one
};

} // namespace qorin
