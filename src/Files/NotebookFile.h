// What a notebook knows of its file.
#pragma once

#include "Files/EncodingSchemes.h"
#include "Files/LineEnds.h"
#include "Files/Packages/PackageParts.h"
#include "Files/StoredText.h"
#include "Resources/FileDigest.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

class Notebook;

// Tells whether a file is still the one that was read or written.
struct FileStamp
{
    std::uint64_t device = 0, file = 0;
    std::int64_t size = 0, modified = 0; // in nanoseconds

    friend bool operator==(FileStamp const&, FileStamp const&) = default;
};

// How many line ends a file that is no notebook has around its cells.
struct CellDistances
{
    int before = 0, behind = 0;           // all of them
    int between = 1;                      // those that nobody knows
    std::unordered_map<int, int> known{}; // before each, by its number
};

// Where a cell of a program, by its number, stands in the file.
struct PackageCell
{
    int cell = 0;
    PackagePart part;
};

struct FileFacts
{
    LineEnds lineEnds = {};
    FileStamp stamp = {};
    // Of a file that is no notebook.
    EncodingScheme encodingScheme = EncodingScheme::Bytes;
    char const* encoding = "UTF8"; // none when its bytes stand for themselves
    CellDistances distances = {};
    std::vector<PackageCell> package = {}; // in their order there
    // Of the text in the file, where another one is held in its place.
    std::optional<std::uint32_t> digest = {};
};

// The text of a whole file as it was read or saved last.
class NotebookFile final : public StoredText
{
public:
    NotebookFile(std::string text, FileFacts const& facts) : StoredText(std::move(text)), facts(facts) {}

    // Tells whether a text is that of the file as it was then, on any thread.
    std::function<bool(std::string_view)> comparison() const
    {
        return [digest = facts.digest, held = shared()](std::string_view text) {
            return digest ? *digest == DigestOfBytes(text) : text == held.text;
        };
    }

    FileFacts const facts;
};
// Null for a notebook without a file.
NotebookFile const* FileOfNotebook(Notebook const& notebook);
