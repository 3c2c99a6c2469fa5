// The desktop's own style, with what people with weak eyes miss in it. For the platform's own sources only.
#pragma once

void UseDesktopStyle();
