#include "Resources/InterfaceLanguage.h"

#include <utility>

namespace {

std::string& theLanguage()
{
    static std::string language = "English";
    return language;
}

}

std::string InterfaceLanguage()
{
    return theLanguage();
}

void SetInterfaceLanguage(std::string language)
{
    theLanguage() = std::move(language);
}
