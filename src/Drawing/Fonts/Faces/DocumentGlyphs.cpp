#include "Drawing/Fonts/Faces/DocumentGlyphs.h"

#include "Drawing/Fonts/Faces/FontFace.h"

#include <charconv>
#include <cstdio>

namespace {

DocumentGlyphs* noting = nullptr;

// The text between two marks, from a place on; empty without them.
std::string_view between(std::string_view text, std::string_view start, std::string_view end,
                         std::size_t from = 0)
{
    const std::size_t first = text.find(start, from);
    if (first == text.npos)
        return {};
    const std::size_t inside = first + start.size(), last = text.find(end, inside);
    return last == text.npos ? std::string_view() : text.substr(inside, last - inside);
}

std::string hexadecimal(char32_t unit)
{
    char digits[8];
    std::snprintf(digits, sizeof digits, "%04X", unsigned(unit));
    return digits;
}

// A table of the document with more characters in it.
std::string withCharacters(std::string_view table, std::map<int, char32_t> const& characters)
{
    constexpr std::size_t mostInBlock = 100;
    const std::size_t end = table.rfind("endcmap");
    std::string whole(table.substr(0, end));
    std::size_t left = characters.size(), inBlock = 0;
    for (auto const& [number, character] : characters) {
        if (inBlock == 0) {
            inBlock = std::min(left, mostInBlock);
            whole += std::to_string(inBlock) + " beginbfchar\n";
        }
        whole += "<" + hexadecimal(char32_t(number)) + "> <";
        for (const char16_t unit : QChar::fromUcs4(character))
            whole += hexadecimal(unit);
        whole += ">\n";
        --left;
        if (--inBlock == 0)
            whole += "endbfchar\n";
    }
    return whole.append(table.substr(end));
}

}

DocumentGlyphs::Scope::Scope(DocumentGlyphs& glyphs) : noted(noting, &glyphs)
{}

void DocumentGlyphs::noteDrawn(FontFace const& face, std::span<quint32 const> glyphs)
{
    if (!noting)
        return;
    Font& font = noting->fonts[face.postScriptName()];
    for (const quint32 glyph : glyphs) {
        const int number = int(font.numbers.size()) + 1;
        if (!font.numbers.try_emplace(glyph, number).second)
            continue;
        if (const char32_t character = face.rareCharacterOf(glyph))
            font.rareCharacters[number] = character;
    }
}

// An update, as the format has them: the new tables, and where they stand.
std::string DocumentGlyphs::missingCharacters(std::string_view document) const
{
    std::string update, places;
    for (auto const& [name, font] : fonts) {
        const std::size_t use = document.find("\n/BaseFont /" + name + "\n/Encoding /Identity-H");
        if (font.rareCharacters.empty() || use == document.npos)
            continue;
        const std::string number(between(document, "/ToUnicode ", " ", use));
        const std::size_t object = document.find("\n" + number + " 0 obj\n<< /Length ");
        if (number.empty() || object == document.npos)
            continue;
        const std::string_view table = between(document, "stream\n", "\nendstream", object);
        if (table.find("endcmap") == table.npos)
            continue;
        const std::string whole = withCharacters(table, font.rareCharacters);
        char place[32];
        std::snprintf(place, sizeof place, "%010zu 00000 n \n", document.size() + update.size());
        places += number + " 1\n" + place;
        update += number + " 0 obj\n<< /Length " + std::to_string(whole.size()) + " >>\nstream\n" + whole +
                  "\nendstream\nendobj\n";
    }
    const std::size_t trailer = document.rfind("trailer\n<<");
    const std::string_view last = between(document, "startxref\n", " ", trailer);
    if (update.empty() || trailer == document.npos || last.empty())
        return {};
    const std::size_t start = document.size() + update.size();
    update += "xref\n" + places + "trailer\n<<";
    update += between(document, "trailer\n<<", ">>", trailer);
    update.append("/Prev ").append(last) += "\n>>\nstartxref\n" + std::to_string(start) + " \n%%EOF\n";
    return update;
}
