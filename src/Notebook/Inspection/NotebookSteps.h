// Steps on a notebook, as the programs to try it and the tests' scripts write them:
//
//     Down "a+b" Return !SelectAll !Style:"Text" Left*3 ~"にほ" ~="日本"
//
// A key by its name, typed text in quotes, a command behind "!" with its argument behind a colon. Behind "~"
// stands what an input method composes, behind "~=" what it settles on. "*3" repeats a key or a command.
#pragma once

#include <string>
#include <string_view>

class Notebook;

// Answers what was wrong with steps that are none, each on a line; they do nothing.
std::string RunNotebookSteps(Notebook& notebook, std::string_view steps);
