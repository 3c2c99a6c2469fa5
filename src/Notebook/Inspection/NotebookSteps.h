// Steps (docs/steps.md) on a notebook, for the program to try it and the tests' scripts.
#pragma once

#include <string>
#include <string_view>

class Notebook;

// Answers what could not be done, each on a line.
std::string RunNotebookSteps(Notebook& notebook, std::string_view steps);
