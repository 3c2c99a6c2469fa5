#include "Graphics3D/Primitives/Groups3D.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/Reading/BoxReader.h"

BoxSlot GraphicsGroup3DBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    BoxSlot content = ReadGraphicsContent(arguments);
    return CreateBox(arguments.type().number, {&content, 1}, arguments.readOptions());
}
