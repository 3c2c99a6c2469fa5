#include "Expressions/WriteExpr.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"
#include "Expressions/Objects/ExprClasses.h"
#include "Expressions/SymbolContexts.h"
#include "Expressions/Text/OperatorForms.h"
#include "Expressions/Text/TextGatherer.h"
#include "Foundation/Assertions.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Hash.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/String.h"

#include <algorithm>
#include <array>

namespace {

constexpr int insideBrackets = 1000; // and above
constexpr int precedenceOfSign = 600;
// Of what is called, or has its parts taken: atoms, calls and parts only.
constexpr int precedenceOfObject = insideBrackets;

// The place of an operand. Behind an infix operator a negative number stands in parentheses.
enum class Side
{
    Left,
    Right
};

// A small function may stand across two cache lines.
void prefetch(ExprObject const* expression)
{
    __builtin_prefetch(expression);
    __builtin_prefetch(reinterpret_cast<char const*>(expression) + 48);
}

class ExprWriter
{
public:
    explicit ExprWriter(TextStream* stream) : text(stream), contexts(GetTextStreamContexts(stream)) {}

    // In parentheses when it binds less tightly than this.
    void write(ExprObject const* expression, int leastPrecedence = 0, Side side = Side::Left);

private:
    void writeSymbol(TextExpr const* symbol);
    void writeString(TextExpr const* string);
    void writeUnit(std::string_view number);

    void writeFunction(FunctionExpr const* function, int leastPrecedence);
    void writeOtherFunction(FunctionExpr const* function, int leastPrecedence);
    bool writeSpecialForm(FunctionExpr const* function, int leastPrecedence);
    void writeCall(FunctionExpr const* function);
    void writeOperator(FunctionExpr const* function, OperatorForm const& form);
    void writePrefix(std::string_view spelling, int precedence, ExprObject const* operand);
    void writePostfix(OperatorForm const& form, ExprObject const* operand);
    void writeInfix(std::span<ExprObject const* const> operands, OperatorForm const& form);
    void writeNextTerm(ExprObject const* term, int leastPrecedence);

    void writePacked(PackedArrayExpr const* array, std::size_t level, std::size_t& element);
    void writeSparse(ExprObject const* array);
    void writeIntegers(std::span<int const> values);

    template <class WriteContent>
    [[gnu::always_inline]] void inBrackets(std::string_view opening, std::string_view closing,
                                           WriteContent writeContent)
    {
        text.put(opening);
        text.advance(1);
        writeContent();
        text.advance(-1);
        text.put(closing);
    }
    void writeArguments(std::span<ExprObject const* const> arguments);

    bool isWrittenAsCall(ExprObject const* head);

    TextGatherer text;
    ExprObject const* const contexts;
    ExprObject const* const list = BuiltinSymbol(Symbol::List);
    // Symbols that were found to have no operator, each at a place that its address names.
    std::array<ExprObject const*, 64> called{};
};

// What a Times[-1, x] takes the sign of. A number would keep the sign for itself.
ExprObject const* negatedOperand(ExprObject const* expression)
{
    if (!expression->isCallOf(Symbol::Times, 2) || !expression->part(1)->isMachineInteger() ||
        expression->part(1)->integerValue() != -1 || expression->part(2)->isNumber())
        return nullptr;
    return expression->part(2);
}

// Whether the text begins with an operator, which must not grow together with one in front of it.
bool beginsWithOperator(ExprObject const* expression, int leastPrecedence)
{
    while (expression->isCall()) {
        if (negatedOperand(expression))
            return leastPrecedence <= precedenceOfSign;
        const OperatorForm form = FindOperatorForm(expression->head(), expression->length());
        if (form.place == OperatorPlace::None || form.precedence < leastPrecedence)
            return false;
        if (form.place == OperatorPlace::Prefix)
            return true;
        leastPrecedence = form.precedence;
        expression = expression->part(1);
    }
    return false;
}

void ExprWriter::write(ExprObject const* expression, int leastPrecedence, Side side)
{
    switch (expression->kind()) {
    case ExprKind::Symbol:
        writeSymbol(AsText(expression));
        break;
    case ExprKind::String:
        writeString(AsText(expression));
        break;
    case ExprKind::Function:
        writeFunction(AsFunction(expression), leastPrecedence);
        break;
    case ExprKind::PackedArray: {
        std::size_t element = 0;
        writePacked(AsPacked(expression), 0, element);
        break;
    }
    case ExprKind::SparseArray:
        writeSparse(expression);
        break;
    default:
        char buffer[LongestMachineNumber];
        const std::string_view number = WriteNumber(expression, buffer);
        if (number.starts_with('-') && (side == Side::Right || leastPrecedence > precedenceOfSign))
            inBrackets("(", ")", [&] { writeUnit(number); });
        else
            writeUnit(number);
    }
}

[[gnu::always_inline]] inline void ExprWriter::writeSymbol(TextExpr const* symbol)
{
    char const* const name = contexts ? StripContextPrefix(contexts, symbol->text()) : symbol->text();
    if (symbol->isPlain())
        text.put(symbol->view().substr(std::size_t(name - symbol->text())));
    else
        WriteLinkTextToTextStream(text.flushed(), name);
}

[[gnu::always_inline]] inline void ExprWriter::writeString(TextExpr const* string)
{
    if (!string->isPlain() || !text.putQuoted(string->view()))
        WriteQuotedLinkTextToTextStream(text.flushed(), string->text());
}

// A line may be broken inside a long number, but not inside a short one.
void ExprWriter::writeUnit(std::string_view number)
{
    constexpr std::size_t longestUnit = 40;
    if (number.size() <= longestUnit) {
        text.putUnit(number);
        return;
    }
    TextStream* const stream = text.flushed();
    const bool mode = SetTextStreamUnitMode(stream, true);
    WriteStringToTextStream(stream, number);
    SetTextStreamUnitMode(stream, mode);
}

// Boxes are lists and calls of strings, which take the short way.
void ExprWriter::writeArguments(std::span<ExprObject const* const> arguments)
{
    constexpr std::size_t fetchedAhead = 8;
    for (ExprObject const* argument : arguments.first(std::min(arguments.size(), fetchedAhead)))
        prefetch(argument);
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        if (i + fetchedAhead < arguments.size())
            prefetch(arguments[i + fetchedAhead]);
        if (i > 0)
            text.put(", ");
        if (arguments[i]->isString())
            writeString(AsText(arguments[i]));
        else if (arguments[i]->kind() == ExprKind::Function)
            writeFunction(AsFunction(arguments[i]), 0);
        else
            write(arguments[i]);
    }
}

[[gnu::always_inline]] inline void ExprWriter::writeFunction(FunctionExpr const* function,
                                                             int leastPrecedence)
{
    ExprObject const* const head = function->parts()[0];
    if (head == list)
        return inBrackets("{", "}", [&] { writeArguments(function->arguments()); });
    if (!isWrittenAsCall(head))
        return writeOtherFunction(function, leastPrecedence);
    writeSymbol(AsText(head));
    ExprObject const* const last = function->parts().back();
    const bool holdsOneList =
        function->count() == 1 && last->isCall() && AsFunction(last)->parts()[0] == list;
    inBrackets("[", "]", [&] {
        if (holdsOneList)
            inBrackets("{", "}", [&] { writeArguments(AsFunction(last)->arguments()); });
        else
            writeArguments(function->arguments());
    });
}

void ExprWriter::writeOtherFunction(FunctionExpr const* function, int leastPrecedence)
{
    if (writeSpecialForm(function, leastPrecedence))
        return;
    const OperatorForm form = FindOperatorForm(function->parts()[0], function->count());
    if (form.place == OperatorPlace::None)
        writeCall(function);
    else if (form.precedence < leastPrecedence)
        inBrackets("(", ")", [&] { writeOperator(function, form); });
    else
        writeOperator(function, form);
}

// Most heads that come one after the other are the same few names.
[[gnu::always_inline]] inline bool ExprWriter::isWrittenAsCall(ExprObject const* head)
{
    ExprObject const*& known = called[HashAddress(head) % called.size()];
    if (head == known)
        return true;
    if (!head->isSymbol() || head == BuiltinSymbol(Symbol::Slot) || head == BuiltinSymbol(Symbol::Part) ||
        HasOperatorForm(head))
        return false;
    known = head;
    return true;
}

// Slots, parts and signs.
bool ExprWriter::writeSpecialForm(FunctionExpr const* function, int leastPrecedence)
{
    ExprObject const* const head = function->parts()[0];
    const auto arguments = function->arguments();
    const bool isNumbered =
        arguments.size() == 1 && arguments[0]->isMachineInteger() && arguments[0]->integerValue() >= 0;
    if (head == BuiltinSymbol(Symbol::Slot) && isNumbered) {
        const int slot = arguments[0]->integerValue();
        text.put(slot == 1 ? "#" : "#" + std::to_string(slot));
        return true;
    }
    if ((isNumbered || arguments.empty()) && head->isString() && std::string_view(head->text()) == "##") {
        text.put(isNumbered ? "##" + std::to_string(arguments[0]->integerValue()) : "##");
        return true;
    }
    if (head == BuiltinSymbol(Symbol::Part) && arguments.size() >= 2) {
        write(arguments[0], precedenceOfObject);
        inBrackets("[[", "]]", [&] { writeArguments(arguments.subspan(1)); });
        return true;
    }
    ExprObject const* const operand = negatedOperand(function);
    if (!operand)
        return false;
    if (precedenceOfSign < leastPrecedence)
        inBrackets("(", ")", [&] { writePrefix("-", precedenceOfSign, operand); });
    else
        writePrefix("-", precedenceOfSign, operand);
    return true;
}

void ExprWriter::writeCall(FunctionExpr const* function)
{
    write(function->parts()[0], precedenceOfObject);
    inBrackets("[", "]", [&] { writeArguments(function->arguments()); });
}

void ExprWriter::writeOperator(FunctionExpr const* function, OperatorForm const& form)
{
    if (form.place == OperatorPlace::Prefix)
        writePrefix(form.text, form.precedence, function->arguments()[0]);
    else if (form.place == OperatorPlace::Postfix)
        writePostfix(form, function->arguments()[0]);
    else
        writeInfix(function->arguments(), form);
}

void ExprWriter::writePrefix(std::string_view spelling, int precedence, ExprObject const* operand)
{
    text.put(spelling);
    if (beginsWithOperator(operand, precedence + 1))
        text.put(" ");
    write(operand, precedence + 1, Side::Right);
}

void ExprWriter::writePostfix(OperatorForm const& form, ExprObject const* operand)
{
    write(operand, form.precedence + 1);
    // A point belongs to the number before it.
    if (operand->isNumber())
        text.put(" ");
    text.put(form.text);
}

void ExprWriter::writeInfix(std::span<ExprObject const* const> operands, OperatorForm const& form)
{
    const bool groupsLeft = form.group == LexicalGroup::Left;
    const bool groupsRight = form.group == LexicalGroup::Right || form.group == LexicalGroup::ChainsWithSet;
    write(operands[0], form.precedence + !groupsLeft);
    for (std::size_t i = 1; i < operands.size(); ++i) {
        ExprObject const* const operand = operands[i];
        if (form.text == "+") {
            writeNextTerm(operand, form.precedence + 1);
            continue;
        }
        if (form.hasSpaceBefore)
            text.put(" ");
        text.put(form.text);
        if (form.text == ";" && i + 1 == operands.size() && operand == BuiltinSymbol(Symbol::Null))
            return;
        if (form.hasSpaceAfter)
            text.put(" ");
        write(operand, form.precedence + !groupsRight, Side::Right);
    }
}

void ExprWriter::writeNextTerm(ExprObject const* term, int leastPrecedence)
{
    char buffer[LongestMachineNumber];
    const std::string_view number = term->isNumber() ? WriteNumber(term, buffer) : std::string_view();
    if (number.starts_with('-')) {
        text.put(" - ");
        writeUnit(number.substr(1));
    } else if (ExprObject const* const operand = negatedOperand(term)) {
        text.put(" - ");
        write(operand, leastPrecedence, Side::Right);
    } else {
        text.put(" + ");
        write(term, leastPrecedence, Side::Right);
    }
}

void ExprWriter::writePacked(PackedArrayExpr const* array, std::size_t level, std::size_t& element)
{
    inBrackets("{", "}", [&] {
        for (int i = 0; i < array->dimensions()[level]; ++i) {
            if (i > 0)
                text.put(", ");
            if (level + 1 < array->dimensions().size()) {
                writePacked(array, level + 1, element);
                continue;
            }
            char buffer[LongestMachineNumber];
            const double value = array->realAt(element++);
            writeUnit(array->type() == PackedElement::Real ? WriteMachineReal(value, buffer)
                                                           : WriteMachineInteger(int(value), buffer));
        }
    });
}

// SparseArray[Automatic, dimensions, default, {position -> value, …}]
void ExprWriter::writeSparse(ExprObject const* array)
{
    const std::vector<int> positions = array->storedPositions();
    ExprObject const* const values = array->storedEntries();
    const std::size_t rank = array->dimensions().size();
    const int rulePrecedence = FindOperatorForm(BuiltinSymbol(Symbol::Rule), 2).precedence;
    const auto writeEntries = [&] {
        for (std::size_t i = 0; i * rank < positions.size(); ++i) {
            if (i > 0)
                text.put(", ");
            writeIntegers(std::span(positions).subspan(i * rank, rank));
            text.put("->");
            write(OwnedPart(values, int(i) + 1).get(), rulePrecedence, Side::Right);
        }
    };
    text.put("SparseArray");
    inBrackets("[", "]", [&] {
        text.put("Automatic, ");
        writeIntegers(array->dimensions());
        text.put(", ");
        write(array->defaultValue());
        text.put(", ");
        inBrackets("{", "}", writeEntries);
    });
}

void ExprWriter::writeIntegers(std::span<int const> values)
{
    inBrackets("{", "}", [&] {
        char buffer[LongestMachineNumber];
        for (std::size_t i = 0; i < values.size(); ++i) {
            if (i > 0)
                text.put(", ");
            writeUnit(WriteMachineInteger(values[i], buffer));
        }
    });
}

std::unique_ptr<ByteArray> writeToMemory(ExprObject const* expression, ExprObject const* contexts = nullptr)
{
    TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
    SetTextStreamContexts(stream.get(), contexts);
    WriteExprToTextStream(expression, stream.get());
    return CloseTextStream(stream.release());
}

// The longest beginning that fits and cuts no escape apart.
std::string_view cutText(std::string_view text, std::size_t most)
{
    if (text.size() <= most)
        return text;
    std::size_t end = 0;
    while (end < most) {
        std::size_t next = end + 1;
        if (text[end] == '\\' && next < text.size()) {
            const char kind = text[next];
            next = kind == '['   ? text.find(']', next) + 1
                   : kind == ':' ? next + 5
                   : kind == '.' ? next + 3
                                 : next + 1;
            if (next == 0)
                break;
        }
        if (next > most)
            break;
        end = next;
    }
    return text.substr(0, end);
}

}

void WriteExprToTextStream(ExprObject const* expression, TextStream* stream, int precedence)
{
    if (expression)
        ExprWriter(stream).write(expression, precedence >= insideBrackets ? 0 : precedence);
}

void ExprObject::writeText(TextStream* stream) const
{
    WriteExprToTextStream(this, stream);
}

char* ExprToShortString(ExprObject const* expression, char* buffer, int size, ExprObject const* contextPath)
{
    if (size <= 0)
        return buffer;
    std::vector<ExprRef> contexts = {MakeStringExpr("Global`"), MakeStringExpr("System`")};
    for (int i = 1; contextPath && i <= contextPath->length(); ++i)
        contexts.push_back(contextPath->part(i));
    const ExprRef allContexts = MakeListExpr(std::span(contexts));
    const std::unique_ptr<ByteArray> written = writeToMemory(expression, allContexts.get());
    const std::string_view text = cutText(written->text(), std::size_t(size) - 1);
    buffer[text.copy(buffer, text.size())] = '\0';
    return buffer;
}

std::unique_ptr<ByteArray> ExprToInputText(ExprObject const* expression)
{
    return writeToMemory(expression);
}

std::string ExprToString(ExprObject const* expression)
{
    return std::string(writeToMemory(expression)->text());
}

String ExprToUnicode(ExprObject const* expression)
{
    if (expression && expression->isString())
        return String(expression->text());
    const std::unique_ptr<ByteArray> text = writeToMemory(expression);
    return String(text->data(), text->getSize(), false);
}
