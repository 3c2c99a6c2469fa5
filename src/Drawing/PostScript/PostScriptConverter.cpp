#include "Drawing/PostScript/PostScriptConverter.h"

#include "Drawing/PostScript/OwnFilesOnly.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "PostScript/EPSHeader.h"

#include <algorithm>
#include <atomic>
#include <cctype>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <iterator>
#include <mutex>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <set>
#include <sys/prctl.h>
#include <sys/resource.h>

namespace {

constexpr rlim_t LongestRun = 30; // seconds of a processor
constexpr int Forever = -1;
constexpr int MostRuns = 2;
constexpr rlim_t MostMemory = rlim_t(2) << 30;
constexpr rlim_t LargestFile = rlim_t(256) << 20;
constexpr qint64 MostMessages = 64 << 10;

const QString OneProgram = QStringLiteral("program"), OneDocument = QStringLiteral("document");
const QString WholeInput = QStringLiteral("-_"); // "-" reads one character at a time

// Pages stay as they stand, whichever way most of their text runs, and notebooks keep letters best.
QStringList pdfDevice()
{
    return {QStringLiteral("-sDEVICE=pdfwrite"), QStringLiteral("-dCompatibilityLevel=1.4"),
            QStringLiteral("-dAutoRotatePages=/None"), QStringLiteral("-dASCII85EncodePages=true")};
}

void limit(int resource, rlim_t most)
{
    const rlimit both{most, most};
    setrlimit(__rlimit_resource_t(resource), &both);
}

std::string readFile(QString const& path, qint64 most)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray bytes = file.read(most);
    return {bytes.constData(), std::size_t(bytes.size())};
}

// Of the runs that have not ended. The program can end before them.
class OpenFolders
{
public:
    static void add(QString const& path)
    {
        const std::lock_guard lock(access());
        static const int isRegistered [[maybe_unused]] = std::atexit(removeAll);
        paths().insert(path.toStdString());
    }
    static void forget(QString const& path)
    {
        const std::lock_guard lock(access());
        paths().erase(path.toStdString());
    }

private:
    static void removeAll()
    {
        const std::lock_guard lock(access());
        std::error_code error;
        for (std::string const& path : paths())
            std::filesystem::remove_all(path, error);
    }
    static std::mutex& access()
    {
        static Everlasting<std::mutex> only;
        return *only;
    }
    static std::set<std::string>& paths()
    {
        static Everlasting<std::set<std::string>> only;
        return *only;
    }
};

}

// The one directory that a program may use is its own. There also lies what it reads and writes, so that
// nobody has to listen to it.
class ConverterRun
{
public:
    ConverterRun(QString converter, QStringList arguments, std::string_view input)
        : converter(std::move(converter)), arguments(std::move(arguments))
    {
        OpenFolders::add(scratch.path());
        QFile program(inputFile);
        isWritten = program.open(QIODevice::WriteOnly) &&
                    program.write(input.data(), qint64(input.size())) == qint64(input.size());
    }
    ~ConverterRun()
    {
        OpenFolders::forget(scratch.path());
        if (!isRunning)
            return;
        process.kill();
        process.waitForFinished();
        --runs;
    }

    // A name below its directory that is taken already stays as it is.
    void addFile(std::string const& name, std::string_view bytes)
    {
        const QString path = scratch.filePath(QString::fromStdString(name));
        QDir().mkpath(QFileInfo(path).path());
        if (QFile file(path); file.open(QIODevice::WriteOnly | QIODevice::NewOnly))
            file.write(bytes.data(), qint64(bytes.size()));
    }

    // Those that somebody waits for begin at once. Below 0 it waits until the end.
    bool isOver(int milliseconds)
    {
        if (!isWritten)
            return true;
        if (!isRunning && runs >= MostRuns && milliseconds == 0)
            return false;
        if (!isRunning)
            start();
        return process.state() == QProcess::NotRunning || process.waitForFinished(milliseconds) ||
               process.state() == QProcess::NotRunning;
    }

    // A failed run leaves a small document too.
    std::string output(QString const& name = OneDocument) const
    {
        const bool isGood =
            hasRun() && process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0;
        return isGood ? readFile(scratch.filePath(name), qint64(LargestFile)) : std::string();
    }
    std::string messages() const { return readFile(messageFile, MostMessages); }
    bool hasRun() const { return isRunning && process.error() != QProcess::FailedToStart; }

private:
    void start()
    {
        ++runs;
        isRunning = true;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(QStringLiteral("TMPDIR"), scratch.path());
        for (char const* const name : {"GS_OPTIONS", "GS_LIB", "GS_FONTPATH", "GS_DEVICE"})
            environment.remove(QString::fromLatin1(name));
        process.setProcessEnvironment(environment);
        process.setWorkingDirectory(scratch.path());
        process.setStandardInputFile(inputFile);
        process.setStandardErrorFile(messageFile);
        process.setChildProcessModifier([folder = scratch.path().toStdString()] {
            prctl(PR_SET_PDEATHSIG, SIGKILL); // nobody else ends it when the program has quit or crashed
            limit(RLIMIT_CPU, LongestRun);
            limit(RLIMIT_AS, MostMemory);
            limit(RLIMIT_FSIZE, LargestFile);
            limit(RLIMIT_CORE, 0);
            KeepToOwnFiles(folder.c_str());
        });
        process.start(converter, arguments);
    }

    static inline std::atomic<int> runs = 0;

    const QTemporaryDir scratch;
    const QString inputFile = scratch.filePath(OneProgram),
                  messageFile = scratch.filePath(QStringLiteral("messages"));
    const QString converter;
    const QStringList arguments; // which name files in its directory
    QProcess process;
    bool isWritten = false, isRunning = false;
};

namespace {

std::unique_ptr<ConverterRun> runGhostscript(std::string_view program, QStringList const& device,
                                             QString const& output = OneDocument)
{
    return std::make_unique<ConverterRun>(QStringLiteral("gs"),
                                          QStringList{QStringLiteral("-q"), QStringLiteral("-dSAFER"),
                                                      QStringLiteral("-dBATCH"), QStringLiteral("-dNOPAUSE"),
                                                      QStringLiteral("-sstdout=%stderr"),
                                                      QStringLiteral("-sOutputFile=") + output} +
                                              device + QStringList{WholeInput},
                                          program);
}

// What does not fit on the largest page is no box.
std::optional<FloatRect> usableBox(std::optional<FloatRect> const& box)
{
    constexpr double longestSide = 14'400;
    const bool fits = box && box->right - box->left <= longestSide && box->top - box->bottom <= longestSide;
    return fits ? box : std::nullopt;
}

// Around what all pages mark, each of which has a comment.
std::optional<FloatRect> markedBox(std::string_view messages)
{
    constexpr std::string_view mark = "%%BoundingBox:";
    std::optional<FloatRect> all;
    for (std::size_t at = messages.find(mark); at != messages.npos; at = messages.find(mark, at + 1)) {
        const std::string_view comment = messages.substr(at, messages.find('\n', at) - at);
        if (const std::optional<FloatRect> page = ReadEPSHeader(comment).boundingBox)
            all = all ? FloatRect{std::min(all->left, page->left), std::max(all->right, page->right),
                                  std::min(all->bottom, page->bottom), std::max(all->top, page->top)}
                      : page;
    }
    return all;
}

std::unique_ptr<ConverterRun> startConversion(std::string_view program, std::optional<FloatRect> const& box)
{
    QStringList device = pdfDevice();
    if (box)
        device << QStringLiteral("-dFIXEDMEDIA")
               << QStringLiteral("-dDEVICEWIDTHPOINTS=%1").arg(box->right - box->left)
               << QStringLiteral("-dDEVICEHEIGHTPOINTS=%1").arg(box->top - box->bottom)
               << QStringLiteral("-c")
               << QStringLiteral("<</PageOffset [%1 %2]>> setpagedevice").arg(-box->left).arg(-box->bottom)
               << QStringLiteral("-f");
    return runGhostscript(program, device);
}

// Of "Error: /undefined in name". The program writes there as well, whatever it would like people to read:
// only two names are taken.
std::string errorIn(std::string_view messages)
{
    constexpr std::string_view mark = "Error: /", between = " in ";
    const auto isName = [](std::string_view text) {
        constexpr std::size_t longest = 40;
        return text.size() <= longest && std::ranges::all_of(text, [](char c) {
                   return std::isalnum(static_cast<unsigned char>(c)) || c == '-';
               });
    };
    const std::size_t found = messages.rfind(mark), start = found + mark.size();
    if (found == messages.npos)
        return {};
    const std::string_view line = messages.substr(start, messages.find('\n', start) - start);
    const std::size_t middle = std::min(line.find(between), line.size());
    const std::string_view error = line.substr(0, middle);
    const std::string_view place = line.substr(std::min(middle + between.size(), line.size()));
    if (!isName(error))
        return {};
    return std::string(isName(place) ? line : error);
}

// What has failed would do so again, and a program without an end takes all of its time each time.
class Failures
{
public:
    static std::optional<ConvertedPostScript> find(std::size_t hash)
    {
        const std::lock_guard lock(access);
        const auto found = known().find(hash);
        return found == known().end() ? std::nullopt : std::optional(found->second);
    }
    static void add(std::size_t hash, ConvertedPostScript const& failed)
    {
        const std::lock_guard lock(access);
        known()[hash] = failed;
    }

private:
    static std::map<std::size_t, ConvertedPostScript>& known()
    {
        static Everlasting<std::map<std::size_t, ConvertedPostScript>> only;
        return *only;
    }
    static inline std::mutex access;
};

}

void ReportFailure(ConvertedPostScript const& failed)
{
    // A program that was stopped has named no error.
    if (failed.error.empty())
        ReportError(TextResource::pictureLeftOut);
    else
        ReportError(TextResource::postScriptError, failed.error);
}

PostScriptConversion::PostScriptConversion(std::string_view program)
    : hash(std::hash<std::string_view>()(program))
{
    if (const std::optional<ConvertedPostScript> failed = Failures::find(hash)) {
        result = *failed;
        return;
    }
    if (const std::optional<FloatRect> box = usableBox(ReadEPSHeader(program).boundingBox)) {
        run = startConversion(program, box);
    } else {
        this->program = program;
        run = runGhostscript(program, {QStringLiteral("-sDEVICE=bbox")});
    }
    isOver();
}

PostScriptConversion::~PostScriptConversion() = default;

bool PostScriptConversion::isOver(double patience)
{
    constexpr double milliseconds = 1000;
    if (!run)
        return true;
    if (!run->isOver(std::isinf(patience) ? Forever : int(std::lround(patience * milliseconds))))
        return false;
    if (!program.empty()) {
        run = startConversion(std::exchange(program, {}), usableBox(markedBox(run->messages())));
        return isOver(patience);
    }
    result = {run->output(), errorIn(run->messages())};
    const bool mayBeFullDisk = result.error.starts_with("ioerror");
    if (result.pdf.empty() && run->hasRun() && !mayBeFullDisk)
        Failures::add(hash, result);
    run.reset();
    return true;
}

ConvertedPostScript ConvertPostScriptToPDF(std::string_view program, std::function<bool()> const& isStopped)
{
    constexpr double patience = 0.1;
    PostScriptConversion conversion(program);
    while (!conversion.isOver(patience))
        if (isStopped && isStopped())
            return {};
    return conversion.getResult();
}

static std::vector<std::string> separateInOneRun(std::string_view document, std::span<int const> pages,
                                                 std::function<bool()> const& isStopped)
{
    constexpr int patience = 100;
    QStringList numbers;
    for (const int page : pages)
        numbers.push_back(QString::number(page));
    const std::unique_ptr<ConverterRun> separator = runGhostscript(
        document,
        pdfDevice() + QStringList{QStringLiteral("-dPreserveAnnots=false"), QStringLiteral("-dUseCropBox"),
                                  QStringLiteral("-sPageList=") + numbers.join(QLatin1Char(','))},
        QStringLiteral("page%d"));
    std::vector<std::string> separate(pages.size());
    while (!separator->isOver(patience))
        if (isStopped && isStopped())
            return separate;
    for (std::size_t i = 0; i < pages.size(); ++i)
        separate[i] = separator->output(QStringLiteral("page%1").arg(i + 1));
    return separate;
}

std::vector<std::string> SeparatePDFPages(std::string_view document, std::span<int const> pages,
                                          std::function<bool()> const& isStopped)
{
    constexpr std::size_t mostPages = 50;
    if (pages.size() <= mostPages) {
        std::vector<std::string> separate = separateInOneRun(document, pages, isStopped);
        const bool isWhole = std::ranges::none_of(separate, &std::string::empty);
        if (isWhole || pages.size() <= 1 || (isStopped && isStopped()))
            return separate;
    }
    // A run gets little time, which long documents use up, and a single page that has no end.
    const std::size_t half = pages.size() / 2;
    std::vector<std::string> separate = SeparatePDFPages(document, pages.first(half), isStopped);
    std::ranges::move(SeparatePDFPages(document, pages.subspan(half), isStopped),
                      std::back_inserter(separate));
    return separate;
}

std::string ConvertPDFPageToPostScript(std::string_view document, int page)
{
    // What the language lacks, as translucent colours, becomes pixels.
    const std::unique_ptr<ConverterRun> run =
        runGhostscript(document, {QStringLiteral("-sDEVICE=eps2write"), QStringLiteral("-r600"),
                                  QStringLiteral("-dPreserveAnnots=false"), QStringLiteral("-dUseCropBox"),
                                  QStringLiteral("-sPageList=%1").arg(page)});
    run->isOver(Forever);
    return run->output();
}

std::string ConvertSVGToPDF(std::string_view drawing, std::map<std::string, std::string> const& others)
{
    // A pixel is a point, as in other pictures.
    ConverterRun run(QStringLiteral("rsvg-convert"),
                     {QStringLiteral("--format=pdf"), QStringLiteral("--dpi-x=72"),
                      QStringLiteral("--dpi-y=72"), QStringLiteral("--output=") + OneDocument, OneProgram},
                     drawing);
    for (auto const& [name, bytes] : others)
        run.addFile(name, bytes);
    run.isOver(Forever);
    return run.output();
}
