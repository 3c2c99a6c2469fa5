// A kernel asks for places that the user points at: a click, a line or a rectangle. The answer goes out when
// the button is up again; whatever else the user does instead is a refusal.
#pragma once

class DesktopEvent;

// Whether the press was for such a question.
bool AnswerByPress(DesktopEvent const& event);

void InitPointQuestions();
