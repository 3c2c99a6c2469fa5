#include "Files/MergeConflicts.h"

#include "Files/NotebookScanner.h"

#include <algorithm>
#include <array>
#include <map>
#include <unordered_set>
#include <vector>

namespace {

using Lines = std::vector<std::string_view>; // each with its end

Lines linesOf(std::string_view text)
{
    Lines lines;
    while (!text.empty()) {
        const std::size_t length = std::min(text.find('\n'), text.size() - 1) + 1;
        lines.push_back(text.substr(0, length));
        text.remove_prefix(length);
    }
    return lines;
}

std::string_view withoutEnd(std::string_view line)
{
    return line.substr(0, line.find_last_not_of(" \r\n") + 1);
}

enum class Mark
{
    None,
    Ours,
    Ancestor,
    Theirs,
    End
};

Mark markOf(std::string_view line)
{
    line = withoutEnd(line);
    constexpr std::size_t length = 7;
    const std::string_view sign = line.substr(0, length), name = line.substr(sign.size());
    // A string that goes on in the next line may hold anything.
    if ((!name.empty() && name[0] != ' ') || name.ends_with('\\'))
        return Mark::None;
    return sign == "<<<<<<<"                   ? Mark::Ours
           : sign == "|||||||"                 ? Mark::Ancestor
           : sign == "=======" && name.empty() ? Mark::Theirs
           : sign == ">>>>>>>"                 ? Mark::End
                                               : Mark::None;
}

bool isSignOfMark(char character)
{
    return character == '<' || character == '|' || character == '=' || character == '>';
}

// Lines that both versions share, or those of each.
struct Section
{
    std::array<Lines, 2> versions = {};
    bool isConflict = false;
};

// Nothing where marks are missing.
std::vector<Section> sectionsOf(Lines const& lines)
{
    std::vector<Section> sections(1);
    Mark last = Mark::None;
    int depth = 0; // of conflicts that the ancestor has, since somebody has committed them
    for (std::string_view const line : lines) {
        const Mark mark = markOf(line);
        if (last == Mark::Ancestor && (mark == Mark::Ours || depth > 0)) {
            depth += mark == Mark::Ours ? 1 : mark == Mark::End ? -1 : 0;
            continue;
        }
        const bool isInOrder = mark == Mark::Ours       ? last == Mark::None
                               : mark == Mark::Ancestor ? last == Mark::Ours
                               : mark == Mark::Theirs   ? last == Mark::Ours || last == Mark::Ancestor
                                                        : last == Mark::Theirs;
        if (mark != Mark::None && isInOrder) {
            last = mark == Mark::End ? Mark::None : mark;
            if (mark == Mark::Ours || mark == Mark::End)
                sections.push_back({{}, mark == Mark::Ours});
        } else if (last != Mark::Ancestor) {
            for (const std::size_t version : {0, 1})
                if (last == Mark::None || version == (last == Mark::Theirs))
                    sections.back().versions[version].push_back(line);
        }
    }
    return last == Mark::None ? sections : std::vector<Section>();
}

bool beginsNotebook(std::string_view line)
{
    return line.starts_with("Notebook[");
}

// Where somebody has changed the comments before the notebook, its first line may stand in a conflict with
// some cells. False when the versions have no such line in common.
bool setBeginningApart(std::vector<Section>& sections)
{
    const auto holdsBeginning = [](Section const& section) {
        return std::ranges::any_of(
            section.versions, [](Lines const& lines) { return std::ranges::any_of(lines, beginsNotebook); });
    };
    const auto found = std::ranges::find_if(sections, holdsBeginning);
    if (found == sections.end() || !found->isConflict)
        return true;
    Section before{{}, true}, beginning, behind{{}, true};
    for (const std::size_t version : {0, 1}) {
        Lines const& lines = found->versions[version];
        const auto line = std::ranges::find_if(lines, beginsNotebook);
        if (line == lines.end())
            return false;
        before.versions[version].assign(lines.begin(), line);
        beginning.versions[version] = {*line};
        behind.versions[version].assign(line + 1, lines.end());
    }
    if (beginning.versions[0] != beginning.versions[1])
        return false;
    *found = std::move(behind);
    sections.insert(found, {std::move(before), std::move(beginning)});
    return true;
}

// What a line says about the list of cells.
enum class Role
{
    Inside, // of a cell or behind them
    Cell,
    Group, // begins or ends one
    End
};

Role roleOf(std::string_view line, std::string_view before)
{
    line = withoutEnd(line);
    if (withoutEnd(before).ends_with('\\'))
        return Role::Inside;
    if (line == "Cell[CellGroupData[{")
        return Role::Group;
    if (line.starts_with("Cell["))
        return Role::Cell;
    if (line != "}" && !line.starts_with("},"))
        return Role::Inside;
    constexpr std::string_view states[] = {"}, Open", "}, Closed", "}, {", "}, True", "}, False"};
    return std::ranges::any_of(states, [&](std::string_view state) { return line.starts_with(state); })
               ? Role::Group
               : Role::End;
}

std::string_view trimmed(std::string_view text)
{
    text = text.substr(0, text.find_last_not_of(", \t\r\n") + 1);
    return text.substr(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
}

// What dynamic boxes showed when they were saved is left out.
void appendWithoutShownValues(std::string& words, std::string_view text)
{
    constexpr std::string_view shown[] = {"CachedValue->", "ImageSizeCache->"};
    bool isInString = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto beginsHere = [&](std::string_view name) { return text.substr(i).starts_with(name); };
        if (!isInString && std::ranges::any_of(shown, beginsHere))
            if (const auto options = ScanArguments(text.substr(i)); !options.empty())
                i += options.front().start + options.front().length;
        if (i < text.size() && text[i] == '\\')
            words += text[i++];
        else if (i < text.size() && text[i] == '"')
            isInString = !isInString;
        words += text.substr(i, 1);
    }
}

// Without what evaluating and saving leave in it, which differs wherever that is done.
std::string wordsOf(std::string_view cell)
{
    const ScannedCall call = ScanCall(cell, 0);
    if (!call.isClosed)
        return std::string(trimmed(cell));
    std::string words;
    for (ScannedRange const argument : call.arguments) {
        const std::string_view text = trimmed(cell.substr(argument.start, argument.length));
        if (text.starts_with("CellLabel->") || text.starts_with("CellChangeTimes->"))
            continue;
        appendWithoutShownValues(words, text);
        words += ',';
    }
    return words;
}

// The cells around conflicts, from the beginning of the first to the end of the last, in both versions.
class CellVersions
{
public:
    void add(std::string_view line)
    {
        for (Lines& version : versions)
            version.push_back(line);
    }
    void add(Section const& conflict)
    {
        hasConflict = true;
        for (const std::size_t version : {0, 1})
            versions[version].insert(versions[version].end(), conflict.versions[version].begin(),
                                     conflict.versions[version].end());
    }
    // No conflict that begins here touches them.
    bool areWhole() const
    {
        if (hasConflict)
            return false;
        std::string text;
        for (std::string_view const line : versions[0])
            text += line;
        const ScannedCall call = ScanCall(text, 0);
        return call.isClosed && trimmed(std::string_view(text).substr(call.end)).empty();
    }

    // The groups are those of the first version.
    void moveTo(MergedNotebook& notebook)
    {
        std::string& merged = notebook.text;
        const std::vector<Part> ours = partsOf(versions[0]),
                                theirs = hasConflict ? partsOf(versions[1]) : std::vector<Part>();
        std::unordered_set<std::string> theirWords = {std::string()}; // blanks are no cell
        for (Part const& part : theirs)
            for (std::string const& cell : part.cells)
                theirWords.insert(wordsOf(cell));
        for (std::size_t i = 0; i < ours.size(); ++i) {
            std::unordered_set<std::string> known = {std::string()};
            for (std::string const& cell : ours[i].cells) {
                merged += cell;
                if (!hasConflict)
                    continue;
                const std::string words = wordsOf(cell);
                notebook.hasBothVersions |= !ours[i].isBehindList && !theirWords.contains(words);
                known.insert(words);
            }
            const std::size_t end = i + 1 == ours.size() ? theirs.size() : std::min(i + 1, theirs.size());
            for (std::size_t other = i; other < end && !ours[i].isBehindList; ++other)
                for (std::string const& cell : theirs[other].cells)
                    if (!theirs[other].isBehindList && !known.contains(wordsOf(cell))) {
                        append(merged, cell);
                        notebook.hasBothVersions = true;
                    }
            merged += ours[i].bracket;
        }
        *this = {};
    }

private:
    // Cells up to the beginning or end of a group.
    struct Part
    {
        std::vector<std::string> cells = {};
        std::string_view bracket = {};
        bool isBehindList = false;
    };
    static std::vector<Part> partsOf(Lines const& lines)
    {
        std::vector<Part> parts(1);
        std::string_view before;
        for (std::string_view const line : lines) {
            const Role role = parts.back().isBehindList ? Role::Inside : roleOf(line, before);
            before = line;
            if (role == Role::Group || role == Role::End) {
                parts.back().bracket = line;
                parts.push_back({.isBehindList = role == Role::End});
                continue;
            }
            std::vector<std::string>& cells = parts.back().cells;
            if (role == Role::Cell || cells.empty())
                cells.emplace_back();
            cells.back() += line;
        }
        return parts;
    }
    static void append(std::string& merged, std::string_view cell)
    {
        merged.resize(merged.find_last_not_of(" \t\r\n") + 1);
        const bool isSeparated = merged.empty() || merged.ends_with('{') || merged.ends_with(',');
        merged += isSeparated ? "\n\n" : ",\n\n";
        merged.append(trimmed(cell)).append(",\n");
    }

    std::array<Lines, 2> versions;
    bool hasConflict = false;
};

bool endsList(Lines const& lines)
{
    return std::ranges::any_of(lines, [](std::string_view line) { return roleOf(line, {}) == Role::End; });
}

// By their names.
std::map<std::string_view, std::string_view> optionsOf(std::string_view notebook)
{
    std::map<std::string_view, std::string_view> options;
    const ScannedRange found = FindNotebookOptions(notebook);
    const std::string_view text = notebook.substr(found.start, found.length);
    for (ScannedRange const argument : ScanArguments(text)) {
        const std::string_view option = trimmed(text.substr(argument.start, argument.length));
        if (!option.empty())
            options.emplace(option.substr(0, option.find_first_of(" -:")), option);
    }
    return options;
}

// However it is broken into lines.
std::string withoutBlanks(std::string_view text)
{
    std::string characters(text);
    std::erase_if(characters, [](char character) { return character <= ' '; });
    return characters;
}

// Each program notes them by itself.
bool isChosen(std::string_view option)
{
    return option != "WindowSize" && option != "WindowMargins" && option != "FrontEndVersion";
}

// One has chosen a style sheet, and another one the size of the window. Answers whether both have chosen the
// same option otherwise.
bool addOptionsOf(std::vector<Section> const& sections, std::string& merged)
{
    std::string theirs, added;
    for (Section const& section : sections)
        for (std::string_view const line : section.versions[1])
            theirs += line;
    bool isDisputed = false;
    const auto known = optionsOf(merged);
    for (auto const& [name, option] : optionsOf(theirs))
        if (const auto ours = known.find(name); ours == known.end())
            added.append(added.empty() ? "\n" : ",\n").append(option);
        else
            isDisputed |= isChosen(name) && withoutBlanks(ours->second) != withoutBlanks(option);
    const ScannedRange options = FindNotebookOptions(merged);
    if (!added.empty() && options.start < merged.size())
        merged.insert(options.start, options.length > 0 ? added + ',' : ',' + added);
    return isDisputed;
}

}

std::string WithoutConflictMarks(std::string cell)
{
    constexpr std::size_t firstPart = 3;
    std::string changed;
    std::size_t done = 0;
    for (std::size_t start = 0, end = 0; end < cell.size(); start = end + 1) {
        end = std::min(cell.find('\n', start), cell.size());
        const std::string_view line = std::string_view(cell).substr(start, end - start);
        if (line.empty() || !isSignOfMark(line[0]) || markOf(line) == Mark::None)
            continue;
        changed.append(cell, done, start + firstPart - done).append("\\\n");
        done = start + firstPart;
    }
    if (done == 0)
        return cell;
    return changed.append(cell, done);
}

std::optional<MergedNotebook> MergeVersions(std::string_view text)
{
    if (text.find("\n<<<<<<<") == text.npos && !text.starts_with("<<<<<<<"))
        return std::nullopt;
    std::vector<Section> sections = sectionsOf(linesOf(text));
    if (sections.size() < 2 || !setBeginningApart(sections))
        return std::nullopt;
    MergedNotebook merged;
    CellVersions cells;
    bool isInList = false, hasBegun = false; // a comment behind the notebook looks like another one
    std::string_view before;
    for (Section const& section : sections) {
        if (section.isConflict && isInList) {
            if (cells.areWhole())
                cells.moveTo(merged);
            cells.add(section);
            isInList = !endsList(section.versions[0]);
            continue;
        }
        for (std::string_view const line : section.versions[0]) {
            const Role role = isInList ? roleOf(line, before) : Role::Inside;
            before = line;
            if (!isInList || role != Role::Inside || withoutEnd(line).empty())
                cells.moveTo(merged);
            if (isInList)
                cells.add(line);
            else
                merged.text += line;
            isInList = isInList ? role != Role::End : !hasBegun && beginsNotebook(line);
            hasBegun |= isInList;
        }
    }
    cells.moveTo(merged);
    merged.hasBothVersions |= addOptionsOf(sections, merged.text);
    return merged;
}
