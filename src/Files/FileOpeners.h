// What opens a file: a row for each format that the program reads.
#pragma once

#include "Files/NotebookFile.h"
#include "Files/ReadResult.h"
#include "Foundation/LiveRef.h"
#include "Resources/FileFormats.h"

#include <span>
#include <string>
#include <string_view>

class Notebook;

struct OpenedFile
{
    std::string path;
    std::string bytes;
    FileStamp stamp;
};

// Where a notebook is saved whose cells came from a file.
enum class NotebookHome
{
    File,
    Elsewhere, // in a notebook of its own, which the reader has named
    Nowhere    // it gets a name when it is saved
};

struct FileOpener
{
    FileFormat format;
    std::string_view beginning; // of such files, whatever they are called; empty where the name tells
    NotebookHome home;
    // Puts the cells into a notebook without any. An answer without a remark says that the content can't be
    // read, or that the user has given up.
    ReadResult (*open)(LiveRef<Notebook> const& notebook, OpenedFile& file);
};

// Later rows come before earlier ones of the same format.
void AddFileOpeners(std::span<FileOpener const> openers);
// Null for what opens as a document of the program's own: a notebook, a program, a text.
FileOpener const* FindFileOpener(std::string_view path, std::string_view bytes);
// By its name: such a file never becomes the notebook's own.
bool IsImportedFile(std::string_view path);

void InitFileOpeners();
