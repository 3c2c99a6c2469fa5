// Kernels on other machines read and write the files of this one.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/NString.h"
#include "Foundation/Text/UTF8.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Resources/Dates.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
#include "Resources/Paths.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>

namespace {

using Mode = std::ios::openmode;

// Open for a kernel, and closed with it.
struct KernelStream
{
    KernelRef kernel;
    std::fstream file;
    bool isForReading = false;
};

struct KernelStreams
{
    std::map<int, KernelStream> open;
    int lastNumber = 0;
};

std::map<int, KernelStream>& streams()
{
    auto& open = Everlasting<KernelStreams>().open;
    std::erase_if(open, [](auto const& entry) { return !entry.second.kernel; });
    return open;
}

std::string takePath(PacketCall& call)
{
    const ExprRef name = call.argument();
    const std::string path =
        name->isString() ? NString(name->text()).toUTF8() : FileNameExprToPath(name.get());
    if (path.empty())
        throw PacketError{"A file name is expected."};
    return ExpandDirectoryToken(path);
}

// InputStream["name", 3]
KernelStream& takeStream(PacketCall& call)
{
    const ExprRef object = call.argument();
    const bool isStream = object->length() == 2 && !object->isAtom() && object->head()->isSymbol() &&
                          object->part(2)->isMachineInteger();
    auto const found = isStream ? streams().find(object->partInteger(2)) : streams().end();
    if (found == streams().end())
        throw NothingThere();
    return found->second;
}

// Whoever waits for the answer hears when the work was not done.
void require(bool isDone)
{
    if (!isDone)
        throw NothingThere();
}

// Folders open like files, and fail when they are read.
std::string takeFile(PacketCall& call)
{
    std::string path = takePath(call);
    require(IsRegularFile(path));
    return path;
}

ExprRef pathExpr(std::string const& path)
{
    return MakeStringExprFromUnicode(FromUTF8(path));
}

ExprRef bytesExpr(std::string const& bytes)
{
    return MakeStringExprFromBytes({reinterpret_cast<std::uint8_t const*>(bytes.data()), bytes.size()});
}

void writeArguments(PacketCall& call, std::ostream& file)
{
    while (call.argumentsLeft() > 0) {
        const ExprRef value = call.argument();
        file << (value->isSymbolOrString() ? std::string(value->text()) : ExprToString(value.get()));
    }
    file.flush();
    require(file.good());
}

template <Mode mode>
void put(PacketCall& call)
{
    std::ofstream file(takePath(call), mode | std::ios::binary);
    require(file.is_open());
    writeArguments(call, file);
}

void get(PacketCall& call)
{
    std::ifstream file(takeFile(call), std::ios::binary);
    require(file.is_open());
    call.reply(bytesExpr({std::istreambuf_iterator<char>(file), {}}));
}

template <Mode mode>
void open(PacketCall& call)
{
    const std::string path = (mode & std::ios::in) != 0 ? takeFile(call) : takePath(call);
    KernelStream stream{call.kernel, std::fstream(path, mode | std::ios::binary), bool(mode & std::ios::in)};
    require(stream.file.is_open());
    char const* const head = stream.isForReading ? "FrontEnd`InputStream" : "FrontEnd`OutputStream";
    const int number = ++Everlasting<KernelStreams>().lastNumber;
    streams().emplace(number, std::move(stream));
    call.reply(MakeFunctionExpr(head, MakeStringExpr("name"), MakeIntegerExpr(number)));
}

void close(PacketCall& call)
{
    KernelStream const& stream = takeStream(call);
    std::erase_if(streams(), [&](auto const& entry) { return &entry.second == &stream; });
}

std::int64_t position(KernelStream& stream)
{
    stream.file.clear();
    return stream.isForReading ? std::int64_t(stream.file.tellg()) : std::int64_t(stream.file.tellp());
}

void streamPosition(PacketCall& call)
{
    call.reply(MakeIntegerExpr(position(takeStream(call))));
}

void setStreamPosition(PacketCall& call)
{
    KernelStream& stream = takeStream(call);
    const int place = call.integer();
    stream.file.clear();
    stream.isForReading ? void(stream.file.seekg(place)) : void(stream.file.seekp(place));
    require(stream.file.good());
}

void read(PacketCall& call)
{
    KernelStream& stream = takeStream(call);
    const int wanted = call.integer();
    require(wanted >= -1 && stream.isForReading);
    const std::int64_t start = position(stream);
    stream.file.seekg(0, std::ios::end);
    const std::int64_t left = std::max<std::int64_t>(position(stream) - start, 0);
    stream.file.seekg(start);
    std::string bytes(std::size_t(wanted < 0 ? left : std::min<std::int64_t>(wanted, left)), '\0');
    stream.file.read(bytes.data(), std::streamsize(bytes.size()));
    bytes.resize(std::size_t(stream.file.gcount()));
    call.reply(bytesExpr(bytes));
}

void write(PacketCall& call)
{
    KernelStream& stream = takeStream(call);
    require(!stream.isForReading);
    writeArguments(call, stream.file);
}

void fileNames(PacketCall& call)
{
    std::vector<std::string> paths;
    std::error_code error;
    for (auto const& entry : std::filesystem::directory_iterator(takePath(call), error))
        if (entry.is_directory(error) || !entry.path().filename().string().starts_with('.'))
            paths.push_back(entry.path());
    std::ranges::sort(paths);
    std::vector<ExprRef> names;
    for (std::string const& path : paths)
        names.push_back(pathExpr(path));
    call.reply(MakeListExpr(std::span(names)));
}

void rename(PacketCall& call)
{
    const std::string from = takePath(call), to = takePath(call);
    std::error_code error;
    std::filesystem::rename(from, to, error);
    require(!error);
}

void remove(PacketCall& call)
{
    const std::string path = takePath(call);
    std::error_code error;
    require(IsRegularFile(path) && std::filesystem::remove(path, error));
}

void byteCount(PacketCall& call)
{
    const std::int64_t size = FileSizeOfRef(takePath(call));
    require(size >= 0);
    call.reply(MakeIntegerExpr(size));
}

void fileDate(PacketCall& call)
{
    const std::int64_t time = FileModificationTime(takePath(call));
    require(time >= 0);
    const DateParts date = FETimeParts(std::time_t(time));
    call.reply(MakeListExpr({date.year, date.month, date.day, date.hour, date.minute, date.second}));
}

void fileType(PacketCall& call)
{
    const std::string path = takePath(call);
    const bool isFolder = IsDirectoryPath(path);
    const bool isThere = isFolder || (!path.ends_with('/') && FileAccess(path, AccessMode::Exists));
    call.reply(MakeSymbolExpr(isFolder ? "Directory" : isThere ? "File" : "None"));
}

void makeFolders(PacketCall& call)
{
    require(MakeDirectories(takePath(call)));
}

void refuse(PacketCall&)
{
    throw NothingThere();
}

// The expression that begins at that byte.
void parse(PacketCall& call)
{
    std::ifstream file(takeFile(call), std::ios::binary);
    file.seekg(call.hasArgument() ? call.integer() : 0);
    const std::string text(std::istreambuf_iterator<char>(file), {});
    SYLink* parsed = nullptr;
    ParseTextToLink(text, ParseMode::One, nullptr, &parsed);
    const SYLinkHandle link(parsed);
    require(bool(link));
    call.reply(ReadExprFromLink(link.get()));
}

// Without a call nobody reads an answer to what only does something.
template <void (*serve)(PacketCall&)>
void act(PacketCall& call)
{
    try {
        serve(call);
    } catch (NothingThere) {
        if (call.isCalled)
            call.replyFailed();
    }
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::ParseFileToLinkPacket, parse, 1, true},
    {PacketCommand::SYFSPut, act<put<std::ios::out | std::ios::trunc>>, 2},
    {PacketCommand::SYFSPutAppend, act<put<std::ios::out | std::ios::app>>, 2},
    {PacketCommand::SYFSGet, get, 1, true},
    {PacketCommand::SYFSOpenRead, open<std::ios::in>, 1, true},
    {PacketCommand::SYFSOpenWrite, open<std::ios::out | std::ios::trunc>, 1, true},
    {PacketCommand::SYFSOpenAppend, open<std::ios::out | std::ios::app>, 1, true},
    {PacketCommand::SYFSClose, act<close>, 1},
    {PacketCommand::SYFSStreamPosition, streamPosition, 1, true},
    {PacketCommand::SYFSSetStreamPosition, act<setStreamPosition>, 2},
    {PacketCommand::SYFSRead, read, 2, true},
    {PacketCommand::SYFSWriteString, act<write>, 2},
    {PacketCommand::SYFSURLDownload, refuse, 1, true},
    {PacketCommand::SYFSFileNames, fileNames, 1, true},
    {PacketCommand::SYFSCopyFile, act<refuse>},
    {PacketCommand::SYFSRenameFile, act<rename>, 2},
    {PacketCommand::SYFSDeleteFile, act<remove>, 1},
    {PacketCommand::SYFSFileByteCount, byteCount, 1, true},
    {PacketCommand::SYFSFileDate, fileDate, 1, true},
    {PacketCommand::SYFSSetFileDate, act<refuse>},
    {PacketCommand::SYFSFileType, fileType, 1, true},
    {PacketCommand::SYFSCreateDirectory, act<makeFolders>, 1},
    {PacketCommand::SYFSDeleteDirectory, act<refuse>},
    {PacketCommand::SYFSRenameDirectory, act<rename>, 2},
    {PacketCommand::SYFSCopyDirectory, act<refuse>},
};

}

void InitFilePackets()
{
    AddPacketHandlers(Handlers);
}
