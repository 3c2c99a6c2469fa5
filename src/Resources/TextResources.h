// The texts that live outside the program: messages, menus, tables, settings. Files named *.tr hold them in
// sections named after the resource; an index tells where each one stands, and is kept between runs.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum class TextResource : int;

struct TextResourcePlaces
{
    std::vector<std::string> directories;
    std::string language = "English";
    std::string indexFile = {}; // nowhere when empty
};

// False when there is no resource file at all. With `rebuild` the saved index is not read.
[[nodiscard]] bool LoadTextResourceIndex(TextResourcePlaces const& places, bool rebuild);
void DisposeTextResourceIndex();
bool AreTextResourcesLoaded();
// Whether some of them are there in that language, and not only for all.
bool HasTextsInLanguage(std::string_view language);
// The first that neither a file nor the program itself supplies; 0 when the texts are complete.
TextResource FindMissingTextResource();
// Tells whoever keeps something made of the texts that they are others now.
int TextResourceLoadCount();

// The text of a resource, with line feeds between its lines; nothing, and a message, when no file supplies
// it. With `keep` it stays in memory for the next caller.
std::optional<std::string> GetTextResource(TextResource resource, bool keep = false);

enum class TextResourceForm
{
    Raw,     // the bytes of the file: PostScript, file comments
    LinkText // named and hexadecimal characters resolved, as link text: everything that people read
};

// The same, converted; empty when there is none.
std::string GetTextResourceString(TextResource resource, TextResourceForm form = TextResourceForm::LinkText,
                                  bool keep = false);

// The file that supplies a resource, and whether it holds no other; null when none does.
struct TextResourceFile
{
    std::string path;
    int sectionCount;
};
const TextResourceFile* GetTextResourceFile(TextResource resource);

// A file of its own among the text resources, in this language or in English; empty when there is none.
std::string FindTextResourceFile(std::string_view name);

// The number of a name, 0 when the program knows no such resource.
TextResource LookupTextResourceName(std::string_view name);
