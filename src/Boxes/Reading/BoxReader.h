// Box expressions on a link become boxes. A bad expression never stops the reading of what is around it: in
// its place stands an error box that keeps it.
//
// A type whose arguments are its children and option rules needs nothing here. Any other has a reader of its
// own, which takes the arguments in their order; what throws ends it, and the expression becomes an error
// box:
//
//     BoxSlot TagBox::read(BoxArguments& arguments)
//     {
//         arguments.require(2);
//         BoxSlot content = arguments.readBox();
//         ExprRef tag = arguments.readExpr();
//         BoxOptionsRef options = arguments.readOptions();
//         ... makes the box ...
//     }
#pragma once

#include "Boxes/Box.h"
#include "Expressions/ErrorMessages.h"
#include "Expressions/LexicalClass.h"

class SYScopedMark;

// How an expression is read, and everything in it.
struct BoxReading
{
    // Any: that of the first box in the expression that has one.
    BoxContext context = BoxContext::Typeset;
    // A string that holds linear syntax becomes the boxes that it spells.
    bool readsLinearSyntax = true;
    // The class of the token before, and whether a string is open there: how a text is scanned depends on
    // them.
    LexicalClass const* previous = LineStartLexicalClass;
    bool isInString = false;
    int depth = 0; // of the rows around

    // For what a box holds.
    BoxReading ofContent() const
    {
        BoxReading inside = *this;
        ++inside.depth;
        inside.isInString = false;
        return inside;
    }
};

// The next expression as a box. Null when the link holds none, or when somebody interrupted the reading: the
// link's error tells.
BoxSlot ReadBoxFromLink(SYLink* link, BoxReading const& reading = {});

// Why an expression is no box of its type; the error box shows it.
struct ParseError
{
    ErrorMessage message;
};

// Takes the option rules that a type does not have.
class UnknownOptionReader
{
public:
    // The link stands before the rule. False leaves the rule to the box's list of errors.
    virtual bool acceptUnknownOptionRule(SYLink* link) = 0;

protected:
    ~UnknownOptionReader() = default;
};

// The arguments of the expression that is being read, or the elements of a list among them:
//
//     BoxArguments rows = arguments.openList(TextResource::MEGridBoxNotList);
//     while (rows.count() > 0) {
//         BoxArguments row = rows.openList(TextResource::MEGridBoxNotList);
//         while (row.count() > 0)
//             items.push_back(row.readBox());
//     }
class BoxArguments
{
public:
    // Of a function of that many, whose head has been read.
    BoxArguments(SYLink* link, SYScopedMark const& start, BoxType const& type, int count,
                 BoxReading const& reading)
        : link_(link), start(start), type_(type), reading_(reading), left(count)
    {}

    BoxType const& type() const { return type_; }
    SYLink* link() const { return link_; }
    BoxReading const& reading() const { return reading_; }
    // Still to be read. Who takes some from the link directly says so, and then asks for its error.
    int count() const { return left; }
    void skip(int arguments) { left -= arguments; }
    void checkLink() const;

    // Each throws a ParseError when the expression is not as expected.
    void require(int least) const;
    BoxSlot readBox() { return readBox(reading_); }
    BoxSlot readBox(BoxReading const& childReading);
    ExprRef readExpr();
    BoxArguments openList(MessageNumber otherwise);
    // For a type that has no further arguments.
    void requireOnlyRules() const;
    // What is left as option rules over those of the type.
    BoxOptionsRef readOptions(UnknownOptionReader* unknown = nullptr);
    // Whether the next argument is a rule: those without a name are over.
    bool isAtRule() const;
    // The box's expression with its head, from its start.
    ExprRef readAll();

    template <class... Arguments>
    [[noreturn]] static void fail(MessageNumber message, Arguments const&... arguments)
    {
        throw ParseError{MakeConsoleMessage(message, arguments...)};
    }

private:
    SYLink* const link_;
    SYScopedMark const& start;
    BoxType const& type_;
    BoxReading const& reading_;
    int left;
};

// What stands for an expression that could not be read: an error box that holds it, read again from its
// start.
BoxSlot ReadErrorBoxFromLink(SYLink* link, SYScopedMark const& start, ErrorMessage const& message);
// With what the link's error says.
BoxSlot ReadErrorBoxFromLink(SYLink* link, SYScopedMark const& start);
