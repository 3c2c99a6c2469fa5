#include "QuorKernel/Sentences.h"

#include "Expressions/Links/LinkStrings.h"
#include "Foundation/Text/UTF8.h"
#include "QuorKernel/Kernel.h"

#include <array>

Language LanguageNamed(std::string_view name)
{
    constexpr std::array<std::string_view, 4> names = {"English", "German", "French", "Spanish"};
    for (std::size_t i = 1; i < names.size(); ++i)
        if (name.find(names[i]) != name.npos)
            return Language(i);
    return Language::English;
}

std::string Told(Sentence sentence, std::initializer_list<std::string_view> about)
{
    const std::string text = UnicodeToLinkText(FromUTF8(sentence.in(Kernel::running().language)));
    std::string told;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const std::size_t number = at + 2 < text.size() && text[at] == '{' && text[at + 2] == '}'
                                       ? std::size_t(text[at + 1] - '1')
                                       : about.size();
        if (number < about.size()) {
            told += about.begin()[number];
            at += 2;
        } else {
            told += text[at];
        }
    }
    return told;
}
