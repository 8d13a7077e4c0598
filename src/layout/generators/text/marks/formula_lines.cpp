#include "layout/generators/text/marks/formula_lines.h"

#include "base/text/unicode_classes.h"
#include "layout/basics/fraction_bar.h"
#include "layout/basics/rect_checks.h"
#include "layout/framework/characters/characters.h"
#include "layout/generators/text/marks/mark.h"

namespace layout {
namespace {

using Line = CJXQDFLR_TextLine;

bool ConsistsOf(const CJXQDFLR_ContentElement& element, bool (*test)(char16_t, Edition)) {
  const CJXQ_WideString text = element.IsText() ? element.GetText() : CJXQ_WideString();
  const Edition edition = element.GetVersion();
  return !text.empty() && std::ranges::all_of(text, [&](char16_t c) { return test(c, edition); });
}

bool IsSumSign(char16_t c, Edition) { return c == u'Ʃ' || c == u'Σ' || c == u'∑'; }

bool IsFormulaText(char16_t c, Edition edition) {
  constexpr Editions kTakesDashes = kFullOnly;
  return c <= 0x3FF || base::InRange(c, 0x2200, 0x22FF) || base::InRange(c, 0x3014, 0x3015) ||
         (kTakesDashes[edition] && base::InRange(c, 0x2012, 0x2015));
}

// What stands level with a bar; all text if there is none. A numerator may be in the line already.
CJXQDFLR_Rect TextBeside(const Line& line, const CJXQDFLR_Rect& bar) {
  CJXQDFLR_Rect beside;
  for (const CJXQDFLR_ContentElement* element : line.text()) {
    const CJXQDFLR_Rect box = TurnedBoxOf(*element, line.frame());
    if (box.Vertical().ContainsValue(bar.Vertical().Center())) beside.Union(box);
  }
  return beside.IsNull() ? line.text_box() : beside;
}

// Calls `visit` with the box of each stroke along the line.
template <class Visit>
void ForEachBar(const Line& line, Visit visit) {
  const auto bars = line.decorations().find(static_cast<int>(MarkKind::kUnderline));
  if (bars == line.decorations().end()) return;
  for (const ElementList& bar : bars->second) visit(line.frame().Turn(BoxOf(bar, line.frame())));
}

// ---- What other lines are gathered around

// They are found before any lines merge: once the denominator has joined, the bar lies within its line's text
// and would no longer look like that of a fraction.
struct Anchors {
  explicit Anchors(const Line& line) {
    ForEachBar(line, [&](const CJXQDFLR_Rect& bar) {
      if (IsFractionBar(line, bar)) fraction_bars.push_back(bar.Horizontal());
    });
    for (const CJXQDFLR_ContentElement* element : line.text()) {
      const CJXQDFLR_Rect box = TurnedBoxOf(*element, line.frame());
      if (ConsistsOf(*element, IsSumSign)) sum_signs.push_back(box.Horizontal());
      if (element->GetKind() == ElementKind::kFormula || element->GetKind() == ElementKind::kChemFormula)
        formulas.push_back(box);
    }
  }

  void Add(const Anchors& other) {
    fraction_bars.insert(fraction_bars.end(), other.fraction_bars.begin(), other.fraction_bars.end());
    fractions.insert(fractions.end(), other.fractions.begin(), other.fractions.end());
    sum_signs.insert(sum_signs.end(), other.sum_signs.begin(), other.sum_signs.end());
    formulas.insert(formulas.end(), other.formulas.begin(), other.formulas.end());
  }

  std::vector<CJXQDFLR_FloatRange> fraction_bars, sum_signs;
  std::vector<CJXQDFLR_Rect> formulas;
  std::vector<CJXQDFLR_Rect> fractions;  // the bars of those that are complete
};

// Whether each stretch of the line's text belongs to one of the anchors.
template <class Test>
bool AllBelong(const Line& line, const std::vector<CJXQDFLR_FloatRange>& anchors, Test belongs) {
  return std::ranges::all_of(line.GetReadingRanges().Stored(), [&](const CJXQDFLR_FloatRange& stretch) {
    return std::ranges::any_of(anchors,
                               [&](const CJXQDFLR_FloatRange& anchor) { return belongs(anchor, stretch); });
  });
}

bool AcceptsAtBars(const Line& line, const std::vector<CJXQDFLR_FloatRange>& bars, const Line& other) {
  if (bars.empty()) return false;
  if (other.GetReadingRanges().IsEmpty()) return true;
  const CJXQDFLR_Rect &own = line.full_box(), &box = other.full_box();
  return RectsNear(own, box) && box.Height() <= own.Height() &&
         AllBelong(other, bars, [](const CJXQDFLR_FloatRange& bar, const CJXQDFLR_FloatRange& stretch) {
           return stretch.United(bar).Length() <= 1.5f * bar.Length() &&
                  0.8f * stretch.Length() <= stretch.Intersection(bar).Length();
         });
}

// Whether a single letter hangs on to one of the line: an index, or the foot of a brace.
bool HangsOn(const CJXQDFLR_Rect& letter, const Line& line) {
  return letter.Width() < line.GetTextSize() &&
         std::ranges::any_of(line.text(), [&](const CJXQDFLR_ContentElement* element) {
           return TurnedBoxOf(*element, line.frame()).Intersects(letter);
         });
}

// A row of numerators or denominators, perhaps with the stop behind the last one, and with indices of the
// line.
bool AcceptsAtFractions(const Line& line, const std::vector<CJXQDFLR_Rect>& bars, const Line& other) {
  constexpr float kOneRow = 1.5f;
  const float size = line.GetTextSize();
  if (bars.empty() || other.text_box().Height() > kOneRow * size ||
      !RectsNear(line.full_box(), other.full_box())) {
    return false;
  }
  bool has_row = false;
  for (const CJXQDFLR_ContentElement* element : other.text()) {
    const CJXQDFLR_Rect box = TurnedBoxOf(*element, other.frame());
    const bool is_at_bar = std::ranges::any_of(bars, [&](const CJXQDFLR_Rect& bar) {
      return FindPlaceAtBar(box, bar, size) != PlaceAtBar::kElsewhere ||
             IsStopBehindBar(box.Horizontal(), bar.Horizontal(), size);
    });
    if (!is_at_bar && !HangsOn(box, line)) return false;
    has_row |= is_at_bar;
  }
  return has_row;
}

bool AcceptsAtSums(const Line& line, const std::vector<CJXQDFLR_FloatRange>& signs, const Line& other) {
  if (signs.empty()) return false;
  if (other.GetReadingRanges().IsEmpty()) return true;
  const CJXQDFLR_FloatRange own = line.full_box().Vertical(), height = other.full_box().Vertical();
  return std::ranges::all_of(other.text(),
                             [](const auto* element) { return ConsistsOf(*element, IsFormulaText); }) &&
         -own.Intersection(height).Length() <= 0.2f * own.United(height).Length() &&
         AllBelong(other, signs, [](const CJXQDFLR_FloatRange& sign, const CJXQDFLR_FloatRange& stretch) {
           const float slack = std::max(0.1f * stretch.Length(), 2.5f);
           const CJXQDFLR_FloatRange common = sign.Intersection(stretch);
           return common.HasLength() && common.lo - stretch.lo <= slack && stretch.hi - common.hi <= slack;
         });
}

bool AnyAccepts(const Line& line, const Anchors& anchors, const Line& other) {
  return AcceptsAtBars(line, anchors.fraction_bars, other) ||
         AcceptsAtFractions(line, anchors.fractions, other) ||
         AcceptsAtSums(line, anchors.sum_signs, other) ||
         std::ranges::any_of(anchors.formulas, [&](const CJXQDFLR_Rect& formula) {
           return SameRow(formula, other.text_box(), 1);
         });
}

// A line of lowered letters under the line that has the letters they belong to. Beside a large initial, all
// text is smaller and lower.
bool IsSubscriptLine(const Line& line, const Line& other) {
  if (line.is_large_initial) return false;
  const CJXQDFLR_Rect &box = line.text_box(), &lower = other.text_box();
  return box.Intersects(lower) && box.top > lower.top && line.GetTextSize() > 1.6f * other.GetTextSize() &&
         SameRow(box, lower, 0.7f) && box.left < lower.left;
}

// The bar of a fraction, wherever the rule was filed: below "a" it looks like an underline, and "b" may share
// a line with "= x".
//
//    a
//   ---  = x
//    b
class FractionBar {
 public:
  FractionBar(std::span<const Line> around, const CJXQDFLR_Rect& bar) : bar_(bar) {
    for (const Line& line : around) {
      for (const CJXQDFLR_ContentElement* element : line.text()) {
        const PlaceAtBar place = FindPlaceAtBar(TurnedBoxOf(*element, line.frame()), bar, line.GetTextSize());
        has_numerator_ |= place == PlaceAtBar::kAbove;
        has_denominator_ |= place == PlaceAtBar::kBelow;
      }
    }
  }

  // Whether the line has text right beside the bar.
  bool StandsIn(const Line& line) const {
    return has_numerator_ && has_denominator_ &&
           std::ranges::any_of(line.text(), [&](const CJXQDFLR_ContentElement* element) {
             const CJXQDFLR_Rect box = TurnedBoxOf(*element, line.frame());
             const float size = line.GetTextSize();
             return FindPlaceAtBar(box, bar_, size) == PlaceAtBar::kBeside &&
                    -box.Horizontal().Intersection(bar_.Horizontal()).Length() < size;
           });
  }

 private:
  CJXQDFLR_Rect bar_;
  bool has_numerator_ = false, has_denominator_ = false;
};

bool EndsInLeaders(const CJXQDFLR_ContentElement& element) {
  const CJXQ_WideString text = element.GetText();
  return text.size() > 1 && IsDotLeaderChar(text.back()) && IsDotLeaderChar(text[text.size() - 2]);
}

// A line of raised letters above the line that has the words they stand behind: "1st", "x²", a footnote's
// mark.
bool IsSuperscriptLine(const Line& line, const Line& other) {
  // In type sizes of the line. What is smaller, longer or lower stands beside an initial.
  constexpr float kSmallest = 0.45f, kLargest = 0.9f, kLongest = 5, kRaised = 0.2f, kAbove = 0.3f;
  constexpr float kBehind = 0.35f, kInto = 0.15f;
  if (line.is_large_initial || other.text().empty() || !other.others().empty()) return false;
  const float size = line.GetTextSize(), small_size = other.GetTextSize();
  const CJXQDFLR_Rect &box = line.text_box(), &small = other.text_box();
  if (!(small_size > kSmallest * size && small_size < kLargest * size) ||
      !(small.Center().y < box.top + kAbove * size && small.bottom > box.bottom + kRaised * size)) {
    return false;
  }

  const std::span<const CJXQDFLR_FloatRange> words = line.GetReadingRanges().Stored();
  return std::ranges::all_of(other.GetReadingRanges().Stored(), [&](const CJXQDFLR_FloatRange& raised) {
    const auto next = std::ranges::upper_bound(words, raised.lo + kInto * size, {}, &CJXQDFLR_FloatRange::lo);
    if (next == words.begin() || (next != words.end() && next->lo < raised.hi - kInto * size)) return false;
    const float end = std::prev(next)->hi, gap = raised.lo - end;
    // Behind a row of dots it would look like a page number.
    return raised.Length() < kLongest * size && gap > -kInto * size && gap < kBehind * size &&
           std::ranges::none_of(line.text(), [&](const CJXQDFLR_ContentElement* element) {
             return TurnedBoxOf(*element, line.frame()).right == end && EndsInLeaders(*element);
           });
  });
}

class FormulaLines {
 public:
  explicit FormulaLines(std::vector<Line>& lines) : lines_(lines), anchors_(lines.begin(), lines.end()) {
    constexpr size_t kRows = 2;  // the bar may have come to the row above or below that of its fraction
    for (size_t i = 0; i < lines_.size(); ++i) {
      const size_t first = i - std::min(i, kRows), end = std::min(i + kRows + 1, lines_.size());
      ForEachBar(lines_[i], [&](const CJXQDFLR_Rect& box) {
        const FractionBar bar({lines_.begin() + first, lines_.begin() + end}, box);
        for (size_t beside = first; beside < end; ++beside) {
          if (bar.StandsIn(lines_[beside])) anchors_[beside].fractions.push_back(box);
        }
      });
    }
  }

  // Asks each line about the next one. A line that has taken one in is not asked about a further one.
  template <class Test>
  void MergeForwards(Test accepts) {
    for (size_t i = 0; i + 1 < lines_.size(); ++i) {
      if (!accepts(lines_[i], anchors_[i], lines_[i + 1])) continue;
      Merge(i, i + 1);
      lines_[i].is_large_initial = false;  // it has its text now, and waits for no further line
    }
  }

  // Full stops behind fractions, which no row has taken.
  void TakeStops(std::vector<Line>& loose) {
    std::erase_if(loose, [&](Line& stop) {
      const CJXQDFLR_Rect& box = stop.text_box();
      for (size_t i = 0; i < lines_.size(); ++i) {
        const float size = lines_[i].GetTextSize();
        if (box.HasArea() && lines_[i].text_box().Vertical().Contains(box.Vertical()) &&
            std::ranges::any_of(anchors_[i].fractions, [&](const CJXQDFLR_Rect& bar) {
              return IsStopBehindBar(box.Horizontal(), bar.Horizontal(), size);
            })) {
          MergeLineInto(lines_[i], stop);
          return true;
        }
      }
      return false;
    });
  }

  template <class Test>
  void MergeBackwards(Test accepts) {
    for (size_t i = lines_.size(); i-- > 1;) {
      if (!accepts(lines_[i], anchors_[i], lines_[i - 1])) continue;
      Merge(i, i - 1);
      if (--i == 0) break;
    }
  }

 private:
  void Merge(size_t into, size_t other) {
    MergeLineInto(lines_[into], lines_[other]);
    anchors_[into].Add(anchors_[other]);
    lines_.erase(lines_.begin() + static_cast<ptrdiff_t>(other));
    anchors_.erase(anchors_.begin() + static_cast<ptrdiff_t>(other));
  }

  std::vector<Line>& lines_;
  std::vector<Anchors> anchors_;
};

}  // namespace

bool IsFractionBar(const CJXQDFLR_TextLine& line, const CJXQDFLR_Rect& bar) {
  const CJXQDFLR_Rect text = TextBeside(line, bar);
  const CJXQDFLR_FloatRange middle = text.Vertical().Deflate(0.15f * text.Height(), 0.15f * text.Height());
  return 2 * text.Horizontal().Intersection(bar.Horizontal()).Length() <
             std::max(text.Width(), bar.Width()) &&
         middle.Contains(bar.Vertical());
}

void RunFormulaPass(CJXQDFLR_TextSection& section, std::vector<CJXQDFLR_TextLine>& loose) {
  FormulaLines lines(section.lines);
  lines.MergeForwards(
      [](const Line& line, const Anchors&, const Line& other) { return IsSubscriptLine(line, other); });
  lines.MergeBackwards(
      [](const Line& line, const Anchors&, const Line& other) { return IsSuperscriptLine(line, other); });
  lines.MergeForwards(AnyAccepts);
  lines.MergeBackwards(AnyAccepts);
  lines.TakeStops(loose);
}

}  // namespace layout
