/*
 * Measures how a range of lines sits between its edges and works out which alignments remain
 * possible: at the start, centred or at the end. The constructor finds the smallest indents,
 * derives the tolerances from the mean line height and then runs the analysis, which relies on
 * both. Each judging step can only clear a may_ flag and never sets one again, so a later step
 * cannot bring back an alignment that an earlier one ruled out. Ranges of one line, two lines and
 * more have steps of their own, as the evidence differs.
 */
#include "layout/paragraph/running_text/paragraph_layout.h"

#include "layout/framework/characters/characters.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// Whether only the first line is indented, as that of a paragraph is, by two to three characters.
bool HasOnlyFirstLineIndented(const ParagraphLayout& layout) {
  constexpr float kSmallest = 3.5f, kLargest = 36, kUneven = 1.3f;  // points; the last is a ratio
  const RangeFacts& range = layout.range;
  const float height = layout.mean_height;
  // The negated comparison also turns away a height that is NaN.
  if (!(height >= kSmallest && height <= kLargest) || range.Count() < 2) return false;
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    const Line& line = range.At(i);
    const float offset = layout.StartOffset(line);
    // At a height of 10 the first line must start 18 to 30 in. The other lines must only lie
    // outside that span, so an offset of 12 does not count as indented.
    const bool is_indented = offset >= 1.8f * height && offset <= 3 * height;
    const bool is_last = i == range.lines.end - 1;
    // Every line but the last must end within 1.3 heights of the edge, as wrapped lines do; a link
    // anywhere in the range refuses it.
    if (line.is_link || (!is_last && std::fabs(layout.EndOffset(line)) >= kUneven * height)) return false;
    if (is_indented != (i == range.lines.begin)) return false;
  }
  return true;
}

}  // namespace

ParagraphLayout::ParagraphLayout(const RangeFacts& range) : range(range), mean_height(range.mean_height) {
  for (const Line& line : range.Lines()) {
    // Written as a negation so that a minimum that is still NaN is replaced by the line's value.
    // The edge is taken from the same line as the smallest indent, so the two belong together.
    if (!(min_start_indent <= line.start_indent)) {
      min_start_indent = line.start_indent;
      start_edge = line.line_start;
    }
    if (!(min_end_indent <= line.end_indent)) {
      min_end_indent = line.end_indent;
      end_edge = line.line_end;
    }
  }
  quote_tolerance = next_quote_tolerance = 1.1f * mean_height;
  // At a height of 10 the tolerances are 11 and 5.5. The floor of 2 takes over for heights below
  // about 3.6.
  plain_tolerance = next_plain_tolerance = std::max(0.55f * mean_height, 2.0f);
  // Needs the smallest indents from the loop above. With an ordinary first-line indent, the next_
  // tolerances widen, at a height of 10, from 11 to 12 and from 5.5 to 10.5.
  if (HasOnlyFirstLineIndented(*this)) {
    next_quote_tolerance = 1.2f * mean_height;
    next_plain_tolerance = std::max(1.05f * mean_height, 2.0f);
  }
  AnalyseParagraphAlignment(*this);
}

// ---- Alignment

namespace {

// Punctuation is narrower than its place, so a line that ends with it looks off centre.
bool IsPunctuationForAlignment(char16_t c) {
  using base::InRange;
  return InRange(c, 0x3001, 0x303F) || InRange(c, 0x21, 0x2F) || InRange(c, 0x3A, 0x3F) ||
         InRange(c, 0xFF0C, 0xFF0F) || InRange(c, 0xFF58, 0xFF65);
}

void JudgeLines(ParagraphLayout& layout) {
  float indent = kNaN, centre_offset = kNaN;  // of the first line that has one
  for (const Line& line : layout.range.Lines()) {
    const float tolerance = layout.Tolerance(line), next_tolerance = layout.NextTolerance(line);
    const float off_centre = std::fabs(layout.StartOffset(line) - layout.EndOffset(line));
    // Lines set in are allowed as long as they share one indent: the first such line gives the
    // reference, and a later one that differs by more than the tolerance rules out alignment at
    // the start.
    if (layout.StartOffset(line) > next_tolerance) {
      if (std::isnan(indent)) indent = line.start_indent;
      if (std::fabs(line.start_indent - indent) > next_tolerance) layout.may_align_start = false;
    }
    if (off_centre > tolerance) {
      const bool is_slightly_off =
          off_centre < 1.1f * tolerance && !IsPunctuationForAlignment(line.LastChar());
      if (off_centre > 5 * tolerance || is_slightly_off) layout.may_be_centred = false;
    } else {
      if (std::isnan(centre_offset)) centre_offset = off_centre;
      if (std::fabs(off_centre - centre_offset) > tolerance) layout.may_be_centred = false;
    }
    // One line that stops short is enough, even if it is the last one.
    if (layout.EndOffset(line) > tolerance) layout.may_align_end = false;
  }
}

// In the lite edition a line by itself is judged by its place on the page.
void JudgeLoneLine(ParagraphLayout& layout) {
  constexpr float kClearlyAside = 3;
  if (layout.range.edition() == Edition::Full || layout.range.Count() != 1) return;
  const Line& line = layout.range.First();
  // With one line the smallest indents are its own, so its place is taken from the larger of its
  // own and the article's indents. At a height of 10, indents of 120 and 40 give 80, over the
  // limit of 30: the line stands towards the end, and only alignment there stays possible. Within
  // the limit nothing is decided.
  const float aside = std::max(line.start_indent, line.article_start_indent) -
                      std::max(line.end_indent, line.article_end_indent);
  const float limit = kClearlyAside * layout.mean_height;
  if (aside > limit) layout.may_align_start = layout.may_be_centred = false;
  if (aside < -limit) layout.may_align_end = layout.may_be_centred = false;
}

// Whether the line would have had no room for the next word.
bool IsFilled(const ParagraphLayout& layout, const Line& line, const Line* next) {
  if (!next) return false;
  const float needed = std::isnan(next->lead_label_width) ? next->first_token_length + layout.quote_tolerance
                                                          : next->lead_label_width;
  return layout.EndOffset(line) < needed;
}

// The extent of the whole range, by content and by line boxes; JudgeBreaks uses the distance
// between the two at the line start.
struct Boxes {
  explicit Boxes(const RangeFacts& range) {
    for (const Line& line : range.Lines()) {
      content.Union(line.content_box);
      lines.Union(line.bbox);
    }
  }

  CJXQDFLR_Rect content, lines;
};

// Full lines that do not start at one place are not aligned there; short lines, of which one ends early, are.
// False when a line is indented, which says that the range has to be judged by JudgeIndentedLines.
bool JudgeBreaks(ParagraphLayout& layout, const Boxes& boxes) {
  const RangeFacts& range = layout.range;
  const float hanging = range.block.frame.Inset(boxes.content, boxes.lines, kLineStart);
  const int count = range.Count(), last = range.lines.end - 1;
  int flush = 0, full = 0;
  bool has_early_break = false, has_early_break_before_last = false;
  for (int i = range.lines.begin; i <= last; ++i) {
    const Line& line = range.At(i);
    // For the last line this looks past the range into the block, and may be null.
    const Line* next = range.block.StateGetItem(i + 1);
    const float start = layout.StartOffset(line), end = layout.EndOffset(line);
    // Leaves before any flag is changed, so JudgeIndentedLines starts from the same state.
    if (start > layout.next_plain_tolerance && layout.next_plain_tolerance > hanging) return false;

    const bool is_latin = next && line.latin_only && next->latin_only;  // set ragged more often
    const bool is_filled = IsFilled(layout, line, next);
    flush += start <= (is_latin ? 1.39f : 1) * layout.quote_tolerance;
    full += end <= (is_latin ? 1.39f : 1) * layout.quote_tolerance || is_filled;
    // At a quote tolerance of 11 a line breaks early when it ends more than 19.25 short, or 30.25
    // between two Latin lines. One that ends, say, 15 short and is not filled counts as neither
    // full nor early.
    if (end > (is_latin ? 2.75f : 1.75f) * layout.quote_tolerance && !is_filled) {
      // The last two lines are left out, and below the first line as well: of five lines, the
      // first three count here and only the second and third there.
      has_early_break |= i + 1 < last;
      has_early_break_before_last |= i != range.lines.begin && i < last - 1;
    }
  }
  // The halves are whole numbers. Of five lines, three that are not full and an early break rule
  // out the end; three full ones, an early break and at most one flush line rule out the start.
  if (count - full > count / 2 && has_early_break) layout.may_align_end = false;
  if (full > count / 2 && has_early_break_before_last && flush < count / 2) layout.may_align_start = false;
  return true;
}

// A short line between two long ones, where no figure takes up the room: two blocks that have run together.
void JudgeIndentedLines(ParagraphLayout& layout, const Boxes& boxes) {
  constexpr float kLongLine = 0.8f, kWide = 10.5f;
  const RangeFacts& range = layout.range;
  const ReadingFrame& frame = range.block.frame;
  // Where the lines are as wide as the block, the stored indents are used; otherwise the distances
  // are measured inside the box of the range itself.
  const float height = layout.mean_height, width = frame.Along(boxes.lines).Length();
  const bool fills_block = FloatNearlyEqual(width, frame.Along(range.block.block_rect).Length());
  const Line& first = range.First();
  const float first_indent =
      fills_block ? first.start_indent : frame.Inset(first.bbox, boxes.lines, kLineStart);
  // A first line that starts beyond the middle of a wide range: at a height of 10 and a width of
  // 200, more than 100 in.
  if (first_indent > std::max(width / 2, 5 * height) && width > kWide * height) {
    layout.may_align_start = false;
    return;
  }

  const auto meets_lines = [&](const CJXQDFLR_Rect& region) { return region.Intersects(boxes.lines); };
  if (range.edition() == Edition::Full && std::ranges::any_of(range.block.region_boxes, meets_lines)) return;
  // The last line is never taken as the one below, so at least four lines are needed; with four,
  // only the second is judged.
  for (int i = range.lines.begin + 1; i < range.lines.end - 2; ++i) {
    const Line &above = range.At(i - 1), &line = range.At(i), &below = range.At(i + 1);
    const float widest = frame.Along(above.bbox.United(line.bbox).United(below.bbox)).Length();
    const float room = fills_block ? line.end_indent : frame.Inset(line.bbox, boxes.lines, kLineEnd);
    const auto is_long = [&](const Line& other) {
      return frame.Along(other.bbox).Length() > kLongLine * widest;
    };
    // With a widest line of 200, both neighbours must be longer than 160 and the line must leave
    // more than 100 free. A label below that is at least as wide as that room explains the short
    // line, so it does not count; a width of NaN does not excuse it.
    if (is_long(above) && room > widest / 2 && is_long(below) && widest > kWide * height &&
        !(below.lead_label_width >= room)) {
      layout.may_align_start = false;
      return;
    }
  }
}

// ---- Two lines

// An emphasised heading further out, below a line and apart from it.
bool IsHeadingBelow(const ParagraphLayout& layout, const Line& first, const Line& second) {
  const RangeFacts& range = layout.range;
  const float height = layout.mean_height;
  if (first.is_emphasized || first.has_heading_number || !second.is_emphasized || !second.has_heading_number)
    return false;
  if (second.indent_level >= first.indent_level || !(second.end_indent - first.end_indent >= 5 * height))
    return false;
  const float before = range.lines.begin > 0 ? range.block.LineGapBefore(range.lines.begin) : 0;
  const float between = range.block.LineGapBefore(range.lines.begin + 1);
  // At a height of 10 the gap between the lines must be at least 12, and more once the gap above
  // exceeds 8: a gap of 10 above asks for 15. With no line above in the block, that gap counts as
  // 0.
  return before <= height && between >= 1.5f * std::max(before, 0.75f * height) && between >= 1.2f * height;
}

// The second line sticks out at both ends.
bool IsCentredAbove(const ParagraphLayout& layout, const Line& first, const Line& second) {
  constexpr float kFarOut = 7.25f;
  const ReadingFrame& frame = layout.range.block.frame;
  const float height = layout.mean_height, sign = frame.Sign(kLineStart);
  // The sign makes a positive difference mean that the second line reaches further out. At a
  // height of 10 it must do so by 37.5 at the start and 10 at the end, and the contents must lie
  // 72.5 apart at one end or the other.
  if (!((first.line_start - second.line_start) * sign >= 3.75f * height)) return false;
  if (!((second.line_end - first.line_end) * sign >= height)) return false;
  const auto differ = [&](LogicalEdge edge) {
    return std::fabs(frame.Inset(first.content_box, second.content_box, edge)) >= kFarOut * height;
  };
  return differ(kLineStart) || differ(kLineEnd);
}

bool BeginsItem(const ParagraphLayout& layout, const Line& first, const Line& second) {
  // The first line runs to the end and the second starts at the very beginning, with no sentence
  // finished between them: the text flows on, and this outweighs labels and centring.
  const bool are_joined = second.start_indent + first.end_indent < 1.5f && !first.ends_with_sentence_mark;
  const auto is_centred = [](const Line& line) { return std::fabs(line.start_indent - line.end_indent) < 2; };
  if (are_joined) return false;
  // A label counts only if it is narrower than the line height; a width of NaN fails that
  // comparison. An option label needs no such test.
  return (second.HasLabels() && !second.is_false_number_label && !second.is_number_list &&
          layout.mean_height > second.lead_label_width) ||
         second.is_option_label ||
         (is_centred(first) && !is_centred(second) && first.start_indent > 5 * layout.mean_height);
}

void JudgeTwoLines(ParagraphLayout& layout) {
  const Line &first = layout.range.First(), &second = layout.range.Last();
  const auto is_flush = [&](const Line& line) {
    return layout.StartOffset(line) <= layout.next_plain_tolerance;
  };
  const auto ends_early = [&](const Line& line) {
    return layout.EndOffset(line) > 1.75f * layout.quote_tolerance;
  };
  const bool reads_on = layout.range.block.ReadsOn(layout.range.lines.begin + 1);
  // Both lines start flush, but the first stops early above a fuller second one, which wrapped
  // text would not do unless the block says that it reads on.
  if ((!reads_on && is_flush(first) && is_flush(second) && ends_early(first) && !ends_early(second)) ||
      IsHeadingBelow(layout, first, second) || IsCentredAbove(layout, first, second) ||
      BeginsItem(layout, first, second)) {
    layout.may_align_start = false;
  }
  if (second.HasLabels() || second.is_option_label) layout.may_align_end = false;
}

// ---- Lines that seem to be aligned at their end, but are justified

// As far in as the first line, below the end of a sentence: the next paragraph begins.
bool BeginsLikeFirst(const ParagraphLayout& layout, int index) {
  constexpr float kSame = 0.1f;  // of the line height
  const RangeFacts& range = layout.range;
  return index > range.lines.begin && range.At(index - 1).ends_with_sentence_mark &&
         FloatNearlyEqual(range.At(index).start_indent, range.First().start_indent,
                          kSame * layout.mean_height);
}

void JudgeEndAlignment(ParagraphLayout& layout) {
  const RangeFacts& range = layout.range;
  const float height = layout.mean_height;
  int hyphens = 0, usual_indents = 0, indented = 0, first_indented = -1;
  bool has_stopped = false, has_next_paragraph = false;
  for (int i = range.lines.begin; i < range.lines.end && !has_stopped; ++i) {
    const Line& line = range.At(i);
    const float offset = layout.StartOffset(line);
    // Hyphens at the line end show Latin text broken to fill its lines; more than one speaks for
    // justified text.
    hyphens += line.ends_with_hyphen && line.latin_only && line.end_indent < height;
    usual_indents += std::fabs(offset - 2 * height) < 0.5f;
    if (!(offset >= layout.next_plain_tolerance)) continue;
    // An offset between the two tolerances is too unclear to count as an indent, so the search
    // ends there. At a height of 10 that is 5.5 to 11, or 10.5 to 11 after an ordinary first-line
    // indent. The counts made so far are kept.
    has_stopped = offset <= layout.quote_tolerance;
    if (!has_stopped && indented++ == 0) first_indented = i;
    has_next_paragraph |= !has_stopped && first_indented == range.lines.begin && BeginsLikeFirst(layout, i);
  }
  // Exactly one line is set in, and it is neither the first nor the last: a new paragraph begins
  // inside the range.
  const bool has_one_inner_indent = !has_stopped && indented == 1 && first_indented != range.lines.begin &&
                                    first_indented != range.lines.end - 1;
  if (usual_indents > 1 || hyphens > 1 || has_one_inner_indent || has_next_paragraph)
    layout.may_align_end = false;
}

// References, of which all lines but the first are set in: those are as full as they can be. Where the last
// ones are full, too, the text looks centred, or aligned at its end.
bool HasHangingEntries(const ParagraphLayout& layout) {
  constexpr float kSamePlace = 0.15f;  // line heights
  const RangeFacts& range = layout.range;
  const float near = kSamePlace * layout.mean_height;
  float inner = kNaN;
  int entries = 0;
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    const Line& line = range.At(i);
    const float offset = layout.StartOffset(line);
    if (offset < near) {
      const Line* next = i + 1 < range.lines.end ? &range.At(i + 1) : nullptr;
      // An entry's first line must be filled and have a line set in below it, so the range cannot
      // end with a flush line.
      if (!next || layout.StartOffset(*next) < near || !IsFilled(layout, line, next)) return false;
      ++entries;
    } else if (entries == 0 || std::fabs(offset - inner) > near) {
      return false;
    }
    if (std::isnan(inner) && i + 1 < range.lines.end) inner = layout.StartOffset(range.At(i + 1));
  }
  // A single entry looks like any paragraph with a hanging indent, so two are required.
  return entries > 1;
}

}  // namespace

void AnalyseParagraphAlignment(ParagraphLayout& layout) {
  const int count = layout.range.Count();
  JudgeLines(layout);
  JudgeLoneLine(layout);
  if (count > 2 && layout.may_align_start) {
    const Boxes boxes(layout.range);
    // Breaks are judged first; only when they meet an indented line does the other test take over.
    if (!JudgeBreaks(layout, boxes)) JudgeIndentedLines(layout, boxes);
  }
  if (count == 2) JudgeTwoLines(layout);
  // Skipped when JudgeLines or JudgeBreaks has already ruled out the end.
  if (count > 2 && layout.may_align_end) JudgeEndAlignment(layout);
  // Runs for every count and leaves may_align_start as the earlier steps have set it.
  if (HasHangingEntries(layout)) layout.may_align_end = layout.may_be_centred = false;
}

}  // namespace layout
