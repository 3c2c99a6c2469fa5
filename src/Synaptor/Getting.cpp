// The operations that get tokens from a link.
#include "Synaptor/Link.h"
#include "Synaptor/LinkText.h"
#include "Synaptor/NumberText.h"
#include "Synaptor/Tokens/LinkTokenText.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

bool IsNumber(SYToken const& token)
{
    return token.type == SYTypeInteger || token.type == SYTypeReal;
}

double RealValue(SYToken const& token)
{
    if (token.machine)
        return token.type == SYTypeInteger ? double(token.integer) : token.real;
    NumberSyntax number;
    return ParseNumberSyntax(token.text, number) ? NearestDouble(number) : 0;
}

// Reals are cut towards 0; false when the number does not fit.
bool IntegerValue(SYToken const& token, long& value)
{
    if (token.type == SYTypeInteger) {
        value = token.integer;
        return token.machine;
    }
    constexpr double beyond = 9223372036854775808.; // 2^63
    const double real = std::trunc(RealValue(token));
    if (!(real >= -beyond && real < beyond))
        return false;
    value = long(real);
    return true;
}

// The next token, which must pass the test.
template <class Test>
SYToken const* LookAt(SYLink* link, Test isWanted)
{
    SYToken const* const token = link->look();
    if (!token || isWanted(*token))
        return token;
    link->failRead(SYErrorUnexpected);
    return nullptr;
}

SYToken const* LookAtAtom(SYLink* link)
{
    return LookAt(link, [](SYToken const& token) { return token.type != SYTypeFunction; });
}

SYToken const* LookAtType(SYLink* link, int type)
{
    return LookAt(link, [type](SYToken const& token) { return token.type == type; });
}

const char* LendText(SYLink* link, std::string_view text)
{
    char* const lent = link->texts.lend(text.size() + 1);
    *std::copy(text.begin(), text.end(), lent) = 0;
    return lent;
}

const char* LendLinkText(SYLink* link, SYToken const& token)
{
    if (token.type == SYTypeSymbol)
        return LendText(link, token.text);
    const LinkTokenText text(token);
    const std::size_t length = text.length(TextForm::LinkText);
    if (text.isNarrow() && length == text.size())
        return LendText(link, text.bytes());
    char* const lent = link->texts.lend(length + 1);
    char* cursor = lent;
    for (std::size_t i = 0; i < text.size(); ++i)
        SYConvertCharacter(text[i], &cursor);
    *cursor = 0;
    return lent;
}

// Reading can go back to where this was made.
class Rewind
{
public:
    explicit Rewind(SYLink* readLink) : link(readLink), start(readLink->reader.position) {}
    bool fail(int error)
    {
        back();
        return link->failRead(error);
    }
    void back() { link->reader.seek(start); }

private:
    SYLink* link;
    ReadPosition start;
};

void WriteCharacter(char16_t* at, std::size_t, char16_t character)
{
    *at = character;
}

void WriteCharacter(char* at, std::size_t length, char16_t character)
{
    if (length == 1)
        *at = char(character);
    else
        SYConvertCharacter(character, &at);
}

// Gives as many whole characters as fit; the token is consumed with its last piece. Without a buffer it only
// tells how much is left.
template <class Unit>
bool GetPiece(SYLink* link, TextForm form, int* remaining, Unit* buffer, int capacity, int* count)
{
    *remaining = 0;
    if (count)
        *count = 0;
    SYToken const* const token = LookAtAtom(link);
    if (!token)
        return false;

    const LinkTokenText text(*token);
    ReadPosition& position = link->reader.position;
    std::size_t index = position.textOffset;
    const bool goesOn = index > 0 && position.textForm == int(form);
    std::size_t left = goesOn ? position.textLeft : text.length(form, index);
    if (buffer) {
        std::size_t written = 0;
        for (; index < text.size(); ++index) {
            const std::size_t length = LinkTokenText::length(form, text[index]);
            if (written + length > std::size_t(std::max(capacity, 0)))
                break;
            WriteCharacter(buffer + written, length, text[index]);
            written += length;
        }
        if (written == 0 && left > 0)
            return link->failRead(SYErrorRange);
        left -= written;
        *count = int(written);
        position.textOffset = index;
        position.textLeft = left;
        position.textForm = int(form);
        if (left == 0)
            link->reader.take();
    }
    if (left > std::size_t(std::numeric_limits<int>::max()))
        return link->failRead(SYErrorRange);
    *remaining = int(left);
    return true;
}

// Collects nested Lists of integers, all of one shape.
class IntegerArrayReader
{
public:
    // 0, or why the next expression is no such array.
    int read(SYLink* link);

    std::vector<int> data, dimensions;

private:
    int beginList(SYLink* link, SYToken const& token);
    int addNumber(SYToken const& token);
    void finishPart();

    std::vector<int> missing; // of each open list
    bool isShapeKnown = false;
};

int IntegerArrayReader::read(SYLink* link)
{
    do {
        SYToken const* const token = link->look();
        if (!token)
            return link->error();
        const bool isList = token->type == SYTypeFunction;
        if (const int error = isList ? beginList(link, *token) : addNumber(*token))
            return error;
        if (!isList)
            link->reader.take();
        if (!isList || missing.back() == 0)
            finishPart();
    } while (!missing.empty());
    return SYErrorNone;
}

int IntegerArrayReader::beginList(SYLink* link, SYToken const& token)
{
    const int count = token.argumentCount;
    const std::size_t level = missing.size();
    link->reader.open();
    SYToken const* const head = link->look();
    if (!head || head->type != SYTypeSymbol || head->text != "List")
        return SYErrorUnexpected;
    link->reader.take();

    if (!isShapeKnown && level < std::size_t(DeepestArray))
        dimensions.push_back(count);
    if (level >= dimensions.size() || dimensions[level] != count)
        return SYErrorUnexpected;
    isShapeKnown |= count == 0;
    missing.push_back(count);
    return SYErrorNone;
}

int IntegerArrayReader::addNumber(SYToken const& token)
{
    if (token.type != SYTypeInteger || missing.empty() || missing.size() != dimensions.size())
        return SYErrorUnexpected;
    if (!token.machine || token.integer != int(token.integer))
        return SYErrorRange;
    isShapeKnown = true;
    data.push_back(int(token.integer));
    return SYErrorNone;
}

void IntegerArrayReader::finishPart()
{
    if (missing.back() == 0)
        missing.pop_back();
    while (!missing.empty() && --missing.back() == 0)
        missing.pop_back();
}

// Lends the array looked at; 64-bit numbers are copied.
int LendPackedArray(SYLink* link, SYPackedArray const& array, int** data, int** dimensions)
{
    std::vector<int> shape(array.dimensions, array.dimensions + array.depth);
    if (array.kind == SYInt32) {
        *data = static_cast<int*>(const_cast<void*>(array.data));
        link->lendArray(link->reader.arrayOwner(), std::move(shape), dimensions);
        return SYErrorNone;
    }
    if (array.kind != SYInt64)
        return SYErrorUnexpected;
    auto narrowed = std::make_shared<std::vector<int>>();
    narrowed->reserve(std::size_t(array.count));
    for (std::int64_t i = 0; i < array.count; ++i) {
        const std::int64_t value = static_cast<const std::int64_t*>(array.data)[i];
        if (value != int(value))
            return SYErrorRange;
        narrowed->push_back(int(value));
    }
    *data = narrowed->data();
    link->lendArray(narrowed, std::move(shape), dimensions);
    return SYErrorNone;
}

}

int SYGetType(SYLink* link)
{
    SYToken const* const token = link->look();
    return token ? token->type : SYTypeError;
}

int SYGetNext(SYLink* link)
{
    if (link->reader.position.isMovedOn && link->look())
        link->reader.open();
    SYToken const* const token = link->look();
    if (!token)
        return SYTypeError;
    link->reader.position.isMovedOn = true;
    return token->type;
}

bool SYReadToken(SYLink* link, SYToken* token)
{
    if (link->read(*token))
        return true;
    *token = {};
    return false;
}

bool SYGetArgCount(SYLink* link, int* count)
{
    SYToken const* const token = LookAtType(link, SYTypeFunction);
    *count = token ? token->argumentCount : 0;
    if (token)
        link->reader.open();
    return token != nullptr;
}

bool SYReadFunction(SYLink* link, std::string_view* head, int* argumentCount)
{
    if (link->mayRead() && link->reader.readShortFunction(*head, *argumentCount))
        return true;
    Rewind rewind(link);
    SYToken symbol;
    if (!SYGetArgCount(link, argumentCount))
        return false;
    if (link->read(symbol) && symbol.type == SYTypeSymbol) {
        *head = symbol.text;
        return true;
    }
    *argumentCount = 0;
    return rewind.fail(SYErrorUnexpected);
}

bool SYReadShortString(SYLink* link, std::string_view* text)
{
    return link->mayRead() && link->reader.readShortString(*text);
}

bool SYGetFunction(SYLink* link, const char** head, int* argumentCount)
{
    std::string_view name;
    const bool isRead = SYReadFunction(link, &name, argumentCount);
    *head = isRead ? LendText(link, name) : nullptr;
    return isRead;
}

bool SYTestHead(SYLink* link, const char* head, int* argumentCount)
{
    *argumentCount = 0;
    SYToken const* token = link->lookQuietly();
    if (!token || token->type != SYTypeFunction)
        return false;
    const int count = token->argumentCount;
    Rewind rewind(link);
    link->reader.open();
    token = link->reader.look();
    if (token->type != SYTypeSymbol || token->text != (head ? head : "")) {
        rewind.back();
        return false;
    }
    link->reader.take();
    *argumentCount = count;
    return true;
}

bool SYGetSymbol(SYLink* link, const char** linkText)
{
    SYToken const* const token = LookAtType(link, SYTypeSymbol);
    *linkText = token ? LendText(link, token->text) : nullptr;
    if (token)
        link->reader.take();
    return token != nullptr;
}

bool SYGetString(SYLink* link, const char** linkText)
{
    SYToken const* const token = LookAtAtom(link);
    *linkText = token ? LendLinkText(link, *token) : nullptr;
    if (token)
        link->reader.take();
    return token != nullptr;
}

bool SYGetString0(SYLink* link, const char** linkText)
{
    return SYGetString(link, linkText);
}

bool SYGetByteString(SYLink* link, const unsigned char** bytes, int* length, int substitute)
{
    *bytes = nullptr;
    *length = 0;
    SYToken const* const token = LookAtType(link, SYTypeString);
    if (!token)
        return false;

    const LinkTokenText text(*token);
    char* const lent = link->texts.lend(text.size() + 1);
    for (std::size_t i = 0; i < text.size(); ++i)
        lent[i] = char(text[i] < 256 ? text[i] : substitute);
    lent[text.size()] = 0;
    *bytes = reinterpret_cast<unsigned char*>(lent);
    *length = int(text.size());
    link->reader.take();
    return true;
}

bool SYGet8BitCharacters(SYLink* link, int* remaining, unsigned char* buffer, int capacity, int* count)
{
    return GetPiece(link, TextForm::Bytes, remaining, reinterpret_cast<char*>(buffer), capacity, count);
}

bool SYGet16BitCharacters(SYLink* link, int* remaining, char16_t* buffer, int capacity, int* count)
{
    // Most strings are short, and come whole.
    SYToken const* const token = link->look();
    if (token && token->type == SYTypeString && token->wideText.empty() && buffer &&
        int(token->text.size()) <= capacity && link->reader.position.textOffset == 0) {
        std::transform(token->text.begin(), token->text.end(), buffer,
                       [](char c) { return static_cast<unsigned char>(c); });
        *count = int(token->text.size());
        *remaining = 0;
        link->reader.take();
        return true;
    }
    return GetPiece(link, TextForm::Characters, remaining, buffer, capacity, count);
}

bool SYBytesToGet(SYLink* link, int* count)
{
    return GetPiece<char>(link, TextForm::LinkText, count, nullptr, 0, nullptr);
}

bool SYGetData(SYLink* link, char* buffer, int capacity, int* count)
{
    int remaining;
    return GetPiece(link, TextForm::LinkText, &remaining, buffer, capacity, count);
}

bool SYGetLongInteger(SYLink* link, long* value)
{
    *value = 0;
    SYToken const* const token = LookAt(link, IsNumber);
    if (!token)
        return false;
    if (!IntegerValue(*token, *value))
        return link->failRead(SYErrorRange);
    link->reader.take();
    return true;
}

bool SYGetInteger(SYLink* link, int* value)
{
    *value = 0;
    long wide = 0;
    SYToken const* const token = LookAt(link, IsNumber);
    if (!token)
        return false;
    if (!IntegerValue(*token, wide) || wide != int(wide))
        return link->failRead(SYErrorRange);
    *value = int(wide);
    link->reader.take();
    return true;
}

bool SYGetDouble(SYLink* link, double* value)
{
    SYToken const* const token = LookAt(link, IsNumber);
    *value = token ? RealValue(*token) : 0;
    if (token)
        link->reader.take();
    return token != nullptr;
}

bool SYGetIntegerArray(SYLink* link, int** data, int** dimensions, int* depth)
{
    *data = *dimensions = nullptr;
    *depth = 0;
    SYToken const* const token = link->look();
    if (!token)
        return false;

    if (SYPackedArray const* array = token->array) {
        const int arrayDepth = array->depth;
        if (const int error = LendPackedArray(link, *array, data, dimensions))
            return link->failRead(error);
        *depth = arrayDepth;
        link->reader.take();
        return true;
    }

    Rewind rewind(link);
    auto reader = std::make_shared<IntegerArrayReader>();
    if (const int error = reader->read(link))
        return rewind.fail(error);
    *data = reader->data.data();
    *depth = int(reader->dimensions.size());
    link->lendArray(reader, reader->dimensions, dimensions);
    return true;
}

void SYDisownString(SYLink* link, const char* text)
{
    if (text)
        link->takeBackText(text);
}

void SYDisownSymbol(SYLink* link, const char* text)
{
    SYDisownString(link, text);
}

void SYDisownByteString(SYLink* link, const unsigned char* bytes, int)
{
    if (bytes)
        link->takeBackText(bytes);
}

void SYDisownIntegerArray(SYLink* link, int*, int* dimensions, int)
{
    if (dimensions)
        link->takeBackArray(dimensions);
}
