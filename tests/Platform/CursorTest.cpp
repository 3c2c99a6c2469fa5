// The cursor and the tooltip that follow what the user does.
#include "Platform/Waiting.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Options/EvaluationContext.h"
#include "Platform/CoordinateTooltip.h"
#include "Platform/Cursors.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"

#include <gtest/gtest.h>
#include <QTest>
#include <QWidget>

TEST(CursorTest, IsThatOfTheViewUnderTheMouse)
{
    const auto window = CountedRef<DesktopWindow>::make(WindowClass::Document, StandardWindowAttributes,
                                                        Rect{1600, 1600, 4800, 3200});
    const auto view = CountedRef<DrawnView>::make(window.get(), window->contentBounds());
    window->setVisible(true);
    window->select();
    ASSERT_TRUE(runUntil([&] { return window->isActive(); }));
    const auto moveTo = [&](int x) { QTest::mouseMove(window->toolkitWidget()->windowHandle(), {x, 20}); };
    const auto shape = [&] { return view->widget()->cursor().shape(); };
    moveTo(20);
    SetMouseCursor(MouseCursor::ResizeHorizontally);
    EXPECT_EQ(Qt::SizeHorCursor, shape());
    HideCursorUntilMoved();
    EXPECT_EQ(Qt::BlankCursor, shape());
    SetMouseCursor(MouseCursor::DrawLine);
    EXPECT_EQ(Qt::BlankCursor, shape()) << "hidden until the mouse moves";
    moveTo(30);
    EXPECT_EQ(Qt::BitmapCursor, shape());
    SetMouseCursor();
    EXPECT_EQ(Qt::ArrowCursor, shape());
}

TEST(CoordinateTooltipTest, ShowsCoordinatesAsTheGraphicWants)
{
    EvaluationContext context;
    const auto tooltip = [&](char const* function, bool withHint) {
        return ExprToString(
            MakeCoordinateTooltip(context, MakeSymbolExpr(function).get(), 0.123456, 10, withHint).get());
    };
    EXPECT_EQ("\"{0.1235, 10}\"", tooltip("Identity", false));
    EXPECT_EQ("None", tooltip("None", false));
    EXPECT_TRUE(tooltip("None", true).starts_with("StyleBox["));
    EXPECT_TRUE(tooltip("Automatic", true).starts_with("GridBox[{{\"{0.1235, 10}\"}, {StyleBox["));
}
