#include "Graphics2D/GeometricTransformationBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Traversal.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphEditNaryBox.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Options/EvaluationContext.h"

namespace {

// A way, a matrix, or both.
bool readTransformation(ExprObject const& value, Transform2D& transform)
{
    ExprObject const* const first = value.isList() ? value.part(1) : nullptr;
    if (!first)
        return false;
    if (value.isVector(2)) {
        transform = {1, 0, 0, 1, value.partReal(1), value.partReal(2)};
        return true;
    }
    const bool hasBoth = value.length() == 2 && first->isMatrix(2, 2) && value.part(2)->isVector(2);
    ExprObject const* const matrix = hasBoth ? first : &value;
    if (!matrix->isMatrix(2, 2))
        return false;
    const double x = hasBoth ? value.partReal(2, 1) : 0, y = hasBoth ? value.partReal(2, 2) : 0;
    transform = {
        matrix->partReal(1, 1), matrix->partReal(2, 1), matrix->partReal(1, 2), matrix->partReal(2, 2), x, y};
    return true;
}

template <class Probe, class Visit>
void within(Probe& probe, Transform2D const& transform, Visit const& visit)
{
    const Transform2D outer = probe.transform;
    probe.transform.multiply(transform);
    visit();
    probe.transform = outer;
}

}

BoxSlot GeometricTransformationBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    BoxSlot content = ReadGraphicsContent(arguments);
    ExprRef transformation = arguments.readExpr();
    BoxSlot box = CreateBox(arguments.type().number, {&content, 1}, arguments.readOptions());
    static_cast<GeometricTransformationBox&>(*box).written = std::move(transformation);
    return box;
}

void GeometricTransformationBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    EvaluationContext context(this, &info->env);
    const ExprRef value = EvaluateFullFormForOption(context, written.get(), {.numeric = true});
    if (!value || !readTransformation(*value, transform))
        ReportAboutExpression(TextResource::GETransformBadTransform, written.get());
    frame.formatChildren();
}

void GeometricTransformationBox::findPlotRange(PlotRangeProbe& probe) const
{
    within(probe, transform, [&] { GraphEditBox::findPlotRange(probe); });
}

void GeometricTransformationBox::findImageRange(ImageRangeProbe& probe) const
{
    within(probe, transform, [&] { GraphEditBox::findImageRange(probe); });
}

void GeometricTransformationBox::place(FormatInfo& info)
{
    DrawingWorld& world = info.drawingWorld();
    Transform2D own = world.frame().device.inverse();
    world.pushUserTransform(transform);
    GraphEditBox::place(info);
    own.multiply(world.frame().device);
    world.popFrame();
    NRect extent;
    Transform2D::mapRect(extent, own, boundingRect());
    setExtent(extent);
}

bool GeometricTransformationBox::traverseChildren(int x, int y, int position, TraverseData& data)
{
    pushTransform(*data.world, {});
    const bool isStopped = ChildedPrimitiveBox::traverseChildren(x, y, position, data);
    data.world->popFrame();
    return isStopped;
}

bool GeometricTransformationBox::drawFunc(int x, int y, int position, DrawData& data)
{
    return traverseChildren(x, y, position, data);
}
