// The commands of menus and toolbars that set options and named styles.
#pragma once

void InitOptionCommands();
