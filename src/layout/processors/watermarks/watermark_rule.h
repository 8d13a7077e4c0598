#pragma once

// A rule looks at one leaf of the tree. If it finds a watermark there, it moves that to the end of the page
// and returns true: the leaf is done.

#include "layout/basics/geometry.h"
#include "layout/elements/element_access.h"
#include "layout/elements/layers/pixel_grid.h"

namespace layout {

struct ExaminedLeaf {
  // The leaf holds content.
  explicit ExaminedLeaf(CJXQDFLR_StructureElement& element);

  CJXQDFLR_RecognizeContext& context() const { return element.GetRecognizeContext(); }
  Edition edition() const { return element.GetVersion(); }

  CJXQDFLR_StructureElement& element;
  ElementList content;  // in the order of the tree
  ElementList painted;  // the same, in painting order
  CJXQDFLR_Rect page;
  CJXQDFLR_PixelGrid grid;  // for pictures of the leaf; a cell is about as large as a letter
  // The letters of a publisher's banner. The rule on drawn letters finds them, and answers no: the one on
  // text in paths marks them with the notice that belongs to them.
  ElementList banner_glyphs;
};

// The grid keeps pictures of `element` below some 40,000 pixels.
CJXQDFLR_PixelGrid MeasureElement(const CJXQDFLR_StructureElement& element, ElementSpan content);

// Finds text that is translucent, pale, very large or slanted: one stamp, or one text many times.
bool RecognizeTiltedTextWatermark(ExaminedLeaf& leaf);
// Finds level text much larger than the rest, pale or translucent, across text of another colour.
bool RecognizeLargeContentWatermark(ExaminedLeaf& leaf);
// Finds a word, or a pattern of words, whose letters are drawn as paths.
bool RecognizeJournalGlyphWatermark(ExaminedLeaf& leaf);
// Finds thousands of tiny images that form a pattern over the text.
bool RecognizeTiledImageWatermark(ExaminedLeaf& leaf);
// Finds a few objects that are painted together again and again, over half the page.
bool RecognizeRepeatedSequenceWatermark(ExaminedLeaf& leaf);
// Finds a faint line with "Copyright" in it that is printed over the text.
bool RecognizeCopyrightOverlay(ExaminedLeaf& leaf);
// Finds a publisher's notice in the margin, drawn as paths in which characters have been recognised.
bool RecognizePathTextWatermark(ExaminedLeaf& leaf);
// Finds images as large as the page, and smaller ones across which the text runs on.
bool RecognizeImageWatermark(ExaminedLeaf& leaf);
// Finds images painted before everything else on a busy page.
bool RecognizeBackgroundImageWatermark(ExaminedLeaf& leaf);
// Finds images and drawings that can hardly be seen.
bool RecognizeFaintLargeGraphics(ExaminedLeaf& leaf);
// Finds what the producer has marked as an artifact attached to all edges of the page.
bool RecognizePaginationArtifactWatermark(ExaminedLeaf& leaf);

}  // namespace layout
