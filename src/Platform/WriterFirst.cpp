#include "Platform/WriterFirst.h"

#include "Platform/DesktopWindow.h"
#include "Platform/EventUtilities.h"

#include <utility>

namespace {

WriterFirst const* innermost = nullptr;

}

WriterFirst::WriterFirst(std::function<void(DesktopWindow&)> selected)
    : selected_(std::move(selected)), outer_(std::exchange(innermost, this))
{}

WriterFirst::~WriterFirst()
{
    innermost = outer_;
}

bool WriterFirst::isDue()
{
    return innermost && IsUserWriting();
}

DesktopWindow* WriterFirst::windowInFrontOf(DesktopWindow const& document)
{
    if (!isDue() || !document.notebook())
        return nullptr;
    DesktopWindow* const written = GetFocusWindow();
    return written == &document ? nullptr : written;
}

void WriterFirst::noteSelected(DesktopWindow& window)
{
    if (innermost && window.notebook())
        innermost->selected_(window);
}
