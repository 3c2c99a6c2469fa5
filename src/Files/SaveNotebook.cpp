#include "Files/SaveNotebook.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellCode.h"
#include "Cells/Pictures/PictureContent.h"
#include "Editing/Undo.h"
#include "Export/ExportForms.h"
#include "Files/BackgroundSaves.h"
#include "Files/FileKinds.h"
#include "Files/FileText.h"
#include "Files/FileThread.h"
#include "Files/GeneratedPackage.h"
#include "Files/NotebookWriter.h"
#include "Files/Opening/ChangedFiles.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/NotebookFolders.h"
#include "Files/Opening/Recovery.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/Packages/StandardForms.h"
#include "Files/Packages/WritePackage.h"
#include "Files/ReadNotebook.h"
#include "Files/TextFiles.h"
#include "Files/TrustedPlaces.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/SaveSelection.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleDefinitions.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Resources/Paths.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <memory>
#include <optional>
#include <utility>

namespace {

struct Goal
{
    bool takesNewFile = false; // instead of the old one, which is written over otherwise
    FileStamp stamp = {};      // of what stood there when the user agreed
};

enum class FileOfOthers
{
    IsAskedAbout,
    Stays
};

bool agrees(Notebook& notebook, TextResource question, std::string const& path)
{
    const MessageArgument arguments[] = {path};
    const Warning warning{.parent = notebook.window()};
    return AskWarning(warning, FormatAlertText(question, arguments), {}) == AlertButton::YesByDefault;
}

// What speaks against saving there is reported, or the user decides. What he agrees to holds for the file
// that he was asked about: while he thinks others may write there, and a network may come back.
std::optional<Goal> choosePlace(LiveRef<Notebook> const& notebook, std::string const& path,
                                FileOfOthers ofOthers,
                                std::optional<FileStamp> const& agreedAbout = std::nullopt)
{
    Notebook const* const other = FindNotebookOfFile(path);
    if (other && other != notebook.get()) {
        ReportError(TextResource::saveTargetIsOpen, path);
        return std::nullopt;
    }
    if (!AwaitBackgroundSave(*notebook))
        return std::nullopt;
    const auto examine = [path, known = KnownVersion(*notebook), isOwn = path == notebook->filePath] {
        const SaveTarget target = ExamineSaveTarget(path, known.stamp);
        const bool isCompared = !target.error && (isOwn || target.isOwnFile);
        return std::pair(target, isCompared ? known.changeIn(path) : FileChange::None);
    };
    const auto examined = CallOnFileThread(TextResource::writingFileProgress, examine, path);
    if (!examined || !notebook)
        return std::nullopt;
    auto const& [target, change] = *examined;
    if (target.error) {
        ReportError(TextResource::saveFailed, path, std::strerror(target.error));
        return std::nullopt;
    }
    if (!target.hasFolder) {
        ReportFailedSave(path, {.error = ENOENT});
        return std::nullopt;
    }
    if (!target.isFolderReadable && target.exists) {
        ReportError(TextResource::directoryNotReadable, std::filesystem::path(path).parent_path().string());
        return std::nullopt;
    }
    const bool isAgreed = agreedAbout == target.stamp;
    const bool isChanged = !isAgreed && change != FileChange::None;
    if (isChanged && ofOthers == FileOfOthers::Stays) {
        FollowFileOfNotebook(notebook);
        return std::nullopt;
    }
    if (target.exists && !target.isWritable) {
        ReportError(TextResource::fileNotWritable, path);
        return std::nullopt;
    }
    if (isChanged)
        MarkAsModifiedByOthers(*notebook, change); // whatever the user answers
    const bool isSafe = notebook->isOn(StyleOption::PrivateNotebookOptionsSafeFileSave);
    const bool isRisky = !isAgreed && target.exists && isSafe && !target.takesNewFiles;
    if (isChanged && !(target.exists ? AgreesToLoss(*notebook, TextResource::fileChangedOnDiskText, path)
                                     : agrees(*notebook, TextResource::fileMissingText, path)))
        return std::nullopt;
    if (notebook && isRisky && !agrees(*notebook, TextResource::folderNotWritableText, path))
        return std::nullopt;
    if (!notebook)
        return std::nullopt;
    if (isChanged || isRisky)
        return choosePlace(notebook, path, ofOthers, target.stamp);
    const bool takesNewFile = !target.exists || (isSafe && target.takesNewFiles && target.isReplaceable);
    if (!takesNewFile)
        WriteRecoveryFile(*notebook); // for the next start, if the program ends meanwhile
    return Goal{takesNewFile, target.stamp};
}

// The file as it is then; null when it could not be written yet. The notebook is the one that it belongs to.
CountedRef<NotebookFile> writeFile(Notebook* notebook, std::string const& path, ReferringText text,
                                   NotebookFile const* known, FileFacts facts, Goal const& goal)
{
    const LineEnds lineEnds = known ? known->facts.lineEnds : LineEnds();
    const auto characters = std::make_shared<std::string>();
    auto write = [=, text = std::move(text), before = known ? known->shared() : SharedText(),
                  encodingScheme = facts.encodingScheme](std::atomic<bool> const& isGivenUp) {
        *characters = WholeText(text);
        if (!lineEnds.changeNothing())
            *characters = lineEnds.write(*characters, before.text);
        const std::string converted = encodingScheme == EncodingScheme::Bytes
                                          ? std::string()
                                          : ConvertFromUTF8(*characters, encodingScheme);
        std::string const& bytes = encodingScheme == EncodingScheme::Bytes ? *characters : converted;
        return (goal.takesNewFile ? ReplaceFileText : OverwriteFileText)(path, bytes, isGivenUp, goal.stamp);
    };
    const std::optional<FileStamp> stamp = SaveInBackground(notebook, path, std::move(write));
    if (!stamp)
        return nullptr;
    facts.stamp = *stamp;
    if (!lineEnds.changeNothing())
        facts.lineEnds = LineEnds::normalize(*characters);
    return CountedRef<NotebookFile>::make(std::move(*characters), facts);
}

// Null for a copy, and for one that is about to get this file.
Notebook* ownerOf(Notebook& notebook, std::string const& path, bool takesOver)
{
    return takesOver && path == notebook.filePath ? &notebook : nullptr;
}

void belongTo(Notebook& notebook, std::string const& path)
{
    const bool isRenamed = notebook.filePath != path;
    if (isRenamed)
        ForgetStyleSheetEdits(notebook.filePath);
    if (SplitPath(notebook.filePath).directory != SplitPath(path).directory)
        RememberFolder(notebook);
    notebook.filePath = path;
    notebook.needsNewName = false;
    notebook.setModified(false);
    notebook.changes().leaveFile();
    RemoveRecoveryFile(notebook);
    if (!isRenamed)
        return;
    if (NameInPaths(path, StyleOption::StyleSheetPath) != path)
        FindStyleSheetsAgain();
    if (notebook.display)
        notebook.display->modifiedChanged();
    UpdateReferringCells(); // it looks beside its file
}

// From here to the end no loop runs, so the notebook stays as it is written.
bool writeNotebook(Notebook& notebook, std::string const& path, NotebookFile const* known, Goal const& goal,
                   bool takesOver)
{
    WritingOptions options;
    options.writesFileOutlineCache = notebook.isOn(StyleOption::PrivateNotebookOptionsFileOutlineCache);
    options.copiesStored = !IgnoresFileOutlineCache(notebook.style());
    // Scripts write whole books into another folder, one notebook after the other.
    const std::string folder = SplitPath(NoDialogMode ? notebook.filePath : path).directory;
    if (takesOver && folder != FolderOfNotebook(notebook))
        KeepStyleSheetFrom(notebook, folder);
    NotebookWriter writer(notebook, options, folder);
    const CountedRef<NotebookFile> file =
        writeFile(ownerOf(notebook, path, takesOver), path, writer.writeReferring(), known, {}, goal);
    if (!file || !takesOver)
        return bool(file);
    for (NotebookWriter::CellPlace const& written : writer.places()) {
        written.cell->stored = {file, std::size_t(written.start.characters),
                                std::size_t(written.length.characters)};
        written.cell->storedContent = {};
    }
    notebook.stored = {file, writer.dataStart(), writer.dataEnd()};
    belongTo(notebook, path);
    return true;
}

bool writeTexts(Notebook& notebook, std::string const& path, NotebookFile const* known, Goal const& goal,
                bool takesOver)
{
    const FileFacts ofNewFile{.distances = {.behind = 1}}; // its last line has an end
    FileFacts facts = known ? known->facts : ofNewFile;
    std::string text = TextOfNotebook(notebook, facts);
    const CountedRef<NotebookFile> file =
        writeFile(ownerOf(notebook, path, takesOver), path, {std::move(text), {}}, known, facts, goal);
    if (!file || !takesOver)
        return bool(file);
    notebook.stored = {file};
    belongTo(notebook, path);
    return true;
}

bool writePackage(Notebook& notebook, std::string const& path, NotebookFile const* known, Goal const& goal,
                  bool takesOver, StandardForms forms)
{
    PackageWriter writer(notebook, known);
    writer.useCodes(std::move(forms.codes));
    if (path != notebook.filePath)
        writer.leavePlace();
    std::string text = writer.write();
    const CountedRef<NotebookFile> file = writeFile(ownerOf(notebook, path, takesOver), path,
                                                    {std::move(text), {}}, known, writer.facts(), goal);
    if (!file || !takesOver)
        return bool(file);
    for (Cell* const cell : writer.changed())
        StoreCellText(*cell);
    notebook.stored = {file};
    belongTo(notebook, path);
    return true;
}

// False when the user gives up.
bool awaitPictures(LiveRef<Notebook> const& notebook)
{
    constexpr double moment = 0.05;
    PictureContent const* picture = notebook ? FindUnwrittenPicture(*notebook) : nullptr;
    return !picture || WaitForFileThread(TextResource::writingFileProgress, [&] {
        picture = notebook ? FindUnwrittenPicture(*notebook) : nullptr;
        return !picture || (!picture->isBeingCompressed(moment) && !FindUnwrittenPicture(*notebook));
    });
}

bool save(LiveRef<Notebook> const& notebook, std::string const& path, bool takesOver,
          FileOfOthers ofOthers = FileOfOthers::IsAskedAbout)
{
    if (!awaitPictures(notebook))
        return false;
    if (notebook)
        GetEvaluationServices().keepValues(*notebook);
    const bool isPackage = notebook && notebook->fileKind == Notebook::FileKind::Package;
    StandardForms forms = isPackage ? CodeInStandardForm(notebook) : StandardForms();
    if (!notebook || !forms.isAgreed)
        return false;
    const bool isText = notebook->fileKind == Notebook::FileKind::Text;
    if (isText && !IsAllText(*notebook) &&
        !AgreesToLoss(*notebook, TextResource::textFileKeepsWordsText, path))
        return false;
    const std::optional<Goal> goal = notebook ? choosePlace(notebook, path, ofOthers) : std::nullopt;
    if (!goal || !notebook)
        return false;
    const CountedRef<NotebookFile const> known(FileOfNotebook(*notebook));
    if (isPackage)
        return writePackage(*notebook, path, known.get(), *goal, takesOver, std::move(forms));
    if (!(isText ? writeTexts : writeNotebook)(*notebook, path, known.get(), *goal, takesOver))
        return false;
    if (notebook && !isText && takesOver)
        WriteGeneratedPackage(*notebook);
    return true;
}

}

bool AgreesToLoss(Notebook& notebook, TextResource question, std::string const& name)
{
    const MessageArgument arguments[] = {name};
    return AgreesToLoss(notebook.window(), FormatAlertText(question, arguments));
}

bool AgreesToPresentResults(Notebook& notebook)
{
    return NoDialogMode || !GetEvaluationServices().hasRunningEvaluation(notebook) ||
           AgreesToLoss(notebook, TextResource::resultsAreComingText,
                        NotebookTitle(notebook, TitleUse::Name).toUTF8());
}

// Where the name asks for another form than the notebook's own.
static std::optional<ClipboardFormat> formOfName(Notebook const& notebook, std::string const& path)
{
    const FileFormat own = FormatOfFileKind(notebook.fileKind), named = FileFormatFromName(path);
    // Names that tell nothing are texts.
    if (path == notebook.filePath || named == own || named == FileFormat::Text)
        return std::nullopt;
    if (named == FileFormat::Notebook)
        return ClipboardFormat::CompleteNotebook;
    for (SavedForm const& form : SavedForms())
        if (form.file == named)
            return form.format;
    return std::nullopt;
}

bool SaveNotebookToPath(LiveRef<Notebook> notebook, std::string const& path)
{
    if (!notebook)
        return false;
    if (const std::optional<ClipboardFormat> other = formOfName(*notebook, path))
        return SaveNotebookInForm(*notebook, path, *other);
    // Without an ending a program would open as a text.
    const bool needsEnding = notebook->fileKind == Notebook::FileKind::Package &&
                             path != notebook->filePath && std::filesystem::path(path).extension().empty();
    const std::string target = needsEnding ? path + ".q" : path;
    // Nobody was asked about the file of that name.
    if (needsEnding && target != notebook->filePath) {
        const std::optional<bool> exists = CallOnFileThread(
            TextResource::writingFileProgress, [target] { return FileAccess(target, AccessMode::Exists); });
        if (exists.value_or(false))
            ReportError(TextResource::outputFileExists, target);
        if (exists.value_or(true))
            return false;
    }
    return save(notebook, target, true);
}

bool SaveNotebookUnlessOthersWrote(LiveRef<Notebook> notebook)
{
    return notebook && save(notebook, notebook->filePath, true, FileOfOthers::Stays);
}

bool SaveNotebookCopy(LiveRef<Notebook> notebook, std::string const& path)
{
    return save(notebook, path, false);
}

bool CopyNotebookFile(std::string const& path, std::string const& target)
{
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    if (!ReadNotebookFile(*notebook, path))
        return false;
    if (!IsFromElsewhere(*notebook))
        return CopyFile(path, target);
    // What was examined is all that goes there, whatever else stands in the file.
    ReadableCodeList code;
    code.add(*notebook);
    if (code.text().empty())
        notebook->origin = ContentOrigin::ofUser();
    return SaveNotebookCopy(*notebook, target);
}

bool SaveForOthers(std::string const& path, std::string text)
{
    if (FindNotebookOfFile(path)) {
        ReportError(TextResource::saveTargetIsOpen, path);
        return false;
    }
    const auto target = CallOnFileThread(TextResource::writingFileProgress,
                                         [path] { return ExamineSaveTarget(path, FileStamp()); });
    if (target && target->error)
        ReportError(TextResource::saveFailed, path, std::strerror(target->error));
    else if (target && target->exists && !target->isWritable)
        ReportError(TextResource::fileNotWritable, path);
    else if (target)
        return bool(writeFile(nullptr, path, {std::move(text), {}}, nullptr, {},
                              {target->isReplaceable, target->stamp}));
    return false;
}
