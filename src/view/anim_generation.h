// Writes the animation of the scene as pictures into a folder, for whoever makes a film of it: pic0001.jpg,
// pic0002.jpg and so on, or a picture for each eye where the view shows both.
//
// Ends early, with a line in the error log, when a picture cannot be written.
#pragma once

#include "core/str.h"
#include "pictures/picture_geometry.h"
#include "view/anim_playback.h"

namespace qorin {

class AnimGeneration final : public AnimPlayback {
public:
    AnimGeneration(IQorinView& view, std::string_view folder, PictureSize size)
        : AnimPlayback(view),
          folder_(folder),
          size_(size)
    {
    }

    bool step() override;

private:
    bool savePictures();
    bool savePicture(std::string_view kind);

    const Str folder_;
    const PictureSize size_;
    int steps_ = 0;
};

} // namespace qorin
