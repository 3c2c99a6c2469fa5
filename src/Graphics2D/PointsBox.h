// Primitives that are given by points: dots, lines, areas. Each has one list of them, or several.
#pragma once

#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/GraphicElement.h"

#include <functional>

class BoxArguments;

class PointsBox : public PrimitiveBox
{
public:
    using PrimitiveBox::PrimitiveBox;

    static BoxSlot read(BoxArguments& arguments);

    CoordinateArray const& coordinates() const { return points; }
    void setCoordinates(ExprRef expression);

    // As long as somebody draws it and shows it himself: it is not drawn here, and the plot keeps its range.
    bool isUnfinished() const { return unfinished.isOn; }
    void setUnfinished(bool isOn);

    void findPlotRange(PlotRangeProbe& probe) const override;
    void findImageRange(ImageRangeProbe& probe) const override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    std::vector<ExprRef> writtenArguments() const override;
    std::vector<CoordinateArray const*> places() const override { return {&points}; }
    void setPlaces(std::span<ExprRef const> places) override { setCoordinates(places.front()); }

protected:
    // What of the style is drawn around each point.
    virtual StyleOption lengthAround() const = 0;
    // The points that follow one another, in drawing coordinates; one without a place divides them. Of very
    // long lines come those that show where nothing finer is seen, or only two around all of them.
    void forEachRun(CoordinateFrames const& frames, double finest,
                    std::function<void(std::span<FloatPoint const>)> const& function) const;
    int coordinateCharacters() const override { return std::max(points.characterCount() - 1, 0); }
    void update(FormatFrame& frame) override;

private:
    // Nobody draws a copy.
    struct OwnMark
    {
        OwnMark() = default;
        OwnMark(OwnMark const&) {}
        OwnMark& operator=(OwnMark const&) = delete;

        bool isOn = false;
    };

    CoordinateArray points;
    OwnMark unfinished;
};
