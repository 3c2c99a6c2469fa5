#include "Files/PictureConverters.h"

namespace {

PictureConverters const none;
PictureConverters const* present = &none;

}

void SetPictureConverters(PictureConverters const* converters)
{
    present = converters ? converters : &none;
}

PictureConverters const& GetPictureConverters()
{
    return *present;
}
