// RowBox[{box, ...}]: the kernel and files hold rows already divided into operators and operands, but leave
// out what is invisible between two operands.
#include "Boxes/BoxMakers.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Editing/Syntax/Parse.h"
#include "Foundation/TextResourceNames.h"

#include <array>
#include <memory_resource>
#include <vector>

namespace {

// A comment that stands there as one text, which is not tokenized yet.
bool isCommentText(Box const& box)
{
    std::u16string_view text = box.characters();
    if (text.size() <= 5)
        return false;
    text.remove_prefix(text[1] == RawBlank ? 2 : 1);
    return text.starts_with(u"(*");
}

class RowChildren
{
public:
    RowChildren(BoxReading const& row, int count) : reading(row), allowsNewline(row.depth > 0)
    {
        children.reserve(std::size_t(count));
        // A file name, or the rest of a line, may be the first factor of a product.
        if (reading.previous->scanMode == LexicalScan::Token)
            reading.previous = LineStartLexicalClass;
        reading.isInString = false;
        ++reading.depth;
    }

    // How the next one is read.
    BoxReading const& nextReading() const { return reading; }
    void add(BoxSlot box);
    BoxSlot makeRow(BoxOptionsRef options);

private:
    void connect(Box const& next, LexicalClass const* lexicalClass);

    // Most rows are short.
    std::array<std::byte, 128> room;
    std::pmr::monotonic_buffer_resource memory{room.data(), room.size()};
    std::pmr::vector<BoxSlot> children{&memory};
    BoxReading reading;
    bool const allowsNewline;
    LexicalClass const *firstClass = nullptr, *lastClass = nullptr;
    Box const* lastSignificant = nullptr;
    // What the parser would divide in another way.
    bool holdsSpecial = false;
};

void RowChildren::add(BoxSlot box)
{
    LexicalClass const* lexicalClass = box->getLexicalClass();
    if (lexicalClass == DefaultLexicalClass && isCommentText(*box))
        lexicalClass = WhitespaceLexicalClass;
    // Brackets of products have a row of their own.
    if (lexicalClass == OpenParenLexicalClass && lastSignificant && IsFunction(*lastSignificant)) {
        lexicalClass = CallParenLexicalClass;
        SetLexicalClass(box, lexicalClass);
    }
    holdsSpecial |= lexicalClass == NewlineLexicalClass || lexicalClass == InvisibleNewlineLexicalClass ||
                    lexicalClass == ImplicitOperandLexicalClass;
    if (lastSignificant && !reading.isInString)
        connect(*box, lexicalClass);
    if (lexicalClass->type() != WhitespaceToken) {
        reading.previous = lexicalClass;
        lastSignificant = box.get();
    }
    if (lexicalClass->type() == MatchfixToken)
        reading.isInString = !reading.isInString;
    if (children.empty())
        firstClass = lexicalClass;
    lastClass = lexicalClass;
    children.push_back(std::move(box));
}

// Puts the operator between two operands that nothing connects.
void RowChildren::connect(Box const& next, LexicalClass const* lexicalClass)
{
    BoxSlot nothing;
    BoxSlot& between = children.back().get() == lastSignificant ? nothing : children.back();
    if (BoxSlot connection = JuxtapositionOperator(lastSignificant, reading.previous, between, next,
                                                   lexicalClass, allowsNewline))
        children.push_back(std::move(connection));
}

BoxSlot RowChildren::makeRow(BoxOptionsRef options)
{
    if (children.size() > 1) {
        const bool hasSameEnds =
            children.size() > 2 && children.front()->characters() == children.back()->characters();
        // Most tokens have one form only.
        if (firstClass->next) {
            if (hasSameEnds || firstClass->type() == InfixToken) // nothing stands before the bar of |ψ>
                SetLexicalClassToPartner(children.front(), MatchfixToken);
            SetLexicalClassToPartner(children.front(), PrefixToken);
            SetLexicalClassToPartner(children.front(), OpeningToken); // of a list: nothing is called there
        }
        if (lastClass->next) {
            if (hasSameEnds)
                SetLexicalClassToPartner(children.back(), MatchfixToken);
            SetLexicalClassToPartner(children.back(), PostfixToken);
        }
        holdsSpecial |= firstClass->type() == WhitespaceToken || lastClass->type() == WhitespaceToken;
    }
    BoxSlot row = children.empty() ? MakeEmptyOperand()
                                   : CreateBox(BoxTypeNumber::RowBox, children, std::move(options));
    if (children.empty() || (holdsSpecial && row->is(BoxFlag::Row)))
        row->set(BoxMark::NeedsReparse);
    return row;
}

}

BoxSlot RowBox::read(BoxArguments& arguments)
{
    BoxArguments elements = arguments.openList(TextResource::MERowBoxNotList);
    RowChildren row(arguments.reading(), elements.count());
    while (elements.count() > 0)
        row.add(elements.readBox(row.nextReading()));
    return row.makeRow(arguments.readOptions());
}
