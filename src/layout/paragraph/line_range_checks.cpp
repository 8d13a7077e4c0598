// What the recognisers ask a block about ranges of its lines: questions of CJXQDFLR_TextBlockProcessorState.
//
// They ask about every range of a segment, in the order of its first line. So an answer that holds for all
// longer ranges too is worked out once for each first line.

#include "layout/framework/characters/characters.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// In the full edition, the checks below don't take such a line for an empty one, nor for a change
// of colour.
bool IsUnderlineOnly(const Line& line) {
  return line.has_full_underline && line.is_rule_line && line.text.empty();
}

}  // namespace

// Each question has its own list, filled with kUnknown at first use and again when the number of
// lines has changed. Changes that keep the number leave old answers in place, so what a test reads
// must be settled before the first question.
int& CJXQDFLR_TextBlockProcessorState::Remembered(Answer answer, int line) const {
  std::vector<int>& all = answers_[answer];
  if (all.size() != lines.size()) all.assign(lines.size(), kUnknown);
  return all[line];
}

// The first line from `from` on that passes the test; the number of lines when none does.
template <class Test>
int CJXQDFLR_TextBlockProcessorState::NextWhere(Answer answer, int from, Test test) const {
  const int count = StateGetItemCount();
  int next = from;
  while (next < count && Remembered(answer, next) == kUnknown && !test(next)) ++next;
  const int found = next < count && Remembered(answer, next) != kUnknown ? Remembered(answer, next) : next;
  for (int i = from; i <= next && i < count; ++i) Remembered(answer, i) = found;
  return found;
}

// ---- Lines without text or content

bool CJXQDFLR_TextBlockProcessorState::AllLinesHaveText(CJXQDFLR_IntRange range) const {
  return NextWhere(kIsTextless, range.begin, [this](int i) { return lines[i]->has_no_text; }) >= range.end;
}

bool CJXQDFLR_TextBlockProcessorState::NoEmptyLineBeforeLast(CJXQDFLR_IntRange range) const {
  const auto is_empty = [this](int i) {
    return lines[i]->has_no_content && !(edition() == Edition::Full && IsUnderlineOnly(*lines[i]));
  };
  // The last line itself may be empty, so an empty line is allowed from range.end - 1 on.
  return NextWhere(kIsEmpty, range.begin, is_empty) >= range.end - 1;
}

bool CJXQDFLR_TextBlockProcessorState::HasBareLine(CJXQDFLR_IntRange range) const {
  // Here the last line counts, too. A formula is content, and so is a full underline in the full
  // edition, whether or not it is a rule line; hence a list of answers apart from kIsEmpty.
  const auto is_bare = [this](int i) {
    const bool is_underline = edition() == Edition::Full && lines[i]->has_full_underline;
    return lines[i]->has_no_content && !lines[i]->has_formula && !is_underline;
  };
  return NextWhere(kIsBare, range.begin, is_bare) < range.end;
}

// ---- Lines of a special kind

bool CJXQDFLR_TextBlockProcessorState::NoOperatorTail(CJXQDFLR_IntRange range) const {
  // Goes by column gaps: one line with such gaps makes this false.
  return NextWhere(kHasGaps, range.begin, [this](int i) { return lines[i]->has_column_gaps; }) >= range.end;
}

bool CJXQDFLR_TextBlockProcessorState::AnyLineHasMarkers(CJXQDFLR_IntRange range) const {
  return NextWhere(kHasLabels, range.begin, [this](int i) { return lines[i]->HasLabels(); }) < range.end;
}

bool CJXQDFLR_TextBlockProcessorState::MarkersOnlyOnFirstLine(CJXQDFLR_IntRange range) const {
  // Labels on the first line don't matter, so the search starts at the second. A single line
  // passes.
  return range.Length() < 2 || !AnyLineHasMarkers({range.begin + 1, range.end});
}

bool CJXQDFLR_TextBlockProcessorState::NoOutlineLines(CJXQDFLR_IntRange range, bool skip_flagged) const {
  // With skip_flagged, a line in the outline doesn't count if its element has the outline flag.
  // The same line can thus get two answers, which need separate lists.
  const auto is_in_outline = [&](int i) {
    const CJXQDFLR_StructureElement& line = *lines[i]->element;
    return line.GetOutlineLevel() > 0 && !(skip_flagged && line.marks.outline_flag != 0);
  };
  return NextWhere(skip_flagged ? kIsInOutlineUnflagged : kIsInOutline, range.begin, is_in_outline) >=
         range.end;
}

bool CJXQDFLR_TextBlockProcessorState::NoSpecialLines(CJXQDFLR_IntRange range) const {
  constexpr float kSmallPrint = 8;  // points
  constexpr size_t kShortNote = 8;
  const bool is_full = edition() == Edition::Full;
  if (range.Length() < 2) return true;
  // Fails for the whole block, so it is decided before any line is looked at, and it isn't stored.
  if (is_full && has_label_column && block_mean_line_height < kSmallPrint) return false;
  const auto is_special = [&](int i) {
    const Line& line = *lines[i];
    // ReadsOn(i) concerns line i and the one above it, hence the bounds at either end. A contact
    // line counts only where it stands for itself, not where a sentence runs into or out of it.
    const bool is_in_text = (i > 0 && ReadsOn(i)) || (i + 1 < StateGetItemCount() && ReadsOn(i + 1));
    return line.is_chinese_date || (line.is_contact_line && !is_in_text) ||
           (is_full && (line.is_spaced_number_row || line.is_order_note)) ||
           (line.is_bracket_enclosed && !line.latin_only && line.text.size() < kShortNote &&
            line.FirstChar() == u'【');
  };
  return NextWhere(kIsSpecial, range.begin, is_special) >= range.end;
}

bool CJXQDFLR_TextBlockProcessorState::MayAllBeListing(CJXQDFLR_IntRange range) const {
  constexpr size_t kShortNote = 5;
  // One such line rules out every range that holds it: a full stop at the end, for instance, or a
  // short line in brackets such as "[12]", which has fewer than five characters.
  const auto is_no_listing = [&](int i) {
    const Line& line = *lines[i];
    return line.is_emphasized || !line.is_ascii || !line.latin_only ||
           (line.is_bracket_enclosed && line.text.size() < kShortNote) || line.LastChar() == u'.';
  };
  return NextWhere(kIsNoListing, range.begin, is_no_listing) >= range.end;
}

bool CJXQDFLR_TextBlockProcessorState::HasColonLabelGap(CJXQDFLR_IntRange range) const {
  const auto has_colon_before = [this](const Line& line, const CJXQDFLR_FloatRange& gap) {
    // Where text runs left, a gap starts at its higher coordinate, and the sign turns the
    // comparison below around. Of the text elements that end before the gap, the last one in the
    // order of the content is kept.
    const float sign = frame.Sign(kLineStart), start = sign > 0 ? gap.lo : gap.hi;
    const CJXQDFLR_TextElement* last = nullptr;
    for (const CJXQDFLR_ContentElement* content : line.content().Elements()) {
      if (content->IsText() && (frame.Edge(BoxOf(*content), kLineEnd) - start) * sign <= 0)
        last = AsTextElement(content);
    }
    return last && IsOneOf(last->GetCharCodePoint(last->GetLastCharIndex()), U":：");
  };
  for (int i = range.begin; i < range.end; ++i) {
    // Lines that are no dialogue are passed over by the condition of this loop.
    for (int gap = 0; lines[i]->is_dialogue && gap < lines[i]->part_ranges.GapCount(); ++gap) {
      if (has_colon_before(*lines[i], lines[i]->part_ranges.GapAt(gap))) return true;
    }
  }
  return false;
}

// ---- Changes from line to line

bool CJXQDFLR_TextBlockProcessorState::SameRotation(CJXQDFLR_IntRange range) const {
  // A turn is noted at the lower of two lines, so the search begins at the second line of a range.
  // That also keeps i - 1 from falling below 0.
  const auto is_turned = [this](int i) {
    return lines[i]->element->GetOrientation().GetWritingDirection() !=
           lines[i - 1]->element->GetOrientation().GetWritingDirection();
  };
  return range.Length() < 2 || NextWhere(kIsTurned, range.begin + 1, is_turned) >= range.end;
}

bool CJXQDFLR_TextBlockProcessorState::LinesJoinAsParagraph(CJXQDFLR_IntRange range) const {
  constexpr int kFewWords = 5;  // in a line of an address, say
  // A change of colour parts two lines unless the text seems to run on: the upper line is full,
  // ends no sentence and has about the same size, or it ends with a separator of numbers.
  const auto changes_color = [this](int i) {
    const Line &above = *lines[i - 1], &line = *lines[i];
    if (line.is_bracketed_number_only || (edition() == Edition::Full && IsUnderlineOnly(line))) return false;
    // Sizes of 10 and 11 count as the same, for 1.2 is allowed; 10 and 12 don't. From a smaller
    // size of 12 on, a tenth of it is the larger allowance.
    const float same_size = std::max(1.2f, 0.1f * std::min(above.font_size, line.font_size));
    // In running text a long word, such as a coloured address, may have had no room above.
    const bool is_text = std::ranges::count(above.run_text, u' ') >= kFewWords;
    // The blank behind the upper line and before this one must stay below half a line height or,
    // in running text, below the room that this line would have needed above.
    const float room = std::max(0.5f * block_mean_line_height, is_text ? line.RoomNeededBehind(above) : 0);
    const bool fills_line = above.end_indent + line.start_indent < room && !above.ends_with_sentence_mark &&
                            FloatNearlyEqual(above.font_size, line.font_size, same_size);
    return !fills_line && !IsNumberSeparatorChar(above.LastChar()) && !line.same_color_as_previous;
  };
  return range.Length() < 2 || NextWhere(kChangesColor, range.begin + 1, changes_color) >= range.end;
}

// Gathers weights from the first line on, so the answer depends on where the walk starts, and one
// found from another line can't be taken over as in NextWhere. If the first line has no valid
// weights, there is nothing to compare, and the result is the same as for no change.
int CJXQDFLR_TextBlockProcessorState::FindChangeOfWeight(int first) const {
  constexpr int kClearlyApart = 100;
  CJXQDFLR_IntRange weights = lines[first]->font_weight_range;
  if (!weights.IsValid()) return StateGetItemCount();
  const int end = EndOfQuestions(first);
  for (int i = first + 1; i < end; ++i) {
    const Line &above = *lines[i - 1], &line = *lines[i];
    // Lines that share the style or read on belong together whatever their weight, so theirs is
    // added to what later lines may have.
    if (line.same_style_as_previous || ReadsOn(i)) {
      weights.Union(line.font_weight_range);
      continue;
    }
    // The second line of a contents entry, which begins with the leaders, is skipped: its weight
    // neither parts the lines nor joins the gathered ones.
    const bool is_wrapped_entry =
        line.has_leader && line.is_contents_entry && line.has_leading_leaders && !above.is_contents_entry;
    if (!line.font_weight_range.IsValid() || is_wrapped_entry) continue;
    // For weights that lie apart, the intersection begins above its end, and the difference is the
    // distance: weights up to 400 and from 700 on are 300 apart, which parts the lines. Below a
    // distance of 100, only the end of a sentence above does.
    const CJXQDFLR_IntRange common = weights.Intersection(line.font_weight_range);
    if (common.HasLength()) {
      const bool changes_slant = !above.italic_range.Intersects(line.italic_range);
      const float short_line = (above.ends_with_sentence_mark ? 3 : 10) * block_mean_line_height;
      if (edition() == Edition::Full && changes_slant && above.end_indent > short_line) return i;
      weights.Union(line.font_weight_range);
    } else if (common.begin - common.end >= kClearlyApart ||
               IsOneOf(above.LastChar(), above.latin_only ? U".?" : U"。？")) {
      return i;
    }
  }
  return StateGetItemCount();
}

bool CJXQDFLR_TextBlockProcessorState::FontWeightContinuous(CJXQDFLR_IntRange range) const {
  if (range.Length() < 2) return true;
  // All ranges with the same first line share one search, as only the comparison with their end
  // differs.
  int& end = Remembered(kChangesWeight, range.begin);
  if (end == kUnknown) end = FindChangeOfWeight(range.begin);
  return end >= range.end;
}

// The lower of the first two lines that overlap, from `first` on.
int CJXQDFLR_TextBlockProcessorState::FindOverlap(int first) const {
  if (const int known = Remembered(kOverlaps, first); known != kUnknown) return known;
  constexpr float kMostOfLine = 0.7f;
  const int end = EndOfQuestions(first);
  const auto across = [this](int i) { return frame.Across(lines[i]->upright_box); };
  for (int i = end - 1; i >= first; --i) {
    int& found = Remembered(kOverlaps, i);
    if (found != kUnknown) continue;
    found = i + 1 < end ? Remembered(kOverlaps, i + 1) : StateGetItemCount();
    const CJXQDFLR_FloatRange line = across(i);
    // A line without height can't be compared and counts as overlapping the next one.
    if (!line.HasLength()) found = i + 1;
    for (int k = i + 1; k < std::min(found, end); ++k) {
      const CJXQDFLR_FloatRange other = across(k);
      const float common = line.Intersection(other).Length();
      if (!other.HasLength() || common > kMostOfLine * std::min(line.Length(), other.Length())) found = k;
    }
  }
  return Remembered(kOverlaps, first);
}

bool CJXQDFLR_TextBlockProcessorState::LinesDoNotOverlap(CJXQDFLR_IntRange range) const {
  return range.Length() < 2 || FindOverlap(range.begin) >= range.end;
}

// ---- Sizes and indents

float CJXQDFLR_TextBlockProcessorState::SmallestLineHeight(CJXQDFLR_IntRange range) const {
  float smallest = kNaN;
  for (int i = range.begin; i < range.end; ++i) {
    // Written as a negation so that the first height replaces NaN. An empty range gives NaN.
    if (!(lines[i]->line_height > smallest)) smallest = lines[i]->line_height;
  }
  return smallest;
}

bool CJXQDFLR_TextBlockProcessorState::FirstLineLeftmost(CJXQDFLR_IntRange range) const {
  const Line& first = *lines[range.begin];
  if (range.Length() == 2) {
    // A numbered entry that goes on on a line with dots and the page number.
    const Line& second = *lines[range.begin + 1];
    // The second line may then start left of the first, but less than its font size from the start
    // of the block.
    if (first.HasLabels() && !first.is_contents_entry && !first.has_leader && !second.HasLabels() &&
        second.is_contents_entry && second.has_leader && second.font_size > second.start_indent) {
      return true;
    }
  }
  for (int i = range.begin; i < range.end; ++i) {
    // Needs the levels set by ClusterLineStarts, which count up from the line start. An equal
    // level is allowed.
    if (lines[i]->indent_level < first.indent_level) return false;
  }
  return true;
}

bool CJXQDFLR_TextBlockProcessorState::LineHeightsUniform(CJXQDFLR_IntRange range) const {
  float lowest = kNaN, highest = kNaN, smallest = kNaN, largest = kNaN;
  for (int i = range.begin; i < range.end; ++i) {
    const Line& line = *lines[i];
    // Comparisons with NaN are false, so the first line sets all four values.
    if (!(lowest <= line.line_height)) lowest = line.line_height;
    if (!(highest >= line.line_height)) highest = line.line_height;
    if (!(smallest <= line.font_size)) smallest = line.font_size;
    if (!(largest >= line.font_size)) largest = line.font_size;
  }
  // Sizes may differ less than heights, unless heights and sizes are the same numbers. Sizes of 10
  // and 16 have a ratio of 1.6 and fail with heights of 12 and 19, but pass with heights of 10 and
  // 16.
  const bool are_same = FloatNearlyEqual(smallest, lowest) && FloatNearlyEqual(largest, highest);
  return !(FloatRatioMaxOverMin(lowest, highest) > 2) &&
         !(FloatRatioMaxOverMin(smallest, largest) > (are_same ? 2 : 1.57f));
}

std::optional<int> StatisticLineFirstPositive(const LineHead& line) {
  for (const LineLabel& label : line.labels) {
    // Labels without a positive ordinal are passed over, and a line with no other labels gives
    // nothing.
    if (label.ordinal_label > 0) return label.ordinal_label;
  }
  return std::nullopt;
}

// ---- Spacing

namespace {

bool HasPageNumber(const Line& line) { return line.is_contents_entry || line.is_known_contents_entry; }

// How wide a gap may be, in mean line heights.
float WidestGap(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange range, int index,
                float mean_gap, float height) {
  // Later limits replace earlier ones. A range that stands wide as a whole gets 2, but one of two
  // lines only 1.72, as its mean is that single gap and can't vouch for itself. A wrapped line
  // gets 2 in any case.
  const Line &above = *block.lines[index - 1], &line = *block.lines[index];
  float widest = (line.has_leading_leaders || line.has_leader) && line.is_contents_entry ? 1.7f : 1.6f;
  if (mean_gap > 1.9f * height) widest = 2;
  if (range.Length() == 2 && mean_gap > 1.6f * height) widest = 1.72f;
  return above.IsWrappedBefore(line) ? 2 : widest;
}

// A short line between two long ones.
bool IsShortBetweenLong(const ReadingFrame& frame, const Line& above, const Line& line, const Line& next,
                        float height) {
  // With 400 as the width of all three lines, both neighbours must be longer than 320 and the
  // middle one must leave over 200 free at its end. The last condition keeps out narrow columns,
  // here with lines of about 38 or higher.
  const CJXQDFLR_FloatRange all = frame.Along(above.bbox.United(line.bbox).United(next.bbox));
  const auto is_long = [&](const Line& other) {
    return frame.Along(other.bbox).Length() > 0.8f * all.Length();
  };
  const float room =
      frame.Sign(kLineStart) > 0 ? all.hi - frame.Along(line.bbox).hi : frame.Along(line.bbox).lo - all.lo;
  return is_long(above) && room > 0.5f * all.Length() && is_long(next) && all.Length() > 10.5f * height;
}

}  // namespace

// Tests the gaps within the range against their mean, then the first of them against the lines
// above, and at last whether the last line stands closer to the line below the range. Most of the
// code after that lists cases in which this closeness is no reason to part them.
bool CJXQDFLR_TextBlockProcessorState::SpacingConsistent(CJXQDFLR_IntRange range) const {
  constexpr float kEven = 0.05f;  // of the line height
  if (range.Length() < 2) return true;
  const float height = MeanLineHeight(range), mean_gap = std::max(MeanLineGap(range), 0.0f);
  // A line of low letters has more white above it, though the lines stand evenly.
  const auto stands_evenly = [&](int i) {
    // Two distances are needed, so this can hold only from the third line on. With a line height
    // of 12 they may differ by less than 0.6.
    return i - 1 > range.begin && std::fabs(BaselineDistance(i) - BaselineDistance(i - 1)) < kEven * height;
  };
  // Declared outside the loop because the tests on the next line need the gap above the last line.
  float gap = 0;
  for (int i = range.begin + 1; i < range.end; ++i) {
    gap = std::max(LineGapBefore(i), 0.0f);
    const float white = stands_evenly(i) ? std::min(gap, mean_gap) : gap;
    // With a height of 12 and a mean of 5, a gap of 8 fails, being 3 wider where 2.76 is allowed.
    // Up to a mean of 3.5 points, only the limit from WidestGap applies.
    if ((white - mean_gap > 0.23f * height && mean_gap > 3.5f) ||
        white > WidestGap(*this, range, i, mean_gap, height) * height) {
      return false;
    }
  }

  // The lines above it.
  if (range.begin - 3 > segment_lines.begin) {
    // A gap below the first line that is far wider than those of the three lines before the range
    // suggests that its lines don't belong together.
    const float before = std::max(MeanLineGap({range.begin - 3, range.begin}), 0.0f);
    if (LineGapBefore(range.begin + 1) - before > 0.9f * height) return false;
  }

  // The line below it may belong to the last one rather than that to the line above.
  if (range.end >= segment_lines.end || range.end >= StateGetItemCount()) return true;
  const float next_gap = LineGapBefore(range.end);
  // Passes unless the last line is clearly nearer to the next. With a height of 12, gaps of 8
  // above and 4 below go on to the cases that follow: 4 is more than 2.4, and 8 is at least 3.
  if (!(gap - next_gap > 0.2f * height) || gap < std::min(0.4f * height, 3.0f)) return true;
  const Line &above = *lines[range.end - 2], &last = *lines[range.end - 1], &next = *lines[range.end];
  // The next line reaches into the last one, but in another style and colour, so its closeness
  // ties nothing together.
  if (next_gap < -0.5f && !next.same_style_as_previous && !next.same_color_as_previous) return true;
  // A larger, labelled line below an entry with a page number begins something new.
  if (edition() == Edition::Full && next.font_size > 1.3f * last.font_size && next.HasLabels() &&
      HasPageNumber(last)) {
    return true;
  }
  // Baselines tell more than white: if they stand evenly, the narrower gap comes only from the
  // shapes of the letters. Two contents entries may differ by 0.2 of the height, other lines by
  // 0.05.
  const float step = std::fabs(BaselineDistance(range.end)) - std::fabs(BaselineDistance(range.end - 1));
  if (HasPageNumber(next) && HasPageNumber(last)) {
    if (std::fabs(step) <= 0.2f * height) return true;
  } else if (std::fabs(step) <= kEven * height && (!above.HasLabels() || !above.HasRoomFor(last))) {
    return true;  // no short items below each other, of which the second shows no label
  }
  // One or two characters below a full line are its remainder and stay with it, however near the
  // next line is.
  if (above.end_indent + last.start_indent < 0.5f * height && last.run_text.size() < 3) return true;
  // The two cases left excuse only a gap smaller than a line height.
  if (!(height > gap)) return false;
  return IsShortBetweenLong(frame, above, last, next, height) ||
         (lines[range.begin]->HasLabels() && next.HasLabels());
}

}  // namespace layout
