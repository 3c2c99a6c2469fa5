#include "Drawing/Pictures/Quickdraw.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <map>
#include <optional>

namespace {

// Lengths are compared with what is left before anything is taken.
class PictureData
{
public:
    explicit PictureData(std::string_view bytes) : rest(bytes) {}

    bool isCut() const { return cut; }
    bool isAtEnd() const { return rest.empty(); }
    std::size_t size() const { return rest.size(); }

    std::string_view take(std::size_t count)
    {
        if (count > rest.size()) {
            cut = true;
            rest = {};
            return {};
        }
        const std::string_view taken = rest.substr(0, count);
        rest.remove_prefix(count);
        return taken;
    }
    std::uint32_t number(int size)
    {
        std::uint32_t value = 0;
        for (const char byte : take(std::size_t(size)))
            value = value << 8 | std::uint8_t(byte);
        return value;
    }
    int byte() { return int(number(1)); }
    int signedByte() { return std::int8_t(number(1)); }
    int word() { return std::int16_t(number(2)); }

    Point point()
    {
        const int y = word();
        return {word() * FixCoordsPerPoint, y * FixCoordsPerPoint};
    }
    Rect rect()
    {
        const Point low = point(), high = point();
        return {low.x, low.y, high.x, high.y};
    }
    RGBColor color()
    {
        const int red = word(), green = word();
        return {std::uint16_t(red), std::uint16_t(green), std::uint16_t(word())};
    }

private:
    std::string_view rest;
    bool cut = false;
};

QRect toPoints(Rect const& rect)
{
    return QRect(QPoint(rect.left, rect.top) / FixCoordsPerPoint,
                 QSize(rect.width() / FixCoordsPerPoint, rect.height() / FixCoordsPerPoint));
}

// Rows of places where the inside begins and ends, each changing what the row above left.
QRegion readRegion(PictureData& data)
{
    constexpr int end = 0x7FFF, mostParts = 100'000;
    constexpr std::size_t rectangleSize = 10;
    const std::size_t size = data.number(2);
    if (size < rectangleSize) {
        data.take(data.size() + 1);
        return {};
    }
    PictureData region(data.take(size - 2));
    const QRect bounds = toPoints(region.rect());
    if (size == rectangleSize)
        return bounds;
    QRegion shape;
    std::vector<int> edges;
    int top = bounds.top(), parts = 0;
    for (int row = region.word(); row != end && !region.isCut(); row = region.word()) {
        parts += int(edges.size() / 2);
        if (parts > mostParts)
            return bounds;
        for (std::size_t i = 0; i + 1 < edges.size(); i += 2)
            shape += QRect(edges[i], top, edges[i + 1] - edges[i], row - top);
        top = row;
        for (int x = region.word(); x != end && !region.isCut(); x = region.word()) {
            const auto place = std::ranges::lower_bound(edges, x);
            if (place != edges.end() && *place == x)
                edges.erase(place);
            else
                edges.insert(place, x);
        }
    }
    return shape & bounds;
}

// What a call of a shape repeats.
struct LastShapes
{
    Rect rect, roundRect, oval, arc;
    std::vector<Point> polygon;
    QRegion region;
};

// How pixels lie in a picture.
struct PixelMap
{
    int rowBytes = 0;
    Rect bounds;
    int packType = 0, pixelSize = 1, components = 1;
    std::vector<std::uint32_t> colors; // of indexed pixels
};

constexpr std::uint32_t Opaque = 0xFF000000;

std::uint32_t toPixel(RGBColor const& color)
{
    return Opaque | std::uint32_t(color.red >> 8) << 16 | std::uint32_t(color.green & 0xFF00) |
           std::uint32_t(color.blue >> 8);
}

class PictureReader
{
public:
    PictureReader(std::string_view picture, QuickdrawHandler& procs)
        : data(picture), procs(procs), port(procs.port)
    {
        readHead();
    }

    bool goOn(double seconds)
    {
        using Clock = std::chrono::steady_clock;
        constexpr int endOperation = 0xFF;
        const Clock::time_point start = Clock::now();
        while (!isOver && !data.isCut() && !data.isAtEnd()) {
            if (std::chrono::duration<double>(Clock::now() - start).count() > seconds)
                return false;
            if (isWide && (startSize - data.size()) % 2 != 0)
                data.take(1);
            const int operation = int(data.number(isWide ? 2 : 1));
            isOver = operation == endOperation;
            if (!isOver && !data.isCut())
                play(operation);
        }
        return true;
    }
    bool isComplete() const { return isOver && !data.isCut(); }

private:
    // In the first version operations are bytes, in the second words at even places.
    void readHead()
    {
        constexpr std::size_t headSize = 10;
        constexpr int versionOperation = 0x11;
        data.take(headSize);
        startSize = data.size();
        if (data.byte() == versionOperation) {
            data.take(1);
            return;
        }
        isWide = data.byte() == versionOperation && data.number(2) == 0x02FF;
        isOver = !isWide;
    }

    void play(int operation)
    {
        constexpr int firstShape = 0x30, lastShape = 0x8F;
        if (operation >= firstShape && operation <= lastShape)
            playShape(operation);
        else if (operation < 0x20)
            playState(operation);
        else if (operation < firstShape)
            playText(operation);
        else
            playData(operation);
    }

    void playState(int operation)
    {
        // The bytes of those that change nothing here.
        constexpr std::array<std::uint8_t, 32> sizes = {0, 0, 8, 2, 1, 2, 4, 4, 2, 8, 8, 4, 4, 2, 4, 4,
                                                        8, 2, 0, 0, 0, 2, 2, 0, 0, 0, 6, 6, 0, 6, 0, 6};
        switch (operation) {
        case 0x01:
            procs.handleClip(rectOf(readRegion(data).boundingRect()));
            break;
        case 0x03:
            port.fontFamily = familyOf(data.word());
            break;
        case 0x04:
            port.textFace = data.byte();
            break;
        case 0x07: {
            const Point size = data.point();
            port.penSize = {std::max(size.x, 0), std::max(size.y, 0)};
            break;
        }
        case 0x0B:
            port.ovalSize = data.point();
            break;
        case 0x0D:
            textSize = data.word();
            break;
        case 0x0E:
            port.foreground = oldColor(data.number(4));
            break;
        case 0x0F:
            port.background = oldColor(data.number(4));
            break;
        case 0x10: {
            const Point numerator = data.point(), denominator = data.point();
            textScale = denominator.y > 0 && numerator.y > 0 ? double(numerator.y) / denominator.y : 1;
            break;
        }
        case 0x12:
        case 0x13:
        case 0x14:
            skipPattern();
            break;
        case 0x1A:
            port.foreground = data.color();
            break;
        case 0x1B:
            port.background = data.color();
            break;
        default:
            data.take(sizes[std::size_t(operation)]);
        }
    }

    // Lines and texts; what has a length of its own is passed over.
    void playText(int operation)
    {
        switch (operation) {
        case 0x20:
            port.pen = data.point();
            drawLine(data.point());
            break;
        case 0x21:
            drawLine(data.point());
            break;
        case 0x22:
            port.pen = data.point();
            [[fallthrough]];
        case 0x23: {
            const int across = data.signedByte(), down = data.signedByte();
            drawLine({port.pen.x + across * FixCoordsPerPoint, port.pen.y + down * FixCoordsPerPoint});
            break;
        }
        case 0x28:
            textPlace = data.point();
            drawText();
            break;
        case 0x29:
            textPlace.x += data.byte() * FixCoordsPerPoint;
            drawText();
            break;
        case 0x2A:
            textPlace.y += data.byte() * FixCoordsPerPoint;
            drawText();
            break;
        case 0x2B:
            textPlace.x += data.byte() * FixCoordsPerPoint;
            textPlace.y += data.byte() * FixCoordsPerPoint;
            drawText();
            break;
        case 0x2C: {
            PictureData font(data.take(data.number(2)));
            const int number = font.word();
            port.fontFamily = fontNames[number] = std::string(font.take(std::size_t(font.byte())));
            break;
        }
        default:
            data.take(data.number(2));
        }
    }

    void drawLine(Point end)
    {
        if (data.isCut())
            return;
        procs.handleLine(end);
        port.pen = end;
    }

    void drawText()
    {
        const std::string_view text = data.take(std::size_t(data.byte()));
        constexpr int usualSize = 12;
        port.pen = textPlace;
        port.textSize = PointsToFixCoord((textSize > 0 ? textSize : usualSize) * textScale);
        if (!data.isCut())
            procs.handleText(text);
    }

    // Each kind of shape has sixteen operations: a verb, and the same for the last shape of the kind.
    void playShape(int operation)
    {
        const bool isSame = operation & 8, isVerb = (operation & 7) <= int(QuickdrawVerb::Fill);
        const auto verb = QuickdrawVerb(operation & 7);
        const auto rect = [&](Rect& last) -> Rect const& { return isSame ? last : last = data.rect(); };
        switch (operation >> 4) {
        case 3:
            if (Rect const& shape = rect(last.rect); isVerb && !data.isCut())
                procs.handleRect(verb, shape);
            break;
        case 4:
            if (Rect const& shape = rect(last.roundRect); isVerb && !data.isCut())
                procs.handleRoundRect(verb, shape);
            break;
        case 5:
            if (Rect const& shape = rect(last.oval); isVerb && !data.isCut())
                procs.handleOval(verb, shape);
            break;
        case 6: {
            Rect const& shape = rect(last.arc);
            const int start = data.word(), angle = data.word();
            if (isVerb && !data.isCut())
                procs.handleArc(verb, shape, start, angle);
            break;
        }
        case 7:
            if (!isSame)
                readPolygon();
            if (isVerb && !data.isCut() && !last.polygon.empty())
                procs.handlePolygon(verb, last.polygon);
            break;
        case 8:
            if (!isSame)
                last.region = readRegion(data);
            if (isVerb && !data.isCut())
                procs.handleRegion(verb, last.region);
        }
    }

    void readPolygon()
    {
        constexpr std::size_t headSize = 10, pointSize = 4;
        const std::size_t size = data.number(2);
        PictureData polygon(data.take(size < 2 ? data.size() + 1 : size - 2));
        polygon.rect();
        last.polygon.clear();
        for (std::size_t i = headSize; i + pointSize <= size && !polygon.isCut(); i += pointSize)
            last.polygon.push_back(polygon.point());
    }

    void playData(int operation)
    {
        constexpr std::array bits{0x90, 0x91, 0x98, 0x99, 0x9A, 0x9B};
        if (std::ranges::count(bits, operation) > 0) {
            playBits(operation);
        } else if (operation == 0xA0) {
            procs.handleComment(data.word(), {});
        } else if (operation == 0xA1) {
            const int kind = data.word();
            procs.handleComment(kind, data.take(data.number(2)));
        } else if (operation < 0xB0) {
            data.take(data.number(2));
        } else if (operation < 0xD0) {
            return;
        } else if (operation < 0x100 || operation >= 0x8100) {
            data.take(data.number(4));
        } else if (operation < 0x8000) {
            data.take(std::size_t(operation >> 8) * 2);
        }
    }

    // Pixels.

    PixelMap readPixelMap(bool isDirect)
    {
        PixelMap map;
        if (isDirect)
            data.take(4);
        const int rowBytes = int(data.number(2));
        map.rowBytes = rowBytes & 0x3FFF;
        map.bounds = data.rect();
        if (rowBytes & 0x8000) {
            data.take(2);
            map.packType = data.word();
            data.take(4 + 4 + 4 + 2);
            map.pixelSize = data.word();
            map.components = data.word();
            data.take(2 + 4 + 4 + 4);
            if (!isDirect)
                map.colors = readColors();
        } else {
            map.colors = {toPixel(port.background), toPixel(port.foreground)};
        }
        return map;
    }

    std::vector<std::uint32_t> readColors()
    {
        constexpr int mostColors = 256;
        data.take(4);
        const bool isOrdered = data.number(2) & 0x8000;
        const int count = data.word() + 1;
        std::vector<std::uint32_t> colors(mostColors, Opaque);
        for (int i = 0; i < count && !data.isCut(); ++i) {
            const int index = data.word();
            const std::uint32_t pixel = toPixel(data.color());
            if (const int place = isOrdered ? i : index; place >= 0 && place < mostColors)
                colors[std::size_t(place)] = pixel;
        }
        return colors;
    }

    void skipPattern()
    {
        constexpr int dithered = 2;
        const int type = data.word();
        data.take(8);
        if (type == dithered) {
            data.take(6);
            return;
        }
        const PixelMap map = readPixelMap(false);
        skipRows(map, map.rowBytes >= 8);
    }

    void skipRows(PixelMap const& map, bool isPacked)
    {
        for (int row = rowsOf(map); row > 0 && !data.isCut(); --row)
            takeRow(map, isPacked);
    }

    static int rowsOf(PixelMap const& map) { return std::max(map.bounds.height() / FixCoordsPerPoint, 0); }

    // So many bytes before a copy: runs of equal units, and units as they are.
    static std::string unpacked(std::string_view packed, std::size_t size, std::size_t unit)
    {
        std::string row;
        PictureData bytes(packed);
        while (row.size() < size && !bytes.isAtEnd()) {
            const int count = bytes.signedByte();
            if (count >= 0) {
                row += bytes.take(std::size_t(count + 1) * unit);
            } else if (count > -128) {
                const std::string_view repeated = bytes.take(unit);
                for (int i = 0; i < 1 - count; ++i)
                    row += repeated;
            }
        }
        row.resize(size);
        return row;
    }

    static bool hasRuns(PixelMap const& map, bool isPacked)
    {
        return isPacked && map.packType != 1 && map.packType != 2;
    }

    // As it stands in the picture.
    std::string_view takeRow(PixelMap const& map, bool isPacked)
    {
        constexpr int longestShortRow = 250;
        const auto size = std::size_t(map.rowBytes);
        if (hasRuns(map, isPacked))
            return data.take(data.number(map.rowBytes > longestShortRow ? 2 : 1));
        return data.take(isPacked && map.packType == 2 ? size * 3 / 4 : size);
    }

    std::string readRow(PixelMap const& map, bool isPacked)
    {
        const std::string_view row = takeRow(map, isPacked);
        if (!hasRuns(map, isPacked))
            return std::string(row);
        const auto size = std::size_t(map.rowBytes);
        return unpacked(row, map.pixelSize == 32 ? size / 4 * std::size_t(map.components) : size,
                        map.pixelSize == 16 ? 2 : 1);
    }

    // Whether its pixels can be told; the others are passed over.
    bool isKnown(PixelMap const& map, bool isPacked) const
    {
        constexpr int longestSide = 16374;
        const int rows = rowsOf(map), columns = map.bounds.width() / FixCoordsPerPoint;
        if (std::ranges::count(std::array{1, 2, 4, 8, 16, 32}, map.pixelSize) == 0 || columns <= 0 ||
            columns > longestSide || rows > longestSide)
            return false;
        if (map.pixelSize == 32 && hasRuns(map, isPacked) && map.components != 3 && map.components != 4)
            return false;
        constexpr int longestRun = 128; // that one byte can stand for
        const int widest = map.pixelSize == 32 ? map.rowBytes / 4 : map.rowBytes * 8 / map.pixelSize;
        return widest >= columns &&
               std::size_t(rows) * (std::size_t(map.rowBytes) / longestRun + 1) <= data.size();
    }

    std::uint32_t pixelIn(PixelMap const& map, std::string_view row, int x) const
    {
        const auto byte = [&](std::size_t at) { return at < row.size() ? std::uint8_t(row[at]) : 0u; };
        const auto place = std::size_t(x);
        switch (map.pixelSize) {
        case 32: {
            if (map.packType == 2)
                return Opaque | byte(3 * place) << 16 | byte(3 * place + 1) << 8 | byte(3 * place + 2);
            if (map.packType == 1)
                return Opaque | byte(4 * place + 1) << 16 | byte(4 * place + 2) << 8 | byte(4 * place + 3);
            // The colours of a row one after another.
            const auto width = std::size_t(map.rowBytes / 4);
            const std::size_t first = (map.components == 4 ? width : 0) + place;
            return Opaque | byte(first) << 16 | byte(first + width) << 8 | byte(first + 2 * width);
        }
        case 16: {
            const std::uint32_t value = byte(2 * place) << 8 | byte(2 * place + 1);
            const auto widened = [](std::uint32_t part) { return (part & 31) << 3 | (part & 31) >> 2; };
            return Opaque | widened(value >> 10) << 16 | widened(value >> 5) << 8 | widened(value);
        }
        default: {
            const int inByte = 8 / map.pixelSize;
            const std::uint32_t pixels = byte(std::size_t(x / inByte));
            const std::uint32_t index =
                pixels >> (map.pixelSize * (inByte - 1 - x % inByte)) & ((1u << map.pixelSize) - 1);
            return index < map.colors.size() ? map.colors[index] : Opaque;
        }
        }
    }

    void playBits(int operation)
    {
        constexpr int transparentMode = 36;
        constexpr int direct = 2, inRegion = 1, packed = 8;
        PixelMap map = readPixelMap(operation & direct);
        const Rect source = data.rect(), destination = data.rect();
        const int mode = data.word();
        if (operation & inRegion)
            readRegion(data);
        const bool isPacked = (operation & packed) && map.rowBytes >= 8;
        if (!isPacked)
            map.packType = 1;
        // There are no pixels beyond the map.
        Rect part;
        const bool hasPixels = IntersectRects(source, map.bounds, part) && isKnown(map, isPacked);
        const int width = part.width() / FixCoordsPerPoint, height = part.height() / FixCoordsPerPoint;
        const CountedRef<Bitmap> bitmap =
            hasPixels ? Bitmap::create(width, height, true) : CountedRef<Bitmap>();
        if (!bitmap)
            return skipRows(map, isPacked);
        bitmap->pixels->clear({}, 0);
        const int left = (part.left - map.bounds.left) / FixCoordsPerPoint,
                  top = (part.top - map.bounds.top) / FixCoordsPerPoint;
        const std::uint32_t hidden = mode == transparentMode ? toPixel(port.background) : 0;
        for (int row = 0, rows = rowsOf(map); row < rows && !data.isCut(); ++row) {
            if (row < top || row >= top + height) {
                takeRow(map, isPacked);
                continue;
            }
            const std::string bytes = readRow(map, isPacked);
            auto* const pixels = reinterpret_cast<std::uint32_t*>(bitmap->pixels->row(row - top));
            for (int x = 0; x < width; ++x)
                if (const std::uint32_t pixel = pixelIn(map, bytes, left + x); pixel != hidden)
                    pixels[x] = pixel;
        }
        procs.handleBitmap(bitmap, placeOf(part, source, destination));
    }

    // Where a part of the source comes to lie.
    static Rect placeOf(Rect const& part, Rect const& source, Rect const& destination)
    {
        const auto along = [](FixCoord place, FixCoord from, FixCoord length, FixCoord to,
                              FixCoord toLength) {
            return FixCoord(to + std::int64_t(place - from) * toLength / length);
        };
        const auto across = [&](FixCoord x) {
            return along(x, source.left, source.width(), destination.left, destination.width());
        };
        const auto down = [&](FixCoord y) {
            return along(y, source.top, source.height(), destination.top, destination.height());
        };
        return {across(part.left), down(part.top), across(part.right), down(part.bottom)};
    }

    // Values.

    static Rect rectOf(QRect const& rect)
    {
        return {rect.left() * FixCoordsPerPoint, rect.top() * FixCoordsPerPoint,
                (rect.left() + rect.width()) * FixCoordsPerPoint,
                (rect.top() + rect.height()) * FixCoordsPerPoint};
    }

    // Eight colours had numbers.
    static RGBColor oldColor(std::uint32_t number)
    {
        constexpr std::uint16_t on = 0xFFFF;
        constexpr std::pair<std::uint32_t, RGBColor> colors[] = {
            {30, {on, on, on}}, {205, {on, 0, 0}},  {341, {0, on, 0}}, {409, {0, 0, on}},
            {273, {0, on, on}}, {137, {on, 0, on}}, {69, {on, on, 0}}};
        const auto found = std::ranges::find(colors, number, &std::pair<std::uint32_t, RGBColor>::first);
        return found == std::end(colors) ? RGBColor{} : found->second;
    }

    std::string familyOf(int number) const
    {
        if (const auto named = fontNames.find(number); named != fontNames.end())
            return named->second;
        switch (number) {
        case 4:
        case 22:
            return "Courier";
        case 2:
        case 20:
            return "Times";
        case 23:
            return "Symbol";
        default:
            return "Helvetica";
        }
    }

    PictureData data;
    QuickdrawHandler& procs;
    QuickdrawState& port;
    bool isWide = false, isOver = false;
    std::size_t startSize = 0; // what stood behind the head
    LastShapes last;
    Point textPlace;
    int textSize = 0;
    double textScale = 1;
    std::map<int, std::string> fontNames;
};

}

QRect GetPICTFrame(std::string_view picture)
{
    PictureData data(picture);
    data.take(2);
    const Rect frame = data.rect();
    return data.isCut() ? QRect() : toPoints(frame);
}

struct PICTPlayer::Reader : PictureReader
{
    using PictureReader::PictureReader;
};

PICTPlayer::PICTPlayer(std::string_view picture, QuickdrawHandler& procs)
    : reader(std::make_unique<Reader>(picture, procs))
{}

PICTPlayer::~PICTPlayer() = default;

bool PICTPlayer::goOn(double seconds)
{
    return reader->goOn(seconds);
}

bool PICTPlayer::isComplete() const
{
    return reader->isComplete();
}

bool PlayPICT(std::string_view picture, QuickdrawHandler& procs)
{
    PICTPlayer player(picture, procs);
    player.goOn(std::numeric_limits<double>::infinity());
    return player.isComplete();
}
