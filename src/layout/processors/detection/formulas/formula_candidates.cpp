// Collects the parts of a page in which formulas may stand.

#include <algorithm>

#include "layout/basics/box_grid.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/processors/detection/analyzer_raster.h"
#include "layout/processors/detection/box_lists.h"
#include "layout/processors/detection/formulas/formula_marks.h"
#include "layout/processors/detection/formulas/formulas.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

using Raster = CJXQDFLR_BaseAnalyzer;

// On a page of 600 by 800 a box may be at most 396 wide and 200 high.
bool IsFormulaSized(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& page) {
  return box.Area() <= 0.25f * page.Area() && box.Width() <= 0.66f * page.Width() &&
         box.Height() <= 0.25f * page.Height();
}

// ---- Coloured panels under dark text

bool IsDarkOpaqueText(const CJXQDFLR_TextElement& text) {
  constexpr float kLeastOpacity = 250.0f / 255, kPale = 196;
  const CJXQPDF_TextObject& object = text.GetTextObject();
  // Without a general state the text counts as opaque, and without a colour state as dark.
  if (!object.general_state.IsNull() && object.general_state->fill_alpha < kLeastOpacity) return false;
  if (object.color_state.IsNull()) return true;
  // The stroke colour steps in only where the fill gives no RGB value; if neither does, the text
  // is not dark.
  std::optional<pdf::Rgb8> color = object.color_state->fill_color.GetRGB();
  if (!color) color = object.color_state->stroke_color.GetRGB();
  return color && LumaOf(color->AsRgbWord()) <= kPale;
}

bool ShowsText(const CJXQDFLR_TextElement& text) {
  const CJXQPDF_TextObject& object = text.GetTextObject();
  // Invisible text and the clipping modes come after FillStroke and do not count as shown.
  return object.text_state.IsNull() || object.text_state->render_mode <= pdf::TextRenderMode::FillStroke;
}

// All text of the page, to be asked by place.
class PageTexts {
 public:
  explicit PageTexts(ElementSpan elements) : boxes_(BoxesOfTexts(elements)) {}

  // A filled path with text on it, all of which is dark.
  bool IsBackgroundPanel(const CJXQDFLR_ContentElement& element) const {
    constexpr float kSmall = 15;  // points
    const CJXQDFLR_Rect box = GetElementBox(element);
    if (!element.IsPath() || box.IsRuleLike() || box.IsDotLike() || box.LongSide() < kSmall) return false;
    for (const int i : boxes_.Meeting(box)) {
      const CJXQDFLR_TextElement& text = *texts_[i];
      // Only text drawn after the path can stand on it. A single shown text that is pale or
      // translucent rules the panel out, while hidden text has no say, and a path without text
      // passes this loop.
      if (text.GetPageObjectIndex() >= element.GetPageObjectIndex() && ShowsText(text) &&
          !IsDarkOpaqueText(text)) {
        return false;
      }
    }
    const std::optional<Argb> color = SmallPictureColor(element, box);
    // The mask leaves out alpha, so white is no panel whatever its opacity; nor is a path for
    // which no colour is found.
    return color && (*color & 0xFFFFFF) != 0xFFFFFF;
  }

 private:
  std::vector<CJXQDFLR_Rect> BoxesOfTexts(ElementSpan elements) {
    std::vector<CJXQDFLR_Rect> boxes;
    for (const CJXQDFLR_ContentElement* element : elements) {
      const CJXQDFLR_TextElement* text = AsTextElement(element);
      if (!text) continue;
      // Both lists grow together, so that an index from the grid finds its text in texts_.
      texts_.push_back(text);
      boxes.push_back(BoxOf(*text));
    }
    return boxes;
  }

  // Must stay declared before boxes_: members are initialised in this order, and BoxesOfTexts
  // fills this list while boxes_ is being built.
  std::vector<const CJXQDFLR_TextElement*> texts_;
  BoxGrid boxes_;
};

// ---- What is painted on the raster

bool MayMarkGraphic(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box,
                    const CJXQDFLR_Rect& page) {
  constexpr float kDot = 3.8f, kRule = 4, kHighRule = 13;  // points
  const bool is_high_rule =
      box.IsRuleLike(kRule) && 10 * box.Height() > box.Width() && box.Height() > kHighRule;
  const bool is_flat = 10 * box.Height() <= box.Width();
  // A fraction bar of 60 by 1 passes, while a rule-like stroke 1 wide and 20 high is refused as a
  // high rule. Anything but a path must be at least ten times as wide as high.
  return !box.IsDotLike(kDot) && !is_high_rule && IsFormulaSized(box, page) && (element.IsPath() || is_flat);
}

bool IsBracket(char32_t c) { return std::u32string_view(U"()[]{}").find(c) != std::u32string_view::npos; }

void MarkCharacters(const ElementList& marked, AnalysedPage& page, Raster& raster) {
  const auto mark = [&](const MeasuredChar& character) {
    const PixelRect cells = raster.CellsOf(character.Box());
    // Ordinary characters only raise the counts of their cells; those of formulas are marked.
    if (!IsFormulaChar(character.code_point)) {
      raster.IncrementCellCounts(cells);
      return;
    }
    // Set with |= so that later characters cannot clear it.
    page.has_small_signs |= IsLargeOperatorChar(character.code_point);
    raster.MarkCells(cells);
  };
  std::vector<MeasuredChar> brackets;
  double height = 0;
  int count = 0;
  for (const MeasuredChar& character : MeasuredChars(marked)) {
    if (IsBracket(character.code_point)) {
      // Brackets wait until the mean height of the other characters is known, and do not enter
      // into it.
      brackets.push_back(character);
    } else if (const CJXQDFLR_Rect box = character.Box(); !box.IsInvalid()) {
      height += box.Height();
      ++count;
      mark(character);
    }
  }
  // Ordinary brackets say nothing; those around a formula are high.
  const double mean = count > 0 ? height / count : 0;
  for (const MeasuredChar& bracket : brackets) {
    // With a mean of 10 a bracket must be 20 high. Without other characters the mean is 0, so
    // brackets are marked whatever their height.
    if (bracket.Box().Height() >= 2 * mean) mark(bracket);
  }
}

// ---- The bands of the page where formulas may stand

std::vector<CJXQDFLR_Rect> FindFormulaBands(Raster& raster, const CJXQDFLR_Rect& page) {
  // The strokes of rules are paired and consumed before the marks are searched, and only the
  // components of the marks give boxes.
  std::vector<Raster::Component> strokes = raster.FindConnectedComponents(raster.rules);
  raster.FindPairedStrokes(strokes);
  raster.ConsumeComponents(strokes);
  std::vector<CJXQDFLR_Rect> boxes = raster.GetComponentBoxes(raster.FindConnectedComponents(raster.marks));
  // Merging has to come before padding, since padded boxes reach far to both sides and would run
  // into one another.
  MergeCloseSegments(boxes, kEpsilon);
  FilterAndPadCandidateBoxes(boxes, raster, page);
  return boxes;
}

// ---- Ruled tables are no formulas

class TableParts {
 public:
  // Tells for each element whether it is part of a table: it stands on a rule that spans most of the page, or
  // touches something that does.
  static std::vector<bool> Find(const ElementList& marked, const AnalysedPage& page) {
    constexpr float kSpansPage = 0.7f;
    std::vector<CJXQDFLR_Rect> rules;
    for (const CJXQDFLR_ContentElement* element : page.elements) {
      const CJXQDFLR_Rect box = GetElementBox(*element);
      if (box.IsRuleLike() && box.Width() > box.Height() && box.Width() >= kSpansPage * page.box.Width()) {
        rules.push_back(box);
      }
    }
    std::vector<bool> is_part(marked.size());
    // Without a wide rule there is nothing to spread from, so the flags stay false and the grid is
    // not built.
    if (rules.empty()) return is_part;

    std::vector<CJXQDFLR_Rect> boxes;
    std::vector<int> pending;
    for (size_t i = 0; i < marked.size(); ++i) {
      boxes.push_back(GetElementBox(*marked[i]));
      // The elements that stand on a rule themselves are the seeds from which the table grows.
      if (!StandsOnRule(*marked[i], boxes[i], rules)) continue;
      is_part[i] = true;
      pending.push_back(static_cast<int>(i));
    }
    const BoxGrid grid(BoxesOf(marked));
    // Spreads from the seeds over all boxes that meet, however long the path. An element is
    // flagged before it is pushed, so it is visited once and the loop ends. The indices of marked,
    // boxes, is_part and the grid must agree.
    while (!pending.empty()) {
      const CJXQDFLR_Rect box = boxes[pending.back()];
      pending.pop_back();
      for (const int other : grid.Meeting(box)) {
        if (is_part[other]) continue;
        is_part[other] = true;
        pending.push_back(other);
      }
    }
    return is_part;
  }

 private:
  static bool StandsOnRule(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box,
                           std::span<const CJXQDFLR_Rect> rules) {
    constexpr float kMeets = 1;
    const bool is_upright_rule = element.IsPath() && box.IsRuleLike() && box.Width() <= box.Height();
    const bool is_content = !box.IsRuleLike() && !box.IsDotLike();
    return std::ranges::any_of(rules, [&](const CJXQDFLR_Rect& rule) {
      if (is_content) {
        // The rule must reach past the content on both sides and lie below its top, so content
        // that only hangs under a rule does not count.
        return rule.Meets(box) && rule.top < box.top && rule.left < box.left && rule.right > box.right;
      }
      const float middle = rule.Vertical().Center(), x = box.Horizontal().Center();
      // An upright rule counts if one of its ends lies on the horizontal one: with the middle at
      // 100, an end at 100.6 does and one at 101.5 does not.
      return is_upright_rule && x > rule.left && x < rule.right &&
             (std::abs(box.top - middle) < kMeets || std::abs(box.bottom - middle) < kMeets);
    });
  }
};

bool HasPieceIn(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& band) {
  constexpr float kInside = 0.4f;
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  if (!text) return band.NearlyContains(GetElementBox(element), kInside);
  // Text is judged by its characters, so a long line counts as soon as one of them lies in the
  // band; other elements are judged as a whole.
  return std::ranges::any_of(MeasuredChars(*text), [&](const MeasuredChar& character) {
    return band.NearlyContains(character.Box(), kInside);
  });
}

}  // namespace

void FilterAndPadCandidateBoxes(std::vector<CJXQDFLR_Rect>& boxes, const Raster& raster,
                                const CJXQDFLR_Rect& page) {
  constexpr float kWidePad = 1000;  // pixels
  // Carried from box to box: each low, flat one adds 1 for itself and for those after it, so the
  // order of the boxes matters.
  float pad = 5;
  std::vector<CJXQDFLR_Rect> kept;
  for (const CJXQDFLR_Rect& box : boxes) {
    const float width = std::trunc(box.Width()), height = std::trunc(box.Height());
    // On a page of 600 by 800 boxes wider than 444 or higher than 400 go, and so do those wider
    // than 360 if they are more than ten times as wide as high.
    if ((width > 10 * height && width > 0.6f * page.Width()) || width > 0.74f * page.Width() ||
        height > 0.5f * page.Height()) {
      continue;
    }
    if (height >= 1.8f * raster.scale() && height <= 3.2f * raster.scale() && width > 3 * height) ++pad;
    // The wide padding makes a strip that runs across the raster up to 1000 pixels to either side,
    // and the intersection cuts off what lies beyond its region.
    kept.push_back(
        box.Inflated(kWidePad * raster.scale(), pad * raster.scale()).Intersection(raster.region()));
  }
  boxes = std::move(kept);
}

ElementList CollectFormulaCandidates(AnalysedPage& page) {
  constexpr float kGrowth = 0.05f;
  Raster raster(page.elements);
  if (!raster.PrepareRaster()) return {};
  const PageTexts texts(page.elements);
  ElementList marked;
  for (CJXQDFLR_ContentElement* element : page.elements) {
    if (!element->IsText() && !element->IsPath() && !element->IsImage()) continue;
    // Added before the tests below, since an element that paints nothing on the raster may still
    // be a candidate if it meets a band.
    marked.push_back(element);
    const CJXQDFLR_Rect box = GetElementBox(*element);
    if (element->IsText() || box.IsInvalid() || !MayMarkGraphic(*element, box, page.box) ||
        texts.IsBackgroundPanel(*element)) {
      continue;
    }
    const PixelRect cells = raster.CellsUnder(box);
    raster.MarkCells(cells);
    if (PathElementIsRuleWithin(*element, /*strict=*/false)) raster.FillRuleCells(cells);
  }
  // Text and graphics must both be on the raster before the bands are sought, as FindFormulaBands
  // reads nothing else of the elements.
  MarkCharacters(marked, page, raster);
  std::vector<CJXQDFLR_Rect> bands = FindFormulaBands(raster, page.box);
  if (bands.empty()) return {};

  const std::vector<bool> is_table = TableParts::Find(marked, page);
  ElementList candidates, undecided;
  for (size_t i = 0; i < marked.size(); ++i) {
    CJXQDFLR_ContentElement& element = *marked[i];
    const CJXQDFLR_Rect box = GetElementBox(element);
    if (is_table[i] || !IsFormulaSized(box, page.box) ||
        !(element.IsText() || IsDarkPath(element, box) || IsDarkOrSmallImage(element, box))) {
      continue;
    }
    // The first band that meets the element takes it, even if others do too.
    const auto band = std::ranges::find_if(bands, [&](const CJXQDFLR_Rect& each) { return each.Meets(box); });
    (band == bands.end() ? undecided : candidates).push_back(&element);
    // The band grows to hold the whole element, so an element further on may meet it that would
    // not have before.
    if (band != bands.end()) band->Union(box);
  }
  // Only the height grows, by a twentieth: 2 for a band 40 high.
  for (CJXQDFLR_Rect& band : bands) band = band.Inflated(0, kGrowth * band.Height());
  for (CJXQDFLR_ContentElement* element : undecided) {
    // A second look is needed because the bands have grown since these elements were tested. Those
    // found now follow the others, so the result is not in page order.
    if (std::ranges::any_of(bands, [&](const CJXQDFLR_Rect& band) { return HasPieceIn(*element, band); })) {
      candidates.push_back(element);
    }
  }
  return candidates;
}

}  // namespace layout
