#include "Dialogs/Help/HelpPages.h"

#include "Files/FileText.h"
#include "Files/LineEnds.h"
#include "Files/ReadNotebook.h"
#include "Files/WebFiles.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellTags.h"
#include "Notebook/FindInNotebook.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <charconv>
#include <set>

namespace {

constexpr char IndexHeading[] = "MasterIndexHeading";

// The file that was read last stays: the next entry is often in it too.
struct HelpFile
{
    std::string path;
    std::int64_t time = 0;
    LiveOwner<Notebook> notebook;
};

HelpFile& lastFile()
{
    static Everlasting<HelpFile> only;
    return *only;
}

Notebook* openHelpFile(std::string const& path)
{
    HelpFile& file = lastFile();
    const std::int64_t time = FileModificationTime(path);
    if (file.notebook && file.path == path && file.time == time)
        return file.notebook.get();
    FileText read = ReadFileText(path);
    if (read.error)
        return nullptr;
    LineEnds::normalize(read.text);
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    notebook->isCopy = true;
    if (!ReadNotebookText(*notebook, CountedRef<StoredText>::make(std::move(read.text)),
                          ContentOrigin::ofDocumentation(path)))
        return nullptr;
    file = {path, time, std::move(notebook)};
    return file.notebook.get();
}

// Where the file stands: on the web, here, or seen from a directory of documentation.
std::string findHelpFile(std::string const& path)
{
    if (IsURL(path)) {
        const std::string copy = URLToCachePath(path);
        return lastFile().path == copy ? copy : FetchURLToCache({path});
    }
    if (FileExistsAndReadable(path))
        return path;
    for (const StyleOption option : {StyleOption::SystemHelpPath, StyleOption::AddOnHelpPath})
        for (std::string const& directory : ExpandFileNameTokens(DirectoriesOfOption(option)))
            if (std::string found = AppendPathComponent(directory, path); FileExistsAndReadable(found))
                return found;
    return {};
}

void addCells(Notebook& source, std::string_view tag, std::string& cells)
{
    const std::string written = EncodeLinkText(FromUTF8(tag));
    for (int i = 1; Cell* const cell = FindTaggedCell(source, written, i); ++i)
        cells.append(cells.empty() ? "" : ",\n").append(WriteCellText(*cell));
}

struct HelpPage
{
    std::string path;
    std::string cells = {}; // all of the file's where there are none
    ExprRef styles = {};
};

HelpPage pageOfTerm(HelpIndex const& index, int entry)
{
    HelpPage page;
    for (int i = 0; i < index[entry].findTags; ++i) {
        const std::string_view digits = index.tag(entry, HelpTag::Find, i);
        int number = -1;
        std::from_chars(digits.data(), digits.data() + digits.size(), number);
        Notebook* const source =
            number >= 0 && number < index.notebookCount() ? openHelpFile(index.notebook(number)) : nullptr;
        if (!source)
            continue;
        addCells(*source, IndexHeading, page.cells);
        addCells(*source, index.name(entry), page.cells);
        if (page.path.empty())
            page = {index.notebook(number), std::move(page.cells), source->getStyleDefinitions()};
    }
    return page;
}

HelpPage pageOfEntry(HelpIndex const& index, int entry)
{
    HelpPage page{findHelpFile(index.fullPath(entry))};
    Notebook* const source = page.path.empty() ? nullptr : openHelpFile(page.path);
    if (!source)
        return {};
    page.styles = source->getStyleDefinitions();
    if (index[entry].copyTags > 0)
        addCells(*source, index.tag(entry, HelpTag::Copy), page.cells);
    else if (index[entry].flags & HelpNode::CopiesKey)
        addCells(*source, index.key(entry), page.cells);
    return page;
}

}

bool ShowHelpPage(LiveRef<Notebook> notebook, HelpIndex const& index, int entry, std::string const& title)
{
    const HelpPage page =
        index[entry].flags & HelpNode::IndexTerm ? pageOfTerm(index, entry) : pageOfEntry(index, entry);
    if (!notebook) // closed while its page was fetched
        return false;
    if (page.path.empty()) {
        ReportError(TextResource::cantFindHelpFile, index.fullPath(entry));
        return false;
    }
    CellStyle* const own = notebook->ownStyle();
    const CountedRef<StoredText> text =
        page.cells.empty() ? CountedRef<StoredText>(lastFile().notebook->stored.text)
                           : CountedRef<StoredText>::make("Notebook[{\n" + page.cells + "\n}]\n");
    if (!TellOfReading(ReadNotebookText(*notebook, text, ContentOrigin::ofDocumentation(page.path))))
        return false;
    notebook->setStyleDefinitions(page.styles.get());
    notebook->setOwnStyle(SetCellStyleString(own, StyleOption::WindowTitle, title.c_str()));
    if (IsInWebCache(page.path))
        notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::NotebookWebSource,
                                                 InternText(WebSourceOf(page.path))));
    notebook->filePath = page.path;
    notebook->setModified(false);
    const bool isTerm = index[entry].flags & HelpNode::IndexTerm;
    const std::string found(isTerm ? std::string_view() : index.tag(entry, HelpTag::Find));
    if (found.empty() || !SelectCellsWithTag(*notebook, EncodeLinkText(FromUTF8(found))))
        SelectNotebookStart(*notebook);
    if (notebook->display)
        notebook->display->scrollToSelection();
    return true;
}

int FindHelpPageSaying(HelpIndex const& index, std::string_view question)
{
    constexpr int others = HelpNode::Category | HelpNode::IndexTerm | HelpNode::CopiesKey;
    const std::vector<std::string> words = WordsOfQuestion(question);
    std::vector<std::vector<int>> found(words.size());
    std::set<std::string> seen;
    for (int entry = 0; entry < index.size() && !words.empty(); ++entry) {
        const bool showsFile = !(index[entry].flags & others) && index[entry].copyTags == 0;
        const std::string path = showsFile ? index.fullPath(entry) : std::string();
        if (path.empty() || IsURL(path) || !seen.insert(path).second)
            continue;
        Notebook* const page = openHelpFile(findHelpFile(path));
        for (std::size_t i = 0; page && i < words.size(); ++i) {
            const ContentQuery query{.text = FromUTF8(words[i]), .ignoresCase = true};
            if (std::ranges::any_of(page->cells, [&](Cell& cell) { return IsInCell(cell, query); }))
                found[i].push_back(entry);
        }
    }
    return BestEntryForWords(found);
}

void ForgetHelpFiles()
{
    lastFile() = {};
}
