// Temporary files are not trusted, unless their folder is named.
#pragma once

#include "Expressions/MakeExpr.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <string>

namespace test {

class TrustedFolder
{
public:
    explicit TrustedFolder(std::string const& path) { trust(MakeListExpr(MakeStringExpr(path))); }
    ~TrustedFolder() { trust(MakeListExpr()); }
    TrustedFolder(TrustedFolder const&) = delete;
    TrustedFolder& operator=(TrustedFolder const&) = delete;

private:
    static void trust(ExprRef const& places)
    {
        ApplyGlobalOptionChanges(SetCellStyleExpr(
            GetGlobalCellStyle(), StyleOption::NotebookSecurityOptionsTrustedPath, places.get()));
    }
};

}
