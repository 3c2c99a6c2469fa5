// The dialogs in which notebooks, texts and pictures are chosen. They begin in the folder of the last one.
#pragma once

#include <string>
#include <vector>

class MacWindow;
class Notebook;

enum class FileUse
{
    Open,
    Import,
    ImportPictures
};
// None when the user has cancelled.
std::vector<std::string> AskForFiles(FileUse use, MacWindow* window);
// Empty when the user has cancelled. A file that is there already is replaced only after a question.
std::string AskForNameOf(Notebook& notebook);
