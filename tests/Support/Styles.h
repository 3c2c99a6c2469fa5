// Styles and the values that their options name, with errors waiting to be shown as after start-up.
#pragma once

#include "Foundation/Errors/ErrorRecords.h"
#include "Options/FrontEndValues.h"
#include "Options/GlobalStyles.h"

namespace test {

inline void loadStyles()
{
    static const bool isLoaded = [] {
        InitCellStyles();
        RegisterFrontEndValueSymbols();
        MarkStartupComplete();
        return true;
    }();
    (void)isLoaded;
}

}
