#include "Resources/TextResources.h"

#include "Containers/Map.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/CacheFiles.h"
#include "Resources/PackedValues.h"
#include "Resources/Paths.h"
#include "Resources/ResourceFiles.h"
#include "Resources/ResourceSections.h"
#include "Resources/SystemQueries.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>

namespace {

struct SourceFile : TextResourceFile
{
    std::int64_t size = 0;
    std::uint32_t stamp = 0;
    // For which the places are good, also when the program is updated meanwhile.
    std::optional<std::string> text;
};

// Where a text stands; no file supplies it while `file` is negative.
struct Place
{
    std::int64_t file = -1;
    std::int64_t offset = 0;
    std::int64_t length = 0;
};

struct ResourceIndex
{
    TextResourcePlaces places;
    std::vector<SourceFile> files;
    std::vector<Place> texts = std::vector<Place>(TextResourceCount);
    Map<int, std::string> kept;

    Place* placeOf(TextResource resource)
    {
        const int number = int(resource);
        return number >= 1 && number <= TextResourceCount ? &texts[std::size_t(number - 1)] : nullptr;
    }
};

std::unique_ptr<ResourceIndex> theIndex;
int loadCount = 0;

Map<std::string_view, int> const& resourceNumbers()
{
    static const auto numbers = [] {
        Map<std::string_view, int> made;
        for (int number = 1; number <= TextResourceCount; ++number)
            if (const std::string_view name = TextResourceName(number); !name.empty())
                made.put(name, number, false);
        return made;
    }();
    return numbers;
}

// Tells indexes of programs apart that know other resources.
std::int64_t fingerprintOfNames()
{
    std::uint64_t hash = 14695981039346656037u;
    for (int number = 1; number <= TextResourceCount; ++number) {
        for (char character : TextResourceName(number))
            hash = (hash ^ std::uint8_t(character)) * 1099511628211u;
        hash = (hash ^ 0xFF) * 1099511628211u;
    }
    return std::int64_t(hash);
}

std::optional<std::string> readBytes(std::string const& path, std::int64_t length)
{
    std::ifstream file(path, std::ios::binary);
    std::string bytes(std::size_t(length), '\0');
    if (!file.read(bytes.data(), length))
        return std::nullopt;
    return bytes;
}

std::vector<SourceFile> findFiles(TextResourcePlaces const& places)
{
    std::vector<SourceFile> files;
    for (std::string& path : FindResourceFiles(
             places.directories, {.extension = ".tr", .variants = SystemVariants(places.language)})) {
        SourceFile file;
        file.size = std::max<std::int64_t>(FileSize(path), 0);
        file.stamp = CacheStamp(path);
        file.path = std::move(path);
        file.sectionCount = 0;
        files.push_back(std::move(file));
    }
    return files;
}

bool isForThisSystem(std::vector<std::string_view> const& qualifiers, std::string_view language)
{
    switch (qualifiers.size()) {
    case 0:
        return true;
    case 1:
        return qualifiers[0] == language || qualifiers[0] == SystemFamilyWord;
    case 2:
        return (qualifiers[0] == language && qualifiers[1] == SystemFamilyWord) ||
               (qualifiers[0] == SystemFamilyWord && qualifiers[1] == SystemNameWord);
    default:
        return qualifiers[0] == language && qualifiers[1] == SystemFamilyWord &&
               qualifiers[2] == SystemNameWord;
    }
}

// The first text that is found for a resource stays.
void supply(ResourceIndex& index, std::string_view name, Place const& place)
{
    Place* const known = index.placeOf(LookupTextResourceName(name));
    if (known && known->file < 0)
        *known = place;
}

void scanFile(ResourceIndex& index, std::size_t number)
{
    SourceFile& file = index.files[number];
    std::optional<std::string> const& text = file.text;
    if (!text) {
        ReportErrorOfObject(TextResource::resourceFileUnreadable, file.path);
        return;
    }
    const std::vector<ResourceSection> sections = ReadResourceSections(*text);
    file.sectionCount = std::max(int(sections.size()), 1);
    for (ResourceSection const& section : sections)
        if (isForThisSystem(section.qualifiers, index.places.language))
            supply(index, section.name,
                   {std::int64_t(number), section.text.data() - text->data(),
                    std::int64_t(section.text.size())});
    if (!sections.empty())
        return;
    const std::string name = SplitPath(file.path).name;
    const auto end =
        std::find_if_not(name.begin(), name.end(), [](unsigned char c) { return std::isalnum(c); });
    supply(index, std::string(name.begin(), end), {std::int64_t(number), 0, file.size});
}

void saveIndex(ResourceIndex const& index)
{
    PackedWriter saved(index.places.indexFile);
    saved.number(fingerprintOfNames());
    saved.text(index.places.language);
    saved.number(std::int64_t(index.files.size()));
    for (SourceFile const& file : index.files) {
        saved.text(file.path);
        saved.number(file.stamp);
        saved.number(file.sectionCount);
    }
    saved.table(index.texts);
    saved.commit();
}

bool isWithinItsFile(Place const& place, std::vector<SourceFile> const& files)
{
    if (place.file < 0)
        return true;
    return std::size_t(place.file) < files.size() && place.offset >= 0 && place.length >= 0 &&
           place.offset <= files[std::size_t(place.file)].size - place.length;
}

// False when the saved index was made from other files, or for other names.
bool readIndex(ResourceIndex& index)
{
    PackedReader saved(index.places.indexFile);
    if (saved.number() != fingerprintOfNames() || saved.text() != index.places.language ||
        saved.countOf(1) != index.files.size())
        return false;
    for (SourceFile& file : index.files) {
        if (saved.text() != file.path || saved.number() != file.stamp)
            return false;
        file.sectionCount = int(saved.number());
    }
    std::vector<Place> read = saved.table<Place>();
    if (!saved.isComplete() || read.size() != index.texts.size() ||
        !std::ranges::all_of(read, [&](Place const& place) { return isWithinItsFile(place, index.files); }))
        return false;
    index.texts = std::move(read);
    return true;
}

}

bool HasTextsInLanguage(std::string_view language)
{
    if (!theIndex || language.empty())
        return false;
    std::vector<std::string> const& directories = theIndex->places.directories;
    return findFiles({directories, std::string(language)}).size() > findFiles({directories, {}}).size();
}

bool LoadTextResourceIndex(TextResourcePlaces const& places, bool rebuild)
{
    DisposeTextResourceIndex();
    auto index = std::make_unique<ResourceIndex>();
    index->places = places;
    index->files = findFiles(places);
    if (index->files.empty())
        return false;
    for (SourceFile& file : index->files)
        file.text = readBytes(file.path, file.size);
    if (rebuild || places.indexFile.empty() || !readIndex(*index)) {
        for (std::size_t number = 0; number < index->files.size(); ++number)
            scanFile(*index, number);
        if (!places.indexFile.empty())
            saveIndex(*index);
    }
    theIndex = std::move(index);
    ++loadCount;
    return true;
}

void DisposeTextResourceIndex()
{
    theIndex.reset();
}

bool AreTextResourcesLoaded()
{
    return theIndex != nullptr;
}

TextResource FindMissingTextResource()
{
    for (int number = 1; number <= TextResourceCount; ++number)
        if (!TextResourceName(number).empty() && !GetTextResourceFile(TextResource(number)) &&
            BuiltInTextResource(TextResource(number)).empty())
            return TextResource(number);
    return {};
}

int TextResourceLoadCount()
{
    return loadCount;
}

std::optional<std::string> GetTextResource(TextResource resource, bool keep)
{
    Place const* const place = theIndex ? theIndex->placeOf(resource) : nullptr;
    if (!place) {
        ReportErrorOfObject(TextResource::resourceNumberOutOfRange, int(resource), TextResourceCount);
        return std::nullopt;
    }
    if (const auto* const kept = theIndex->kept.findNode(int(resource)))
        return kept->value;
    if (place->file < 0) {
        ReportErrorOfObject(TextResource::resourceMissing, TextResourceName(int(resource)));
        return std::nullopt;
    }
    SourceFile const& file = theIndex->files[std::size_t(place->file)];
    if (!file.text) {
        ReportErrorOfObject(TextResource::resourceFileNotOpened, file.path, TextResourceName(int(resource)));
        return std::nullopt;
    }
    std::string text = file.text->substr(std::size_t(place->offset), std::size_t(place->length));
    if (text.find('\r') != std::string::npos)
        text = WithLineFeeds(text);
    if (keep)
        theIndex->kept.put(int(resource), text, false);
    return text;
}

std::string GetTextResourceString(TextResource resource, TextResourceForm form, bool keep)
{
    std::string text = GetTextResource(resource, keep).value_or("");
    if (form == TextResourceForm::Raw || text.find('\\') == std::string::npos)
        return text;
    return String(text.data(), int(text.size()), true).toLinkText();
}

const TextResourceFile* GetTextResourceFile(TextResource resource)
{
    Place const* const place = theIndex ? theIndex->placeOf(resource) : nullptr;
    return place && place->file >= 0 ? &theIndex->files[std::size_t(place->file)] : nullptr;
}

std::string FindTextResourceFile(std::string_view name)
{
    return theIndex ? SystemFileName(theIndex->places.directories, name, theIndex->places.language)
                    : std::string();
}

TextResource LookupTextResourceName(std::string_view name)
{
    return TextResource(resourceNumbers().get(name));
}
