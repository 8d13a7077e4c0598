#pragma once

// The rules that set aside what is no content. Most look at one block of the page after the other and say how
// to divide it; a block that they leave out of the partition stays as it is.

#include "layout/basics/run_stages.h"
#include "layout/processors/artifacts/partition.h"

namespace layout {

// What earlier rules tell later ones.
struct ArtifactFindings {
  int tile_count = 1;               // if a huge drawing has been cut into 2 to 10 parts
  bool has_too_many_paths = false;  // to take each apart before it is known to matter
};

// Hangs each pop-up under the annotation whose text it shows.
void AttachPopupAnnotations(CJXQDFLR_StructureElement& root);

// Cuts a plan or map of many elements into tiles, unless it is a ruled grid.
void SplitLargeDrawing(CJXQDFLR_StructureElement& block, Partition& partition);

// Takes paths that draw several things apart.
class CompoundPathSplitter {
 public:
  // A few dozen elements at a time; kDone when the block is finished.
  StageResult SplitCompoundPaths(CJXQDFLR_StructureElement& block, ArtifactFindings& findings,
                                 Partition& partition);

 private:
  ElementList content_, pieces_;
  size_t next_ = 0;
  float size_ = 0;
};

// Drawings of paths and shadings, and long runs of them between text.
void RecognizeGraphicBlocks(CJXQDFLR_StructureElement& block, const ArtifactFindings& findings,
                            Partition& partition);
// A texture that is made of one tiny text, printed tens of thousands of times.
void SeparateRepeatedTextBands(CJXQDFLR_StructureElement& block, Partition& partition);
// Pictures alone on a page, and those put together from a thousand small images.
void RecognizeImageMosaics(CJXQDFLR_StructureElement& block, Partition& partition);

// Recognises what the producer has marked as a header, or as a footer.
void RecognizeMarkedHeaderFooter(CJXQDFLR_StructureElement& block, GroupKind kind, Partition& partition);
// Returns whether all that was found on the page is low enough for one.
bool IsHeaderOrFooter(const CJXQDFLR_StructureElement& root, const Partition& partition);
// Watermarks that are marked, or large, slanted and translucent.
void RecognizeWatermark(CJXQDFLR_StructureElement& block, Partition& partition);

// Sets white drawings aside that have nothing beneath them.
void SetAsideWhiteGraphics(CJXQDFLR_StructureElement& root);

// What is set aside comes first, then watermarks, the header, the content, and all else.
void OrderRootChildren(CJXQDFLR_StructureElement& root);

}  // namespace layout
