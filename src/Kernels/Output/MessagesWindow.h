// The window for what belongs to no notebook: messages of the program and of kernels between evaluations.
#pragma once

class Notebook;

// Made when it is needed first, and again after the user has closed it. It is hidden until something comes.
Notebook& MessagesNotebook();
// Null while there is none.
Notebook* FindMessagesNotebook();
// Whoever has written there calls it. Nobody is asked to save them.
void ShowNewMessages();
// The program's own messages come there from now on.
void ConnectMessagesWindow();
