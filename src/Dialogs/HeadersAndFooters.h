// What stands above and below the text on printed pages.
#pragma once

class Notebook;

bool OpenHeadersAndFooters(Notebook& notebook);
