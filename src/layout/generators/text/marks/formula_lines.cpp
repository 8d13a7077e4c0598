#include "layout/generators/text/marks/formula_lines.h"

#include "base/text/unicode_classes.h"
#include "layout/basics/rect_checks.h"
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

// ---- What other lines are gathered around

// They are found before any lines merge: once the denominator has joined, the bar lies within its line's text
// and would no longer look like that of a fraction.
struct Anchors {
  explicit Anchors(const Line& line) {
    const auto bars = line.decorations().find(static_cast<int>(MarkKind::kUnderline));
    if (bars != line.decorations().end()) {
      for (const ElementList& bar : bars->second) {
        const CJXQDFLR_Rect box = line.frame().Turn(BoxOf(bar, line.frame()));
        if (IsFractionBar(line, box)) fraction_bars.push_back(box.Horizontal());
      }
    }
    for (const CJXQDFLR_ContentElement* element : line.text()) {
      const CJXQDFLR_Rect box = TurnedBoxOf(*element, line.frame());
      if (ConsistsOf(*element, IsSumSign)) sum_signs.push_back(box.Horizontal());
      if (element->GetKind() == ElementKind::kFormula || element->GetKind() == ElementKind::kChemFormula)
        formulas.push_back(box);
    }
  }

  void Add(const Anchors& other) {
    fraction_bars.insert(fraction_bars.end(), other.fraction_bars.begin(), other.fraction_bars.end());
    sum_signs.insert(sum_signs.end(), other.sum_signs.begin(), other.sum_signs.end());
    formulas.insert(formulas.end(), other.formulas.begin(), other.formulas.end());
  }

  std::vector<CJXQDFLR_FloatRange> fraction_bars, sum_signs;
  std::vector<CJXQDFLR_Rect> formulas;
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
  return AcceptsAtBars(line, anchors.fraction_bars, other) || AcceptsAtSums(line, anchors.sum_signs, other) ||
         std::ranges::any_of(anchors.formulas, [&](const CJXQDFLR_Rect& formula) {
           return SameRow(formula, other.text_box(), 1);
         });
}

// A line of lowered letters under the line that has the letters they belong to.
bool IsSubscriptLine(const Line& line, const Line& other) {
  const CJXQDFLR_Rect &box = line.text_box(), &lower = other.text_box();
  return box.Intersects(lower) && box.top > lower.top && line.GetTextSize() > 1.6f * other.GetTextSize() &&
         SameRow(box, lower, 0.7f) && box.left < lower.left;
}

class FormulaLines {
 public:
  explicit FormulaLines(std::vector<Line>& lines) : lines_(lines), anchors_(lines.begin(), lines.end()) {}

  // Asks each line about the next one. A line that has taken one in is not asked about a further one.
  template <class Test>
  void MergeForwards(Test accepts) {
    for (size_t i = 0; i + 1 < lines_.size(); ++i) {
      if (!accepts(lines_[i], anchors_[i], lines_[i + 1])) continue;
      Merge(i, i + 1);
      lines_[i].is_large_initial = false;  // it has its text now, and waits for no further line
    }
  }

  void MergeBackwards() {
    for (size_t i = lines_.size(); i-- > 1;) {
      if (!AnyAccepts(lines_[i], anchors_[i], lines_[i - 1])) continue;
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

void RunFormulaPass(CJXQDFLR_TextSection& section) {
  FormulaLines lines(section.lines);
  lines.MergeForwards(
      [](const Line& line, const Anchors&, const Line& other) { return IsSubscriptLine(line, other); });
  lines.MergeForwards(AnyAccepts);
  lines.MergeBackwards();
}

}  // namespace layout
