#include "Notebook/Clipboard/OutsideContent.h"

#include "Cells/CellOperations.h"
#include "Cells/InsertionSettings.h"
#include "Cells/Pictures/EPSCell.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureSounds.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Drawing/PostScript/DrawingLinks.h"
#include "Drawing/PostScript/PostScriptConverter.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/MakeExpr.h"
#include "Files/Opening/Documents.h"
#include "Files/ReadNotebook.h"
#include "Files/RTF/RTFReader.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/QuotedMail.h"
#include "Foundation/Text/TextEditing.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Images/PNGText.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Notebook/Clipboard/FileCells.h"
#include "Notebook/Clipboard/ForeignContent.h"
#include "Notebook/Clipboard/PastedText.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/Exchange/ExchangedData.h"
#include "Resources/FileFormats.h"

#include <algorithm>
#include <array>
#include <sstream>

namespace {

bool confirms(TextResource question, DesktopWindow* window)
{
    const DesktopAlert alert{.message = FormatAlertText(question, {}),
                             .defaultButton = AlertButton::YesByDefault,
                             .cancelButton = AlertButton::No,
                             .parent = window};
    return alert.run() == AlertButton::YesByDefault;
}

bool isInString(NotebookSelection const& selection)
{
    auto* const boxes = dynamic_cast<BoxSelection*>(selection.content.get());
    return boxes && boxes->boxes.isInsideTextBox();
}

// A line for each file, as code has it.
std::string quotedPaths(std::string const& paths)
{
    std::string text = "\"";
    for (const char c : paths) {
        if (c == '"' || c == '\\')
            text += '\\';
        text += c == '\n' ? std::string("\"\n\"") : std::string(1, c);
    }
    return text + '"';
}

// False when none of them holds any: then their names are what is offered.
bool takeCellsOfFiles(OfferedData const& offered, Clipboard& clipboard)
{
    std::vector<std::string> paths;
    std::istringstream lines(offered.data(ExchangeFormat::Files).value_or(""));
    for (std::string path; std::getline(lines, path);)
        paths.push_back(path);
    if (std::ranges::none_of(paths, HoldsCells))
        return false;
    TakeCellsOfFiles(paths, clipboard);
    return true;
}

bool isHeadingOrTable(ExprRef const& cell)
{
    char const* const style = cell->text(2);
    return cell->part(1)->hasHead("BoxData") || (style && std::string_view(style).ends_with("ection"));
}

// The questions about a text, and what it becomes.
class TextReader
{
public:
    TextReader(Clipboard& clipboard, PasteTarget const& target)
        : clipboard(clipboard), target(target.notebook), window(target.notebook.window()),
          goesIntoString(isInString(target.notebook.selection)),
          isPlain(target.format == ClipboardFormat::PlainText || target.format == ClipboardFormat::Text ||
                  (target.format == ClipboardFormat::InputText && goesIntoString)),
          takesStyles(KeepsStyles(target.format)),
          showsText(target.notebook.selection.content && !target.notebook.selection.anchorCell->isNative)
    {}

    // The same with its styles, for where the text is none of the others. Between cells, what has headings
    // or tables comes as the cells that it is when its file is opened.
    void setStyledText(std::string const& rich, bool isAlone)
    {
        if (!takesStyles && !isAlone)
            return;
        if (!target->selection.content)
            if (const std::vector<ExprRef> cells = ReadRTFCells(rich, &language);
                std::ranges::any_of(cells, isHeadingOrTable))
                styledText = MakeListExpr(cells);
        if (!styledText)
            styledText = ReadRTF(rich, &language);
    }
    bool hasStyledText() const { return bool(styledText); }
    void read(std::string text)
    {
        text = withoutPrompts(std::move(text));
        switch (isPlain ? PastedTextKind::Plain : ClassifyPastedText(text)) {
        case PastedTextKind::NotebookExpression:
            if (confirms(TextResource::pasteNotebookExpressionText, window))
                return openNotebook(std::move(text));
            break;
        case PastedTextKind::CellExpression:
            if (!showsText && confirms(TextResource::pasteCellExpressionText, window)) {
                clipboard.clear(ContentOrigin::ofOthers());
                if (clipboard.setExpression(std::move(text)))
                    KeepWhatShows(clipboard);
                return;
            }
            break;
        case PastedTextKind::MathML:
            if (converts(StyleOption::MessageOptionsMathMLPasteWarning, TextResource::pasteMathMLText) &&
                takeBoxes(PasteMathML(FromUTF8(text))))
                return;
            break;
        case PastedTextKind::TeX:
            if (converts(StyleOption::MessageOptionsTeXPasteWarning, TextResource::pasteTeXText) &&
                takeBoxes(PasteTeX(FromUTF8(text))))
                return;
            break;
        default:
            break;
        }
        readPlain(FromUTF8(text));
    }
    bool takeBoxes(BoxSlot boxes)
    {
        if (!boxes)
            return false;
        clipboard.setPiece(MakePieceOfBoxes(std::move(boxes), nullptr, clipboard.notebook()));
        return true;
    }

private:
    // In the user's own window when that is new and empty. Nothing is left to be pasted then.
    void openNotebook(std::string text) const
    {
        CountedRef<StoredText> const stored = CountedRef<StoredText>::make(std::move(text));
        const bool isRoomHere = target && target->cells.isEmpty() && target->filePath.empty();
        LiveOwner<Notebook> opened = isRoomHere ? nullptr : MakeUntitledNotebook();
        Notebook& notebook = isRoomHere ? *target : *opened;
        if (!TellOfReading(ReadNotebookText(notebook, stored, ContentOrigin::ofOthers())))
            return;
        notebook.setModified(true);
        if (isRoomHere)
            SelectNotebookStart(notebook);
        else
            ShowNotebook(std::move(opened));
    }
    std::string withoutPrompts(std::string text)
    {
        const std::string prefix = FindQuotePrefix(text);
        if (prefix.empty() || !confirms(TextResource::removePromptsText, window))
            return text;
        styledText = nullptr;
        return UnquoteText(text, prefix);
    }
    bool converts(StyleOption option, TextResource question) const
    {
        return AskWarning({.option = option, .parent = window}, FormatAlertText(question, {}), {}) !=
               AlertButton::No;
    }
    // Columns among words; between cells the text is one of its own, in the style that was chosen there. Text
    // files keep the tabs.
    ExprRef tablesAmongWords(std::u16string_view text) const
    {
        if (target->fileKind != Notebook::FileKind::Notebook)
            return nullptr;
        NotebookSelection const& selection = target->selection;
        Cell const& cell = selection.content ? *selection.anchorCell : MakeProspectiveCell(*target);
        const bool isOfWords =
            cell.type == CellType::Text && !cell.isOn(StyleOption::Evaluatable) && !IsForFormulas(cell);
        const ExprRef words = isOfWords ? ReadTabbedText(text) : nullptr;
        return !words || selection.content
                   ? words
                   : MakeFunctionExpr("Cell", words,
                                      MakeStringExpr(cell.styleName ? cell.styleName : "Text"));
    }
    void readPlain(std::u16string text)
    {
        if (goesIntoString)
            text = WithResolvedCharacterEscapes(text);
        text = WithSpelledOperators(text);
        if (!styledText && !isPlain)
            styledText = tablesAmongWords(text);
        if (styledText && !goesIntoString && !showsText && clipboard.setExpression(styledText.get())) {
            if (!language.empty())
                clipboard.setLanguage(MakeStringExpr(language));
            return;
        }
        if (goesIntoString && UnicodeTextNeedsEscapes(text) &&
            confirms(TextResource::pasteIntoStringText, window))
            text = EscapeUnicodeText(text);
        clipboard.setPiece(MakePieceOfText(std::move(text), clipboard.notebook()));
    }

    Clipboard& clipboard;
    LiveRef<Notebook> const target;
    ExprRef styledText;
    std::string language; // of that
    DesktopWindow* const window;
    bool const goesIntoString, isPlain, takesStyles, showsText;
};

std::string pdfOfDrawing(std::string_view drawing)
{
    return ConvertSVGToPDF(drawing);
}

constexpr struct
{
    ExchangeFormat flavor;
    FileFormat format;
    std::string (*convert)(std::string_view data) = nullptr;
} Pictures[] = {{ExchangeFormat::PDF, FileFormat::PDF},
                {ExchangeFormat::PostScript, FileFormat::EPS},
                {ExchangeFormat::SVG, FileFormat::PDF, pdfOfDrawing},
                {ExchangeFormat::Picture, FileFormat::PNG},
                {ExchangeFormat::TIFF, FileFormat::TIFF}};

// The cell that it shows, else the first that can be read.
CellOwner pictureOf(OfferedData const& offered, Notebook& notebook)
{
    if (const std::optional<std::string> picture = offered.data(ExchangeFormat::Picture))
        if (CellOwner cell = ReadCarriedCell(TextInPNG(*picture, CarriedCellName), notebook))
            return cell;
    for (auto const& [flavor, format, convert] : Pictures)
        if (const std::optional<std::string> data = offered.data(flavor))
            if (CellOwner cell = MakePictureCell(format, convert ? convert(*data) : *data, notebook)) {
                if (flavor == ExchangeFormat::SVG && !LinkedPicturesOf(*data).empty())
                    ReportError(TextResource::linkedPicturesMissing);
                return cell;
            }
    return nullptr;
}

CellOwner soundOf(OfferedData const& offered, Notebook& notebook)
{
    const std::optional<std::string> data = offered.data(ExchangeFormat::Sound);
    const CountedRef<Sound> sound = data ? SoundFromWave(*data) : nullptr;
    return sound ? MakeSoundCell(*sound, notebook) : nullptr;
}

constexpr std::array TakenFlavors = {
    ExchangeFormat::Cells,    ExchangeFormat::MathML, ExchangeFormat::Text,       ExchangeFormat::Files,
    ExchangeFormat::RichText, ExchangeFormat::PDF,    ExchangeFormat::PostScript, ExchangeFormat::SVG,
    ExchangeFormat::Picture,  ExchangeFormat::TIFF,   ExchangeFormat::Sound};

}

bool CanTakeOutsideContent(OfferedData const& offered)
{
    return std::ranges::any_of(TakenFlavors, [&](ExchangeFormat flavor) { return offered.has(flavor); });
}

static void takeFirstReadable(OfferedData const& offered, Clipboard& clipboard, PasteTarget const& target)
{
    clipboard.clear(ContentOrigin::ofOthers());
    if (std::optional<std::string> cells = offered.data(ExchangeFormat::Cells);
        cells && clipboard.setExpression(std::move(*cells)))
        return LeaveCodeOut(clipboard);
    clipboard.clear();
    TextReader reader(clipboard, target);
    std::optional<std::string> text = offered.data(ExchangeFormat::Text);
    if (const std::optional<std::string> formula = offered.data(ExchangeFormat::MathML);
        formula && reader.takeBoxes(PasteMathML(FromUTF8(*formula))))
        return;
    if (!text && offered.has(ExchangeFormat::Files))
        text = quotedPaths(*offered.data(ExchangeFormat::Files));
    if (const std::optional<std::string> rich = offered.data(ExchangeFormat::RichText))
        reader.setStyledText(*rich, !text);
    if ((text && !text->empty()) || reader.hasStyledText())
        reader.read(std::move(text).value_or(""));
    else if (CellOwner picture = pictureOf(offered, clipboard.notebook()))
        clipboard.setCell(std::move(picture));
    else if (CellOwner sound = soundOf(offered, clipboard.notebook()))
        clipboard.setCell(std::move(sound));
}

void TakeOutsideContent(OfferedData const& offered, Clipboard& clipboard, PasteTarget const& target)
{
    if (!target.namesFiles && KeepsStyles(target.format) && takeCellsOfFiles(offered, clipboard))
        return;
    takeFirstReadable(offered, clipboard, target);
}
