#include "Drawing/PostScript/PostScriptConverter.h"

#include "Drawing/PostScript/OwnFilesOnly.h"
#include "Foundation/Everlasting.h"

#include <atomic>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <set>
#include <sys/prctl.h>
#include <sys/resource.h>

namespace {

constexpr int LongestRun = 30'000; // milliseconds
constexpr int MostRuns = 2;
constexpr rlim_t MostMemory = rlim_t(2) << 30;
constexpr rlim_t LargestFile = rlim_t(256) << 20;
constexpr qint64 MostMessages = 64 << 10;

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
class GhostscriptRun
{
public:
    static inline const QString OneDocument = QStringLiteral("document");

    GhostscriptRun(std::string_view input, QStringList device, QString const& output = OneDocument)
        : outputFile(scratch.filePath(output)), device(std::move(device))
    {
        OpenFolders::add(scratch.path());
        QFile program(inputFile);
        isWritten = program.open(QIODevice::WriteOnly) &&
                    program.write(input.data(), qint64(input.size())) == qint64(input.size());
    }
    ~GhostscriptRun()
    {
        OpenFolders::forget(scratch.path());
        if (!isRunning)
            return;
        process.kill();
        process.waitForFinished();
        --runs;
    }

    // Those that somebody waits for begin at once.
    bool isOver(int milliseconds)
    {
        if (!isWritten)
            return true;
        if (!isRunning && runs >= MostRuns && milliseconds == 0)
            return false;
        if (!isRunning)
            start();
        if (process.state() != QProcess::NotRunning && !process.waitForFinished(milliseconds) &&
            process.state() != QProcess::NotRunning) {
            if (clock.elapsed() < LongestRun)
                return false;
            process.kill();
            process.waitForFinished();
        }
        return true;
    }

    // A failed run leaves a small document too.
    std::string output(QString const& name = OneDocument) const
    {
        const bool isGood = isRunning && process.error() != QProcess::FailedToStart &&
                            process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0;
        return isGood ? readFile(scratch.filePath(name), qint64(LargestFile)) : std::string();
    }
    std::string messages() const { return readFile(messageFile, MostMessages); }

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
            limit(RLIMIT_CPU, LongestRun / 1000);
            limit(RLIMIT_AS, MostMemory);
            limit(RLIMIT_FSIZE, LargestFile);
            limit(RLIMIT_CORE, 0);
            KeepToOwnFiles(folder.c_str());
        });
        process.start(QStringLiteral("gs"),
                      QStringList{QStringLiteral("-q"), QStringLiteral("-dSAFER"), QStringLiteral("-dBATCH"),
                                  QStringLiteral("-dNOPAUSE")} +
                          device +
                          QStringList{QStringLiteral("-sstdout=%stderr"),
                                      QStringLiteral("-sOutputFile=") + outputFile, QStringLiteral("-")});
        clock.start();
    }

    static inline std::atomic<int> runs = 0;

    const QTemporaryDir scratch;
    const QString inputFile = scratch.filePath(QStringLiteral("program")),
                  messageFile = scratch.filePath(QStringLiteral("messages"));
    const QString outputFile;
    const QStringList device;
    QProcess process;
    QElapsedTimer clock;
    bool isWritten = false, isRunning = false;
};

PostScriptConversion::PostScriptConversion(std::string_view program)
    : run(std::make_unique<GhostscriptRun>(program, QStringList{QStringLiteral("-sDEVICE=pdfwrite"),
                                                                QStringLiteral("-dCompatibilityLevel=1.4"),
                                                                QStringLiteral("-dEPSCrop")}))
{
    isOver();
}

PostScriptConversion::~PostScriptConversion() = default;

bool PostScriptConversion::isOver(double patience)
{
    constexpr double milliseconds = 1000;
    if (!run)
        return true;
    if (!run->isOver(int(std::lround(patience * milliseconds))))
        return false;
    result = {run->output(), run->messages()};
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

std::vector<std::string> SeparatePDFPages(std::string_view document, std::span<int const> pages)
{
    QStringList numbers;
    for (const int page : pages)
        numbers.push_back(QString::number(page));
    GhostscriptRun separator(
        document,
        {QStringLiteral("-sDEVICE=pdfwrite"), QStringLiteral("-sPageList=") + numbers.join(QLatin1Char(','))},
        QStringLiteral("page%d"));
    while (!separator.isOver(LongestRun)) {
    }
    std::vector<std::string> separate;
    for (std::size_t i = 1; i <= pages.size(); ++i) {
        separate.push_back(separator.output(QStringLiteral("page%1").arg(i)));
        if (separate.back().empty())
            return {};
    }
    return separate;
}

std::string ConvertPDFToEPS(std::string_view page)
{
    GhostscriptRun converter(page, {QStringLiteral("-sDEVICE=eps2write")});
    while (!converter.isOver(LongestRun)) {
    }
    return converter.output();
}
