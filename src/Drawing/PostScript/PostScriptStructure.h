// What stands around the drawing in a PostScript document: header and page comments, re-encoded and embedded
// fonts, and the lists of fonts in the trailer.
#pragma once

#include "Drawing/BackEnds/DocumentText.h"
#include "Foundation/Geometry.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

struct Font;

struct PostScriptDocumentInfo
{
    std::string title;
    Rect paper = {};
    bool isLandscape = false;
    int pages = 1;
    // Font lists in the header too.
    bool includesResourceDirectives = false;
    // Where font files stand that go into the document; file name tokens count.
    std::vector<std::string> fontDirectories;
};

class PostScriptStructure
{
public:
    explicit PostScriptStructure(PostScriptDocumentInfo info = {}) : info(std::move(info)) {}

    void writeDocumentHeader(DocumentText& output) const;
    // The header of an encapsulated picture with its corner at the origin; with the directives it lists the
    // fonts used so far.
    void writePictureHeader(DocumentText& output, Rect const& bounds) const;
    void beginPage(DocumentText& output, Rect const& page, int number) const;
    void endPage(DocumentText& output);
    void endDocument(DocumentText& output, std::string_view trailer);

    // Whether whoever reads the document has the font: one that PostScript always has, one that goes along,
    // or one that was asked for by its name there.
    bool hasFont(Font* font);
    // Has the document define or request the font, and answers the name under which it has the program's
    // character set.
    std::string useFont(DocumentText& output, Font* font);

private:
    using Names = std::set<std::string>;

    void fontUsed(DocumentText& output, std::string const& name);
    bool embedFont(DocumentText& output, std::string const& name) const;
    void writeFontLists(DocumentText& output) const;

    PostScriptDocumentInfo info;
    Names neededFonts, suppliedFonts, pageFonts;
    bool hasReencodingProcedures = false;
    std::map<std::string, bool> fontFiles; // whether there is one
};

// The font's name in PostScript, without any character that would end a name there.
std::string SafePostScriptFontName(Font* font);
// The font file of that name in these directories, in its binary or its text form.
std::optional<std::string> FindType1FontFile(std::vector<std::string> const& directories,
                                             std::string_view name, bool binary);
