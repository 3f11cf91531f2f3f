// Writes the animation of the scene as pictures into a folder, for whoever makes a film of it: pic0001.jpg,
// pic0002.jpg and so on, or a picture for each eye where the view shows both. A longer film that was there
// before leaves nothing behind the end of this one.
//
// Ends early, with a line in the error log, when a picture cannot be written.
#pragma once

#include "core/str.h"
#include "pictures/picture_geometry.h"
#include "view/anim_playback.h"

#include <vector>

namespace qorin {

class AnimGeneration final : public AnimPlayback {
public:
    AnimGeneration(IQorinView& view, const Str& folder, PictureSize size)
        : AnimPlayback(view),
          folder_(folder),
          size_(size)
    {
    }

    // What has to go for the pictures: files of their names, and the rest of a longer film.
    static std::vector<Str> findFormerFiles(IQorinView& view, const Str& folder);

    bool step() override;

private:
    bool savePictures();
    bool savePicture(std::string_view kind);
    void removeRest(); // of a longer film

    const Str folder_;
    const PictureSize size_;
    int steps_ = 0;
};

} // namespace qorin
