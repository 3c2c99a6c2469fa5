// Reads one expression off a link.
#pragma once

#include "Expressions/LinkExpr.h"
#include "Expressions/Links/AtomCache.h"
#include "Synaptor/Tokens/TokenRuns.h"

#include <vector>

class PlainExprReader;

// Functions that wait for parts stand on a stack. The numbers of lists are gathered side by side, whatever
// the depth of the lists, and become one array without an object for each.
class ExprReader
{
public:
    // Numbers of `plainParts` among the tokens stand for its expressions.
    ExprReader(SYLink* link, SubExpressionConstructor* constructor, PlainExprReader* plainParts = nullptr);
    ~ExprReader();
    ExprReader(ExprReader const&) = delete;
    ExprReader& operator=(ExprReader const&) = delete;

    // Null when there is none or it is damaged; then the link's error says why.
    ExprRef read();

    // What the link's reader of short tokens calls.
    bool isDone() const { return depth == 0 && frame->missing == 0; }
    bool openFunction(int argumentCount);
    void takeText(TokenKind kind, std::string_view text);
    void takeInteger(std::int64_t value);
    void takeReal(double value);

private:
    // What a list may still become.
    enum class Elements : std::uint8_t
    {
        None,
        Numbers,
        Mixed
    };
    struct Frame
    {
        std::size_t firstPart; // the head, in `parts`
        int missing;           // parts to come, the head included
        bool isAtHead;
        Elements elements;
        // Of a list that holds only numbers so far, or arrays of numbers of one shape:
        PackedElement type;
        int count;
        std::size_t firstNumber;    // in `reals` or `integers`
        std::size_t firstDimension; // of an element's shape, the last dimension first
    };

    bool readToken();
    bool constructFunction(char const* head);

    void addSymbol(ExprObject const* symbol);
    void add(ExprObject const* part);
    void add(ExprRef part) { add(atoms.hold(std::move(part))); }
    void place(ExprObject const* part);
    void push(ExprObject const* part);
    void holdParts();
    void finishFunctions();
    void finishFunction(Frame const& finished);
    void finishArray(Frame const& finished);
    ExprObject const* makeNormalForm(std::span<ExprObject const* const> ownParts);

    bool takePlainPart(double number);
    bool takesNumber(PackedElement type);
    void addArray(SYPackedArray const& array);
    bool joinOuterList(Frame const& inner);
    void unpack();
    ExprRef arrayAt(PackedElement type, std::size_t place, std::span<int const> reversedShape) const;
    void dropNumbers(Frame const& frame);

    SYLink* const link;
    SubExpressionConstructor* const constructor;
    PlainExprReader* const plainParts;
    std::vector<Frame> frames; // the first one waits for the whole expression
    std::size_t depth = 0;
    Frame* frame; // the innermost, frames[depth]
    // Room for them. Functions from `firstUnheld` on may be borrowed, or new and without any reference.
    std::vector<ExprObject const*> parts;
    std::size_t partCount = 0;
    std::size_t firstUnheld = 0;
    AtomCache atoms;
    std::vector<double> reals;
    std::vector<int> integers;
    std::vector<int> shapes;
};
