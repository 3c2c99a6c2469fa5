// A file whose cells the user is about to see.
#pragma once

#include "Foundation/LiveRef.h"

#include <string>

class Notebook;

// He hears what there is to say of the file, and is asked whether a notebook that is none opens as text.
[[nodiscard]] bool ReadForUser(LiveRef<Notebook> notebook, std::string const& path);
