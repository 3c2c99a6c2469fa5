// The text of a document that is being written: pieces one after another, numbers always with a point.
#pragma once

#include "Foundation/Geometry.h"

#include <charconv>
#include <cmath>
#include <string>
#include <string_view>
#include <utility>

class GraphicsPath;

class DocumentText
{
public:
    // text.put("<g id='", number, "'>\n")
    template <class... Pieces>
    DocumentText& put(Pieces const&... pieces)
    {
        (putPiece(pieces), ...);
        return *this;
    }

    // M 0,0 L 10,0 C 10,5 5,10 0,10 Z
    DocumentText& putPath(GraphicsPath const& path);

    std::string const& view() const { return text; }
    std::string take() { return std::exchange(text, {}); }

private:
    void putPiece(std::string_view piece) { text += piece; }
    void putPiece(char const* piece) { text += piece; }
    void putPiece(char piece) { text += piece; }
    void putPiece(int number) { putNumber(number); }
    void putPiece(std::size_t number) { putNumber(number); }
    void putPiece(double number)
    {
        constexpr int significantDigits = 9;
        // No document wants to read of a negative zero.
        putNumber(number == 0 ? 0.0 : number, std::chars_format::general, significantDigits);
    }
    // In points, to a thousandth.
    void putPiece(Point const& point) { put(FixCoordToPoints(point.x), ',', FixCoordToPoints(point.y)); }
    void putPiece(FloatPoint const& point)
    {
        put(std::round(1000 * point.x) / 1000, ',', std::round(1000 * point.y) / 1000);
    }

    template <class... Arguments>
    void putNumber(Arguments... arguments)
    {
        char digits[32];
        text.append(digits, std::to_chars(digits, digits + sizeof digits, arguments...).ptr);
    }

    std::string text;
};
