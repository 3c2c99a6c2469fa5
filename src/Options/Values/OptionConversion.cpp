#include "Options/Values/OptionConversion.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Options/CommandNumbers.h"
#include "Options/Values/OptionValueTable.h"
#include "Options/Values/ValueReader.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>

namespace {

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
    data.set(text ? InternText(text) : nullptr);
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

// ParentList stands for the rules around.
bool isRule(ExprObject const* value)
{
    return value->isRule() || (value->isSymbol() && std::string_view(value->text()).ends_with("ParentList"));
}

bool isColor(ExprObject const* value)
{
    TypedColor color;
    return ReadTypedColor(value, color, SurfaceForms::Allowed);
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
bool hasForm(OptionValueType type, ExprRef& value)
{
    using Type = OptionValueType;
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

}

bool ValueReader::isInRange(ExprObject const* number) const
{
    struct Range
    {
        CommandOrOption option;
        double least, most;
    };
    // What layout can work with.
    static constexpr Range ranges[] = {
        {CommandOrOption::FontSize, 0, LargestFontSize},
        {CommandOrOption::FontTracking, -1000, 1000},
        {CommandOrOption::Magnification, SmallestMagnification, LargestMagnification},
        {CommandOrOption::ExactMagnification, SmallestMagnification, LargestMagnification},
    };
    const auto range = std::ranges::find(ranges, option, &Range::option);
    const double value = number->realValue();
    return range == std::end(ranges) || (value >= range->least && value <= range->most);
}

bool ValueReader::read(OptionValueType type, ExprRef& given)
{
    using Type = OptionValueType;
    ExprObject const* const value = given.get();
    if (value->isNumber() && !isInRange(value))
        return false;
    // A part of a graphic's width, which only the graphic can tell.
    if (option == CommandOrOption::FontSize && value->isCallOf(Symbol::Scaled, 1) &&
        value->part(1)->isNumber()) {
        data.set(DefaultOptionValue(option)->intValue());
        return true;
    }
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
        if (!ReadTypedColor(value, color, SurfaceForms::Allowed))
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
        return option == CommandOrOption::Graphics3DBoxOptionsViewPoint ? readViewPoint(value)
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

bool ReadOptionData(CommandOrOption option, OptionValueType type, ExprRef& value, OptionData& data)
{
    return ValueReader(option, data).read(type, value);
}

bool ReadKeyword(CommandOrOption option, ExprObject const* expression, int& code)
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

ExprRef KeywordExpr(CommandOrOption option, char const* keyword)
{
    switch (CommandValueType(option)) {
    case OptionValueType::KeywordString:
    case OptionValueType::PointsOrKeywordString:
    case OptionValueType::KeywordSet:
        return MakeStringExpr(keyword);
    default:
        break;
    }
    if (std::strcmp(keyword, "-Infinity") == 0)
        return SharedExprs().minusInfinity;
    return MakeSymbolExpr(keyword);
}

ExprRef NumberOrKeywordExpr(CommandOrOption option, double value)
{
    if (value == std::trunc(value) && std::abs(value) < LargestSixteenths) {
        if (char const* const keyword = CommandKeywordFromValue(option, int(value)))
            return KeywordExpr(option, keyword);
        return MakeIntegerExpr(int(value));
    }
    return MakeRealExpr(value);
}

ExprRef RealOrKeywordExpr(CommandOrOption option, double value)
{
    ExprRef expression = NumberOrKeywordExpr(option, value);
    return expression->isMachineInteger() ? MakeRealExpr(value) : expression;
}

ExprRef SixteenthsOrKeywordExpr(CommandOrOption option, int value)
{
    if (char const* const keyword = CommandKeywordFromValue(option, value))
        return KeywordExpr(option, keyword);
    return value % FixCoordsPerPoint == 0 ? MakeIntegerExpr(value / FixCoordsPerPoint)
                                          : MakeRealExpr(FixCoordToPoints(value));
}

ExprRef KeywordSetExpr(CommandOrOption option, std::uint32_t bits)
{
    std::vector<ExprRef> keywords;
    for (int bit = 0; bit < 32; ++bit)
        if (bits >> bit & 1)
            if (char const* const keyword = CommandKeywordFromValue(option, FirstKeywordCode(option) + bit))
                keywords.push_back(KeywordExpr(option, keyword));
    return keywords.size() == 1 ? keywords.front() : MakeListExpr(std::span(keywords));
}
