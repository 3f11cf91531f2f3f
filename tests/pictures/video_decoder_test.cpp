#include "core/exceptions.h"
#include "os/files.h"
#include "pictures/video_decoder.h"
#include "tests/pictures/scratch_folder.h"
#include "tests/video_files.h"

#include <sys/resource.h>

#include <numeric>

namespace qorin {
namespace {

VideoData readVideo(const Str& path) { return VideoFile::share(readWholeFile(path, 1 << 24).value_or("")); }

void expectPixel(const std::uint8_t* pixel, int blue, int green, int red)
{
    EXPECT_NEAR(pixel[0], blue, 6);
    EXPECT_NEAR(pixel[1], green, 6);
    EXPECT_NEAR(pixel[2], red, 6);
}

TEST(VideoDecoder, BringsAllFramesInTheirOrder)
{
    const ScratchFolder folder;
    const struct {
        const char *name, *codec;
    } videos[] = {
        {"h264.mp4", "libx264 -pix_fmt yuv420p"},
        {"full_range.mp4", "libx264 -pix_fmt yuvj420p"},
        {"hd_colours.mp4", "libx264 -pix_fmt yuv420p -vf scale=out_color_matrix=bt709 -colorspace bt709"},
        {"mpeg4.mp4", "mpeg4 -q:v 1"},
        {"mpeg1.mpg", "mpeg1video -q:v 1"},
        {"mpeg2.mpg", "mpeg2video -q:v 1 -bf 2"},
        {"transport.ts", "mpeg2video -q:v 1"},
        {"odd.mp4", "libx264 -vf crop=47:33:0:0 -pix_fmt yuv444p"},
    };
    for (const auto& [name, codec] : videos) {
        SCOPED_TRACE(name);
        makeVideo(folder / name, codec);
        VideoDecoder decoder(readVideo(folder / name));
        for (int i = 0; i < 10; ++i) {
            const VideoFrame frame = decoder.read();
            ASSERT_TRUE(frame.picture);
            EXPECT_EQ(frame.sinceLast, std::chrono::milliseconds(40));
            const ConstPixelView pixels = std::as_const(*frame.picture).pixels();
            const int grey = brightnessOf(i);
            expectPixel(pixels.row(0), grey, grey, grey);
            expectPixel(pixels.row(0) + 3 * (pixels.width - 1), grey, grey, grey);
            expectPixel(pixels.row(pixels.height - 1), 0, 0, 255);
        }
        for (int i = 0; i < 2; ++i) {
            const VideoFrame end = decoder.read();
            EXPECT_FALSE(end.picture);
            EXPECT_EQ(end.sinceLast,
                      std::chrono::milliseconds(40)); // the last one is seen as long as the others
        }
    }
}

// Whether the file has such places for it or not.
TEST(VideoDecoder, GoesOnBehindAnyFrame)
{
    const ScratchFolder folder;
    for (const auto& [name, codec] : {std::pair{"one_start.mp4", "libx264 -bf 2"},
                                      {"starts.mp4", "libx264 -g 3 -bf 1"},
                                      {"stream.mpg", "mpeg2video -q:v 1 -g 4 -bf 2"},
                                      {"transport.ts", "mpeg2video -q:v 1 -g 4"}}) {
        SCOPED_TRACE(name);
        makeVideo(folder / name, codec);
        const VideoData file = readVideo(folder / name);
        VideoDecoder all(file);
        for (int i = 0; i < 9; ++i) {
            VideoDecoder rest(file);
            rest.goBehind(all.read().time);
            const VideoFrame next = rest.read();
            ASSERT_TRUE(next.picture) << i;
            EXPECT_NEAR(next.picture->pixels().row(0)[0], brightnessOf(i + 1), 6);
        }
    }
}

std::int64_t peakMemory()
{
    rusage usage{};
    ::getrusage(RUSAGE_SELF, &usage);
    return std::int64_t{usage.ru_maxrss} << 10;
}

// Each would take 20 megabytes.
TEST(VideoDecoder, LooksAtFewTracks)
{
    const ScratchFolder folder;
    makeVideo(folder / "one.mp4", "libx264 -vf scale=4000:2000", 2);
    for (const char* const name : {"many.mp4", "many.ts"}) {
        SCOPED_TRACE(name);
        Str command = "ffmpeg -nostdin -v error -i '" + (folder / "one.mp4") + "' -c copy";
        for (int i = 0; i < 100; ++i)
            command += " -map 0";
        ASSERT_EQ(std::system((command + " '" + (folder / name) + "'").c_str()), 0);
        const std::int64_t before = peakMemory();
        EXPECT_TRUE(VideoDecoder(readVideo(folder / name)).read().picture);
        EXPECT_LT(peakMemory() - before, std::int64_t{1500} << 20);
    }
}

TEST(VideoDecoder, OpensNothingElse)
{
    const ScratchFolder folder;
    for (const auto& [name, codec] : {std::pair{"jpeg.mp4", "mjpeg -pix_fmt yuvj420p"},
                                      {"matroska.mkv", "libx264"},
                                      {"elementary.m1v", "mpeg1video"},
                                      {"huge.mp4", "mpeg4 -vf scale=4100:4100 -frames:v 1"},
                                      {"old.avi", "mpeg4"}}) {
        SCOPED_TRACE(name);
        makeVideo(folder / name, codec, 2);
        EXPECT_THROW(VideoDecoder(readVideo(folder / name)), Exception);
    }
    for (const char* const text :
         {"",
          "\0\0\0\x18"
          "ftypmp42",
          "ffconcat version 1.0\nfile /etc/passwd\n", "#EXTM3U\n#EXTINF:1\nhttp://127.0.0.1:1/a.ts\n"})
        EXPECT_THROW(VideoDecoder(VideoFile::share(text)), Exception);
}

TEST(VideoDecoder, LeavesTheConsoleToTheHost)
{
    const ScratchFolder folder;
    makeVideo(folder / "sound.mp4", "libx264 -filter_complex 'sine=duration=0.4[a]' -map 0:v -map '[a]'");
    Str torn = readVideo(folder / "sound.mp4")->bytes;
    torn.replace(torn.size() / 4, torn.size() / 4, torn.size() / 4, 'x');
    testing::internal::CaptureStderr();
    for (const VideoData& file : {readVideo(folder / "sound.mp4"), VideoFile::share(torn)}) {
        VideoDecoder decoder(file);
        while (decoder.read().picture) {
        }
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

// Whatever is wrong with a file, it comes to an end.
TEST(VideoDecoder, ShowsWhatIsLeftOfADamagedVideo)
{
    const ScratchFolder folder;
    // With noise, the frames are most of a file, and the damage hits one in the middle.
    makeVideo(folder / "whole.mpg", "mpeg1video -q:v 1 -g 1 -vf noise=alls=60");
    makeVideo(folder / "whole.mp4", "mpeg4 -q:v 1 -g 1 -vf noise=alls=60 -movflags faststart");
    for (const char* const name : {"whole.mpg", "whole.mp4"}) {
        SCOPED_TRACE(name);
        const Str whole = readVideo(folder / name)->bytes;
        const auto countFrames = [](const Str& bytes) {
            VideoDecoder decoder(VideoFile::share(bytes));
            int count = 0;
            while (decoder.read().picture)
                ++count;
            return count;
        };
        const int half = countFrames(whole.substr(0, whole.size() * 6 / 10));
        EXPECT_GT(half, 0);
        EXPECT_LT(half, 10);
        Str scratched = whole;
        scratched.replace(whole.size() * 6 / 10, 200, 200, 'x');
        EXPECT_GT(countFrames(scratched), half);
    }
}

} // namespace
} // namespace qorin
