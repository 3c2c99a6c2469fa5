#pragma once

#include <string>

namespace test {

// A page of forms within forms, which would take years.
inline std::string endlessPDF()
{
    std::string pdf = "%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
                      "2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj\n"
                      "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R"
                      "/Resources<</XObject<</F 4 0 R>>>>>> endobj\n";
    for (int i = 4; i < 24; ++i)
        pdf += std::to_string(i) +
               " 0 obj <</Type/XObject/Subtype/Form/BBox[0 0 9 9]/Resources<</XObject<</F " +
               std::to_string(i + 1) + " 0 R>>>>/Length 60>> stream\n" +
               (i < 23 ? "/F Do /F Do /F Do /F Do /F Do /F Do /F Do /F Do /F Do /F Do "
                       : "0 0 9 9 re f 0 0 9 9 re f 0 0 9 9 re f 0 0 9 9 re f         ") +
               "\nendstream endobj\n";
    return pdf + "trailer <</Root 1 0 R>>\n%%EOF\n";
}

}
