// What other programs can name of this one: windows, notebooks, cells, options and kernels, with what can be
// read and set of them. Each object gets a number when it is first told of, and keeps it while it is there.
#pragma once

#include "Foundation/LiveRef.h"
#include "Options/CommandTypes.h"
#include "Platform/Exchange/SessionBus.h"
#include "Platform/WindowRef.h"

#include <memory>
#include <string_view>

class Notebook;
struct Cell;

struct ExposedObject
{
    enum Kind
    {
        Program,
        Window,
        Document,
        NotebookCell,
        Option,
        Evaluator
    };

    static ExposedObject of(DesktopWindow& window);
    static ExposedObject of(Notebook& notebook);
    static ExposedObject of(Cell& cell);

    Kind kind = Program;
    WindowRef window{};
    LiveRef<Notebook> notebook{}; // of an option or kernel too, when it is not the program's
    LiveRef<Cell> cell{};
    CommandOrOption option{};
    std::string evaluator{};

    bool exists() const;
};

BusObject NumberOf(ExposedObject const& object);
// Null when there is none of that number, or it has gone.
ExposedObject const* FindScriptingObject(BusObject number);

// By its name or its code: "name", "pnam".
BusValue GetScriptingProperty(ExposedObject const& object, std::string_view property);
BusValue SetScriptingProperty(ExposedObject const& object, std::string_view property, BusValue const& value);

// Those of a class ("window", "document"…) that belong to the object; null for a class that it has none of.
std::unique_ptr<std::vector<ExposedObject>> ScriptingElements(ExposedObject const& container,
                                                              std::string_view className);
