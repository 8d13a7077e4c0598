// How long the parts of a line are, and how they are spread along it.

#include "base/ascii.h"
#include "layout/basics/range_gaps.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/text_recognizers.h"
#include "layout/framework/fonts/code_text.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {
namespace {

// Latin text in a block that is read from the right, or the other way round.
bool RunsAgainst(const CJXQDFLR_StructureElement& line, const ReadingFrame& block) {
  // True only for two horizontal directions that differ under the same rotation, so vertical text
  // never counts as running against its block.
  const BlockOrientation own = line.GetOrientation(), other = block.orientation();
  const auto is_horizontal = [](BlockOrientation orientation) {
    return orientation.GetWritingDirection() == WritingDirection::kLeftToRight ||
           orientation.GetWritingDirection() == WritingDirection::kRightToLeft;
  };
  return own.GetRotation() == other.GetRotation() && is_horizontal(own) && is_horizontal(other) &&
         own.GetWritingDirection() != other.GetWritingDirection();
}

}  // namespace

// ---- Where it starts and ends

void LineMeasures::ComputeLineExtents() {
  // The extents come from ink where there is some: the line's own content, its inked children and,
  // for links, their leading children and content. Link annotations stay out, so that their boxes
  // do not stretch the line.
  CJXQDFLR_Rect inked = BoxOf(Content(*element));
  inked.Union(BoxOf(InkedChildren(*element)));
  for (const CJXQDFLR_StructureElement* link : MainChildren(*element)) {
    if (!link->Is(StructureType::kLink)) continue;
    inked.Union(BoxOf(LeadingChildren(*link)));
    for (const CJXQDFLR_ContentElement* content : Content(*link)) {
      if (!IsLinkAnnotElement(*content)) inked.Union(BoxOf(*content));
    }
  }
  const CJXQDFLR_Rect& box = inked.HasArea() ? inked : bbox;

  const ReadingFrame& frame = content_->frame();
  const CJXQDFLR_Rect& block = content_->block().block_rect;
  // The sign makes an indent positive towards the inside of the block in either direction. With a
  // block from 100 to 500 read from the right, a line starting at 480 gives (480 - 500) * -1 = 20.
  const float sign = frame.Sign(kLineStart);
  line_start = frame.Edge(box, kLineStart);
  line_end = frame.Edge(box, kLineEnd);
  start_indent = (line_start - frame.Edge(block, kLineStart)) * sign;
  end_indent = (frame.Edge(block, kLineEnd) - line_end) * sign;
  // It may stand at its own side of the block, or at that of the lines around it.
  if (start_indent > line_height && RunsAgainst(*element, frame)) std::swap(start_indent, end_indent);
}

// ---- Its first word

void LineHead::MeasureFirstToken() {
  // One recognizer sees the whole walk, so a word may go on from one run into the next.
  CJXQDFLR_TxtRcgr_Wordbreak recognizer;
  const auto ends_word = [](int answer) { return answer == CJXQDFLR_TxtRcgr_Wordbreak::kWordEnded; };
  // The last piece of the word may not lie furthest: a number in Hebrew text is read from the left.
  CJXQDFLR_Rect box;
  first_token_length = 0;
  for (const CJXQDFLR_TextWalkItem& item : text_runs) {
    bool has_ended = false;
    if (item.kind == WalkItemKind::kCharRun) {
      const CJXQDFLR_TextElement& run = *AsTextElement(item.element->AsContentElement());
      int i = item.range.begin;
      for (; i < item.range.end && !has_ended; ++i) {
        // Invalid codes are not fed to the recognizer, yet the loop steps over them, so they stay
        // inside the range of the word.
        has_ended =
            !IsInvalidCharCode(run.GetCharCode(i)) && ends_word(recognizer.FeedChar(run.GetCharCodePoint(i)));
      }
      // The loop has already stepped past the character that ended the word, so i - 1 leaves it
      // out: if the character at 4 ends the word, i is 5 and the range ends before 4.
      const int end = has_ended ? i - 1 : i;
      if (end > item.range.begin) {
        first_token_size = GetElementFontSize(run).value_or(kNaN);
        box.Union(run.GetRangeBBox({item.range.begin, end}));
      }
    } else if (item.kind == WalkItemKind::kWholeElement) {
      box.Union(BoxOf(*item.element));
      has_ended = ends_word(recognizer.FeedElement(*item.element));
    } else if (item.kind != WalkItemKind::kBackStep) {
      // A gap counts as a space, while a back step is passed over and lets the word go on.
      has_ended = ends_word(recognizer.FeedChar(' '));
    }
    if (has_ended) break;
  }

  const ReadingFrame frame =
      RunsAgainst(*element, content_->frame()) ? ReadingFrame(element->GetOrientation()) : content_->frame();
  // Measured from the start of the line's box and not of the word, so whatever stands before the
  // word is included. A NaN result leaves the length at 0.
  const float length = (frame.Edge(box, kLineEnd) - frame.Edge(bbox, kLineStart)) * frame.Sign(kLineStart);
  if (!std::isnan(length)) first_token_length = length;
}

namespace {

bool IsLoneOpenBracket(const CJXQDFLR_StructureElement& child) {
  const bool is_one_piece = child.Is(StructureType::kActualText) || Content(child).size() == 1;
  return is_one_piece && GetInlineElementText(child) == u"（";
}

// The length of "(2a)" in "(2a) Title", its brackets included; 0 when the text starts with no such label.
size_t BracketedLabelLength(std::u16string_view text) {
  // With this minimum "(2a)" alone gives 0, while "(2a)Title" gives 4. The closing bracket must
  // have the same width as the opening one.
  constexpr size_t kShortestText = 5;
  if (text.size() < kShortestText || (text.front() != u'(' && text.front() != u'（')) return 0;
  const size_t end = text.find(text.front() == u'(' ? u')' : u'）');
  if (end == text.npos) return 0;
  const bool is_label = std::ranges::all_of(text.substr(1, end - 1), [](char32_t c) {
    return IsDigitOfAnyWidth(c) || c == '.' || c == '-' || base::IsAsciiLetter(c);
  });
  return is_label ? end + 1 : 0;
}

}  // namespace

void LineHead::MeasureLeadLabel() {
  const ReadingFrame& frame = content_->frame();
  const StructureSpan children = MainChildren(*element);
  if (children.empty()) return;
  // The flag serves as an index: a lone opening bracket is stepped over, so that a link behind it
  // at index 1 is found.
  const bool skips_first = children.size() > 1 && IsLoneOpenBracket(*children[0]);
  if (const CJXQDFLR_StructureElement& first = *children[skips_first]; first.Is(StructureType::kLink)) {
    lead_label_width = frame.Along(BoxOf(first)).Length();
    return;
  }

  // The label is found in the dense text and measured on the characters, so both must agree one by
  // one; on a mismatch lead_label_width is left as it was.
  CJXQ_WideString dense = run_text;
  RemoveSpaces(dense);
  const size_t length = BracketedLabelLength(dense);
  const std::span<const LineChar> characters = CollectCharsFromRuns();
  if (length == 0 || characters.size() < length) return;
  CJXQDFLR_Rect label;
  for (size_t i = 0; i < length; ++i) {
    if (characters[i].code_point != dense[i]) return;
    label.Union(characters[i].Box());
  }
  lead_label_width = frame.Along(label).Length();
}

void LineHead::MeasureDotLineFirstWord() {
  constexpr size_t kLatestDot = 7;
  constexpr float kLetterGap = 0.5f;  // of the font size
  const size_t dot = text.find(u'·');
  // A missing dot is npos, which is past kLatestDot, and so leaves here too.
  if (text.size() < 2 || dot > kLatestDot) return;
  const CJXQDFLR_StatisticLine* above = content_->Previous();
  if (dot == 0 && above && above->ends_with_sentence_mark) return;  // a bullet
  dot_line_first_word_length = WithoutGapsBelow(part_ranges, kLetterGap * font_size).Front().Length();
}

// ---- Spaces within it

void LineMakeup::DetectLetterSpacing() {
  // Full compares each ink gap with the mean gap, Lite each part gap with the first. At line
  // height 10 the usual gap must be at least 9. Gaps of 9, 10 and 14 have mean 11 and pass in
  // Full, where 3 is within 3.1; in Lite 10 is already 1 away from 9, which is over 0.8.
  constexpr float kNarrowestGap = 0.9f;  // of the line's height
  constexpr PerEdition<float> kUneven{.full = 3.1f, .lite = 0.8f};
  const Edition edition = content_->block().edition();
  const CJXQDFLR_RangeList& pieces = edition == Edition::Full ? ink_ranges : part_ranges;
  const int gaps = pieces.GapCount();
  if (gaps < 3) return;
  const float usual =
      edition == Edition::Full ? pieces.TotalGap() / static_cast<float>(gaps) : pieces.GapAt(0).Length();
  if (kNarrowestGap * line_height > usual) return;
  is_spaced_letters = std::ranges::none_of(
      Gaps(pieces), [&](const RangeGap& gap) { return std::fabs(gap.Width() - usual) > kUneven[edition]; });
}

void CJXQDFLR_StatisticLine::DetectRegionInGap() {
  constexpr float kNarrowestRegion = 6;  // in line heights
  constexpr float kMostOfRegion = 0.9f;
  const CJXQDFLR_TextBlockProcessorState& block = content_->block();
  const std::optional<RangeGap> widest = Gaps(part_ranges).Widest();
  // At line height 10 both the gap and the region must be at least 60 long, and their lengths may
  // differ by about as much; the last test then asks that the gap hold the region's whole stretch.
  const float least = kNarrowestRegion * line_height;
  if (!has_column_gaps || !widest || widest->Width() < least) return;
  widest_gap_holds_region = std::ranges::any_of(block.region_boxes, [&](const CJXQDFLR_Rect& region) {
    const CJXQDFLR_FloatRange along = block.frame.Along(region);
    return block.block_rect.NearlyContains(region, kMostOfRegion) && along.Length() >= least &&
           FloatNearlyEqual(widest->Width(), along.Length(), least) &&
           FloatNearlyEqual(widest->range.Intersection(along).Length(), along.Length());
  });
}

// ---- Links within it

void LineMakeup::CountSmallLinks() {
  constexpr float kSmall = 0.75f;  // of the line's height
  for (const CJXQDFLR_StructureElement* link : MainChildren(*element)) {
    if (!link->Is(StructureType::kLink)) continue;
    CJXQDFLR_Rect box;
    ForEachContentElement(*link, [&](const CJXQDFLR_ContentElement& content) {
      // The annotation is left out, so that the height is that of what the link shows.
      if (!content.IsAnnotation()) box.Union(BoxOf(content));
    });
    const float height = content_->frame().Across(box).Length();
    if (!box.IsInvalid() && height > 0 && height < kSmall * line_height) ++link_count;
  }
}

void LineEntry::DetectContinuousLine() {
  constexpr float kWordGap = 0.5f;  // of the line's height
  constexpr float kShortLink = 0.3f, kMostOfLine = 0.5f;
  if (!is_link || link_covers_line || has_leader) return;
  if (WithoutGapsBelow(ink_ranges, kWordGap * line_height).Count() > 1) return;
  const CJXQDFLR_RangeList links =
      ProjectBoxes(CollectDescendants(*element, StructureType::kLink), content_->frame().LineAxis());
  const float longest = WithoutGapsBelow(links, kWordGap * line_height).ExtremeLength(Extreme::kLargest);
  const float ink = ink_ranges.TotalLength();
  // With 100 of ink, the longest joined stretch of links must stay under 30 and the links together
  // under 50.
  partial_link_line = kShortLink * ink > longest && ink - links.TotalLength() > kMostOfLine * ink;
}

}  // namespace layout
