// Values with a structure of their own: sizes, ranges, coordinates, appearances, lengths.
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/InternedStrings.h"
#include "Options/CommandNumbers.h"
#include "Options/KeywordTypes.h"
#include "Options/Values/ValueReader.h"

#include <cmath>
#include <cstring>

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

namespace {

bool isPairWithWidth(ExprObject const* element)
{
    return element->isListOf(2) && element->part(2)->isNumber();
}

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
    range = {};
    range.values = value;
    range.isNested = isNested;
    range.maximum = havePairs ? widths : list->length() - 1;
    range.step = havePairs ? 0 : 1;
    data.set(range);
    return true;
}

namespace {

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

}

// Offset[o, Scaled[s, plain]], where each level may be missing.
bool ValueReader::readCoordinate(ExprObject const* value, int dimension, bool isScalar)
{
    GraphicCoordinate coordinate;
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
    int rule;
    if (!isKeyword(value, rule))
        return false;
    grouping.rule = GroupingRule(rule);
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
        if (!word->isSymbolOrString())
            return false;
        const auto isTaken = [word](auto& part) {
            const auto keyword = KeywordFromName<std::remove_reference_t<decltype(part)>>(word->text());
            part = keyword.value_or(part);
            return keyword.has_value();
        };
        return (place == 1 && isTaken(appearance.size)) || isTaken(appearance.frame) ||
               isTaken(appearance.size) || isTaken(appearance.state) ||
               IsKeywordOfList(KeywordList::SliderAppearance, word->text());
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
                length.points = option == CommandOrOption::PointSize ? named.pointSize : named.thickness;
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
    data.set(std::array<char const*, 2>{InternText(value->text(1)), InternText(value->text(2))});
    return true;
}
