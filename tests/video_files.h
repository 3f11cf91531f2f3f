// Small videos, made by the tool `ffmpeg` while the tests run.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <string>

namespace qorin {

// How bright frame `i` is, from 0 to 255.
inline int brightnessOf(int frame) { return 30 + 20 * frame; }

// Frames of 64 x 48, each brighter than the one before, with red where the left upper quarter is. The codec's
// options may hold all others, too; the extension names the container. The file is the same on every machine:
// encoders cut frames into as many slices as they have threads.
inline void makeVideo(const std::string& path, const std::string& codec, int frames = 10, int perSecond = 25)
{
    const std::string raw = path + ".raw";
    {
        std::ofstream file(raw, std::ios::binary);
        for (int frame = 0; frame < frames; ++frame)
            for (int y = 0; y < 48; ++y)
                for (int x = 0; x < 64; ++x) {
                    const auto grey = static_cast<char>(brightnessOf(frame));
                    const bool isRed = x < 32 && y < 24;
                    file << (isRed ? '\xFF' : grey) << (isRed ? '\0' : grey) << (isRed ? '\0' : grey);
                }
    }
    const std::string command = "ffmpeg -nostdin -v error -y -f rawvideo -pix_fmt rgb24 -s 64x48 -r " +
                                std::to_string(perSecond) + " -i '" + raw + "' -threads 1 -c:v " + codec +
                                " '" + path + "'";
    ASSERT_EQ(std::system(command.c_str()), 0) << command;
}

} // namespace qorin
