#include "Options/Styles/OptionRules.h"

int PlaceOfRule(ExprObject const* rules, std::string_view name)
{
    for (int i = 1; rules && rules->isList() && i <= rules->length(); ++i) {
        ExprObject const* const rule = rules->part(i);
        if (rule->isRule() && rule->text(1) && rule->text(1) == name)
            return i;
    }
    return 0;
}
