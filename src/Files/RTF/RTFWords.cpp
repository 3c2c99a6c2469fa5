#include "Files/RTF/RTFWords.h"

#include "Drawing/Fonts/CharacterEncodings.h"
#include "Resources/FileFormats.h"
#include "Text/TextCharacters.h"

#include <algorithm>
#include <array>
#include <utility>

namespace rtf {

namespace {

using enum Act;
constexpr int SkippedGroup = int(Destination::Skipped), TextGroup = int(Destination::Text),
              NoteGroup = int(Destination::Note), FrameGroup = int(Destination::Frame);

enum FormulaPart
{
    Bracketed,
    Numerator,
    Raised,
    Lowered,
    Root,
    Degree,
    Function
};
constexpr FormulaSigns SignsOfParts[] = {{u"(", u")"},  {u"(", u")/"}, {u"^(", u")"}, {u"_(", u")"},
                                         {u"√(", u")"}, {u"", u" "},   {u"", u" "}};

// The signs that people take from there.
constexpr std::pair<std::uint8_t, char16_t> Dingbats[] = {
    {0x28, 0x260E}, {0x2A, 0x2709}, {0x4A, 0x263A}, {0x4C, 0x2639}, {0x6C, 0x25CF}, {0x6D, 0x274D},
    {0x6E, 0x25A0}, {0x6F, 0x25A1}, {0x71, 0x2751}, {0x74, 0x29EB}, {0x75, 0x25C6}, {0x76, 0x2756},
    {0x9F, 0x2022}, {0xA1, 0x25CB}, {0xA7, 0x25AA}, {0xA8, 0x25FB}, {0xAB, 0x2605}, {0xD8, 0x27A2},
    {0xDF, 0x2190}, {0xE0, 0x2192}, {0xE1, 0x2191}, {0xE2, 0x2193}, {0xE8, 0x2794}, {0xF0, 0x21E8},
    {0xFB, 0x2717}, {0xFC, 0x2713}, {0xFD, 0x2612}, {0xFE, 0x2611}};

constexpr auto Words = [] {
    std::array words = {
        Word{"fonttbl", Act::Destination, int(rtf::Destination::Fonts)},
        Word{"colortbl", Act::Destination, int(rtf::Destination::Colors)},
        Word{"stylesheet", Act::Destination, int(rtf::Destination::Styles)},
        Word{"pict", Act::Destination, int(rtf::Destination::Picture)},
        Word{"shppict", Act::Destination, TextGroup},
        Word{"object", Act::Destination, TextGroup},
        Word{"result", Act::Destination, TextGroup},
        Word{"field", Act::Destination, int(rtf::Destination::Field)},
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
        Word{"footnote", Act::Destination, NoteGroup},
        Word{"annotation", Act::Destination, NoteGroup},
        Word{"shpinst", Act::Destination, FrameGroup},
        Word{"do", Act::Destination, FrameGroup},
        Word{"shptxt", Act::Destination, NoteGroup},
        Word{"dptxbxtext", Act::Destination, NoteGroup},
        Word{"shprslt", Act::Destination, SkippedGroup},
        Word{"nesttableprops", Act::Destination, TextGroup},
        Word{"nonesttables", Act::Destination, SkippedGroup},
        Word{"atnid", Act::Destination, SkippedGroup},
        Word{"atnauthor", Act::Destination, SkippedGroup},
        Word{"fldinst", Act::Destination, int(rtf::Destination::Instruction)},
        Word{"objdata", Act::Destination, SkippedGroup},
        Word{"objclass", Act::Destination, int(rtf::Destination::ObjectClass)},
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

        Word{"moMath", Act::Destination, TextGroup},
        Word{"mmathPict", Act::Destination, SkippedGroup},
        Word{"mchr", Act::Destination, TextGroup},
        Word{"mnum", Formula, Numerator},
        Word{"mden", Formula, Bracketed},
        Word{"msup", Formula, Raised},
        Word{"msub", Formula, Lowered},
        Word{"mrad", Formula, Root},
        Word{"mdeg", Formula, Degree},
        Word{"md", Formula, Bracketed},
        Word{"mfName", Formula, Function},

        Word{"chftn", NoteNumber},
        Word{"par", Character, '\n'},
        Word{"sect", Character, '\n'},
        Word{"page", Character, '\n'},
        Word{"row", Character, rtf::RowEnd},
        Word{"nestrow", Character, '\n'},
        Word{"line", Character, LineSeparator},
        Word{"tab", Character, '\t'},
        Word{"cell", Character, rtf::CellEnd},
        Word{"nestcell", Character, '\t'},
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
        Word{"v", Act::Mark, Hidden},
        Word{"deleted", Act::Mark, Hidden},
        Word{"ab", Act::Mark, OtherBold},
        Word{"ai", Act::Mark, OtherItalic},
        Word{"outlinelevel", Heading},
        Word{"ql", Alignment, 0},
        Word{"qj", Alignment, 0},
        Word{"qc", Alignment, 1},
        Word{"qr", Alignment, 2},
        Word{"pard", Paragraph},
        Word{"intbl", Act::InTable},
        Word{"trowd", Act::Row},
        Word{"clmrg", Act::Covered, FromLeft},
        Word{"clvmrg", Act::Covered, FromAbove},
        Word{"cellx", Act::CellEdge},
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
        Word{"lang", Act::Language},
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

FormulaSigns SignsOfPart(int value)
{
    return SignsOfParts[value];
}

char16_t SignOfFont(std::string_view font, std::uint8_t code)
{
    if (font.starts_with("Symbol")) {
        const char byte = char(code);
        const std::u16string sign = FontEncoding::named("Symbol").decodeText({&byte, 1});
        return sign.empty() ? u'\0' : sign.front();
    }
    auto const* const found = std::ranges::find(Dingbats, code, &std::pair<std::uint8_t, char16_t>::first);
    return font == "Wingdings" && found != std::end(Dingbats) ? found->second : u'\0';
}

Word const* FindWord(std::string_view name)
{
    static constexpr Word ofFormulas{"", Act::Destination, FrameGroup};
    auto const found = std::ranges::lower_bound(Words, name, {}, &Word::name);
    if (found != Words.end() && found->name == name)
        return &*found;
    return name.starts_with('m') && name.ends_with("Pr") ? &ofFormulas : nullptr;
}

char const* EncodingOfCodePage(int page)
{
    for (auto const& row : CodePages)
        if (row.page == page)
            return row.encoding;
    return nullptr;
}

}
