#include "render/wireframe.h"

#include "os/job_queue.h"
#include "render/frame_view.h"
#include "render/render_frame.h"
#include "scene/drawn_look.h"
#include "scene/lighting.h"
#include "scene/mesh/drawn_mesh.h"
#include "scene/mesh/mesh_lines.h"
#include "scene/qor_object.h"
#include "scene/qor_universe.h"
#include "scene/scene_reading.h"

#include <algorithm>
#include <cstring>
#include <span>

namespace qorin {

namespace {

constexpr int RowsPerStrip = 32;

// A shop of bottles has fifty million lines. So they are made and drawn in batches, each of them in parts.
constexpr std::size_t LinesPerPart = 4096;
constexpr int PartsPerBatch = 256;

// A pixel is the mean of what lies there: of the background, and of each line. The fourth value is the
// weight.
constexpr float LineWeight = 0.6f;

// What is highlighted, and all the rest: so much brighter, and so much darker.
constexpr float Emphasis = 1.732f;

float brightnessOf(const Vect3& color) { return dot(color, {0.3f, 0.59f, 0.11f}); }

// What a line adds to its pixels, so that people see it. What they see of thin lines is how bright they are,
// and hardly their colours. On a dark background lines shine, those of dark things at least a little. Where
// it is too light for that, a line is drawn with ink, which has the colour of the thing and covers more.
Vect3 findLight(const float (&color)[3], float emphasis, const Vect3& background)
{
    constexpr float DarkestPaper = 0.5f, InkPerPaper = 0.25f;
    constexpr Vect3 White{1, 1, 1};
    const auto seen = [&](const Vect3& light) {
        return brightnessOf(smallerOfEach((background + light) / (1 + LineWeight), White));
    };
    const float behind = brightnessOf(background);
    const bool isOnPaper = behind >= DarkestPaper;
    const float leastContrast = isOnPaper ? 0.2f : 0.13f, // in the dark, a little light is seen well
        wanted = behind + leastContrast * emphasis;
    Vect3 light = Vect3{color[0], color[1], color[2]} * emphasis;
    const float now = seen(light);
    if (now < wanted && isOnPaper) {
        light = light * (InkPerPaper * behind * emphasis / std::max(brightnessOf(light), 1e-3f));
        light.w = emphasis;
        return light;
    }
    if (now < wanted)
        light += (White - light) * ((wanted - now) / (seen(White) - now));
    light.w = LineWeight;
    return light;
}

// On the screen, both ends included.
struct ScreenLine {
    std::int16_t startX, startY, endX, endY;
    float weight;

    int bottom() const { return std::min(startY, endY); }
    int top() const { return std::max(startY, endY); }
};

// Some lines of one shape, which lie side by side. A strip looks at them only when it touches their rows.
struct LineBundle {
    static constexpr std::size_t Most = 64;

    Vect3 light;
    std::size_t first, end;
    int bottom, top;
};

struct SeenShape {
    const PlacedShape* shape;
    const PixelRectangle* rectangle;
};

struct ScreenPoint {
    Vect3 point; // in the picture's space
    std::int16_t x, y;
};

// Places the edges of shapes on the screen, and cuts them off at its border and at the near plane.
class LineCutter {
public:
    explicit LineCutter(const FrameView& view)
        : view_(view),
          middleX_(static_cast<float>(view.width) / 2 - view.middleX),
          middleY_(static_cast<float>(view.height) / 2),
          // The outermost pixels are seen to their middle.
          left_(0.5f - middleX_),
          right_(left_ + static_cast<float>(view.width) - 1),
          bottom_(0.5f - middleY_),
          top_(-bottom_),
          near_(view.isParallel ? -view.nearestKey : 1 / view.nearestKey)
    {
    }

    // Whether all of a shape is seen, with a pixel to spare for the rounding.
    bool isInside(const PixelRectangle& shape) const
    {
        return shape.left > 0 && shape.bottom > 0 && shape.right < view_.width - 1 &&
               shape.top < view_.height - 1 && !shape.reachesNear;
    }

    ScreenPoint place(const Vect3& point) const
    {
        const float unit = 1 / depthOf(point);
        return {point, toPixel(point.x * unit + middleX_, view_.width),
                toPixel(point.y * unit + middleY_, view_.height)};
    }

    // False when nothing is left.
    bool cut(const Vect3& start, const Vect3& end, ScreenLine& line) const
    {
        const auto distances = [&](const Vect3& point) {
            const float depth = depthOf(point);
            return std::array{point.z - near_, point.x - left_ * depth, right_ * depth - point.x,
                              point.y - bottom_ * depth, top_ * depth - point.y};
        };
        const auto fromStart = distances(start), fromEnd = distances(end);
        float first = 0, last = 1;
        for (std::size_t i = 0; i < fromStart.size(); ++i) {
            const float a = fromStart[i], b = fromEnd[i];
            if (!(a >= 0) && !(b >= 0))
                return false;
            if (!(a >= 0))
                first = std::max(first, a / (a - b));
            else if (!(b >= 0))
                last = std::min(last, a / (a - b));
        }
        if (!(first <= last))
            return false;
        const ScreenPoint from = place(first > 0 ? start + (end - start) * first : start),
                          to = place(last < 1 ? start + (end - start) * last : end);
        line = {from.x, from.y, to.x, to.y, 0};
        return true;
    }

private:
    float depthOf(const Vect3& point) const { return view_.isParallel ? 1 : point.z; }

    static std::int16_t toPixel(float place, int size)
    {
        const float last = static_cast<float>(size) - 1;
        return static_cast<std::int16_t>(place > 0 ? place < last ? place : last : 0);
    }

    const FrameView& view_;
    const float middleX_, middleY_, left_, right_, bottom_, top_, near_;
};

const MeshLines& getLines(const PlacedShape& shape)
{
    const QorShape& mesh = *shape.object->getShape();
    return mesh.getDrawnMesh().getLines(mesh);
}

// Some rows of the picture, all of its width.
class Strip {
public:
    Strip(std::vector<Vect3>& pixels, int width, int bottom, int height)
        : pixels_(pixels),
          width_(width),
          bottom_(bottom),
          height_(height)
    {
    }

    void clear(const Vect3& background)
    {
        pixels_.assign(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_), background);
    }

    bool meets(int bottom, int top) const { return top >= bottom_ && bottom < bottom_ + height_; }

    // A pixel for each step along the longer side of the line.
    void add(const ScreenLine& line, const Vect3& light)
    {
        // Upwards, for a strip to find its part.
        const bool isUpwards = line.startY <= line.endY;
        const int startX = isUpwards ? line.startX : line.endX, startY = isUpwards ? line.startY : line.endY;
        const int wayX = isUpwards ? line.endX - line.startX : line.startX - line.endX,
                  wayY = std::abs(line.endY - line.startY);
        if (std::abs(wayX) > wayY)
            addFlat(startX, startY, wayX, wayY, light);
        else
            addSteep(startX, startY, wayX, wayY, light);
    }

    void write(PixelView target) const
    {
        for (int y = 0; y < height_; ++y) {
            std::uint8_t* const row = target.row(bottom_ + y);
            const Vect3* const from = pixelAt(0, y);
            for (int x = 0; x < width_; ++x) {
                const Vect3 color = from[x] * (255.99f / from[x].w);
                const auto byte = [](float value) {
                    return static_cast<std::uint32_t>(value < 255 ? value : 255);
                };
                const std::uint32_t pixel =
                    0xFF000000 | byte(color.x) << 16 | byte(color.y) << 8 | byte(color.z);
                std::memcpy(row + 4 * x, &pixel, 4);
            }
        }
    }

private:
    // Places between pixels, in parts of 2^32. A slope is off by one part at most, which comes to 2^15 on the
    // longest line, and no place on a line lies less than 2^17 before a whole number. So with a little slack,
    // each pixel is the right one, and a line is the same from both ends.
    using Fixed = std::int64_t;
    static constexpr int FixedBits = 32;
    static constexpr Fixed One = Fixed{1} << FixedBits, Slack = 1 << 16;
    static Fixed toFixed(int place) { return place * One; }
    static Fixed slopeOf(int way, int length)
    {
        return static_cast<Fixed>(way * static_cast<double>(One) / length); // much faster than with integers
    }

    Vect3* pixelAt(int x, int y) const
    {
        return pixels_.data() + static_cast<std::size_t>(y) * static_cast<std::size_t>(width_) + x;
    }

    void addSteep(int startX, int startY, int wayX, int wayY, const Vect3& light)
    {
        const Fixed slope = wayY > 0 ? slopeOf(wayX, wayY) : 0;
        const int first = std::max(startY, bottom_), last = std::min(startY + wayY, bottom_ + height_ - 1);
        Fixed x = toFixed(startX) + Slack + slope * (first - startY);
        for (int y = first; y <= last; ++y, x += slope)
            *pixelAt(static_cast<int>(x >> FixedBits), y - bottom_) += light;
    }

    void addFlat(int startX, int startY, int wayX, int wayY, const Vect3& light)
    {
        const int length = std::abs(wayX), direction = wayX < 0 ? -1 : 1;
        const Fixed slope = slopeOf(wayY, length);
        Fixed y = toFixed(startY - bottom_) + Slack;
        int step = 0;
        if (y < 0) {
            step = static_cast<int>((-y + slope - 1) / slope);
            y += slope * step;
        }
        const Fixed end = toFixed(height_);
        for (int x = startX + direction * step; step <= length && y < end; ++step, x += direction, y += slope)
            *pixelAt(x, static_cast<int>(y >> FixedBits)) += light;
    }

    std::vector<Vect3>& pixels_;
    const int width_, bottom_, height_;
};

} // namespace

class WireframeRenderer::Part {
public:
    void fill(const LineCutter& cutter, std::span<const SeenShape> shapes, bool isAnyHighlighted,
              const Vect3& background)
    {
        lines_.clear();
        bundles_.clear();
        for (const SeenShape& seen : shapes) {
            const float emphasis = seen.shape->isHighlighted ? Emphasis : 1 / Emphasis;
            addShape(cutter, seen,
                     findLight(seen.shape->look->flatColor, isAnyHighlighted ? emphasis : 1, background));
        }
    }

    void draw(Strip& strip) const
    {
        for (const LineBundle& bundle : bundles_) {
            if (!strip.meets(bundle.bottom, bundle.top))
                continue;
            for (std::size_t i = bundle.first; i < bundle.end; ++i)
                if (const ScreenLine& line = lines_[i]; strip.meets(line.bottom(), line.top()))
                    strip.add(line, bundle.light * line.weight);
        }
    }

private:
    void addShape(const LineCutter& cutter, const SeenShape& seen, const Vect3& light)
    {
        const PlacedShape& shape = *seen.shape;
        const MeshLines& edges = getLines(shape);
        placePoints(cutter, shape, edges.points);

        const bool isInside = cutter.isInside(*seen.rectangle);
        LineBundle bundle = beginBundle(light);
        for (const MeshLines::Line& edge : edges.lines) {
            const ScreenPoint &start = points_[edge.start], &end = points_[edge.end];
            ScreenLine line{start.x, start.y, end.x, end.y, 0};
            if (!isInside && !cutter.cut(start.point, end.point, line))
                continue;
            line.weight = edge.weight;
            lines_.push_back(line);
            bundle.bottom = std::min(bundle.bottom, line.bottom());
            bundle.top = std::max(bundle.top, line.top());
            if (lines_.size() == bundle.first + LineBundle::Most) {
                endBundle(bundle);
                bundle = beginBundle(light);
            }
        }
        endBundle(bundle);
    }

    LineBundle beginBundle(const Vect3& light) const { return {light, lines_.size(), 0, MaxPictureSide, 0}; }
    void endBundle(LineBundle bundle)
    {
        bundle.end = lines_.size();
        if (bundle.end > bundle.first)
            bundles_.push_back(bundle);
    }

    void placePoints(const LineCutter& cutter, const PlacedShape& shape, const std::vector<Vect3>& from)
    {
        const auto row = [](const float(&v)[3]) { return Vect3{v[0], v[1], v[2]}; };
        const Mat4 place{{row(shape.axes[0]), row(shape.axes[1]), row(shape.axes[2])}, row(shape.origin)};
        points_.clear();
        for (const Vect3& point : from)
            points_.push_back(cutter.place(point * place));
    }

    std::vector<ScreenLine> lines_;
    std::vector<LineBundle> bundles_;
    std::vector<ScreenPoint> points_; // of the present shape
};

namespace {

std::vector<SeenShape> listShapes(const PlacedList& placed)
{
    std::vector<SeenShape> shapes;
    for (const PlacedGroup& group : std::span(placed.groups, placed.groupCount))
        for (std::uint32_t i = 0; i < group.count; ++i)
            shapes.push_back({group.shapes + i, group.rectangles + i});
    return shapes;
}

// Where the parts begin among the shapes, and the end of the last one.
std::vector<std::size_t> divide(std::span<const SeenShape> shapes)
{
    // A mesh makes its lines when somebody first asks for them. That takes long, so all workers ask.
    constexpr std::size_t ShapesPerJob = 16;
    std::vector<std::size_t> counts(shapes.size());
    JobQueue::forEach(static_cast<int>((shapes.size() + ShapesPerJob - 1) / ShapesPerJob), [&](int job, int) {
        const std::size_t first = static_cast<std::size_t>(job) * ShapesPerJob;
        for (std::size_t i = first; i < std::min(first + ShapesPerJob, shapes.size()); ++i)
            counts[i] = getLines(*shapes[i].shape).lines.size();
    });

    std::vector<std::size_t> ends{0};
    std::size_t lines = 0;
    for (std::size_t i = 0; i < shapes.size(); ++i) {
        lines += counts[i];
        if (lines >= LinesPerPart || i + 1 == shapes.size()) {
            ends.push_back(i + 1);
            lines = 0;
        }
    }
    return ends;
}

// The brighter the lighting wants the lines, the less it counts.
Vect3 weighBackground(const FrameRequest& request, const Vect3& background)
{
    const float luminosity = request.object->getUniverse()->workLighting.getWireframeLuminosity();
    Vect3 pixel = background;
    pixel.w = 1;
    return pixel * (0.501f / (0.001f + luminosity));
}

} // namespace

WireframeRenderer::WireframeRenderer() = default;
WireframeRenderer::~WireframeRenderer() = default;

bool WireframeRenderer::draw(const FrameRequest& request, Picture24& target)
{
    const SceneReading reading;
    const FrameView view =
        makeFrameView(*request.camera, target.getSize(), request.object->getBoxWithLights());
    PlacingOptions placing = request.placing;
    placing.showsLights = false;
    placing.keepsMeshesWhole = true;
    const WorkLimit placingLimit(request.stepTime);
    placing.limit = &placingLimit;
    const std::vector<SeenShape> shapes = listShapes(
        placer_.place(view, getRoots(request, getPictureTransform(*request.camera, view)), placing));

    const std::vector<std::size_t> ends = divide(shapes);
    const int partCount = static_cast<int>(ends.size()) - 1,
              stripCount = (view.height + RowsPerStrip - 1) / RowsPerStrip;
    const bool isOneBatch = partCount <= PartsPerBatch;
    parts_.resize(PartsPerBatch);
    strips_.resize(static_cast<std::size_t>(isOneBatch ? JobQueue::workerCount() : stripCount));
    const LineCutter cutter(view);
    const Vect3 background = smallerOfEach(request.background, {1, 1, 1}); // none is brighter than paper
    const PixelView pixels = target.pixels();
    const WorkLimit drawingLimit(request.stepTime);
    bool isLast = false;
    for (int first = 0; !isLast; first += PartsPerBatch) {
        const int count = std::min(PartsPerBatch, partCount - first);
        isLast = first + count == partCount || drawingLimit.isOver();
        JobQueue::forEach(count, [&](int i, int) {
            const std::size_t* const range = ends.data() + first + i;
            parts_[static_cast<std::size_t>(i)].fill(cutter,
                                                     std::span(shapes).subspan(range[0], range[1] - range[0]),
                                                     placing.highlighted, background);
        });
        JobQueue::forEach(stripCount, [&](int number, int worker) {
            const int bottom = number * RowsPerStrip;
            Strip strip(strips_[static_cast<std::size_t>(isOneBatch ? worker : number)], view.width, bottom,
                        std::min(RowsPerStrip, view.height - bottom));
            if (first == 0)
                strip.clear(weighBackground(request, background));
            for (int i = 0; i < count; ++i)
                parts_[static_cast<std::size_t>(i)].draw(strip);
            if (isLast)
                strip.write(pixels);
        });
    }
    return !placingLimit.hasStopped() && !drawingLimit.hasStopped();
}

} // namespace qorin
