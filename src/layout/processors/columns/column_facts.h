#pragma once

// What the passes of the column step ask about an element and its children.
//
// Columns of horizontal text stand side by side and are read from the left; what is stacked is read
// downwards. On a page of vertical text columns lie one below the other, and stacks are read from the right.
// Both are one rule: columns follow each other along a line, and what is stacked across the lines.

#include <span>

#include "base/function_ref.h"
#include "layout/elements/element_access.h"

namespace layout {

// ---- Direction

// Returns horizontal or vertical: as the split has noted it, or else from the text below the element.
WritingDirection GetColumnWritingMode(const CJXQDFLR_StructureElement& element);
// Returns what the split, or who has made the element, has noted; kNone for all others.
WritingDirection KnownColumnWritingMode(const CJXQDFLR_StructureElement& element);
// From now on the text is looked at anew.
void ForgetColumnWritingMode(CJXQDFLR_StructureElement& element);

// Returns the frame in which columns follow each other from kLineStart on, and rows from kHead on.
ReadingFrame ColumnFrame(WritingDirection direction);

// ---- Rows and columns

// Each child in turn becomes row, or column, 0, 1, 2 and so on.
void NumberRows(const StructureList& rows);
void NumberColumns(const StructureList& columns);

// Returns whether all children have a place, but none in a row (or in a column). Decorations do not count,
// and there must be others.
bool ChildrenAllLackRowSpan(const CJXQDFLR_StructureElement& element);
bool ChildrenAllLackColumnSpan(const CJXQDFLR_StructureElement& element);

// Returns false when the children follow each other strictly, as columns do (along the line) or stacked
// blocks.
bool ChildrenOverlapAlongInline(const CJXQDFLR_StructureElement& element, WritingDirection direction);
bool ChildrenOverlapAlongBlock(const CJXQDFLR_StructureElement& element, WritingDirection direction);

// ---- What an element is

// Returns whether it is a set of columns within another one, and in no table.
bool IsNestedColumnSet(const CJXQDFLR_StructureElement& element, WritingDirection direction);
// Returns whether it is a rule or a thin strip that only parts its neighbours.
bool IsSeparatorBlock(const CJXQDFLR_StructureElement& element, WritingDirection direction);
// Returns whether it is a watermark, note or running head, or a ground as wide as `span`, over which text may
// lie.
bool IsNonBodyBlock(const CJXQDFLR_StructureElement& element, const CJXQDFLR_FloatRange& span);
// Returns whether there is nothing in it but text blocks, in groups and columns.
bool IsPureSectionTree(const CJXQDFLR_StructureElement& element);
// The only thing that a group holds besides its ground; null when there is more, or less.
CJXQDFLR_StructureElement* GetCellSoleBlock(const CJXQDFLR_StructureElement& element);
// Returns how many elements of a type there are from this one up to the root.
int CountTypeInChain(const CJXQDFLR_StructureElement& element, StructureType type);

// ---- Lines

// Returns whether it is a decoration or figure no higher than a line of text, and so stands for one.
bool IsSmallInlineItem(const CJXQDFLR_StructureElement& element, float line_height);
bool IsLineItem(const CJXQDFLR_StructureElement& element, float line_height);

// The elements that pass the test, level by level; what is inside them is not looked at.
StructureList CollectTopmostStructureElementsIf(CJXQDFLR_StructureElement& root,
                                                base::FunctionRef<bool(CJXQDFLR_StructureElement&)> test);
StructureList CollectTopmostLineLikeElements(CJXQDFLR_StructureElement& root, float line_height);

// Measures across the reading direction. Returns the default font size when no line has a box.
float MeanLineThickness(StructureSpan lines);
float AverageLineThickness(const CJXQDFLR_StructureElement& element);  // of all lines below it

// ---- Painting order

// The page objects of the content that passes the test, from the first to behind the last. Null without any.
CJXQDFLR_IntRange GetContentIndexRangeIf(const CJXQDFLR_StructureElement& element,
                                         base::FunctionRef<bool(const CJXQDFLR_ContentElement&)> test);
inline bool IsTextContentElement(const CJXQDFLR_ContentElement& element) { return element.IsText(); }

// How one element was painted after another, by their index ranges: not before its end; right after it but
// for artifacts; both.
using PaintingTest = bool(CJXQDFLR_RecognizeContext& context, CJXQDFLR_IntRange range,
                          CJXQDFLR_IntRange next);
PaintingTest RangeEndReaches, RangeEndSpanCovered, RangeEndReachesAndCovered;

// Returns whether it holds for each element and the next one; false without elements.
bool ItemsFollowContentOrder(StructureSpan elements, PaintingTest& test);

// ---- Editing

// Retires elements whose children may have found another place.
void DestroyDetachedElements(const StructureList& elements);

}  // namespace layout
