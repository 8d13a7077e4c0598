#pragma once

// The first look at what a block holds: by its place, its clips and its ink, without regard to other content.

#include "layout/processors/artifacts/rule_helpers.h"

namespace layout {

struct SeenAndUnseen {
  ElementList visible, aside;
};

class VisiblePartFinder {
 public:
  // `splits_paths`: they have not been taken apart before.
  VisiblePartFinder(CJXQDFLR_RecognizeContext& context, ElementSpan content, bool splits_paths);

  // A lite block of so many small texts that none is looked at more closely.
  bool is_crowded() const { return is_crowded_; }

  // Files the element, or the pieces that it is cut into.
  void Add(CJXQDFLR_ContentElement& element);
  // Call it once, after all elements.
  SeenAndUnseen Take();

 private:
  enum class Verdict { kUndecided, kVisible, kAside };

  Verdict JudgePlace(const CJXQDFLR_ContentElement& element) const;
  Verdict JudgeAnnotation(const CJXQDFLR_ContentElement& element) const;
  Verdict JudgePath(const CJXQDFLR_PathElement& path) const;
  bool AddPathPieces(CJXQDFLR_PathElement& path);
  CJXQDFLR_Rect ClippedBox(const CJXQDFLR_ContentElement& element) const;
  bool ShowsOnlySliver(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& clipped) const;
  void CutAtClip(CJXQDFLR_TextElement& text, const CJXQDFLR_Rect& clipped);
  void AddWords(CJXQDFLR_TextElement& text, bool is_sliver);
  bool IsPaintedThrough(const CJXQDFLR_TextElement& text) const;
  void SetAside(CJXQDFLR_ContentElement& element) { found_.aside.push_back(&element); }

  const CJXQDFLR_RecognizeContext& context_;
  const Edition edition_;
  const CJXQDFLR_Rect page_;
  const float size_;
  const bool splits_paths_;
  bool is_crowded_ = false;
  ElementList painted_through_text_;  // whose clips are texts
  SeenAndUnseen found_;
};

}  // namespace layout
