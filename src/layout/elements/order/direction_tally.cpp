/*
 * Gathers evidence about the writing direction of a group of elements in one pass. The constructor
 * skips elements without a font size and passes the rest to CountText or CountGraphics, which both
 * use CountAngle for the flags. Flags starting with all_ can only be cleared and those starting
 * with any_ only be set, so the order of elements does not matter to them.
 */
#include "layout/elements/order/direction_tally.h"

#include "layout/elements/element_access.h"
#include "layout/elements/order/text_cores.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/framework/characters/script_checks.h"

namespace layout {
namespace {

// In degrees.
constexpr int kUp = 90, kDown = 270;
constexpr int kQuarterTurnTolerance = 4;
constexpr int kUprightTolerance = 15;

bool IsAbout(int angle, int turn) { return std::abs(angle - turn) <= kQuarterTurnTolerance; }
bool IsQuarterTurn(int angle) { return IsAbout(angle, kUp) || IsAbout(angle, kDown); }

void CountAngle(DirectionTally& tally, int angle, bool is_western) {
  const bool is_sideways = is_western && RunsDown(angle);
  tally.all_quarter_turned &= IsQuarterTurn(angle);
  tally.all_western_sideways &= is_sideways;
  tally.any_western_sideways |= is_sideways;
  // Measures the distance from 0 around the full circle: 350 is 10 away and counts as upright, 340
  // is 20 away and does not.
  tally.any_western_upright |= is_western && std::min(angle, 360 - angle) <= kUprightTolerance;
}

// Both are false for an element without characters.
bool CountText(DirectionTally& tally, const CJXQDFLR_TextElement& text) {
  const int length = text.CountCodedChars();
  if (length == 0) return false;
  ++tally.texts;

  WritingEvidence& evidence = text.IsVertical() ? tally.vertical : tally.horizontal;
  ++evidence.texts;
  (length == 1 ? evidence.single_chars : evidence.run_chars) += length;
  // A text of two characters is a run but not a long one; three or more make it both.
  evidence.runs += length > 1;
  evidence.has_long_run |= length > 2;

  const int angle = MatrixQuarterTurnAngle(text.GetMatrix());
  CountAngle(tally, angle, TextElementIsWestern(text));
  if (IsMostlyMongolianElement(text)) {
    ++tally.mongolian;
    tally.mongolian_running_down += IsAbout(angle, kDown);
    // Mongolian text at about 270 degrees passes the quarter-turn test in CountAngle, but clears
    // the flag here all the same.
    tally.all_quarter_turned &= !IsAbout(angle, kDown);
  }
  if (text.HasChar([](char32_t c) { return IsOneOf(c, U"（）"); })) {
    tally.any_parenthesis = true;
    tally.any_turned_parenthesis |= IsQuarterTurn(angle);
  }
  return true;
}

bool CountGraphics(DirectionTally& tally, const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_ElementPartList* parts = element.FindPartList();
  const CJXQ_WideString text = parts ? parts->CollectEntryTexts() : CJXQ_WideString();
  // Also covers a missing part list, so the list can be used below without a check.
  if (text.empty()) return false;
  ++tally.graphics;
  (parts->IsSingleOrEmpty() ? tally.horizontal : tally.vertical).recognised_chars += text.GetLength();
  CountAngle(tally, MatrixQuarterTurnAngle(element.GetMatrix()), IsWesternText(text, element.GetVersion()));
  return true;
}

}  // namespace

DirectionTally::DirectionTally(ElementSpan elements, const std::optional<ElementRectRotation>& rotation) {
  for (const CJXQDFLR_ContentElement* element : elements) {
    const std::optional<float> size = GetElementFontSize(*element);
    if (!size) continue;
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    // Skipping before the sums keeps size_sum in step with texts plus graphics.
    if (!(text ? CountText(*this, *text) : CountGraphics(*this, *element))) continue;

    size_sum += *size;
    area.Union(BoxOf(*element, rotation));
    // Unlike the area above, this box is taken without the rotation, and it also supplies the
    // horizontal extents.
    const CJXQDFLR_Rect box = BoxOf(*element, Measure::kFontClipped);
    font_box.Union(box);
    x_extents.InsertRange(box.Horizontal());
  }
}

}  // namespace layout
