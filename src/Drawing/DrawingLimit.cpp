#include "Drawing/DrawingLimit.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"

#include <utility>

namespace {

using Clock = std::chrono::steady_clock;

int depth = 0;
Clock::time_point end;
bool isAnythingLeftOut = false;

}

DrawingLimit::DrawingLimit(std::chrono::seconds longest)
{
    if (depth++ == 0)
        end = Clock::now() + longest;
}

DrawingLimit::~DrawingLimit()
{
    if (--depth == 0 && std::exchange(isAnythingLeftOut, false))
        ReportError(TextResource::pictureLeftOut);
}

bool DrawingLimit::isReached()
{
    const bool isOver = depth > 0 && !NoDialogMode && Clock::now() > end;
    isAnythingLeftOut |= isOver;
    return isOver;
}
