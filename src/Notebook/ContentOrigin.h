// Whose words and code a notebook holds.
#pragma once

#include "Foundation/CountedObject.h"

#include <memory>
#include <string>

struct TrustInContent; // Kernels/Dynamic/Trust.cpp

class ContentOrigin;
using ContentOriginRef = CountedRef<ContentOrigin const>;

// Reading a text takes it, so that no notebook is without one. Copies share it, and with it what the user has
// decided; saving the notebook elsewhere changes nothing.
class ContentOrigin final : public CountedObject
{
public:
    enum Kind
    {
        User,
        File,         // the place where that lies decides
        Others,       // another program, or somebody whose code the user has refused: he is asked
        Documentation // anybody may add some: it runs nothing before the user clicks on it
    };
    explicit ContentOrigin(Kind kind, std::string file = {}) : kind(kind), file(std::move(file)) {}

    static ContentOriginRef ofUser()
    {
        static ContentOrigin const* const only = new ContentOrigin(User);
        return ContentOriginRef(only);
    }
    static ContentOriginRef ofFile(std::string path) { return make(File, std::move(path)); }
    static ContentOriginRef ofOthers(std::string path = {}) { return make(Others, std::move(path)); }
    static ContentOriginRef ofDocumentation(std::string path) { return make(Documentation, std::move(path)); }

    Kind const kind;
    std::string const file; // empty where it was read from none
    // Made by whoever asks the user.
    mutable std::shared_ptr<TrustInContent> trust;

private:
    static ContentOriginRef make(Kind kind, std::string path)
    {
        return CountedRef<ContentOrigin>::make(kind, std::move(path));
    }
};
