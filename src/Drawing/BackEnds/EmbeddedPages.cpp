#include "Drawing/BackEnds/EmbeddedPages.h"

#include "Drawing/BackEnds/PDFUpdate.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <optional>

namespace {

constexpr auto npos = std::string_view::npos;

// Documents as the converter writes them: a table tells where each object begins, and one begins where the
// last one ends.
class ConvertedDocument
{
public:
    explicit ConvertedDocument(std::string_view text)
    {
        const std::size_t end = text.rfind("startxref");
        const std::size_t table = end == npos ? npos : std::size_t(PDFNumberAt(text, end + 9));
        if (table >= text.size() || !text.substr(table).starts_with("xref\n0 "))
            return;
        constexpr std::size_t rowSize = 20;
        const int count = PDFNumberAt(text, table + 6);
        std::map<std::size_t, int> starts;
        std::size_t row = text.find('\n', table + 6) + 1;
        for (int number = 0; number < count && row + rowSize <= text.size(); ++number, row += rowSize)
            if (text[row + 17] == 'n')
                starts[std::size_t(PDFNumberAt(text, row))] = number;
        for (auto start = starts.begin(); start != starts.end(); ++start) {
            const std::size_t stop = std::next(start) == starts.end() ? table : std::next(start)->first;
            if (start->first < stop && stop <= text.size())
                objects[start->second] = text.substr(start->first, stop - start->first);
        }
    }

    // From behind "1 0 obj" on; empty for none.
    std::string_view object(int number) const
    {
        const auto found = objects.find(number);
        const std::size_t start = found == objects.end() ? npos : found->second.find("obj");
        return start == npos ? std::string_view() : found->second.substr(start + 3);
    }
    std::string_view onlyPage() const
    {
        for (auto const& [number, text] : objects)
            if (text.find("/Type/Page/") != npos)
                return object(number);
        return {};
    }

private:
    std::map<int, std::string_view> objects;
};

// Objects of one document as those of another.
class ObjectCopies
{
public:
    ObjectCopies(ConvertedDocument const& source, PDFUpdate& update) : source(source), update(update) {}

    // The text with the numbers that the objects in it get.
    std::string renumbered(std::string_view text)
    {
        // What is in a stream names no objects.
        const std::size_t stream = text.find("stream\n"), end = std::min(stream, text.size());
        std::string result;
        std::size_t copied = 0;
        for (std::size_t at = text.find(" 0 R"); at < end; at = text.find(" 0 R", at + 1)) {
            const std::size_t start = text.find_last_not_of("0123456789", at - 1) + 1;
            if (start >= at || at == 0)
                continue;
            result.append(text, copied, start - copied)
                .append(std::to_string(numberFor(PDFNumberAt(text, start))));
            copied = at;
        }
        return result.append(text.substr(copied));
    }

    // Each with its number. Those that these name come along.
    std::vector<std::pair<int, std::string>> take()
    {
        std::vector<std::pair<int, std::string>> copies;
        while (!waiting.empty()) {
            const int number = waiting.back();
            waiting.pop_back();
            copies.emplace_back(numbers[number], renumbered(source.object(number)));
        }
        return copies;
    }

private:
    int numberFor(int number)
    {
        const auto [place, isNew] = numbers.try_emplace(number);
        if (isNew) {
            place->second = update.newNumber();
            waiting.push_back(number);
        }
        return place->second;
    }

    ConvertedDocument const& source;
    PDFUpdate& update;
    std::map<int, int> numbers;
    std::vector<int> waiting;
};

// What a page is made of. Only what the converter writes counts.
struct PageParts
{
    std::string_view content, resources, group;
    double width = 0, height = 0;
};

std::optional<PageParts> partsOf(ConvertedDocument const& document)
{
    const std::string_view page = document.onlyPage(), box = PDFValueOf(page, "/MediaBox");
    PageParts parts{document.object(PDFNumberAt(PDFValueOf(page, "/Contents"), 0)),
                    PDFValueOf(page, "/Resources"), PDFValueOf(page, "/Group")};
    const std::string corners(box.substr(0, box.find(']')));
    const bool isWhole = std::sscanf(corners.c_str(), "[0 0 %lf %lf", &parts.width, &parts.height) == 2 &&
                         parts.width > 0 && parts.height > 0;
    const bool isUpright = PDFNumberAt(PDFValueOf(page, "/Rotate"), 0) == 0;
    const bool isKnown = isWhole && isUpright && parts.content.find("<<") != npos &&
                         parts.resources.starts_with("<<") && parts.content.find("stream\n") != npos;
    return isKnown ? std::optional(parts) : std::nullopt;
}

// The sizes of the images, which no other image has.
constexpr int FirstHeight = 30'001, HeightCount = 2'000;

QSize sizeOfStandIn(std::size_t index)
{
    return {1 + int(index) / HeightCount, FirstHeight + int(index) % HeightCount};
}

}

QImage EmbeddedPages::standInFor(std::string document)
{
    if (!partsOf(ConvertedDocument(document)))
        return {};
    QImage image(sizeOfStandIn(pages.size()), QImage::Format_RGB32);
    image.fill(Qt::white);
    pages.push_back(std::move(document));
    return image;
}

std::string EmbeddedPages::update(std::string_view document) const
{
    PDFUpdate update(document);
    if (pages.empty() || !update.isPossible())
        return {};
    std::size_t last = 0;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const QSize size = sizeOfStandIn(i);
        const std::string sides =
            "/Width " + std::to_string(size.width()) + "\n/Height " + std::to_string(size.height()) + "\n";
        // They mostly stand in their order.
        std::size_t image = document.find(sides, last);
        if (image == npos)
            image = document.find(sides);
        last = image == npos ? last : image;
        const std::size_t object = image == npos ? npos : document.rfind(" 0 obj", image);
        const ConvertedDocument source(pages[i]);
        const std::optional<PageParts> parts = partsOf(source);
        if (object == npos || !parts)
            continue;
        const int number = PDFNumberAt(document, document.rfind('\n', object) + 1);

        // The page as a form, and one around it that makes it as large as an image, with the usual pen.
        const int inner = update.newNumber();
        ObjectCopies copies(source, update);
        char box[64], place[160];
        std::snprintf(box, sizeof box, "[0 0 %.4f %.4f]", parts->width, parts->height);
        std::snprintf(place, sizeof place, "0 g 0 G 1 w 0 J 0 j 10 M [] 0 d %.10f 0 0 %.10f 0 0 cm /P Do",
                      1 / parts->width, 1 / parts->height);
        std::string form = "\n<</Type/XObject/Subtype/Form/BBox" + std::string(box) + "/Resources" +
                           copies.renumbered(parts->resources);
        if (!parts->group.empty())
            form += "/Group " + copies.renumbered(parts->group);
        form += copies.renumbered(parts->content.substr(parts->content.find("<<") + 2));
        update.add(inner, form);
        for (auto const& [copy, text] : copies.take())
            update.add(copy, text);
        update.add(number, "\n<</Type/XObject/Subtype/Form/BBox[0 0 1 1]/Resources<</XObject<</P " +
                               std::to_string(inner) + " 0 R>>>>/Length " +
                               std::to_string(std::string_view(place).size()) + ">>\nstream\n" + place +
                               "\nendstream");
    }
    return update.finish();
}
