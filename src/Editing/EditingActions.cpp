#include "Editing/EditingActions.h"

#include "Boxes/Box.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Editing/Update.h"
#include "Foundation/Text/PrivateCharacters.h"

#include <algorithm>
#include <string>

ActionProc FindEditingAction(NMenuCommand)
{
    return nullptr;
}

int InsertText(Selection& selection, std::u16string_view text)
{
    const int count = int(text.size());
    if (selection.type <= SelectNone || text.empty())
        return count;
    std::u16string characters(text);
    std::ranges::replace(characters, u' ', TypedSpaceCharacter);
    BoxSlot boxes = TokenizeAndCreate(characters);
    selection.wrapInStyleWrappers(boxes);
    SelectionUpdate(selection, std::move(boxes));
    return count;
}
