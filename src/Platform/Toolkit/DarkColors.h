// Styles make an outline a little darker than its ground, and what is pressed too. On dark grounds, and most
// of all on black, only what comes nearer to the colour of the text is seen.
#pragma once

#include <QColor>

inline bool IsDark(QColor const& color)
{
    constexpr int half = 128;
    return color.lightness() < half;
}

// So much of the way from one to the other.
inline QColor MixedColor(QColor const& ground, QColor const& text, double part)
{
    const auto mix = [part](int from, int to) { return qRound(from + (to - from) * part); };
    return QColor(mix(ground.red(), text.red()), mix(ground.green(), text.green()),
                  mix(ground.blue(), text.blue()));
}

// For whatever styles make outlines of: they darken it.
inline QColor OutlineOn(QColor const& ground, QColor const& text)
{
    constexpr double part = 0.65;
    return IsDark(ground) ? MixedColor(ground, text, part) : ground;
}
