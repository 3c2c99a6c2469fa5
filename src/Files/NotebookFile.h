// What a notebook knows of its file.
#pragma once

#include "Files/StoredText.h"

#include <cstdint>
#include <string>
#include <utility>

class Notebook;

// In memory all lines end in LF.
enum class LineEnds : std::uint8_t
{
    LF,
    CRLF
};

enum class TextBytes : std::uint8_t
{
    UTF8,
    Latin1
};

// Tells whether a file is still the one that was read or written.
struct FileStamp
{
    std::uint64_t device = 0, file = 0;
    std::int64_t size = 0, modified = 0; // in nanoseconds

    friend bool operator==(FileStamp const&, FileStamp const&) = default;
};

struct FileFacts
{
    LineEnds lineEnds = LineEnds::LF;
    TextBytes encoding = TextBytes::UTF8; // of a file that is no notebook
    FileStamp stamp = {};
};

// The text of a whole file as it was read or saved last.
class NotebookFile final : public StoredText
{
public:
    NotebookFile(std::string text, FileFacts const& facts) : StoredText(std::move(text)), facts(facts) {}

    FileFacts const facts;
};
// Null for a notebook without a file.
NotebookFile const* FileOfNotebook(Notebook const& notebook);
