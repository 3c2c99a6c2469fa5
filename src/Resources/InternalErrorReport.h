// How a failed check of the program's own consistency is shown to the user.
#pragma once

struct AssertionFailure;

// Puts a message with a link for reporting the failure into the Messages window. During start-up and inside a
// nested modal loop, or when there is no such window, it becomes a console message.
void ReportAssertionFailure(AssertionFailure const& failure);
