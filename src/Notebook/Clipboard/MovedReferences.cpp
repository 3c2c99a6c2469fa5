#include "Notebook/Clipboard/MovedReferences.h"

#include "Files/NamedFiles.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/WriteCell.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellTags.h"
#include "Notebook/CopyNotebook.h"

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <unordered_set>

namespace {

std::string freeTag(Notebook& notebook, Notebook& other, std::string const& tag)
{
    for (int number = 2;; ++number) {
        std::string free = tag + "-" + std::to_string(number);
        if (!FindTaggedCell(notebook, free) && !FindTaggedCell(other, free))
            return free;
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
    for (cellRecord& cell : moved.cells()) {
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

bool TakeWithOwnTags(Notebook& notebook, std::vector<cellRecord*> const& replaced, Clipboard const& copied,
                     Clipboard& renamed)
{
    const std::unordered_set<cellRecord const*> leaving(replaced.begin(), replaced.end());
    const auto stays = [&](LiveRef<cellRecord> const& cell) {
        return !leaving.contains(&OutermostCell(*cell));
    };
    std::map<std::string, std::string> newTags;
    for (cellRecord const& cell : copied.cells())
        for (std::string const& tag : cell.tags)
            if (std::ranges::any_of(notebook.tagIndex.cellsWith(notebook, tag), stays))
                newTags[tag] = freeTag(notebook, copied.notebook(), tag);
    if (newTags.empty())
        return false;
    std::set<std::string> referred;
    for (CellList const& cells : {std::cref<CellList>(notebook.cells), std::cref(copied.cells())})
        for (cellRecord& cell : cells)
            if (!cell.textForm && !leaving.contains(&cell))
                referred.merge(TagsReferredTo(WriteCellText(cell)));
    // Others are only there to find cells that have something in common.
    std::erase_if(newTags, [&](auto const& change) { return !referred.contains(change.first); });
    if (newTags.empty())
        return false;
    renamed.setCopyOf(copied);
    for (cellRecord& cell : renamed.cells()) {
        if (!cell.textForm)
            if (std::string text = ReferToNewTags(WriteCellText(cell), newTags); !text.empty())
                SetTextOfCopy(cell, std::move(text));
        for (auto const& [tag, newTag] : newTags)
            if (CellRemoveTags(cell, std::array{tag}))
                CellAddTags(cell, std::array{newTag});
    }
    return true;
}
