#pragma once

// What new text has from the text that it stands for: clip, layer and structure, places and inks.

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "editors/section/section_edit.h"
#include "pdf/page/text_object.h"

namespace editors {

constexpr float kAroundText = 3;  // that a clip may leave or cut off without being noticed

// What stands for the old text is clipped as that was, and belongs to the same layer and structure.
struct Inherited {
  CJXQPDF_ClipPath clip_path;
  CJXQPDF_ContentMarks marks;
  bool is_hidden = false;                         // the clip holds nothing of the old text
  std::vector<CJXQ_PointF> origins;               // of the old text objects
  std::vector<CJXQPDF_ColorState> outlined;       // the colours of those whose letters have two
  std::map<uint32_t, CJXQPDF_ColorState> filled;  // of all, by what is seen

  void GiveTo(CJXQPDF_PageObject& object) const {
    object.clip_path = clip_path;
    object.content_marks = marks;
  }

  static bool IsSamePlace(float a, float b) {
    constexpr float kSamePlace = 0.06f;  // the spacing of lines is a mean
    return std::abs(a - b) < kSamePlace;
  }
  bool HasTextAt(CJXQ_PointF point) const {
    return std::ranges::any_of(origins, [&](CJXQ_PointF origin) {
      return IsSamePlace(origin.x, point.x) && IsSamePlace(origin.y, point.y);
    });
  }
  // Text that has not moved stands where it stood, to the last digit: the pixels depend on it.
  CJXQ_PointF SamePlace(CJXQ_PointF point) const {
    CJXQ_PointF same = point;
    for (const CJXQ_PointF origin : origins) {
      const bool is_same_x = IsSamePlace(origin.x, point.x), is_same_y = IsSamePlace(origin.y, point.y);
      if (is_same_x && is_same_y) return origin;
      if (is_same_x) same.x = origin.x;
      if (is_same_y) same.y = origin.y;
    }
    return same;
  }
};

// A text that is given instead would be the old one.
CJXQPDF_ContentMarks MarksWithoutText(const CJXQPDF_PageObject& object);

// The texts that the page has printed several times.
using Reprinted = std::unordered_map<const CJXQPDF_TextObject*, std::vector<CJXQPDF_TextObject*>>;
Reprinted FindReprinted(const CJXQPDF_PageSectionEdit& section);

Inherited InheritedFrom(std::span<const std::unique_ptr<CJXQPDF_PageObject>> replaced,
                        const Reprinted& reprinted);

}  // namespace editors
