// Notebooks, with everything below them as after start-up.
#pragma once

#include "Notebook/Notebook.h"
#include "Support/Boxes.h"

namespace test {

inline void loadDocuments()
{
    loadBoxes();
    static const bool isConnected = (InitDocuments(), true);
    (void)isConnected;
}

}
