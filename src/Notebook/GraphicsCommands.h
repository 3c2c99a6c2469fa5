// The commands of the menu Graphics that work on what is selected in a notebook.
#pragma once

void InitGraphicsCommands();
