#include "products.h"

#include <QPainter>

#include <cmath>

const std::vector<Product>& groceries()
{
    static const std::vector<Product> products = {
        {"Soup", {0.08, 0.08, 0.11}, true, QColor(190, 40, 35)},
        {"Tea", {0.07, 0.13, 0.17}, false, QColor(40, 110, 70)},
        {"Rice", {0.08, 0.15, 0.24}, false, QColor(225, 160, 40)},
        {"Beans", {0.09, 0.09, 0.14}, true, QColor(45, 90, 160)},
        {"Flakes", {0.07, 0.19, 0.29}, false, QColor(215, 95, 35)},
        {"Coffee", {0.12, 0.12, 0.16}, true, QColor(95, 60, 45)},
        {"Salt", {0.08, 0.10, 0.15}, false, QColor(90, 150, 190)},
    };
    return products;
}

QString text(double x, double y, double z) { return QString("%1,%2,%3").arg(x).arg(y).arg(z); }

static void addVertex(const Run& run, double x, double y, double z, double u, double v)
{
    const QString vertex = run("Vertex New");
    run(QString("Vertex[%1] Position ").arg(vertex) + text(x, y, z));
    run(QString("Vertex[%1] TexCoord %2,%3").arg(vertex).arg(u).arg(v));
}

// The corners stand counter-clockwise for somebody who looks at the face.
static void addFace(const Run& run, const QList<int>& corners)
{
    const QString face = run("Face New");
    for (int i = 0; i < corners.size(); ++i)
        run(QString("Face[%1] %2 %3").arg(face).arg("ABCD"[i]).arg(corners[i]));
}

// An object that shows the mesh which `build` fills.
static void addShape(const Run& run, const QString& name, const std::function<void()>& build)
{
    const QString mesh = run("Mesh New");
    run("Mesh SetCurrent " + mesh);
    build();
    const QString object = run("Object New");
    run(QString("Object[%1] Name '%2'").arg(object, name));
    run(QString("Object[%1] Shape %2").arg(object, mesh));
}

void addBox(const Run& run, const QString& name, const Size& size)
{
    addShape(run, name, [&] {
        for (int corner = 0; corner < 8; ++corner) {
            const int x = corner & 1, y = corner >> 1 & 1, z = corner >> 2;
            addVertex(run, x * size.x, y * size.y, z * size.z, y, z);
        }
        for (const QList<int>& side :
             {QList<int>{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}})
            addFace(run, side);
    });
}

// A tin that stands in the box which `size` tells. The label goes twice around it.
static void addTin(const Run& run, const QString& name, const Size& size)
{
    addShape(run, name, [&] {
        const int sides = 24;
        for (int i = 0; i <= sides; ++i) {
            const double angle = 2 * M_PI * i / sides;
            for (const double top : {0.0, 1.0})
                addVertex(run, size.x / 2 * (1 + std::cos(angle)), size.y / 2 * (1 + std::sin(angle)),
                          top * size.z, 2.0 * i / sides + 0.5, top);
        }
        addVertex(run, size.x / 2, size.y / 2, size.z, 0, 1);
        const int middle = 2 * (sides + 1);
        for (int i = 0; i < middle - 2; i += 2) {
            addFace(run, {i, i + 2, i + 3, i + 1});
            addFace(run, {i + 1, i + 3, middle});
        }
    });
}

QString addMaterial(const Run& run, const QString& name, const QColor& color)
{
    const QString index = run("Color New");
    run(QString("Color[%1] RGB ").arg(index) + text(color.redF(), color.greenF(), color.blueF()));
    const QString material = run("Material New");
    run(QString("Material[%1] Name '%2'").arg(material, name));
    run(QString("Material[%1] DiffuseColor %2").arg(material, index));
    return material;
}

static void addLabel(const Run& run, const QString& name, const QColor& color, const QString& folder)
{
    QImage label(128, 128, QImage::Format_RGB32);
    label.fill(color);
    QPainter painter(&label);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(0, 84, 128, 22, color.lighter(170));
    painter.fillRect(0, 110, 128, 4, color.darker(180));
    painter.setPen(QPen(color.darker(180), 4));
    painter.setBrush(Qt::white);
    painter.drawEllipse(QPoint(64, 44), 34, 30);
    painter.setBrush(color);
    painter.drawPie(38, 20, 52, 48, 30 * 16, 240 * 16);
    painter.end();
    const QString file = folder + '/' + name + ".png";
    label.save(file);

    const QString material = addMaterial(run, name, Qt::white);
    const QString picture = run("Picture New");
    run(QString("Picture[%1] FileName '%2'").arg(picture, file));
    run(QString("Material[%1] Texture %2").arg(material, picture));
    run(QString("Material[%1] TextureProjection UV").arg(material));
}

void addProduct(const Run& run, const Product& product, double scale, const QString& folder)
{
    const Size size{scale * product.size.x, scale * product.size.y, scale * product.size.z};
    (product.isTin ? addTin : addBox)(run, product.name, size);
    addLabel(run, product.name, product.color, folder);
}

void beginObject(const Run& run, const QString& name)
{
    const QString object = run("Object New");
    run(QString("Object[%1] Name '%2'").arg(object, name));
    run("Object SetCurrent " + object);
}

void addSky(const Run& run)
{
    const QString sky = run("Color New");
    run(QString("Color[%1] RGB 0.85,0.9,0.95").arg(sky));
    run("Background Color " + sky);
}
