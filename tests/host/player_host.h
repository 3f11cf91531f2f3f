// A Qt program with players, for tests that are hosts.
#pragma once

#include "tests/event_loop.h"

#include <QApplication>
#include <QFile>
#include <QTemporaryDir>
#include <QWidget>
#include <gtest/gtest.h>
#include <qorin3dsharp.h>

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

// A window with a player. "Refresh" events, which come all the time, are only counted.
class PlayerWindow : public QWidget {
public:
    PlayerWindow()
        : player(CreateQorinPlayer(reinterpret_cast<void*>(winId()), &PlayerWindow::hear, nullptr, nullptr))
    {
        EXPECT_TRUE(player);
    }
    ~PlayerWindow() override { DestroyQorinPlayer(player); }

    std::string run(const std::string& statement)
    {
        char16_t* text = QorinPlayerDo(player, statement.c_str());
        const std::string result = QString::fromUtf16(text).toStdString();
        QorinFreeText(text);
        return result;
    }

    void* const player; // a test may destroy it earlier

    std::vector<std::string> events;
    int refreshes = 0;
    std::function<void(const std::string& event)> onEvent;

private:
    static int hear(void* hostWindow, const char* text)
    {
        auto* window = static_cast<PlayerWindow*>(QWidget::find(reinterpret_cast<WId>(hostWindow)));
        const std::string event = text;
        if (event == "Refresh")
            ++window->refreshes;
        else
            window->events.push_back(event);
        if (window->onEvent)
            window->onEvent(event);
        return 0;
    }
};

class HostTest : public testing::Test {
protected:
    HostTest() { qputenv("QORIN_TRACE", tracePath_.toUtf8()); }
    ~HostTest() override { qunsetenv("QORIN_TRACE"); }

    // What the players of this test have written since the last call.
    std::vector<std::string> traceLines()
    {
        if (!trace_.isOpen())
            EXPECT_TRUE(trace_.open(QIODevice::ReadOnly));
        std::vector<std::string> lines;
        while (!trace_.atEnd())
            lines.push_back(trace_.readLine().trimmed().toStdString());
        return lines;
    }

    std::size_t traceLinesWith(const std::string& text)
    {
        const auto lines = traceLines();
        return std::count_if(lines.begin(), lines.end(),
                             [&](const std::string& line) { return line.find(text) != line.npos; });
    }

private:
    static inline int argumentCount = 1;
    static inline char name[] = "host";
    static inline char* arguments[] = {name, nullptr};

    const QApplication application_{argumentCount, arguments};
    const QTemporaryDir folder_;
    const QString tracePath_ = folder_.filePath("trace.txt");
    QFile trace_{tracePath_};
};
