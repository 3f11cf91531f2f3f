// While a frame is drawn, many threads read the scene and take no lock. So nothing in it may change
// meanwhile, also not what is worked out on first use and then remembered.
//
//     const SceneReading reading;          // whoever starts the jobs holds it until they are done
//
//     if (!box_) {
//         SceneReading::assertNone();      // whatever remembers something says so before it fills itself
//         box_ = measure();
//     }
//
// What fails here was forgotten where the scene is prepared for a frame. Builds without assertions do not
// look.
#pragma once

#include <atomic>
#include <cassert>

namespace qorin {

class SceneReading {
public:
    SceneReading() { ++readings_; }
    ~SceneReading() { --readings_; }
    SceneReading(const SceneReading&) = delete;
    SceneReading& operator=(const SceneReading&) = delete;

    static void assertNone() { assert(readings_ == 0 && "the scene was not prepared for the frame"); }

private:
    static inline std::atomic<int> readings_{0}; // one frame may be drawn inside another
};

} // namespace qorin
