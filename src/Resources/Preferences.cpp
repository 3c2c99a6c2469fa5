#include "Resources/Preferences.h"

#include "Foundation/ByteArray.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/System/CallbackTimer.h"
#include "Foundation/System/ThreadWork.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/VersionInformation.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/FileNameTokens.h"
#include "Resources/MergedSettings.h"
#include "Resources/OptionDirectories.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr char fileName[] = "init.q";
// Each ends its line, since people add others behind it.
constexpr std::string_view noOptions = "SetOptions[$FrontEnd]\n";
constexpr std::string_view versionedMarker = "SetOptions[$FrontEnd, \"VersionedPreferences\"->True]\n";
constexpr int lineWidth = 78;
constexpr double secondsUntilSave = 3;

// Tells whether a file is still the one that was read or written last.
struct FileStamp
{
    std::string path;
    std::int64_t seconds = -1, nanoseconds = 0, size = 0;

    friend bool operator==(FileStamp const&, FileStamp const&) = default;
};

enum class SaveState
{
    NothingChanged,
    Waiting, // more changes may follow
    Due
};

struct PreferencesState
{
    SaveState save = SaveState::NothingChanged;
    bool isActive = false;
    bool isAsking = false;
    bool isFailureReported = false;
    // The file as it was read or written last, and the settings then.
    FileStamp stamp;
    CellStyle* settings = nullptr;
    CachedStyleSlot slot{settings, SlotContent::Kept};
    // What a thread writes, since the disk may fall silent.
    std::shared_future<bool> writing;
    CellStyle* written = nullptr;
    CachedStyleSlot writtenSlot{written, SlotContent::Kept};
    std::vector<std::string> known;   // files whose settings are those in force
    std::vector<std::string> damaged; // to be kept under another name before they are written
    std::unique_ptr<CallbackTimer> timer;
    PreferencesQuestion question = nullptr;
};

PreferencesState& state()
{
    static PreferencesState state;
    return state;
}

bool globalOption(StyleOption option)
{
    CellStyle const* const style = GetGlobalCellStyle();
    return style && GetCellStyleBool(style, option);
}

std::vector<std::string> preferencesDirectories()
{
    std::vector<std::string> directories =
        ExpandFileNameTokens(DirectoriesOfOption(StyleOption::PreferencesPath));
    if (directories.empty())
        directories.push_back(AppendPathComponent(GetStartupDirectories().settings, "FrontEnd"));
    return directories;
}

std::string versionedFileName()
{
    return std::string(GetProductVersion()) + "_" + fileName;
}

std::string plainPath()
{
    return AppendPathComponent(preferencesDirectories().front(), fileName);
}

std::string versionedPath()
{
    return AppendPathComponent(preferencesDirectories().front(), versionedFileName());
}

FileStamp stampOf(std::string const& path)
{
    const std::optional<struct stat> status = StatusOfFile(path);
    if (!status)
        return {path};
    return {path, status->st_mtim.tv_sec, status->st_mtim.tv_nsec, status->st_size};
}

// Upper and lower case are the same here.
std::vector<std::string> filesNamed(std::string const& name, std::vector<std::string> const& directories)
{
    std::vector<std::string> found;
    for (std::string const& directory : directories)
        for (std::string& path : ListDirectory(directory, {}).value_or(std::vector<std::string>()))
            if (strcasecmp(SplitPath(path).name.c_str(), name.c_str()) == 0)
                found.push_back(std::move(path));
    return found;
}

void readPreferences(std::string const& name, InitPass pass)
{
    for (std::string const& path : filesNamed(name, preferencesDirectories())) {
        state().known.push_back(path);
        if (EvaluateInitFile(path, pass) == InitFileResult::Damaged)
            state().damaged.push_back(path);
    }
}

void setVersionedPreferences(bool isOn)
{
    CellStyle* const style = GetGlobalCellStyle();
    if (style && globalOption(StyleOption::VersionedPreferences) != isOn)
        ApplyGlobalOptionChanges(SetCellStyleBool(style, StyleOption::VersionedPreferences, isOn));
}

void createFile(std::string const& path)
{
    if (!FileAccess(path, AccessMode::Exists))
        ReplaceFile(path.c_str(), noOptions);
}

// The settings as text; empty when none differs from its default.
std::string optionRules(CellStyle const* settings)
{
    TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
    SetTextStreamLineWidth(stream.get(), lineWidth);
    bool needComma = false;
    StyleWriting writing;
    writing.maintainDynamicCaches = globalOption(StyleOption::MaintainDynamicCaches);
    WriteCellStyle(settings, {stream.get(), nullptr}, needComma, writing);
    const std::unique_ptr<ByteArray> rules = CloseTextStream(stream.release());
    return rules ? std::string(rules->text()) : std::string();
}

std::string preferencesText(CellStyle const* settings)
{
    const std::string rules = optionRules(settings);
    return rules.empty() ? std::string(noOptions) : "SetOptions[$FrontEnd, \n" + rules + "\n]\n";
}

// A name that no older file has.
std::string oldName(std::string const& path)
{
    std::string name = path + ".old";
    for (int number = 2; FileAccess(name, AccessMode::Exists); ++number)
        name = path + ".old" + std::to_string(number);
    return name;
}

bool holdsSettings(std::string const& path)
{
    std::string text(std::size_t(std::clamp<std::int64_t>(FileSize(path), 0, 1024)), ' ');
    if (!IsRegularFile(path) || !std::ifstream(path, std::ios::binary).read(text.data(), long(text.size())))
        return FileAccess(path, AccessMode::Exists);
    text.erase(text.find_last_not_of(" \n") + 1) += '\n';
    return text != "\n" && text != noOptions && text != versionedMarker;
}

// What could not be read is kept under another name, for the user to mend; so is what nobody has read. False
// when that fails: then nothing may take its place.
bool keepOldSettings(std::string const& path)
{
    std::vector<std::string>& damaged = state().damaged;
    std::vector<std::string>& known = state().known;
    const auto found = std::ranges::find(damaged, path);
    const bool isDamaged = found != damaged.end();
    const bool isKnown = std::ranges::find(known, path) != known.end();
    if (isDamaged || (!isKnown && holdsSettings(path))) {
        const std::string kept = oldName(path);
        if (!CopyFile(path, kept))
            return false;
        if (isDamaged) {
            damaged.erase(found);
            ReportError(TextResource::damagedPreferencesKept, kept);
        }
    }
    if (!isKnown)
        known.push_back(path);
    return true;
}

void waitForMoreChanges()
{
    state().save = SaveState::Waiting;
    state().timer = std::make_unique<CallbackTimer>(secondsUntilSave, false, [](CallbackTimer&) {
        state().save = SaveState::Due;
        GetMainLoop()->requestIdlePass();
    });
}

void noteFile(CellStyle* settings)
{
    state().stamp = stampOf(GetCurrentPreferencesPath());
    state().settings = settings;
}

void reportFailure()
{
    if (!std::exchange(state().isFailureReported, true))
        ReportError(TextResource::preferencesNotSaved, GetCurrentPreferencesPath());
    waitForMoreChanges();
}

// False while the disk has not answered.
bool endWriting(std::chrono::milliseconds patience)
{
    if (!state().writing.valid())
        return true;
    if (!IsReady(state().writing, patience))
        return false;
    if (!std::exchange(state().writing, {}).get()) {
        reportFailure();
        return true;
    }
    state().isFailureReported = false;
    noteFile(state().written);
    if (globalOption(StyleOption::VersionedPreferences) && keepOldSettings(plainPath()))
        ReplaceFile(plainPath().c_str(), versionedMarker);
    return true;
}

void writePreferences()
{
    constexpr std::chrono::seconds patience(1);
    const std::string path = GetCurrentPreferencesPath();
    if (!keepOldSettings(path))
        return reportFailure();
    state().written = GetGlobalCellStyle();
    state().writing = CallOnThread(
        [path, text = preferencesText(state().written)] { return ReplaceFile(path.c_str(), text); });
    endWriting(patience);
}

bool isChangedElsewhere()
{
    FileStamp const& known = state().stamp;
    return known.path == GetCurrentPreferencesPath() && !(stampOf(known.path) == known);
}

// By a clean start, which puts the settings aside: nobody has reset them.
bool isBegunAnew()
{
    const PathParts path = SplitPath(GetCurrentPreferencesPath());
    FileStamp const& known = state().stamp;
    const std::vector<std::string> files =
        ListDirectory(path.directory, {}).value_or(std::vector<std::string>());
    return std::ranges::any_of(files, [&](std::string const& file) {
        const std::optional<struct stat> status =
            SplitPath(file).name.starts_with(path.name + ".old") ? StatusOfFile(file) : std::nullopt;
        return status &&
               std::pair(std::int64_t(status->st_ctim.tv_sec), std::int64_t(status->st_ctim.tv_nsec)) >
                   std::pair(known.seconds, known.nanoseconds);
    });
}

OtherSettings settingsOfOthers()
{
    if (!isChangedElsewhere())
        return {};
    std::ifstream file(GetCurrentPreferencesPath(), std::ios::binary);
    OtherSettings others =
        SettingsChangedElsewhere(preferencesText(state().settings), preferencesText(GetGlobalCellStyle()),
                                 {std::istreambuf_iterator<char>(file), {}});
    if (isBegunAnew())
        others.reset.clear();
    return others;
}

void takeOver(std::vector<ExprRef> const& changed, std::vector<ExprRef> const& reset = {})
{
    CellStyle* settings = GetGlobalCellStyle();
    for (ExprRef const& rule : changed)
        settings = StyleWithRule(settings, rule.get(), nullptr);
    for (ExprRef const& rule : reset) {
        ExprObject const* const named[] = {rule.get()};
        settings = ReadCellStyleFromExprs(named, settings, {.remove = true});
    }
    if (settings && !(changed.empty() && reset.empty()))
        ApplyGlobalOptionChanges(settings);
}

// Its own loop runs idle tasks, and more may be changed meanwhile.
void askBeforeWriting(std::vector<ExprRef> disputed)
{
    state().isAsking = true;
    state().question(GetCurrentPreferencesPath(), [disputed = std::move(disputed)](bool replace) {
        state().isAsking = false;
        if (!replace)
            takeOver(disputed);
        writePreferences();
    });
}

}

void LoadSystemInitFiles(InitPass pass)
{
    for (TextResource resource : {TextResource::CommonFrontEndInit, TextResource::DefaultFrontEndInit})
        if (const TextResourceFile* const file = GetTextResourceFile(resource))
            EvaluateInitFile(file->path, pass);
    for (std::string const& path :
         filesNamed(fileName, ExpandFileNameTokens(DirectoriesOfOption(StyleOption::ConfigurationPath))))
        EvaluateInitFile(path, pass);
}

void LoadPreferences(InitPass pass)
{
    state().damaged.clear();
    state().known.clear();
    // A clean start begins anew, but takes nothing away from the user.
    if (CleanStartFlag && pass == InitPass::Early && holdsSettings(plainPath()))
        std::rename(plainPath().c_str(), oldName(plainPath()).c_str());
    createFile(plainPath());
    if (!CleanStartFlag)
        readPreferences(fileName, pass);
    if (globalOption(StyleOption::VersionedPreferences)) {
        createFile(versionedPath());
        readPreferences(versionedFileName(), pass);
        setVersionedPreferences(true);
    }
    state().isActive = pass == InitPass::Full;
    noteFile(GetGlobalCellStyle());
}

void PreferencesChanged(bool isLanguageChanged)
{
    if (!state().isActive)
        return;
    if (isLanguageChanged)
        RecordErrorQuietly(TextResource::languageChangeNeedsRestart);
    if (state().save != SaveState::NothingChanged)
        return;
    waitForMoreChanges();
}

void SavePreferences(bool force)
{
    if (IsStartupComplete())
        ReportDamagedInitFiles();
    PreferencesState& preferences = state();
    const bool isDue =
        preferences.save == SaveState::Due || (force && preferences.save == SaveState::Waiting);
    if (!endWriting({}) || preferences.isAsking || !preferences.isActive || !isDue ||
        !IsInReach(GetCurrentPreferencesPath()))
        return;
    preferences.save = SaveState::NothingChanged;
    preferences.timer.reset();
    const bool mayAsk =
        preferences.question && !force && !ServerMode && globalOption(StyleOption::MultilaunchWarning);
    OtherSettings others = settingsOfOthers();
    takeOver(others.changed, others.reset);
    if (mayAsk && !others.disputed.empty())
        askBeforeWriting(std::move(others.disputed));
    else
        writePreferences();
}

std::string GetCurrentPreferencesPath()
{
    return globalOption(StyleOption::VersionedPreferences) ? versionedPath() : plainPath();
}

void SetPreferencesQuestion(PreferencesQuestion question)
{
    state().question = question;
}
