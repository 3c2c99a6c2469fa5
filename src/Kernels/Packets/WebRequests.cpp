#include "Kernels/Packets/WebRequests.h"

#include "Expressions/WriteExpr.h"
#include "Foundation/NString.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CacheFiles.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <filesystem>

namespace {

std::string_view schemeOf(std::string_view url)
{
    constexpr std::string_view schemes[] = {"http://",   "https://", "ftp://",
                                            "gopher://", "wais://",  "nfs://"};
    auto const* const scheme =
        std::ranges::find_if(schemes, [&](std::string_view each) { return url.starts_with(each); });
    return scheme == std::end(schemes) ? std::string_view() : *scheme;
}

std::string textOf(ExprObject const& value)
{
    return value.isString() ? NString(value.text()).toUTF8() : ExprToString(&value);
}

std::string encoded(std::string_view value)
{
    constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    for (const char c : value) {
        const auto byte = static_cast<unsigned char>(c);
        text += {'%', digits[byte >> 4], digits[byte & 15]};
    }
    return text;
}

// False for what is no list of fields.
bool readFields(ExprObject const& fields, std::string& body)
{
    for (int i = 1; i <= fields.length(); ++i) {
        ExprObject const* const field = fields.part(i);
        if (!field->isRule() || !field->part(1)->isString())
            return false;
        body += (body.empty() ? "" : "&") + textOf(*field->part(1)) + '=' + encoded(textOf(*field->part(2)));
    }
    return true;
}

}

bool IsURL(std::string_view name)
{
    return !schemeOf(name).empty();
}

std::optional<WebRequest> ReadWebRequest(ExprObject const& expression)
{
    if (!expression.isCallOf("URLRequest") || expression.length() == 0 || !expression.part(1)->isString() ||
        !*expression.text(1))
        return std::nullopt;
    WebRequest request{textOf(*expression.part(1))};
    for (int i = 2; i <= expression.length(); ++i) {
        ExprObject const& part = *expression.part(i);
        if (part.isList() && i == 2 && !readFields(part, request.body))
            return std::nullopt;
        if (part.isRule() && part.text(1) && std::string_view(part.text(1)) == "Method" && part.text(2))
            request.method = part.text(2);
    }
    return request;
}

std::string LocalPathOfURL(std::string_view url)
{
    const std::string_view page = url.substr(schemeOf(url).size());
    const std::filesystem::path parts(page);
    if (page.empty() || page.find('\0') != page.npos || std::ranges::find(parts, "..") != parts.end())
        return {};
    const std::vector<std::string> chosen = DirectoriesOfOption(CellStyleCommand::WebNotebooksDirectory);
    const bool isChosen = !chosen.empty() && IsAbsoluteFileName(chosen.front()) && chosen.front()[0] == '/';
    const std::string folder = isChosen ? chosen.front() : AppendPathComponent(CacheDirectory(), "Web");
    return CollapseDoubleSlashes(
        AppendPathComponent(folder, page.ends_with('/') ? std::string(page) + "index" : std::string(page)));
}
