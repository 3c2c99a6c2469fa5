// Strings of a link as UTF-8, which most programs and libraries speak. The functions behind them are the
// program's own, too (Foundation/Text/UTF8.h).
#pragma once

#include <string>
#include <string_view>

class SYLink;

bool SYPutUTF8String(SYLink* link, std::string_view text);
// The text of any token that is no function.
[[nodiscard]] bool SYGetUTF8String(SYLink* link, std::string* text);

char* PutUTF8(char* out, char32_t codePoint);
char32_t NextUTF8(std::string_view text, std::size_t& position);
std::string ToUTF8(std::u16string_view text);
std::u16string FromUTF8(std::string_view text);
