#pragma once

// The elements that carry a page's graphics: paths, images and shadings.

#include <memory>
#include <optional>
#include <vector>

#include "layout/elements/content_element.h"

namespace layout {

class PathAnatomy;
struct PathPart;

// What kind of rulings a filled path has been found to draw.
enum class PieceKind : uint8_t { kPlainFill = 0, kFrame = 1, kRulingPieces = 2, kGridOfBars = 3 };

// Some of the parts of one path, so that a grid drawn in one go can be taken apart into its rules.
//
// The part indices count first the path's segments, straight or curved, and then its shapes, the areas that
// it fills. A shape index counts the shapes alone.
class CJXQDFLR_PathElement final : public CJXQDFLR_ContentElement {
 public:
  static constexpr ElementKind kKind = ElementKind::kPath;

  struct PartCounts {  // of the whole path
    int straight = 0, curved = 0, shapes = 0;

    int Segments() const { return straight + curved; }
  };

  // What tests have found out about the element. All is forgotten when its range changes.
  struct Findings {
    bool path_flag = false;
    std::optional<PieceKind> piece_kind;
    std::optional<bool> only_rounds_corners;
    uint8_t rounded_corner = 0;  // 1 to 4
  };

  // The null range stands for all parts. Parts at either end that the clip hides are left out.
  CJXQDFLR_PathElement(LinkRef link, CJXQDFLR_IntRange range, CJXQDFLR_StructureElement* owner);
  // Serves the pieces of a path that has been analysed already.
  CJXQDFLR_PathElement(LinkRef link, CJXQDFLR_IntRange range, CJXQDFLR_StructureElement* owner,
                       PartCounts counts);

  const CJXQPDF_PathObject& GetPathObject() const;
  bool IsFilledPath() const;
  bool IsStrokedPath() const;
  bool Shows(Paint paint) const;  // painted so, and not wholly transparent

  // ---- Parts

  CJXQDFLR_IntRange GetCharIntRange() const override { return range_; }
  const PartCounts& GetPartCounts() const { return counts_; }
  CJXQDFLR_IntRange GetSegmentRange() const;
  CJXQDFLR_IntRange GetShapeRange() const;  // in shape indices
  bool SegmentRangeContains(int index) const { return GetSegmentRange().ContainsValue(index); }
  int GetShapePartCount() const;  // -1 when the element has none
  bool PartIsCurve(int index) const;

  // These are in object space; see paths/path_shapes.h. Both take a part index, and give nothing for the
  // other sort.
  std::shared_ptr<const PathAnatomy> GetAnatomy() const;
  PathPart GetPartPoint(int index) const;
  std::vector<CJXQDFLR_IntRange> GetShapeGroup(int index) const;  // the points of each subpath
  // The ends of a segment in page space, where lengths can be compared with boxes.
  CJXQDFLR_Segment GetSegmentLine(int index) const;

  // All are clipped. In page space, a part outside the element's range has the null box.
  CJXQDFLR_Rect CalcBBox(Space space) const override;
  CJXQDFLR_Rect GetSegmentRect(int index, Space space = Space::kPage) const;
  CJXQDFLR_Rect GetShapeRect(int shape_index, Space space = Space::kPage) const;

  // The new element gets the parts from `index` on. It has the same owner, which does not list it yet.
  CJXQDFLR_PathElement& SplitOffTail(int index);
  // Covers these parts from now on, without those at either end that the clip hides.
  void SetPartRange(CJXQDFLR_IntRange range);

  // ---- What it shows

  bool CarriesText() const;  // characters have been recognised in it
  // Returns whether its curves only round off corners, as in a hollow frame or a single arc.
  bool OnlyRoundsCorners() const;
  // Returns which corner of a frame its arc is, as a RoundedCorner; 0 for none.
  uint8_t GetRoundedCorner() const {
    OnlyRoundsCorners();  // also finds the corner
    return findings_.rounded_corner;
  }
  // Whether a table has taken it for one of its rules.
  bool GetPathFlag() const { return findings_.path_flag; }
  void SetPathFlag(bool flag) { findings_.path_flag = flag; }
  std::optional<PieceKind> GetPieceKind() const { return findings_.piece_kind; }
  void SetPieceKind(PieceKind kind) const { findings_.piece_kind = kind; }
  Findings& findings() const { return findings_; }

  const CJXQDFLR_ElementPartList* FindPartList() const override { return recognised_.get(); }
  CJXQDFLR_ElementPartList& GetPartList();  // made on first use

 private:
  void TrimToClip();
  void ResetCaches();
  CJXQDFLR_Rect GetPartRect(int index, Space space) const;
  CJXQDFLR_Rect CalcPartRect(int index, Space space) const;
  const CJXQDFLR_Rect& GetClip(Space space) const;
  CJXQDFLR_Rect PlaceAndClip(const CJXQDFLR_Rect& rect, Space space) const;

  PartCounts counts_;
  CJXQDFLR_IntRange range_;
  mutable Findings findings_;
  mutable std::array<std::optional<CJXQDFLR_Rect>, 2> clips_;     // by Space
  mutable std::vector<std::optional<CJXQDFLR_Rect>> part_rects_;  // in page space; empty until asked for
  std::unique_ptr<CJXQDFLR_ElementPartList> recognised_;
};

// In the full edition the boxes of images and shadings shrink to their ink.
class CJXQDFLR_ImageElement final : public CJXQDFLR_ContentElement {
 public:
  static constexpr ElementKind kKind = ElementKind::kImage;

  CJXQDFLR_ImageElement(LinkRef link, CJXQDFLR_StructureElement* owner)
      : CJXQDFLR_ContentElement(kKind, std::move(link), owner) {}

  CJXQDFLR_Rect CalcBBox(Space space) const override;

  const CJXQDFLR_ElementPartList* FindPartList() const override { return recognised_.get(); }
  CJXQDFLR_ElementPartList& GetPartList();  // made on first use

 private:
  std::unique_ptr<CJXQDFLR_ElementPartList> recognised_;
};

class CJXQDFLR_ShadingElement final : public CJXQDFLR_ContentElement {
 public:
  static constexpr ElementKind kKind = ElementKind::kShading;

  CJXQDFLR_ShadingElement(LinkRef link, CJXQDFLR_StructureElement* owner)
      : CJXQDFLR_ContentElement(kKind, std::move(link), owner) {}

  CJXQDFLR_Rect CalcBBox(Space space) const override;
};

inline auto* AsPathElement(auto* element) { return ElementCast<CJXQDFLR_PathElement>(element); }
inline auto* AsImageElement(auto* element) { return ElementCast<CJXQDFLR_ImageElement>(element); }

}  // namespace layout
