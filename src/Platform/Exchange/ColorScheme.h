// Light or dark, as the user has set it for the desktop, where the toolkit's theme does not know it.
#pragma once

void FollowColorScheme();
