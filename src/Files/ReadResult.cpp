#include "Files/ReadResult.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"

#include <cstring>
#include <filesystem>

ReadRemark CannotOpen(std::string const& path, std::string const& reason)
{
    return {TextResource::cannotOpenFile, {std::filesystem::path(path).filename().string(), reason}};
}

ReadRemark CannotOpen(std::string const& path, int systemError)
{
    return CannotOpen(path, std::string(std::strerror(systemError)));
}

bool TellOfReading(ReadResult const& result)
{
    for (ReadRemark const& remark : result.remarks) {
        std::vector<MessageArgument> arguments;
        for (auto const& argument : remark.arguments)
            std::visit([&](auto const& value) { arguments.emplace_back(value); }, argument);
        ReportError(remark.text, MessageArguments(arguments));
    }
    return result.isRead;
}
