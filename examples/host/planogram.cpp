#include "planogram.h"

// The player knows by the class of a hook what may hang there.
enum HookClass { OnShelf = 1000, OnProduct = 1005, OnPeg = 1200 };

static const double Millimetres = 1000; // in a metre

static Size inMillimetres(const Size& size)
{
    return {size.x * Millimetres, size.y * Millimetres, size.z * Millimetres};
}

static void beginElement(const Run& run, const QString& name, const QString& properties)
{
    beginObject(run, name);
    run(QString("Object UserData '%1'").arg(properties));
}

static void putObject(const Run& run, const QString& name, const QString& position)
{
    run(QString("Instance New '%1'").arg(name));
    run("Instance[0] Position " + position);
}

// Its middle is the origin. The text tells the player what it is, and how to draw it in the schematic view.
static void describeProduct(const Run& run, const Product& product, const QString& folder)
{
    addProduct(run, product, Millimetres, folder);
    const Size size = inMillimetres(product.size);
    const int color = product.color.blue() << 16 | product.color.green() << 8 | product.color.red();
    beginElement(run, QString("%1 product").arg(product.name),
                 QString("type=product,reference=%1,name=%1,color=%2").arg(product.name).arg(color));
    putObject(run, product.name, text(-size.x / 2, -size.y / 2, -size.z / 2));
    run(QString("Instance[0] Material '%1'").arg(product.name));
}

static void addHook(const Run& run, const char* kind, HookClass hookClass, const QString& position)
{
    const QString hook = run(QString("%1 New").arg(kind));
    run(QString("%1[%2] Class %3").arg(kind, hook).arg(hookClass));
    run(QString("%1[%2] Position %3").arg(kind, hook, position));
}

// Products stand behind each other in columns. The player fills them as far as the shelf is deep.
static void addColumn(const Run& run, const Product& product, HookClass where, double y, double z)
{
    static int count = 0;
    const QString name = QString("Column %1").arg(++count);
    const Size size = inMillimetres(product.size);
    beginElement(run, name, "type=ProductColumn");
    putObject(run, QString("%1 product").arg(product.name), text(-size.x / 2, 0, size.z / 2));
    if (where == OnPeg) {
        addHook(run, "ChildHook", OnPeg, text(-size.x - 1, 0, size.z - 15));
        run("ChildHook[0] XMoves 0"); // it stays at the back
    } else
        addHook(run, "ChildHook", OnShelf, "0,0,0");
    if (product.isTin) {
        addHook(run, "ChildHook", OnProduct, text(0, 0, -0.1));
        addHook(run, "ParentHook", OnProduct, text(0, 0, size.z + 0.1));
    }

    run("Object SetCurrent 'scene'");
    const QString instance = run(QString("Instance New '%1'").arg(name));
    run(QString("Instance[%1] Position %2").arg(instance, text(where == OnPeg ? size.x : 345, y, z)));
    run("Instance SetCurrent " + instance);
    run("Plano SetProdCount 0"); // and it hangs on what is nearest
}

// As many as there is room for between two places.
static void fillShelf(const Run& run, const Product& product, double start, double end, double z)
{
    const Size size = inMillimetres(product.size);
    const int count = static_cast<int>((end - start) / (size.y + 4));
    const double step = (end - start) / count;
    for (int i = 0; i < count; ++i) {
        const double y = start + (i + 0.5) * step;
        addColumn(run, product, OnShelf, y, z);
        if (product.isTin)
            addColumn(run, product, OnProduct, y, z + size.z);
    }
}

void buildPlanogram(const Run& run, const QString& folder)
{
    const double width = 1000, lowest = 100, step = 330;
    run("Player SetPlanoEnabled 1");
    run("Plano NewProject");
    run("Plano SetBayDistanceBetweenShelves 32");
    run("Plano SetBayNumberOfShelves 5");
    run("Plano SetTransparentShelves 0");
    for (const char* name : {"Breakfast", "Lunch"}) {
        run(QString("Plano BayName '%1'").arg(name));
        run("Plano AddBay");
    }
    // The last one has pegs where the others have their upper shelves.
    run("Plano BayName 'Spices'");
    run("Plano SetBayNumberOfShelves 3");
    const QString margin = run("Plano BackPanelTopMargin '86'");
    run("Plano PegsDepth '20'");
    run("Plano AddBay");
    // What the user adds is like the first ones, and has no name.
    run("Plano BayName ''");
    run("Plano SetBayNumberOfShelves 5");
    run(QString("Plano BackPanelTopMargin '%1'").arg(margin));

    const std::vector<Product>& products = groceries();
    for (const Product& product : products)
        describeProduct(run, product, folder);
    for (int bay = 0; bay < 3; ++bay)
        for (int shelf = 0; shelf < (bay == 2 ? 3 : 5); ++shelf)
            for (int half = 0; half < 2; ++half) {
                const double start = bay * width + half * width / 2;
                fillShelf(run, products[(2 * bay + half + 3 * shelf) % products.size()], start + 10,
                          start + width / 2 - 10, lowest + shelf * step);
            }
    for (int row = 0; row < 3; ++row)
        for (int i = 0; i < 7; ++i)
            addColumn(run, products.back(), OnPeg, 2 * width + 92 + i * 136, 1080 + row * 180);

    addSky(run);
    run("Camera DefaultView");
    run("Instance SetCurrent null");
    run("Player SetUndoEnabled 1"); // from here on
}
