#include "Options/Styles/StyleSheet.h"

#include "Containers/InternTable.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/TextResourceNames.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
#include "Resources/InterfaceLanguage.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"
#include "Resources/ResourceFiles.h"

#include <algorithm>

namespace {

constexpr int MostReferences = 32;

struct Sheets
{
    std::vector<StyleSheet*> all;
    std::vector<StyleSheet*> changed;
    int openChanges = 0;
    StyleSheetLoader const* loader = nullptr;
    std::uint64_t lastStamp = 0;
};

Sheets& sheets()
{
    static Everlasting<Sheets> only;
    return *only;
}

// A sheet and all that it refers to, the highest layer first. One that several refer to lies where the last
// of them puts it; one that is met again inside its own references is skipped there.
class SheetLayers
{
public:
    explicit SheetLayers(StyleSheet const& sheet) { add(sheet, 0); }

    std::vector<StyleSheet const*> sheets;
    StyleSheet* metAgain = nullptr; // the first that stands on itself

    bool contains(StyleSheet const& sheet) const { return std::ranges::find(sheets, &sheet) != sheets.end(); }

private:
    void add(StyleSheet const& sheet, int depth)
    {
        sheets.push_back(&sheet);
        path.push_back(&sheet);
        for (std::size_t i = sheet.definitions().size(); i-- > 0;) {
            StyleSheet* const reference = sheet.definitions()[i].reference;
            if (!reference)
                continue;
            const bool isMetAgain = std::ranges::find(path, reference) != path.end();
            if (!metAgain && (isMetAgain || depth == MostReferences))
                metAgain = reference;
            if (depth < MostReferences && !contains(*reference))
                add(*reference, depth + 1);
        }
        path.pop_back();
    }

    std::vector<StyleSheet const*> path;
};

}

StyleSheet::~StyleSheet()
{
    const StyleSheetChanges change;
    forgetResolvedStyles();
    Sheets& known = sheets();
    std::erase(known.all, this);
    std::erase(known.changed, this);
    for (StyleSheet* const other : known.all)
        for (StyleDefinition& definition : other->ownDefinitions)
            if (definition.reference == this)
                definition.reference = nullptr;
}

void StyleSheet::setDefinitions(std::vector<StyleDefinition> definitions)
{
    ownDefinitions = std::move(definitions);
    Sheets& known = sheets();
    if (std::ranges::find(known.all, this) == known.all.end())
        known.all.push_back(this);
    const StyleSheetChanges change;
    forgetResolvedStyles();
}

// Its own, and those of all sheets that refer to it.
void StyleSheet::forgetResolvedStyles()
{
    Sheets& known = sheets();
    for (StyleSheet* const other : known.all) {
        if (!SheetLayers(*other).contains(*this))
            continue;
        other->records.clear();
        if (std::ranges::find(known.changed, other) == known.changed.end())
            known.changed.push_back(other);
    }
}

// Lays what this sheet alone says about the name over `style`, which stays null until something does.
void StyleSheet::layDefinitions(char const* name, char const* environment, CellStyle*& style) const
{
    const auto lay = [&](char const* wantedName, char const* wantedEnvironment) {
        for (StyleDefinition const& definition : ownDefinitions) {
            if (definition.reference || !definition.style || definition.name != wantedName ||
                definition.environment != wantedEnvironment)
                continue;
            style = style ? CombineCellStyles(nullptr, style, definition.style, nullptr,
                                              StyleCombination::BothValues, false)
                          : definition.style;
        }
    };
    // A dark screen shows what other screens do, in other colours.
    static char const* const dark = InternText("Dark");
    static char const* const working = InternText("Working");
    for (char const* const each : {static_cast<char const*>(nullptr), name}) {
        lay(each, nullptr);
        if (environment == dark)
            lay(each, working);
        if (environment)
            lay(each, environment);
    }
}

bool StyleSheet::definesStyle(char const* name) const
{
    char const* const interned = InternText(name);
    return std::ranges::any_of(ownDefinitions, [interned](StyleDefinition const& definition) {
        return !definition.reference && definition.name == interned;
    });
}

std::vector<char const*> StyleSheet::gatherNames(char const* StyleDefinition::*name) const
{
    std::vector<char const*> names;
    const SheetLayers layers(*this);
    for (auto sheet = layers.sheets.rbegin(); sheet != layers.sheets.rend(); ++sheet)
        for (StyleDefinition const& definition : (*sheet)->ownDefinitions)
            if (definition.*name && std::ranges::find(names, definition.*name) == names.end())
                names.push_back(definition.*name);
    return names;
}

std::vector<char const*> StyleSheet::styleNames() const
{
    return gatherNames(&StyleDefinition::name);
}

std::vector<char const*> StyleSheet::environmentNames() const
{
    return gatherNames(&StyleDefinition::environment);
}

StyleSheet::Record& StyleSheet::record(char const* environment)
{
    for (auto const& known : records)
        if (known->environment == environment)
            return *known;
    records.push_back(std::make_unique<Record>());
    records.back()->environment = environment;
    records.back()->stamp = ++sheets().lastStamp;
    return *records.back();
}

std::uint64_t StyleSheet::stampFor(char const* environment)
{
    return record(InternText(environment)).stamp;
}

CellStyle* StyleSheet::namedValues(char const* name, char const* environment)
{
    char const* const ownName = InternText(name);
    char const* const ownEnvironment = InternText(environment);
    char const* const key = ownName ? ownName : InternText("");
    Styles& styles = record(ownEnvironment).styles;
    if (auto const* const known = styles.findNode(key))
        return known->value;
    const SheetLayers layers(*this);
    if (layers.metAgain && !std::exchange(layers.metAgain->isCircleReported, true))
        ReportError(TextResource::styleSheetRefersToItself, layers.metAgain->sheetName);
    CellStyle* style = nullptr;
    if (std::ranges::any_of(layers.sheets, [ownName](auto* sheet) { return sheet->definesStyle(ownName); }))
        for (auto sheet = layers.sheets.rbegin(); sheet != layers.sheets.rend(); ++sheet)
            (*sheet)->layDefinitions(ownName, ownEnvironment, style);
    styles.put(key, style, false);
    return style;
}

void StyleSheet::addUser(StyleSheetUser& user)
{
    users.push_back(&user);
}

void StyleSheet::removeUser(StyleSheetUser& user)
{
    const auto found = std::ranges::find(users, &user);
    if (found != users.end())
        users.erase(found);
}

void StyleSheet::tellUsers()
{
    // Some may go, or take up another sheet, while others are told.
    const std::vector<StyleSheetUser*> told = users;
    for (StyleSheetUser* const user : told)
        if (std::ranges::find(users, user) != users.end())
            user->styleDefinitionsChanged(*this);
}

void StyleSheet::forgetStyles()
{
    for (auto const& known : records)
        known->styles.removeAll();
}

void StyleSheet::markStylesInUse()
{
    for (StyleDefinition const& definition : ownDefinitions)
        MarkCellStyleInUse(definition.style);
}

StyleSheetChanges::StyleSheetChanges()
{
    ++sheets().openChanges;
}

StyleSheetChanges::~StyleSheetChanges()
{
    Sheets& known = sheets();
    if (--known.openChanges > 0)
        return;
    // A user may change definitions, or close sheets, while it is told.
    while (!known.changed.empty()) {
        StyleSheet* const sheet = known.changed.back();
        known.changed.pop_back();
        sheet->tellUsers();
    }
}

void SetStyleSheetLoader(StyleSheetLoader const* loader)
{
    sheets().loader = loader;
}

// One in use stays while its disk does not answer.
static bool isStyleSheetFile(std::string const& path)
{
    return IsInReach(path) ? FileExistsAndReadable(path)
                           : std::ranges::find(sheets().all, path, &StyleSheet::name) != sheets().all.end();
}

static std::string findInStyleSheetPath(std::string_view name)
{
    const std::string path = ExpandDirectoryToken(
        SystemFileName(DirectoriesOfOption(StyleOption::StyleSheetPath), name, InterfaceLanguage()));
    if (IsAbsoluteFileName(name))
        return isStyleSheetFile(path) ? path : std::string();
    if (FileExistsAndReadable(path))
        return path;
    const auto isOutOfReach = [name](StyleSheet const* sheet) {
        return SplitPath(sheet->name()).name == name && !IsInReach(sheet->name());
    };
    const auto inUse = std::ranges::find_if(sheets().all, isOutOfReach);
    return inUse == sheets().all.end() ? std::string() : (*inUse)->name();
}

std::string FindStyleSheetFile(std::string_view name, std::string_view folder)
{
    if (name.empty())
        return {};
    if (std::string path = findInStyleSheetPath(name); !path.empty())
        return path;
    const std::string alone = SplitPath(name).name;
    if (std::string path = AppendPathComponent(folder, alone); !folder.empty() && isStyleSheetFile(path))
        return path;
    return IsAbsoluteFileName(name) ? findInStyleSheetPath(alone) : std::string();
}

std::set<std::string>& PathsOfMissingStyleSheets()
{
    static Everlasting<std::set<std::string>> only;
    return *only;
}

static void rememberMissing(std::string_view name, std::string_view folder)
{
    const PathParts parts = SplitPath(name);
    std::vector<std::string> folders = DirectoriesOfOption(StyleOption::StyleSheetPath);
    folders.emplace_back(folder);
    if (IsAbsoluteFileName(name))
        folders.push_back(parts.directory);
    for (std::string const& each : folders) {
        const std::string path = AppendPathComponent(ExpandDirectoryToken(each), parts.name);
        if (!each.empty() && !(IsInReach(path) && FileAccess(path, AccessMode::Exists)))
            PathsOfMissingStyleSheets().insert(path);
    }
}

StyleSheet* OpenStyleSheet(std::string_view name, std::string_view folder)
{
    const std::string path = FindStyleSheetFile(name, folder);
    StyleSheetLoader const* const loader = sheets().loader;
    if (StyleSheet* const sheet = loader && !path.empty() ? loader->load(path) : nullptr)
        return sheet;
    ReportError(TextResource::styleSheetNotFound, name);
    if (path.empty())
        rememberMissing(name, folder);
    const std::string standard =
        FileNameExprToPath(GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::DefaultStyleDefinitions));
    return !standard.empty() && name != standard ? OpenStyleSheet(standard) : nullptr;
}
