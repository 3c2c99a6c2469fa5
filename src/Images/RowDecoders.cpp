#include "Images/RowDecoders.h"

#include "Images/QGF.h"
#include "Images/RowEncoders.h"

#include <algorithm>
#include <bit>

namespace {

constexpr std::uint32_t OpaqueAlpha = 0xFF000000;

// Stores samples unchanged. A run that reaches the end of its row goes on at the row's beginning.
template <class Layout>
class DirectStore
{
public:
    static constexpr bool WrapsInRow = true;
    static constexpr bool KeepsWords = Layout::Bytes == 4;

    explicit DirectStore(PixelFormat const& file) : flip_(file.isInverted && file.depth == 1) {}

    void operator()(std::uint8_t* row, std::size_t x, std::uint32_t sample) const
    {
        Layout::put(row, x, flip_ ? ~sample : sample);
    }

private:
    bool flip_;
};

// The same where a byte of each sample means nothing, and would be read as how much shows.
template <class Layout>
class OpaqueStore
{
public:
    static constexpr bool WrapsInRow = true;
    static constexpr bool KeepsWords = false;

    explicit OpaqueStore(PixelFormat const& file) : unused_(~(file.masks[0] | file.masks[1] | file.masks[2]))
    {}

    void operator()(std::uint8_t* row, std::size_t x, std::uint32_t sample) const
    {
        Layout::put(row, x, sample | unused_);
    }

private:
    std::uint32_t const unused_;
};

// Stores the opaque colour that a sample stands for. What of a run lies beyond the end of its row is dropped.
template <class Layout>
class ColorStore
{
public:
    static constexpr bool WrapsInRow = false;
    static constexpr bool KeepsWords = false;

    explicit ColorStore(PixelFormat const& file) : file_(file)
    {
        if (file.depth > 8)
            return;
        for (std::uint32_t sample = 0; sample <= file.pixelMask(); ++sample)
            colors_[sample] = colorOf(sample);
    }

    void operator()(std::uint8_t* row, std::size_t x, std::uint32_t sample) const
    {
        Layout::put(row, x, file_.depth <= 8 ? colors_[sample] : colorOf(sample));
    }

private:
    std::uint32_t colorOf(std::uint32_t sample) const
    {
        if (file_.isIndexed) {
            if (sample >= file_.palette.size())
                return OpaqueAlpha;
            const auto& [red, green, blue] = file_.palette[sample];
            return OpaqueAlpha | std::uint32_t(red << 16 | green << 8 | blue);
        }
        std::uint32_t color = 0xFF;
        for (const std::uint32_t mask : file_.masks)
            color = color << 8 | component(sample, mask);
        return color;
    }

    std::uint32_t component(std::uint32_t sample, std::uint32_t mask) const
    {
        const int shift = std::countr_zero(mask);
        const auto scaled = std::uint32_t(std::uint64_t((sample & mask) >> shift) * 255 / (mask >> shift));
        return file_.isInverted ? 255 - scaled : scaled;
    }

    PixelFormat const& file_;
    std::array<std::uint32_t, 256> colors_;
};

// The pixels of one unit: several samples of a byte, or one sample of several bytes.
class Unit
{
public:
    Unit(ByteReader& in, PixelFormat const& file, int bytes)
        : value_(in.getNumber(bytes)), depth_(file.depth), last_(file.pixelsPerUnit() - 1),
          mask_(file.pixelMask())
    {}

    std::uint32_t sample(int index) const { return value_ >> ((last_ - index) * depth_) & mask_; }

private:
    std::uint32_t value_;
    int depth_;
    int last_;
    std::uint32_t mask_;
};

// Pixels that the data leave out are white.
void clearRow(PixelRows const& rows, int y)
{
    std::memset(rows.row(y), 255, (std::size_t(rows.width) * std::size_t(rows.depth) + 7) / 8);
}

// The rows above the last that the data have. False when a few bytes would fill the memory with white.
bool clearMissingRows(PixelRows const& rows, int count)
{
    constexpr std::size_t MostBytes = std::size_t(256) << 20;
    if (std::size_t(count) * rows.stride > MostBytes)
        return false;
    for (int y = 0; y < count; ++y)
        clearRow(rows, y);
    return true;
}

template <class Store>
class PlainDecoder final : public RowDecoder
{
public:
    PlainDecoder(ByteReader& in, PixelRows const& rows, PixelFormat const& file)
        : in_(in), rows_(rows), file_(file), store_(file), left_(rows.height)
    {}

    bool decode(int count) override
    {
        for (; count > 0 && left_ > 0; --count) {
            if (in_.isAtEnd()) {
                refused = !clearMissingRows(rows_, std::exchange(left_, 0));
                return false;
            }
            readRow(rows_.row(--left_));
        }
        return left_ > 0;
    }

private:
    void readRow(std::uint8_t* row)
    {
        const auto width = std::uint32_t(rows_.width), perUnit = std::uint32_t(file_.pixelsPerUnit());
        if constexpr (Store::KeepsWords) {
            in_.read(row, std::size_t(width) * 4);
            CopyBigEndianWords(row, row, int(width));
            return;
        }
        for (std::uint32_t x = 0; x < width; x += perUnit) {
            const Unit unit(in_, file_, file_.unitBytes());
            for (std::uint32_t i = 0; i < std::min(perUnit, width - x); ++i)
                store_(row, x + i, unit.sample(int(i)));
        }
        in_.skip(RowPadBytes(width, file_.depth));
    }

    ByteReader& in_;
    PixelRows const& rows_;
    PixelFormat const& file_;
    const Store store_;
    int left_;
};

template <class Store>
class RunLengthDecoder final : public RowDecoder
{
public:
    RunLengthDecoder(ByteReader& in, PixelRows const& rows, PixelFormat const& file)
        : in_(in), rows_(rows), file_(file), store_(file), width_(rows.width), perUnit_(file.pixelsPerUnit()),
          unitBytes_(file.depth > 8 ? file.depth / 8 : 1), total_(std::int64_t(rows.width) * rows.height),
          left_(rows.height)
    {}

    bool decode(int count) override
    {
        for (; count > 0 && left_ > 0; --count) {
            row_ = rows_.row(--left_);
            clearRow(rows_, left_);
            if (readRow() != EndOfRow)
                refused = !clearMissingRows(rows_, std::exchange(left_, 0));
        }
        return left_ > 0;
    }

private:
    enum Ending
    {
        EndOfRow,
        EndOfImage,
        EndOfData
    };

    Ending readRow()
    {
        while (!in_.isAtEnd()) {
            if (const int count = in_.get(); count > 0) {
                readRun(count);
                continue;
            }
            const int escape = in_.get();
            if (escape == 0)
                return placed_ < total_ ? EndOfRow : EndOfImage;
            if (escape == 1)
                return EndOfImage;
            if (escape == 2)
                in_.skip(2);
            else if (escape > 2)
                readLiteral(escape);
        }
        return EndOfData;
    }

    void readRun(int count)
    {
        const Unit unit(in_, file_, unitBytes_);
        count = fitting(count);
        if constexpr (Store::KeepsWords) {
            if (count <= width_ - column_) {
                FillWords(row_ + 4 * column_, unit.sample(0), count);
                advance(count);
                return;
            }
        }
        for (int i = 0, index = 0; i < count; ++i) {
            store_(row_, std::size_t(column_), unit.sample(index));
            advance(1);
            index = index + 1 == perUnit_ ? 0 : index + 1;
        }
    }

    void readLiteral(int count)
    {
        count = fitting(count);
        if constexpr (Store::KeepsWords) {
            if (count <= width_ - column_) {
                std::uint8_t spare[255 * 4];
                CopyBigEndianWords(row_ + 4 * column_, in_.take(std::size_t(count) * 4, spare), count);
                in_.skip(LiteralHasPad(count, 1));
                advance(count);
                return;
            }
        }
        for (int i = 0; i < count; i += perUnit_) {
            const Unit unit(in_, file_, unitBytes_);
            for (int index = 0; index < std::min(perUnit_, count - i); ++index) {
                store_(row_, std::size_t(column_), unit.sample(index));
                advance(1);
            }
        }
        in_.skip(LiteralHasPad(count, perUnit_));
    }

    // How many of a run's pixels count.
    int fitting(int count) const
    {
        if (width_ == 0)
            return 0;
        return Store::WrapsInRow ? count : std::min(count, width_ - column_);
    }

    void advance(int count)
    {
        placed_ += count;
        column_ += count;
        if (column_ == width_)
            column_ = 0;
    }

    ByteReader& in_;
    PixelRows const& rows_;
    PixelFormat const& file_;
    const Store store_;
    const int width_;
    const int perUnit_;
    const int unitBytes_;
    const std::int64_t total_;
    int left_;
    std::int64_t placed_ = 0;
    int column_ = 0;
    std::uint8_t* row_ = nullptr;
};

template <class Store>
std::unique_ptr<RowDecoder> makeDecoder(ByteReader& in, PixelRows const& rows, PixelFormat const& file)
{
    if (file.isRunLength)
        return std::make_unique<RunLengthDecoder<Store>>(in, rows, file);
    return std::make_unique<PlainDecoder<Store>>(in, rows, file);
}

}

std::unique_ptr<RowDecoder> MakeRowDecoder(ByteReader& in, PixelRows const& rows, PixelFormat const& file,
                                           PixelFormat const& target)
{
    std::unique_ptr<RowDecoder> decoder;
    WithPixelLayout(target.depth, [&](auto layout) {
        using Layout = decltype(layout);
        const bool isSame = file.hasSamePixels(target);
        const bool hasUnusedByte = file.depth == 32 && file.components == PixelFormat::RGB;
        decoder = !isSame         ? makeDecoder<ColorStore<Layout>>(in, rows, file)
                  : hasUnusedByte ? makeDecoder<OpaqueStore<Layout>>(in, rows, file)
                                  : makeDecoder<DirectStore<Layout>>(in, rows, file);
    });
    return decoder;
}
