#include "shop.h"

#include "products.h"

static const Size Bay = {0.45, 1.0, 2.0};
static const double Board = 0.03;
static const int Bays = 3, Shelves = 5;

static void putObject(const Run& run, const QString& name, const QString& material, const QString& position)
{
    const QString instance = run(QString("Instance New '%1'").arg(name));
    run(QString("Instance[%1] Material '%2'").arg(instance, material));
    run(QString("Instance[%1] Position %2").arg(instance, position));
}

void buildShop(const Run& run, const QString& folder)
{
    addMaterial(run, "White", QColor(235, 232, 225));
    addMaterial(run, "Floor", QColor(150, 130, 110));
    addBox(run, "Floor", {4, 8, 0.02});
    addBox(run, "Back", {0.02, Bay.y, Bay.z});
    addBox(run, "Side", {Bay.x, Board, Bay.z});
    addBox(run, "Board", {Bay.x, Bay.y - Board, Board});

    const std::vector<Product>& products = groceries();
    const auto kinds = products.size();

    // Half a shelf of each, which is put into its places as one thing.
    for (const Product& product : products) {
        addProduct(run, product, 1, folder);
        beginObject(run, QString("%1 row").arg(product.name));
        const double room = (Bay.y - Board) / 2, step = product.size.y + 0.008;
        const int count = static_cast<int>(room / step);
        for (int i = 0; i < count; ++i)
            for (int behind = 0; behind < 2; ++behind)
                putObject(
                    run, product.name, product.name,
                    text(-(behind + 1) * (product.size.x + 0.01), (room - count * step) / 2 + i * step, 0));
    }

    beginObject(run, "Shop");
    putObject(run, "Floor", "Floor", text(-1, -2.5, -0.02));
    for (int bay = 0; bay < Bays; ++bay) {
        const double start = bay * Bay.y;
        putObject(run, "Back", "White", text(0, start, 0));
        putObject(run, "Side", "White", text(0, start, 0));
        for (int shelf = 0; shelf < Shelves; ++shelf) {
            const double height = 0.1 + 0.38 * shelf;
            putObject(run, "Board", "White", text(0, start + Board, height));
            for (int half = 0; half < 2; ++half) {
                const char* name = products[(2 * bay + half + 3 * shelf) % kinds].name;
                putObject(run, QString("%1 row").arg(name), name,
                          text(Bay.x - 0.02, start + Board + half * (Bay.y - Board) / 2, height + Board));
            }
        }
    }
    putObject(run, "Side", "White", text(0, Bays * Bay.y, 0));

    addSky(run);

    // A low sun with shadows, and light from all sides.
    run("RealisticLight New");
    run("RealisticLight[0] SunDirection 3,-1.6,1.9");
    run("RealisticLight[0] Aperture 1");
    run("RealisticLight[0] CastShadows 1");
    run("RealisticLight[0] Distance 1");
    run("RealisticLight[0] Intensity 0.7");
    run("RealisticLighting AmbientIntensity 0.45");
    run("Renderer Shading Realistic");
    run("Object['DUMMY'] Delete"); // or whoever opens the shop would first see that, which is empty
}
