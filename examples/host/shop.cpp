#include "shop.h"

// Metres. x comes out of the shelf, y runs along it, and z goes up.
struct Size {
    double x, y, z;
};

static const Size Bay = {0.5, 1.0, 1.8};
static const double BoardThickness = 0.02;

static QString place(double x, double y, double z) { return QString("%1,%2,%3").arg(x).arg(y).arg(z); }

// An object that shows a box, with a corner at the origin.
static void addBox(const Run& run, const QString& name, const Size& size)
{
    const QString mesh = run("Mesh New");
    run("Mesh SetCurrent " + mesh);
    for (int corner = 0; corner < 8; ++corner) {
        run("Vertex New");
        run(QString("Vertex[%1] Position ").arg(corner) +
            place(corner & 1 ? size.x : 0, corner & 2 ? size.y : 0, corner & 4 ? size.z : 0));
    }
    // The corners of each side, counter-clockwise for somebody who looks at it.
    static const char* const sides[] = {"0231", "4576", "0154", "2673", "0462", "1375"};
    for (int side = 0; side < 6; ++side) {
        run("Face New");
        for (int corner = 0; corner < 4; ++corner)
            run(QString("Face[%1] %2 %3").arg(side).arg("ABCD"[corner]).arg(sides[side][corner]));
    }
    const QString object = run("Object New");
    run(QString("Object[%1] Name '%2'").arg(object, name));
    run(QString("Object[%1] Shape %2").arg(object, mesh));
}

static void addMaterial(const Run& run, const QString& name, const QString& rgb)
{
    const QString color = run("Color New");
    run(QString("Color[%1] RGB %2").arg(color, rgb));
    const QString material = run("Material New");
    run(QString("Material[%1] Name '%2'").arg(material, name));
    run(QString("Material[%1] DiffuseColor %2").arg(material, color));
}

// An object of this name that is still empty, and shown: new instances go into the object that is shown.
static void beginObject(const Run& run, const QString& name)
{
    const QString object = run("Object New");
    run(QString("Object[%1] Name '%2'").arg(object, name));
    run("Object SetCurrent " + object);
}

static void putObject(const Run& run, const QString& name, const QString& material, const QString& position)
{
    const QString instance = run(QString("Instance New '%1'").arg(name));
    run(QString("Instance[%1] Material '%2'").arg(instance, material));
    run(QString("Instance[%1] Position %2").arg(instance, position));
}

void buildShop(const Run& run)
{
    addMaterial(run, "White", "0.9,0.9,0.9");
    addMaterial(run, "Red", "0.8,0.1,0.1");
    addMaterial(run, "Green", "0.1,0.5,0.2");

    addBox(run, "Board", {Bay.x, Bay.y, BoardThickness});
    addBox(run, "Back", {BoardThickness, Bay.y, Bay.z});
    addBox(run, "Tin", {0.08, 0.08, 0.11});
    addBox(run, "Packet", {0.06, 0.16, 0.24});

    // Ten tins or six packets in a row, which stand on every shelf as one.
    const struct {
        const char *name, *product, *material;
        int count;
    } rows[] = {{"Tins", "Tin", "Red", 10}, {"Packets", "Packet", "Green", 6}};
    for (const auto& row : rows) {
        beginObject(run, row.name);
        for (int i = 0; i < row.count; ++i)
            putObject(run, row.product, row.material, place(0, i * Bay.y / row.count, 0));
    }

    beginObject(run, "Shop");
    putObject(run, "Back", "White", place(0, 0, 0));
    for (int shelf = 0; shelf < 3; ++shelf) {
        const double height = 0.3 + 0.5 * shelf;
        putObject(run, "Board", "White", place(0, 0, height));
        const QString row = run(QString("Instance New '%1'").arg(rows[shelf % 2].name));
        run(QString("Instance[%1] Position ").arg(row) + place(Bay.x - 0.1, 0, height + BoardThickness));
    }
}
