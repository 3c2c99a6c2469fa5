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
//         BoxMetaclassRef options = arguments.readOptions();
//         ... makes the box ...
//     }
#pragma once

#include "Boxes/Box.h"
#include "Expressions/ErrorMessages.h"
#include "Expressions/LexicalInfo.h"

class SYParseStream;

// How an expression is read, and everything in it.
struct BoxReading
{
    // Any: that of the first box in the expression that has one.
    BoxContext context = BoxContext::Typeset;
    // A string that holds linear syntax becomes the boxes that it spells.
    bool readsLinearSyntax = true;
    // The class of the token before, and whether a string is open there: how a text is scanned depends on
    // them.
    LexicalInfo const* previous = LineStartLexInfo;
    bool isInString = false;
    int depth = 0; // of the rows around
};

// The next expression as a box. Null when the link holds none, or when somebody interrupted the reading: the
// link's error tells.
BoxSlot SynaptorReadBox(SYLink* link, BoxReading const& reading = {});
BoxSlot SynaptorReadBoxFromStream(SYParseStream& stream, BoxReading const& reading = {});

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

// The arguments of the expression that is being read.
class BoxArguments
{
public:
    BoxArguments(SYParseStream& stream, BoxTypeNumber type, int count, BoxReading const& reading)
        : stream_(stream), type_(type), left(count), reading_(reading)
    {}

    BoxTypeNumber type() const { return type_; }
    SYParseStream& stream() const { return stream_; }
    SYLink* link() const;
    BoxReading const& reading() const { return reading_; }
    // Still to be read. A reader that takes some from the link itself says so.
    int count() const { return left; }
    void skipped(int arguments) { left -= arguments; }

    // Each throws when the expression is not as expected.
    void require(int least, MessageNumber message = TextResource::MEArgumentCount) const;
    BoxSlot readBox();
    BoxSlot readBox(BoxReading const& childReading);
    ExprRef readExpr();
    // Whether the next argument is a rule: the arguments without a name are over.
    bool isAtOptions() const;
    // What is left as option rules over those of the type.
    BoxMetaclassRef readOptions(UnknownOptionReader* unknown = nullptr);
    // After reading from the link directly.
    void checkLink() const;

    template <class... Arguments>
    [[noreturn]] static void fail(MessageNumber message, Arguments const&... arguments)
    {
        throw ParseError{MakeConsoleMessageExpr(message, arguments...)};
    }

private:
    SYParseStream& stream_;
    BoxTypeNumber const type_;
    int left;
    BoxReading const& reading_;
};
