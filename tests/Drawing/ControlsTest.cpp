// Controls in the desktop's style, which without a desktop is the toolkit's own, and in the plain look.
#include "Drawing/BackEnds/MeasuringGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"

#include <functional>
#include <gtest/gtest.h>

namespace {

constexpr FixCoord pt = FixCoordsPerPoint;
constexpr int width = 120, height = 60;
constexpr Rect place{20 * pt, 15 * pt, 100 * pt, 45 * pt};

std::vector<std::uint32_t> pixelsOf(std::function<void(Graphics&)> const& draw)
{
    const CountedRef<Bitmap> bitmap = Bitmap::create(width, height, false);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
    draw(*graphics);
    graphics->flush();
    std::vector<std::uint32_t> pixels;
    for (int i = 0; i < width * height; ++i)
        pixels.push_back(GetBitmapPixel(bitmap.get(), std::uint32_t(i % width), std::uint32_t(i / width)));
    return pixels;
}

Rect inkOf(std::vector<std::uint32_t> const& pixels)
{
    Rect ink = InvertedRect;
    for (int i = 0; i < int(pixels.size()); ++i)
        if ((pixels[std::size_t(i)] & 0xFFFFFF) != 0xFFFFFF)
            ink.unionWith({i % width * pt, i / width * pt, (i % width + 1) * pt, (i / width + 1) * pt});
    return ink;
}

template <class Info>
Info at(Rect const& bounds, bool plain)
{
    Info info;
    info.bounds = bounds;
    info.genericRendering = plain;
    return info;
}

}

class Controls : public testing::TestWithParam<bool>
{
protected:
    // Two states look different, and neither leaves its bounds.
    template <class Info, class Change>
    void expectVisible(char const* what, Info info, Change change)
    {
        const auto before = pixelsOf([&](Graphics& graphics) { graphics.drawControl(info); });
        change(info);
        const auto after = pixelsOf([&](Graphics& graphics) { graphics.drawControl(info); });
        EXPECT_NE(before, after) << what;
        Rect allowed = place;
        allowed.unionWith(inkOf(before));
        EXPECT_EQ(allowed, place) << what;
    }
};

TEST_P(Controls, showTheirStateInTheirBounds)
{
    for (int kind = int(ButtonKind::DialogBox); kind <= int(ButtonKind::ActionMenu); ++kind) {
        ButtonInfo button = at<ButtonInfo>(place, GetParam());
        button.kind = ButtonKind(kind);
        const bool isTab = button.kind == ButtonKind::Tab || button.kind == ButtonKind::ActiveTab;
        expectVisible(("button " + std::to_string(kind)).c_str(), button, [&](ButtonInfo& info) {
            if (isTab)
                info.kind = info.kind == ButtonKind::Tab ? ButtonKind::ActiveTab : ButtonKind::Tab;
            else
                info.pressed = true;
        });
    }
    for (bool radio : {false, true}) {
        CheckboxInfo checkbox = at<CheckboxInfo>(place, GetParam());
        checkbox.radio = radio;
        expectVisible("checkbox", checkbox, [](CheckboxInfo& info) { info.value = 1; });
    }
    for (SliderKind kind : {SliderKind::Vertical, SliderKind::Horizontal, SliderKind::TwoDimensional}) {
        SliderInfo slider = at<SliderInfo>(place, GetParam());
        slider.kind = kind;
        expectVisible("slider", slider, [](SliderInfo& info) { info.value = 0.5; });
        expectVisible("slider's marker", slider, [](SliderInfo& info) { info.value = -0.5; });
    }
    expectVisible("opener", at<OpenerInfo>(place, GetParam()), [](OpenerInfo& info) { info.open = true; });
    ProgressBarInfo bar = at<ProgressBarInfo>(place, GetParam());
    expectVisible("progress", bar, [](ProgressBarInfo& info) { info.value = 0.5; });
    bar.value = -1;
    expectVisible("endless progress", bar, [](ProgressBarInfo& info) { info.phase = 1e9 + 0.5; });
}

// Nothing about a control depends on where it is.
TEST_P(Controls, lookTheSameEverywhere)
{
    const auto partOf = [](std::vector<std::uint32_t> const& pixels, int left, int top) {
        std::vector<std::uint32_t> part;
        for (int y = top; y < top + 24; ++y)
            part.insert(part.end(), pixels.begin() + y * width + left,
                        pixels.begin() + y * width + left + 50);
        return part;
    };
    for (SliderKind kind : {SliderKind::Horizontal, SliderKind::Vertical}) {
        SliderInfo slider = at<SliderInfo>({0, 0, 50 * pt, 24 * pt}, GetParam());
        slider.kind = kind;
        slider.value = 0.25;
        const auto atOrigin = pixelsOf([&](Graphics& graphics) { graphics.drawControl(slider); });
        OffsetRect(slider.bounds, 60 * pt, 30 * pt);
        const auto away = pixelsOf([&](Graphics& graphics) { graphics.drawControl(slider); });
        const auto first = partOf(atOrigin, 0, 0), second = partOf(away, 60, 30);
        int different = 0;
        for (std::size_t i = 0; i < first.size(); ++i)
            different += first[i] != second[i];
        EXPECT_LE(different, 2) << int(kind) << ": antialiasing rounds";
    }
}

INSTANTIATE_TEST_SUITE_P(Looks, Controls, testing::Values(false, true),
                         [](auto const& info) { return info.param ? "Plain" : "Desktop"; });

TEST(TabLayout, standsTheRowAtItsSide)
{
    struct Case
    {
        TabSide side;
        Alignment alignment;
        Rect firstTab, frame;
    };
    constexpr Alignment automatic = Alignment::Automatic, right = Alignment::Right;
    const Rect content{0, 0, 200 * pt, 100 * pt};
    const Rect frame{-4 * pt, -4 * pt, 204 * pt, 104 * pt};
    for (Case const& c : {Case{TabSide::Top, automatic, {-4 * pt, -20 * pt, 50 * pt, -3 * pt}, frame},
                          Case{TabSide::Bottom, automatic, {-4 * pt, 103 * pt, 50 * pt, 120 * pt}, frame},
                          Case{TabSide::Left, automatic, {-57 * pt, -4 * pt, -3 * pt, 13 * pt}, frame},
                          Case{TabSide::Top, right, {96 * pt, -20 * pt, 150 * pt, -3 * pt}, frame}}) {
        TabInfo info;
        info.genericRendering = true;
        info.contentRect = content;
        info.placement = c.side;
        info.alignment = c.alignment;
        for (int i = 0; i < 2; ++i) {
            info.labelOrigins.add({});
            info.labelRects.add({0, -10 * pt, 50 * pt, 3 * pt});
        }
        MeasuringGraphics().layOutTabs(info);
        EXPECT_EQ(info.tabRects[0], c.firstTab) << int(c.side) << ' ' << int(c.alignment);
        EXPECT_EQ(info.frameRect, c.frame);
        Rect all = info.frameRect;
        for (Rect const& tab : info.tabRects)
            all.unionWith(tab);
        EXPECT_EQ(info.bounds, all);
    }
}

// A row longer than the content widens the pane to both sides.
TEST(TabLayout, makesRoomForTheRow)
{
    TabInfo info;
    info.genericRendering = true;
    info.contentRect = {0, 0, 20 * pt, 20 * pt};
    info.labelOrigins.add({});
    info.labelRects.add({0, -10 * pt, 100 * pt, 3 * pt});
    MeasuringGraphics().layOutTabs(info);
    EXPECT_EQ(info.frameRect.width(), info.tabRects[0].width());
    EXPECT_EQ(info.frameRect.left + info.frameRect.right, 20 * pt);
}
