#include "core/chrono.h"

#include "core/numbers.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <numeric>

namespace qorin {

namespace {

Str rightAligned(const Str& text, std::size_t width)
{
    return Str(width - std::min(width, text.size()), ' ') + text;
}

// Two significant digits, and never an exponent.
Str percentText(double part, double whole)
{
    const double percent = part / whole * 100;
    const double unit = std::pow(10, std::floor(std::log10(std::abs(percent))) - 1);
    return doubleToText(std::round(percent / unit) * unit);
}

} // namespace

double steadyMilliseconds()
{
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch())
        .count();
}

Chrono::Chrono(Str name, Clock clock) : name_(std::move(name)), clock_(clock), start_(clock()) {}

void Chrono::start()
{
    laps_.clear();
    running_ = true;
    start_ = clock_();
}

void Chrono::stop()
{
    if (!running_)
        return;
    total_ += getElapsed();
    ++spans_;
    running_ = false;
}

void Chrono::reset()
{
    running_ = false;
    total_ = 0;
    spans_ = 0;
}

void Chrono::lap(Str label) { laps_.push_back({getElapsed(), std::move(label)}); }

Str Chrono::report()
{
    stop();
    Str text = name_.empty() ? "" : name_ + ": ";
    text += rightAligned(doubleToText(total_), 30 - std::min<std::size_t>(30, name_.size())) + " ms";
    if (spans_ >= 2)
        text += " / " + intToText(spans_) + " spans (" + doubleToText(total_ / spans_) + " ms avrg)";
    text += "\n";
    if (laps_.empty())
        return text;

    std::size_t widest = 0;
    for (const Lap& lap : laps_)
        widest = std::max(widest, lap.label.size());

    text += "\n\n";
    double previous = 0;
    for (const Lap& lap : laps_) {
        const double time = lap.time - previous;
        text += "  " + lap.label + " :" + Str(widest - lap.label.size() + 1, ' ');
        text += rightAligned(doubleToText(lap.time), 12) + " ms  |  ";
        text += rightAligned(doubleToText(time), 12) + " ms  (" + percentText(time, total_) + " %)\n";
        previous = lap.time;
    }
    return text + "\n\n";
}

Str Chrono::logLine()
{
    stop();
    Str number = decimalsToText(total_, 6);
    trimTrailing(number, '0');
    if (number.ends_with('.'))
        number += '0';
    replaceChar(number, '.', ',');
    return name_ + " : " + number + " ms";
}

SampleWindow::SampleWindow(int capacity, float emptyValue)
    : capacity_(static_cast<std::size_t>(std::max(1, capacity))),
      emptyValue_(emptyValue)
{
}

void SampleWindow::add(float sample)
{
    if (samples_.size() < capacity_) {
        samples_.push_back(sample);
    } else {
        samples_[oldest_] = sample;
        oldest_ = (oldest_ + 1) % capacity_;
    }
}

void SampleWindow::clear()
{
    samples_.clear();
    oldest_ = 0;
}

float SampleWindow::getAverage() const
{
    if (samples_.empty())
        return emptyValue_;
    return static_cast<float>(std::accumulate(samples_.begin(), samples_.end(), 0.0) /
                              static_cast<double>(samples_.size()));
}

float SampleWindow::getMedian() const
{
    if (samples_.empty())
        return emptyValue_;
    std::vector<float> sorted = samples_;
    const auto middle = sorted.begin() + static_cast<std::ptrdiff_t>(sorted.size() / 2);
    std::nth_element(sorted.begin(), middle, sorted.end());
    return *middle;
}

} // namespace qorin
