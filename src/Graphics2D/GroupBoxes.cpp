#include "Graphics2D/GroupBoxes.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/Reading/BoxReader.h"
#include "Graphics/GraphicList.h"

BoxSlot GraphicsGroupBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    BoxSlot content = ReadGraphicsContent(arguments);
    return CreateBox(arguments.type().number, {&content, 1}, arguments.readOptions());
}
