#pragma once

// Characters that were recognised in a picture or a drawing. Images, paths and structure elements can carry
// them.

#include <optional>
#include <vector>

#include "base/wide_string.h"
#include "layout/basics/orientation.h"
#include "layout/elements/fwd.h"

namespace layout {

struct CJXQDFLR_ElementPart {
  CJXQDFLR_Rect box;       // in page space
  CJXQDFLR_Rect line_box;  // a second box of the same part, by which rows are counted
  CJXQ_WideString text;
  float line_height = 0;
  ElementList elements{};  // that draw the line
  Argb color = 0;          // of the ink
};

class CJXQDFLR_ElementPartList {
 public:
  const std::vector<CJXQDFLR_ElementPart>& parts() const { return parts_; }
  int Count() const { return static_cast<int>(parts_.size()); }
  bool IsEmpty() const { return parts_.empty(); }

  void Add(CJXQDFLR_ElementPart part) {
    parts_.push_back(std::move(part));
    band_ = {};
  }
  void Clear() { *this = {}; }

  // A copy whose box is cut to `within`; nothing for an index outside the list.
  std::optional<CJXQDFLR_ElementPart> GetPart(int index, const CJXQDFLR_Rect& within) const {
    if (index < 0 || index >= Count()) return std::nullopt;
    CJXQDFLR_ElementPart part = parts_[index];
    part.box.Intersect(within.NullIfZero());
    return part;
  }

  CJXQ_WideString CollectEntryTexts() const;
  CJXQ_WideString CollectTextsInRect(const CJXQDFLR_Rect& rect) const;
  CJXQDFLR_Rect GetUnionRect() const;

  // Returns 0 without parts, 1 when they stand side by side, 2 when they are stacked.
  int CountRows() const;
  bool IsSingleOrEmpty() const { return CountRows() < 2; }

  // A narrow band where the baseline would be; null when a part has no area.
  CJXQDFLR_Rect GetPartsBand(BlockOrientation orientation) const;
  CJXQDFLR_Rect GetPartsBandDefault() const;
  // The default, measured once.
  std::optional<CJXQDFLR_Rect> GetCachedBand() const;
  // Measures anew, and keeps it for GetCachedBand.
  std::optional<CJXQDFLR_Rect> GetBand(BlockOrientation orientation) const;

 private:
  std::vector<CJXQDFLR_ElementPart> parts_;
  mutable CJXQDFLR_Rect band_;
};

}  // namespace layout
