// What follows when a setting of the whole program changes: the file that keeps it, menus, and notebooks.
#pragma once

void ConnectSettings();
