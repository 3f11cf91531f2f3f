#include "pictures/video_decoder.h"

#include "core/exceptions.h"
#include "core/free_by.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/imgutils.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <mutex>
#include <string_view>
#include <utility>
#include <vector>

namespace qorin {

namespace {

using namespace std::literals;

// FFmpeg opens whatever it knows, also while it only looks what is in a file.
constexpr const char* Codecs = "mpeg1video,mpeg2video,mpeg4,h264";

// Seconds from one frame to the next. Where they seem to be more, two streams were joined.
constexpr double UsualPeriod = 0.04, LongestPause = 60;

// Each track that is looked at takes the memory of some frames. A stream brings more to light when nobody can
// leave them out any more, and ends where they are too many.
constexpr int MostToLookAt = 4, MostInStream = 50;

// Where the file begins as one of these, and as nothing else.
const AVInputFormat* findContainer(std::string_view file)
{
    constexpr std::size_t PacketSize = 188; // of a transport stream
    if (file.starts_with("\0\0\1\xBA"sv))
        return av_find_input_format("mpeg");
    if (file.size() > 2 * PacketSize && file[0] == 'G' && file[PacketSize] == 'G' &&
        file[2 * PacketSize] == 'G')
        return av_find_input_format("mpegts");
    const std::string_view box = file.substr(std::min<std::size_t>(file.size(), 4), 4);
    for (const char* const first : {"ftyp", "moov", "mdat", "free", "skip", "wide"})
        if (box == first)
            return av_find_input_format("mp4");
    return nullptr;
}

bool isStream(const AVInputFormat& container) { return container.flags & AVFMT_TS_DISCONT; }

// Some streams name other files, which nobody has allowed.
int openNothing(AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) { return AVERROR(EPERM); }

// The console is the host's. While one of these is there, FFmpeg does not complain there about the sound of a
// video, which nobody may decode, each time that it begins. It can only be told for the whole process, so
// they are short-lived.
class Silence {
public:
    Silence()
    {
        const std::lock_guard lock(mutex_);
        if (count_++ == 0) {
            level_ = av_log_get_level();
            av_log_set_level(AV_LOG_QUIET);
        }
    }
    ~Silence()
    {
        const std::lock_guard lock(mutex_);
        if (--count_ == 0)
            av_log_set_level(level_);
    }
    Silence(const Silence&) = delete;
    Silence& operator=(const Silence&) = delete;

private:
    static inline std::mutex mutex_;
    static inline int count_ = 0, level_ = 0;
};

// Old names for full range, by which the converter does not know its own work again.
AVPixelFormat formatOf(const AVFrame& frame)
{
    switch (frame.format) {
    case AV_PIX_FMT_YUVJ420P:
        return AV_PIX_FMT_YUV420P;
    case AV_PIX_FMT_YUVJ422P:
        return AV_PIX_FMT_YUV422P;
    case AV_PIX_FMT_YUVJ444P:
        return AV_PIX_FMT_YUV444P;
    default:
        return static_cast<AVPixelFormat>(frame.format);
    }
}

void freeIo(AVIOContext* io)
{
    av_freep(&io->buffer);
    avio_context_free(&io);
}

template <class T>
T* checked(T* object)
{
    if (!object)
        throw std::bad_alloc();
    return object;
}

} // namespace

// The file, as FFmpeg reads it.
struct VideoDecoder::Source {
    const VideoData file;
    const std::stop_token stop;
    std::size_t position = 0;

    static int read(void* opaque, std::uint8_t* buffer, int size)
    {
        Source& self = *static_cast<Source*>(opaque);
        if (self.stop.stop_requested())
            return AVERROR_EXIT;
        const std::size_t rest = self.file->bytes.size() - std::min(self.position, self.file->bytes.size());
        const std::size_t count = std::min(rest, static_cast<std::size_t>(std::max(size, 0)));
        if (count == 0)
            return AVERROR_EOF;
        std::memcpy(buffer, self.file->bytes.data() + self.position, count);
        self.position += count;
        return static_cast<int>(count);
    }

    static std::int64_t seek(void* opaque, std::int64_t offset, int whence)
    {
        Source& self = *static_cast<Source*>(opaque);
        if (whence & AVSEEK_SIZE)
            return static_cast<std::int64_t>(self.file->bytes.size());
        if ((whence & ~AVSEEK_FORCE) != SEEK_SET || offset < 0)
            return AVERROR(EINVAL);
        self.position = static_cast<std::size_t>(offset); // behind the end there is nothing to read
        return offset;
    }
};

// In this order, since each stands on those before it.
struct VideoDecoder::Parts {
    Parts(VideoData file, std::stop_token stop) : source{std::move(file), std::move(stop)} {}

    void open();
    void lookAround();
    static int mustStopLooking(void* opaque);
    bool openStream(const AVStream& candidate);

    bool readPacket();
    bool decodeNext();
    std::chrono::microseconds advanceTime();
    std::unique_ptr<TruePicture> convertFrame();

    Source source;
    std::unique_ptr<AVIOContext, FreeBy<freeIo>> io;
    std::unique_ptr<AVFormatContext, FreeBy<avformat_close_input>> format;
    std::unique_ptr<AVCodecContext, FreeBy<avcodec_free_context>> codec;
    const std::unique_ptr<AVPacket, FreeBy<av_packet_free>> packet{checked(av_packet_alloc())};
    const std::unique_ptr<AVFrame, FreeBy<av_frame_free>> frame{checked(av_frame_alloc())};
    std::unique_ptr<SwsContext, FreeBy<sws_freeContext>> scaler;
    std::vector<std::uint8_t> pixels; // in the colours of pictures

    const AVStream* stream = nullptr;
    double period = 0; // seconds
    std::int64_t lastTime = AV_NOPTS_VALUE;
    std::optional<std::int64_t> goneTime; // of the last frame that is to be left out
    std::chrono::steady_clock::time_point endOfLook;
};

void VideoDecoder::Parts::open()
{
    const AVInputFormat* const container = findContainer(source.file->bytes);
    if (!container)
        throw Exception("It is neither an MP4 file nor an MPEG stream");

    const Silence silence;
    constexpr int BufferSize = 1 << 16;
    auto* const buffer = static_cast<std::uint8_t*>(checked(av_malloc(BufferSize)));
    io.reset(avio_alloc_context(buffer, BufferSize, 0, &source, &Source::read, nullptr, &Source::seek));
    if (!io) {
        av_free(buffer);
        throw std::bad_alloc();
    }

    format.reset(checked(avformat_alloc_context()));
    format->pb = io.get();
    format->io_open = openNothing;
    format->codec_whitelist = checked(av_strdup(Codecs));
    if (isStream(*container))
        format->max_streams = MostInStream;
    AVFormatContext* opened = format.release();
    const bool isOpen = avformat_open_input(&opened, "", container, nullptr) == 0; // else it is freed
    format.reset(opened);
    if (!isOpen)
        throw Exception("The video is damaged");
    lookAround();

    const std::span streams(format->streams, format->nb_streams);
    if (std::ranges::none_of(streams, [&](const AVStream* candidate) { return openStream(*candidate); }))
        throw Exception("It holds no video of a kind that can be played");
}

// Finds out what is in the tracks. FFmpeg decodes a frame of each for that.
void VideoDecoder::Parts::lookAround()
{
    int count = 0;
    for (AVStream* const track : std::span(format->streams, format->nb_streams))
        if (track->codecpar->codec_type == AVMEDIA_TYPE_VIDEO && ++count > MostToLookAt)
            track->discard = AVDISCARD_ALL;
    endOfLook = std::chrono::steady_clock::now() + 2s;
    format->interrupt_callback = {&mustStopLooking, this};
    if (avformat_find_stream_info(format.get(), nullptr) < 0)
        throw Exception("The video is damaged");
}

int VideoDecoder::Parts::mustStopLooking(void* opaque)
{
    const Parts& self = *static_cast<Parts*>(opaque);
    return self.source.stop.stop_requested() || std::chrono::steady_clock::now() > self.endOfLook;
}

bool VideoDecoder::Parts::openStream(const AVStream& candidate)
{
    const AVCodecParameters& parameters = *candidate.codecpar;
    const AVCodec* const decoder = avcodec_find_decoder(parameters.codec_id);
    if (parameters.codec_type != AVMEDIA_TYPE_VIDEO || !decoder ||
        std::int64_t{parameters.width} * parameters.height > MaxTexturePixels)
        return false;
    codec.reset(checked(avcodec_alloc_context3(decoder)));
    codec->codec_whitelist = checked(av_strdup(Codecs));
    codec->max_pixels = MaxTexturePixels;   // the size may change on the way
    codec->log_level_offset = AV_LOG_TRACE; // the console is the host's
    if (avcodec_parameters_to_context(codec.get(), &parameters) < 0 ||
        avcodec_open2(codec.get(), decoder, nullptr) < 0)
        return false;
    stream = &candidate;
    const double rate = av_q2d(av_guess_frame_rate(format.get(), format->streams[candidate.index], nullptr));
    period = rate > 0 ? std::min(1 / rate, LongestPause) : UsualPeriod;
    return true;
}

bool VideoDecoder::Parts::readPacket()
{
    const Silence silence;
    return !source.stop.stop_requested() && av_read_frame(format.get(), packet.get()) >= 0;
}

bool VideoDecoder::Parts::decodeNext()
{
    for (;;) {
        const int result = avcodec_receive_frame(codec.get(), frame.get());
        if (result == 0 || result == AVERROR_EOF)
            return result == 0;
        if (!readPacket()) {
            avcodec_send_packet(codec.get(), nullptr); // at the end it gives out what it still holds
            continue;
        }
        if (packet->stream_index == stream->index)
            avcodec_send_packet(codec.get(), packet.get());
        av_packet_unref(packet.get());
    }
}

std::chrono::microseconds VideoDecoder::Parts::advanceTime()
{
    const std::int64_t time = frame->best_effort_timestamp;
    const std::int64_t last = std::exchange(lastTime, time);
    double seconds = 0;
    if (time != AV_NOPTS_VALUE && last != AV_NOPTS_VALUE)
        seconds = (static_cast<double>(time) - static_cast<double>(last)) * av_q2d(stream->time_base);
    if (!(seconds > 0 && seconds <= LongestPause))
        seconds = period;
    return std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::duration<double>(seconds));
}

std::unique_ptr<TruePicture> VideoDecoder::Parts::convertFrame()
{
    const int width = frame->width, height = frame->height;
    scaler.reset(sws_getCachedContext(scaler.release(), width, height, formatOf(*frame), width, height,
                                      AV_PIX_FMT_BGR24, SWS_BILINEAR, nullptr, nullptr, nullptr));
    if (!scaler)
        throw Exception("The colours of a video cannot be read");
    constexpr int One = 1 << 16;
    // Most files in high definition do not name the colours that all of them have.
    const bool isHighDefinition = frame->colorspace == AVCOL_SPC_UNSPECIFIED && height >= 720;
    const int* const coefficients =
        sws_getCoefficients(isHighDefinition ? SWS_CS_ITU709 : static_cast<int>(frame->colorspace));
    sws_setColorspaceDetails(scaler.get(), coefficients, frame->color_range == AVCOL_RANGE_JPEG, coefficients,
                             1, 0, One, One);

    // Several pixels are converted at a time, and those that would not fit into the row are left out.
    constexpr int Spare = 64;
    const int stride = 3 * width / Spare * Spare + 2 * Spare;
    pixels.resize(static_cast<std::size_t>(stride) * static_cast<std::size_t>(height));
    std::uint8_t* const target = pixels.data();
    sws_scale(scaler.get(), frame->data, frame->linesize, 0, height, &target, &stride);
    return toTruePicture({target, width, height, stride, 3}, true);
}

VideoDecoder::VideoDecoder(VideoData file, std::stop_token stop)
    : parts_(std::make_unique<Parts>(std::move(file), std::move(stop)))
{
    parts_->open();
}

VideoDecoder::~VideoDecoder() = default;

VideoFrame VideoDecoder::read()
{
    bool isThere, isGone;
    std::chrono::microseconds sinceLast;
    do {
        isThere = parts_->decodeNext();
        sinceLast = parts_->advanceTime();
        isGone = isThere && parts_->lastTime != AV_NOPTS_VALUE && parts_->lastTime <= parts_->goneTime;
    } while (isGone);
    parts_->goneTime.reset(); // times may begin anew later on
    return {isThere ? parts_->convertFrame() : nullptr, sinceLast, parts_->lastTime};
}

void VideoDecoder::goBehind(std::int64_t time)
{
    // To a frame that needs no other. Streams do not say where one is, but have one every few seconds.
    constexpr double Detour = 3;
    const double seconds = isStream(*parts_->format->iformat) ? Detour : 0;
    const auto detour = static_cast<std::int64_t>(seconds / av_q2d(parts_->stream->time_base));
    av_seek_frame(parts_->format.get(), parts_->stream->index, av_sat_sub64(time, detour),
                  AVSEEK_FLAG_BACKWARD);
    parts_->goneTime = time;
}

std::int64_t VideoDecoder::getMemory() const
{
    constexpr std::int64_t Tables = 2 << 20; // and buffers, however small the frames are
    const AVCodecContext& codec = *parts_->codec;
    const std::int64_t frame = av_image_get_buffer_size(codec.pix_fmt, codec.width, codec.height, 1),
                       count = codec.refs + codec.has_b_frames + 2;
    return frame * count + static_cast<std::int64_t>(parts_->pixels.size()) + Tables;
}

} // namespace qorin
