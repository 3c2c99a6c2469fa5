#include "Files/RTF/RTFWords.h"

#include "Resources/FileFormats.h"
#include "Text/TextCharacters.h"

#include <algorithm>
#include <array>

namespace rtf {

namespace {

using enum Act;
constexpr int SkippedGroup = int(Destination::Skipped), TextGroup = int(Destination::Text);

constexpr auto Words = [] {
    std::array words = {
        Word{"fonttbl", Act::Destination, int(rtf::Destination::Fonts)},
        Word{"colortbl", Act::Destination, int(rtf::Destination::Colors)},
        Word{"stylesheet", Act::Destination, int(rtf::Destination::Styles)},
        Word{"pict", Act::Destination, int(rtf::Destination::Picture)},
        Word{"shppict", Act::Destination, TextGroup},
        Word{"object", Act::Destination, TextGroup},
        Word{"result", Act::Destination, TextGroup},
        Word{"field", Act::Destination, TextGroup},
        Word{"fldrslt", Act::Destination, TextGroup},
        Word{"nonshppict", Act::Destination, SkippedGroup},
        Word{"info", Act::Destination, SkippedGroup},
        Word{"header", Act::Destination, SkippedGroup},
        Word{"headerl", Act::Destination, SkippedGroup},
        Word{"headerr", Act::Destination, SkippedGroup},
        Word{"headerf", Act::Destination, SkippedGroup},
        Word{"footer", Act::Destination, SkippedGroup},
        Word{"footerl", Act::Destination, SkippedGroup},
        Word{"footerr", Act::Destination, SkippedGroup},
        Word{"footerf", Act::Destination, SkippedGroup},
        Word{"footnote", Act::Destination, SkippedGroup},
        Word{"annotation", Act::Destination, SkippedGroup},
        Word{"atnid", Act::Destination, SkippedGroup},
        Word{"atnauthor", Act::Destination, SkippedGroup},
        Word{"fldinst", Act::Destination, SkippedGroup},
        Word{"objdata", Act::Destination, SkippedGroup},
        Word{"objclass", Act::Destination, SkippedGroup},
        Word{"objname", Act::Destination, SkippedGroup},
        Word{"falt", Act::Destination, SkippedGroup},
        Word{"filetbl", Act::Destination, SkippedGroup},
        Word{"listtable", Act::Destination, SkippedGroup},
        Word{"listoverridetable", Act::Destination, SkippedGroup},
        Word{"bkmkstart", Act::Destination, SkippedGroup},
        Word{"bkmkend", Act::Destination, SkippedGroup},
        Word{"revtbl", Act::Destination, SkippedGroup},
        Word{"template", Act::Destination, SkippedGroup},
        Word{"tc", Act::Destination, SkippedGroup},
        Word{"xe", Act::Destination, SkippedGroup},

        Word{"par", Character, '\n'},
        Word{"sect", Character, '\n'},
        Word{"page", Character, '\n'},
        Word{"row", Character, '\n'},
        Word{"line", Character, LineSeparator},
        Word{"tab", Character, '\t'},
        Word{"cell", Character, '\t'},
        Word{"emdash", Character, 0x2014},
        Word{"endash", Character, 0x2013},
        Word{"emspace", Character, 0x2003},
        Word{"enspace", Character, 0x2002},
        Word{"bullet", Character, 0x2022},
        Word{"lquote", Character, 0x2018},
        Word{"rquote", Character, 0x2019},
        Word{"ldblquote", Character, 0x201C},
        Word{"rdblquote", Character, 0x201D},

        Word{"b", Act::Mark, Bold},
        Word{"i", Act::Mark, Italic},
        Word{"ul", Act::Mark, Underline},
        Word{"uld", Act::Mark, Underline},
        Word{"uldb", Act::Mark, Underline},
        Word{"ulw", Act::Mark, Underline},
        Word{"ulnone", NoMark, Underline},
        Word{"strike", Act::Mark, StrikeThrough},
        Word{"outl", Act::Mark, Outline},
        Word{"shad", Act::Mark, Shadow},
        Word{"f", Font},
        Word{"fs", Size},
        Word{"cf", Color},
        Word{"cb", Background},
        Word{"highlight", Background},
        Word{"chcbpat", Background},
        Word{"super", Shift, 1},
        Word{"up", Shift, 1},
        Word{"sub", Shift, -1},
        Word{"dn", Shift, -1},
        Word{"nosupersub", Shift, 0},
        Word{"plain", Plain},
        Word{"s", Style},
        Word{"cs", Style},
        Word{"sbasedon", BasedOn},

        Word{"u", Unicode},
        Word{"uc", SubstituteCount},
        Word{"deff", DefaultFont},
        Word{"ansicpg", CodePage},
        Word{"mac", CodePage, 10000},
        Word{"pc", CodePage, 437},
        Word{"pca", CodePage, 850},
        Word{"fcharset", Charset},
        Word{"red", Red},
        Word{"green", Green},
        Word{"blue", Blue},

        Word{"pngblip", PictureFormat, int(FileFormat::PNG)},
        Word{"jpegblip", PictureFormat, int(FileFormat::JPEG)},
        Word{"macpict", PictureFormat, int(FileFormat::PICT)},
        Word{"emfblip", PictureFormat, int(FileFormat::EnhancedMetafile)},
        Word{"wmetafile", PictureFormat, int(FileFormat::WindowsMetafile)},
        Word{"picwgoal", PictureWidth},
        Word{"pichgoal", PictureHeight},
        Word{"picscalex", PictureScaleX},
        Word{"picscaley", PictureScaleY},
        Word{"bin", Bytes},
    };
    std::ranges::sort(words, {}, &Word::name);
    return words;
}();

constexpr struct
{
    int page;
    char const* encoding;
} CodePages[] = {{437, "PC"},
                 {850, "PCLatin1"},
                 {874, "WindowsThai"},
                 {932, "ShiftJIS"},
                 {936, "WindowsChineseSimplified"},
                 {949, "WindowsKorean"},
                 {950, "WindowsChineseTraditional"},
                 {1250, "WindowsEastEurope"},
                 {1251, "WindowsCyrillic"},
                 {1252, "WindowsANSI"},
                 {1253, "WindowsGreek"},
                 {1254, "WindowsTurkish"},
                 {1255, "WindowsHebrew"},
                 {1256, "WindowsArabic"},
                 {1257, "WindowsBaltic"},
                 {1258, "WindowsVietnamese"},
                 {10000, "MacintoshRoman"},
                 {65001, "UTF8"}};

}

Word const* FindWord(std::string_view name)
{
    auto const found = std::ranges::lower_bound(Words, name, {}, &Word::name);
    return found != Words.end() && found->name == name ? &*found : nullptr;
}

char const* EncodingOfCodePage(int page)
{
    for (auto const& row : CodePages)
        if (row.page == page)
            return row.encoding;
    return nullptr;
}

}
