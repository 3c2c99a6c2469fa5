// Reads expression text: one pass over the characters that writes tokens. Brackets and operators that wait
// for their last operand stand on stacks of their own, so nesting costs no recursion.
#pragma once

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/Text/ExpressionCharacters.h"
#include "Expressions/Text/PlainExprReader.h"
#include "Expressions/Text/TokenOutput.h"

#include <algorithm>

class TextParser
{
public:
    // TextPadding bytes behind the text must be readable, the first of them 0. With `isCut` there is more
    // text, which this one does not hold.
    TextParser(std::string_view text, ParseMode modes, bool isCut = false);

    void setProgress(ParseProgress callback, void* data);
    // Plain parts of the text become expressions at once, and numbers of this reader stand for them among the
    // tokens.
    void readPlainPartsWith(PlainExprReader* reader) { plainParts = reader; }
    // From here on a backslash before a line end is a blank. Otherwise the parse ends there, and the text
    // must be read again with its lines joined.
    void takeJoinsForBlanks() { joinsAreBlanks = true; }
    ParserStatus parse();

    // Whether the parse came to the end of a text that is cut: then its result means nothing. An error close
    // to the end may come from a token that the cut divides.
    bool needsMoreText() const
    {
        constexpr std::ptrdiff_t longestCutToken = 128;
        const bool hasFailed = status == ParserStatus::SyntaxError;
        return isCut && (hasMetEnd || (hasFailed && end() - (error.data() + error.size()) < longestCutToken));
    }
    bool needsJoinedLines() const { return hasMetJoin; }
    // Behind the last token taken.
    std::size_t position() const { return std::size_t(stopped - text.data()); }
    std::string_view errorText() const { return error; }
    TokenOutput& tokens() { return output; }

private:
    using Place = TokenOutput::Place;

    enum class Bracket : std::uint8_t
    {
        Call,       // its function is written already, with a place for the count
        Everything, // the text itself
        Group,
        CallOfOperand, // its function must be put in front of the operand
        Part
    };
    struct Frame
    {
        Place start; // where the operand begins that the bracket makes
        char const* opening;
        int commas;
        int levels;    // of functions inside, so far
        int operators; // that wait for an operand inside
        Bracket bracket;
        char closing;

        bool isPlain() const { return (operators | int(bracket)) == 0; }
    };
    struct PendingOperator
    {
        OperatorToken const* token;
        LexicalClass const* info;
        char const* position;
        Place left; // where its first operand begins
        int operands;
        int levels;
        bool continuesChain; // of comparisons
        int precedence = 0;  // how tightly it holds what stands behind it
        int nesting = 0;     // how many wait around it; a chain counts once
    };
    // Where reading and writing stand, and where the last operand begins. Kept in registers on the way
    // through the commonest tokens.
    struct Cursor
    {
        char const* text;
        char* out;
        char* operand;
    };
    enum class Step
    {
        Operand,
        Operator,
        End
    };

    bool begin(Cursor& cursor);
    void readTokens(Cursor cursor);
    bool readShortString(Cursor& cursor);
    bool readShortName(Cursor& cursor);
    bool readListOpening(Cursor& cursor);
    bool readPlainClosing(Cursor& cursor);
    bool readPlainParts(Cursor& cursor);
    void putPlainPart(Cursor& cursor, std::size_t part);
    template <Step (TextParser::*read)(char const*&)>
    Step readOther(Cursor& cursor);
    Frame& innermost() { return frames[depth]; }
    Frame const& innermost() const { return frames[depth]; }
    void open(Bracket bracket, Place start, char const* opening, char closing)
    {
        if (++depth == frames.size()) [[unlikely]]
            frames.resize(2 * depth);
        frames[depth] = {start, opening, 0, 0, 0, bracket, closing};
    }
    bool isTooDeep() const { return depth >= MaxExpressionDepth; }
    void close(int arguments);
    // The operand that begins there is a function, which those around it hold.
    void finishFunction(Place start, int levels)
    {
        composite = start;
        compositeLevels = levels;
        innermost().levels = std::max(innermost().levels, levels);
    }

    // What is rarer. Each stands at a token, reads it, and says what comes next.
    Step readOperand(char const*& at);
    Step readOperatorOperand(char const*& at, std::string_view spelling, int length);
    Step readMissingOperand(char const*& at);
    Step readString(char const*& at);
    Step readLinearSyntax(char const*& at);
    Step readNumber(char const*& at);
    Step readName(char const*& at);
    Step readPattern(char const*& at, std::string name);
    Step readSlot(char const*& at);

    Step readOperator(char const*& at);
    Step readSpelledOperator(char const*& at, std::string_view spelling, int length);
    Step readInfix(char const* at, OperatorToken const& token, LexicalClass const* info);
    Step readProduct(char const* at);
    Step readPostfix(std::string_view spelling, OperatorToken const& token, LexicalClass const* info);
    Step readComma(char const*& at);
    Step readClose(char const*& at, int arguments);
    Step readEnd(char const* at, int arguments);
    Step readOpenBehindOperand(char const*& at);
    Step finishExpression(char const*& at);

    bool skipBlank(char const*& at);
    bool skipComment(char const*& at);
    std::string_view scanName(char const*& at);
    [[nodiscard]] bool putNumber(std::string_view number);
    bool joinsLines(char const* at) const;
    Step readJoin(char const*& at, Step next);

    // Operators that wait for their last operand.
    bool isWaitingForNothing() const { return innermost().operators == 0; }
    void popOperators(std::size_t count)
    {
        operators.resize(operators.size() - count);
        innermost().operators -= int(count);
    }
    bool isBehindSemicolon() const;
    Step pushOperator(PendingOperator const& pending);
    void reduceFor(OperatorToken const& token, LexicalClass const* info);
    void reduceAll();
    void reduceLast();
    void applyPrefix(PendingOperator const& pending);
    void applyInfix(PendingOperator const& pending);
    void applyComparisons(std::size_t first);
    bool isNumber() const;
    void negateNumber();
    int levelsOfOperand() const { return composite == operandStart ? compositeLevels : 0; }
    void finishOperator(Place start, int levels, char const* position);

    // Both are places in the text.
    Step fail(char const* first, char const* last);
    Step failAt(char const* at) { return fail(at, at + 1); }
    char const* end() const { return text.data() + text.size(); }
    // Outside of all brackets a line end may end an expression.
    bool endsAtLineEnd() const { return depth == 0 && !(modes & ParseMode::All); }
    bool reportProgress(char const* at);

    std::string_view const text;
    ParseMode const modes;
    bool const isCut;
    bool hasMetEnd = false;
    bool hasMetJoin = false;
    bool joinsAreBlanks = false;
    char const* stopped;
    std::string_view error;
    ParserStatus status = ParserStatus::Read;

    ParseProgress progress = nullptr;
    void* progressData = nullptr;
    char const* checkpoint; // where the progress callback is due
    std::size_t progressStep = 0;

    PlainExprReader* plainParts = nullptr;
    TokenOutput output;
    // The brackets that are open; the innermost is frames[depth].
    std::vector<Frame> frames;
    std::size_t depth = 0;
    std::vector<PendingOperator> operators;
    // The operand read last, and the last one that is a function, with its levels.
    Place operandStart = 0;
    Place composite = ~Place(0);
    int compositeLevels = 0;
    std::size_t copied = 0; // what chains of comparisons write twice
    std::string name;
    std::u16string characters;
    std::string bytes;
};
