// Each story is played in a process of its own, so one that crashes or hangs can be played again and
// shortened.
#pragma once

#include "tests/host/crossing/story.h"

#include <QApplication>
#include <QStringList>

namespace crossing {

struct Outcome {
    QString fault; // nothing when all went well, and without what is behind a colon
    QString output;
};

// This program plays it: it is started anew with the name of a file that has the lines, and with `how`. What
// is `inFront` of the libraries takes their place, as another version of the player.
Outcome playApart(const Story& story, const QString& how, const QString& inFront = {});

// What such a process needs.
QStringList readStory(const char* path);

class OffscreenProgram {
    static inline int count = 1;
    static inline char name[] = "crossing";
    static inline char* arguments[] = {name, nullptr};
    const bool isOffscreen_ = qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application_{count, arguments};
};

} // namespace crossing
