// What became of a file or text that was to be read. Readers tell nobody: whoever shows the cells does, or
// knows that nobody wants to hear of it.
#pragma once

#include <string>
#include <variant>
#include <vector>

enum class TextResource : int;

struct ReadRemark
{
    TextResource text;
    std::vector<std::variant<long, std::string>> arguments = {};
};

struct ReadResult
{
    // False without a remark: the user has given up.
    bool isRead = false;
    // A notebook by its name alone, which opens as the text that it is where the user likes.
    bool isNoNotebook = false;
    std::vector<ReadRemark> remarks = {};

    explicit operator bool() const { return isRead; }
};

ReadRemark CannotOpen(std::string const& path, std::string const& reason);
ReadRemark CannotOpen(std::string const& path, int systemError);

// Tells the user of all remarks. Answers whether anything was read.
bool TellOfReading(ReadResult const& result);
