#include "Files/ReadNotebook.h"

#include "Expressions/ParseExpr.h"
#include "Files/FileCache.h"
#include "Files/NotebookScanner.h"
#include "Files/ReadCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/Styles/StyleRules.h"

#include <vector>

namespace {

class NotebookMaker final : public ScannedNotebook
{
public:
    NotebookMaker(Notebook& notebook, FERef<StoredText> const& source) : notebook(notebook), source(source) {}

    void cell(ScannedCell const& scanned) override
    {
        CellHandle cell = CellHandle::make(notebook, nullptr, CellTypeOfText(part(scanned.content)));
        cell->stored = {source, scanned.whole.start, scanned.whole.length,
                        scanned.rest.start - scanned.whole.start};
        if (scanned.rest.length > 0)
            ReadCellOptions(*cell, part(scanned.rest));
        for (cellRecord* const head : heads)
            if (head)
                cell->parentCell = head;
        cellRecord& made = notebook.cells.insertBehind(std::move(cell));
        for (cellRecord*& head : heads)
            if (!head)
                head = &made;
    }
    void beginGroup() override { heads.push_back(nullptr); }
    void endGroup(ScannedRange state) override
    {
        cellRecord* const head = heads.back();
        heads.pop_back();
        if (head && part(state).find("Closed") != std::string_view::npos) {
            head->group = std::make_unique<GroupState>();
            head->group->kind = GroupState::Closed;
        }
    }
    void options(ScannedRange range) override
    {
        const ExprRef rules =
            ParseStringToExpr("{" + std::string(part(range)) + "}", TextEncoding::Bytes, UnparsedAsNull);
        if (!rules)
            return;
        StyleReading reading;
        reading.notebook = &notebook;
        ExprObject const* const list = rules.get();
        notebook.setStyle(ReadCellStyleFromExprs({&list, 1}, notebook.style(), reading));
    }

private:
    std::string_view part(ScannedRange range) const
    {
        return source->text().substr(range.start, range.length);
    }

    Notebook& notebook;
    FERef<StoredText> const source;
    std::vector<cellRecord*> heads;
};

std::string readWhole(FILE* file)
{
    std::string text;
    char buffer[1 << 16];
    while (const std::size_t count = std::fread(buffer, 1, sizeof buffer, file))
        text.append(buffer, count);
    return text;
}

}

bool ReadNotebookText(Notebook& notebook, FERef<StoredText> text)
{
    NotebookMaker maker(notebook, text);
    if (const std::optional<FileCache> cache = ReadFileCache(text->text())) {
        const std::size_t length = std::size_t(cache->positions.dataLength.characters);
        if (length > 0 && cache->start + length <= text->text().size())
            notebook.stored = {text, cache->start, cache->start + length};
    }
    if (!ScanNotebook(text->text(), maker))
        return false;
    ComputeAutomaticCellGroups(notebook);
    notebook.setModified(false);
    return true;
}

bool ReadNoteFile(Notebook& notebook, std::string const& path)
{
    FILE* const file = FEOpenFile(path.c_str(), "rb");
    if (!file) {
        ReportError(TextResource::fileNotFound, path);
        return false;
    }
    std::string text = readWhole(file);
    std::fclose(file);
    if (!ReadNotebookText(notebook, FERef<StoredText>::make(std::move(text))))
        return false;
    notebook.filePath = path;
    return true;
}
