// A shop's catalogue, as a host makes it by statements: a scene with a wall, and things and pictures on it,
// each in a cell of its own and in a file of its own.
#pragma once

#include <QString>
#include <QStringList>

#include <vector>

namespace bad_days {

class Host;

class Catalogue {
public:
    // Each file comes in three editions, one after the other: red, green and blue.
    static constexpr int Editions = 3;
    static constexpr const char* Colors = "rgb";

    // Writes them into the folders 0, 1 and 2.
    Catalogue(Host& host, const QString& folder, int things);

    // What has to be there before something is seen in a cell: a model or a picture, and what that needs
    // itself. The color of the last one is seen.
    using Cell = QStringList;
    const std::vector<Cell>& cells() const { return cells_; }
    int cellsInARow() const;

    // "0,3,1", where the thing in that cell stands.
    QString placeOf(int cell) const;

    // How a host looks at the wall.
    QStringList camera() const;

private:
    void makeEdition(int edition, Host& host, const QString& folder) const;

    std::vector<Cell> cells_;
};

} // namespace bad_days
