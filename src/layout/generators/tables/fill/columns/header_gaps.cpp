// Which gaps of a header go on in the body? A gap of the header is matched with the gaps of the body below
// it; what is left after all contradictions is a column line.
//
//     Region       Price      Stock
//     North and      12        1200       the gap before "Price" is wide above, and narrow below
//     South           9           7

#include "layout/basics/range_places.h"
#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/gaps/breaking_gaps.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/gaps/shared_gaps.h"
#include "layout/generators/tables/fill/separator_placement.h"

namespace layout {
namespace {

using GapList = std::vector<CJXQDFLR_FloatRange>;

float SharedWidth(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  return a.Intersection(b).Length();
}
bool HasNearlyEqual(std::span<const CJXQDFLR_FloatRange> list, const CJXQDFLR_FloatRange& gap) {
  return std::ranges::any_of(list, [&](const CJXQDFLR_FloatRange& other) { return other.NearlyEqual(gap); });
}
CJXQDFLR_FloatRange WidestOf(std::span<const CJXQDFLR_FloatRange> gaps) {
  return *std::ranges::max_element(gaps, {}, &CJXQDFLR_FloatRange::Length);
}

class HeaderGapMatch {
 public:
  HeaderGapMatch(const Fill& fill, const HeaderGaps& gaps)
      : gaps_(gaps),
        body_(gaps.body),
        width_(RelaxGapThreshold(gaps.header, gaps.character_width)),
        region_{gaps.rows, gaps.header_box, width_, fill.lines.section_pixel()} {}

  // Whether header and body agree on some columns.
  bool Run() {
    TakeHeaderGaps();
    if (above_.IsEmpty() || (above_.Count() == 1 && above_.Front().Length() < 4 * width_)) return false;
    if (gaps_.header_box.IsNull()) return false;
    TakeRowBreaks();
    CloseBodyGapsWithoutTitleGap();
    if (!AssignToBody()) return false;
    PartSharedGaps();
    KeepWidestOfEach();
    if (!CollectBelow()) return false;
    for (int i = 0; i < above_.Count(); ++i) AcceptBelow(i);
    if (accepted_.IsEmpty()) return false;
    if (const std::optional<CJXQDFLR_RangeList> isolated =
            CollectIsolatedCandidateGaps(region_, above_, body_, assigned_)) {
      confirmed_ = *isolated;
    }
    return true;
  }

  float width() const { return width_; }
  const CJXQDFLR_RangeList& accepted() const { return accepted_; }

  // A gap of both together is a column when one of the matched pairs holds it.
  bool IsColumn(const CJXQDFLR_FloatRange& gap) const {
    if (confirmed_.ContainsRange(gap)) return true;
    const int above = IndexOfRangeHolding(above_, gap), below = IndexOfRangeHolding(accepted_, gap);
    return above >= 0 && below >= 0 && HasNearlyEqual(below_[above], accepted_.At(below));
  }

 private:
  // ---- Gaps of the header

  void TakeHeaderGaps() {
    for (const RangeGap& gap : Gaps(gaps_.header)) {
      if (gap.Padded(width_) > width_ || (gap.Width() > width_ && IsConfirmedBelow(gap.range)))
        above_.InsertRange(gap.range);
    }
  }
  bool IsConfirmedBelow(const CJXQDFLR_FloatRange& gap) const {
    for (const RangeGap& below : Gaps(body_)) {
      const float shared = SharedWidth(gap, below.range);
      if (!(shared >= 0.5f * width_) ||
          !(below.Padded(width_) >= width_ || shared >= 0.95f * std::max(below.Width(), gap.Length()))) {
        continue;
      }
      return std::ranges::none_of(above_, [&](const CJXQDFLR_FloatRange& other) {
        return other.Length() > gap.Length() && other.Intersects(below.range);
      });
    }
    return false;
  }
  // Where the rows beside a gap do not line up, it parts columns however narrow it is.
  void TakeRowBreaks() {
    breaks_ = CollectRowBreakingColumnGaps(region_, gaps_.header, body_);
    for (const CJXQDFLR_FloatRange& gap : breaks_) {
      for (int i = 0; i < above_.Count(); ++i) {
        if (!above_.At(i).Intersects(gap)) continue;
        above_.RemoveAt(i);
        break;
      }
      above_.InsertRange(gap);
    }
  }
  bool IsRowBreak(const CJXQDFLR_FloatRange& gap) const { return breaks_.ContainsRange(gap); }

  // ---- Gaps of the body

  // The gap of the body that belongs to one of the header, if any does.
  CJXQDFLR_FloatRange BestBelow(int index) const {
    const CJXQDFLR_FloatRange above = above_.At(index);
    CJXQDFLR_FloatRange best;
    for (const RangeGap& gap : Gaps(body_)) {
      const float shared = SharedWidth(above, gap.range);
      if (!(shared >= 0) || (shared < 0.25f * width_ && !IsRowBreak(above))) continue;
      if (best.HasLength()) {
        const bool belongs_to_next = SharedWidth(above, best) > shared && index + 1 < above_.Count() &&
                                     SharedWidth(above_.At(index + 1), gap.range) > shared;
        if (best.Length() > gap.Width() || belongs_to_next) continue;
      }
      best = gap.range;
    }
    return best;
  }
  bool KeepsOpen(const CJXQDFLR_FloatRange& above, const RangeGap& gap) const {
    const float shared = SharedWidth(above, gap.range);
    if (!(shared >= 0) || (shared < 0.25f * width_ && !IsRowBreak(above))) return false;
    if (gap.before.Length() < width_ && gap.after.Length() < width_ && gap.Width() < 0.5f * width_)
      return false;
    return shared > (above.Length() >= 2 * width_ ? 0.25f : 0.5f) * width_;
  }
  // Nearly inside: it sticks out by a tenth, or by 2.5 units.
  bool LiesBelow(const CJXQDFLR_FloatRange& above, const CJXQDFLR_FloatRange& gap) const {
    if (above.Contains(gap)) return true;
    const CJXQDFLR_FloatRange common = above.Intersection(gap);
    const float slack = std::max(0.10000002f * gap.Length(), 2.5f);
    return common.HasLength() && common.lo - gap.lo <= slack && gap.hi - common.hi <= slack;
  }
  void CloseBodyGapsWithoutTitleGap() {
    GapList best;
    for (int i = 0; i < above_.Count(); ++i) best.push_back(BestBelow(i));
    CloseGapsIf(body_, [&](const RangeGap& gap) {
      for (int i = 0; i < above_.Count(); ++i) {
        if (best[i].HasLength() && best[i].NearlyEqual(gap.range) && KeepsOpen(above_.At(i), gap))
          return false;
      }
      const float padded = gap.Padded(width_);
      if (padded < 0.25f * width_) return true;
      if (!(padded < 0.5f * width_)) return false;
      for (const CJXQDFLR_FloatRange& above : above_) {
        if (LiesBelow(above, gap.range)) return above.Length() < 2 * width_;
      }
      return true;
    });
  }

  // ---- Pairs

  bool IsAligned(const CJXQDFLR_FloatRange& column, TextEnd end) const {
    return AreBandsAlignedInColumn(gaps_.rows, column, width_, end);
  }
  bool IsPair(const CJXQDFLR_FloatRange& above, const RangeGap& gap) const {
    const float shared = SharedWidth(above, gap.range), past = above.hi - gap.before.hi;
    if (IsRowBreak(above) && shared > 0.25f * width_) return true;
    if (above.Length() < 2 * width_) return shared > 0.5f * width_;
    return shared > 0.25f * width_ ||
           (past > 0 && past < 0.25f * width_ && IsAligned(gap.before, TextEnd::kEnd));
  }
  // Every gap of the header goes to the gaps of the body that it may stand for. Those without any are
  // dropped.
  bool AssignToBody() {
    for (int i = 0; i < above_.Count();) {
      const CJXQDFLR_FloatRange above = above_.At(i);
      bool has_partner = false;
      for (const RangeGap& gap : Gaps(body_)) {
        if (!IsPair(above, gap)) continue;
        assigned_[gap.index].push_back(above);
        has_partner = true;
      }
      if (has_partner) {
        ++i;
      } else {
        above_.RemoveAt(i);
      }
    }
    // Two gaps over a single one enclose the title of an empty column, so the header alone decides.
    return !assigned_.empty() && !(assigned_.size() == 1 && assigned_.begin()->second.size() > 1);
  }
  // A gap of the header over two gaps of the body belongs to the one that needs it more.
  void PartSharedGaps() {
    for (auto entry = assigned_.begin(); entry != assigned_.end(); ++entry) {
      auto& [index, mine] = *entry;
      if (mine.size() == 1) continue;
      auto neighbour = std::next(entry);
      if (neighbour == assigned_.end()) {
        if (entry == assigned_.begin()) continue;
        neighbour = std::prev(entry);
      } else if (neighbour->first != index + 1) {
        continue;
      }
      const GapList& others = neighbour->second;
      const CJXQDFLR_FloatRange my_gap = body_.GapAt(index), other_gap = body_.GapAt(neighbour->first);
      std::erase_if(mine, [&](const CJXQDFLR_FloatRange& above) {
        return HasNearlyEqual(others, above) &&
               (others.size() == 1 || SharedWidth(above, other_gap) > SharedWidth(above, my_gap));
      });
    }
  }
  void KeepWidestOfEach() {
    for (const auto& [index, gaps] : assigned_) {
      if (gaps.size() < 2) continue;
      const CJXQDFLR_FloatRange widest = WidestOf(gaps);
      for (const CJXQDFLR_FloatRange& gap : gaps) {
        if (gap.NearlyEqual(widest)) continue;
        for (int i = above_.Count() - 1; i >= 0; --i) {
          if (above_.At(i).NearlyEqual(gap)) above_.RemoveAt(i);
        }
      }
    }
  }

  // ---- The gap of the body for each of the header

  // False when a gap of the header has none.
  bool CollectBelow() {
    below_.assign(above_.Count(), {});
    for (const RangeGap& gap : Gaps(body_)) {
      int best = -1;
      for (int i = 0; i < above_.Count(); ++i) {
        if (!IsPair(above_.At(i), gap)) continue;
        if (best < 0 || SharedWidth(above_.At(i), gap.range) > SharedWidth(above_.At(best), gap.range))
          best = i;
      }
      if (best >= 0) below_[best].push_back(gap.range);
    }
    return !below_.empty() && std::ranges::none_of(below_, &GapList::empty);
  }
  void AcceptBelow(int index) {
    const CJXQDFLR_FloatRange above = above_.At(index);
    GapList left = below_[index];
    while (!left.empty()) {
      auto most = left.begin();
      for (auto gap = left.begin(); gap != left.end(); ++gap) {
        if (SharedWidth(above, *gap) >= SharedWidth(above, *most)) most = gap;
      }
      const bool is_only = left.size() == 1 && assigned_.size() == below_.size();
      if (IsColumnGap(above, *most, is_only)) {
        accepted_.InsertRange(*most);
        return;
      }
      left.erase(most);
    }
  }
  bool IsColumnGap(const CJXQDFLR_FloatRange& above, const CJXQDFLR_FloatRange& gap, bool is_only) const {
    const bool is_central = Middle(above, 0.2f).Intersects(gap);
    if (gap.Length() > width_) return true;
    if (gap.Length() <= 0.8f * width_) {
      const std::optional<RangeGap> own = Gaps(body_).Holding(gap);
      if (own && (IsAligned(own->before, TextEnd::kEnd) || IsAligned(own->after, TextEnd::kStart)))
        return true;
      return is_only && (above.Length() > 4 * width_ || is_central);
    }
    const CJXQDFLR_FloatRange common = above.Intersection(gap);
    if (common.Length() > 0.8f * gap.Length()) return true;
    const bool nearly_fits = (common.lo == gap.lo && std::fabs(common.hi - gap.hi) < 0.25f * width_) ||
                             (common.hi == gap.hi && std::fabs(common.lo - gap.lo) < 0.25f * width_);
    return is_only && (nearly_fits || is_central);
  }

  const HeaderGaps& gaps_;
  CJXQDFLR_RangeList body_;
  float width_;
  GapRegion region_;
  CJXQDFLR_RangeList above_;    // gaps of the header that may part columns
  CJXQDFLR_RangeList breaks_;   // those at which rows break
  GapCandidates assigned_;      // gaps of the header, by the gap of the body
  std::vector<GapList> below_;  // gaps of the body, by that of the header
  CJXQDFLR_RangeList accepted_, confirmed_;
};

float PlaceInGap(const Fill& fill, const CJXQDFLR_FloatRange& gap) {
  const CJXQDFLR_Rect& page = fill.region().grid().rect;
  const CJXQDFLR_Rect strip{gap.lo, gap.hi, page.bottom, page.top};
  if (const std::optional<int> column = FindLineInPageRect(fill.lines, kColumnLines, strip)) {
    const std::map<int, float>& known = fill.lines.GetLineCoordinateMap(kColumnLines);
    const auto place = known.find(*column);
    if (place != known.end() && gap.ContainsValue(place->second)) return place->second;
  }
  if (const std::optional<PixelRect> pixels = fill.region().PixelBox(strip)) {
    if (const std::optional<float> place = PositionInGap(fill, kColumnLines, pixels->Columns(), gap))
      return *place;
  }
  return SnapSeparatorToRuling(fill, kColumnLines, gap, gap.Center());
}

// Gaps beside the titles that stay open, since the first or the last column may have none.
struct OuterGaps {
  std::vector<float> widths;

  // The narrowest that stays.
  float Least(float used, float width) const {
    return std::max(std::ranges::min(widths), std::min(width, std::max(used, 0.5f * width)));
  }
};

}  // namespace

std::vector<float> ProposeHeaderSeparators(const Fill& fill, const HeaderGaps& gaps) {
  if (gaps.all.IsEmpty() || gaps.header.IsEmpty() || gaps.body.IsEmpty()) return {};
  HeaderGapMatch match(fill, gaps);
  if (!match.Run()) return {};

  const CJXQDFLR_FloatRange titles = gaps.header.Extent();
  const float width = match.width();
  std::vector<float> places;
  OuterGaps before, after;
  float used = std::numeric_limits<float>::max();
  CloseGapsIf(gaps.all, [&](const RangeGap& gap) {
    if (gap.Width() > 0.5f * width) {
      if (titles.lo >= gap.range.hi && !match.accepted().Front().Contains(gap.range)) {
        before.widths.push_back(gap.Width());
        return false;
      }
      if (titles.hi <= gap.range.lo && !match.accepted().Back().Contains(gap.range)) {
        after.widths.push_back(gap.Width());
        return false;
      }
    }
    if (match.IsColumn(gap.range)) {
      places.push_back(PlaceInGap(fill, gap.range));
      used = std::min(used, gap.Width());
    }
    return true;
  });
  if (places.empty()) used = 0;

  const auto close_narrow = [&](const OuterGaps& outer, auto is_beside) {
    if (outer.widths.empty()) return;
    const float least = outer.Least(used, width);
    CloseGapsIf(gaps.all, [&](const RangeGap& gap) { return is_beside(gap.range) && gap.Width() < least; });
  };
  close_narrow(before, [&](const CJXQDFLR_FloatRange& gap) { return gap.hi <= titles.lo; });
  close_narrow(after, [&](const CJXQDFLR_FloatRange& gap) { return gap.lo >= titles.hi; });
  return places;
}

}  // namespace layout
