#include "tests/render/stored_pictures.h"

#include "platform/picture_files.h"
#include "render/kernels/kernels.h"

#include <cstdlib>

namespace qorin {

namespace {

struct Difference {
    int largest = 0;
    PicturePoint place;
};

Difference findDifference(const ConstPixelView& a, const ConstPixelView& b)
{
    Difference difference;
    for (int y = 0; y < a.height; ++y)
        for (int x = 0; x < a.width; ++x)
            for (int channel = 0; channel < 3; ++channel) {
                const int size =
                    std::abs(a.row(y)[x * a.pixelStep + channel] - b.row(y)[x * b.pixelStep + channel]);
                if (size > difference.largest)
                    difference = {size, {x, y}};
            }
    return difference;
}

testing::AssertionResult failure(const Difference& difference, const std::string& from)
{
    return testing::AssertionFailure()
           << "differs by up to " << difference.largest << " levels from " << from << ", most in column "
           << difference.place.x << " of row " << difference.place.y << ", counted from below";
}

} // namespace

testing::AssertionResult looksAsStored(const std::string& name, const std::function<const Picture24&()>& draw)
{
    constexpr int LastBits = 2;
    allowVectorExtensions(false);
    const Picture24 plain = draw();
    allowVectorExtensions(true);
    const Picture24& picture = draw();
    if (const Difference difference = findDifference(picture.pixels(), plain.pixels());
        difference.largest > 0)
        return failure(difference, "what a processor without vector extensions draws");

    const std::string path = std::string(TESTS_FOLDER "/render/pictures/") + name + ".png";
    if (std::getenv("QORIN_STORE_PICTURES"))
        return savePicture(picture.pixels(), path, ImageFormat::Png, 100)
                   ? testing::AssertionSuccess()
                   : testing::AssertionFailure() << "cannot write " << path;

    const std::unique_ptr<TruePicture> stored = loadPicture(path);
    if (stored->getSize() != picture.getSize())
        return testing::AssertionFailure() << path << " has another size";
    const Difference difference = findDifference(picture.pixels(), std::as_const(*stored).pixels());
    if (difference.largest <= LastBits)
        return testing::AssertionSuccess();
    const std::string drawn = testing::TempDir() + name + ".png";
    savePicture(picture.pixels(), drawn, ImageFormat::Png, 100);
    return failure(difference, path) << "; what was drawn is in " << drawn;
}

} // namespace qorin
