#include "Files/Packages/WritePackage.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/EmbeddedCell.h"
#include "Boxes/Writing/BoxText.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Styled/TextObjects.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/WriteExpr.h"
#include "Files/Packages/FormulasInCode.h"
#include "Files/Packages/ReadPackage.h"
#include "Files/TextEncodings.h"
#include "Files/TrustedPlaces.h"
#include "Files/WriteCell.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <array>
#include <set>
#include <utility>

namespace {

bool isTrue(ExprObject const* setting)
{
    return setting && setting->text() && setting->text() == std::string_view("True");
}

bool isCodeCell(Cell const& cell)
{
    return cell.isOn(StyleOption::InitializationCell) && cell.isOn(StyleOption::Evaluatable);
}

// Results of kernels are no part of a program that does not have them already.
bool isResult(Cell const& cell)
{
    return cell.isOn(StyleOption::GeneratedCell) && !cell.isOn(StyleOption::Evaluatable);
}

// Also while there is nothing below it that it could hide.
bool isClosed(Cell const& cell)
{
    return cell.group && cell.group->kind == GroupState::Closed;
}

// Foreign notebooks name their styles as they like, and what ends the comment would run as code.
std::string styleOfText(Cell const& cell)
{
    const std::string style = cell.styleName ? cell.styleName : "";
    const bool isSound = style.find_first_of("\n\r") == style.npos &&
                         !ReadPackageSection("(* ::" + style + ":: *)").style.empty();
    return isSound ? style : "Text";
}

// What its comment can say of the cell beside the name of its style.
std::vector<std::string> optionsOf(Cell const& cell)
{
    std::vector<std::string> options;
    for (const CommandOrOption option :
         {CommandOrOption::FontColor, CommandOrOption::FontSlant, CommandOrOption::FontWeight}) {
        OptionRuleArray rules;
        if (!CellStyleSetsOption(cell.ownStyle(), option) ||
            GetCellStyleRules(cell.ownStyle(), option, rules) != 1)
            continue;
        std::string value = ExprToString(rules[0].value.get());
        std::erase(value, '"');
        if (value.find_first_of(":*\\") == value.npos)
            options.push_back(std::move(value));
    }
    if (isClosed(cell))
        options.emplace_back("Closed");
    return options;
}

// Blanks and the order say nothing.
template <class Options>
std::vector<std::string> comparable(Options const& options)
{
    std::vector<std::string> sorted(options.begin(), options.end());
    for (std::string& option : sorted)
        std::erase(option, ' ');
    std::ranges::sort(sorted);
    return sorted;
}

bool isKnownOption(std::string_view option)
{
    constexpr std::array words = {"Italic", "Plain", "Bold", "Closed"};
    return option.starts_with("RGBColor[") || option.starts_with("GrayLevel[") ||
           std::ranges::find(words, option) != words.end();
}

// {760, 820} as the comment at the top has it; empty where nothing is set.
std::string windowPiece(ExprObject const* value)
{
    bool isAnySet = false;
    const auto write = [&](auto const& self, ExprObject const* part) -> std::string {
        if (!part->isList()) {
            bool isSet = false;
            const double value = part->realValue(&isSet);
            isAnySet |= isSet;
            return isSet ? std::to_string(int(std::clamp(value, -32768.0, 32767.0))) : "Automatic";
        }
        std::string list = "{";
        for (int i = 1; i <= part->length(); ++i)
            list += (i > 1 ? "," : "") + self(self, part->part(i));
        return list + "}";
    };
    const std::string piece = value && value->isList() ? write(write, value) : std::string();
    return isAnySet ? piece + "::" : std::string();
}

constexpr std::string_view HeaderStart = "(* ::Package::";

// With or without the mark of code that is not trusted, as notebooks have it among their options.
std::string withMark(std::string text, bool isForeign)
{
    const std::string mark = std::string(WrittenMarkOfOthers) + "::";
    if (const std::size_t known = text.find(mark); known != text.npos)
        text.erase(known, mark.size());
    if (!isForeign)
        return text;
    if (PackageHeader(text).empty())
        text.insert(0, std::string(HeaderStart) + " *)\n\n");
    return text.insert(HeaderStart.size(), mark);
}

std::string newHeader(Notebook& notebook)
{
    std::string header(HeaderStart);
    if (isTrue(ExportSetting("Package", "AllowWindowAttributes")))
        for (const StyleOption option : {StyleOption::WindowSize, StyleOption::WindowMargins})
            header += windowPiece(GetCellStyleExpr(notebook.style(), option));
    return header + " *)";
}

// Characters that the old code has only by name keep it.
std::string withOldNames(std::string code, std::u16string_view characters, std::string_view old,
                         char const* encoding)
{
    if (old.find("\\[") == old.npos)
        return code;
    for (const char16_t c : std::set<char16_t>(characters.begin(), characters.end())) {
        const std::string letter = SpelledInEncoding({&c, 1}, encoding),
                          name = SpelledInEncoding({&c, 1}, "ASCII");
        if (letter == name || old.find(name) == old.npos || old.find(letter) != old.npos)
            continue;
        for (std::size_t at = 0; (at = code.find(letter, at)) != code.npos; at += name.size())
            code.replace(at, letter.size(), name);
    }
    return code;
}

// Code stays code while its cell shows as an expression. Null for one that holds no cell any more.
CellOwner meantBy(Cell& cell, Notebook& notebook)
{
    if (!CellScope(cell).native())
        return {};
    CellOwner copy = DuplicateCell(cell, notebook);
    copy->textForm.reset();
    copy->isNative = true;
    copy->forgetStyle();
    return copy;
}

// Marked as what it is, so that it is read as a formula again.
std::u16string formulaText(Box const& formula)
{
    WritingOptions options;
    options.lineWidth = -1;
    std::u16string text = WithResolvedCharacterEscapes(FromUTF8(WriteToText(options, [&](TextStream* stream) {
        WriteBoxAsLinearSyntax(&formula, BoxTextMode::LinearSyntax, stream, true);
    })));
    // It stands in comments, whose marks may be anywhere in a picture.
    for (auto const& [mark, escaped] : {std::pair(u"(*", u"(\\:002a"), {u"*)", u"*\\:0029"}})
        for (std::size_t at = 0; (at = text.find(mark, at)) != text.npos;)
            text.replace(at, 2, escaped);
    return text;
}

// What stands in the comments of a cell already, by what it would be written as now.
class TypedLines
{
public:
    void add(std::u16string_view content, std::string_view line)
    {
        std::u16string written;
        for (TextPart const& part : DivideAtFormulas(content)) {
            const std::u16string text =
                part.isFormula ? formulaText(*TokenizeAndCreate(part.text)) : part.text;
            if (part.isFormula)
                formulas.emplace(text, part.typed);
            written += text;
        }
        lines.emplace(WithResolvedCharacterEscapes(written), line);
    }
    // Empty for a line that is new.
    std::string_view line(std::u16string_view written) const
    {
        const auto same = lines.find(WithResolvedCharacterEscapes(written));
        return same == lines.end() ? std::string_view() : same->second;
    }
    std::u16string withTypedFormulas(std::u16string_view written) const
    {
        std::u16string text;
        for (TextPart const& part : DivideAtFormulas(written)) {
            const auto same = formulas.find(std::u16string(part.typed));
            text += !part.isFormula ? part.text
                                    : std::u16string(same == formulas.end() ? part.typed : same->second);
        }
        return text;
    }

private:
    std::unordered_map<std::u16string, std::string_view> lines;
    std::unordered_map<std::u16string, std::u16string> formulas;
};

// Pictures are written as formulas, too. Empty for a cell of words.
std::u16string formulaOf(Cell& cell)
{
    const CellScope scope(cell);
    if (BoxDataBox const* const formula = scope.shown().boxTree())
        return formulaText(*formula);
    return IsGraphicsType(cell.type) ? formulaText(*scope.shown().asBoxes()) : std::u16string();
}

// What stands in comments. Formulas among the words stay formulas.
std::u16string wordsOf(Cell& cell)
{
    const CellScope scope(cell);
    StyledText const* const text = scope.shown().styledText();
    if (!text) {
        const bool isCode = styleOfText(cell) == "Input"; // it is read as such anyway
        const std::u16string formula = isCode ? std::u16string() : formulaOf(cell);
        return formula.empty() ? scope.shown().asText(TextUse::Package) : formula;
    }
    std::u16string words;
    for (int i = 0; i < text->runs().count(); ++i) {
        TextRun const& run = text->runs()[i];
        EmbeddedCell* const inside = run.object ? run.object->cell() : nullptr;
        const std::u16string formula = inside ? formulaOf(inside->cell()) : std::u16string();
        words += !formula.empty() ? formula
                 : run.object     ? TextOfObject({*text, run}, TextUse::Reading)
                                  : std::u16string(text->text(run.start, text->runs().endOf(i)));
    }
    return words;
}

template <class Text>
Text takeLine(Text& text)
{
    const Text line = text.substr(0, text.find(typename Text::value_type('\n')));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    return line;
}

}

bool HasCommentsForCode(Notebook const& notebook)
{
    return std::ranges::none_of(notebook.cells, isCodeCell) &&
           std::ranges::any_of(notebook.cells,
                               [](Cell const& cell) { return cell.isOn(StyleOption::Evaluatable); });
}

PackageWriter::PackageWriter(Notebook& notebook, NotebookFile const* file)
    : notebook(notebook),
      blankLines(std::size_t(BlankLinesBetweenCells(ExportSetting("Package", "BlankLinesBetweenCells")))),
      isForeign((!file || IsMarkedAsForeign(file->text())) && IsFromElsewhere(notebook))
{
    if (!file)
        return;
    newFacts = file->facts;
    known = std::exchange(newFacts.package, {});
    old = file->text();
    for (std::size_t i = 0; i < known.size(); ++i)
        knownPlaces.emplace(known[i].cell, i);
}

void PackageWriter::leavePlace()
{
    isForeign = IsFromElsewhere(notebook);
}

std::string PackageWriter::write()
{
    const std::string_view before = old.substr(0, known.empty() ? old.size() : known.front().part.start);
    text.reserve(old.size() + old.size() / 8);
    text = old.empty() ? std::string() : withMark(std::string(before), isForeign);
    for (Cell& cell : notebook.cells) {
        const CellOwner meant = cell.isNative ? CellOwner() : meantBy(cell, notebook);
        Cell& written = meant ? *meant : cell;
        const bool isOfFile = knownPlaces.contains(cell.number);
        if ((isOfFile || !isResult(written)) && (!hasOnlyCode || isCodeCell(written)))
            writeCell(cell, written);
    }
    if (known.empty())
        text += newFacts.package.empty() ? "" : "\n";
    else
        text += old.substr(known.back().part.start + known.back().part.length);
    return std::move(text);
}

void PackageWriter::writeCell(Cell& cell, Cell& written)
{
    const auto found = knownPlaces.find(cell.number);
    const std::size_t place = found == knownPlaces.end() ? Nowhere : found->second;
    const PackagePart before = place == Nowhere ? PackagePart() : known[place].part;
    PackagePart part{.isCode = isCodeCell(written)};
    const std::string_view oldWhole = old.substr(before.start, before.length),
                           oldSection = oldWhole.substr(0, before.sectionLength);
    const bool isSame = place != Nowhere && cell.stored && part.isCode == before.isCode &&
                        isClosed(cell) == IsClosedPackageSection(oldSection);
    std::string_view whole = oldWhole;
    part.sectionLength = before.sectionLength;
    std::string anew;
    if (!isSame) {
        anew = sectionOf(written, part.isCode, before);
        part.sectionLength = std::uint32_t(anew.size());
        anew += textOf(written, part.isCode,
                       part.isCode == before.isCode ? oldWhole.substr(before.sectionLength) : "");
        whole = anew;
        changedCells.push_back(&cell);
    }
    if (whole.empty())
        return;
    // Behind a comment code needs no blank lines, unless it begins with one itself.
    const bool isSameKind = part.isCode == before.isCode;
    const bool isApart =
        part.sectionLength > 0 || (isSameKind && lastKeptItsKind && (isSame || !whole.starts_with("(*")));
    writeSpace(place, isApart);
    lastKeptItsKind = isSameKind;
    lastPlace = place;
    part.start = std::uint32_t(text.size());
    part.length = std::uint32_t(whole.size());
    text += whole;
    newFacts.package.push_back({cell.number, part});
}

// Blank lines stay as they are while they do what they are for.
void PackageWriter::writeSpace(std::size_t place, bool isApart)
{
    std::string_view space;
    if (newFacts.package.empty()) {
        if (known.empty() && text.find_first_not_of(" \t\n") == text.npos)
            text = withMark(newHeader(notebook), isForeign) + "\n\n";
        while (place != 0 && !text.empty() && !text.ends_with("\n\n"))
            text += '\n';
        return;
    }
    if (place != Nowhere && place > 0) {
        PackagePart const& previous = known[place - 1].part;
        const std::size_t start = previous.start + previous.length;
        space = old.substr(start, known[place].part.start - start);
    }
    const bool isNextInFile = place != Nowhere && lastPlace != Nowhere && place == lastPlace + 1;
    if ((isApart && isNextInFile) || std::size_t(std::ranges::count(space, '\n')) > blankLines)
        text += space.empty() && !text.ends_with('\n') ? "\n" : space;
    else
        text.append(blankLines + 1, '\n');
}

// The comment that names the style stays as it was typed where it says the same.
std::string PackageWriter::sectionOf(Cell const& cell, bool isCode, PackagePart const& before) const
{
    const std::string_view oldSection = old.substr(before.start, before.sectionLength);
    const std::string style = isCode ? "Code" : styleOfText(cell);
    const std::vector<std::string> options = optionsOf(cell);
    PackageSection section = ReadPackageSection(oldSection);
    std::erase_if(section.options, [](std::string_view option) { return !isKnownOption(option); });
    if (before.length > 0 && before.isCode == isCode && (isCode || section.style == style) &&
        comparable(section.options) == comparable(options))
        return std::string(oldSection) + (oldSection.empty() || oldSection.ends_with('\n') ? "" : "\n");
    if (isCode && options.empty())
        return {};
    std::string comment = "(* ::" + style;
    for (std::string const& option : options)
        comment += "::" + option;
    return comment + ":: *)\n";
}

std::string PackageWriter::textOf(Cell& cell, bool isCode, std::string_view before) const
{
    if (isCode && cell.content)
        LayoutCell(cell); // numbers show as the style has it that the boxes know
    const auto code = codes.find(cell.number);
    const std::u16string content = code != codes.end() ? code->second
                                   : isCode            ? TextOfCell(cell, TextUse::Package)
                                                       : wordsOf(cell);
    if (isCode) {
        const std::string written =
            withOldNames(SpelledInEncoding(content, newFacts.encoding), content, before, newFacts.encoding);
        const std::size_t start = std::min(written.find_first_not_of('\n'), written.size());
        return written.substr(start, written.find_last_not_of(" \t\n") + 1 - start);
    }
    // They stay as they were typed.
    TypedLines typed;
    while (!before.empty()) {
        const std::string_view line = takeLine(before);
        typed.add(CharactersInEncoding(TextOfPackageComment(line), newFacts.encoding), line);
    }
    std::string comments;
    const std::u16string lines = content + u'\n';
    for (std::u16string_view rest = lines; !rest.empty();) {
        const std::u16string_view line = takeLine(rest);
        const std::string_view same = typed.line(line);
        comments += comments.empty() ? "" : "\n";
        comments += same.empty()
                        ? PackageComment(SpelledInEncoding(typed.withTypedFormulas(line), newFacts.encoding))
                        : std::string(same);
    }
    return comments;
}
