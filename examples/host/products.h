// What the shops of this example sell, built with nothing but statements.
#pragma once

#include <QColor>
#include <QString>

#include <functional>
#include <vector>

// Runs a statement, and answers its result.
using Run = std::function<QString(const QString&)>;

// Metres. x comes out of the shelves, y runs along them, and z goes up.
struct Size {
    double x, y, z;
};

struct Product {
    const char* name;
    Size size;
    bool isTin;
    QColor color;
};
const std::vector<Product>& groceries();

QString text(double x, double y, double z);

// An object and a material of its name. The label is written into the folder, where the player reads it.
void addProduct(const Run& run, const Product& product, double scale, const QString& folder);

// A box with a corner at the origin. Its front shows the label, whose borders go on around the corners.
void addBox(const Run& run, const QString& name, const Size& size);

QString addMaterial(const Run& run, const QString& name, const QColor& color);

// An object of this name that is still empty, and shown: new instances go into the object that is shown.
void beginObject(const Run& run, const QString& name);

void addSky(const Run& run);
