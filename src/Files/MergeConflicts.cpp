#include "Files/MergeConflicts.h"

#include "Files/NotebookScanner.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <ranges>
#include <unordered_map>
#include <vector>

namespace {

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

// What each person has saved, together with what could be merged.
using Versions = std::vector<std::string>;

// Somebody may have committed conflicts: others stand in them now, and some have lost a mark.
class VersionReader
{
public:
    explicit VersionReader(std::string_view text)
    {
        while (!text.empty()) {
            const std::string_view line = text.substr(0, std::min(text.find('\n'), text.size() - 1) + 1);
            lines.push_back({line, isSignOfMark(line[0]) ? markOf(line) : Mark::None});
            text.remove_prefix(line.size());
        }
        isReadable = standBesideEachOther() || pairMarks();
    }

    // Nothing where there are no conflicts, or more in each other than people make.
    std::optional<Versions> read()
    {
        if (!isReadable)
            return std::nullopt;
        Versions versions = readPiece(true);
        return isReadable && versions.size() > 1 ? std::optional(std::move(versions)) : std::nullopt;
    }

private:
    static constexpr std::size_t Most = 8; // versions, and conflicts in each other

    struct Line
    {
        std::string_view text;
        Mark mark;
    };
    using Sides = std::array<Versions, 2>;
    struct Part
    {
        std::string_view common;
        Sides sides;
    };

    // Then the other lines that look like marks are headings, or words that somebody quotes.
    bool standBesideEachOther()
    {
        std::vector<Line*> others;
        bool hasTheirsTwice = false, hasLoneEnd = false;
        Mark last = Mark::None;
        for (Line& line : lines) {
            const Mark mark = line.mark;
            const bool isFirst = last == Mark::Ours || last == Mark::Ancestor;
            if (mark == Mark::None)
                continue;
            if (mark == Mark::Ours       ? last == Mark::None
                : mark == Mark::Ancestor ? last == Mark::Ours
                : mark == Mark::Theirs   ? isFirst
                                         : last == Mark::Theirs) {
                last = mark == Mark::End ? Mark::None : mark;
                continue;
            }
            if (mark == Mark::Ours || last == Mark::Ours || (last == Mark::Theirs && mark == Mark::Ancestor))
                return false;
            hasTheirsTwice |= last == Mark::Theirs;
            hasLoneEnd |= last == Mark::None && mark == Mark::End;
            others.push_back(&line);
        }
        if (last != Mark::None || (hasTheirsTwice && hasLoneEnd))
            return false;
        for (Line* const line : others)
            line->mark = Mark::None;
        return true;
    }

    // Each conflict has a beginning and an end then.
    bool pairMarks()
    {
        std::vector<Line*> open, alone;
        for (Line& line : lines)
            if (line.mark == Mark::Ours) {
                open.push_back(&line);
                if (open.size() > Most)
                    return false;
            } else if (line.mark == Mark::End && open.empty()) {
                alone.push_back(&line);
            } else if (line.mark == Mark::End) {
                open.pop_back();
            }
        alone.insert(alone.end(), open.begin(), open.end());
        for (Line* const line : alone)
            *line = {{}, Mark::None};
        return true;
    }

    // Up to the next mark of the conflict around it.
    Versions readPiece(bool isOutermost)
    {
        std::vector<Part> parts;
        std::array<std::size_t, 2> counts = {1, 0};
        while (next < lines.size()) {
            auto const& [text, mark] = lines[next];
            if (mark == Mark::Ours) {
                parts.push_back({{}, readConflict()});
                for (const std::size_t side : {0, 1})
                    counts[side] = std::max(counts[side], parts.back().sides[side].size());
            } else if (mark == Mark::None || isOutermost) {
                if (mark == Mark::None)
                    parts.push_back({text, {}});
                ++next;
            } else {
                break;
            }
        }
        isReadable &= counts[0] + counts[1] <= Most;
        return isReadable ? joined(parts, counts) : Versions{""};
    }

    Sides readConflict()
    {
        Sides sides;
        for (Mark last = lines[next++].mark; last != Mark::End; last = lines[next++].mark) {
            const Versions piece = readPiece(false);
            if (last != Mark::Ancestor)
                std::ranges::copy(piece, std::back_inserter(sides[last == Mark::Theirs]));
        }
        if (sides[1].empty())
            sides[1].emplace_back();
        return sides;
    }

    static Versions joined(std::vector<Part> const& parts, std::array<std::size_t, 2> const& counts)
    {
        Versions versions(counts[0] + counts[1]);
        for (std::size_t i = 0; i < versions.size(); ++i)
            for (auto const& [common, sides] : parts) {
                const bool isTheirs = i >= counts[0];
                Versions const& side = sides[isTheirs];
                versions[i] += common;
                if (!side.empty())
                    versions[i] += side[std::min(i - (isTheirs ? counts[0] : 0), side.size() - 1)];
            }
        return versions;
    }

    std::vector<Line> lines;
    std::size_t next = 0;
    bool isReadable = false;
};

std::string_view trimmed(std::string_view text)
{
    text = text.substr(0, text.find_last_not_of(", \t\r\n") + 1);
    return text.substr(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
}

// Without what dynamic boxes showed when they were saved, and however it is broken into lines.
void appendWords(std::string& words, std::string_view text)
{
    constexpr std::string_view shown[] = {"CachedValue->", "ImageSizeCache->"};
    constexpr std::string_view brokenLines[] = {"\\\n", "\\<", "\\>"};
    bool isInString = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto beginsHere = [&](std::string_view name) { return text.substr(i).starts_with(name); };
        if (!isInString && std::ranges::any_of(shown, beginsHere))
            if (const auto options = ScanArguments(text.substr(i)); !options.empty())
                i += options.front().start + options.front().length;
        if (std::ranges::any_of(brokenLines, beginsHere)) {
            ++i;
            continue;
        }
        if (i < text.size() && text[i] == '\\')
            words += text[i++];
        else if (i < text.size() && text[i] == '"')
            isInString = !isInString;
        else if (!isInString && i < text.size() && std::uint8_t(text[i]) <= ' ')
            continue;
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
        appendWords(words, text);
        words += ',';
    }
    return words;
}

struct VersionCell
{
    std::string_view text;
    std::string words;
    int part; // the cells between two beginnings or ends of groups are one
    bool isDamaged;
};

class VersionCells final : public ScannedNotebook
{
public:
    explicit VersionCells(std::string_view version) : version(version) { ScanNotebook(version, *this); }

    std::vector<VersionCell> cells;

private:
    void cell(ScannedCell const& cell) override
    {
        const std::string_view text = version.substr(cell.whole.start, cell.whole.length);
        cells.push_back({text, wordsOf(text), part, cell.isDamaged});
    }
    void beginGroup() override { ++part; }
    void endGroup(ScannedRange, ScannedRange) override { ++part; }
    void options(ScannedRange) override {}

    std::string_view version;
    int part = 0;
};

// Of a cell that one has changed, the beginning may stand in both versions, and the rest in a conflict.
std::size_t damageOf(std::string_view version)
{
    const std::vector<VersionCell> cells = VersionCells(version).cells;
    return cells.empty() ? version.npos
                         : std::size_t(std::ranges::count(cells, true, &VersionCell::isDamaged));
}

// The first of the cells that both have, or the place behind the last one, in each version.
using CellPlaces = std::array<std::size_t, 2>;

// Cells that stand once in either version, as many as have the same order in both.
std::vector<CellPlaces> cellsInCommon(std::array<std::vector<VersionCell>, 2> const& versions)
{
    struct Places
    {
        CellPlaces count = {}, last = {};
    };
    std::unordered_map<std::string_view, Places> placesOfWords;
    for (const std::size_t version : {0, 1})
        for (std::size_t i = 0; i < versions[version].size(); ++i) {
            Places& places = placesOfWords[versions[version][i].words];
            ++places.count[version];
            places.last[version] = i;
        }
    // The best row of each length is the one that ends first in the first version.
    struct Link
    {
        CellPlaces places;
        std::size_t before; // in the links
    };
    std::vector<Link> links;
    std::vector<std::size_t> ends; // of the best rows, by their length
    for (VersionCell const& cell : versions[1]) {
        Places const& places = placesOfWords.at(cell.words);
        if (places.count != CellPlaces{1, 1})
            continue;
        const auto end = std::ranges::lower_bound(ends, places.last[0], {},
                                                  [&](std::size_t link) { return links[link].places[0]; });
        links.push_back({places.last, end == ends.begin() ? links.size() : end[-1]});
        if (end == ends.end())
            ends.push_back(links.size() - 1);
        else
            *end = links.size() - 1;
    }
    std::vector<CellPlaces> common(ends.size());
    std::size_t link = ends.empty() ? 0 : ends.back();
    for (CellPlaces& places : std::views::reverse(common)) {
        places = links[link].places;
        link = links[link].before;
    }
    return common;
}

// Cells that the second version alone has come beside those that the first has in their place.
class CellMerger
{
public:
    CellMerger(std::string const& ours, std::string const& theirs)
        : text(ours), versions{VersionCells(ours).cells, VersionCells(theirs).cells},
          added(versions[0].size() + 1)
    {}

    MergedNotebook merge()
    {
        CellPlaces start = {};
        std::vector<CellPlaces> common = cellsInCommon(versions);
        common.push_back({versions[0].size(), versions[1].size()});
        std::vector<Difference> differences;
        for (CellPlaces const& end : common) {
            differences.push_back(differenceBetween(start, end));
            start = {end[0] + 1, end[1] + 1};
        }
        for (auto const& [from, to] : differences)
            for (std::size_t i = from[0]; i < to[0]; ++i)
                ++withoutPartner[versions[0][i].words];
        for (Difference const& difference : differences)
            addCells(difference);
        const bool isOursAlone = std::ranges::any_of(withoutPartner | std::views::values, std::identity());
        MergedNotebook merged{joined(), hasAdded || isOursAlone};
        for (std::string_view const cell : added | std::views::join)
            merged.otherCells.emplace_back(cell);
        return merged;
    }

private:
    struct Difference
    {
        CellPlaces start, end;
    };
    Difference differenceBetween(CellPlaces start, CellPlaces end) const
    {
        auto const& [ours, theirs] = versions;
        const auto isLeft = [&] { return start[0] < end[0] && start[1] < end[1]; };
        for (; isLeft() && ours[start[0]].words == theirs[start[1]].words; ++start[0])
            ++start[1];
        for (; isLeft() && ours[end[0] - 1].words == theirs[end[1] - 1].words; --end[0])
            --end[1];
        return {start, end};
    }

    void addCells(Difference const& difference)
    {
        auto const& [start, end] = difference;
        const auto partBefore = [&](std::size_t version) {
            return start[version] > 0 ? versions[version][start[version] - 1].part : 0;
        };
        const int partsMore = partBefore(0) - partBefore(1);
        std::size_t place = start[0];
        for (std::size_t i = start[1]; i < end[1]; ++i) {
            VersionCell const& cell = versions[1][i];
            while (place < end[0] && versions[0][place].part <= cell.part + partsMore)
                ++place;
            if (const auto partner = withoutPartner.find(cell.words);
                partner != withoutPartner.end() && partner->second > 0) {
                --partner->second;
                continue;
            }
            if (cell.isDamaged && text.find(cell.text) != text.npos)
                continue;
            added[place].push_back(cell.text);
            hasAdded = true;
        }
    }

    std::string joined() const
    {
        constexpr std::string_view comma = ",\n\n";
        std::string merged;
        std::size_t done = 0;
        for (std::size_t i = 0; i < added.size(); ++i) {
            if (added[i].empty())
                continue;
            std::string_view const cell = versions[0][i > 0 ? i - 1 : 0].text;
            const std::size_t place = std::size_t(cell.data() - text.data()) + (i > 0 ? cell.size() : 0);
            merged.append(text, done, place - done);
            done = place;
            for (std::string_view const other : added[i])
                merged.append(i > 0 ? comma : "").append(other).append(i > 0 ? "" : comma);
        }
        return merged.append(text, done);
    }

    std::string const& text;
    std::array<std::vector<VersionCell>, 2> versions;
    std::unordered_map<std::string_view, int> withoutPartner; // of the first version, by their words
    std::vector<std::vector<std::string_view>> added;         // behind as many cells of the first version
    bool hasAdded = false;
};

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
bool addOptionsOf(std::string_view theirs, std::string& merged)
{
    std::string added;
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
    std::optional<Versions> versions = VersionReader(text).read();
    if (!versions ||
        !std::ranges::all_of(*versions, [](std::string const& version) { return IsNotebookText(version); }))
        return std::nullopt;
    std::ranges::stable_sort(*versions, {}, damageOf);
    MergedNotebook merged = {std::move(versions->front())};
    for (std::string const& other : *versions | std::views::drop(1)) {
        MergedNotebook next = CellMerger(merged.text, other).merge();
        next.hasBothVersions |= addOptionsOf(other, next.text) || merged.hasBothVersions;
        std::ranges::move(merged.otherCells, std::back_inserter(next.otherCells));
        merged = std::move(next);
    }
    return merged;
}
