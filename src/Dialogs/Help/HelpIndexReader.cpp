#include "Dialogs/Help/HelpIndexReader.h"

#include "Expressions/ParseExpr.h"
#include "Files/ReadNotebook.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ProgramState.h"
#include "Foundation/String.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/Collation.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellTags.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/CommandTable.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CacheFiles.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
#include "Resources/InterfaceLanguage.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/TextResources.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <cwctype>
#include <fstream>
#include <iterator>

namespace {

constexpr int DeepestCategory = 100;
constexpr char Heading[] = "MasterIndexHeading"; // a tag of cells that go with every term
constexpr std::string_view SystemVariables = "  $", Digits = "  123...", OtherMarks = "  !@#...";

std::string textOf(ExprObject const* atom)
{
    return ToUTF8(DecodeLinkText(atom->text()));
}

bool isTrue(ExprObject const* value)
{
    return value->text() && std::string_view(value->text()) == "True";
}

bool isNamed(ExprObject const* expression, std::string_view name)
{
    return expression->isSymbol() && expression->text() == name;
}

std::string readFile(std::string const& path)
{
    std::ifstream file(path, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

// One text, or a list of them.
std::vector<std::string> readTags(ExprObject const* value)
{
    std::vector<std::string> tags;
    if (value->isSymbolOrString())
        tags.push_back(textOf(value));
    for (int i = 1; value->isList() && i <= value->length(); ++i)
        if (value->part(i)->isSymbolOrString())
            tags.push_back(textOf(value->part(i)));
    return tags;
}

}

HelpIndexReader::HelpIndexReader(std::string language) : language(std::move(language)), progress({})
{}

void HelpIndexReader::showProgress()
{
    const MessageArgument counts[] = {index->size() - categories, categories};
    const std::string format = GetTextResourceString(TextResource::buildingHelpBrowserCache);
    progress.show(0, 0, String(FormatMessageText(format, counts)));
}

std::unique_ptr<HelpIndex> HelpIndexReader::read(ExprObject const* setup, std::string const& source)
{
    readElement(setup, {HelpIndex::None, source});
    return std::move(index);
}

void HelpIndexReader::readElements(ExprObject const* list, int first, Place const& place)
{
    for (int i = first; i <= list->length(); ++i)
        readElement(list->part(i), place);
}

void HelpIndexReader::readElement(ExprObject const* element, Place const& place)
{
    if (isNamed(element, "Null") || place.depth > DeepestCategory)
        return;
    Place inside = place;
    ++inside.depth;
    if (element->hasHead("BrowserCategory"))
        readCategory(element, inside);
    else if (element->hasHead("Item") || element->hasHead("ToggleItem"))
        readItem(element, inside);
    else if (element->isList())
        readElements(element, 1, inside);
    else if (element->hasHead("HelpDirectoryListing"))
        readListing(element, inside);
    else if (element->hasHead("HelpMasterIndex"))
        addMasterIndex(inside);
    else
        ReportErrorOfObject(TextResource::browserCategoryElementNotItemOrCategory, place.source);
}

// BrowserCategory[name, directory, {…}, options]
void HelpIndexReader::readCategory(ExprObject const* call, Place const& place)
{
    constexpr int mostArguments = 4;
    if (call->length() < 1 || call->length() > mostArguments)
        return ReportErrorOfObject(TextResource::wrongNumberOfArgumentsInBrowserIndex, place.source);
    if (!call->part(1)->isString())
        return ReportErrorOfObject(TextResource::firstArgOfBrowserCategoryNotString, place.source);
    int next = 2;
    HelpIndex::Node category{HelpNode::Category, textOf(call->part(1))};
    ExprObject const* const directory = call->part(next);
    const bool hasDirectory = directory && directory->isSymbolOrString();
    if (directory && !hasDirectory && !directory->isList())
        return ReportErrorOfObject(TextResource::secondArgOfBrowserCategoryNotString, place.source);
    std::string own;
    if (hasDirectory) {
        ++next;
        own = isNamed(directory, "None") ? std::string() : textOf(directory);
    }
    category.path =
        place.directory.empty() || IsWholeHelpPath(own) ? own : AppendPathComponent(place.directory, own);
    ExprObject const* const list = call->part(next);
    if (list && !list->isList())
        return ReportErrorOfObject(TextResource::thirdArgOfBrowserCategoryNotList, place.source);
    const int node = index->add(place.category, category);
    ++categories;
    if (list)
        readElements(list, 1, {node, place.source, {}, place.depth});
    index->end(node);
    for (int i = next + 1; i <= call->length(); ++i)
        if (ExprObject const* const rule = call->part(i);
            rule->isRule() && rule->text(1) && std::string_view(rule->text(1)) == "GlobalDynamicLookup")
            index->looksEverywhere = isTrue(rule->part(2));
    // The terms of the documentation make a category only where there are any.
    if (list && list->length() == 1 && list->part(1)->hasHead("HelpMasterIndex") && index->size() == node + 1)
        index->removeLast();
}

// Item[name, file, "IndexTag" -> …]
void HelpIndexReader::readItem(ExprObject const* call, Place const& place)
{
    if (call->length() < 1)
        return ReportErrorOfObject(TextResource::noArgumentsToFunctionBrowserItem, place.source);
    if (!call->part(1)->isSymbolOrString())
        return ReportErrorOfObject(TextResource::firstArgToFunctionBrowserItemNotString, place.source);
    HelpIndex::Node item{0, textOf(call->part(1))};
    if (isNamed(call->part(1), "Delimiter"))
        item.name = HelpIndex::Separator;
    int next = 2;
    if (ExprObject const* const file = call->part(next); file && !file->isRule()) {
        item.path = FileNameExprToPath(file);
        ++next;
    }
    bool hasCopyTag = false;
    for (; next <= call->length(); ++next) {
        ExprObject const* const option = call->part(next);
        if (!option->isRule()) {
            ReportErrorOfObject(TextResource::optionPositionInHelpBrowserItemNotRule, place.source);
            continue;
        }
        if (!option->part(1)->isString()) {
            ReportErrorOfObject(TextResource::lhsOfOptionInHelpBrowserItemNotRule, place.source);
            continue;
        }
        const std::string_view name = option->text(1);
        ExprObject const* const value = option->part(2);
        if (name == "IndexTag") {
            item.indexTags = readTags(value);
        } else if (name == "FindTag") {
            item.findTags = readTags(value);
        } else if (name == "CopyTag") {
            hasCopyTag = true;
            item.copyTags = isNamed(value, "None") ? std::vector<std::string>() : readTags(value);
        } else if (name == "MainEntry") {
            item.flags |= isTrue(value) ? HelpNode::MainEntry : 0;
        } else {
            ReportErrorOfObject(TextResource::unknownOptionInHelpBrowserItem, place.source, name);
        }
    }
    item.flags |= hasCopyTag ? 0 : HelpNode::CopiesKey;
    index->add(place.category, item);
}

// HelpDirectoryListing[directories or their option, expand, addDocumentation, firstOnly, {excluded…}]
void HelpIndexReader::readListing(ExprObject const* call, Place const& place)
{
    ExprObject const* const from = call->part(1);
    std::vector<std::string> directories;
    if (from && from->isSymbolOrString()) {
        const CommandOrOption option = OptionNumberFromName(from->text());
        const OptionValueType type = CommandValueType(option);
        if (type < OptionValueType::StringList || type > OptionValueType::KeywordStringList)
            return;
        directories = DirectoriesOfOption(CommandStyleOption(option));
    } else if (from && from->isList()) {
        directories = FileNameExprsToPaths(from);
    }
    int next = 2;
    const auto flag = [&](bool usual) {
        ExprObject const* const given = call->part(next);
        if (!given || !given->isSymbol())
            return usual;
        ++next;
        return isTrue(given);
    };
    const bool isExpanded = flag(true), addsDocumentation = flag(isExpanded), isFirstOnly = flag(false);
    const std::vector<std::string> excluded =
        call->part(next) ? FileNameExprsToPaths(call->part(next)) : std::vector<std::string>();
    if (isExpanded)
        directories = ExpandFileNameTokens(directories);
    const int before = index->size();
    for (std::string const& directory : directories) {
        if (std::ranges::find(excluded, directory) != excluded.end())
            continue;
        readDirectory(addsDocumentation ? JoinPathComponents({directory, "Documentation", language})
                                        : directory,
                      place);
        if (isFirstOnly && index->size() > before)
            return;
    }
}

// In the user's language, else in English; empty when there is none.
std::string HelpIndexReader::findDirectory(std::string const& path) const
{
    std::vector<std::string> places = {path};
    if (!IsAbsoluteFileName(path)) {
        places = ExpandFileNameTokens(DirectoriesOfOption(StyleOption::SystemHelpPath), "Documentation");
        for (std::string& place : places)
            place = AppendPathComponent(place, path);
    }
    for (std::string const& place : places)
        if (IsDirectoryPath(place))
            return place;
    const std::string part = "/" + language;
    for (std::string place : places) {
        const std::size_t at = place.rfind(part);
        if (at == place.npos || (at + part.size() < place.size() && place[at + part.size()] != '/'))
            continue;
        place.replace(at, part.size(), "/English");
        if (IsDirectoryPath(place))
            return place;
    }
    return {};
}

void HelpIndexReader::readDirectory(std::string const& path, Place const& place)
{
    const std::string directory = findDirectory(path);
    const auto isOpen = [&](std::string const& other) { return IsSameFile(other, directory); };
    if (directory.empty() || std::ranges::any_of(open, isOpen))
        return;
    // Directories that list each other have more ways through them than anybody can wait for.
    constexpr int mostTimes = 10;
    if (++timesRead[directory] > mostTimes)
        return;
    open.push_back(directory);
    showProgress();
    if (const std::string notebook = AppendPathComponent(directory, "BrowserIndex.nb");
        FileExistsAndReadable(notebook))
        collectTerms(notebook);
    if (const std::string file = AppendPathComponent(directory, "BrowserCategories.m");
        FileExistsAndReadable(file)) {
        if (const ExprRef content = ParseStringToExpr(readFile(file), TextEncoding::Bytes, UnparsedAsNull))
            readElement(content.get(), {place.category, file, directory, place.depth});
        else
            ReportErrorOfObject(TextResource::syntaxErrorInBrowserIndexFile, file);
    }
    open.pop_back();
}

// The notebook is only looked at.
void HelpIndexReader::collectTerms(std::string const& path)
{
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    notebook->isCopy = true;
    if (!ReadNotebookText(*notebook, CountedRef<StoredText>::make(readFile(path)),
                          ContentOrigin::ofDocumentation(path)))
        return;
    const std::vector<std::string> tags = CollectCellTags(*notebook);
    if (tags.empty())
        return;
    const int number = index->addNotebook(path);
    for (std::string const& tag : tags)
        if (!tag.empty() && tag != Heading)
            terms.push_back({tag, number});
}

void HelpIndexReader::addMasterIndex(Place const& place)
{
    std::ranges::stable_sort(terms, [](Term const& a, Term const& b) {
        return CompareIndexNames(a.name.c_str(), b.name.c_str()) < 0;
    });
    // Names of system variables stand under their letter too.
    std::vector<std::pair<std::string, std::vector<HelpIndex::Node>>> groups;
    const auto file = [&](std::string const& group, Term const& term) {
        auto found = std::ranges::find(groups, group, &decltype(groups)::value_type::first);
        if (found == groups.end())
            found = groups.insert(groups.end(), {group, {}});
        const std::string name = ToUTF8(DecodeLinkText(term.name)), number = std::to_string(term.notebook);
        std::vector<HelpIndex::Node>& entries = found->second;
        if (entries.empty() || entries.back().name != name)
            entries.push_back({HelpNode::IndexTerm | HelpNode::CopiesKey, name});
        entries.back().findTags.push_back(number);
    };
    for (Term const& term : terms) {
        file(MasterIndexGroupName(term.name), term);
        if (term.name.starts_with('$'))
            file(std::string(SystemVariables), term);
    }
    for (auto const& [group, entries] : groups) {
        const int category = index->add(place.category, {HelpNode::Category, group});
        for (HelpIndex::Node const& entry : entries)
            index->add(category, entry);
        index->end(category);
    }
    terms.clear();
}

// Voiced katakana stand with the plain one.
static char16_t withoutVoicing(char16_t letter)
{
    if (letter == 0x30F4)
        return 0x30A6;
    if (letter >= 0x30AB && letter <= 0x30C0)
        return char16_t(letter - (letter % 2 == 0));
    if (letter >= 0x30C4 && letter <= 0x30C9)
        return char16_t(letter - letter % 2);
    if (letter >= 0x30CF && letter <= 0x30DD)
        return char16_t(letter - (letter - 0x30CF) % 3);
    return letter;
}

std::string MasterIndexGroupName(std::string_view term)
{
    static const locale_t anyLetters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    constexpr std::u16string_view reading = u"+++";
    const std::u16string characters = DecodeLinkText(term);
    std::u16string_view rest = characters;
    const auto skip = [&](std::u16string_view marks) {
        const std::size_t first = rest.find_first_not_of(marks);
        rest.remove_prefix(std::min(first, rest.size()));
    };
    skip(u" ");
    if (rest.starts_with(reading)) {
        rest.remove_prefix(reading.size());
        skip(u" ");
    }
    skip(u"\\[`$");
    if (rest.empty())
        return {};
    const char16_t letter = withoutVoicing(rest.front());
    if (IsASCIIDigit(letter))
        return std::string(Digits);
    const char16_t capital = char16_t(towupper_l(letter, anyLetters));
    const bool isLetter = iswalpha_l(letter, anyLetters);
    return isLetter ? "  " + ToUTF8(std::u16string(1, capital)) : std::string(OtherMarks);
}

// Documentation that came, went or changed makes another one.
static std::string currentStamp(std::string const& setupFile, std::string const& language)
{
    std::string stamp = language + ' ' + std::to_string(CacheStamp(setupFile));
    for (const StyleOption option : {StyleOption::SystemHelpPath, StyleOption::AddOnHelpPath})
        for (std::string const& directory :
             ExpandFileNameTokens(DirectoriesOfOption(option), "Documentation"))
            for (std::string const& folder : {language, std::string("English")})
                for (char const* const file : {"BrowserCategories.m", "BrowserIndex.nb"})
                    if (const std::string path = JoinPathComponents({directory, folder, file});
                        const std::uint32_t found = CacheStamp(path))
                        stamp += '\n' + path + ' ' + std::to_string(found);
    return stamp;
}

static std::shared_ptr<HelpIndex const> loadIndex(bool rebuild)
{
    TextResourceFile const* const setup = GetTextResourceFile(TextResource::HelpBrowserSetup);
    if (!setup)
        return nullptr;
    const std::string language = InterfaceLanguage(), stamp = currentStamp(setup->path, language);
    const std::string cache =
        CacheFileName(ReplaceFileExtension(setup->path, "index"), CacheKind::PackedTable);
    if (!rebuild && !CleanStartFlag)
        if (std::shared_ptr<HelpIndex const> kept = HelpIndex::read(cache, stamp))
            return kept;
    const ExprRef expression = GetResourceExpression(TextResource::HelpBrowserSetup);
    if (!expression || !expression->hasHead("BrowserCategory")) {
        ReportError(TextResource::syntaxErrorInHelpBrowserFormat);
        return nullptr;
    }
    std::shared_ptr<HelpIndex const> index =
        HelpIndexReader(language).read(expression.get(), FileDisplayName(setup->path));
    index->write(cache, stamp);
    return index;
}

std::shared_ptr<HelpIndex const> GetHelpBrowserIndex(bool rebuild)
{
    static Everlasting<std::weak_ptr<HelpIndex const>> shared;
    std::shared_ptr<HelpIndex const> index = shared->lock();
    if (!index || rebuild)
        *shared = index = loadIndex(rebuild);
    if (index && index->size() > 1)
        return index;
    if (index)
        ReportError(TextResource::noHelpFilesFound);
    return nullptr;
}
