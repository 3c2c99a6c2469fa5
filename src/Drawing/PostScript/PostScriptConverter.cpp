#include "Drawing/PostScript/PostScriptConverter.h"

#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <sys/resource.h>

namespace {

constexpr int longestRun = 30'000; // milliseconds
constexpr int patience = 100;
constexpr rlim_t mostMemory = rlim_t(2) << 30;

void limitMemory()
{
    const rlimit limit{mostMemory, mostMemory};
    setrlimit(RLIMIT_AS, &limit);
}

std::string toText(QByteArray const& bytes)
{
    return {bytes.constData(), std::size_t(bytes.size())};
}

struct Conversion
{
    std::string output, messages;
};

Conversion convert(std::string_view input, QStringList const& device, std::function<bool()> const& isStopped)
{
    // The one directory that such a program may use is that of temporary files.
    const QTemporaryDir scratch;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QStringLiteral("TMPDIR"), scratch.path());
    environment.remove(QStringLiteral("GS_OPTIONS"));

    QProcess converter;
    converter.setProcessEnvironment(environment);
    converter.setChildProcessModifier(limitMemory);
    converter.start(QStringLiteral("gs"),
                    QStringList{QStringLiteral("-q"), QStringLiteral("-dSAFER"), QStringLiteral("-dBATCH"),
                                QStringLiteral("-dNOPAUSE")} +
                        device +
                        QStringList{QStringLiteral("-sstdout=%stderr"), QStringLiteral("-sOutputFile=-"),
                                    QStringLiteral("-")});
    converter.write(input.data(), qint64(input.size()));
    converter.closeWriteChannel();
    QElapsedTimer clock;
    clock.start();
    while (!converter.waitForFinished(patience) && converter.state() != QProcess::NotRunning)
        if (clock.elapsed() > longestRun || (isStopped && isStopped())) {
            converter.kill();
            converter.waitForFinished();
        }
    Conversion result;
    result.messages = toText(converter.readAllStandardError());
    // A failed run leaves a small document too.
    if (converter.error() != QProcess::FailedToStart && converter.exitStatus() == QProcess::NormalExit &&
        converter.exitCode() == 0)
        result.output = toText(converter.readAllStandardOutput());
    return result;
}

}

ConvertedPostScript ConvertPostScriptToPDF(std::string_view program, std::function<bool()> const& isStopped)
{
    Conversion result = convert(program,
                                {QStringLiteral("-sDEVICE=pdfwrite"),
                                 QStringLiteral("-dCompatibilityLevel=1.4"), QStringLiteral("-dEPSCrop")},
                                isStopped);
    return {std::move(result.output), std::move(result.messages)};
}

std::string ConvertPDFToEPS(std::string_view page)
{
    return convert(page, {QStringLiteral("-sDEVICE=eps2write")}, {}).output;
}
