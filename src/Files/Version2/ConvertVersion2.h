// A notebook of version 2 is never opened itself: its cells go into a notebook beside it.
#pragma once

#include <string>

struct OldNotebookSettings
{
    // Kernels work these out; without one the text stays as it was.
    bool inputToStandardForm = false, outputToStandardForm = false;
    bool keepsLooks = false; // of PostScript, for programs that can't draw it
    enum class Existing
    {
        Ask, // for another name
        Keep,
        Replace
    };
    Existing existing = Existing::Replace;

    // Those in the preferences.
    static OldNotebookSettings ofUser();
};

// Without a target it has the name of the old file. Answers where the notebook is; empty, after a message,
// when nothing could be read, or the user has given up.
std::string ConvertVersion2Notebook(std::string const& path, std::string target,
                                    OldNotebookSettings const& settings);
