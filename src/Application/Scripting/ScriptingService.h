// What the program does for others on the session's bus: it opens documents from the file manager, and lets
// scripts look at its windows and notebooks and change them. Nothing in a request is run as code.
#pragma once

void StartScriptingService();
