// The options of a plot: what concerns the plotting is carried out here, and the rest goes into the graphic.
#pragma once

#include "Expressions/ExprObject.h"
#include "QuorKernel/PlotLegends.h"
#include "QuorKernel/PlotScale.h"

#include <optional>
#include <span>
#include <string_view>
#include <vector>

struct Extent
{
    double low = 0, high = 0;

    double length() const { return high - low; }
    // An axis beside it covers none of it.
    Extent withRoom() const { return {low - length() / 20, high}; }
};
// From the least to the greatest.
Extent ExtentOf(std::span<double const> values);

struct Scales
{
    Scale x = Scale::Linear, y = Scale::Linear;
};

// Empty for what is no option.
std::string_view NameOfOption(ExprObject const* option);
// Null where the picture has none.
ExprRef OptionOf(ExprObject const* graphics, std::string_view name);
// Whether the ticks of a frame are {{left, right}, {below, above}}, not those of both axes.
bool HasFourSides(ExprObject const* frameTicks);
// Of all that plots have.
std::vector<std::string_view> PlotOptionNames();

class PlotOptions
{
public:
    // Those of the call from this argument on. What no plot has is told in a line.
    PlotOptions(char const* plot, ExprObject const* call, int first, Scales scales = {});

    // On each axis.
    int points(int usual, int most) const;
    bool hasPoints() const { return bool(pointCount); }
    bool isJoined(std::size_t curve, bool usual) const;
    // What PlotStyle says of one of several curves or surfaces.
    std::vector<ExprRef> givenStyleOf(std::size_t curve, std::size_t curveCount) const;
    // The same behind a colour of its own.
    std::vector<ExprRef> styleOf(std::size_t curve, std::size_t curveCount) const;

    // Labels that are as many as the data stand beside them: the first ones beside the names above the
    // values, which a chart leaves out. So do the names in the legend where each value has one.
    void leaveOutHeadings(ExprObject const* data, bool namesValues);
    // What ChartLabels says of a value, or null.
    ExprObject const* labelOf(std::size_t value) const;
    // The labels instead of numbers, at 1, 2 and so on.
    void labelPlaces(std::size_t count);

    // The names that PlotLegends has for the curves, or else their own: as they are written, or what stands
    // above the values. Those without any are numbered. In x^2 the letter x of the axis has no value.
    void addLegend(std::vector<LegendMark> const& marks, std::vector<ExprRef> const& own = {},
                   std::vector<ExprRef> const& letters = {});

    // With the axis, where it is near; unless the call says another range.
    void showHeights(Extent const& heights);
    // They cross at 0, or else where the data begin. A frame takes their place, and their labels.
    void showAxes(Extent const& places, Extent const& heights);
    // Of several plots in one picture: where the call gives no range, they cross at this place.
    void showAxes(ExprObject const* origin);
    // Unless the call says something else.
    void set(std::string_view name, ExprRef value);

    // The usual options go behind those that are given.
    ExprRef makeGraphics(char const* head, ExprRef contents, std::string_view usual) const;

private:
    void add(ExprObject const* option, char const* plot);
    void readLegends(ExprObject const* setting, char const* plot);
    ExprObject const* given(std::string_view name) const; // null when it is not
    Scale scaleOf(int axis) const { return axis == 1 ? scales.x : scales.y; }
    // What the option PlotRange says of the axis.
    std::optional<Extent> givenRange(int axis) const;
    // Where the other axis crosses it in the data. Automatic where these are at one place, such as a level
    // line, which would hide in the axis.
    ExprRef originOf(int axis, Extent const& data) const;
    static std::vector<ExprRef> directivesOf(ExprObject const* style);

    Scales const scales;
    std::vector<ExprRef> options;
    ExprRef style, joined, pointCount, labels, legends, placeOfLegend; // null where the call does not say
};
