#include "tests/host/bad_days/catalogue.h"

#include "tests/host/bad_days/host.h"

#include <QDir>
#include <QImage>

#include <cmath>

namespace bad_days {

namespace {

// As suppliers name their files. Some of these marks mean something in an address.
constexpr const char* Names[] = {"Nr #", "Küche 50% ", "chair", "Regal%20", "Was? ", "a+b ", "Tee & Milch "};

QString nameOf(int cell) { return QString::fromUtf8(Names[cell % std::size(Names)]) + QString::number(cell); }

// An object to hang into others.
const QStringList Square = {"Mesh New",
                            "Mesh SetCurrent 0",
                            "Vertex New",
                            "Vertex New",
                            "Vertex New",
                            "Vertex New",
                            "Vertex[1] Position 0,0.9,0",
                            "Vertex[2] Position 0,0.9,0.9",
                            "Vertex[3] Position 0,0,0.9",
                            "Face New",
                            "Face[0] A 0",
                            "Face[0] B 1",
                            "Face[0] C 2",
                            "Face[0] D 3",
                            "Object New",
                            "Object[1] Name 'Square'",
                            "Object[1] Shape 0"};

class Maker {
public:
    Maker(Host& host, QString folder) : host_(host), folder_(std::move(folder)) {}

    void begin()
    {
        host_.ask("Model New");
        host_.ask("Object[0] Name 'Wall'");
        host_.ask("Model SavePictures 0");
        for (const QString& statement : Square)
            host_.ask(statement);
    }

    void drop(const QString& file, const QString& place)
    {
        host_.ask("Model DropObject " + folder_ + file + ',' + place);
    }

    void hangSquare(const QString& place, const QString& rgb, const QString& picture = {})
    {
        const QString color = host_.ask("Color New"), material = host_.ask("Material New"),
                      instance = host_.ask("Instance New 'Square'");
        host_.ask("Color[" + color + "] RGB " + rgb);
        host_.ask("Material[" + material + "] DiffuseColor " + color);
        host_.ask("Instance[" + instance + "] Position " + place);
        host_.ask("Instance[" + instance + "] Material " + material);
        if (picture.isEmpty())
            return;
        const QString element = host_.ask("Picture New");
        host_.ask("Picture[" + element + "] FileName '" + folder_ + picture + "'");
        host_.ask("Material[" + material + "] Texture " + element);
    }

    void save(const QString& file)
    {
        if (host_.ask("Model Save '" + folder_ + file + "'") != "1")
            throw Fault("The catalogue cannot be written: " + file);
    }

private:
    Host& host_;
    const QString folder_;
};

bool isPicture(const QString& file) { return file.endsWith(".png"); }

} // namespace

Catalogue::Catalogue(Host& host, const QString& folder, int things)
{
    for (int cell = 0; cell < things; ++cell) {
        const QString name = nameOf(cell), picture = "pictures/" + name + ".png", model = name + ".qmo";
        const Cell kinds[] = {{model}, {picture}, {model, picture}, {model, name + " part.qmo"}};
        cells_.push_back(kinds[cell % std::size(kinds)]);
    }
    for (int edition = 0; edition < Editions; ++edition) {
        const QString made = folder + "/made/"; // nothing may find others where they were made
        QDir().mkpath(made + "pictures");
        makeEdition(edition, host, made);
        QDir().rename(made, folder + '/' + QString::number(edition));
    }
}

void Catalogue::makeEdition(int edition, Host& host, const QString& folder) const
{
    Maker maker(host, folder);
    const auto put = [&](const QString& file, const QString& place) {
        if (isPicture(file))
            maker.hangSquare(place, "1,1,1", file);
        else
            maker.drop(file, place);
    };
    for (const Cell& files : cells_) {
        const QString &first = files.first(), &last = files.last();
        if (isPicture(last)) {
            QImage image(8, 8, QImage::Format_RGB32);
            image.fill(QList{Qt::red, Qt::green, Qt::blue}[edition]);
            image.save(folder + last);
        } else {
            maker.begin();
            maker.hangSquare("0,0,0", QStringList{"1,0,0", "0,1,0", "0,0,1"}[edition]);
            maker.save(last);
        }
        if (first != last) {
            maker.begin();
            put(last, "0,0,0");
            maker.save(first);
        }
    }
    maker.begin();
    for (int cell = 0; cell < std::ssize(cells_); ++cell)
        put(cells_[cell].first(), placeOf(cell));
    maker.save("scene.qmo");
}

int Catalogue::cellsInARow() const { return static_cast<int>(std::ceil(std::sqrt(cells_.size()))); }

QString Catalogue::placeOf(int cell) const
{
    return QString("0,%1,%2").arg(cell % cellsInARow()).arg(cell / cellsInARow());
}

QStringList Catalogue::camera() const
{
    const double middle = cellsInARow() / 2.0;
    return {QString("Camera Position %1,%2,%2").arg(8 * middle).arg(middle),
            QString("Camera LookAt 0,%1,%1").arg(middle), "Camera FieldOfView 14.25"};
}

} // namespace bad_days
