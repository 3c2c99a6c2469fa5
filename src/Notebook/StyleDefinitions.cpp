#include "Notebook/StyleDefinitions.h"

#include "Cells/CellCode.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Files/FileText.h"
#include "Files/ReadCell.h"
#include "Files/ReadNotebook.h"
#include "Files/TrustedPlaces.h"
#include "Files/WriteCell.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/Streams/TextStream.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/SheetDefinitions.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/OptionStyles.h"
#include "Platform/DesktopWindow.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/Paths.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <set>
#include <string_view>
#include <utility>

namespace {

std::vector<ExprRef> definitionCells(Notebook& sheet)
{
    std::vector<ExprRef> cells;
    for (Cell& cell : sheet.cells)
        if (cell.type == CellType::StyleData || !cell.isNative)
            cells.push_back(ParseStringToExpr(WriteCellText(cell)));
    return cells;
}

// Whoever chooses a sheet of others wants its looks, and none of its code in his notebooks.
std::vector<StyleDefinition> definitionsIn(Notebook& sheet, std::string const& path)
{
    const std::vector<ExprRef> cells = definitionCells(sheet);
    std::vector<StyleDefinition> definitions = ReadStyleDefinitions(
        MakeFunctionExpr("Notebook", MakeListExpr(std::span(cells))).get(), {SplitPath(path).directory});
    const bool isForeign = IsFromElsewhere(sheet);
    for (StyleDefinition& definition : definitions)
        if (isForeign && definition.style)
            definition.style = StyleWithoutCode(definition.style);
    return definitions;
}

constexpr unsigned EveryWindow = NotebookWindows | PaletteWindows | OtherWindows | HiddenWindowsToo;

// Only sheets themselves are looked up on the disk.
bool isSameSheet(std::string const& path, std::string const& other)
{
    return path == other ||
           (std::filesystem::path(path).filename() == std::filesystem::path(other).filename() &&
            IsSameFile(path, other));
}

// The notebook that shows what the file may say one day; null when nobody has changed it.
Notebook* editedSheet(std::string const& path)
{
    for (DesktopWindow* const window : MatchingWindows(EveryWindow))
        if (Notebook* const notebook = window->notebook();
            notebook && notebook->isModified() && isSameSheet(notebook->filePath, path))
            return notebook;
    return nullptr;
}

class SheetFiles final : public StyleSheetLoader
{
public:
    StyleSheet* load(std::string const& path) const override
    {
        const auto known =
            std::ranges::find_if(files, [&](auto const& file) { return file->sheet.name() == path; });
        const bool isInReach = IsInReach(path);
        const FileStamp stamp = isInReach ? StampOfFile(path) : FileStamp();
        // One that refers to itself is being loaded.
        if (known != files.end() && ((*known)->isEdited || !isInReach || (*known)->stamp == stamp))
            return (*known)->isUnreadable ? nullptr : &(*known)->sheet;
        const bool isNew = known == files.end();
        File& file = isNew ? *files.emplace_back(std::make_unique<File>(path)) : **known;
        file.stamp = stamp;
        if (!readOwn(file) && !readCells(file, isNew))
            return file.isUnreadable ? nullptr : &file.sheet;
        if (Notebook* const edited = isNew ? editedSheet(path) : nullptr)
            edit(file, *edited);
        return &file.sheet;
    }

    void edit(Notebook& notebook)
    {
        if (File* const file = loadedFrom(notebook.filePath))
            edit(*file, notebook);
    }
    void endEdit(std::string const& path)
    {
        File* const file = loadedFrom(path);
        if (!file || !std::exchange(file->isEdited, false))
            return;
        file->stamp = {};
        load(file->sheet.name());
    }

    // Those on which others stand may be other ones now, too.
    void loadAgain()
    {
        for (std::size_t i = 0; i < files.size(); ++i)
            if (!files[i]->isEdited) {
                files[i]->stamp = {};
                load(files[i]->sheet.name());
            }
    }

    std::vector<FileVersion> versions() const
    {
        std::vector<FileVersion> versions;
        for (auto const& file : files)
            if (!file->isEdited)
                versions.push_back({file->sheet.name(), file->stamp});
        for (std::string const& path : PathsOfMissingStyleSheets())
            versions.push_back({path, {}});
        return versions;
    }

private:
    struct File
    {
        explicit File(std::string path) : sheet(std::move(path)) {}

        StyleSheet sheet;
        FileStamp stamp;
        bool isEdited = false, isUnreadable = false;
    };

    static void edit(File& file, Notebook& notebook)
    {
        file.isEdited = true;
        file.sheet.setDefinitions(definitionsIn(notebook, notebook.filePath));
    }

    // Those of the program are needed at each start, and hold nothing but definitions.
    static bool readOwn(File& file)
    {
        std::string const& path = file.sheet.name();
        const ExprRef sheet = IsPartOfProgram(path) ? ParseStringToExpr(ReadFileText(path).text,
                                                                        TextEncoding::Bytes, UnparsedAsNull)
                                                    : nullptr;
        if (!sheet)
            return false;
        file.sheet.setDefinitions(ReadStyleDefinitions(sheet.get(), {SplitPath(path).directory}));
        file.isUnreadable = false;
        return true;
    }

    // What is whole in a damaged one counts, as in any notebook. One that was whole before stays as it was
    // meanwhile.
    static bool readCells(File& file, bool isNew)
    {
        std::string const& path = file.sheet.name();
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        notebook->isCopy = true;
        const ReadResult read = ReadNotebookFile(*notebook, path);
        const bool isWhole = read && read.remarks.empty() && !notebook->cells.isEmpty();
        if (!isWhole && !isNew && !file.isUnreadable)
            return false;
        file.isUnreadable = !TellOfReading(read) || notebook->cells.isEmpty();
        if (!file.isUnreadable) // Its definitions load the sheets on which it stands.
            file.sheet.setDefinitions(definitionsIn(*notebook, path));
        return !file.isUnreadable;
    }

    // Null for a file that nobody has taken styles from. Every key asks for the same one, and the disk may be
    // far away, or answer no more: only sheets themselves are looked up there.
    File* loadedFrom(std::string const& path) const
    {
        if (asked.path != path || asked.fileCount != files.size())
            asked = {path, files.size(), find(path)};
        return asked.found;
    }
    File* find(std::string const& path) const
    {
        const auto isSame = [&path](std::unique_ptr<File> const& file) {
            return isSameSheet(file->sheet.name(), path);
        };
        const auto found = path.empty() ? files.end() : std::ranges::find_if(files, isSame);
        return found == files.end() ? nullptr : found->get();
    }

    mutable std::vector<std::unique_ptr<File>> files;
    struct Asked
    {
        std::string path;
        std::size_t fileCount = 0;
        File* found = nullptr;
    };
    mutable Asked asked;
};

SheetFiles& sheetFiles()
{
    static Everlasting<SheetFiles> only;
    return *only;
}

// For that name in every environment.
bool defines(ExprObject const& cell, std::string_view name)
{
    ExprObject const* const data = cell.isCallOf("Cell") ? cell.part(1) : nullptr;
    if (!data || !data->isCallOf("StyleData", 1))
        return false;
    char const* const defined = data->text(1);
    return defined && defined == name;
}

constexpr char DefinedForNotebooks[] = "Notebook";

// Of a style sheet; null in any other notebook.
Cell* firstDefinitionIn(Notebook const& notebook)
{
    for (Cell& cell : notebook.cells)
        if (cell.type == CellType::StyleData)
            return &cell;
    return nullptr;
}

Cell* definitionOfNotebooks(Notebook const& notebook)
{
    for (Cell& cell : notebook.cells)
        if (cell.type == CellType::StyleData &&
            defines(*ParseStringToExpr(WriteCellText(cell)), DefinedForNotebooks))
            return &cell;
    return nullptr;
}

CellOwner cellFrom(ExprObject const& expression, Notebook& notebook)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    return expression.putToLink(link.get()) ? ReadCellFromExpression(link.get(), notebook) : nullptr;
}

ExprRef referenceTo(ExprRef const& sheet)
{
    const ExprRef reference = MakeRuleExpr(MakeSymbolExpr("StyleDefinitions"), sheet);
    return MakeFunctionExpr("Cell", MakeFunctionExpr("StyleData", reference));
}

// Whether the cells look as what they take over says. In place of a missing sheet another one serves.
bool isShownOnSheetsBelow(Notebook& notebook)
{
    const std::vector<std::string> names = SheetsBelow(notebook);
    const auto isSame = [&](std::string const& name, StyleDefinition const& definition) {
        const std::string path = FindStyleSheetFile(name, FolderOfNotebook(notebook));
        return path.empty() || (definition.reference && definition.reference->name() == path);
    };
    return ShowsDefinitions(notebook)
               ? std::ranges::equal(names, notebook.styleSheet()->definitions(), isSame)
               : names.empty();
}

// Told by its ends: every key asks.
bool mayBeStyleSheet(Notebook& notebook)
{
    const auto isDefinition = [](Cell const* cell) { return cell && cell->type == CellType::StyleData; };
    return ShowsDefinitions(notebook) || isDefinition(notebook.cells.first()) ||
           isDefinition(notebook.cells.last());
}

// The sheet that a cell of definitions refers to; null for one that defines a style.
ExprObject const* referenceIn(ExprObject const& cell)
{
    ExprObject const* const data = cell.isCallOf("Cell") ? cell.part(1) : nullptr;
    ExprObject const* const rule = data && data->isCallOf("StyleData", 1) ? data->part(1) : nullptr;
    return rule && rule->isRule() ? rule->part(2) : nullptr;
}

// Empty for a cell that names none.
std::string sheetNamedIn(Cell& cell)
{
    if (cell.type != CellType::StyleData)
        return {};
    const ExprRef definition = ParseStringToExpr(WriteCellText(cell));
    ExprObject const* const sheet = referenceIn(*definition);
    return sheet ? NamedStyleSheet(sheet) : std::string();
}

Cell* firstReferenceIn(Notebook const& sheet)
{
    for (Cell& cell : sheet.cells)
        if (!sheetNamedIn(cell).empty())
            return &cell;
    return nullptr;
}

ExprRef standardSheet()
{
    return ExprRef(GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::DefaultStyleDefinitions));
}

// The cells of the notebook's own definitions. Those of a sheet with a name begin with the reference to it.
std::vector<ExprRef> ownDefinitions(Notebook const& notebook)
{
    std::vector<ExprRef> cells;
    ExprObject const* const definitions = notebook.getStyleDefinitions();
    if (!definitions || !definitions->isCallOf("Notebook")) {
        cells.push_back(referenceTo(definitions ? ExprRef(definitions) : standardSheet()));
        return cells;
    }
    ExprObject const* const list = definitions->part(1);
    for (int i = 1; list && i <= list->length(); ++i)
        cells.emplace_back(list->part(i));
    return cells;
}

void setOwnDefinitions(Notebook& notebook, std::vector<ExprRef> cells)
{
    CellListEdit(notebook).setStyleDefinitions(MakeFunctionExpr("Notebook", MakeListExpr(std::span(cells))));
}

// The options that a definition sets.
CellStyle* optionsIn(Notebook& notebook, ExprObject const* cell)
{
    CellStyle* const none = CellStyleWithNothingSet(GetBaseCellStyle());
    std::vector<ExprObject const*> rules;
    for (int i = 2; cell && i <= cell->length(); ++i)
        rules.push_back(cell->part(i));
    CellStyle* const style = rules.empty() ? nullptr : ReadCellStyleFromExprs(rules, none, {notebook});
    return style ? style : none;
}

ExprRef definitionCell(char const* name, CellStyle* style)
{
    return ParseStringToExpr(WriteToText({}, [&](TextStream* stream) {
        WriteStringToTextStream(stream, "Cell[StyleData[");
        WriteQuotedLinkTextToTextStream(stream, name);
        WriteStringToTextStream(stream, "]");
        bool needComma = true;
        WriteCellStyle(style, {stream, nullptr}, needComma);
        WriteStringToTextStream(stream, "]");
    }));
}

}

CellStyle* OwnStyleDefinition(Notebook& notebook, char const* name)
{
    const std::vector<ExprRef> cells = ownDefinitions(notebook);
    const auto own = std::ranges::find_if(cells, [&](ExprRef const& each) { return defines(*each, name); });
    return optionsIn(notebook, own == cells.end() ? nullptr : own->get());
}

void ChangeNotebookStyles(Notebook& notebook, std::span<char const* const> names,
                          DefinitionChange const& change)
{
    std::vector<ExprRef> cells = ownDefinitions(notebook);
    for (char const* const name : names) {
        const auto old =
            std::ranges::find_if(cells, [&](ExprRef const& each) { return defines(*each, name); });
        ExprObject const* const present = old == cells.end() ? nullptr : old->get();
        ExprRef cell = definitionCell(name, change(name, optionsIn(notebook, present)));
        if (present)
            *old = std::move(cell);
        else
            cells.push_back(std::move(cell));
    }
    setOwnDefinitions(notebook, std::move(cells));
}

CellStyle* DocumentStyle(Notebook& notebook)
{
    if (!firstDefinitionIn(notebook))
        return notebook.style();
    CellStyle* const below = GetNamedCellStyle({.place = notebook, .name = DefinedForNotebooks});
    return CombineCellStyles(nullptr, below, OwnDocumentStyle(notebook), nullptr,
                             StyleCombination::OverlayValues, false);
}

CellStyle* OwnDocumentStyle(Notebook& notebook)
{
    Cell* const definition = definitionOfNotebooks(notebook);
    return definition                    ? definition->ownStyle()
           : firstDefinitionIn(notebook) ? CellStyleWithNothingSet(GetBaseCellStyle())
                                         : notebook.ownStyle();
}

void SetOwnDocumentStyle(Notebook& notebook, CellStyle* style)
{
    CellListEdit edit(notebook);
    Cell* const first = firstDefinitionIn(notebook);
    if (!first)
        return edit.setNotebookStyle(style);
    Cell* definition = definitionOfNotebooks(notebook);
    if (!definition)
        definition = &edit.insert(NewStyleDefinition(notebook, DefinedForNotebooks), first->node().next);
    edit.setStyle(*definition, definition->styleName, style);
}

CellOwner NewStyleDefinition(Notebook& notebook, char const* name)
{
    return cellFrom(*MakeFunctionExpr("Cell", MakeFunctionExpr("StyleData", MakeStringExpr(name))), notebook);
}

ExprRef DefinitionsBelow(Notebook const& sheet)
{
    std::vector<ExprRef> references;
    for (std::string const& name : SheetsBelow(sheet))
        references.push_back(referenceTo(FileNameToExpression(name)));
    return references.empty() ? nullptr : MakeFunctionExpr("Notebook", MakeListExpr(std::span(references)));
}

bool HoldsDefinitions(Notebook const& notebook)
{
    return firstDefinitionIn(notebook) != nullptr;
}

bool ShowsDefinitions(Notebook& notebook)
{
    StyleSheet const* const sheet = notebook.styleSheet();
    return !notebook.getStyleDefinitions() && sheet->name().empty() && sheet != &BuiltInStyleSheet();
}

void ShowDefinitionsOnThoseBelow(Notebook& notebook)
{
    if (!notebook.getStyleDefinitions() && mayBeStyleSheet(notebook) && !isShownOnSheetsBelow(notebook))
        notebook.setStyleDefinitions(nullptr);
}

void RefreshStyleSheetOf(Notebook& notebook)
{
    ShowDefinitionsOnThoseBelow(notebook);
    sheetFiles().edit(notebook);
}

void ForgetStyleSheetEdits(std::string const& path)
{
    sheetFiles().endEdit(path);
}

void FindStyleSheetsAgain()
{
    const StyleSheetChanges together;
    PathsOfMissingStyleSheets().clear();
    sheetFiles().loadAgain();
    for (DesktopWindow* const window : MatchingWindows(EveryWindow))
        if (Notebook* const notebook = window->notebook())
            notebook->setStyleDefinitions(ExprRef(notebook->getStyleDefinitions()).get());
}

void FollowStyleSheetFiles()
{
    static std::atomic<bool> isLooking = false;
    FollowFiles(sheetFiles().versions(), GoneFile::IsAwaited, isLooking, FindStyleSheetsAgain);
}

std::string FolderOfNotebook(Notebook const& notebook)
{
    // While it is read it has no path yet.
    return SplitPath(notebook.filePath.empty() ? notebook.origin->file : notebook.filePath).directory;
}

static std::string sheetOfOwnDefinitions(Notebook const& notebook)
{
    for (ExprRef const& cell : ownDefinitions(notebook))
        if (ExprObject const* const sheet = referenceIn(*cell))
            return NamedStyleSheet(sheet);
    return {};
}

std::string StyleSheetOfNotebook(Notebook const& notebook)
{
    const std::vector<std::string> below = SheetsBelow(notebook);
    return below.empty() ? sheetOfOwnDefinitions(notebook) : below.front();
}

std::vector<std::string> SheetsBelow(Notebook const& sheet)
{
    std::vector<std::string> names;
    for (Cell& cell : sheet.cells)
        if (std::string name = sheetNamedIn(cell); !name.empty())
            names.push_back(std::move(name));
    return names;
}

bool IsSetBySheet(Notebook& notebook, CommandOrOption option)
{
    CellStyle const* const says = notebook.styleSheet()->namedValues("Notebook", notebook.styleEnvironment());
    return says && CellStyleSetsOption(says, option);
}

bool HasOwnStyleDefinitions(Notebook const& notebook)
{
    return std::ranges::any_of(ownDefinitions(notebook),
                               [](ExprRef const& cell) { return !referenceIn(*cell); });
}

// In place of the first one, or before all that the sheet says itself.
static void takeOverFrom(Notebook& sheet, Cell& firstDefinition, std::string const& name)
{
    CellListEdit edit(sheet);
    CellOwner reference = cellFrom(*referenceTo(FileNameToExpression(name)), sheet);
    if (Cell* const present = firstReferenceIn(sheet))
        edit.replace(*present, std::move(reference));
    else
        edit.insert(std::move(reference), &firstDefinition);
    if (sheet.getStyleDefinitions())
        edit.setStyleDefinitions(nullptr);
}

void SetStyleSheetOfNotebook(Notebook& notebook, std::string const& name)
{
    if (Cell* const definition = firstDefinitionIn(notebook))
        return takeOverFrom(notebook, *definition, name);
    const bool isChosenAgain = notebook.getStyleDefinitions() && StyleSheetOfNotebook(notebook) == name;
    if (isChosenAgain && !HasOwnStyleDefinitions(notebook))
        return;
    const ExprRef sheet = FileNameToExpression(name);
    std::vector<ExprRef> cells = ownDefinitions(notebook);
    std::erase_if(cells, [](ExprRef const& cell) { return referenceIn(*cell) != nullptr; });
    if (cells.empty() || isChosenAgain)
        return CellListEdit(notebook).setStyleDefinitions(sheet);
    cells.insert(cells.begin(), referenceTo(sheet));
    setOwnDefinitions(notebook, std::move(cells));
}

void KeepStyleSheetFrom(Notebook& notebook, std::string const& folder)
{
    const std::string name = sheetOfOwnDefinitions(notebook);
    const std::string path = FindStyleSheetFile(name, FolderOfNotebook(notebook));
    ExprObject const* const definitions = notebook.getStyleDefinitions();
    if (!definitions || path.empty() || !FindStyleSheetFile(name, folder).empty())
        return;
    const ExprRef sheet = FileNameToExpression(path);
    if (!definitions->isCallOf("Notebook"))
        return notebook.setStyleDefinitions(sheet.get());
    std::vector<ExprRef> cells = ownDefinitions(notebook);
    for (ExprRef& cell : cells)
        if (referenceIn(*cell))
            cell = referenceTo(sheet);
    notebook.setStyleDefinitions(MakeFunctionExpr("Notebook", MakeListExpr(std::span(cells))).get());
}

// A sheet's cells take the place of the reference to it: definitions are read from groups, too. Each sheet
// comes once, and none with code of others, which would become that of the notebook. What others name may be
// any file of the user, whose words would leave with the notebook.
static ExprRef withOwnSheets(ExprObject const* expression, Notebook const& naming, std::string const& folder,
                             std::set<std::string>& held)
{
    if (!HasArguments(expression) || expression->isPackedArray())
        return ExprRef(expression);
    ExprObject const* const sheet = referenceIn(*expression);
    if (!sheet)
        return ExprMapParts(
            expression, [&](ExprObject const* part) { return withOwnSheets(part, naming, folder, held); });
    const std::string name = NamedStyleSheet(sheet);
    const std::string path = FindStyleSheetFile(MayReachOut(naming) ? name : SplitPath(name).name, folder);
    const LiveOwner<Notebook> file = LiveOwner<Notebook>::make();
    if (path.empty() || IsPartOfProgram(path) || !ReadNotebookFile(*file, path) || file->cells.isEmpty() ||
        (IsFromElsewhere(*file) && HoldsCode(*file)))
        return ExprRef(expression);
    const std::vector<ExprRef> own =
        held.insert(path).second ? definitionCells(*file) : std::vector<ExprRef>();
    const ExprRef cells =
        withOwnSheets(MakeListExpr(std::span(own)).get(), *file, SplitPath(path).directory, held);
    return MakeFunctionExpr("Cell", MakeFunctionExpr("CellGroupData", cells));
}

void HoldStyleSheets(Notebook& notebook, std::string const& folder)
{
    const std::vector<ExprRef> cells = ownDefinitions(notebook);
    const ExprRef definitions = MakeFunctionExpr("Notebook", MakeListExpr(std::span(cells)));
    std::set<std::string> held;
    const ExprRef whole = withOwnSheets(definitions.get(), notebook, folder, held);
    if (whole != definitions)
        notebook.setStyleDefinitions(whole.get());
}

void InitStyleSheetFiles()
{
    SetStyleSheetLoader(&sheetFiles());
}
