#include "Platform/Devices/ControllerFilter.h"

#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

namespace {

// Whether some entry of the option's list passes.
template <class Test>
bool isDisabled(Test test)
{
    ExprObject const* const entries = GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::DisableControllers);
    for (int i = 1; entries && entries->isList() && i <= entries->length(); ++i)
        if (test(*entries->part(i)))
            return true;
    return false;
}

bool names(ExprObject const& part, int page, int usage, int number)
{
    return part.isMachineInteger() ? part.integerValue() == number
                                   : part.isString() && part.text() == HIDUsageName(page, usage);
}

bool isTypeEnabled(ControllerType type)
{
    constexpr HIDUsage mouse = {1, 2}, keyboard = {1, 6};
    if (type == ControllerType::Mouse || type == ControllerType::Keyboard)
        return IsHIDUsageEnabled(type == ControllerType::Mouse ? mouse : keyboard);
    return IsControllerNameEnabled(ControllerTypeKeyword(type));
}

}

bool IsControllerNameEnabled(std::string_view name)
{
    return !isDisabled([name](ExprObject const& entry) { return entry.isString() && entry.text() == name; });
}

bool IsHIDUsageEnabled(HIDUsage usage)
{
    return !isDisabled([&usage](ExprObject const& entry) {
        const bool isPage =
            names(entry.isList() && entry.length() > 0 ? *entry.part(1) : entry, usage.page, 0, usage.page);
        return isPage && (!entry.isList() || entry.length() < 2 ||
                          names(*entry.part(2), usage.page, usage.usage, usage.usage));
    });
}

bool IsControllerEnabled(Controller const& controller)
{
    const std::optional<HIDUsage> usage = controller.usage();
    return IsControllerNameEnabled(controller.productName()) &&
           IsControllerNameEnabled(DeviceKindName(controller.deviceKind())) &&
           isTypeEnabled(controller.type()) && (!usage || IsHIDUsageEnabled(*usage));
}
