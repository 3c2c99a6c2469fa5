#include "Graphics3D/Decorations/FaceGridsBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxWalks.h"
#include "Controls/TickSpacing.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/Decorations/Pieces.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics3D/Graphics3DBox.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int mostLines = 5;

struct GridFault
{
    TextResource message;
    ExprObject const* where;
};

// What is drawn on one face: for both axes in it Automatic, None or a list of values.
struct FaceGrid
{
    int axis = 0;
    bool isAtMost = false;
    ExprRef lines[2] = {Symbol::Automatic, Symbol::Automatic};

    bool isAutomatic() const { return lines[0] == Symbol::Automatic && lines[1] == Symbol::Automatic; }
};

// {0, 0, -1} is the face where z is least.
FaceGrid readFace(ExprObject const* vector)
{
    if (!vector->isListOf(3))
        throw GridFault{TextResource::GEFaceGridsBadFaceVector, vector};
    FaceGrid face;
    int found = 0;
    for (int i = 1; i <= 3; ++i) {
        if (!vector->part(i)->isMachineInteger())
            throw GridFault{TextResource::GEFaceGridsBadFaceVector, vector};
        const int value = vector->partInteger(i);
        if (value < -1 || value > 1)
            throw GridFault{TextResource::GEFaceGridsBadFaceVectorValue, vector};
        if (value == 0)
            continue;
        face.axis = i - 1;
        face.isAtMost = value > 0;
        ++found;
    }
    if (found != 1)
        throw GridFault{found == 0 ? TextResource::GEFaceGridsOneOneRequired
                                   : TextResource::GEFaceGridsOnlyOneOneAllowed,
                        vector};
    return face;
}

// Each face has one: the last, or an automatic one.
void put(std::vector<FaceGrid>& grids, FaceGrid face)
{
    const auto known = std::ranges::find_if(grids, [&](FaceGrid const& each) {
        return each.axis == face.axis && each.isAtMost == face.isAtMost;
    });
    if (known == grids.end())
        grids.push_back(std::move(face));
    else if (!known->isAutomatic())
        *known = std::move(face);
}

std::vector<FaceGrid> readGrids(ExprObject const* option)
{
    std::vector<FaceGrid> grids;
    if (option == BuiltinSymbol(Symbol::None))
        return grids;
    if (option == BuiltinSymbol(Symbol::All)) {
        for (int axis = 0; axis < 3; ++axis)
            for (const bool isAtMost : {false, true})
                grids.push_back({axis, isAtMost});
        return grids;
    }
    if (!option->isList())
        throw GridFault{TextResource::GEFaceGridsBadValue, option};
    for (int i = 1; i <= option->length(); ++i) {
        ExprObject const* const entry = option->part(i);
        if (!entry->isList())
            throw GridFault{TextResource::GEFaceGridsBadFaceSpecNotList, entry};
        if (entry->length() > 0 && entry->part(1)->isNumber()) {
            put(grids, readFace(entry));
            continue;
        }
        if (entry->length() == 0 || !entry->part(1)->isList())
            throw GridFault{TextResource::GEFaceGridsElementNotNumberOrList, entry};
        FaceGrid face = readFace(entry->part(1));
        if (!entry->isListOf(2) || !entry->part(2)->isListOf(2))
            throw GridFault{TextResource::GEFaceGridsBadLineSpec, entry};
        for (int direction : {0, 1})
            face.lines[direction] = entry->part(2, direction + 1);
        put(grids, std::move(face));
    }
    return grids;
}

std::vector<double> automaticValues(PlotInterval const& range)
{
    const double room = 0.02 * range.length();
    const TickSpacing spacing = ComputeTickSpacing(range.min - room, range.max + room, mostLines);
    const double step = spacing.step * std::max(spacing.minorTicks, 1);
    std::vector<double> values;
    if (!(step > 0))
        return values;
    constexpr double tolerance = 1e-6;
    const double last = range.max / step + tolerance;
    for (double i = std::ceil(range.min / step - tolerance); i <= last; ++i)
        values.push_back(i * step);
    return values;
}

// Lines at values of one axis of the face, along the other.
ExprRef makeLines(PlotRange const& range, FaceGrid const& face, int across, int along,
                  ExprObject const* values)
{
    std::vector<ExprRef> lines;
    const auto add = [&](double value, ExprObject const* style) {
        std::array<std::array<double, 3>, 2> ends = {};
        for (const std::size_t end : {0, 1}) {
            PlotInterval const& height = range[std::size_t(face.axis)];
            PlotInterval const& length = range[std::size_t(along)];
            ends[end][std::size_t(face.axis)] = face.isAtMost ? height.max : height.min;
            ends[end][std::size_t(across)] = value;
            ends[end][std::size_t(along)] = end == 0 ? length.min : length.max;
        }
        lines.push_back(WithDirectives(
            style,
            MakeFunctionExpr("Line3DBox", MakeListExpr(MakeListExpr(std::span<double const>(ends[0])),
                                                       MakeListExpr(std::span<double const>(ends[1]))))));
    };
    PlotInterval const& shown = range[std::size_t(across)];
    if (values == BuiltinSymbol(Symbol::Automatic)) {
        for (const double value : automaticValues(shown))
            add(value, nullptr);
    } else if (!values->isList() && values != BuiltinSymbol(Symbol::None)) {
        ReportAboutExpression(TextResource::GEFaceGridsBadLineSpec, values);
    }
    for (int i = 1; values->isList() && i <= values->length(); ++i) {
        ExprObject const* const given = values->part(i);
        const bool isStyled = given->isListOf(2) && given->part(1)->isNumber();
        if (!isStyled && !given->isNumber())
            throw GridFault{TextResource::GEFaceGridsBadStyledLineSpec, given};
        const double value = isStyled ? given->partReal(1) : given->realValue();
        if (value >= shown.min && value <= shown.max)
            add(value, isStyled ? given->part(2) : nullptr);
    }
    return MakeListExpr(std::span<ExprRef const>(lines));
}

}

void FaceGridsBox::makeContent(GraphicRoot const& root, FormatPass& info)
{
    auto const& graphic = static_cast<Graphics3DBox const&>(root);
    std::vector<BoxSlot> parts;
    faces.clear();
    const auto add = [&](FaceGrid const& face, int across, int along, ExprRef const& values) {
        const ExprRef lines = makeLines(graphic.plotRange(), face, across, along, values.get());
        parts.push_back(Styled(PieceFrom(lines, BoxContext::Graphics3D),
                               graphic.option(Graphic3DOption::DefaultFaceGridsStyle),
                               graphic.option(Graphic3DOption::FaceGridsStyle), across));
        faces.push_back({face.axis, face.isAtMost});
    };
    try {
        for (FaceGrid const& face : readGrids(graphic.option(Graphic3DOption::FaceGrids).display())) {
            const int first = face.axis == 0 ? 1 : 0, second = face.axis == 2 ? 1 : 2;
            add(face, first, second, face.lines[0]);
            add(face, second, first, face.lines[1]);
        }
    } catch (GridFault const& fault) {
        ReportAboutExpression(fault.message, fault.where);
        parts.clear();
        faces.clear();
    }
    setContent(parts.empty() ? nullptr : CreateBox(BoxTypeNumber::List3DBox, parts), info);
}

bool FaceGridsBox::draw(int, int, int, DrawingWalk& data)
{
    drawFaces(data, false);
    return false;
}

void FaceGridsBox::drawFaces(DrawingWalk& data, bool areInFront)
{
    Camera const& camera = static_cast<Graphics3DBox const&>(*parent).camera();
    for (std::size_t i = 0; i < faces.size(); ++i)
        if (camera.isFaceInFront(faces[i].axis, faces[i].isAtMost) == areInFront)
            data.visit(*child()->child(int(i)), 0, 0, 0);
}
