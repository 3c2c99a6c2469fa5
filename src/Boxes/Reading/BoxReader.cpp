#include "Boxes/Reading/BoxReader.h"

#include "Boxes/BoxErrors.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/ErrorBox.h"
#include "Boxes/ExpressionBox.h"
#include "Boxes/Reading/BoxOptionReader.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Tokens/TextBox.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkProbes.h"
#include "Expressions/Links/LinkReaders.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Platform/UserInterrupt.h"
#include "Synaptor/Handles.h"

#include <array>
#include <string>

namespace {

// How many reads are nested. What lies deeper is kept as an expression.
class ReadDepth
{
public:
    ReadDepth() { ++depth; }
    ~ReadDepth() { --depth; }
    ReadDepth(ReadDepth const&) = delete;
    ReadDepth& operator=(ReadDepth const&) = delete;

    static bool isExceeded() { return depth > limit; }

private:
    static constexpr int limit = 768;
    static inline int depth = 0;
};

MessageNumber linkMessage(SYLink* link)
{
    return SYError(link) == SYErrorStackSpace ? TextResource::outOfStackSpace : TextResource::MEUnknownError;
}

bool isTypeset(BoxContext context)
{
    return context == BoxContext::Typeset || context == BoxContext::Any;
}

char const* graphicsName(BoxContext context)
{
    return context == BoxContext::Graphics2D ? "Graphics" : "Graphics3D";
}

// The context of the first box in the expression ahead that has one of its own. Neutral boxes and lists are
// looked through; anything else that is no box ends the search.
BoxContext contextAhead(SYLink* link)
{
    const SYScopedMark start(link);
    BoxContext found = BoxContext::Any;
    for (int left = 1; left > 0; --left) {
        const int type = SYGetType(link);
        if (type != SYTypeFunction) {
            found = type == SYTypeError ? found : BoxContext::Typeset;
            break;
        }
        std::string_view head;
        int arguments = 0;
        if (!SYReadFunction(link, &head, &arguments))
            break;
        if (head == "List") {
            found = BoxContext::Nowhere;
        } else {
            BoxType const* const box = FindBoxType(head, BoxContext::Any);
            if (!box || box->ownContext != BoxContext::Any) {
                found = box ? box->ownContext : found;
                break;
            }
            // Its variables come first.
            if (box->number == BoxTypeNumber::DynamicModuleBox && arguments > 0) {
                SkipExpressions(link, 1);
                --arguments;
            }
        }
        left += arguments;
    }
    SYClearError(link);
    start.seek();
    return found;
}

// Children in their order, then option rules.
BoxSlot readChildren(BoxArguments& arguments)
{
    constexpr int mostChildren = 3;
    std::array<BoxSlot, mostChildren> children;
    BoxType const& type = arguments.type();
    const std::span own(children.data(), std::size_t(std::max<int>(type.childCount, 0)));
    BoxReading reading = arguments.reading().ofContent();
    // A file name goes on into the base of a script, and into no other structure.
    if (reading.previous->scanMode != LexicalScan::Token && type.has(BoxFlag::StructureUnit) &&
        !type.has(BoxFlag::SubSuperscript))
        reading.previous = LineStartLexicalClass;
    for (BoxSlot& child : own) {
        child = arguments.readBox(reading);
        reading.previous = LineStartLexicalClass;
    }
    return CreateBox(type.number, own, arguments.readOptions());
}

BoxSlot makeGraphicsError(ExprRef expression, ErrorMessage const& message)
{
    BoxSlot box = MakeExpressionBox(BoxTypeNumber::GraphEditErrorBox, std::move(expression));
    AddBoxError(*box, BoxErrorKind::Reading, message);
    return box;
}

BoxSlot readUnknown(SYLink* link, SYScopedMark const& start, std::string const& name,
                    BoxReading const& reading)
{
    if (isTypeset(reading.context))
        return ReadErrorBoxFromLink(link, start,
                                    MakeConsoleMessage(TextResource::MEUnknownQuorEditBox, name));
    start.seek();
    return makeGraphicsError(
        ReadExprFromLink(link),
        MakeConsoleMessage(TextResource::GENotPrimitiveOrDirective, name, graphicsName(reading.context)));
}

// "$$CLTX"[position, line, box]: where the box stood in the text that it comes from.
BoxSlot readWithPosition(SYLink* link, SYScopedMark const& start, BoxReading const& reading)
{
    int position = 0, line = 0;
    if (!SYGetInteger(link, &position) || !SYGetInteger(link, &line)) {
        SYClearError(link);
        return readUnknown(link, start, "$$CLTX", reading);
    }
    SetLineNumberOfNextReport(line);
    BoxSlot box = ReadBoxFromLink(link, reading);
    SetLineNumberOfNextReport(-1);
    return box;
}

BoxSlot readWithNonSymbolHead(SYLink* link, SYScopedMark const& start)
{
    SYClearError(link);
    start.seek();
    const ExprRef expression = ReadExprFromLink(link);
    if (!expression)
        return ReadErrorBoxFromLink(link, start);
    char head[2048];
    ExprToShortString(expression->head(), head, sizeof head);
    return ReadErrorBoxFromLink(
        link, start, MakeConsoleMessage(TextResource::MEUnknownQuorEditBox, String(head).toUTF8()));
}

// A type that says how many children it has needs as many arguments, and most of the others need one.
void checkCount(BoxType const& type, int count)
{
    const bool isEmpty = count == 0 && type.childCount < 0 && type.childCount != ListOfChildren;
    if (isEmpty || count < type.childCount)
        BoxArguments::fail(TextResource::MEArgumentCount, count, type.name);
}

BoxSlot readFunction(SYLink* link, BoxReading const& reading)
{
    const ReadDepth depth;
    if (ReadDepth::isExceeded()) {
        ReportError(TextResource::MEExceededMaximumFormatDepth);
        return MakeTooDeepBox(ReadExprFromLink(link));
    }
    const SYScopedMark start(link);
    int count = 0;
    std::string_view head;
    if (!SYReadFunction(link, &head, &count))
        return readWithNonSymbolHead(link, start);
    if (head == "$$CLTX" && count == 3)
        return readWithPosition(link, start, reading);
    BoxType const* const type = FindBoxType(head, reading.context);
    if (!type)
        return readUnknown(link, start, String(head).toUTF8(), reading);
    try {
        checkCount(*type, count);
        BoxArguments arguments(link, start, *type, count, reading);
        auto const read = BoxClassOf(type->number).read;
        return read ? read(arguments) : readChildren(arguments);
    } catch (ParseError const& error) {
        const bool isInGraphic =
            type->ownContext == BoxContext::Graphics2D || type->ownContext == BoxContext::Graphics3D;
        if (isInGraphic && SYError(link) != SYErrorInterrupted) {
            SYClearError(link);
            start.seek();
            if (ExprRef expression = ReadExprFromLink(link))
                return makeGraphicsError(std::move(expression), error.message);
        }
        return ReadErrorBoxFromLink(link, start, error.message);
    }
}

// The characters of a token that is no short string.
bool readCharacters(SYLink* link, std::u16string& text)
{
    int remaining = 0, count = 0;
    Unicode start[64];
    if (!SYGet16BitCharacters(link, &remaining, start, int(std::size(start)), &count))
        return false;
    text.assign(start, std::size_t(count));
    text.resize(std::size_t(count + remaining));
    return remaining == 0 || SYGet16BitCharacters(link, &remaining, text.data() + count, remaining, &count);
}

BoxSlot readTypesetLeaf(std::u16string_view text, BoxReading const& reading)
{
    const bool isFragment =
        text.size() >= 2 && text.front() == RawOpen && text.back() == RawClose && reading.readsLinearSyntax;
    // It is tokenized when it is laid out.
    if (isFragment)
        return BasicBox::create(text, DefaultLexicalClass);
    bool isInString = reading.isInString;
    return TokenizeAndCreate(text, nullptr, {.resolvesEscapes = true, .keepsTokens = true}, reading.previous,
                             &isInString);
}

// A text means nothing in a graphic, unless it spells a graphics box.
BoxSlot readGraphicsLeaf(std::u16string_view text, int tokenType, BoxReading const& reading)
{
    const bool isFragment = text.size() >= 3 && text[0] == RawOpen && text[1] == RawBox &&
                            text.back() == RawClose && reading.readsLinearSyntax;
    if (isFragment)
        if (BoxSlot box = ParseBoxText(text.substr(2, text.size() - 3), reading.context))
            return box;
    const std::string linkText = UnicodeToLinkText(text);
    char const* const graphics = graphicsName(reading.context);
    const bool isLoneHead = tokenType == SYTypeSymbol && FindBoxType(linkText, reading.context);
    return makeGraphicsError(
        tokenType == SYTypeSymbol ? MakeSymbolExpr(linkText.c_str()) : MakeStringExpr(linkText.c_str()),
        isLoneHead ? MakeConsoleMessage(TextResource::GEHeadOnly, graphics, ToUTF8(text))
                   : MakeConsoleMessage(TextResource::GENotPrimitiveOrDirective, ToUTF8(text), graphics));
}

BoxSlot readLeaf(std::u16string_view text, int tokenType, BoxReading const& reading)
{
    if (text.size() >= 2 && text.front() == '"' && text.back() == '"')
        return TextBox::createFromSource(std::u16string(text));
    return isTypeset(reading.context) ? readTypesetLeaf(text, reading)
                                      : readGraphicsLeaf(text, tokenType, reading);
}

// Only long reading is worth stopping: the key may mean something else, such as an evaluation.
bool isLookDue()
{
    constexpr unsigned boxesBetweenLooks = 1024;
    static unsigned boxes = 0;
    return ++boxes % boxesBetweenLooks == 0;
}

}

BoxSlot ReadBoxFromLink(SYLink* link, BoxReading const& reading)
{
    if (isLookDue() && IsUserInterrupting()) {
        SYSetError(link, SYErrorInterrupted);
        return nullptr;
    }
    if (reading.context == BoxContext::Any) {
        BoxReading found = reading;
        found.context = contextAhead(link);
        if (found.context != BoxContext::Any)
            return ReadBoxFromLink(link, found);
    }
    if (std::string_view text; SYReadShortString(link, &text)) {
        std::array<Unicode, 128> characters;
        std::ranges::transform(text, characters.begin(), [](char c) { return Unicode(std::uint8_t(c)); });
        return readLeaf({characters.data(), text.size()}, SYTypeString, reading);
    }
    const int type = SYGetType(link);
    if (type == SYTypeFunction)
        return readFunction(link, reading);
    std::u16string text;
    return readCharacters(link, text) ? readLeaf(text, type, reading) : nullptr;
}

BoxSlot ReadErrorBoxFromLink(SYLink* link, SYScopedMark const& start, ErrorMessage const& message)
{
    if (SYError(link) == SYErrorInterrupted)
        return BasicBox::create(u"$Aborted", SymbolLexicalClass);
    SYClearError(link);
    start.seek();
    if (ExprRef expression = ReadExprFromLink(link))
        return MakeErrorBox(std::move(expression), message);
    ReportErrorOfObject(TextResource::expressionUnreadable);
    SYClearError(link);
    start.seek();
    SkipExpressions(link, 1);
    return MakeEmptyOperand();
}

BoxSlot ReadErrorBoxFromLink(SYLink* link, SYScopedMark const& start)
{
    return ReadErrorBoxFromLink(link, start, MakeConsoleMessage(linkMessage(link)));
}

void BoxArguments::checkLink() const
{
    if (SYError(link()))
        fail(linkMessage(link()));
}

void BoxArguments::require(int least) const
{
    if (left < least)
        fail(least == 1 ? TextResource::MEArgumentRequired : TextResource::MEArgumentsRequired, type_.name,
             left, least);
}

void BoxArguments::requireOnlyRules() const
{
    if (left > 0 && !isAtRule())
        fail(TextResource::MEArgumentCount, left, type_.name);
}

BoxSlot BoxArguments::readBox(BoxReading const& childReading)
{
    --left;
    if (BoxSlot box = ReadBoxFromLink(link_, childReading))
        return box;
    checkLink();
    return MakeEmptyOperand();
}

ExprRef BoxArguments::readExpr()
{
    --left;
    ExprRef expression = ReadExprFromLink(link());
    checkLink();
    return expression;
}

BoxArguments BoxArguments::openList(MessageNumber otherwise)
{
    --left;
    int length = 0;
    std::string_view head;
    if (!SYReadFunction(link(), &head, &length) || head != "List")
        fail(otherwise);
    return BoxArguments(link_, start, type_, length, reading_);
}

BoxOptionsRef BoxArguments::readOptions(UnknownOptionReader* unknown)
{
    BoxOptionsRef options = ReadBoxOptionsFromLink(DefaultOptionsOf(type_.number), link(), left, unknown);
    left = 0;
    checkLink();
    return options;
}

bool BoxArguments::isAtRule() const
{
    return ReadRuleName(link(), nullptr);
}

ExprRef BoxArguments::readAll()
{
    left = 0;
    start.seek();
    ExprRef expression = ReadExprFromLink(link());
    checkLink();
    return expression;
}
