// What every folder may ask about this run of the program. Start-up sets it, everyone else reads it.
#pragma once

#include <string>

// Asked for by keys or by the command line: caches and the user's preferences are not read.
inline bool CleanStartFlag = false;

// No user interaction; implies NoDialogMode.
inline bool ServerMode = false;

// No interface at all: nothing may ask the user.
inline bool NoDialogMode = false;

// Titles of windows tell that it is on.
inline bool DebugFlag = false;

struct StartupDirectories
{
    std::string top;     // holds SystemFiles, the files that come with the program
    std::string launch;  // top as found at start-up
    std::string initial; // the working directory at start-up
    std::string home;
    std::string userBase; // the user's own style sheets, palettes, dictionaries, add-ons
    std::string settings; // the user's preferences stand in its FrontEnd
    std::string caches;
    std::string state; // what is kept from one run to the next, and is no setting
    std::string base;  // add-ons for every user of this machine
    std::string userDocuments;
    std::string desktop;
    std::string downloads;
    std::string temporary = "/tmp";
    std::string executable; // the program's own file
};

StartupDirectories& GetStartupDirectories();
