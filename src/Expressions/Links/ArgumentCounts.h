#pragma once

// Whether a function has so many arguments; reported when it has not. `most` is 0 for no end.
bool CheckArgumentCount(int count, char const* name, int least, int most);
