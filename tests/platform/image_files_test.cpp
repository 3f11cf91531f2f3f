#include "pictures/image_check.h"
#include "pictures/picture24.h"
#include "platform/image_files.h"
#include "platform/qt_images.h"

#include <QBuffer>
#include <QImageReader>
#include <QImageWriter>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <atomic>
#include <cstdlib>
#include <thread>

namespace qorin {
namespace {

constexpr ImageFormat Formats[] = {ImageFormat::Bmp, ImageFormat::Jpeg, ImageFormat::Gif, ImageFormat::Tiff,
                                   ImageFormat::Png};

// Smooth, since JPEG is made for that, and with no more colours than a GIF holds.
Picture24 gradient()
{
    Picture24 picture({21, 12});
    for (int y = 0; y < 12; ++y)
        for (int x = 0; x < 21; ++x)
            picture.setPixel({x, y},
                             {static_cast<std::uint8_t>(12 * x), static_cast<std::uint8_t>(20 * y), 90});
    return picture;
}

Str written(const QImage& image, const char* format)
{
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    QImageWriter writer(&buffer, format);
    EXPECT_TRUE(writer.write(image)) << writer.errorString().toStdString();
    return bytes.toStdString();
}

Pixel24 pixelAt(const ImagePixels& image, int x, int y)
{
    const std::uint8_t* pixel = image.pixels.row(y) + x * image.pixels.pixelStep;
    return {pixel[0], pixel[1], pixel[2]};
}

TEST(ImageFiles, ComeBackAsTheyWere)
{
    const Picture24 picture = gradient();
    for (const ImageFormat format : Formats) {
        const ImagePixels image = decodeImage(encodeImage(picture.pixels(), format, 95));
        ASSERT_EQ(image.pixels.width, 21) << static_cast<int>(format);
        ASSERT_EQ(image.pixels.height, 12);
        const int tolerance = format == ImageFormat::Jpeg ? 12 : 0;
        for (int y = 0; y < 12; ++y)
            for (int x = 0; x < 21; ++x) {
                const Pixel24 before = picture.getPixel({x, y});
                const Pixel24 after = pixelAt(image, x, y);
                ASSERT_LE(std::abs(before.blue - after.blue), tolerance) << static_cast<int>(format);
                ASSERT_LE(std::abs(before.green - after.green), tolerance) << static_cast<int>(format);
                ASSERT_LE(std::abs(before.red - after.red), tolerance) << static_cast<int>(format);
            }
    }
    EXPECT_LT(encodeImage(picture.pixels(), ImageFormat::Jpeg, 10).size(),
              encodeImage(picture.pixels(), ImageFormat::Jpeg, 95).size());
    EXPECT_EQ(encodeImage(picture.pixels(), static_cast<ImageFormat>(7), 95), "");
    EXPECT_EQ(encodeImage({}, ImageFormat::Png, 95), "");
}

TEST(ImageFiles, ShowTheirFullColorsWhateverTheirAlpha)
{
    QImage image(2, 2, QImage::Format_ARGB32);
    image.fill(qRgba(255, 128, 64, 16));
    image.setPixel(0, 0, qRgba(10, 20, 30, 0));
    for (const char* format : {"png", "tiff", "ico"}) {
        const ImagePixels read = decodeImage(written(image, format));
        ASSERT_EQ(read.pixels.width, 2) << format;
        EXPECT_EQ(pixelAt(read, 1, 0), (Pixel24{64, 128, 255})) << format;
        EXPECT_EQ(pixelAt(read, 0, 1), (Pixel24{30, 20, 10})) << format;
    }
}

TEST(ImageFiles, AreReadInAnyDepth)
{
    QImage image(3, 2, QImage::Format_RGB32);
    image.fill(Qt::white);
    image.setPixel(0, 0, qRgb(0, 0, 0));
    for (const auto depth : {QImage::Format_Mono, QImage::Format_Indexed8, QImage::Format_Grayscale8,
                             QImage::Format_Grayscale16, QImage::Format_RGB888, QImage::Format_RGBA64}) {
        for (const char* format : {"png", "tiff", "bmp"}) {
            const ImagePixels read = decodeImage(written(image.convertToFormat(depth), format));
            ASSERT_EQ(read.pixels.width, 3) << format << depth;
            EXPECT_EQ(pixelAt(read, 0, 1), Pixel24()) << format << depth;
            EXPECT_EQ(pixelAt(read, 1, 1), (Pixel24{255, 255, 255})) << format << depth;
        }
    }
}

TEST(ImageFiles, AreNotTurnedByWhatTheCameraNoted)
{
    using namespace std::string_literals;
    const Str heldUpright = "\xFF\xE1\0\x22"
                            "Exif\0\0MM\0*\0\0\0\x08\0\1\x01\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0"s;
    Str file = written(QImage(8, 4, QImage::Format_RGB32), "jpeg");
    file.insert(2, heldUpright);
    EXPECT_EQ(decodeImage(file).pixels.width, 8);
}

TEST(ImageFiles, AreRefusedWhenCut)
{
    for (const ImageFormat format : Formats) {
        const Str file = encodeImage(gradient().pixels(), format, 95);
        for (std::size_t size = 0; size + 8 < file.size(); size += 1 + file.size() / 40)
            EXPECT_EQ(decodeImage(std::string_view(file).substr(0, size)).pixels.width, 0)
                << static_cast<int>(format) << ": " << size << " of " << file.size();
    }
}

TEST(ImageFiles, AreReadWithRunLengths)
{
    using namespace std::string_literals;
    // 4 x 2 pixels of a palette of two colours: four of the second, then one, two literally, and one.
    const Str file = "BM\0\0\0\0\0\0\0\0\x3E\0\0\0"
                     "\x28\0\0\0\4\0\0\0\2\0\0\0\1\0\x08\0\1\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\2\0\0\0\0\0\0\0"
                     "\0\0\0\0\1\2\3\0"
                     "\4\1\0\0\1\1\0\3\0\1\0\0\0\1"s;
    const ImagePixels image = decodeImage(file);
    ASSERT_EQ(image.pixels.width, 4);
    EXPECT_EQ(pixelAt(image, 3, 0), (Pixel24{1, 2, 3}));
    EXPECT_EQ(pixelAt(image, 1, 1), Pixel24());
    EXPECT_EQ(pixelAt(image, 2, 1), (Pixel24{1, 2, 3}));
    EXPECT_EQ(decodeImage(file.substr(0, file.size() - 2)).pixels.width, 0);
}

TEST(ImageFiles, AreReadFromTheTopDown)
{
    using namespace std::string_literals;
    const Str file =
        "BM\0\0\0\0\0\0\0\0\x36\0\0\0"
        "\x28\0\0\0\1\0\0\0\xFE\xFF\xFF\xFF\1\0\x18\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
        "\1\2\3\0\4\5\6\0"s;
    const ImagePixels image = decodeImage(file);
    ASSERT_EQ(image.pixels.height, 2);
    EXPECT_EQ(pixelAt(image, 0, 1), (Pixel24{1, 2, 3}));
    EXPECT_EQ(pixelAt(image, 0, 0), (Pixel24{4, 5, 6}));
}

// Decoders make a grey picture of any claimed size from these.
TEST(ImageFiles, AreRefusedWhenTheyClaimToBeFarLargerThanTheirData)
{
    Str file = encodeImage(gradient().pixels(), ImageFormat::Jpeg, 95);
    const std::size_t frame = file.find("\xFF\xC0");
    ASSERT_NE(frame, Str::npos);
    file.replace(frame + 5, 4, "\x3E\x80\x3E\x80"); // 16,000 by 16,000
    EXPECT_EQ(decodeImage(file).pixels.width, 0);

    EXPECT_TRUE(isImageSizeSound(4096, 4096, 50));
    EXPECT_TRUE(isImageSizeSound(16000, 16000, 32000));
    EXPECT_FALSE(isImageSizeSound(16000, 16000, 3000));
    EXPECT_FALSE(isImageSizeSound(1 << 20, 1 << 20, std::size_t{1} << 40));
    EXPECT_FALSE(isImageSizeSound(-1, 5, 100));
}

TEST(ImageFiles, ComeReducedWhereTheyAreTooLarge)
{
    QImage image(90, 60, QImage::Format_RGB32);
    image.fill(Qt::white);
    for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 90; ++x)
            image.setPixel(x, y, qRgb(0, 0, 0));
    for (const auto depth : {QImage::Format_Mono, QImage::Format_Grayscale8, QImage::Format_RGB32})
        for (const char* format : {"png", "tiff", "bmp", "jpeg"}) {
            const ImagePixels read = decodeImage(written(image.convertToFormat(depth), format), 600);
            ASSERT_EQ(read.pixels.width, 30) << format << depth;
            ASSERT_EQ(read.pixels.height, 20) << format << depth;
            EXPECT_LT(pixelAt(read, 15, 15).green, 3) << format << depth;
            EXPECT_GT(pixelAt(read, 15, 5).green, 252) << format << depth;
        }
}

std::int64_t peakMemory()
{
    rusage usage{};
    ::getrusage(RUSAGE_SELF, &usage);
    return std::int64_t{usage.ru_maxrss} << 10;
}

// In full colours it would take more than a gigabyte.
TEST(ImageFiles, TakeNoMoreMemoryThanTheirUseIsWorth)
{
    QImage image(16384, 16384, QImage::Format_Mono);
    image.fill(1);
    const Str file = written(image, "png");
    ASSERT_LT(file.size(), 100'000u);
    const std::int64_t before = peakMemory();
    EXPECT_EQ(decodeImage(file, std::int64_t{1} << 24).pixels.width, 4096);
    EXPECT_LT(peakMemory() - before, std::int64_t{600} << 20);

    EXPECT_TRUE(isImageMemorySound(std::int64_t{6000} * 6000 * 4, 1000));
    EXPECT_TRUE(isImageMemorySound(std::int64_t{1} << 30, std::size_t{100} << 20));
    EXPECT_FALSE(isImageMemorySound(std::int64_t{1} << 30, std::size_t{1} << 20));
}

Str writtenAsJpeg(bool isProgressive)
{
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    QImageWriter writer(&buffer, "jpeg");
    writer.setProgressiveScanWrite(isProgressive);
    EXPECT_TRUE(writer.write(toQImage(gradient().pixels())));
    return bytes.toStdString();
}

// A reader makes most large pictures smaller as it goes, but has to keep these as a whole.
TEST(ImageFiles, AreRefusedWhenTheyClaimManyPixelsAndComeEverFiner)
{
    for (const bool isProgressive : {false, true}) {
        Str file = writtenAsJpeg(isProgressive);
        const std::size_t frame = file.find(isProgressive ? "\xFF\xC2" : "\xFF\xC0");
        ASSERT_NE(frame, Str::npos);
        file.replace(frame + 5, 4, "\x22\x22\x22\x22"); // 8738 by 8738
        file.resize(10'000);
        EXPECT_EQ(decodeImage(file, 1 << 20).pixels.width == 0, isProgressive);
    }
}

// Ten thousand scans of some bytes each would keep a reader busy for minutes.
TEST(ImageFiles, AreRefusedWhenTheyComeFinerWithoutEnd)
{
    Str file = writtenAsJpeg(true);
    const std::size_t last = file.rfind("\xFF\xDA");
    const Str scan = file.substr(last, file.size() - 2 - last);
    EXPECT_GT(decodeImage(file, 1 << 20).pixels.width, 0);
    for (int i = 0; i < 100; ++i)
        file.insert(last, scan);
    EXPECT_EQ(decodeImage(file, 1 << 20).pixels.width, 0);
}

TEST(ImageFiles, ComeReducedAlsoWhenTheyAreInterlaced)
{
    using namespace std::string_literals;
    // With all bytes 0 and a row to spare, the pixels can stand in this order, too.
    QImage image(1000, 901, QImage::Format_RGB32);
    image.fill(Qt::black);
    Str file = written(image, "png");
    file.replace(20, 4, "\0\0\x03\x84"s);
    file.replace(28, 5, "\1\xCA\xF0\xBC\x04"s); // with the check sum
    const int before = QImageReader::allocationLimit();
    QImageReader::setAllocationLimit(1); // where Qt reads the whole picture into memory of its own, it fails
    EXPECT_EQ(decodeImage(file, 1 << 16).pixels.width, 250);
    QImageReader::setAllocationLimit(before);
}

TEST(ImageFiles, HaveNothingToDoWithTheLimitOfTheHostsReads)
{
    constexpr int Limit = 1;
    const int before = QImageReader::allocationLimit();
    QImageReader::setAllocationLimit(Limit);
    std::atomic<bool> isDone = false;
    std::thread reader([&] {
        const Picture24 picture({1000, 900});
        for (const ImageFormat format : {ImageFormat::Bmp, ImageFormat::Jpeg, ImageFormat::Png})
            EXPECT_EQ(decodeImage(encodeImage(picture.pixels(), format, 90)).pixels.width, 1000)
                << static_cast<int>(format);
        isDone = true;
    });
    bool isLeftAlone = true;
    while (!isDone)
        isLeftAlone &= QImageReader::allocationLimit() == Limit;
    EXPECT_TRUE(isLeftAlone);
    reader.join();
    QImageReader::setAllocationLimit(before);
}

} // namespace
} // namespace qorin
