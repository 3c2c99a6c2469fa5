// Game controllers turn graphics in space: a function of the kernel says how.
#pragma once

class NumberedObject;

// They report something new, or the function wants to go on. The object is the graphic.
void SteerByControllers(NumberedObject const& object);
