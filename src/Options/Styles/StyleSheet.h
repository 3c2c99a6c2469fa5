// Style sheets: styles by name and environment. A sheet is a list of definitions and of references to other
// sheets; who holds its text hands them over and says when they change.
//
// From the lowest layer up, a named style is what the sheets referred to say, in their order, then the
// sheet's own definitions: for every style, for every style in this environment, for the name, for the name
// in this environment.
#pragma once

#include "Containers/Map.h"
#include "Options/CellStyle.h"

#include <memory>
#include <set>
#include <string>
#include <vector>

class StyleSheet;

struct StyleDefinition
{
    char const* name = nullptr;        // interned; null for every style
    char const* environment = nullptr; // interned; null for every environment
    CellStyle* style = nullptr;        // what the definition sets; null while it has not been read
    // A reference to another sheet instead. Private definitions begin with one to the shared sheet they stand
    // on.
    StyleSheet* reference = nullptr;
};

// Someone whose styles come from a sheet, such as a notebook.
class StyleSheetUser
{
public:
    // The definitions it uses are other ones now. Told once for all changes of a command.
    virtual void styleDefinitionsChanged(StyleSheet& sheet) = 0;

protected:
    ~StyleSheetUser() = default;
};

class StyleSheet : private StyleHolder
{
public:
    explicit StyleSheet(std::string name = {}) : sheetName(std::move(name)) {}
    virtual ~StyleSheet();
    StyleSheet(StyleSheet const&) = delete;
    StyleSheet& operator=(StyleSheet const&) = delete;

    std::string const& name() const { return sheetName; }

    // Replaces all definitions. Whatever refers to this sheet, and nothing else, is resolved again.
    void setDefinitions(std::vector<StyleDefinition> definitions);
    std::vector<StyleDefinition> const& definitions() const { return ownDefinitions; }

    // What the definitions say about the name, over the base style without values; null when none names it.
    CellStyle* namedValues(char const* name, char const* environment);
    bool definesStyle(char const* name) const;
    // The names, those of the sheets referred to first, each once.
    std::vector<char const*> styleNames() const;
    // Those that the definitions speak of, in the same order.
    std::vector<char const*> environmentNames() const;

    // Another number for other definitions, or another environment.
    std::uint64_t stampFor(char const* environment);

    void addUser(StyleSheetUser& user);
    void removeUser(StyleSheetUser& user);

private:
    friend class StyleSheetChanges;

    using Styles = Map<char const*, CellStyle*>;

    struct Record
    {
        char const* environment;
        std::uint64_t stamp;
        Styles styles; // null for names that nobody defines
    };

    void forgetStyles() override;
    void markStylesInUse() override;

    Record& record(char const* environment);
    void layDefinitions(char const* name, char const* environment, CellStyle*& style) const;
    std::vector<char const*> gatherNames(char const* StyleDefinition::*name) const;
    void forgetResolvedStyles();
    void tellUsers();

    std::string const sheetName;
    std::vector<StyleDefinition> ownDefinitions;
    std::vector<std::unique_ptr<Record>> records;
    std::vector<StyleSheetUser*> users;
    bool isCircleReported = false;
};

// While one lives, changes of definitions are gathered, and their users are told at its end.
class StyleSheetChanges
{
public:
    StyleSheetChanges();
    ~StyleSheetChanges();
    StyleSheetChanges(StyleSheetChanges const&) = delete;
    StyleSheetChanges& operator=(StyleSheetChanges const&) = delete;
};

// Opens the sheets that notebooks name. Set at start-up.
class StyleSheetLoader
{
public:
    virtual ~StyleSheetLoader() = default;

    // The same sheet each time, with what the file says now. Null when it holds no style sheet.
    virtual StyleSheet* load(std::string const& path) const = 0;
};
void SetStyleSheetLoader(StyleSheetLoader const* loader);

// The file of that name in the directories of StyleSheetPath; empty when there is none. A name that leads out
// of the directory it is looked for in names no file. Sheets travel together with the documents that name
// them: one that is nowhere else is looked for in the document's folder, and one whose folder has gone in
// both.
std::string FindStyleSheetFile(std::string_view name, std::string_view folder = {});
// The sheet that everyone who names it shares. A missing one is reported, and the default sheet serves; null
// when that is missing too.
StyleSheet* OpenStyleSheet(std::string_view name, std::string_view folder = {});
// Where a missing sheet would be found once it comes. Whoever has all of them looked for again clears it.
std::set<std::string>& PathsOfMissingStyleSheets();
