#include "Expressions/NotebookOutline.h"

#include "Expressions/Links/LinkProbes.h"
#include "Synaptor/Handles.h"

namespace {

class OutlineReader
{
public:
    OutlineReader(SYLink* link, OutlineActions& actions) : link(link), actions(actions) {}

    bool readNotebook()
    {
        int count = 0;
        return SYTestHead(link, "Notebook", &count) && (count == 0 || (count == 1 && readItems()));
    }

private:
    bool readItems()
    {
        int count = 0;
        if (!SYTestHead(link, "List", &count))
            return false;
        for (int i = 0; i < count; ++i)
            if (!readItem())
                return false;
        return true;
    }

    bool readItem()
    {
        int count = 0, groupCount = 0;
        if (!SYTestHead(link, "Cell", &count) || count == 0)
            return false;
        return PeekHead(link, "CellGroupData", &groupCount) ? readGroup(count - 1) : readCell(count);
    }

    bool readGroup(int ruleCount)
    {
        const int firstCell = cellCount;
        int count = 0;
        if (!SYTestHead(link, "CellGroupData", &count) || count != 2 || !readItems())
            return false;
        std::string openState;
        const int onLink = ruleCount + !readName(openState);
        const SYScopedMark mark(link);
        // A group without cells makes nothing.
        if (cellCount > firstCell)
            actions.closeGroup(firstCell, openState, link, ruleCount);
        return skipRead(mark, onLink);
    }

    bool readCell(int missing)
    {
        OutlineCell cell;
        if (missing < 5 || !readExtent(cell.position) || !readExtent(cell.length) ||
            !SYGetInteger(link, &cell.height))
            return false;
        missing -= 5;
        if (missing >= 5 && SYGetType(link) == SYTypeInteger) {
            cell.hasData = readExtent(cell.options) && readName(cell.dataHead) && readName(cell.dataName) &&
                           readName(cell.style);
            if (!cell.hasData)
                return false;
            missing -= 5;
        }
        if (missing > 0 && readName(cell.style))
            --missing;
        const SYScopedMark mark(link);
        if (!areRules(missing))
            return false;
        mark.seek();
        actions.makeCell(cell, link, missing);
        ++cellCount;
        return skipRead(mark, missing);
    }

    bool readExtent(OutlineCell::Extent& extent)
    {
        return SYGetLongInteger(link, &extent.characters) && SYGetLongInteger(link, &extent.lines);
    }

    bool readName(std::string& name)
    {
        const int type = SYGetType(link);
        SYLentText text;
        if ((type != SYTypeSymbol && type != SYTypeString) || !SYGetString0(link, text.receive(link)))
            return false;
        name = text.get();
        return true;
    }

    // Reads them. Anything else is no outline, and its numbers say nothing about cells.
    bool areRules(int count)
    {
        for (int i = 0, sides = 0; i < count; ++i) {
            const bool isRule = PeekHead(link, "Rule", &sides) || PeekHead(link, "RuleDelayed", &sides);
            if (!isRule || sides != 2 || !SYTransferExpression(nullptr, link))
                return false;
        }
        return true;
    }

    // Past what an action was given, however much of it was read.
    bool skipRead(SYScopedMark const& mark, int expressions)
    {
        SYClearError(link);
        return mark.seek(expressions);
    }

    SYLink* link;
    OutlineActions& actions;
    int cellCount = 0;
};

}

ParserStatus ParseNotebookOutline(TextStream* stream, ParserOffsets* offsets, ParseProgress progress,
                                  void* progressData, OutlineActions& actions)
{
    SYLink* opened = nullptr;
    const ParserStatus status =
        ParseTextStreamToLink(stream, ParseMode::Notebook | ParseMode::One | ParseMode::Progress, offsets,
                              progress, progressData, &opened);
    const SYLinkHandle link(opened);
    if (status != ParserStatus::Read)
        return status;
    return OutlineReader(link.get(), actions).readNotebook() ? status : ParserStatus::Unreadable;
}
