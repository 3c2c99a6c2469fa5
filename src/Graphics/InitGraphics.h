#pragma once

// Connects graphics with the options and styles: after it, directives are read and written.
void InitGraphics();
