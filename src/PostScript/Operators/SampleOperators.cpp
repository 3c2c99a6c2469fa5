#include "Images/Bitmap.h"
#include "PostScript/Operators/OperatorTable.h"
#include "PostScript/PostScriptInterpreter.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double LongestSide = 16374;

// The first element of the procedure that would read the data tells what form it has.
enum class DataForm
{
    Plain,   // digits behind the operator
    Runs,    // digits with counts before them
    OwnText, // the bytes of the string itself, greys
};

DataForm formOf(std::span<PSObject const> procedure)
{
    const PSKind first = procedure.empty() ? PSKind::Mark : procedure[0].kind;
    switch (first) {
    case PSKind::ExecutableName:
        return DataForm::Plain;
    case PSKind::Number:
        return DataForm::Runs;
    case PSKind::String:
        return DataForm::OwnText;
    default:
        pserror("renderimage", PSError::WrongKind);
    }
}

// The components of one pixel, each from 0 to 255.
using Pixel = std::array<std::uint8_t, 4>;

// Gives the pixels one after another, as long as there are any.
class PixelSource
{
public:
    PixelSource(PSReader& reader, std::span<PSObject const> procedure, int bits, int components)
        : reader(reader), form(formOf(procedure)), bits(form == DataForm::OwnText ? 8 : bits),
          components(form == DataForm::OwnText ? 1 : components)
    {
        if (form == DataForm::OwnText)
            text = procedure[0].text();
    }

    int componentCount() const { return components; }
    bool readsProgram() const { return form != DataForm::OwnText; }
    // No more than so many can come.
    std::size_t pixelsAhead() const
    {
        constexpr std::size_t longestRun = 129;
        return form == DataForm::OwnText ? text.size() : longestRun * reader.charactersLeft();
    }
    // Rows of plain data begin with a new byte.
    void beginRow() { bitsLeft = 0; }

    bool read(Pixel& pixel)
    {
        if (form == DataForm::Runs && pixelsInRun == 0 && !beginRun())
            return false;
        if (form == DataForm::Runs) {
            --pixelsInRun;
            if (isRepeated) {
                pixel = repeated;
                return true;
            }
        }
        return readPixel(pixel);
    }

private:
    bool readPixel(Pixel& pixel)
    {
        for (int i = 0; i < components; ++i) {
            const std::optional<std::uint32_t> value = readComponent();
            if (!value)
                return false;
            pixel[std::size_t(i)] = std::uint8_t(*value * 255 / ((1u << bits) - 1));
        }
        return true;
    }

    std::optional<std::uint32_t> readComponent()
    {
        if (form == DataForm::OwnText) {
            if (text.empty())
                return {};
            const auto byte = std::uint8_t(text[0]);
            text.remove_prefix(1);
            return byte;
        }
        if (bits == 8)
            return reader.readDigits(2);
        if (form == DataForm::Runs) {
            std::optional<std::uint32_t> digit = reader.readDigits(1);
            if (digit)
                *digit &= (1u << bits) - 1;
            return digit;
        }
        if (bitsLeft == 0) {
            const std::optional<std::uint32_t> next = reader.readDigits(2);
            if (!next)
                return {};
            byte = *next;
            bitsLeft = 8;
        }
        bitsLeft -= bits;
        return byte >> bitsLeft & ((1u << bits) - 1);
    }

    // A count from 0 is followed by one pixel more than it says, a count below 0 by one that stands for many.
    bool beginRun()
    {
        const std::optional<std::uint32_t> count = reader.readDigits(2);
        if (!count)
            return false;
        const int signedCount = std::int8_t(*count);
        isRepeated = signedCount < 0;
        pixelsInRun = 1 + std::abs(signedCount);
        return !isRepeated || readPixel(repeated);
    }

    PSReader& reader;
    DataForm form;
    std::string_view text;
    int bits, components;
    std::uint32_t byte = 0;
    int bitsLeft = 0;
    int pixelsInRun = 0;
    bool isRepeated = false;
    Pixel repeated{};
};

std::uint32_t colorOf(Pixel const& pixel, int components)
{
    const auto join = [](int red, int green, int blue) {
        return 0xFF000000u | std::uint32_t(red) << 16 | std::uint32_t(green) << 8 | std::uint32_t(blue);
    };
    const auto ink = [&](std::size_t i) { return std::max(255 - pixel[i] - pixel[3], 0); };
    switch (components) {
    case 1:
        return join(pixel[0], pixel[0], pixel[0]);
    case 3:
        return join(pixel[0], pixel[1], pixel[2]);
    default:
        return join(ink(0), ink(1), ink(2));
    }
}

int popSide(PostScriptInterpreter& ps)
{
    const double length = ps.stack.popNumber();
    if (length > LongestSide)
        pserror("renderimage", PSError::OutOfRange);
    return length >= 1 ? int(length) : 0;
}

// The picture fills the unit square, from its lower edge upward.
void renderimage(PostScriptInterpreter& ps, int components)
{
    const std::span<PSObject> procedure = ps.stack.popProcedure();
    ps.stack.popArray();
    const double bits = ps.stack.popNumber();
    const int height = popSide(ps), width = popSide(ps);
    if (bits != 1 && bits != 2 && bits != 4 && bits != 8)
        pserror("renderimage", PSError::OutOfRange);
    PixelSource source(ps.reader, procedure, int(bits), components);
    if (!width || !height)
        return;
    // Those without data show nothing.
    const int rows = int(std::min(std::size_t(height), source.pixelsAhead() / std::size_t(width) + 1));
    const CountedRef<Bitmap> bitmap = std::size_t(width) * std::size_t(rows) * 4 <= PSMemory::Most
                                          ? Bitmap::create(width, rows, false)
                                          : CountedRef<Bitmap>();
    if (!bitmap)
        return;
    Pixel pixel{};
    bool hasMore = true;
    for (int row = rows - 1; row >= 0 && hasMore; --row) {
        source.beginRow();
        auto* const pixels = reinterpret_cast<std::uint32_t*>(bitmap->pixels->row(row));
        for (int x = 0; x < width && (hasMore = source.read(pixel)); ++x)
            pixels[x] = colorOf(pixel, source.componentCount());
    }
    const Transform2D square = ps.graphics->ctm;
    ps.graphics->ctm.scale(1, double(rows) / height);
    ps.graphics.drawBitmap(bitmap);
    ps.graphics->ctm = square;
    if (source.readsProgram())
        ps.reader.skipLine();
}

void o_image(PostScriptInterpreter& ps)
{
    renderimage(ps, 1);
}

void o_colorimage(PostScriptInterpreter& ps)
{
    const double components = std::trunc(ps.stack.popNumber());
    if (ps.stack.popBoolean() || (components != 1 && components != 3 && components != 4))
        pserror("colorimage", PSError::OutOfRange);
    renderimage(ps, int(components));
}

void o_sampledsound(PostScriptInterpreter& ps)
{
    constexpr double mostChannels = 128;
    const double channels = std::trunc(ps.stack.popNumber());
    if (ps.stack.popBoolean() || !(channels >= 1 && channels <= mostChannels))
        pserror("samplesound", PSError::OutOfRange);
    ps.stack.popProcedure();
    const double bits = ps.stack.popNumber(), count = std::trunc(ps.stack.popNumber());
    const double rate = ps.stack.popNumber();
    if (!(bits >= 4 && bits <= 32) || std::fmod(bits, 4) != 0)
        pserror("samplesound", PSError::OutOfRange);
    const int digits = int(bits) / 4;
    if (count * channels * digits > double(ps.reader.charactersLeft()))
        pserror("samplesound", PSError::OutOfRange);

    std::vector<Sound::Channel> samples(static_cast<std::size_t>(channels));
    const double most = std::exp2(bits) - 1;
    for (double i = 0; i < count; ++i)
        for (Sound::Channel& channel : samples)
            channel.push_back(float(2 * ps.reader.readDigits(digits).value_or(0) / most - 1));
    if (ps.plot.parts.empty())
        ps.plot.parts.push_back({.place = ps.plot.area});
    ps.plot.parts.back().sound = CountedRef<Sound>::make(rate, std::move(samples));
}

constexpr PSOperatorRow Rows[] = {
    {"image", o_image},
    {"Qimage", o_image},
    {"colorimage", o_colorimage},
    {"Qcolorimage", o_colorimage},
    {"sampledsound", o_sampledsound},
};

}

PSOperatorRows SampleOperators()
{
    return Rows;
}
