#pragma once

class Box;

// With all options, and in live boxes what they show; layout does not count.
bool AreSameBoxes(Box const& a, Box const& b);
