// Ways through a tree of boxes: ancestors, neighbours in document order, places relative to an ancestor.
#pragma once

#include "Boxes/Box.h"
#include "Foundation/Transform2D.h"

#include <bitset>

struct Cell;

using BoxTypeSet = std::bitset<BoxTypeCount>;

// The box itself counts; null when there is none. For a single type ask Box::findAncestorOfType.
Box* FindAncestorInTypeSet(Box* box, BoxTypeSet const& types, CrossCells cross = CrossCells::No);
Box* FindEnclosingGraphic(Box* box);

// The index of what holds the box among the children of the first ancestor of that type; -1 without one.
int BoxIndexInEnclosingType(Box* box, BoxTypeNumber type, CrossCells cross = CrossCells::No);

// The topmost one of the tree that the box stands in.
Box& BoxRoot(Box& box);
Box const& BoxRoot(Box const& box);

Box* BoxFirstLeaf(Box* box);
Box* BoxLastLeaf(Box* box);

// Through pass-through boxes, or through everything that is lexically transparent.
Box* StripPassThroughBoxes(Box* box);
Box const* StripPassThroughBoxes(Box const* box);
Box* StripWrapperBoxes(Box* box);
Box const* StripWrapperBoxes(Box const* box);
// Through the root and the line-wrap box of a cell.
Box* BoxShownContent(Box* box);

// Where the box stands in the root's coordinates. The frames gets the frames of everything around it.
Point BoxComputeRootOffset(Box const* box, CoordinateFrames& frames);
// From the coordinates of what the box holds to those of the root.
Transform2D BoxRootTransform(Box const* box);

void MarkBoxesForReparsing(Box& box, bool isOn = true);
// Reads rows of parts from several places again. Those that were never laid out are read as in that style,
// which says whether f(x) is a call.
void ReadRowsAgain(BoxSlot& slot, CellStyle* style);
// For the sweep of styles.
void MarkBoxStylesInUse(Box const& box);

// Puts the replacement in the place of the box, which comes back without a parent. Its children stay in it:
// whoever puts a child in the place of its parent takes it out first.
BoxSlot SwitchOutBox(BoxSlot& slot, BoxSlot replacement);
// A child of the box is another one now: it and all around it count again, and are to be laid out. Null is
// none.
void BoxChildrenChanged(Box* box);
// Another box takes the place of one in the tree that the slot holds, with those consequences.
void ReplaceInTree(BoxSlot& root, Box const& old, BoxSlot replacement);
// The box's only child, which stays.
BoxSlot TakeOnlyChild(BoxSlot box);
