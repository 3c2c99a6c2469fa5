#include "Boxes/Writing/Statements.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Writing/BoxWriters.h"

#include <algorithm>

namespace {

struct Part
{
    Box const* box;
    int start;
};

bool endsStatement(Part const& part)
{
    return part.box->getLexicalClass() == InvisibleStatementLexicalClass;
}

bool isLineBreak(Part const& part)
{
    return endsStatement(part) || part.box->getLexicalClass() == NewlineLexicalClass;
}

bool isSpacing(Part const& part)
{
    return part.box->getLexicalClass()->type() == WhitespaceToken || BoxIsInsertedToken(part.box);
}

// Divides the content. Space at either end stands beside the row with the statements: that row is opened.
class StatementFinder
{
public:
    StatementFinder(Box const* content, bool isInput) : content(content), isInput(isInput)
    {
        if (content)
            parts.push_back({content, 0});
        innermost = content;
        while (std::ranges::none_of(parts, endsStatement) && openOnlyRow()) {
        }
    }

    Statements find()
    {
        if (std::ranges::none_of(parts, endsStatement)) {
            if (std::ranges::any_of(parts, [this](Part const& part) { return isWritten(part); }))
                found.all.push_back({{isInput ? innermost : content}, 0, content->characterCount});
            return std::move(found);
        }
        const std::span<Part const> all = parts;
        std::size_t first = 0;
        for (std::size_t i = 0; i < all.size(); ++i) {
            if (!isLineBreak(all[i]))
                continue;
            add(all.subspan(first, i - first));
            if (!isInput)
                found.all.push_back(
                    {{all[i].box}, all[i].start, all[i].start + all[i].box->characterCount, true});
            first = i + 1;
        }
        add(all.subspan(first));
        return std::move(found);
    }

private:
    // The only part that is no space; false when it is no row.
    bool openOnlyRow()
    {
        const auto isContent = [](Part const& part) { return !isSpacing(part); };
        const auto only = std::ranges::find_if(parts, isContent);
        if (only == parts.end() || std::any_of(only + 1, parts.end(), isContent))
            return false;
        Box const* box = only->box;
        std::vector<Box const*> kept;
        for (; isInput && box->is(BoxFlag::PassThrough) && box->child(0); box = box->child(0))
            if (!static_cast<SingleChildBox const*>(box)->isStrippedOnInput())
                kept.push_back(box);
        const bool isOpened = IsParsedRow(*box) && (isInput || CountOptionsToWrite(*box) == 0);
        if (!isOpened)
            return false;
        innermost = box;
        found.wrappers.insert(found.wrappers.end(), kept.begin(), kept.end());
        std::vector<Part> children;
        int place = only->start;
        for (BoxSlot const& child : box->children()) {
            children.push_back({child.get(), place});
            place += child->characterCount;
        }
        parts.insert(parts.erase(only), children.begin(), children.end());
        return true;
    }

    bool isWritten(Part const& part) const
    {
        return !(isInput ? BoxIsLexicalOperand(part.box) : BoxIsInsertedToken(part.box));
    }

    void add(std::span<Part const> line)
    {
        Statement statement;
        for (Part const& part : line)
            if (isWritten(part))
                statement.boxes.push_back(part.box);
        if (statement.boxes.empty())
            return;
        statement.start = line.front().start;
        statement.end = line.back().start + line.back().box->characterCount;
        found.all.push_back(std::move(statement));
    }

    Box const* const content;
    bool const isInput;
    Box const* innermost; // of the rows that were opened
    std::vector<Part> parts;
    Statements found;
};

}

Statements StoredStatements(BoxDataBox const& root)
{
    return StatementFinder(root.content(), false).find();
}

Statements InputStatements(BoxDataBox const& root)
{
    return StatementFinder(root.content(), true).find();
}
