// What underlines, grounds and other decorations tell of a line.

#include "layout/basics/range_gaps.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {

// Looks for a background among the leading children whose area nearly equals that of the line's
// box: for a box of 1000 it must be over 900 and under 1001. The text, taken from the main
// children, is then compared with the box in length and in its indents.
void LineMakeup::DetectBannerLine() {
  constexpr float kSameArea = 0.9f, kNarrower = 0.8f, kCentred = 0.05f;
  const float area = bbox.Area();
  const bool has_ground = std::ranges::any_of(LeadingChildren(*element), [&](const auto* child) {
    const float of_child = BoxOf(*child).Area();
    return HasCode(*child, attr::kDecoration, Decoration::kBackground) && of_child > kSameArea * area &&
           of_child < area + 1;
  });
  const ReadingFrame& frame = content_->frame();
  // Without a fitting ground the rectangle stays empty, so the test below ends both that case and
  // a ground with nothing on it, and is_banner_line keeps its value.
  const CJXQDFLR_Rect inner = has_ground ? BoxOf(MainChildren(*element)) : CJXQDFLR_Rect{};
  if (inner.IsEmpty()) return;
  const float length = frame.Along(bbox).Length();
  is_banner_line = frame.Along(inner).Length() <= kNarrower * length &&
                   std::fabs(start_indent - end_indent) <= kCentred * length;
}

namespace {

// The lines drawn along a line of text, up to the first that is as long as the whole line.
struct DrawnLines {
  StructureList lines;
  bool has_full = false;
};

DrawnLines FindDrawnLines(const CJXQDFLR_StructureElement& line, float length) {
  constexpr float kSameLength = 10;  // points
  const BlockOrientation orientation = line.GetOrientation().WithDefaults();
  DrawnLines found;
  for (CJXQDFLR_StructureElement* child : Children(line)) {
    const Decoration kind = child->GetAttr(attr::kDecoration);
    if (!child->Is(StructureType::kDecoration) ||
        (kind != Decoration::kUnderline && kind != Decoration::kSolid)) {
      continue;
    }
    found.lines.push_back(child);
    const float drawn = orientation.SelectAxisPair(BoxOf(*child)).Length();
    // Overwritten for each line found, which is right because the loop ends at the first full one.
    // For a length of 200, a drawn line of 190 to 210 is full.
    found.has_full = std::fabs(drawn - length) <= kSameLength;
    if (found.has_full) break;
  }
  return found;
}

// What looks like a leader may be a rule under the line.
bool HasRuleAtFoot(const LineMeasures& line) {
  constexpr float kShortestRule = 4;  // in line heights
  const ReadingFrame& frame = line.content().frame();
  // The band is one unit thick. Which way the sign points depends on the frame, hence the min and
  // max that put its ends in order.
  const float foot = frame.Edge(line.bbox, kFoot), above = foot + frame.Sign(kFoot);
  const CJXQDFLR_FloatRange band{std::min(foot, above), std::max(foot, above)};
  ElementList at_foot;
  std::ranges::copy_if(line.content().Elements(), std::back_inserter(at_foot),
                       [&](const auto* content) { return band.Contains(frame.Across(BoxOf(*content))); });
  const CJXQDFLR_RangeList ranges = BuildProjectionRangeList(at_foot, frame, kLineStart);
  // The pieces at the foot must leave one unbroken range. With a line height of 12 it has to be at
  // least 48 long.
  return ranges.Count() == 1 && ranges.Front().Length() >= kShortestRule * line.line_height;
}

bool IsLeaderBeforeNumber(const LineWording& line, const CJXQDFLR_StructureElement& underline) {
  constexpr float kShortestLeader = 8;  // in line heights
  const CJXQDFLR_FloatRange along = line.content().frame().Along(BoxOf(underline));
  // The negated comparison also turns away a length that is not a number. With a line height of 12
  // a leader has to be 96 long or more.
  if (GetContentElementsDeep(underline).size() < 2 || !(along.Length() >= kShortestLeader * line.line_height))
    return false;
  CJXQDFLR_RangeList beside(line.part_ranges.forward);
  for (const CJXQDFLR_FloatRange& part : line.part_ranges.Stored()) {
    // Parts that lie wholly within the underline are left out, so what remains is the text on
    // either side of it.
    if (!along.Contains(part)) beside.Append(part);
  }
  // Closing the gaps narrower than a line height joins the words of a title, so that title and
  // number come out as exactly two ranges.
  beside = WithoutGapsBelow(beside, line.line_height);
  return beside.Count() == 2 && line.content().TextIn(along).empty() &&
         IsNumeralLabelText(line.content().TextIn(beside.Back()));
}

}  // namespace

void LineEntry::DetectUnderlineFill() {
  if (Children(*element).empty()) return;
  const DrawnLines drawn = FindDrawnLines(*element, content_->frame().Along(bbox).Length());
  has_full_underline = drawn.has_full;
  // The rule at the foot is asked about first, since the next condition reads has_leader again: a
  // leader withdrawn here can still come back if the underline leads to a number.
  if (has_leader && !is_contents_entry && HasRuleAtFoot(*this)) has_leader = false;
  // FindDrawnLines stops at a full line, so a size of 1 does not rule out more lines after a full
  // one.
  if (!has_leader && !is_contents_entry && drawn.lines.size() == 1 &&
      IsLeaderBeforeNumber(*this, *drawn.lines[0]))
    is_contents_entry = has_leader = true;
}

// ---- Emphasis

namespace {

// The text that a decoration repeats, where its characters have been recognised.
CJXQ_WideString RecognizedTextOf(const CJXQDFLR_StructureElement& decoration) {
  CJXQ_WideString text;
  ForEachContentElement(decoration, [&](const CJXQDFLR_ContentElement& content) {
    // HasPathOrImageParts is the guard for the part list, which is dereferenced without a further
    // check.
    if (HasPathOrImageParts(content)) text += content.FindPartList()->CollectEntryTexts();
  });
  return text;
}

// Whether solid shapes lie behind nearly all of the line and say the same as its text: outlines drawn over
// it.
bool IsTracedByShapes(const CJXQDFLR_StructureElement& line, Axis axis) {
  constexpr float kNearlyAll = 0.98f, kMost = 0.75f, kCovered = 0.9f;
  StructureList shapes;
  std::ranges::copy_if(LeadingChildren(line), std::back_inserter(shapes), [](const auto* child) {
    return HasCode(*child, attr::kDecoration, Decoration::kSolid) && child->GetAttr(attr::kColor) == 0;
  });
  if (shapes.empty()) return false;
  float total = 0, covered = 0, matched = 0;
  for (const CJXQDFLR_StructureElement* child : MainChildren(line)) {
    const CJXQDFLR_Rect box = BoxOf(*child);
    const float length = Along(box, axis).Length();
    // Skips negative lengths and, through the negation, those that are not numbers, which would
    // spoil the sums.
    if (!(length >= 0)) continue;
    // Added before a shape is looked for, so that text without one lowers both shares.
    total += length;
    const auto shape = std::ranges::find_if(
        shapes, [&](const auto* each) { return BoxOf(*each).NearlyContains(box, kCovered); });
    if (shape == shapes.end()) continue;
    covered += length;
    const CJXQ_WideString text = GetInlineElementText(*child);
    // Two empty texts would be equal, so the text must not be empty to count as matched.
    if (!text.empty() && text == RecognizedTextOf(**shape)) matched += length;
  }
  // Of 100 units of text more than 98 must be covered, but more than 75 matched is enough, which
  // leaves room for characters that were not recognised. Both tests are strict, so a total of 0
  // fails.
  return covered > kNearlyAll * total && matched > kMost * total;
}

}  // namespace

void LineMeasures::DetectEmphasis() {
  CJXQDFLR_FontUtils& fonts = content_->fonts();
  // Both flags start as true and are cleared by the first text that disagrees; has_text keeps a
  // line without text from passing as bold.
  bool has_text = false, all_bold = true, all_overprinted = true;
  for (const CJXQDFLR_ContentElement* content : content_->Elements()) {
    const CJXQDFLR_TextElement* inked = AsTextElement(content);
    if (!inked) continue;
    has_text = true;
    all_bold = all_bold && (fonts.IsBoldFont(inked->GetTextObject(), StyleBy::kName) ||
                            fonts.IsBoldFont(inked->GetTextObject(), StyleBy::kFontData));
    const CJXQDFLR_StructureElement* owner = inked->GetOwner();
    all_overprinted &=
        owner && owner->Is(StructureType::kSpan) && owner->GetContentsKind() == ContentsKind::kUnified;
  }
  // The shapes are compared last, and only if the two cheaper answers are no.
  is_emphasized =
      has_text && (all_bold || all_overprinted || IsTracedByShapes(*element, content_->frame().LineAxis()));
}

}  // namespace layout
