#include "Options/OptionConversion.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"

#include <cmath>
#include <cstring>

namespace {

constexpr int LargestSixteenths = 1 << 30;

bool isKeywordCode(NMenuCommand option, int value)
{
    return CommandKeywordList(option) != KeywordList::None && CommandKeywordFromValue(option, value);
}

// Reads the values of one option. Its keywords come first for everything that is no plain expression.
class ValueReader
{
public:
    ValueReader(NMenuCommand option, OptionData& data) : option(option), data(data) {}

    // A list that may be given as its only element comes back as the list.
    bool read(NoteCommandDataRHSType type, ExprRef& value);

private:
    bool isKeyword(ExprObject const* value, int& code) const { return ReadKeyword(option, value, code); }
    bool readInteger(ExprObject const* value, int& out) const;
    bool readReal(ExprObject const* value, double& out) const;
    bool readBoolean(ExprObject const* value, std::uint8_t& out) const;
    // A number for both, or a pair.
    bool readRealPair(ExprObject const* value, double& first, double& second) const;
    bool readIntegerPair(ExprObject const* value, int& first, int& second) const;
    // One keyword or number for every place.
    bool fillReals(ExprObject const* value, std::span<double> places) const;

    bool readBooleans(ExprObject const* value, int count);
    bool readKeywordSet(ExprObject const* value);
    bool readPair(ExprObject const* value);
    bool readRect(ExprObject const* value);
    bool readDoublePair(ExprObject const* value, bool isStrict);
    bool readBaselinePosition(ExprObject const* value);
    bool readSpacing(ExprObject const* value);
    bool readDoubleRect(ExprObject const* value);
    bool readReals(ExprObject const* value, int count);
    bool readViewPoint(ExprObject const* value);
    bool readRealPairs(ExprObject const* value);
    bool readSizes(ExprObject const* value);
    bool readSizeCache(ExprObject const* value);
    bool readDirections(ExprObject const* value);
    bool readIterator(ExprObject const* value);
    bool readCoordinate(ExprObject const* value, int dimension, bool isScalar);
    bool readGrouping(ExprObject const* value);
    bool readGroupOpen(ExprObject const* value);
    bool readAppearance(ExprObject const* value);
    bool readLength(ExprObject const* value);
    bool readStringPair(ExprObject const* value);

    NMenuCommand option;
    OptionData& data;
};

// The nearest number that is no keyword's code.
int awayFromCodes(NMenuCommand option, int value)
{
    if (!isKeywordCode(option, value))
        return value;
    for (int distance = 1;; ++distance)
        for (const int other : {value + distance, value - distance})
            if (!isKeywordCode(option, other))
                return other;
}

bool ValueReader::readInteger(ExprObject const* value, int& out) const
{
    if (isKeyword(value, out))
        return true;
    if (!value->isNumber())
        return false;
    const double sixteenths = std::round(value->realValue() * FixCoordsPerPoint);
    if (!(std::abs(sixteenths) <= LargestSixteenths))
        return false;
    out = awayFromCodes(option, int(sixteenths));
    return true;
}

bool ValueReader::readReal(ExprObject const* value, double& out) const
{
    int code;
    if (isKeyword(value, code)) {
        out = code;
        return true;
    }
    if (!value->fitsMachineNumber())
        return false;
    out = value->realValue();
    if (out == std::trunc(out) && std::abs(out) <= 40000 && isKeywordCode(option, int(out)))
        out = std::nextafter(out, INFINITY);
    return true;
}

bool ValueReader::readBoolean(ExprObject const* value, std::uint8_t& out) const
{
    if (!value->isSymbolOrString())
        return false;
    const bool isTrue = std::strcmp(value->text(), "True") == 0;
    if (!isTrue && std::strcmp(value->text(), "False") != 0)
        return false;
    out = isTrue;
    return true;
}

bool ValueReader::readRealPair(ExprObject const* value, double& first, double& second) const
{
    if (value->isListOf(2))
        return readReal(value->part(1), first) && readReal(value->part(2), second);
    if (!readReal(value, first))
        return false;
    second = first;
    return true;
}

bool ValueReader::readIntegerPair(ExprObject const* value, int& first, int& second) const
{
    if (value->isListOf(2))
        return readInteger(value->part(1), first) && readInteger(value->part(2), second);
    if (!readInteger(value, first))
        return false;
    second = first;
    return true;
}

bool ValueReader::fillReals(ExprObject const* value, std::span<double> places) const
{
    double number;
    if (!readReal(value, number))
        return false;
    for (double& place : places)
        place = number;
    return true;
}

// One for all, or as many as there are; those left out are off. {{left, right}, {bottom, top}} stands for the
// four sides, which are kept as bottom, left, top and right.
bool ValueReader::readBooleans(ExprObject const* value, int count)
{
    std::array<std::uint8_t, 4> flags = {};
    if (std::uint8_t all; readBoolean(value, all)) {
        for (int i = 0; i < count; ++i)
            flags[std::size_t(i)] = all;
    } else if (count == 4 && value->isListOf(2) && value->part(1)->isListOf(2) &&
               value->part(2)->isListOf(2)) {
        if (!readBoolean(value->part(2, 1), flags[0]) || !readBoolean(value->part(1, 1), flags[1]) ||
            !readBoolean(value->part(2, 2), flags[2]) || !readBoolean(value->part(1, 2), flags[3]))
            return false;
    } else {
        if (!value->isList() || value->length() > count)
            return false;
        for (int i = 1; i <= value->length(); ++i)
            if (!readBoolean(value->part(i), flags[std::size_t(i) - 1]))
                return false;
    }
    data.set(flags);
    return true;
}

bool ValueReader::readKeywordSet(ExprObject const* value)
{
    const int first = FirstKeywordCode(option);
    std::uint32_t bits = 0;
    const auto add = [&](ExprObject const* keyword) {
        int code;
        if (!isKeyword(keyword, code) || code - first >= 32)
            return false;
        bits |= 1u << (code - first);
        return true;
    };
    if (value->isList()) {
        for (int i = 1; i <= value->length(); ++i)
            if (!add(value->part(i)))
                return false;
    } else if (!(value->isSymbolOrString() && std::strcmp(value->text(), "None") == 0) && !add(value)) {
        return false;
    }
    data.set(bits);
    return true;
}

bool ValueReader::readPair(ExprObject const* value)
{
    NPoint pair;
    int scaled;
    // Scaled[x] keeps its number in the expression.
    const auto readPart = [&](ExprObject const* part, int& out) {
        if (part->isCallOf(Symbol::Scaled, 1) && CommandValueFromKeyword(option, "Scaled", scaled)) {
            out = scaled;
            return true;
        }
        return readInteger(part, out);
    };
    if (value->isListOf(2)) {
        if (!readPart(value->part(1), pair.x) || !readPart(value->part(2), pair.y))
            return false;
    } else {
        if (!readPart(value, pair.x))
            return false;
        pair.y = pair.x;
    }
    data.set(pair);
    return true;
}

// {{left, right}, {bottom, top}}, one value for opposite sides, or one for all.
bool ValueReader::readRect(ExprObject const* value)
{
    NRect rect;
    if (value->isListOf(2)) {
        if (!readIntegerPair(value->part(1), rect.left, rect.right) ||
            !readIntegerPair(value->part(2), rect.bottom, rect.top))
            return false;
    } else {
        if (!readInteger(value, rect.left))
            return false;
        rect.top = rect.right = rect.bottom = rect.left;
    }
    data.set(rect);
    return true;
}

bool ValueReader::readDoublePair(ExprObject const* value, bool isStrict)
{
    FloatPoint pair;
    if (isStrict && value->isNumber())
        return false;
    if (!readRealPair(value, pair.x, pair.y))
        return false;
    data.set(pair);
    return true;
}

// What of the box stands on what of the line, which is the baseline unless it is given: position -> place. A
// number is Scaled[x], a part of the box's height.
bool ValueReader::readBaselinePosition(ExprObject const* value)
{
    constexpr double baseline = 14;
    const auto readPart = [this](ExprObject const* part, double& out) {
        return readReal(part->isCallOf(Symbol::Scaled, 1) ? part->part(1) : part, out);
    };
    FloatPoint position = {0, baseline};
    const bool isRule = value->isRule();
    if (!readPart(isRule ? value->part(1) : value, position.x) ||
        (isRule && !readPart(value->part(2), position.y)))
        return false;
    data.set(position);
    return true;
}

bool ValueReader::readSpacing(ExprObject const* value)
{
    if (!value->isNumber())
        return readDoublePair(value, true);
    FloatPoint spacing;
    if (!readReal(value, spacing.x))
        return false;
    data.set(spacing);
    return true;
}

bool ValueReader::readDoubleRect(ExprObject const* value)
{
    FloatRect rect;
    if (value->isListOf(2)) {
        if (!readRealPair(value->part(1), rect.left, rect.right) ||
            !readRealPair(value->part(2), rect.bottom, rect.top))
            return false;
    } else {
        if (!readReal(value, rect.left))
            return false;
        rect.top = rect.right = rect.bottom = rect.left;
    }
    data.set(rect);
    return true;
}

bool ValueReader::readReals(ExprObject const* value, int count)
{
    std::array<double, 6> numbers = {};
    if (value->isListOf(count)) {
        for (int i = 1; i <= count; ++i)
            if (!readReal(value->part(i), numbers[std::size_t(i) - 1]))
                return false;
    } else if (value->isNumber() || !fillReals(value, std::span(numbers).first(std::size_t(count)))) {
        return false;
    }
    data.set(numbers);
    return true;
}

// View points have names.
bool ValueReader::readViewPoint(ExprObject const* value)
{
    struct NamedPoint
    {
        char const* name;
        std::array<double, 3> point;
    };
    static constexpr NamedPoint points[] = {
        {"Above", {0, 0, 2}}, {"Top", {0, 0, 2}},    {"Below", {0, 0, -2}}, {"Bottom", {0, 0, -2}},
        {"Back", {0, 2, 0}},  {"Front", {0, -2, 0}}, {"Left", {-2, 0, 0}},  {"Right", {2, 0, 0}}};
    if (value->isSymbolOrString()) {
        for (NamedPoint const& named : points) {
            if (std::strcmp(value->text(), named.name) == 0) {
                data.set(named.point);
                return true;
            }
        }
    }
    return readReals(value, 3);
}

bool ValueReader::readRealPairs(ExprObject const* value)
{
    std::array<double, 6> numbers = {};
    if (value->isListOf(3)) {
        for (std::size_t i = 0; i < 3; ++i)
            if (!readRealPair(value->part(int(i) + 1), numbers[2 * i], numbers[2 * i + 1]))
                return false;
    } else if (value->isNumber() || !fillReals(value, numbers)) {
        return false;
    }
    data.set(numbers);
    return true;
}

// The least and the greatest width, then the same of the height, which is automatic when it is not given.
bool ValueReader::readSizes(ExprObject const* value)
{
    double automatic = OptionCode::Automatic;
    std::array<double, 4> sizes = {automatic, automatic, automatic, automatic};
    if (value->isListOf(1))
        value = value->part(1);
    if (value->isListOf(2)) {
        if (!readRealPair(value->part(1), sizes[0], sizes[1]) ||
            !readRealPair(value->part(2), sizes[2], sizes[3]))
            return false;
    } else if (!readRealPair(value, sizes[0], sizes[1])) {
        return false;
    }
    data.set(sizes);
    return true;
}

// {width, height}, {width, {descent, ascent}} or {{left, right}, {bottom, top}}; a function decides later.
bool ValueReader::readSizeCache(ExprObject const* value)
{
    if (value->isListOf(3)) {
        std::array<double, 4> sizes = {};
        if (!readReal(value->part(1), sizes[0]) || !readReal(value->part(2), sizes[2]) ||
            !readReal(value->part(3), sizes[3]))
            return false;
        sizes[1] = sizes[0];
        data.set(sizes);
        return true;
    }
    if (!value->isAtom() && !value->isList()) {
        constexpr double automatic = OptionCode::Automatic;
        data.set(std::array<double, 4>{automatic, automatic, automatic, automatic});
        return true;
    }
    return readSizes(value);
}

// Automatic leaves a direction open, None takes it from the drawing surface.
bool ValueReader::readDirections(ExprObject const* value)
{
    constexpr double unset = OptionCode::Automatic;
    const auto readVector = [&](ExprObject const* vector, double& x, double& y) {
        if (vector->isListOf(2) && !vector->part(1)->isList())
            return readReal(vector->part(1), x) && readReal(vector->part(2), y);
        int code;
        if (!isKeyword(vector, code))
            return false;
        x = y = code;
        return true;
    };
    std::array<double, 4> vectors = {unset, unset, unset, unset};
    const bool areTwo = value->isListOf(2) && !value->part(1)->isNumber();
    if (areTwo) {
        if (!readVector(value->part(1), vectors[0], vectors[1]) ||
            !readVector(value->part(2), vectors[2], vectors[3]))
            return false;
    } else {
        if (!readVector(value, vectors[0], vectors[1]))
            return false;
        if (!value->isList())
            vectors[2] = vectors[3] = vectors[0];
    }
    data.set(vectors);
    return true;
}

bool isPairWithWidth(ExprObject const* element)
{
    return element->isListOf(2) && element->part(2)->isNumber();
}

// {min, max}, {min, max, step}, {{value, width}, …}, {{value, …}} or a list of anything else.
bool ValueReader::readIterator(ExprObject const* value)
{
    if (!value->isList() || value->length() == 0)
        return false;
    FloatIterator range;
    const int length = value->length();
    if ((length == 2 || length == 3) && readReal(value->part(1), range.minimum) &&
        readReal(value->part(2), range.maximum) && (length == 2 || readReal(value->part(3), range.step))) {
        range.isInteger =
            length == 3 && value->part(1)->isMachineInteger() && value->part(3)->isMachineInteger();
        range.isExact = value->part(2)->isMachineInteger();
        data.set(range);
        return true;
    }
    const bool isNested = length == 1 && value->part(1)->isList();
    ExprObject const* const list = isNested ? value->part(1) : value;
    if (list->length() == 0)
        return false;
    bool havePairs = true;
    double widths = 0;
    for (int i = 1; i <= list->length() && havePairs; ++i) {
        havePairs = isPairWithWidth(list->part(i));
        if (havePairs)
            widths += list->partReal(i, 2);
    }
    range.values = value;
    range.isNested = isNested;
    range.maximum = havePairs ? widths : list->length() - 1;
    range.step = havePairs ? 0 : 1;
    data.set(range);
    return true;
}

bool readVector(ExprObject const* vector, int dimension, double* out)
{
    if (!vector->isListOf(dimension))
        return false;
    for (int i = 1; i <= dimension; ++i) {
        bool isNumber = false;
        out[i - 1] = vector->partReal(i, &isNumber);
        if (!isNumber || !std::isfinite(out[i - 1]))
            return false;
    }
    return true;
}

// Offset[o, Scaled[s, plain]], where each level may be missing.
bool ValueReader::readCoordinate(ExprObject const* value, int dimension, bool isScalar)
{
    GraphCoordinate coordinate;
    coordinate.dimension = std::uint8_t(dimension);
    const auto add = [&](CoordinatePart part) { coordinate.parts |= std::uint8_t(part); };
    const auto finish = [&] {
        data.set(coordinate);
        return true;
    };
    if (isScalar) {
        const bool isScaled = value->isCallOf(Symbol::Scaled, 1);
        ExprObject const* const number = isScaled ? value->part(1) : value;
        if (number->fitsMachineNumber()) {
            double* const place = isScaled ? coordinate.scaled : coordinate.plain;
            place[0] = place[1] = number->realValue();
            add(isScaled ? CoordinatePart::Scaled : CoordinatePart::Plain);
            return finish();
        }
    }
    if (value->isCallOf(Symbol::Offset) && (value->length() == 1 || value->length() == 2)) {
        if (!readVector(value->part(1), dimension, coordinate.offset))
            return false;
        add(CoordinatePart::Offset);
        if (value->length() == 1)
            return finish();
        value = value->part(2);
    }
    const bool isImageScaled = value->isCallOf(Symbol::ImageScaled);
    if ((isImageScaled || value->isCallOf(Symbol::Scaled)) &&
        (value->length() == 1 || value->length() == 2)) {
        if (!readVector(value->part(1), dimension, coordinate.scaled))
            return false;
        add(CoordinatePart::Scaled);
        if (isImageScaled)
            add(CoordinatePart::ImageScaled);
        if (value->length() == 1)
            return finish();
        value = value->part(2);
    }
    if (!readVector(value, dimension, coordinate.plain))
        return false;
    add(CoordinatePart::Plain);
    return finish();
}

bool ValueReader::readGrouping(ExprObject const* value)
{
    GroupingValue grouping;
    if (value->isListOf(2)) {
        if (!value->part(2)->fitsMachineNumber())
            return false;
        grouping.number = value->partReal(2);
        value = value->part(1);
    }
    if (!isKeyword(value, grouping.kind))
        return false;
    data.set(grouping);
    return true;
}

bool ValueReader::readGroupOpen(ExprObject const* value)
{
    const auto readState = [](ExprObject const* state, int& out) {
        if (!state->isSymbolOrString())
            return false;
        const std::string_view text = state->text();
        out = text == "Open";
        return out || text == "Close" || text == "Closed";
    };
    GroupOpenValue open;
    if (readState(value, open.state)) {
        data.set(open);
        return true;
    }
    if (!value->isList())
        return false;
    if (value->length() == 2) {
        const int statePart = readState(value->part(1), open.state)   ? 1
                              : readState(value->part(2), open.state) ? 2
                                                                      : 0;
        if (statePart != 0) {
            if (!value->part(3 - statePart)->isMachineInteger())
                return false;
            open.position = value->partInteger(3 - statePart);
            data.set(open);
            return true;
        }
    }
    for (int i = 1; i <= value->length(); ++i)
        if (!value->part(i)->isMachineInteger())
            return false;
    open.positions = value;
    data.set(open);
    return true;
}

// {size, appearance, state}, or some of them: each word is looked for in the list of its place, then in the
// others. The looks of sliders are theirs to read from the expression.
bool ValueReader::readAppearance(ExprObject const* value)
{
    AppearanceValue appearance;
    const auto readWord = [&](ExprObject const* word, int place) {
        static constexpr NMenuCommand sizes = NMenuCommand::mcAppearanceSizeDummy;
        static constexpr NMenuCommand states = NMenuCommand::mcAppearanceStateDummy;
        if (place == 1 && ReadKeyword(sizes, word, appearance.size))
            return true;
        int code;
        if (ReadKeyword(option, word, code))
            return appearance.appearance = code, true;
        if (ReadKeyword(sizes, word, code))
            return appearance.size = code, true;
        if (ReadKeyword(states, word, code))
            return appearance.state = code, true;
        return word->isSymbolOrString() && IsKeywordOfList(KeywordList::SliderAppearance, word->text());
    };
    if (value->isList()) {
        if (value->length() > 3)
            return false;
        for (int i = 1; i <= value->length(); ++i)
            if (!readWord(value->part(i), i))
                return false;
    } else if (!readWord(value, 0)) {
        return false;
    }
    data.set(appearance);
    return true;
}

bool ValueReader::readLength(ExprObject const* value)
{
    struct NamedLength
    {
        char const* name;
        double pointSize, thickness;
    };
    static constexpr NamedLength lengths[] = {
        {"Tiny", 1, 0.25}, {"Small", 2, 0.5}, {"Medium", 4, 1}, {"Large", 8, 2}};
    LengthValue length;
    if (value->isSymbolOrString()) {
        for (NamedLength const& named : lengths) {
            if (std::strcmp(value->text(), named.name) == 0) {
                length.points = option == NMenuCommand::PointSize ? named.pointSize : named.thickness;
                data.set(length);
                return true;
            }
        }
        return false;
    }
    const bool isAbsolute = value->isCallOf(Symbol::Absolute, 1);
    if (isAbsolute || value->isCallOf(Symbol::Scaled, 1))
        value = value->part(1);
    if (!value->fitsMachineNumber())
        return false;
    (isAbsolute ? length.points : length.scaled) = value->realValue();
    data.set(length);
    return true;
}

bool ValueReader::readStringPair(ExprObject const* value)
{
    if (!value->isListOf(2) || !value->part(1)->isSymbolOrString() || !value->part(2)->isSymbolOrString())
        return false;
    data.set(std::array<char const*, 2>{InternCString(value->text(1)), InternCString(value->text(2))});
    return true;
}

// Names without their context; None is no text.
bool readText(ExprObject const* value, OptionData& data)
{
    if (!value->isSymbolOrString())
        return false;
    char const* text = value->text();
    if (value->isSymbol()) {
        if (char const* const mark = std::strrchr(text, '`'))
            text = mark + 1;
        if (std::strcmp(text, "None") == 0)
            text = nullptr;
    }
    data.set(text ? InternCString(text) : nullptr);
    return true;
}

bool isText(ExprObject const* value)
{
    return value->isSymbolOrString();
}

bool isFileName(ExprObject const* value)
{
    return isText(value) || value->isCallOf("FrontEnd`FileName");
}

bool isNumberOrText(ExprObject const* value)
{
    return value->isNumber() || isText(value);
}

bool isNumber(ExprObject const* value)
{
    return value->isNumber();
}

bool isRule(ExprObject const* value)
{
    return value->isRule();
}

bool isColor(ExprObject const* value)
{
    TypedColor color;
    return ReadTypedColorFromFullForm(value, color, SurfaceForms::Allowed);
}

bool areAll(ExprObject const* list, bool (*test)(ExprObject const*))
{
    for (int i = 1; i <= list->length(); ++i)
        if (!test(list->part(i)))
            return false;
    return true;
}

bool isListOfLists(ExprObject const* value, int count)
{
    return value->isListOf(2) && value->part(1)->isListOf(count) && value->part(2)->isListOf(count);
}

// Whether an expression that is kept as such has the form that its type asks for. Automatic, None and All may
// stand for any list.
bool hasForm(NoteCommandDataRHSType type, ExprRef& value)
{
    using Type = NoteCommandDataRHSType;
    const auto isListOf = [&value](bool (*test)(ExprObject const*), bool mayBeSingle) {
        if (mayBeSingle && !value->isList() && test(value.get()))
            value = MakeListExpr(value);
        return value->isSymbol() || (value->isList() && areAll(value.get(), test));
    };
    switch (type) {
    case Type::FileName:
    case Type::Directory:
        return isFileName(value.get());
    case Type::Number:
        return value->isNumber();
    case Type::StringList:
    case Type::KeywordStringList:
    case Type::SymbolList:
    case Type::KeywordList:
        return isListOf(isText, !value->isSymbol());
    case Type::FileNameList:
        return isListOf(isFileName, !value->isSymbol());
    case Type::NumberOrKeywordList:
        return isListOf(isNumberOrText, !value->isSymbol());
    case Type::NumberList:
        return isListOf(isNumber, true);
    case Type::ColorList:
        return isListOf(isColor, !value->isSymbol());
    case Type::StringRuleList:
    case Type::RuleList:
        return isListOf(isRule, true);
    case Type::StringPairList:
    case Type::StringNumberList:
    case Type::EvaluatorList:
    case Type::FileMenuList:
    case Type::FontSubstitutionList:
    case Type::FontPropertyList:
    case Type::FormatTypeList:
        return value->isList();
    case Type::FrameLabels:
        return isListOfLists(value.get(), 2);
    case Type::PageHeaders:
        return isListOfLists(value.get(), 3);
    default:
        return true;
    }
}

bool ValueReader::read(NoteCommandDataRHSType type, ExprRef& given)
{
    using Type = NoteCommandDataRHSType;
    ExprObject const* const value = given.get();
    switch (type) {
    case Type::Boolean: {
        std::uint8_t isOn;
        if (!readBoolean(value, isOn))
            return false;
        data.set(isOn);
        return true;
    }
    case Type::Keyword:
    case Type::KeywordString: {
        int code;
        if (!isKeyword(value, code))
            return false;
        data.set(code);
        return true;
    }
    case Type::Integer:
    case Type::PositiveInteger:
    case Type::Points:
    case Type::PointsOrKeyword:
    case Type::PointsOrKeywordString: {
        int number;
        if (!readInteger(value, number) ||
            (type == Type::PositiveInteger && value->isNumber() && number <= 0))
            return false;
        data.set(number);
        return true;
    }
    case Type::Real:
    case Type::RealOrKeyword: {
        double number;
        if (!readReal(value, number))
            return false;
        data.set(number);
        return true;
    }
    case Type::String:
    case Type::Symbol:
        return readText(value, data);
    case Type::Color: {
        TypedColor color;
        if (!ReadTypedColorFromFullForm(value, color, SurfaceForms::Allowed))
            return false;
        data.set(color);
        return true;
    }
    case Type::WindowSize:
    case Type::PointsPair:
        return readPair(value);
    case Type::PointsRect:
    case Type::Margins:
        return readRect(value);
    case Type::BooleanPair:
        return readBooleans(value, 2);
    case Type::BooleanTriple:
        return readBooleans(value, 3);
    case Type::BooleanQuadruple:
        return readBooleans(value, 4);
    case Type::KeywordSet:
        return readKeywordSet(value);
    case Type::RealPair:
        return readDoublePair(value, true);
    case Type::RealPairOrReal:
        if (CommandKeywordList(option) == KeywordList::BaselinePosition)
            return readBaselinePosition(value);
        return readDoublePair(value, false);
    case Type::Spacing:
        return readSpacing(value);
    case Type::RealRange:
    case Type::RealRect:
    case Type::RealMargins:
        return readDoubleRect(value);
    case Type::RealTriple:
        return option == NMenuCommand::Graphics3DBoxOptionsViewPoint ? readViewPoint(value)
                                                                     : readReals(value, 3);
    case Type::RealTriplePairs:
        return readRealPairs(value);
    case Type::SizeRange:
        return readSizes(value);
    case Type::SizeCache:
        return readSizeCache(value);
    case Type::DirectionVectors:
        return readDirections(value);
    case Type::FloatIterator:
        return readIterator(value);
    case Type::Scalar:
        return readCoordinate(value, 2, true);
    case Type::Coordinate2D:
        return readCoordinate(value, 2, false);
    case Type::Coordinate3D:
        return readCoordinate(value, 3, false);
    case Type::Grouping:
        return readGrouping(value);
    case Type::GroupOpen:
        return readGroupOpen(value);
    case Type::Appearance:
        return readAppearance(value);
    case Type::Length:
        return readLength(value);
    case Type::SymbolAndString:
        return readStringPair(value);
    default:
        if (!hasForm(type, given))
            return false;
        data.set(given.get());
        return true;
    }
}

}

bool ReadOptionData(NMenuCommand option, NoteCommandDataRHSType type, ExprRef& value, OptionData& data)
{
    return ValueReader(option, data).read(type, value);
}

bool ReadKeyword(NMenuCommand option, ExprObject const* expression, int& code)
{
    if (CommandKeywordList(option) == KeywordList::None)
        return false;
    if (expression->isSymbolOrString())
        return CommandValueFromKeyword(option, expression->text(), code);
    if (expression->isCallOf(Symbol::DirectedInfinity, 1))
        return CommandValueFromKeyword(option, expression->partReal(1) < 0 ? "-Infinity" : "Infinity", code);
    if (expression->isCallOf(Symbol::Times, 2) && expression->partReal(1) < 0 &&
        expression->part(2) == BuiltinSymbol(Symbol::Infinity))
        return CommandValueFromKeyword(option, "-Infinity", code);
    return false;
}

ExprRef KeywordExpr(NMenuCommand option, char const* keyword)
{
    switch (CommandRHSType(option)) {
    case NoteCommandDataRHSType::KeywordString:
    case NoteCommandDataRHSType::PointsOrKeywordString:
    case NoteCommandDataRHSType::KeywordSet:
        return MakeStringExpr(keyword);
    default:
        break;
    }
    if (std::strcmp(keyword, "-Infinity") == 0)
        return SharedExprs().minusInfinity;
    return MakeSymbolExpr(keyword);
}

ExprRef NumberOrKeywordExpr(NMenuCommand option, double value)
{
    if (value == std::trunc(value) && std::abs(value) < LargestSixteenths) {
        if (char const* const keyword = CommandKeywordFromValue(option, int(value)))
            return KeywordExpr(option, keyword);
        return MakeIntegerExpr(int(value));
    }
    return MakeRealExpr(value);
}

ExprRef RealOrKeywordExpr(NMenuCommand option, double value)
{
    ExprRef expression = NumberOrKeywordExpr(option, value);
    return expression->isMachineInteger() ? MakeRealExpr(value) : expression;
}

ExprRef SixteenthsOrKeywordExpr(NMenuCommand option, int value)
{
    if (char const* const keyword = CommandKeywordFromValue(option, value))
        return KeywordExpr(option, keyword);
    return value % FixCoordsPerPoint == 0 ? MakeIntegerExpr(value / FixCoordsPerPoint)
                                          : MakeRealExpr(FixCoordToPoints(value));
}

ExprRef KeywordSetExpr(NMenuCommand option, std::uint32_t bits)
{
    std::vector<ExprRef> keywords;
    for (int bit = 0; bit < 32; ++bit)
        if (bits >> bit & 1)
            if (char const* const keyword = CommandKeywordFromValue(option, FirstKeywordCode(option) + bit))
                keywords.push_back(KeywordExpr(option, keyword));
    return keywords.size() == 1 ? keywords.front() : MakeListExpr(std::span(keywords));
}
