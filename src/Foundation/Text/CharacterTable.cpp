#include "Foundation/Text/CharacterTable.h"

#include <algorithm>

const CharacterFacts CharacterTable::nothing;

void CharacterTable::set(Unicode character, CharacterFacts const& facts)
{
    std::unique_ptr<Page>& page = pages[character >> 8];
    if (!page)
        page = std::make_unique<Page>();
    page->facts[character & 0xFF] = facts;
    if (facts.name.empty())
        return;
    characters.putOrReplace(facts.name, character);
    longestName = std::max(longestName, int(facts.name.size()));
}

void CharacterTable::addAlias(std::string_view name, Unicode character)
{
    characters.put(name, character, false);
}

void CharacterTable::clear()
{
    for (std::unique_ptr<Page>& page : pages)
        page.reset();
    characters.removeAll();
    longestName = 0;
}

CharacterTable& CharacterNames()
{
    static CharacterTable table;
    return table;
}
