// Rows from the gaps between lines of text, where nothing else is known of them.

#include "layout/generators/tables/fill/gaps/gap_places.h"
#include "layout/generators/tables/fill/gaps/row_gap.h"
#include "layout/generators/tables/fill/row_rules.h"
#include "layout/generators/tables/fill/rows/strip_rows.h"
#include "layout/generators/tables/fill/separator_placement.h"

namespace layout {
namespace {

// Turns the empty gaps between a strip's lines of text into places for row separators, and thins
// such places out by the first column. ProposeRowSeparators runs a RowProposer, which takes the
// gaps from the bottom up, chooses pairs of neighbouring texts and collects the places that Place
// obtains for them. In gaps that hold continuation lines, centres not near a collected place go
// into the closed places of the shared Fill. CompleteRowSeparators changes a list of places
// directly, and acts only where it is longer than the gaps of the first column.
constexpr float kNoSize = 1e-6f;

class RowProposer {
 public:
  RowProposer(Fill& fill, const StripRows& rows, const GapSearch& search)
      : fill_(fill),
        rows_(rows),
        search_(search),
        continuations_(search.continuations),
        narrow_(0.2f * rows.character.height),
        wide_(std::max(1.25f * rows.line_gap, 0.5f * rows.character.height)) {
    // ContinuationsIn starts with a binary search on the lower edge, so the copy must be sorted by
    // it.
    std::ranges::stable_sort(continuations_, {}, &CJXQDFLR_FloatRange::lo);
  }

  std::vector<float> Run() {
    for (int i = 0; i < rows_.lines.GapCount(); ++i) Divide(i);
    return std::move(places_);
  }

 private:
  void Divide(int index) {
    const CJXQDFLR_FloatRange gap = rows_.lines.GapAt(index);
    const CJXQDFLR_FloatRange lower = rows_.lines.At(index), upper = rows_.lines.At(index + 1);
    // With a character height of 10, narrow_ is 2: a gap of 1.5 is still divided if skips_narrow
    // is off and both lines beside it are at least 2 tall.
    if (gap.Length() < narrow_ &&
        (search_.skips_narrow || lower.Length() < narrow_ || upper.Length() < narrow_)) {
      return;
    }
    const std::vector<CJXQDFLR_FloatRange> inside = ContinuationsIn(gap);
    if (inside.empty()) return Place(lower, upper);

    CJXQDFLR_RangeList texts{lower, upper};
    for (const CJXQDFLR_FloatRange& text : inside) texts.InsertRange(text);
    // ChooseAmong reads width(1), so it needs at least two gaps.
    if (texts.GapCount() < 2) return;
    ChooseAmong(texts, inside);
    // This must follow ChooseAmong, because Remember passes over centres near the places added so
    // far.
    for (int i = 0; i < texts.GapCount(); ++i) Remember(texts.GapAt(i).Center());
    Remember(gap.Center());
  }

  std::vector<CJXQDFLR_FloatRange> ContinuationsIn(const CJXQDFLR_FloatRange& gap) const {
    std::vector<CJXQDFLR_FloatRange> inside;
    auto text = std::ranges::lower_bound(continuations_, gap.lo, {}, &CJXQDFLR_FloatRange::lo);
    for (; text != continuations_.end() && text->lo <= gap.hi; ++text) {
      if (gap.Contains(*text)) inside.push_back(*text);
    }
    return inside;
  }

  // Between a row and the next one stand lines that begin none. They go with the row above them, unless they
  // are far from it.
  void ChooseAmong(const CJXQDFLR_RangeList& texts, std::span<const CJXQDFLR_FloatRange> continuations) {
    // Gap i lies above text i, so the last gap is the one right under the upper row.
    const int last = texts.GapCount() - 1;
    const auto width = [&](int gap) { return texts.GapAt(gap).Length(); };
    const auto place = [&](int gap) { Place(texts.At(gap), texts.At(gap + 1)); };
    const auto goes_on = [&](int text) {
      return std::ranges::any_of(
          continuations,
          [&, range = texts.At(text)](const CJXQDFLR_FloatRange& other) { return range.NearlyEqual(other); });
    };
    bool is_placed = false;
    // Take narrow_ 2, wide_ 5 and one continuation with a gap of 4 below it. If the gap above it
    // is 3, only the lower gap is chosen and the text stays with the upper row. If that gap is 6,
    // both are chosen and the text stands alone.
    if (width(last) > wide_) {
      place(last);
      is_placed = true;
    }
    for (int gap = last - 1; gap >= 0; --gap) {
      if (!is_placed && width(gap) < wide_ && goes_on(gap)) continue;
      const float half = 0.5f * rows_.character.height;
      if (width(gap) >= narrow_ || (gap == 0 && !is_placed && width(last) <= half && width(1) <= half)) {
        place(gap);
        is_placed = true;
      }
    }
    if (is_placed) return;
    // Reached when each gap was passed over as a continuation or as too narrow; now width alone
    // decides.
    for (int gap = 0; gap <= last; ++gap) {
      if (width(gap) >= narrow_) place(gap);
    }
  }

  void Place(const CJXQDFLR_FloatRange& lower, const CJXQDFLR_FloatRange& upper) {
    const std::optional<float> place = AddSeparatorBetweenBands(
        fill_, search_.box, rows_.strip.Span(Axis::X), lower, upper, places_, search_.checks_drawn_lines);
    if (place) places_.push_back(*place);
  }

  // No later step puts a line there.
  void Remember(float place) {
    if (!AnyValueWithinHalfWidth(places_, rows_.line_gap, place))
      fill_.closed_places[kRowLines][rows_.strip.Span(Axis::X)].insert(place);
  }

  Fill& fill_;
  const StripRows& rows_;
  const GapSearch& search_;
  std::vector<CJXQDFLR_FloatRange> continuations_;
  const float narrow_, wide_;
  std::vector<float> places_;
};

}  // namespace

std::vector<float> ProposeRowSeparators(Fill& fill, const StripRows& rows, const GapSearch& search) {
  // A height near zero would bring narrow_ there too, and hardly any gap would count as narrow.
  if (std::min({rows.character.width, rows.character.height, rows.line_gap}) < kNoSize) return {};
  return RowProposer(fill, rows, search).Run();
}

namespace {

bool HoldsTitleOfRows(const Area& strip, const CJXQDFLR_FloatRange& gap) {
  const TextRows& lines = strip.Text();
  for (size_t i = 0; i < lines.size(); ++i) {
    if (gap.Contains(lines[i].extent) && IsTitleOfRows(strip, lines, i)) return true;
  }
  return false;
}

}  // namespace

void CompleteRowSeparators(const StripRows& rows, Edition edition, std::vector<float>& places) {
  const std::vector<Area> areas = rows.strip.Columns();
  if (areas.size() < 2) return;
  const StripColumns columns(rows.strip);
  if (columns.spans.size() != areas.size()) return;
  const CJXQDFLR_RangeList& first = columns.spans.front();
  if (first.Count() < 2 || first.GapCount() >= static_cast<int>(places.size())) return;

  std::ranges::sort(places);
  // Places at or above the top of the first column stay as they are; those below it must lie in
  // one of its gaps or they are dropped.
  const auto above = std::ranges::lower_bound(places, first.Extent().hi);
  const std::vector<float> beside(places.begin(), above);
  places.erase(places.begin(), above);
  const RowGapFacts facts{columns.lines, columns.spans, UnionOf(columns.spans), rows.character.height,
                          rows.line_gap};
  for (const RangeGap& gap : Gaps(first)) {
    std::vector<float> inside;
    for (auto place = std::ranges::lower_bound(beside, gap.range.lo);
         place != beside.end() && gap.range.ContainsValue(*place); ++place) {
      inside.push_back(*place);
    }
    if (inside.size() > 1 && !HoldsTitleOfRows(rows.strip, gap.range)) {
      const std::optional<CJXQDFLR_FloatRange> chosen = SelectSeparatorGap(facts, gap.range);
      // When no gap is selected, all places inside this one go.
      std::erase_if(inside, [&](float place) { return !chosen || !chosen->ContainsValue(place); });
      // The places are in ascending order, so the lowest one stays.
      if (edition == Edition::Lite && inside.size() > 1) inside.resize(1);
    }
    places.insert(places.end(), inside.begin(), inside.end());
  }
}

}  // namespace layout
