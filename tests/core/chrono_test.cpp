#include "core/chrono.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

double now = 0;
double testClock() { return now; }

TEST(Chrono, AddsUpItsSpans)
{
    now = 1000;
    Chrono chrono("frame", testClock);
    chrono.stop();
    EXPECT_EQ(chrono.logLine(), "frame : 0,0 ms");

    chrono.start();
    now += 12.5;
    EXPECT_EQ(chrono.getElapsed(), 12.5);
    EXPECT_EQ(chrono.getTotal(), 0) << "of finished spans only";
    EXPECT_EQ(chrono.report(), "frame:                      12.5 ms\n");

    now += 100;
    chrono.start();
    now += 1e6;
    EXPECT_EQ(chrono.logLine(), "frame : 1000012,5 ms");
    EXPECT_EQ(chrono.report(), "frame:               1.00001e+06 ms / 2 spans (500006 ms avrg)\n");

    chrono.reset();
    EXPECT_EQ(chrono.getTotal(), 0);
}

TEST(Chrono, ReportsItsLaps)
{
    Chrono chrono({}, testClock);
    chrono.lap("forgotten at the start");
    chrono.start();
    now += 1;
    chrono.lap("sort");
    now += 2;
    chrono.lap("draw all");
    EXPECT_EQ(chrono.report(), "                             3 ms\n"
                               "\n\n"
                               "  sort :                1 ms  |             1 ms  (33 %)\n"
                               "  draw all :            3 ms  |             2 ms  (67 %)\n"
                               "\n\n");
}

TEST(Chrono, WritesShortAndWholeLaps)
{
    Chrono chrono({}, testClock);
    chrono.start();
    chrono.lap("");
    now += 1000;
    chrono.lap("");
    const Str report = chrono.report();
    EXPECT_NE(report.find("(0 %)"), Str::npos) << report;
    EXPECT_NE(report.find("(100 %)"), Str::npos) << report;
}

TEST(SampleWindow, KeepsTheLatestSamples)
{
    SampleWindow window(3, -1);
    EXPECT_EQ(window.getAverage(), -1);
    EXPECT_EQ(window.getMedian(), -1);
    for (const float sample : {9.0f, 1.0f, 2.0f, 3.0f, 7.0f})
        window.add(sample);
    EXPECT_EQ(window.getCount(), 3);
    EXPECT_EQ(window.getAverage(), 4);
    EXPECT_EQ(window.getMedian(), 3);

    window.clear();
    EXPECT_EQ(window.getAverage(), -1);
    window.add(4);
    window.add(1);
    EXPECT_EQ(window.getMedian(), 4) << "the higher one of two";
}

} // namespace
} // namespace qorin
