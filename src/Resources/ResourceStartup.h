// What this folder does when the program starts, apart from directories, preferences and character tables.
#pragma once

// Finds and indexes the text resources where the options say; at a clean start without the saved index.
// False, with a start-up message, when there are none.
bool InitTextResources();

// Enters the values that come from the machine, the user and the text resources: FrontEnd`Date, `Time,
// `UserName, `UserFullName, `MachineName, and FEPrivate`FrontEndResource[group, name].
void RegisterResourceValues();
