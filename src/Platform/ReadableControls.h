// What a view that the program draws tells screen readers of the controls in it. They are numbered from 0, in
// the order in which Tab goes through them; those that take no keys stand among them.
#pragma once

#include "Foundation/Geometry.h"

#include <string>
#include <vector>

struct ReadableControl
{
    enum class Role
    {
        Button,
        CheckBox,
        RadioButton,
        Menu,
        Field,
        Slider,
        Tabs,
        Canvas,  // points on it are moved by the arrow keys
        Progress // nobody moves it
    };
    Role role = Role::Button;
    std::u16string name = {}, value = {};
    double number = 0, least = 0, most = 0; // of a slider or a progress bar
    int start = 0, end = 0;                 // what is selected in a field; the caret stands at its end
    bool isOn = false;
    bool isEnabled = true;
    bool hasKeys = false; // what is typed goes to it
    Rect area = EmptyRect;
};

struct ReadableSurroundings
{
    void const* place = nullptr; // that of other controls is another one
    std::u16string text;
};

enum class ReadableAction
{
    Select,
    Press,
    Increase,
    Decrease
};

class ReadableControls
{
public:
    virtual std::vector<ReadableControl> readableControls() const = 0;
    // What stands around them, without what they show themselves.
    virtual ReadableSurroundings aroundControls() const = 0;
    virtual void operateControl(int number, ReadableAction action) = 0;
    virtual void setSlider(int number, double value) = 0;
    virtual void setField(int number, std::u16string const& text) = 0;

protected:
    ~ReadableControls() = default;
};
