// program quorvelline-formula on contents
// A window around one formula, to write in by hand.
#include "Boxes/Inspection/DefaultSheet.h"
#include "Contents/InitContents.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Graphics.h"
#include "Drawing/PageFile.h"
#include "Editing/FormulaPlayer.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/System/Threads.h"
#include "Foundation/Text/UTF8.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/Application.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopTheme.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <span>
#include <sstream>
#include <string_view>
#include <vector>

namespace {

constexpr char Usage[] = R"(usage: quorvelline-formula [--to FILE.png|.pdf|.svg|.calls] [STEP]...
Each step is text to type, keys, commands and clicks, such as "a+b Shift-Left*2 Command-/ 2" (docs/steps.md).
With --to nothing opens: the file shows the formula after each step.
)";

constexpr FixCoord Margin = 16 * FixCoordsPerPoint;
constexpr Rect WindowBounds = {120 * FixCoordsPerPoint, 120 * FixCoordsPerPoint, 760 * FixCoordsPerPoint,
                               440 * FixCoordsPerPoint};

// Larger than in a notebook: nothing else is to be seen.
CellStyle* formulaStyle()
{
    const ExprRef rules = ParseStringToExpr("{FontSize -> 18}");
    ExprObject const* const list = rules.get();
    return ReadCellStyleFromExprs({&list, 1}, DefaultSheetStyle("Input"));
}

// What is a formula here and something else in a notebook: "two", {1,2}, x*2, !a.
bool isTyped(Step const& step)
{
    switch (step.kind) {
    case Step::Key: {
        const char last = step.text.back();
        return step.count != 1 && (step.text.size() == 1 || (last >= '0' && last <= '9'));
    }
    case Step::Command:
        return CommandNumberFromName(step.text) == CommandOrOption::None;
    case Step::Press:
        return step.press.cell != 0;
    default:
        return true;
    }
}

void carryOut(FormulaEditor& editor, std::string_view steps)
{
    std::istringstream words{std::string(steps)};
    for (std::string word; words >> word;) {
        if (!isTyped(ReadSteps(word).front())) {
            std::fputs(FormulaPlayer(editor).play(word).c_str(), stderr);
            continue;
        }
        for (const Unicode character : FromUTF8(word))
            editor.typeText({&character, 1});
    }
}

// The window has no menus, but their keys work.
CommandOrOption menuCommandOf(DesktopEvent const& event)
{
    const bool isRedo = event.keyCode == 'Z' && event.modifiers == (CtrlKey | ShiftKey);
    if (event.kind != EventKind::KeyDown || (event.modifiers != CtrlKey && !isRedo))
        return CommandOrOption::None;
    return isRedo                 ? CommandOrOption::Redo
           : event.keyCode == 'Z' ? CommandOrOption::Undo
           : event.keyCode == 'A' ? CommandOrOption::SelectAll
           : event.keyCode == '.' ? CommandOrOption::ExpandSelection
                                  : CommandOrOption::None;
}

void drawAt(Point const& corner, FormulaEditor& editor, Graphics& graphics, Rect area)
{
    graphics.gsave();
    Transform2D placement;
    placement.translate(FixCoordToPoints(corner.x), FixCoordToPoints(corner.y));
    graphics.concatTransform(placement);
    OffsetRect(area, -corner.x, -corner.y);
    editor.draw(graphics, area);
    graphics.grestore();
}

class FormulaView final : public DrawnView
{
public:
    FormulaView(DesktopWindow* window, FormulaEditor& editor)
        : DrawnView(window, window->contentBounds()), editor(editor)
    {
        editor.setWidth(lineWidth());
        editor.areaChanged = [this] { invalidateChanges(); };
    }
    ~FormulaView() override { editor.areaChanged = nullptr; }

    bool handleEvent(DesktopEvent& event) override
    {
        if (event.kind == EventKind::ViewBoundsChanged)
            editor.setWidth(lineWidth());
        editor.origin = convertPoint({Margin, Margin}, nullptr);
        if (const CommandOrOption command = menuCommandOf(event); command != CommandOrOption::None)
            return editor.doCommand(command) == 0;
        return editor.handleEvent(event) || DrawnView::handleEvent(event);
    }

private:
    void draw(Graphics& graphics, Rect const& dirty) override
    {
        graphics.eraseRect(dirty, 0);
        drawAt({Margin, Margin}, editor, graphics, dirty);
    }

    FixCoord lineWidth() const { return std::max(bounds().right - 2 * Margin, Margin); }

    void invalidateChanges()
    {
        Rect area = editor.takeChangedArea();
        OffsetRect(area, Margin, Margin);
        if (IntersectRects(area, bounds(), area))
            invalidate(area);
    }

    FormulaEditor& editor;
};

class FormulaWindow final : public DesktopWindow
{
public:
    explicit FormulaWindow(FormulaEditor& editor)
        : DesktopWindow(WindowClass::Document, StandardWindowAttributes, WindowBounds),
          view(CountedRef<FormulaView>::make(this, editor))
    {
        setTitle(u"Formula");
        setVisible(true);
        setFocus(view.get());
    }

    bool handleEvent(DesktopEvent& event) override
    {
        if (event.kind == EventKind::WindowBoundsChanged)
            view->setFrame(contentBounds());
        return DesktopWindow::handleEvent(event);
    }
    void closeRequested() override { Application::shared().quit(); }

private:
    CountedRef<FormulaView> const view;
};

// The steps below one another, each beside the formula that it leaves.
class WrittenSteps
{
public:
    explicit WrittenSteps(std::span<char const* const> steps) : steps(steps)
    {
        for (std::size_t i = 0; i < steps.size(); ++i) {
            formulas.push_back(std::make_unique<FormulaEditor>(nullptr, formulaStyle()));
            for (char const* const step : steps.first(i + 1))
                carryOut(*formulas.back(), step);
            page.right = std::max(page.right, FormulaColumn + formulas.back()->bounds().right + Margin);
            page.bottom += formulas.back()->bounds().bottom + Margin;
        }
        page = {0, 0, CeilToPoint(page.right), CeilToPoint(page.bottom)};
    }

    bool drawToFile(std::string const& path) const
    {
        return DrawPageToFile(path, page, [this](Graphics& graphics) { draw(graphics); });
    }

private:
    static constexpr FixCoord FormulaColumn = 200 * FixCoordsPerPoint;

    void draw(Graphics& graphics) const
    {
        const GraphicsScope port(graphics);
        ResetPen(graphics);
        FixCoord top = Margin;
        for (std::size_t i = 0; i < steps.size(); ++i) {
            FormulaEditor& formula = *formulas[i];
            graphics.moveTo(Margin, top + formula.root().ascent);
            DrawTextAtCurrentPoint(graphics, DefaultSheetStyle("Text", "TextForm")->font, FromUTF8(steps[i]));
            const FixCoord bottom = top + formula.bounds().bottom;
            drawAt({FormulaColumn, top}, formula, graphics, {FormulaColumn, top, page.right, bottom});
            top = bottom + Margin;
        }
    }

    std::span<char const* const> const steps;
    std::vector<std::unique_ptr<FormulaEditor>> formulas;
    Rect page = {0, 0, 0, Margin};
};

}

static int run(int argumentCount, char** arguments)
{
    std::string target;
    std::vector<char const*> steps;
    for (int i = 1; i < argumentCount; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "--to" && i + 1 < argumentCount)
            target = arguments[++i];
        else if (argument.starts_with("--"))
            return std::fputs(Usage, stderr), 2;
        else
            steps.push_back(arguments[i]);
    }
    if (!target.empty())
        setenv("QT_QPA_PLATFORM", "offscreen", 1); // no window
    Application::shared().initialize(argumentCount, arguments);
    const std::filesystem::path program = std::filesystem::canonical("/proc/self/exe");
    if (!LoadForFormulas(program.parent_path() / "SystemFiles/FrontEnd/TextResources"))
        return 1;
    FollowDesktopTheme();
    if (!target.empty())
        return WrittenSteps(steps).drawToFile(target) ? 0 : 1;

    FormulaEditor editor(nullptr, formulaStyle());
    for (char const* const step : steps)
        carryOut(editor, step);
    const FormulaWindow window(editor);
    return Application::shared().run();
}

int main(int argumentCount, char** arguments)
{
    EndProcess(run(argumentCount, arguments));
}
