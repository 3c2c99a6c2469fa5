#pragma once

// The commands of the menu Evaluation, and the evaluators that it lists.
void InitEvaluationCommands();
