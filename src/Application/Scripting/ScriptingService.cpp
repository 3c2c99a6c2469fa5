#include "Application/Scripting/ScriptingService.h"

#include "Application/DesktopRequests.h"
#include "Application/Quitting.h"
#include "Application/Scripting/ScriptingObjects.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/SaveNotebook.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Time1900.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandNumbers.h"
#include "Platform/Application.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/UnattendedCall.h"

#include <algorithm>

namespace {

using Arguments = std::span<const BusValue>;

std::string const& textOf(BusValue const& value)
{
    static const std::string none;
    auto const* const text = std::get_if<std::string>(&value);
    return text ? *text : none;
}

std::vector<std::string> pathsOf(BusValue const& value)
{
    std::vector<std::string> paths;
    if (auto const* const texts = std::get_if<std::vector<std::string>>(&value))
        std::ranges::transform(*texts, std::back_inserter(paths), PathFromAddress);
    return paths;
}

// Null for a path that names nothing.
ExposedObject const* objectOf(BusValue const& value)
{
    BusObject const* const object = std::get_if<BusObject>(&value);
    return object ? FindScriptingObject(*object) : nullptr;
}

LiveRef<Notebook> notebookOf(BusValue const& value)
{
    ExposedObject const* const object = objectOf(value);
    if (object && object->kind == ExposedObject::Window)
        return object->window->notebook();
    return object && object->kind == ExposedObject::Document ? object->notebook : nullptr;
}

// As when the user starts a program that runs already.
BusValue reopen(Arguments)
{
    if (MatchingWindows(NotebookWindows).empty())
        NewNotebook();
    Application::shared().setFrontmost(true);
    return {};
}

// What has been reported since the call came. Without a message the user has said no.
class Reports
{
public:
    BusValue failure() const
    {
        ErrorRecord const& last = GetLastError();
        return last.kind != MessageKind::None && last.time >= start
                   ? BusValue(BusFailure{String(last.text.c_str()).toUTF8()})
                   : BusError::Cancelled;
    }

private:
    const double start = GetSteadyTime1900();
};

// Whoever has called hears of all that the user would be told or asked.
template <BusValue (*function)(Arguments)>
BusValue unattended(Arguments arguments)
{
    const UnattendedCall call;
    const BusValue value = function(arguments);
    if (value != BusValue())
        ClearErrorDialogState();
    return value == BusValue(BusError::Cancelled) && !call.question().empty() ? BusFailure{call.question()}
                                                                              : value;
}

BusValue open(Arguments arguments)
{
    const Reports reports;
    const std::vector<std::string> paths = pathsOf(arguments[0]);
    const bool areOpen =
        std::ranges::all_of(paths, [](std::string const& path) { return OpenDocuments({path}); });
    Application::shared().setFrontmost(false);
    return areOpen ? BusValue() : reports.failure();
}

BusValue runAction(Arguments arguments)
{
    if (textOf(arguments[0]) != "new-notebook")
        return BusError::BadValue;
    NewNotebook();
    return {};
}

// What was open before stays open.
BusValue print(Arguments arguments)
{
    for (std::string const& path : pathsOf(arguments[0])) {
        const bool wasOpen = FindNotebookOfFile(path) != nullptr;
        const WindowRef window = OpenNotebookFile(path);
        if (!window)
            return BusError::BadValue;
        const bool isPrinted = RunCommand(window.get(), {CommandOrOption::PrintDialog});
        if (!wasOpen && window)
            CloseNotebook(window->notebook());
        if (!isPrinted)
            return BusError::Cancelled;
    }
    return {};
}

BusValue showPreferences(Arguments)
{
    return RunCommand(nullptr, {CommandOrOption::PreferencesDialog}) ? BusValue() : BusError::Cancelled;
}

BusValue quit(Arguments arguments)
{
    if (std::get<bool>(arguments[0]))
        RequestQuit();
    else
        Application::shared().quit();
    return {};
}

BusValue get(Arguments arguments)
{
    ExposedObject const* const object = objectOf(arguments[0]);
    return object ? GetScriptingProperty(*object, textOf(arguments[1])) : BusError::NoSuchObject;
}

BusValue set(Arguments arguments)
{
    ExposedObject const* const object = objectOf(arguments[0]);
    return object ? SetScriptingProperty(*object, textOf(arguments[1]), arguments[2])
                  : BusError::NoSuchObject;
}

std::unique_ptr<std::vector<ExposedObject>> elementsOf(Arguments arguments)
{
    ExposedObject const* const container = objectOf(arguments[0]);
    return container ? ScriptingElements(*container, textOf(arguments[1])) : nullptr;
}

BusValue count(Arguments arguments)
{
    const auto elements = elementsOf(arguments);
    return elements ? BusValue(int(elements->size())) : BusError::NoSuchObject;
}

BusValue listElements(Arguments arguments)
{
    const auto elements = elementsOf(arguments);
    if (!elements)
        return BusError::NoSuchObject;
    std::vector<BusObject> numbers;
    std::ranges::transform(*elements, std::back_inserter(numbers), NumberOf);
    return numbers;
}

// The key is a place, counted from 1 or, when negative, from the end; a name; or the object itself.
BusValue findElement(Arguments arguments)
{
    const auto elements = elementsOf(arguments);
    if (!elements)
        return BusError::NoSuchObject;
    BusValue const& key = arguments[2];
    if (int const* const place = std::get_if<int>(&key)) {
        const int size = int(elements->size()), index = *place < 0 ? *place + size : *place - 1;
        return index >= 0 && index < size ? BusValue(NumberOf((*elements)[std::size_t(index)]))
                                          : BusError::NoSuchObject;
    }
    const bool isObject = std::holds_alternative<BusObject>(key);
    const auto found = std::ranges::find_if(*elements, [&](ExposedObject const& element) {
        return (isObject ? BusValue(NumberOf(element)) : GetScriptingProperty(element, "name")) == key;
    });
    return found == elements->end() ? BusValue(BusError::NoSuchObject) : NumberOf(*found);
}

BusValue close(Arguments arguments)
{
    const LiveRef<Notebook> notebook = notebookOf(arguments[0]);
    if (!notebook)
        return BusError::NoSuchObject;
    const bool keepsChanges = std::get<bool>(arguments[1]);
    const bool isClosed = keepsChanges ? CloseNotebook(notebook) : CloseNotebookUnsaved(notebook);
    return isClosed ? BusValue() : BusError::Cancelled;
}

BusValue save(Arguments arguments)
{
    const LiveRef<Notebook> notebook = notebookOf(arguments[0]);
    if (!notebook)
        return BusError::NoSuchObject;
    std::string const& path = textOf(arguments[1]);
    const Reports reports;
    const bool isSaved = path.empty() ? SaveNotebook(notebook) : SaveNotebookToPath(notebook, path);
    return isSaved ? BusValue() : reports.failure();
}

BusValue exists(Arguments arguments)
{
    return objectOf(arguments[0]) != nullptr;
}

constexpr char Desktop[] = "org.freedesktop.Application", Program[] = "org.quorvelline.FrontEnd",
               Scripting[] = "org.quorvelline.Scripting";

constexpr BusMethod Methods[] = {
    {Desktop, "Activate", "a{sv} platform_data", "", reopen},
    {Desktop, "Open", "as uris, a{sv} platform_data", "", open},
    {Desktop, "ActivateAction", "s action, av parameter, a{sv} platform_data", "", runAction},
    {Program, "Open", "as paths", "", unattended<open>},
    {Program, "Print", "as paths", "", print},
    {Program, "Reopen", "", "", reopen},
    {Program, "ShowPreferences", "", "", showPreferences},
    {Program, "Quit", "b save", "", quit},
    {Scripting, "Get", "o object, s property", "v", get},
    {Scripting, "Set", "o object, s property, v value", "", set},
    {Scripting, "Count", "o container, s class", "i", count},
    {Scripting, "Element", "o container, s class, v key", "o", findElement},
    {Scripting, "Elements", "o container, s class", "ao", listElements},
    {Scripting, "Close", "o object, b save", "", unattended<close>},
    {Scripting, "Save", "o document, s path", "", unattended<save>},
    {Scripting, "Exists", "o object", "b", exists},
};

}

void StartScriptingService()
{
    StartSessionBus(Methods);
}
