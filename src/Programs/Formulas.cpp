// program quorvelline-boxes on contents
// Sets a page of formulas (Boxes/Inspection/FormulaSheet.h): in a window, as a picture or document, or as
// text.
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Contents/InitContents.h"
#include "Drawing/Graphics.h"
#include "Foundation/System/Threads.h"
#include "Platform/Application.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <string_view>

namespace {

constexpr char Usage[] = "usage: quorvelline-boxes [--dump | --to FILE.png|.pdf|.svg|.calls] [SHEET | -]\n";

class SheetView : public DrawnView
{
public:
    SheetView(DesktopWindow* window, FormulaSheet const& sheet)
        : DrawnView(window, sheet.page()), sheet(sheet)
    {}

private:
    void draw(Graphics& graphics, Rect const& dirty) override
    {
        graphics.eraseRect(dirty, 0);
        sheet.draw(graphics);
    }

    FormulaSheet const& sheet;
};

class SheetWindow : public DesktopWindow
{
public:
    explicit SheetWindow(FormulaSheet const& sheet)
        : DesktopWindow(WindowClass::Document, CloseBox | MinimizeBox, sheet.page()),
          view(CountedRef<SheetView>::make(this, sheet))
    {
        setTitle(u"Formulas");
        setVisible(true);
    }
    void closeRequested() override { Application::shared().quit(); }

private:
    CountedRef<SheetView> const view;
};

std::string readAll(std::istream& stream)
{
    return {std::istreambuf_iterator<char>(stream), {}};
}

}

static int run(int argumentCount, char** arguments)
{
    bool dumps = false;
    std::string target, source;
    for (int i = 1; i < argumentCount; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "--dump")
            dumps = true;
        else if (argument == "--to" && i + 1 < argumentCount)
            target = arguments[++i];
        else if (argument.starts_with("--"))
            return std::fputs(Usage, stderr), 2;
        else
            source = argument;
    }
    if (dumps || !target.empty())
        setenv("QT_QPA_PLATFORM", "offscreen", 1); // no window
    Application::shared().initialize(argumentCount, arguments);
    const std::filesystem::path program = std::filesystem::canonical("/proc/self/exe");
    const std::filesystem::path resources = program.parent_path() / "SystemFiles/FrontEnd";
    if (!LoadForFormulas(resources / "TextResources"))
        return 1;
    if (source.empty())
        source = resources / "Samples/Formulas.box";

    std::ifstream file(source);
    std::istream& input = source == "-" ? std::cin : file;
    const std::string text = readAll(input);
    if (!input)
        return std::fprintf(stderr, "%s could not be read\n", source.c_str()), 1;
    const FormulaSheet sheet(text);
    if (dumps && std::fputs(sheet.dump().c_str(), stdout) >= 0 && std::fflush(stdout) == 0)
        return 0;
    if (dumps)
        return std::perror("The boxes could not be printed"), 1;
    if (!target.empty())
        return sheet.drawToFile(target) ? 0 : 1;
    const SheetWindow window(sheet);
    return Application::shared().run();
}

int main(int argumentCount, char** arguments)
{
    EndProcess(run(argumentCount, arguments));
}
