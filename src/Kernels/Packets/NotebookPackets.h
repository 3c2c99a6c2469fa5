#pragma once

// What kernels do with notebooks; each connects its packets.
void InitNotebookPackets();  // find, open, create and close them
void InitContentPackets();   // read and write cells
void InitSelectionPackets(); // move
void InitFindPackets();
void InitOptionPackets();
void InitObjectPackets();
void InitInformationPackets();
void InitLayoutPackets(); // tell where things stand
void InitSelectionActions();
void InitSimulatedInput();
void InitFilePackets();
void InitSpellingPackets();
void InitUserPackets(); // have the user choose
void InitInstallPackets();
void InitSettingPackets();
void InitSoundPackets();
void InitDiagnosticPackets();
