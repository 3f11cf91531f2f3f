// Builds a scene from the chunks of a 3DS file. Each kind of them has a file of its own:
// three_ds_materials.cpp, three_ds_meshes.cpp, three_ds_lights.cpp and three_ds_nodes.cpp.
//
// The meshes come first in such a file. Where they stand is said behind them, by the nodes of a hierarchy; in
// a file without these, by the meshes themselves.
#pragma once

#include "files/three_ds_chunks.h"

#include <map>
#include <unordered_map>

namespace qorin {

class QorColor;
class QorLightSource;
class QorMaterial;
class QorObject;
class QorPicture;
class QorShape;
class QorUniverse;
class SO;
class ThreeDSImportOptions;

// The keys of a node. What comes first is the value at rest.
struct ThreeDSTrack {
    std::optional<Vect3> first;
    std::map<int, Vect3> later; // by frame
};

class ThreeDSReader {
public:
    // The object that holds all others gets the name.
    ThreeDSReader(QorUniverse& universe, std::string_view name, const ThreeDSImportOptions& options);

    void read(ThreeDSChunk& file);

private:
    struct MaterialData;
    struct MeshData;
    struct FaceGroup;
    struct Mesh {
        Str name;
        QorObject* object;
        Mat4 frame;
        QorMaterial* material; // null when its parts have their own
    };

    struct Node {
        static constexpr std::uint16_t None = 0xFFFF;

        std::uint16_t id, parentId = None;
        Str name{};
        std::optional<Str> instanceName{};
        Vect3 pivot{};
        ThreeDSTrack position{}, orientation{}, scales{};

        Node* parent = nullptr;
        QorObject* object = nullptr; // with all that hangs on the node; others show a mesh at most
        int level = 0;               // below the root
    };

    struct Light {
        SO& instance;
        QorLightSource& source;
        bool hasRange;
    };
    struct StrongColor {
        QorColor* color; // null for white
        float intensity;
    };

    void readEditor(ThreeDSChunk& editor);
    void readNamedObject(ThreeDSChunk& chunk);
    void readKeyframer(ThreeDSChunk& keyframer);

    void readMaterial(ThreeDSChunk& chunk);
    void setColors(QorMaterial& material, const MaterialData& data);
    void setMaps(QorMaterial& material, const MaterialData& data);
    QorColor& colorNode(const Vect3& rgb);
    // The colour at full strength, and how strong it was.
    StrongColor strongColor(const Vect3& rgb);
    QorPicture* pictureOf(const Str& fileName);

    QorObject* readMesh(ThreeDSChunk& chunk, const Str& name);
    void readFaces(ThreeDSChunk& chunk, MeshData& mesh);
    void buildParts(const MeshData& mesh, const Str& name, QorObject& object);
    QorShape& buildShape(const MeshData& mesh, const std::vector<std::uint16_t>& faces);
    void placeMeshes(); // those that no node has placed

    void readLight(ThreeDSChunk& chunk, const Str& name);
    void finishLights();

    void readObjectNode(ThreeDSChunk& chunk);
    void buildHierarchy();
    void linkNodes();
    QorObject& makeNodeObject(const Node& node);
    void limitLevels();
    void placeNode(const Node& node);
    Mesh* findMesh(const Str& name);

    QorUniverse& universe_;
    const ThreeDSImportOptions& options_;
    QorObject& root_;

    std::vector<QorColor*> colors_;
    std::unordered_multimap<std::size_t, std::size_t> colorsByCell_; // positions in colors_
    std::unordered_map<Str, QorPicture*> pictures_;                  // by file name
    std::unordered_map<Str, QorMaterial*> materials_;
    std::vector<Mesh> meshes_;
    std::unordered_map<Str, std::size_t> meshesByName_; // positions in meshes_
    std::vector<Light> lights_;
    std::vector<Node> nodes_;
};

} // namespace qorin
