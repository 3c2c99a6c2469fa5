// Programs that read and write pictures for this one, in formats that it does not know or knows less of.
// Kernels register them; without a kernel there are none.
#pragma once

#include "Images/Bitmap.h"

#include <string>
#include <string_view>

class PictureConverters
{
public:
    virtual ~PictureConverters() = default;

    // By the name of the file.
    virtual bool canImport(std::string_view /*path*/) const { return false; }
    // These wait until it is done, or the user has enough. Null, or false, when there is no result.
    virtual CountedRef<Bitmap> importFile(std::string const& /*path*/) const { return nullptr; }
    virtual bool canExport(std::string_view /*format*/) const { return false; }
    virtual bool exportFile(std::string const& /*path*/, std::string_view /*format*/, Bitmap const&) const
    {
        return false;
    }
};
// Null restores those that know no program.
void SetPictureConverters(PictureConverters const* converters);
PictureConverters const& GetPictureConverters();
