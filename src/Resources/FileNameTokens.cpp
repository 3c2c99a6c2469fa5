#include "Resources/FileNameTokens.h"

#include "Foundation/ProgramState.h"
#include "Resources/DirectoryTokens.h"

namespace {

std::string evaluationDirectory;

// What stands before the wildcard, and the path below each directory that it finds there.
struct WildcardPath
{
    std::string_view before;
    std::string_view after;
};

std::optional<WildcardPath> SplitAtWildcardToken(std::string_view path)
{
    const std::size_t at = path.find(WildcardToken);
    if (at == std::string_view::npos)
        return std::nullopt;
    WildcardPath split{path.substr(0, at), path.substr(at + WildcardToken.size())};
    if (split.before.size() > 1 && split.before.ends_with('/'))
        split.before.remove_suffix(1);
    if (split.after.starts_with('/'))
        split.after.remove_prefix(1);
    return split;
}

// "notes.nb.~1~" is a backup file: a token counts only as a whole part of the path.
bool isWholePart(std::string_view path, std::size_t at, std::size_t length)
{
    return (at == 0 || path[at - 1] == '/') && (at + length == path.size() || path[at + length] == '/');
}

// The text for the token that begins here; its length is taken off the path.
std::optional<std::string> expandTokenAt(std::string_view path, std::size_t at, std::size_t& length)
{
    const std::string_view rest = path.substr(at);
    const auto isHere = [&](std::string_view token) {
        return rest.starts_with(token) && isWholePart(path, at, token.size());
    };
    if (isHere(EvaluationDirectoryToken) && !evaluationDirectory.empty()) {
        length = EvaluationDirectoryToken.size();
        return evaluationDirectory;
    }
    if (!rest.starts_with("~~"))
        return std::nullopt;
    for (DirectoryToken const& token : DirectoryTokens())
        if (token.directory && isHere(token.text)) {
            length = token.text.size();
            return token.directory();
        }
    return std::nullopt;
}

void addExpanded(std::string const& path, std::string_view subpath, std::vector<std::string>& found)
{
    const std::optional<WildcardPath> split = SplitAtWildcardToken(path);
    if (!split) {
        if (std::optional<std::string> existing = ExpandAndCheckPath(path, subpath, AccessMode::Exists))
            found.push_back(std::move(*existing));
        return;
    }
    const auto parent = ExpandAndCheckPath(split->before, {}, AccessMode::Exists);
    if (!parent)
        return;
    const auto directories = ListDirectory(*parent, {.files = false, .directories = true});
    for (std::string const& directory : directories.value_or(std::vector<std::string>()))
        addExpanded(AppendPathComponent(directory, split->after), subpath, found);
}

}

std::string ExpandDirectoryToken(std::string_view path, std::string_view subpath)
{
    const std::string joined = AppendPathComponent(path, subpath);
    std::string expanded;
    std::size_t at = 0;
    if (joined == "~" || joined.starts_with("~/")) {
        expanded = GetStartupDirectories().home;
        at = 1;
    }
    while (at < joined.size()) {
        std::size_t length = 1;
        if (const std::optional<std::string> directory = expandTokenAt(joined, at, length))
            expanded += *directory;
        else
            expanded += joined[at];
        at += length;
    }
    return expanded;
}

std::optional<std::string> ExpandAndCheckPath(std::string_view path, std::string_view subpath,
                                              AccessMode mode)
{
    std::string expanded = ExpandDirectoryToken(path, subpath);
    if (!FileAccess(expanded, mode))
        return std::nullopt;
    return expanded;
}

std::vector<std::string> ExpandFileNameTokens(std::vector<std::string> const& paths, std::string_view subpath)
{
    std::vector<std::string> found;
    for (std::string const& path : paths)
        addExpanded(path, subpath, found);
    return found;
}

void SetEvaluationDirectory(std::string directory)
{
    evaluationDirectory = std::move(directory);
}
