// What the program keeps of changed notebooks in its folder, and what it knows of each besides the text.
//
// One thread writes all of it. Texts in which many cells still stand have a file of their own, written once,
// so that what changes with each letter is small.
#pragma once

#include "Files/LineEnds.h"
#include "Files/NotebookFile.h"
#include "Files/NotebookText.h"

#include <chrono>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>

struct RecoveryFacts
{
    std::string filePath = {}, name = {}, originFile = {};
    int kind = 0;
    bool isForeign = false, needsNewName = false;
    // Of the file that it was read from or saved in last; without a stamp there is none.
    FileStamp stamp = {};
    std::uint32_t digest = 0;
    EncodingScheme encodingScheme = EncodingScheme::Bytes;
    LineEnd lineEnd = LineEnd::LF;
    // What is being typed in a field of a cell, which the text lacks.
    std::string draft = {}, draftVariable = {};
    int draftCell = 0, draftField = 0, draftAlike = 0;
};

class RecoveryFiles
{
public:
    static constexpr std::string_view Ending = ".kept";

    explicit RecoveryFiles(std::filesystem::path folder,
                           std::chrono::milliseconds patience = std::chrono::seconds(10));

    // Both take the place of what still waits for the same notebook. The digest is that of the text in the
    // file, where there is one.
    void write(int notebook, RecoveryFacts facts, SharedText inFile, ReferringText text);
    void remove(int notebook);
    // False when something still waits after so many seconds.
    bool finish(double seconds);
    // Of the system, when the text written last could not be kept. ETIMEDOUT for all of them as soon as the
    // disk takes longer than the patience.
    int errorOf(int notebook) const;

private:
    struct Writer;
    std::shared_ptr<Writer> const writer; // the thread may be left behind
};

struct RecoveredNotebook
{
    RecoveryFacts facts;
    std::string text;
    bool isWhole = true; // else what the disk has left of it
};
// Nothing where not even the name is left, or when another version of the program has written it.
std::optional<RecoveredNotebook> ReadRecoveryFile(std::filesystem::path const& path);
