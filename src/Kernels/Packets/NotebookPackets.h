#pragma once

// What kernels do with notebooks; each connects its packets.
void InitNotebookPackets();  // find, open, create and close them
void InitContentPackets();   // read and write cells
void InitSelectionPackets(); // move and search
void InitOptionPackets();
void InitObjectPackets();
void InitInformationPackets();
void InitLayoutPackets(); // tell where things stand
void InitSelectionActions();
void InitSimulatedInput();
void InitFilePackets();
void InitSpellingPackets();
void InitUserPackets(); // have the user choose
