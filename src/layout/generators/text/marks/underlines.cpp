// Which line does a rule belong to that runs along it?
//
//   This line is struck out.        the rows meet
//   ------------------------
//   This one is underlined.
//   -----------------------         within a quarter of the height below it, or further down if the next
//                                   line leaves so much room
//   And here the paragraph ends.
//
//   =============================   a thick bar clear of a lone line is a rule of the page
#include "layout/basics/fraction_bar.h"
#include "layout/basics/range_checks.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/generators/text/marks/formula_lines.h"
#include "layout/generators/text/marks/mark_types.h"
#include "layout/generators/text/text_checks.h"

namespace layout {
namespace {

constexpr float kLeastTolerance = 2.5f;  // points

bool IsUnderlineAnnotation(const Mark& mark) {
  return std::ranges::all_of(mark.elements, [](const CJXQDFLR_ContentElement* element) {
    return IsUnderlineAnnotElement(*element);
  });
}

// Set in type of about one size.
bool SimilarLineSizes(const CJXQDFLR_TextLine& a, const CJXQDFLR_TextLine& b) {
  constexpr float kDifference = 0.15f;
  const float size = a.GetTextSize();
  return size > 0 && std::fabs(size - b.GetTextSize()) / size < kDifference;
}

// ---- Where there is one line only

bool IsSeparateRule(const Place& at) {
  constexpr float kMostOfLine = 0.9f, kThick = 0.35f;
  CJXQDFLR_FloatRange rule = at.mark.Vertical();
  const float thickness = rule.Length();
  if (!FloatRangesOverlapByRatio(at.line.Horizontal(), at.mark.Horizontal(), kMostOfLine) ||
      !(thickness > kThick * at.cell)) {
    return false;
  }
  rule.hi += 0.5f * thickness;
  return !at.line.Vertical().Intersects(rule);
}

// ---- Between two lines

// Lines at equal distances leave nearly all the room below a line to it. When the next one is further away,
// the line is the last of its paragraph. No answer for other lines.
std::optional<bool> FitsEvenLines(const Place& at) {
  constexpr Editions kComparesNeighbours = kFullOnly;
  constexpr float kEven = 0.1f, kRoom = 0.9f, kWide = 1.2f, kNarrow = 0.6f;
  const CJXQDFLR_FloatRange rows = at.line.Vertical();
  const float height = rows.Length();
  const CJXQDFLR_RangeList lines({at.above.Vertical(), rows, at.below.Vertical()}, /*forward=*/false);
  if (lines.Count() != 3) return std::nullopt;

  const bool is_like_next = SimilarLineSizes(at.text, *at.text_below);
  const float up = lines.GapAt(0).Length(), down = lines.GapAt(1).Length();
  const auto fits_below = [&](float room) { return rows.Inflated(room, 0).Contains(at.mark.Vertical()); };
  if (is_like_next && std::fabs(up - down) < std::max(kEven * height, kLeastTolerance))
    return fits_below(kRoom * std::min(down, height));
  if (up < down && down < up + height &&
      (!kComparesNeighbours[at.edition] || SimilarLineSizes(*at.text_above, *at.text_below))) {
    return fits_below((is_like_next ? kWide : kNarrow) * up);
  }
  return std::nullopt;
}

// ---- Bands below the line, where its neighbours tell little

bool FitsPreviousLineBand(const Place& at) {
  constexpr float kHalf = 0.5f, kQuarter = 0.25f;
  if (!at.text_above || !SimilarLineSizes(at.text, *at.text_above)) return false;
  const CJXQDFLR_FloatRange rows = at.line.Vertical(), above = at.above.Vertical();
  if (!(kQuarter * above.Length() > std::fabs(rows.Length() - above.Length()))) return false;
  CJXQDFLR_FloatRange band =
      CJXQDFLR_FloatRange::At(rows.Center()).Inflated(kHalf * above.Length(), kHalf * above.Length());
  float room = kQuarter * band.Length();
  if (!at.text_below) {
    const CJXQDFLR_RangeList lines{rows, above};
    if (lines.Count() == 2) room = kHalf * lines.GapAt(0).Length();
  }
  return band.Inflated(room, 0).Contains(at.mark.Vertical());
}

// No answer where the lines are too close, or the rule goes with the next one: then no other band counts.
std::optional<bool> FitsGapAboveNextLine(const Place& at) {
  if (!at.text_below) return false;
  const CJXQDFLR_FloatRange rows = at.line.Vertical(), below = at.below.Vertical(), rule = at.mark.Vertical();
  const CJXQDFLR_RangeList lines{rows, below};
  if (lines.Count() < 2 || below.Contains(rule)) return std::nullopt;
  if (below.Intersects(rule)) {
    CJXQDFLR_IntRangeSet painted = at.text_below->content_indices();
    painted.AddAll(CollectElementIndexRanges(at.what.elements));
    if (painted.Count() <= at.text_below->content_indices().Count()) return std::nullopt;
  }
  const CJXQDFLR_FloatRange gap = lines.GapAt(0);
  if (std::min(rows.Length(), below.Length()) >= gap.Length()) return gap.Contains(rule);
  return std::max(rows.Length(), below.Length()) <= gap.Length() &&
         rows.Inflated(rows.Length(), 0).Contains(rule);
}

bool FitsLowBand(const Place& at) {
  constexpr Editions kMindsNextLine = kFullOnly;
  constexpr float kBelow = 0.6f, kTopPart = 0.75f;
  if (kMindsNextLine[at.edition] && at.below.top > at.mark.top) return false;
  const float height = at.line.Height();
  return at.line.Vertical().Inflated(kBelow * height, -kTopPart * height).Contains(at.mark.Vertical());
}

// ---- Vertical lines

// Japanese puts a line to the right of the words, between them and the column that is read before. It belongs
// to the nearer of the two. No answer where it lies elsewhere.
std::optional<bool> FitsVerticalLine(const Place& at) {
  constexpr float kBeside = 0.5f;  // of the column's width
  if (at.text.frame().LineAxis() == Axis::X) return std::nullopt;
  const auto distance = [&](const CJXQDFLR_Rect& column) {
    return -column.Vertical().Intersection(at.mark.Vertical()).Length();
  };
  const float own = distance(at.line);
  if (own <= 0) return std::nullopt;
  if (at.mark.bottom >= at.line.top) {
    return own < kBeside * at.line.Height() && (!at.text_above || own < distance(at.above));
  }
  return at.text_below && distance(at.below) < own ? std::optional(false) : std::nullopt;
}

// ---- Overlines

bool IsLoneCapitalC(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  return text && text->GetCharIntRange().Length() == 1 &&
         AllMappedCharsPass(*text, [](char32_t c) { return c == U'C'; });
}

bool MatchOverlineOnLetterC(const Place& at, const CJXQDFLR_IntRangeSet& painted) {
  constexpr float kBeyondEnd = 0.2f, kNear = 0.05f, kSameRows = 0.9f;
  if (!(at.mark.top > at.line.top) ||
      !at.line.Horizontal().Inflated(0, kBeyondEnd * at.line.Width()).Contains(at.mark.Horizontal())) {
    return false;
  }
  const CJXQDFLR_Rect surroundings = at.mark.Inflated(std::max(kNear * at.mark.Width(), kLeastTolerance),
                                                      std::max(kNear * at.mark.Height(), kLeastTolerance));
  return std::ranges::any_of(at.text.text(), [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = TurnedBoxOf(*element, at.text.frame());
    return surroundings.Meets(box) && IsLoneCapitalC(*element) && IndexJoinsRangeSet(*element, painted, {}) &&
           FloatRangesOverlapByRatio(box.Vertical(), at.mark.Vertical(), kSameRows);
  });
}

bool MatchOverlineOnRadical(const Place& at, const CJXQDFLR_IntRangeSet& painted) {
  constexpr float kMostOfRule = 0.9f, kAlongSign = 0.8f;
  if (painted.TotalLength() != 1 || !at.text.full_box().Intersects(at.mark)) return false;
  if (at.text.full_box().NearlyContains(at.mark, kMostOfRule) &&
      IndexJoinsRangeSet(*at.what.elements.front(), at.text.other_indices(), {})) {
    return true;
  }
  return std::ranges::any_of(at.text.text(), [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = TurnedBoxOf(*element, at.text.frame());
    return box.Intersects(at.mark) && box.Vertical().ContainsValue(at.mark.bottom) &&
           TextElementIsRadicalSign(*element) && IndexJoinsRangeSet(*element, painted, {}) &&
           FloatRangesOverlapByRatio(box.Horizontal(), at.mark.Horizontal(), kAlongSign);
  });
}

// The bar of a fraction has text above it, or beside it on its own height, and an underline its word.
bool IsBarOfOtherText(const Place& at, const CJXQDFLR_IntRangeSet& painted, float size) {
  const auto belongs_to_bar = [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = TurnedBoxOf(*element, at.text.frame());
    const PlaceAtBar place = FindPlaceAtBar(box, at.mark, size);
    return place == PlaceAtBar::kAbove || place == PlaceAtBar::kBeside ||
           (box.Center().y > at.mark.top && box.Horizontal().Intersects(at.mark.Horizontal()) &&
            IndexJoinsRangeSet(*element, painted, {}));
  };
  return std::ranges::any_of(at.text.text(), belongs_to_bar) ||
         (at.text_above && std::ranges::any_of(at.text_above->text(), belongs_to_bar));
}

// "Ā" in a formula, or the bar of a root: thin, and painted right before the letters close below it.
bool MatchOverlineOnLetters(const Place& at, const CJXQDFLR_IntRangeSet& painted) {
  constexpr float kThickest = 0.06f, kSameStart = 0.2f;  // of the type size
  constexpr float kLeastShare = 0.5f;                    // of the bar
  const float size = at.text.GetTextSize();
  if (painted.TotalLength() != 1 || at.mark.Height() > kThickest * size) return false;
  const auto stands_below = [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = TurnedBoxOf(*element, at.text.frame());
    return box.Horizontal().Intersection(at.mark.Horizontal()).Length() > kLeastShare * at.mark.Width() &&
           std::fabs(at.mark.bottom - box.top) < kLeastTolerance &&
           std::fabs(at.mark.left - box.left) < kSameStart * size &&
           IndexJoinsRangeSet(*element, painted, {});
  };
  return std::ranges::any_of(at.text.text(), stands_below) && !IsBarOfOtherText(at, painted, size);
}

}  // namespace

bool IsUnderline(const Place& at) {
  constexpr float kTopOfNext = 0.2f, kJustBelow = 0.25f, kBelow = 0.6f, kAbove = 0.2f;
  if (SameRow(at.line, at.mark, 1.0f)) return true;
  if (at.text_below && IsFractionBar(*at.text_below, at.mark)) return false;  // and this is the numerator
  if (const std::optional<bool> fits = FitsVerticalLine(at)) return *fits;
  const CJXQDFLR_FloatRange rows = at.line.Vertical(), rule = at.mark.Vertical();
  const float height = rows.Length();
  const bool is_next_close = at.text_below && !IsUnderlineAnnotation(at.what) &&
                             rows.Intersects(at.below.Vertical().Deflate(0, kTopOfNext * at.below.Height()));
  if (!is_next_close && rows.Inflated(kJustBelow * height, 0).Contains(rule)) return true;
  if (!at.text_above && !at.text_below)
    return !IsSeparateRule(at) && rows.Inflated(kBelow * height, kAbove * height).Contains(rule);
  if (at.text_above && at.text_below) {
    if (const std::optional<bool> fits = FitsEvenLines(at)) return *fits;
  }
  if (FitsPreviousLineBand(at)) return true;
  const std::optional<bool> fits_gap = FitsGapAboveNextLine(at);
  return fits_gap && (*fits_gap || FitsLowBand(at));
}

bool IsOverline(const Place& at) {
  const CJXQDFLR_IntRangeSet painted = CollectElementIndexRanges(at.what.elements);
  return MatchOverlineOnLetterC(at, painted) || MatchOverlineOnRadical(at, painted) ||
         MatchOverlineOnLetters(at, painted);
}

}  // namespace layout
