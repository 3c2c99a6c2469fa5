#include "Drawing/BackEnds/PDFUpdate.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

static constexpr auto npos = std::string_view::npos;

int PDFNumberAt(std::string_view text, std::size_t place)
{
    int number = 0;
    place = std::min(text.find_first_not_of(" \n", place), text.size());
    std::from_chars(text.data() + place, text.data() + text.size(), number);
    return number;
}

std::string_view PDFValueOf(std::string_view dictionary, std::string_view name)
{
    std::size_t start = dictionary.find(name);
    if (start == npos)
        return {};
    start = std::min(dictionary.find_first_not_of(" \n", start + name.size()), dictionary.size());
    int depth = 0;
    for (std::size_t i = start; i < dictionary.size(); ++i) {
        const char character = dictionary[i];
        depth += character == '<' || character == '[';
        depth -= character == '>' || character == ']';
        const bool isClosed = depth == 0 && (character == '>' || character == ']');
        if (isClosed)
            return dictionary.substr(start, i + 1 - start);
        if (depth < 0 || (depth == 0 && character == '/' && i > start))
            return dictionary.substr(start, i - start);
    }
    return {};
}

PDFUpdate::PDFUpdate(std::string_view document) : start(document.size())
{
    const std::size_t last = document.rfind("trailer\n<<"), end = document.find(">>", last);
    const std::size_t place = document.find("startxref\n", last);
    if (last == npos || end == npos || place == npos)
        return;
    trailer = document.substr(last + 10, end - last - 10);
    trailer = trailer.substr(0, trailer.find("/Prev "));
    next = PDFNumberAt(PDFValueOf(trailer, "/Size"), 0);
    table = document.substr(place + 10);
    table = table.substr(0, table.find_first_of(" \n"));
}

void PDFUpdate::add(int number, std::string_view object)
{
    char row[48];
    std::snprintf(row, sizeof row, "%d 1\n%010zu 00000 n \n", number, start + objects.size());
    places += row;
    objects.append(std::to_string(number)).append(" 0 obj").append(object);
    if (!object.ends_with("endobj\n"))
        objects += "\nendobj\n";
}

std::string PDFUpdate::finish() const
{
    std::string updated(trailer);
    if (const std::size_t place = updated.find("/Size "); place != npos)
        updated.replace(place, updated.find_first_of("\n/", place + 1) - place,
                        "/Size " + std::to_string(next));
    return objects + "xref\n" + places + "trailer\n<<" + updated + "/Prev " + std::string(table) +
           "\n>>\nstartxref\n" + std::to_string(start + objects.size()) + " \n%%EOF\n";
}
