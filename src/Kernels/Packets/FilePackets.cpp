// Kernels on other machines read and write the files of this one.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Version2/ConvertVersion2.h"
#include "Files/WebFiles.h"
#include "Foundation/Everlasting.h"
#include "Foundation/System/Threads.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/WebRequests.h"
#include "Options/PacketNumbers.h"
#include "Resources/Dates.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
#include "Resources/Paths.h"
#include "Synaptor/Handles.h"
#include "Synaptor/LinkText.h"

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

KernelStreams& kernelStreams()
{
    static Everlasting<KernelStreams> only;
    return *only;
}

std::map<int, KernelStream>& streams()
{
    auto& open = kernelStreams().open;
    std::erase_if(open, [](auto const& entry) { return !entry.second.kernel; });
    return open;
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
    std::string path = call.path();
    require(IsRegularFile(path));
    return path;
}

// Each character of a string is a byte, as for who reads the file.
std::string bytesOf(ExprObject const& string)
{
    std::string bytes;
    for (const char16_t character : DecodeLinkText(string.text())) {
        require(character < 256);
        bytes += char(character);
    }
    return bytes;
}

std::string takeBytes(PacketCall& call)
{
    std::string bytes;
    while (call.argumentsLeft() > 0) {
        const ExprRef value = call.argument();
        bytes += value->isString() ? bytesOf(*value) : ExprToString(value.get());
    }
    return bytes;
}

void writeBytes(std::ostream& file, std::string const& bytes)
{
    file << bytes << std::flush;
    require(file.good());
}

template <Mode mode>
void put(PacketCall& call)
{
    const std::string path = call.path();
    const std::string bytes = takeBytes(call); // what can't be written leaves the file as it was
    std::ofstream file(path, mode | std::ios::binary);
    require(file.is_open());
    writeBytes(file, bytes);
}

std::string contentsOf(std::string const& path)
{
    require(IsRegularFile(path));
    std::ifstream file(path, std::ios::binary);
    require(file.is_open());
    return {std::istreambuf_iterator<char>(file), {}};
}

using AnswerOfPage = ExprRef (*)(std::string const& url, std::string const& page);

ExprRef pageAsBytes(std::string const&, std::string const& page)
{
    return BytesExpr(page);
}

// In a file of the user's.
ExprRef pageAsFile(std::string const& url, std::string const& page)
{
    const std::string path = KeepWebPage(url, page);
    return path.empty() ? ExprRef(Symbol::Failed) : FileNameToExpression(path);
}

// The user goes on working while a kernel waits for the web. When its evaluation ends before, nobody wants
// the page.
void answerFromWeb(PacketCall& call, WebRequest const& request, AnswerOfPage answerOf)
{
    if (!call.holder()) {
        const std::optional<std::string> page = FetchURLToData(request);
        require(bool(page));
        return call.reply(answerOf(request.url, *page));
    }
    call.answersLater = true;
    const PacketOrigin origin = call;
    const std::stop_token ended = call.task ? call.task->end.get_token() : std::stop_token();
    StartThread([=] {
        const WebAnswer answer = FetchWebPage(request, ended);
        if (ended.stop_requested())
            return;
        CallOnMainThread([=] {
            if (ended.stop_requested())
                return;
            // Who the user is, only he can tell.
            const std::optional<std::string> page =
                answer.askingSite.empty() ? answer.page : FetchURLToData(request);
            AnswerLater(origin, page ? answerOf(request.url, *page) : ExprRef(Symbol::Failed));
        });
    });
}

// A request whose URL is none names a file.
void get(PacketCall& call)
{
    if (!call.nextArgument()->hasHead("URLRequest"))
        return call.reply(BytesExpr(contentsOf(call.path())));
    const std::optional<WebRequest> request = ReadWebRequest(*call.argument());
    require(bool(request));
    if (IsURL(request->url))
        return answerFromWeb(call, *request, pageAsBytes);
    call.reply(BytesExpr(contentsOf(ExpandDirectoryToken(request->url))));
}

// The answer is the name of the file.
void download(PacketCall& call)
{
    const std::optional<WebRequest> request = ReadWebRequest(*call.argument());
    require(bool(request));
    if (IsURL(request->url))
        return answerFromWeb(call, *request, pageAsFile);
    call.reply(FileNameToExpression(ExpandDirectoryToken(request->url)));
}

void replyStream(PacketCall& call, KernelStream stream)
{
    require(stream.file.is_open());
    char const* const head = stream.isForReading ? "FrontEnd`InputStream" : "FrontEnd`OutputStream";
    const int number = ++kernelStreams().lastNumber;
    streams().emplace(number, std::move(stream));
    call.reply(MakeFunctionExpr(head, MakeStringExpr("name"), MakeIntegerExpr(number)));
}

void openRead(PacketCall& call)
{
    replyStream(call, {call.kernel, std::fstream(takeFile(call), std::ios::in | std::ios::binary), true});
}

void openWrite(PacketCall& call)
{
    constexpr Mode mode = std::ios::out | std::ios::trunc | std::ios::binary;
    replyStream(call, {call.kernel, std::fstream(call.path(), mode)});
}

// At the end first, later wherever the kernel puts it.
void openAppend(PacketCall& call)
{
    const std::string path = call.path();
    std::ofstream(path, std::ios::app); // made when it is missing
    KernelStream stream{call.kernel, std::fstream(path, std::ios::in | std::ios::out | std::ios::binary)};
    stream.file.seekp(0, std::ios::end);
    replyStream(call, std::move(stream));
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
    const std::int64_t place = call.longInteger();
    stream.file.clear();
    if (stream.isForReading)
        stream.file.seekg(place);
    else
        stream.file.seekp(place);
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
    call.reply(BytesExpr(bytes));
}

void write(PacketCall& call)
{
    KernelStream& stream = takeStream(call);
    require(!stream.isForReading);
    writeBytes(stream.file, takeBytes(call));
}

void fileNames(PacketCall& call)
{
    std::map<std::string, FileNameKind> entries;
    std::error_code error;
    for (auto const& entry : std::filesystem::directory_iterator(call.path(), error)) {
        const bool isFolder = entry.is_directory(error);
        if (isFolder || !entry.path().filename().string().starts_with('.'))
            entries.emplace(entry.path(), isFolder ? FileNameKind::Directory : FileNameKind::File);
    }
    std::vector<ExprRef> names;
    for (auto const& [path, kind] : entries)
        names.push_back(FileNameToExpression(path, kind));
    call.reply(MakeListExpr(std::span(names)));
}

void rename(PacketCall& call)
{
    const std::string from = call.path(), to = call.path();
    std::error_code error;
    std::filesystem::rename(from, to, error);
    require(!error);
}

void remove(PacketCall& call)
{
    const std::string path = call.path();
    std::error_code error;
    require(IsRegularFile(path) && std::filesystem::remove(path, error));
}

void byteCount(PacketCall& call)
{
    const std::int64_t size = FileSize(call.path());
    require(size >= 0);
    call.reply(MakeIntegerExpr(size));
}

void fileDate(PacketCall& call)
{
    const std::int64_t time = FileModificationTime(call.path());
    require(time >= 0);
    const DateParts date = DatePartsOfTime(std::time_t(time));
    call.reply(MakeListExpr({date.year, date.month, date.day, date.hour, date.minute, date.second}));
}

void fileType(PacketCall& call)
{
    const std::string path = call.path();
    const bool isFolder = IsDirectoryPath(path);
    const bool isThere = isFolder || (!path.ends_with('/') && FileAccess(path, AccessMode::Exists));
    call.reply(MakeSymbolExpr(isFolder ? "Directory" : isThere ? "File" : "None"));
}

void makeFolders(PacketCall& call)
{
    require(MakeDirectories(call.path()));
}

// Of version 2. Where a kernel works out its formulas, that must be done first with whoever asks.
void convertNotebook(PacketCall& call)
{
    const std::string path = call.path(), target = call.hasArgument() ? call.path() : std::string();
    using Existing = OldNotebookSettings::Existing;
    const OldNotebookSettings settings{.inputToStandardForm = call.option("InputToStandardForm", false),
                                       .outputToStandardForm = call.option("OutputToStandardForm", false),
                                       .keepsLooks = call.option("GenerateBitmapCaches", false),
                                       .existing = call.option("Interactive", false) ? Existing::Ask
                                                                                     : Existing::Replace};
    if (settings.inputToStandardForm || settings.outputToStandardForm)
        CallOnMainThread([=] { ConvertVersion2Notebook(path, target, settings); });
    else
        ConvertVersion2Notebook(path, target, settings);
}

void refuse(PacketCall&)
{
    throw NothingThere();
}

// The expression that begins at that byte.
void parse(PacketCall& call)
{
    std::ifstream file(takeFile(call), std::ios::binary);
    file.seekg(call.hasArgument() ? call.longInteger() : 0);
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
    {PacketCommand::NotebookConvert, convertNotebook, 1},
    {PacketCommand::ParseFileToLinkPacket, parse, 1, true},
    {PacketCommand::SYFSPut, act<put<std::ios::out | std::ios::trunc>>, 2},
    {PacketCommand::SYFSPutAppend, act<put<std::ios::out | std::ios::app>>, 2},
    {PacketCommand::SYFSGet, get, 1, true},
    {PacketCommand::SYFSOpenRead, openRead, 1, true},
    {PacketCommand::SYFSOpenWrite, openWrite, 1, true},
    {PacketCommand::SYFSOpenAppend, openAppend, 1, true},
    {PacketCommand::SYFSClose, act<close>, 1},
    {PacketCommand::SYFSStreamPosition, streamPosition, 1, true},
    {PacketCommand::SYFSSetStreamPosition, act<setStreamPosition>, 2},
    {PacketCommand::SYFSRead, read, 2, true},
    {PacketCommand::SYFSWriteString, act<write>, 2},
    {PacketCommand::SYFSURLDownload, download, 1, true},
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
