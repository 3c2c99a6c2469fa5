#include "Drawing/PostScript/PostScriptStructure.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/Dates.h"
#include "Resources/FileNameTokens.h"
#include "Resources/TextResources.h"
#include "Resources/VersionTexts.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <iterator>

namespace {

constexpr std::string_view reencodedSuffix = "-QISO";

// The fonts that PostScript always has, and free ones of the same measures that stand in for them on the
// screen.
struct StandardFont
{
    std::string_view name;
    std::string_view substitute;
};
constexpr StandardFont StandardFonts[] = {
    {"Times-Roman", "NimbusRoman-Regular"},
    {"Times-Roman", "TeXGyreTermes-Regular"},
    {"Times-Italic", "NimbusRoman-Italic"},
    {"Times-Italic", "TeXGyreTermes-Italic"},
    {"Times-Bold", "NimbusRoman-Bold"},
    {"Times-Bold", "TeXGyreTermes-Bold"},
    {"Times-BoldItalic", "NimbusRoman-BoldItalic"},
    {"Times-BoldItalic", "TeXGyreTermes-BoldItalic"},
    {"Helvetica", "NimbusSans-Regular"},
    {"Helvetica", "TeXGyreHeros-Regular"},
    {"Helvetica-Oblique", "NimbusSans-Italic"},
    {"Helvetica-Oblique", "TeXGyreHeros-Italic"},
    {"Helvetica-Bold", "NimbusSans-Bold"},
    {"Helvetica-Bold", "TeXGyreHeros-Bold"},
    {"Helvetica-BoldOblique", "NimbusSans-BoldItalic"},
    {"Helvetica-BoldOblique", "TeXGyreHeros-BoldItalic"},
    {"Helvetica-Narrow", "NimbusSansNarrow-Regular"},
    {"Helvetica-Narrow-Oblique", "NimbusSansNarrow-Oblique"},
    {"Helvetica-Narrow-Bold", "NimbusSansNarrow-Bold"},
    {"Helvetica-Narrow-BoldOblique", "NimbusSansNarrow-BoldOblique"},
    {"Courier", "NimbusMonoPS-Regular"},
    {"Courier", "TeXGyreCursor-Regular"},
    {"Courier-Oblique", "NimbusMonoPS-Italic"},
    {"Courier-Oblique", "TeXGyreCursor-Italic"},
    {"Courier-Bold", "NimbusMonoPS-Bold"},
    {"Courier-Bold", "TeXGyreCursor-Bold"},
    {"Courier-BoldOblique", "NimbusMonoPS-BoldItalic"},
    {"Courier-BoldOblique", "TeXGyreCursor-BoldItalic"},
    {"Palatino-Roman", "P052-Roman"},
    {"Palatino-Roman", "TeXGyrePagella-Regular"},
    {"Palatino-Italic", "P052-Italic"},
    {"Palatino-Italic", "TeXGyrePagella-Italic"},
    {"Palatino-Bold", "P052-Bold"},
    {"Palatino-Bold", "TeXGyrePagella-Bold"},
    {"Palatino-BoldItalic", "P052-BoldItalic"},
    {"Palatino-BoldItalic", "TeXGyrePagella-BoldItalic"},
    {"NewCenturySchlbk-Roman", "C059-Roman"},
    {"NewCenturySchlbk-Italic", "C059-Italic"},
    {"NewCenturySchlbk-Bold", "C059-Bold"},
    {"NewCenturySchlbk-BoldItalic", "C059-BdIta"},
    {"Bookman-Light", "URWBookman-Light"},
    {"Bookman-LightItalic", "URWBookman-LightItalic"},
    {"Bookman-Demi", "URWBookman-Demi"},
    {"Bookman-DemiItalic", "URWBookman-DemiItalic"},
    {"AvantGarde-Book", "URWGothic-Book"},
    {"AvantGarde-BookOblique", "URWGothic-BookOblique"},
    {"AvantGarde-Demi", "URWGothic-Demi"},
    {"AvantGarde-DemiOblique", "URWGothic-DemiOblique"},
    {"ZapfChancery-MediumItalic", "Z003-MediumItalic"},
};

// Whole points outward, as four numbers in the order of the page's orientation.
struct PageBox
{
    PageBox(Rect const& rect, bool isLandscape)
        : left(FloorToPoint(rect.left) / FixCoordsPerPoint), top(FloorToPoint(rect.top) / FixCoordsPerPoint),
          right(CeilToPoint(rect.right) / FixCoordsPerPoint),
          bottom(CeilToPoint(rect.bottom) / FixCoordsPerPoint)
    {
        if (!isLandscape)
            return;
        std::swap(left, top);
        std::swap(right, bottom);
    }

    int left, top, right, bottom;
};

// A comment ends with its line, and what followed would run as a program.
std::string commentText(std::string_view text)
{
    constexpr std::size_t longest = 200;
    std::string comment(text.substr(0, longest));
    std::replace_if(
        comment.begin(), comment.end(), [](unsigned char c) { return c < ' ' || c == 0x7F; }, ' ');
    return comment;
}

std::string header(TextResource format, Rect const& bounds, bool isLandscape, std::string_view title,
                   int pages)
{
    const PageBox box(bounds, isLandscape);
    const std::string creator = "Quorvelline " + GetFrontEndVersionString();
    const std::string date = FormatToday(TextResource::documentDateFormat), time = FormatTime();
    const MessageArgument arguments[] = {box.left,
                                         box.top,
                                         box.right,
                                         box.bottom,
                                         double(box.left),
                                         double(box.top),
                                         double(box.right),
                                         double(box.bottom),
                                         creator,
                                         date,
                                         time,
                                         title,
                                         isLandscape ? "Landscape" : "Portrait",
                                         pages};
    return FormatMessageText(GetTextResourceString(format, TextResourceForm::Raw), arguments);
}

std::string readFile(std::string const& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

template <class Names>
void writeList(DocumentText& output, Names const& names, std::string_view keyword, std::string_view kind = {})
{
    if (names.empty())
        output.put("%%", keyword, ":\n");
    bool isFirst = true;
    for (std::string const& name : names) {
        if (isFirst)
            output.put("%%", keyword, ": ", kind, name, '\n');
        else
            output.put("%%+ ", kind, name, '\n');
        isFirst = false;
    }
}

}

void PostScriptStructure::writeDocumentHeader(DocumentText& output) const
{
    output.put(header(TextResource::PSHeaderStringID, info.paper, info.isLandscape, commentText(info.title),
                      info.pages));
    if (info.includesResourceDirectives)
        output.put(
            GetTextResourceString(TextResource::PSIncludeResourceAtEndStringID, TextResourceForm::Raw));
    output.put("%%EndComments\n");
}

void PostScriptStructure::writePictureHeader(DocumentText& output, Rect const& bounds) const
{
    constexpr std::string_view endOfComments = "%%EndComments\n";
    std::string text = header(TextResource::EPSFHeaderStringID, {0, 0, bounds.width(), bounds.height()},
                              false, "Clipboard", 1);
    if (!info.includesResourceDirectives || !text.ends_with(endOfComments)) {
        output.put(text);
        return;
    }
    text.resize(text.size() - endOfComments.size());
    output.put(text);
    writeFontLists(output);
    output.put(endOfComments);
}

void PostScriptStructure::beginPage(DocumentText& output, Rect const& page, int number) const
{
    const PageBox box(page, info.isLandscape);
    output.put("\n%%Page: ", number, ' ', number, "\n%%PageBoundingBox: ", box.left, ' ', box.top, ' ',
               box.right, ' ', box.bottom, "\n%%PageResources: (atend)\n%%PageFonts: (atend)\ngsave\n");
    if (info.isLandscape)
        output.put(FixCoordToPoints(page.height()), " 0 translate 90 rotate\n");
}

void PostScriptStructure::endPage(DocumentText& output)
{
    output.put("grestore\nshowpage\n%%PageTrailer\n");
    writeList(output, pageFonts, "PageResources", "font ");
    writeList(output, pageFonts, "PageFonts");
    pageFonts.clear();
}

void PostScriptStructure::endDocument(DocumentText& output, std::string_view trailer)
{
    output.put("%%Trailer\n", trailer);
    writeFontLists(output);
    output.put("%%EOF\n");
}

void PostScriptStructure::writeFontLists(DocumentText& output) const
{
    Names all = neededFonts;
    all.insert(suppliedFonts.begin(), suppliedFonts.end());
    writeList(output, neededFonts, "DocumentNeededResources", "font ");
    writeList(output, suppliedFonts, "DocumentSuppliedResources", "font ");
    writeList(output, neededFonts, "DocumentNeededFonts");
    writeList(output, suppliedFonts, "DocumentSuppliedFonts");
    writeList(output, all, "DocumentFonts");
}

bool PostScriptStructure::embedFont(DocumentText& output, std::string const& name) const
{
    const std::optional<std::string> path = FindType1FontFile(info.fontDirectories, name, false);
    const std::string program = path ? readFile(*path) : std::string();
    if (program.empty())
        return false;
    output.put("%%BeginResource: font ", name, "\n%%BeginFont: ", name, '\n', program,
               "\n%%EndFont\n%%EndResource\n");
    return true;
}

void PostScriptStructure::fontUsed(DocumentText& output, std::string const& name)
{
    pageFonts.insert(name);
    if (suppliedFonts.contains(name))
        return;
    if (embedFont(output, name)) {
        suppliedFonts.insert(name);
        return;
    }
    if (neededFonts.insert(name).second)
        output.put("%%IncludeResource: font ", name, "\n%%IncludeFont: ", name, '\n');
}

bool PostScriptStructure::hasFont(Font* font)
{
    const std::string name = SafePostScriptFontName(font);
    const bool isNamed = font->postScriptName && *font->postScriptName;
    if (isNamed || std::ranges::find(StandardFonts, name, &StandardFont::name) != std::end(StandardFonts))
        return true;
    const auto [place, isNew] = fontFiles.try_emplace(name);
    if (isNew)
        place->second = FindType1FontFile(info.fontDirectories, name, false).has_value();
    return place->second;
}

std::string PostScriptStructure::useFont(DocumentText& output, Font* font)
{
    const std::string base = SafePostScriptFontName(font);
    if (base ==
        GetTextResourceString(TextResource::JapanesePostScriptFontName, TextResourceForm::Raw, true)) {
        fontUsed(output, base);
        return base;
    }
    const std::string name = base + std::string(reencodedSuffix);
    pageFonts.insert(name);
    if (!suppliedFonts.insert(name).second)
        return name;
    if (!std::exchange(hasReencodingProcedures, true))
        output.put(GetTextResourceString(TextResource::MacintoshRomanEncoding, TextResourceForm::Raw),
                   GetTextResourceString(TextResource::fontReencodingProcedures, TextResourceForm::Raw));
    fontUsed(output, base);
    output.put("%%BeginResource: font ", name, "\n%%BeginFont: ", name, "\n/", base, " /", name,
               " QISOfy\n%%EndFont\n%%EndResource\n");
    return name;
}

std::string SafePostScriptFontName(Font* font)
{
    std::string name = GetPostScriptFontName(font);
    std::erase_if(name, [](unsigned char c) {
        return c <= ' ' || c >= 0x7F ||
               std::string_view("()<>[]{}/%").find(char(c)) != std::string_view::npos;
    });
    std::string family = font->family;
    std::erase(family, ' ');
    const auto standard = std::ranges::find(StandardFonts, name, &StandardFont::substitute);
    // What was asked for under its own name is no substitute.
    if (standard != std::end(StandardFonts) && !name.starts_with(family))
        name = standard->name;
    return name.empty() ? "Courier" : name;
}

std::optional<std::string> FindType1FontFile(std::vector<std::string> const& directories,
                                             std::string_view name, bool binary)
{
    const std::string file = std::string(name) + (binary ? ".pfb" : ".pfa");
    for (std::string const& directory : ExpandFileNameTokens(directories))
        for (std::string const& path :
             {AppendPathComponent(directory, file), JoinPathComponents({directory, "Type1", file})})
            if (FileExistsAndReadable(path))
                return path;
    return std::nullopt;
}
