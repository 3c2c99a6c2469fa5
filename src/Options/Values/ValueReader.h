// The reader behind ReadOptionData. For the sources of option conversion alone.
#pragma once

#include "Options/Values/OptionConversion.h"

// None that is larger can pass for a keyword by overflow.
constexpr int LargestSixteenths = 1 << 30;

// Reads the typed form of one option's value. Keywords come first for everything that is no plain expression.
class ValueReader
{
public:
    ValueReader(CommandOrOption option, OptionData& data) : option(option), data(data) {}

    // A list that may be given as its only element comes back as the list.
    bool read(OptionValueType type, ExprRef& value);

private:
    bool isInRange(ExprObject const* number) const;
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

    CommandOrOption option;
    OptionData& data;
};
