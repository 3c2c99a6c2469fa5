#include "Drawing/Pictures/MoviePicture.h"

#include "Drawing/Graphics.h"
#include "Drawing/Pictures/MovieFile.h"
#include "Drawing/Pictures/MoviePlayer.h"
#include "Images/Bitmap.h"

#include <algorithm>
#include <QBuffer>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QImage>
#include <QMediaPlayer>
#include <QUrl>
#include <QVideoFrame>
#include <QVideoFrameFormat>
#include <QVideoSink>

namespace {

constexpr double MillisecondsPerSecond = 1000, MicrosecondsPerSecond = 1e6;

// The toolkit converts two rows and two columns at a time, beyond the end of an image with an odd size.
QVideoFrame withEvenSize(QVideoFrame frame)
{
    QVideoFrameFormat format = frame.surfaceFormat();
    const QSize even((frame.width() + 1) & ~1, (frame.height() + 1) & ~1);
    if (even == frame.size())
        return frame;
    format.setFrameSize(even);
    QVideoFrame padded(format);
    padded.setRotationAngle(frame.rotationAngle());
    padded.setMirrored(frame.mirrored());
    if (!frame.map(QVideoFrame::ReadOnly))
        return {};
    if (padded.map(QVideoFrame::WriteOnly)) {
        for (int plane = 0; plane < std::min(frame.planeCount(), padded.planeCount()); ++plane) {
            const int from = frame.bytesPerLine(plane), to = padded.bytesPerLine(plane);
            const int rows = from > 0 && to > 0
                                 ? std::min(frame.mappedBytes(plane) / from, padded.mappedBytes(plane) / to)
                                 : 0;
            for (int row = 0; row < rows; ++row)
                std::copy_n(frame.bits(plane) + row * from, std::min(from, to),
                            padded.bits(plane) + row * to);
        }
        padded.unmap();
    }
    frame.unmap();
    return padded;
}

QImage imageOf(QVideoFrame const& frame)
{
    if (!frame.isValid())
        return {};
    const QVideoFrame even = withEvenSize(frame);
    const QImage image = even.toImage(); // turned as the movie asks for
    if (even.size() == frame.size())
        return image;
    const QSize size = image.size() == even.size() ? frame.size() : frame.size().transposed();
    return image.copy(QRect(QPoint(), size));
}

class ToolkitPlayer final : public MoviePlayer
{
public:
    explicit ToolkitPlayer(std::string_view movie) : bytes(movie.data(), qsizetype(movie.size()))
    {
        buffer.open(QIODevice::ReadOnly);
        player.setVideoSink(&sink);
        QObject::connect(&sink, &QVideoSink::videoFrameChanged, &sink,
                         [this](QVideoFrame const& frame) { show(frame); });
        QObject::connect(&player, &QMediaPlayer::mediaStatusChanged, &player,
                         [this](QMediaPlayer::MediaStatus status) {
                             if (status == QMediaPlayer::EndOfMedia && onFrame)
                                 onFrame(nullptr);
                         });
        // Without a name some back ends do nothing.
        player.setSourceDevice(&buffer, QUrl(QStringLiteral("movie.mov")));
        player.pause();
    }
    // Its parts still speak to the player while they go.
    ~ToolkitPlayer() override { player.setSource({}); }

    void start() override
    {
        isPlaying = true;
        player.play();
    }
    void stop() override
    {
        isPlaying = false;
        player.pause();
    }
    void setRate(double rate) override { player.setPlaybackRate(rate); }
    double duration() const override { return double(player.duration()) / MillisecondsPerSecond; }
    double time() const override { return double(player.position()) / MillisecondsPerSecond; }
    void seek(double seconds) override
    {
        latest = {};
        player.setPosition(qint64(seconds * MillisecondsPerSecond));
    }

    CountedRef<Bitmap> readyFrame() override
    {
        const QImage image = imageOf(latest);
        return image.isNull() ? CountedRef<Bitmap>() : Bitmap::create(image);
    }
    CountedRef<Bitmap> frame() override
    {
        // On a busy machine the picture of the place before can come once more, ahead of the right one.
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        waitUntil([this] { return latest.isValid(); });
        return readyFrame();
    }
    double nextFrameTime() override
    {
        waitUntil([this] { return player.duration() > 0; });
        const double end = latest.isValid() ? double(latest.endTime()) / MicrosecondsPerSecond : -1;
        return end > 0 && end < duration() ? end : -1;
    }

private:
    // In a loop, for at most ten seconds: the decoder starts slowly where much else goes on.
    template <class Condition>
    void waitUntil(Condition condition) const
    {
        constexpr int patience = 10'000, turn = 20; // milliseconds
        QElapsedTimer clock;
        clock.start();
        while (!condition() && player.error() == QMediaPlayer::NoError && clock.elapsed() < patience)
            QCoreApplication::processEvents(
                QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents, turn);
    }

    void show(QVideoFrame const& frame)
    {
        if (!frame.isValid())
            return;
        latest = frame;
        if (isPlaying && onFrame)
            onFrame(readyFrame());
    }

    QByteArray bytes;
    QBuffer buffer{&bytes};
    QVideoSink sink;
    QMediaPlayer player;
    QVideoFrame latest;
    bool isPlaying = false;
};

class MoviePicture final : public Picture
{
public:
    MoviePicture(std::string_view bytes, FloatPoint const& size) : bytes(bytes), box(size) {}

    FloatPoint size() const override { return box; }
    std::unique_ptr<PictureRun> draw(Graphics& graphics, FloatRect const& place,
                                     CellStyle const* style) const override;
    std::unique_ptr<MoviePlayer> play() const override { return std::make_unique<ToolkitPlayer>(bytes); }
    void await() const override
    {
        if (!shown && !std::exchange(isAwaited, true))
            shown = play()->frame();
    }

    // Null until it has come.
    CountedRef<Bitmap> const& poster() const
    {
        if (!shown && !player)
            player = play();
        if (!shown)
            shown = player->readyFrame();
        if (shown)
            player.reset();
        return shown;
    }

private:
    const std::string bytes;
    const FloatPoint box;
    mutable std::unique_ptr<MoviePlayer> player;
    mutable CountedRef<Bitmap> shown;
    mutable bool isAwaited = false;
};

class PosterRun final : public PictureRun
{
public:
    PosterRun(MoviePicture const& movie, Graphics& graphics, FloatRect const& place)
        : movie(&movie), graphics(graphics), place(place)
    {}

    bool drawFor(double) override
    {
        CountedRef<Bitmap> const& poster = movie->poster();
        if (poster)
            graphics.drawBitmapF(poster.get(), place);
        return bool(poster);
    }

private:
    const CountedRef<MoviePicture const> movie;
    Graphics& graphics;
    const FloatRect place;
};

std::unique_ptr<PictureRun> MoviePicture::draw(Graphics& graphics, FloatRect const& place,
                                               CellStyle const*) const
{
    return std::make_unique<PosterRun>(*this, graphics, place);
}

}

CountedRef<Picture> OpenMovie(std::string_view bytes)
{
    const FloatPoint size = MovieSize(bytes);
    return size.x > 0 ? CountedRef<MoviePicture>::make(bytes, size) : CountedRef<MoviePicture>();
}
