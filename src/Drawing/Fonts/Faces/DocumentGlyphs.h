// What the glyphs in a PDF document mean. The toolkit writes that down for characters up to U+FFFF in their
// usual size only, so script letters, sums and integrals could be neither found nor copied. For the sources
// of this floor only.
#pragma once

#include "Foundation/Temporarily.h"

#include <map>
#include <QtGlobal>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class FontFace;

class DocumentGlyphs
{
public:
    // Notes what is drawn while it lives.
    class Scope
    {
    public:
        explicit Scope(DocumentGlyphs& glyphs);

    private:
        Temporarily<DocumentGlyphs*> const noted;
    };
    static void noteDrawn(FontFace const& face, std::span<quint32 const> glyphs);

    // What has to stand behind the finished document; empty when nothing is missing.
    std::string missingCharacters(std::string_view document) const;

private:
    struct Font
    {
        std::map<quint32, int> numbers;
        std::map<int, char32_t> rareCharacters; // by those numbers
    };
    // By their PostScript names. The toolkit numbers the glyphs of each from 1 on, as they are first used.
    std::map<std::string, Font> fonts;
};
