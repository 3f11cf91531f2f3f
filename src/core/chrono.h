// Measuring how long things take. All times are milliseconds.
//
// A StopWatch tells the time since it was made. A Chrono adds up the spans between start and stop, keeps
// laps, and can put all that into a text. A SampleWindow averages the latest of many measurements.
#pragma once

#include "core/str.h"

#include <vector>

namespace qorin {

// The time of a clock that never goes back. Only differences mean something.
double steadyMilliseconds();

class StopWatch {
public:
    double elapsed() const { return steadyMilliseconds() - start_; }

private:
    double start_ = steadyMilliseconds();
};

class Chrono {
public:
    using Clock = double (*)();

    // Stopped at first.
    explicit Chrono(Str name = {}, Clock clock = steadyMilliseconds);

    // Starts a new span, and forgets the laps.
    void start();
    void stop();
    void reset();

    // Marks the time since the start.
    void lap(Str label);

    // Since the last start, or since the Chrono was made; it goes on while the Chrono is stopped.
    double getElapsed() const { return clock_() - start_; }

    // Of all spans that are finished.
    double getTotal() const { return total_; }

    // Both stop the Chrono. The report is a table of the laps under a line with the total:
    //     frame:                    12.5 ms
    // The log line has a comma as decimal sign, whatever the locale: 'frame : 12,5 ms'.
    Str report();
    Str logLine();

private:
    struct Lap {
        double time;
        Str label;
    };

    Str name_;
    Clock clock_;
    double start_;
    double total_ = 0;
    int spans_ = 0;
    bool running_ = false;
    std::vector<Lap> laps_;
};

// The latest samples of a measurement, at most `capacity` of them.
class SampleWindow {
public:
    // The empty value is the average and the median as long as there is no sample.
    SampleWindow(int capacity, float emptyValue);

    void add(float sample);
    void clear();

    int getCount() const { return static_cast<int>(samples_.size()); }
    float getAverage() const;

    // The higher one of the middle two when the count is even.
    float getMedian() const;

private:
    std::size_t capacity_;
    float emptyValue_;
    std::vector<float> samples_;
    std::size_t oldest_ = 0; // the next to be replaced once the window is full
};

} // namespace qorin
