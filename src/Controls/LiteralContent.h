// Live content becomes what it shows at present.
#pragma once

class BoxDataBox;

// Dynamic boxes give way to their values, modules to their content, and controls keep plain values. What has
// no value yet stays as it is. False when nothing changed.
bool MakeDynamicLiteral(BoxDataBox& root);
