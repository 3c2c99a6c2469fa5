// Messages of graphics, which quote an expression. They go to the box that is being worked on.
#pragma once

#include "Foundation/Errors/Messages.h"

class ExprObject;

void ReportAboutExpression(MessageNumber message, ExprObject const* expression);
