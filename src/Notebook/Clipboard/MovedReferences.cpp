#include "Notebook/Clipboard/MovedReferences.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/NamedFiles.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/WriteCell.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/CellTags.h"
#include "Notebook/CopyNotebook.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <functional>
#include <map>
#include <unordered_set>

namespace {

using NewTags = std::map<std::string, std::string>;

// What a cell of another notebook is called beside one that has the same tag. All that comes from there,
// together or one after the other, finds it by that.
std::string tagOfGuest(Notebook const& source, std::string const& tag)
{
    const std::string file = std::filesystem::path(source.filePath).stem().string();
    return tag + "-" + MakeStringExprFromUnicode(FromUTF8(file))->text();
}

bool isFromElsewhere(Clipboard const& copied, Notebook const& notebook)
{
    std::string const& file = copied.notebook().filePath;
    return !file.empty() && file != notebook.filePath;
}

std::string tagOfCopy(std::string const& tag, int number)
{
    return tag + "-" + std::to_string(number);
}

std::string freeTag(Notebook& notebook, Clipboard const& copied, std::string const& tag)
{
    const auto isFree = [&](std::string const& name) {
        return !FindTaggedCell(notebook, name) && !FindTaggedCell(copied.notebook(), name);
    };
    std::string free = isFromElsewhere(copied, notebook) ? tagOfGuest(copied.notebook(), tag) : tag;
    for (int number = 2; !isFree(free); ++number)
        free = tagOfCopy(tag, number);
    return free;
}

ExprRef contentOf(std::string_view cellText)
{
    return ExprRef(ParseStringToExpr(cellText)->part(1));
}

// The one that has the tag here is none that the source has by it. What two versions of one notebook call the
// same is the same, although somebody has changed it.
bool isAnotherCell(Notebook& notebook, Notebook const& copied, std::string const& tag)
{
    Notebook* const source = FindTaggedCell(notebook, tag) ? NotebookInFile(copied.filePath) : nullptr;
    if (!source || !FindTaggedCell(*source, tag))
        return false;
    int same = 0, others = 0;
    for (std::string const& shared : CollectCellTags(notebook))
        if (Cell* const there = FindTaggedCell(*source, shared)) {
            const bool isSame = contentOf(WriteCellText(*FindTaggedCell(notebook, shared))) ==
                                contentOf(WriteCellText(*there));
            if (isSame && shared == tag)
                return false;
            ++(isSame ? same : others);
        }
    return same <= others;
}

bool giveNewTags(Cell& cell, NewTags const& newTags)
{
    bool isChanged = false;
    for (auto const& [tag, newTag] : newTags)
        if (RemoveCellTags(cell, std::array{tag}))
            isChanged = AddCellTags(cell, std::array{newTag}) || isChanged;
    return isChanged;
}

void copyWithNewTags(Clipboard const& copied, NewTags const& newTags, Clipboard& renamed)
{
    renamed.setCopyOf(copied);
    for (Cell& cell : renamed.cells()) {
        if (!cell.textForm)
            if (std::string text = ReferToNewTags(WriteCellText(cell), newTags); !text.empty())
                SetTextOfCopy(cell, std::move(text));
        giveNewTags(cell, newTags);
    }
}

}

bool TakeWithFilesSeenFrom(std::string const& folder, Clipboard const& copied, Clipboard& moved)
{
    Notebook const& source = copied.notebook();
    if (NamesFilesAsSeenFrom(source, folder))
        return false;
    moved.setCopyOf(copied);
    bool isChanged = false;
    for (Cell& cell : moved.cells()) {
        std::string renamed =
            cell.textForm ? std::string()
                          : NameFilesFrom(folder, WriteCellText(cell),
                                          [&source](auto const& name) { return FileMeantBy(source, name); });
        if (renamed.empty())
            continue;
        SetTextOfCopy(cell, std::move(renamed));
        isChanged = true;
    }
    return isChanged;
}

bool TakeWithOwnTags(Notebook& notebook, std::vector<Cell*> const& replaced, Clipboard const& copied,
                     Clipboard& renamed)
{
    const std::unordered_set<Cell const*> leaving(replaced.begin(), replaced.end());
    const auto stays = [&](LiveRef<Cell> const& cell) { return !leaving.contains(&OutermostCell(*cell)); };
    NewTags newTags;
    for (Cell const& cell : copied.cells())
        for (std::string const& tag : cell.tags)
            if (std::ranges::any_of(notebook.tagIndex.cellsWith(notebook, tag), stays))
                newTags[tag] = freeTag(notebook, copied, tag);
    if (newTags.empty())
        return false;
    // More may follow from there.
    Notebook* const source =
        isFromElsewhere(copied, notebook) ? NotebookInFile(copied.notebook().filePath) : nullptr;
    std::set<std::string> referred;
    for (CellList const& cells : {std::cref<CellList>(notebook.cells), std::cref(copied.cells()),
                                  std::cref<CellList>(source ? source->cells : copied.cells())})
        for (Cell& cell : cells)
            if (!cell.textForm && !leaving.contains(&cell))
                referred.merge(TagsReferredTo(WriteCellText(cell)));
    // Others are only there to find cells that have something in common.
    std::erase_if(newTags, [&](auto const& change) { return !referred.contains(change.first); });
    if (newTags.empty())
        return false;
    copyWithNewTags(copied, newTags, renamed);
    return true;
}

bool TakeWithoutFalseReferences(Notebook& notebook, Clipboard const& copied, Clipboard& renamed)
{
    if (!isFromElsewhere(copied, notebook))
        return false;
    std::set<std::string> referred;
    for (Cell& cell : copied.cells())
        if (!cell.textForm)
            referred.merge(TagsReferredTo(WriteCellText(cell)));
    NewTags newTags;
    for (std::string const& tag : referred) {
        std::string guest = tagOfGuest(copied.notebook(), tag);
        const bool comesAlong = FindTaggedCell(copied.notebook(), tag);
        if (!comesAlong &&
            (FindTaggedCell(notebook, guest) || isAnotherCell(notebook, copied.notebook(), tag)))
            newTags[tag] = std::move(guest);
    }
    if (!newTags.empty())
        copyWithNewTags(copied, newTags, renamed);
    return !newTags.empty();
}

void PassTagsToCopies(Notebook& notebook, std::vector<Cell*> const& deleted, CellListEdit& edit)
{
    const std::unordered_set<Cell const*> leaving(deleted.begin(), deleted.end());
    const auto findOther = [&](std::string const& tag) -> Cell* {
        for (LiveRef<Cell> const& cell : notebook.tagIndex.cellsWith(notebook, tag))
            if (!leaving.contains(&OutermostCell(*cell)))
                return cell.get();
        return nullptr;
    };
    // Copies that were made at once have the same number, also where they refer to each other.
    const auto asInCopy = [&](Cell& cell, int number) {
        NewTags copies;
        for (Cell const* const one : deleted)
            for (std::string const& tag : one->tags)
                copies[tag] = tagOfCopy(tag, number);
        const std::string text = WriteCellText(cell), renamed = ReferToNewTags(text, copies);
        return contentOf(renamed.empty() ? text : renamed);
    };
    constexpr int mostCopies = 9;
    NewTags passed;
    for (Cell* const cell : deleted)
        for (std::string const& tag : cell->tags)
            for (int number = 2; number <= mostCopies && !findOther(tag); ++number)
                if (Cell* const copy = findOther(tagOfCopy(tag, number));
                    copy && asInCopy(*cell, number) == contentOf(WriteCellText(*copy))) {
                    passed[tagOfCopy(tag, number)] = tag;
                    break;
                }
    if (passed.empty())
        return;
    for (Cell& cell : notebook.cells) {
        if (leaving.contains(&cell) || cell.textForm)
            continue;
        if (const std::string text = ReferToNewTags(WriteCellText(cell), passed); !text.empty())
            edit.setContent(cell, contentOf(text).get());
        std::vector<std::string> before = cell.tags;
        if (giveNewTags(cell, passed))
            edit.tagsChanged(cell, std::move(before));
    }
}
