// How kernels name notebooks: by number, by what they are to the user or the evaluation, by file, or whole.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/LiveRef.h"
#include "Notebook/NotebookReference.h"

#include <span>
#include <string>
#include <string_view>

class Notebook;
struct KernelRef;
struct PacketOrigin;

struct NotebookLookup
{
    bool opensFiles = false;    // else only what stands open is found
    bool allowsProgram = false; // $FrontEnd and $FrontEndSession are answers too
    bool selectsWindow = true;  // of a notebook that is opened for it
};

struct FoundNotebook
{
    enum Kind
    {
        Nothing,
        Document,
        Program, // its options
        Session  // those of this run
    };
    Kind kind = Nothing;
    LiveRef<Notebook> notebook = nullptr;
    bool isSelection = false; // what is selected in there is meant
};
FoundNotebook FindNotebookOf(ExprObject const* expression, PacketOrigin const& origin,
                             NotebookLookup const& lookup = {});

// With those options, in a window of its own. What is evaluated there is for the kernel that has made it,
// unless they name another one.
Notebook* OpenNewNotebook(std::span<const ExprRef> options, KernelRef const& maker);
Notebook* OpenNotebookExpression(ExprObject const* expression, KernelRef const& maker);

// Of a string or FileName[…], with the directories in the place of the words for them; empty for anything
// else.
std::string PathOf(ExprObject const& fileName);

// Without "FrontEnd`", "Global`" or "System`" in front.
std::string_view WithoutFrontEndContext(std::string_view name);
