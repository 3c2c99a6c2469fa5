// What options and dynamic content can ask of the notebook that they stand in: the pages that were shown
// there, and counters.
#pragma once

void RegisterNotebookValues();
