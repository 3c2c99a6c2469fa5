#include "Notebook/AttachedWindows.h"

#include "Boxes/EvaluationServices.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Notebook/Notebook.h"
#include "Platform/MenuRefresh.h"

#include <algorithm>

namespace {

std::vector<AttachedWindow>& windows()
{
    static Everlasting<std::vector<AttachedWindow>> only;
    return *only;
}

AttachedWindow::Kind kindOf(std::string_view name)
{
    return name == "Java"   ? AttachedWindow::Java
           : name == ".NET" ? AttachedWindow::NET
                            : AttachedWindow::Other;
}

AttachedWindow* find(std::string_view identifier)
{
    auto const found = std::ranges::find(windows(), identifier, &AttachedWindow::identifier);
    return found == windows().end() ? nullptr : &*found;
}

template <class Condition>
void removeIf(Condition condition)
{
    if (std::erase_if(windows(), condition) > 0)
        InvalidateMenus(MenuRefresh::Windows);
}

}

std::vector<AttachedWindow> const& AttachedWindows()
{
    return windows();
}

bool AddAttachedWindow(int kernel, std::string_view title, std::string_view kind, std::string_view identifier,
                       bool isModal)
{
    if (std::ranges::any_of(windows(), [&](AttachedWindow const& window) {
            return window.title == title && window.identifier == identifier;
        }))
        return false;
    windows().push_back(
        {NextNotebookNumber(), kindOf(kind), std::string(title), std::string(identifier), isModal, kernel});
    InvalidateMenus(MenuRefresh::Windows);
    return true;
}

bool UpdateAttachedWindow(int kernel, std::string_view title, std::string_view kind,
                          std::string_view identifier, bool isModal)
{
    AttachedWindow* const window = find(identifier);
    if (!window || window->kernel != kernel)
        return false;
    if (window->title != title) {
        window->title = title;
        InvalidateMenus(MenuRefresh::Windows);
    }
    window->kind = kindOf(kind);
    window->isModal = isModal;
    return true;
}

void RemoveAttachedWindow(std::string_view title, std::string_view identifier)
{
    removeIf([&](AttachedWindow const& window) {
        return window.title == title && window.identifier == identifier;
    });
}

void RemoveAttachedWindowsOfKernel(int kernel)
{
    removeIf([&](AttachedWindow const& window) { return window.kernel == kernel; });
}

bool SetAttachedWindowModal(std::string_view identifier, bool isModal)
{
    AttachedWindow* const window = find(identifier);
    if (window)
        window->isModal = isModal;
    return window != nullptr;
}

// What other processes name their windows is never read as code.
bool BringAttachedWindowToFront(int serial)
{
    static constexpr char const* functions[] = {nullptr, "Jovex`JavaWindowToFront",
                                                "NETJovex`NETWindowToFront"};
    auto const window = std::ranges::find(windows(), serial, &AttachedWindow::serial);
    if (window == windows().end() || window->kind == AttachedWindow::Other)
        return false;
    GetEvaluationServices().evaluateLater(
        window->kernel, MakeFunctionExpr(functions[window->kind], MakeStringExpr(window->identifier)).get());
    return true;
}
