// One path may draw a frame, all rules of a form, or scattered marks. Taken apart, each can be judged by
// itself.

#include "layout/elements/element_factory.h"
#include "layout/elements/element_splitting.h"
#include "layout/elements/path_element.h"
#include "layout/processors/artifacts/artifact_rule.h"
#include "layout/processors/artifacts/rule_helpers.h"

namespace layout {
namespace {

// Elements with path or image parts count as text here. With 12,000 paths and 5 texts the lower
// limit of 10,000 holds, since 5 is less than 12, so there are too many. With 20 texts the limit
// is 65,535.
bool HasTooManyPaths(ElementSpan content) {
  constexpr int kMost = 65'535, kMaxOnDrawing = 10'000;
  constexpr float kTextOnDrawing = 0.001f;  // texts to a path
  int paths = 0, texts = 0;
  for (const CJXQDFLR_ContentElement* element : content) {
    const bool has_text = element->IsText() || HasPathOrImageParts(*element);
    texts += has_text;
    paths += element->IsPath() && !has_text;
  }
  return paths > (texts < kTextOnDrawing * paths ? kMaxOnDrawing : kMost);
}

bool MayBeCompound(const CJXQDFLR_PathElement& path) {
  return (path.IsStrokedPath() || path.IsFilledPath()) && !IsLinkOrMarkupAnnotElement(path) &&
         !IsPathWithParts(path) && (path.GetSegmentRange().HasLength() || path.GetShapeRange().HasLength());
}

}  // namespace

StageResult CompoundPathSplitter::SplitCompoundPaths(CJXQDFLR_StructureElement& block,
                                                     ArtifactFindings& findings, Partition& partition) {
  // Each call handles up to 50 elements and answers kMore until the list is used up. Position,
  // pieces and size live in members between calls, so the same splitter must be called again for
  // the same block.
  constexpr size_t kAtATime = 50;
  if (findings.has_too_many_paths) return kDone;
  if (content_.empty()) {
    content_.assign(Content(block).begin(), Content(block).end());
    findings.has_too_many_paths = HasTooManyPaths(content_);
    size_ = findings.has_too_many_paths ? 0 : TypicalElementSize(content_);
  }
  if (findings.has_too_many_paths || content_.empty()) {
    *this = {};
    return kDone;
  }

  for (const size_t end = std::min(next_ + kAtATime, content_.size()); next_ < end; ++next_) {
    CJXQDFLR_PathElement* const path = AsPathElement(content_[next_]);
    ElementList pieces;
    if (path && MayBeCompound(*path)) {
      // The first splitter that yields pieces wins. Each later one runs only while the list is
      // still empty.
      pieces = SplitGrid(*path, size_);
      if (pieces.empty()) pieces = SplitBrokenRule(*path, size_);
      if (pieces.empty()) pieces = SplitSparsePath(*path, size_);
      if (pieces.empty()) pieces = SplitGrounds(*path, size_);
    }
    // An element that was not split passes through whole, so the pieces still cover the entire
    // block.
    if (pieces.empty()) pieces = {content_[next_]};
    pieces_.insert(pieces_.end(), pieces.begin(), pieces.end());
  }
  if (next_ < content_.size()) return kMore;

  // Only after the last batch is the block divided, then the state is reset for the next one.
  SortInPaintingOrder(pieces_);
  partition.Divide(block, std::move(pieces_));
  *this = {};
  return kDone;
}

}  // namespace layout
