#include "Platform/WriterFirst.h"

#include "Platform/EventUtilities.h"
#include "Platform/MacWindow.h"

#include <utility>

namespace {

WriterFirst const* innermost = nullptr;

}

WriterFirst::WriterFirst(std::function<void(MacWindow&)> selected)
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

MacWindow* WriterFirst::windowInFrontOf(MacWindow const& document)
{
    if (!isDue() || !document.notebook())
        return nullptr;
    MacWindow* const written = GetFocusMacWindow();
    return written == &document ? nullptr : written;
}

void WriterFirst::noteSelected(MacWindow& window)
{
    if (innermost && window.notebook())
        innermost->selected_(window);
}
