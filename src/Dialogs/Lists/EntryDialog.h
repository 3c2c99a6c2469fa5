// The dialog for one entry of a list: each of its fields shows a part of the entry. What the user leaves as
// it was is kept, whatever stood there.
#pragma once

#include "Expressions/ExprObject.h"
#include "Platform/Dialogs/ItemDialog.h"

#include <map>

enum class EntryPart : std::uint8_t
{
    Text,       // a string
    Expression, // as it is written
    File,       // the path of a file or folder, or an expression that names one
    Switch,     // True or False
    State,      // True, False or Automatic
    Font        // the name of a family
};

struct EntryField
{
    int item;
    EntryPart form;
    int part = 0, subpart = 0;     // its place in the entry; 0 is all of it
    char const* setting = nullptr; // or a rule of that name in the entry's second part
};

class EntryDialog : public ItemDialog
{
public:
    EntryDialog(DialogID id, std::span<EntryField const> fields, ExprRef entry, std::string title)
        : ItemDialog(id), entry(std::move(entry)), fields(fields), title(std::move(title))
    {}

    // Null when the user has given up.
    ExprRef run();

protected:
    bool fillItems(bool) override;
    bool itemUsed(int used, bool isDoubleClick) final;
    virtual void use(int /*item*/) {}

    ExprRef entry;

private:
    void show(EntryField const& field);
    std::u16string shownIn(int number) const;
    // Null for what can't be read.
    ExprRef read(EntryField const& field);
    bool keep();

    std::span<EntryField const> const fields;
    std::string const title;
    std::map<int, std::u16string> shown; // as the program has filled them
    bool isKept = false;
};

// As people write it, also where the entry names a folder that may move.
String PathOfEntry(ExprObject const* entry);

// Lists of rules that stand for settings. Null when there is none of that name.
ExprObject const* SettingIn(ExprObject const* settings, char const* name);
// Null takes it away.
ExprRef WithSetting(ExprRef const& settings, char const* name, ExprRef const& value);
