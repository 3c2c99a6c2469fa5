#include "Files/RTF/RTFWriter.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/EmbeddedCell.h"
#include "Boxes/Writing/BoxText.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineHost.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Styled/TextObjects.h"
#include "Cells/Typeset/HiddenBoxes.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Fonts/MeasuredFont.h"
#include "Export/DrawnCells.h"
#include "Files/TextEncodings.h"
#include "Files/WriteCell.h"
#include "Foundation/System/ThreadWork.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/CellList.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/UserInterrupt.h"
#include "Text/TextSettings.h"
#include "Text/VXRec.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>
#include <vector>

namespace {

constexpr int TwipsPerPoint = 20;

int toTwips(FixCoord length)
{
    return length * TwipsPerPoint / FixCoordsPerPoint;
}

std::string word(char const* name, int value)
{
    return "\\" + std::string(name) + std::to_string(value);
}

// What is no ASCII goes by its number, with a substitute for old readers. Nobody else knows the program's own
// characters, so they become those that they are drawn as.
void appendCharacter(std::string& text, char16_t character)
{
    if (const std::u32string_view shape = PrivateCharacterShape(character); !shape.empty()) {
        for (const char32_t drawn : shape)
            if (drawn < 0x10000)
                text += word("u", std::int16_t(drawn)) + "?";
            else
                text += word("u", std::int16_t(0xD7C0 + (drawn >> 10))) + "?" +
                        word("u", std::int16_t(0xDC00 + (drawn & 0x3FF))) + "?";
        return;
    }
    if (character == u'\\' || character == u'{' || character == u'}')
        text += '\\';
    if (character >= ' ' && character < 127)
        text += char(character);
    else if (character >= 127)
        text += word("u", std::int16_t(character)) + "?";
}

std::string escaped(std::string_view name)
{
    std::string text;
    for (const char16_t character : FromUTF8(name))
        if (character != u';')
            appendCharacter(text, character);
    return text;
}

std::string hexadecimal(std::string_view bytes)
{
    constexpr std::size_t bytesInLine = 64;
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(2 * bytes.size() + bytes.size() / bytesInLine + 1);
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        if (i % bytesInLine == 0)
            text += '\n';
        const auto byte = std::uint8_t(bytes[i]);
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

// Numbers things in the order in which they come.
template <class Entry>
int numberIn(std::vector<Entry>& table, Entry const& entry)
{
    const auto found = std::ranges::find(table, entry);
    if (found != table.end())
        return int(found - table.begin());
    table.push_back(entry);
    return int(table.size()) - 1;
}

struct Color
{
    int red, green, blue;

    friend bool operator==(Color const&, Color const&) = default;
};

struct NamedStyle
{
    std::string name, words;
    bool isOfCell = true; // else of characters in one

    friend bool operator==(NamedStyle const& a, NamedStyle const& b)
    {
        return a.name == b.name && a.isOfCell == b.isOfCell;
    }
};

std::u16string textOf(Box const& box)
{
    PutFileOptions options;
    options.lineWidth = -1;
    return WithResolvedCharacterEscapes(FromUTF8(WriteToText(options, [&](sNoteStream* stream) {
        WriteBoxAsLinearSyntax(&box, BoxTextMode::PlainText, stream);
    })));
}

// Some users want formulas to look as they do here.
bool isPicture(cellRecord const& cell, CellContent const& content)
{
    return GetCellStyleBool(cell.style(), CellStyleCommand::LegacyRTFGeneration) && !content.isPlainText();
}

class RTFWriter
{
public:
    // Empty when the user has stopped it.
    std::string write(CellList const& cells)
    {
        for (cellRecord const& cell : cells)
            indent = std::min(indent, ScaledSides(cell.style(), CellStyleCommand::CellMargins).left);
        ProgressScope progress(u"", ProgressDelay::Short, true);
        long done = 0;
        for (cellRecord& cell : cells) {
            body += "{\\pard";
            writeCell(cell);
            body += cell.node.next ? "\\par}\n" : "}\n";
            if (IsUserInterrupting())
                return {};
            progress.show(++done, cells.size());
        }
        return header() + bodyWithPictures() + "}";
    }

private:
    std::string header() const;
    std::string bodyWithPictures() const;
    void writeCell(cellRecord& cell);
    void writeLabelled(cellRecord& cell);
    void writeContent(cellRecord& cell);
    void writeRuns(Notebook& notebook, VXRec const& text);
    void writeBoxes(cellRecord& cell, Box const& box);
    void writeChildren(cellRecord& cell, Box const& box);
    void writeText(std::u16string_view text);
    void writePicture(cellRecord& cell);
    // The second is that of the named style, which readers lay below.
    std::string fontWords(sNoteFont const* font, sNoteFont const* named = nullptr);
    std::string lookWords(sNoteFont const* font, sNoteFont const* named);
    sCellStyle* usualStyle(cellRecord const& cell);
    int styleNumber(Notebook& notebook, char const* name, sNoteFont const*& named);
    // In a group of its own, in which text looks like that.
    template <class Write>
    void writeGroup(sNoteFont const* font, std::string const& words, Write write);
    std::string paragraphWords(sCellStyle* style);
    std::string tabWords(cellRecord const& cell);
    std::string frameWords(sCellStyle const* style);
    int fontNumber(sNoteFont const* font) { return numberIn(fonts, fontEntry(font)) + 1; }
    int colorNumber(RGBColor const& color)
    {
        return numberIn(colors, {color.red >> 8, color.green >> 8, color.blue >> 8}) + 1;
    }
    static std::string fontEntry(sNoteFont const* font);

    FixCoord indent = LargeNRect.right; // of the cells that begin leftmost
    std::string body;
    // Which threads compress while the rest is written.
    struct PictureInBody
    {
        std::size_t place;
        std::shared_future<std::string> digits;
    };
    std::vector<PictureInBody> pictures;
    sNoteFont const* around = nullptr; // how text looks in the group that is open
    std::vector<std::string> fonts;    // the kind and the name
    std::vector<Color> colors;
    std::vector<NamedStyle> styles;
    std::map<char const*, CellHandle> usualCells; // by their styles
};

std::string RTFWriter::fontEntry(sNoteFont const* font)
{
    const std::shared_ptr<MeasuredFont> measured = MeasuredFont::get(font);
    char const* const kind = measured->isMonospaced ? "modern" : measured->isSerifed ? "roman" : "swiss";
    return std::string(kind) + " " + escaped(GetNoteFontFamily(font));
}

std::string RTFWriter::header() const
{
    std::string text = "{\\rtf1\\ansi\\deff0{\\fonttbl";
    for (std::size_t i = 0; i < fonts.size(); ++i)
        text += "{" + word("f", int(i) + 1) + "\\f" + fonts[i] + ";}";
    text += "}{\\colortbl;";
    for (Color const& color : colors)
        text += word("red", color.red) + word("green", color.green) + word("blue", color.blue) + ";";
    if (colors.empty())
        text += "\\red0\\green0\\blue0;";
    text += "}{\\stylesheet{\\fs20\\snext0 Normal;}";
    for (std::size_t i = 0; i < styles.size(); ++i)
        text += styles[i].isOfCell
                    ? "{" + word("s", int(i) + 1) + styles[i].words + " QuorvellineCell"
                    : "{\\*" + word("cs", int(i) + 1) + styles[i].words + "\\additive QuorvellineSelection",
            text += escaped(styles[i].name) + ";}";
    return text + "}\n";
}

std::string RTFWriter::bodyWithPictures() const
{
    std::string text;
    std::size_t done = 0;
    for (auto const& [place, digits] : pictures) {
        text.append(body, done, place - done);
        text += digits.get();
        done = place;
    }
    return text.append(body, done);
}

std::string RTFWriter::fontWords(sNoteFont const* font, sNoteFont const* named)
{
    return word("f", fontNumber(font)) +
           word("fs", int(std::lround(2 * FixCoordToPoints(GetNoteFontSize(font))))) + lookWords(font, named);
}

// What holds around it goes on here, unless it is ended.
std::string RTFWriter::lookWords(sNoteFont const* font, sNoteFont const* named)
{
    std::string words;
    const auto isAround = [&](auto const& holds) {
        return (around && holds(around)) || (named && holds(named));
    };
    const auto colorOf = [this](sNoteFont const* of) {
        const RGBColor color = GetNoteFontColor(of);
        return color == RGBColor() ? 0 : colorNumber(color);
    };
    const auto backgroundOf = [this](sNoteFont const* of) {
        RGBColor color;
        return GetNoteFontBackground(of, color) ? colorNumber(color) : 0;
    };
    const int color = colorOf(font), background = backgroundOf(font);
    if (color || isAround(colorOf))
        words += word("cf", color);
    if (background || isAround(backgroundOf))
        words += word("cb", background) + word("highlight", background);
    constexpr std::pair<char const*, bool (*)(sNoteFont const*)> marks[] = {
        {"\\b", [](sNoteFont const* of) { return IsBoldFontWeight(GetNoteFontWeight(of)); }},
        {"\\i", [](sNoteFont const* of) { return GetNoteFontSlant(of) != PlainFontSlant; }},
        {"\\ul", GetFontUnderline},
        {"\\strike", GetFontStrikeThrough},
        {"\\outl", GetFontOutline},
        {"\\shad", GetFontShadow}};
    for (auto const& [mark, isOn] : marks)
        if (isOn(font))
            words += mark;
        else if (isAround(isOn))
            words += mark + std::string("0");
    const FixCoord tracking = GetNoteFontTracking(font), shift = GetNoteFontVerticalShift(font);
    if (tracking || isAround(GetNoteFontTracking))
        words += word("expndtw", toTwips(tracking));
    if (shift || isAround(GetNoteFontVerticalShift))
        words += word(shift < 0 ? "up" : "dn", int(std::lround(2 * FixCoordToPoints(std::abs(shift)))));
    return words;
}

template <class Write>
void RTFWriter::writeGroup(sNoteFont const* font, std::string const& words, Write write)
{
    body += "{" + words + " ";
    sNoteFont const* const outside = std::exchange(around, font);
    write();
    around = outside;
    body += "}";
}

std::string RTFWriter::frameWords(sCellStyle const* style)
{
    const NRect sides = ScaledSides(style, CellStyleCommand::CellFrame);
    std::string words;
    for (auto const& [side, width] : {std::pair("brdrt", sides.top),
                                      {"brdrb", sides.bottom},
                                      {"brdrl", sides.left},
                                      {"brdrr", sides.right}})
        if (width > 0)
            words += "\\" + std::string(side) + "\\brdrs" + word("brdrw", toTwips(width)) +
                     word("brdrcf", colorNumber(TypedColorToRGBColor(
                                        GetCellStyleColor(style, CellStyleCommand::CellFrameColor))));
    return words;
}

std::string RTFWriter::paragraphWords(sCellStyle* style)
{
    const TextSettings settings = GetTextSettings(style);
    const NRect margins = ScaledSides(style, CellStyleCommand::CellMargins);
    return std::string(settings.alignment == 0       ? "\\qc"
                       : settings.alignment == 1     ? "\\qr"
                       : settings.justification == 1 ? "\\qj"
                                                     : "\\ql") +
           word("li", std::max(toTwips(margins.left - indent), 0)) +
           word("sb", std::max(toTwips(margins.top), 0)) + word("sa", std::max(toTwips(margins.bottom), 0));
}

// A bullet or number hangs before the paragraph, the number of an equation stands at its right end.
std::string RTFWriter::tabWords(cellRecord const& cell)
{
    // Word processors begin with such lines.
    constexpr int hanging = 18 * TwipsPerPoint, usualLine = 415 * TwipsPerPoint;
    if (!cell.attached)
        return {};
    const int left =
        std::max(toTwips(ScaledSides(cell.style(), CellStyleCommand::CellMargins).left - indent), 0);
    const auto& [leftLabel, rightLabel, bottomLabel, topLabel, dingbat] = cell.attached->cells;
    std::string words;
    if (dingbat || leftLabel)
        words +=
            word("li", std::max(left, hanging)) + word("fi", -hanging) + word("tx", std::max(left, hanging));
    if (rightLabel)
        words += "\\tqr" + word("tx", usualLine);
    return words;
}

// Of cells that have that name and no options of their own.
sCellStyle* RTFWriter::usualStyle(cellRecord const& cell)
{
    CellHandle& usual = usualCells[cell.styleName];
    if (!usual)
        usual = CellHandle::make(cell.notebook(), cell.styleName, CellType::Text);
    return usual->style();
}

void RTFWriter::writeCell(cellRecord& cell)
{
    LayoutCell(cell); // the styles of its texts are known then
    const auto paragraphOf = [this](sCellStyle* style) { return paragraphWords(style) + frameWords(style); };
    sCellStyle* const usual = usualStyle(cell);
    if (cell.styleName)
        body +=
            word("s", numberIn(styles, {cell.styleName, paragraphOf(usual) + fontWords(usual->font)}) + 1);
    body += paragraphOf(cell.style()) + tabWords(cell);
    writeGroup(cell.style()->font, fontWords(cell.style()->font, usual->font), [&] { writeLabelled(cell); });
}

void RTFWriter::writeLabelled(cellRecord& cell)
{
    if (!cell.attached)
        return writeContent(cell);
    const auto writeLabel = [&](AttachedCells::Place place, char const* before, char const* behind) {
        if (CellHandle const& label = cell.attached->cells[place]) {
            body += before;
            writeContent(*label);
            body += behind;
        }
    };
    writeLabel(AttachedCells::TopLabel, "", "\\line ");
    writeLabel(AttachedCells::Dingbat, "", "\\tab ");
    writeLabel(AttachedCells::LeftLabel, "", "\\tab ");
    writeContent(cell);
    writeLabel(AttachedCells::RightLabel, "\\tab ", "");
    writeLabel(AttachedCells::BottomLabel, "\\line ", "");
}

void RTFWriter::writeContent(cellRecord& cell)
{
    const CellScope scope(cell);
    CellContent& content = scope.shown();
    if (VXRec const* const text = content.styledText())
        writeRuns(cell.notebook(), *text);
    else if (BoxDataBox const* const boxes = content.boxTree(); boxes && !isPicture(cell, content)) {
        const BoxSlot shown = WithoutHiddenBoxes(*boxes);
        writeBoxes(cell, shown ? *shown : static_cast<Box const&>(*boxes));
    } else if (content.isPlainText())
        writeText(content.asText(TextUse::Reading));
    else
        writePicture(cell);
}

// People go on working with what stands in lines; all else is a picture among it.
void RTFWriter::writeBoxes(cellRecord& cell, Box const& box)
{
    if (IsPlainTextBox(box, true))
        return writeText(ExportedText(textOf(box), cell));
    switch (box.typeNumber()) {
    case BoxTypeNumber::StyleBox:
        if (!box.cstyle)
            return writeChildren(cell, box);
        writeGroup(box.cstyle->font, fontWords(box.cstyle->font), [&] { writeChildren(cell, box); });
        break;
    case BoxTypeNumber::BoxDataBox:
    case BoxTypeNumber::RowBox:
    case BoxTypeNumber::LineWrapBox:
    case BoxTypeNumber::FormBox:
    case BoxTypeNumber::TagBox:
    case BoxTypeNumber::InterpretationBox:
        writeChildren(cell, box);
        break;
    case BoxTypeNumber::SuperscriptBox:
    case BoxTypeNumber::SubscriptBox:
        if (IsPlainTextBox(*box.children()[1], false)) {
            writeBoxes(cell, *box.children()[0]);
            body += box.is(BoxTypeNumber::SuperscriptBox) ? "{\\super " : "{\\sub ";
            writeBoxes(cell, *box.children()[1]);
            body += "}";
            break;
        }
        [[fallthrough]];
    default: {
        const CellHandle alone = CellHandle::make(cell.notebook(), cell.styleName, CellType::Typeset);
        alone->setOwnStyle(cell.ownStyle());
        alone->content = std::make_unique<TypesetContent>(*alone, box.clone());
        writePicture(*alone);
    }
    }
}

void RTFWriter::writeChildren(cellRecord& cell, Box const& box)
{
    for (BoxSlot const& child : box.children())
        if (child)
            writeBoxes(cell, *child);
}

// Of a style for characters, which says no more than the notebook's.
int RTFWriter::styleNumber(Notebook& notebook, char const* name, sNoteFont const*& named)
{
    sCellStyle const* const style = GetNamedCellStyle({&notebook, name});
    named = style ? style->font : nullptr;
    sNoteFont const* const outside = std::exchange(around, nullptr);
    const int number = numberIn(styles, {name, named ? lookWords(named, nullptr) : "", false});
    around = outside;
    return number + 1;
}

void RTFWriter::writeRuns(Notebook& notebook, VXRec const& text)
{
    for (int i = 0; i < text.runs().count(); ++i) {
        FormatRec const& run = text.runs()[i];
        if (run.style && !GetCellStyleBool(run.style, CellStyleCommand::ShowContents))
            continue;
        sNoteFont const* const font = run.style ? run.style->font : around;
        sNoteFont const* named = nullptr;
        std::string words = run.styleName ? word("cs", styleNumber(notebook, run.styleName, named)) : "";
        words += fontWords(font, named);
        writeGroup(font, words, [&] {
            if (EmbeddedCell* const inside = run.object ? run.object->cell() : nullptr)
                writeContent(inside->cell());
            else if (run.object)
                writeText(TextOfObject({text, run}, TextUse::Reading));
            else
                writeText(text.text(run.start, text.runs().endOf(i)));
        });
    }
}

void RTFWriter::writeText(std::u16string_view text)
{
    for (const char16_t character : text)
        switch (RoleOfCharacter(character, false)) {
        case CharacterRole::Tab:
            body += "\\tab ";
            break;
        case CharacterRole::ParagraphBreak:
            // Lines of programs have no distance between them.
            body += around && MeasuredFont::get(around)->isMonospaced ? "\\line " : "\\par ";
            break;
        case CharacterRole::LineBreak:
            body += "\\line ";
            break;
        case CharacterRole::Invisible:
            break;
        default:
            appendCharacter(body, character);
        }
}

void RTFWriter::writePicture(cellRecord& cell)
{
    constexpr std::size_t mostInWork = 16; // whose pixels are kept
    const std::function<std::string()> picture = DrawCellContent(cell);
    if (!picture)
        return;
    CellMeasures const& measures = cell.measures;
    // Its baseline stands on that of the text.
    const FixCoord below = measures.contentHeight - measures.baseline;
    body += "{" + word("dn", int(std::lround(2 * FixCoordToPoints(below)))) + " {\\pict\\pngblip" +
            word("picw", int(std::lround(FixCoordToPoints(measures.contentWidth)))) +
            word("pich", int(std::lround(FixCoordToPoints(measures.contentHeight)))) +
            word("picwgoal", toTwips(measures.contentWidth)) +
            word("pichgoal", toTwips(measures.contentHeight)) + " ";
    pictures.push_back({body.size(), WorkOnThread([picture] { return hexadecimal(picture()); })});
    if (pictures.size() > mostInWork)
        pictures[pictures.size() - mostInWork].digits.wait();
    body += "}}";
}

}

std::string WriteRTF(CellList const& cells)
{
    return RTFWriter().write(cells);
}
