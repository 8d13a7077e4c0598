/*
 * Tries several ways to cut a range of lines into paragraphs and returns the record with the best
 * score, or an empty reference when none holds. For each alignment that the layout allows, one or
 * more rules list the lines that begin a paragraph. Candidates::Add turns these starts into ends,
 * drops cuts whose breaks or gaps make no sense, and rates the others by the evidence of their
 * paragraphs. The rules share the offsets and tolerances of one ParagraphLayout and don't change
 * it. The order of the attempts matters, since on an equal score the earlier one usually stays.
 */
#include "layout/paragraph/running_text/paragraph_cuts.h"

#include <optional>

#include "layout/framework/characters/characters.h"
#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// The lines that begin a paragraph, the first of the range excepted. Nothing when the rule does not fit.
using Starts = std::optional<std::vector<int>>;

// Without a sign, so a line that sticks out is as far away as one that is set in. Rules that must
// tell the two apart use StartOffset itself.
float StartDistance(const ParagraphLayout& layout, const Line& line) {
  return std::fabs(layout.StartOffset(line));
}
float EndDistance(const ParagraphLayout& layout, const Line& line) {
  return std::fabs(layout.EndOffset(line));
}
// Positive when there is more white at the start: offsets of 30 and 10 give 20. Equal white at
// both ends cancels out, however short the line.
float OffCentre(const ParagraphLayout& layout, const Line& line) {
  return layout.StartOffset(line) - layout.EndOffset(line);
}

// Calls the test with each line and the one above it, unless the line is known to read on. The
// indices come out in ascending order, which HasWrongBreak and ParagraphSplitValid rely on.
template <class Test>
std::vector<int> StartsWhere(const RangeFacts& range, Test begins_paragraph) {
  std::vector<int> starts;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    if (!range.block.ReadsOn(i) && begins_paragraph(range.At(i - 1), range.At(i))) starts.push_back(i);
  }
  return starts;
}

bool EndsSentenceOrLabel(char16_t c) { return IsOneOf(c, U".”。") || IsColonChar(c); }

// ---- Lines that are aligned at their start

// Nobody indents a paragraph that far: a figure stands there.
bool IsBesideFigure(const ParagraphLayout& layout, const Line& line) {
  constexpr float kFarIn = 6;  // line heights
  return StartDistance(layout, line) > kFarIn * layout.mean_height;
}

// Every first line sticks out. The others are indented by no more than a label takes up.
Starts HangingParagraphs(const ParagraphLayout& layout) {
  const RangeFacts& range = layout.range;
  const ReadingFrame& frame = range.block.frame;
  const float height = layout.mean_height;
  // The empty braces mean that the rule does not fit. That differs from an empty list, which Add
  // takes for a range that is one single paragraph.
  if (!(StartDistance(layout, range.First()) < layout.Tolerance(range.First()))) return {};

  CJXQDFLR_Rect box;
  for (const Line& line : range.Lines()) box.Union(line.bbox);
  // The insets of the box around the whole range. Taking them off below leaves the white within
  // the range, without what separates it from the edges of the block.
  const float start = frame.Inset(box, range.block.block_rect, kLineStart);
  const float end = frame.Inset(box, range.block.block_rect, kLineEnd);

  // True when no line has an ordinary indent: each is at the edge or very far in. Then a return to
  // the edge may just mean that the figure has ended.
  const bool is_beside_figure = std::ranges::all_of(range.Lines(), [&](const Line& line) {
    return StartDistance(layout, line) < layout.Tolerance(line) || IsBesideFigure(layout, line);
  });

  std::vector<int> starts;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const Line& line = range.At(i);
    if (StartDistance(layout, line) < layout.Tolerance(line)) {
      // Below a figure, a line at the edge that reads on continues its paragraph. Without figures,
      // being at the edge is enough to begin one.
      if (!(is_beside_figure && range.block.ReadsOn(i))) starts.push_back(i);
      continue;
    }
    // A line of the label's text must be set in by more than the least white at the end of the
    // range. Otherwise the rule is dropped for the whole range, not just for this line.
    if (!(line.start_indent - start > layout.min_end_indent - end)) return {};
    const bool is_centred = std::fabs(line.start_indent - line.end_indent) < 1.5f * height;
    const bool may_be_formula = range.Count() == 2 || range.At(i - 1).ends_with_colon;
    // Below a colon, or as the second of two lines, centred text far in may be a formula. With a
    // height of 10, indents of 60 and 50 end the attempt: 60 is above 35, and they differ by less
    // than 15.
    if (may_be_formula && line.start_indent > 3.5f * height && is_centred) return {};
    // An indent close to the least white at the end suggests centring. With a tolerance of 2, a
    // distance of 60 from the edge, an indent of 60 and a least end indent of 45, both limits, 45
    // and 50, are passed.
    if (StartDistance(layout, line) > 3 * std::fabs(line.start_indent - layout.min_end_indent) &&
        StartDistance(layout, line) > 25 * layout.Tolerance(line)) {
      return {};
    }
  }
  return starts;
}

// Every first line is indented.
Starts IndentedParagraphs(const ParagraphLayout& layout) {
  const Line& first = layout.range.First();
  // The first line must show the indent itself, else nothing tells what a new paragraph looks like
  // here.
  if (!(StartDistance(layout, first) > layout.Tolerance(first))) return {};
  return StartsWhere(layout.range, [&](const Line& above, const Line& line) {
    // Beside a figure even the lines within a paragraph are far in. If the line above had no room
    // for the next word, the text just wraps there, and its indent says nothing.
    const bool goes_on = IsBesideFigure(layout, above) && IsBesideFigure(layout, line) &&
                         EndDistance(layout, above) < line.first_token_length + layout.quote_tolerance;
    return !goes_on && StartDistance(layout, line) > layout.NextTolerance(line);
  });
}

// All lines start at one place. A paragraph ends where the next word would still have had room, with the
// blank before it.
Starts LineEndParagraphs(const ParagraphLayout& layout) {
  // In font sizes. A fullwidth mark takes a whole place, of which it fills less than half.
  constexpr float kBlank = 0.3f, kRestOfMark = 0.5f;
  const bool is_full = layout.range.edition() == Edition::Full;
  return StartsWhere(layout.range, [&](const Line& above, const Line& line) {
    const float room = EndDistance(layout, above);
    const float blank = (IsOneOf(above.LastChar(), U"。，、") ? kRestOfMark : kBlank) * above.font_size;
    const auto ends_sentence = [&] { return EndsSentenceOrLabel(above.LastChar()); };
    // With a blank of 3 and a quote tolerance of 12, a word of 30 needs more than 42 to count at
    // once. With a room of 40 it counts only if the line above ends a sentence or a label.
    const auto has_room = [&](float word) {
      return word + blank < room && (word + layout.quote_tolerance < room || ends_sentence());
    };
    // A dash, or a lead or label that would have needed the whole room, explains the early end of
    // the line above, so no paragraph begins. The comparisons are negated so that a width of NaN
    // does not hold one back.
    if (has_room(line.first_token_length) && !line.starts_with_double_dash &&
        !(is_full && IsNumberSeparatorChar(above.LastChar())) && !(line.dot_line_first_word_length >= room) &&
        !(line.lead_label_width >= room)) {
      return true;
    }
    // Where even the longest line leaves much white at its end, room says little, and a change of
    // two in font size may begin a paragraph. The lite edition also wants the line above to end a
    // sentence or label.
    return std::fabs(above.font_size - line.font_size) >= 2 &&
           layout.min_end_indent > 4.5f * layout.mean_height && (is_full || ends_sentence());
  });
}

// ---- Lines that are aligned at their end

// Lines that start further in, so far that the next word would have had room before them.
std::vector<CJXQDFLR_IntRange> IndentedRuns(const ParagraphLayout& layout) {
  const RangeFacts& range = layout.range;
  std::vector<CJXQDFLR_IntRange> runs;
  for (int i = range.lines.begin; i < range.lines.end; ++i) {
    const Line& line = range.At(i);
    // The last line has no next word, so passing the tolerance is enough for it.
    const float next_word = i + 1 < range.lines.end ? range.At(i + 1).first_token_length : 0;
    if (!(layout.StartOffset(line) > layout.Tolerance(line) + next_word)) continue;
    if (!runs.empty() && runs.back().end == i) {
      ++runs.back().end;
    } else {
      runs.push_back({i, i + 1});
    }
  }
  return runs;
}

// Each line of a run, and the one below it, begins a paragraph.
std::vector<int> RunBoundaryParagraphs(const std::vector<CJXQDFLR_IntRange>& runs) {
  std::vector<int> starts;
  for (const CJXQDFLR_IntRange& run : runs) {
    // The first line of a run is left out, as it still closes the paragraph above: {3, 5} gives 4
    // and 5. For a run at the end of the range, the last entry is the end of the range, and Add
    // then appends no other.
    for (int i = run.begin + 1; i <= run.end; ++i) starts.push_back(i);
  }
  return starts;
}

// Each line outside the runs begins one too, and within a run each whose first word had room above.
std::vector<int> LinesBetweenRuns(const ParagraphLayout& layout, const std::vector<CJXQDFLR_IntRange>& runs,
                                  float first_indent) {
  const RangeFacts& range = layout.range;
  std::vector<int> starts;
  int next = range.lines.begin + 1;
  for (const CJXQDFLR_IntRange& run : runs) {
    for (; next <= run.begin; ++next) starts.push_back(next);
    for (int i = run.begin + 1; i < run.end; ++i) {
      if (range.At(i).first_token_length < range.At(i - 1).start_indent - first_indent) starts.push_back(i);
    }
    next = run.end;
  }
  for (; next < range.lines.end; ++next) starts.push_back(next);
  return starts;
}

std::vector<int> RunLineParagraphs(const RangeFacts& range, const std::vector<CJXQDFLR_IntRange>& runs) {
  std::vector<int> starts;
  for (const CJXQDFLR_IntRange& run : runs) {
    // A run of one line begins a paragraph, a longer one from its second line on: {3, 5} and {7,
    // 8} give 4 and 7. The first line of the range is left out, as it begins one anyway.
    if (run.Length() == 1 && run.begin != range.lines.begin) starts.push_back(run.begin);
    for (int i = run.begin + 1; i < run.end; ++i) starts.push_back(i);
  }
  return starts;
}

// ---- Centred lines

// A line that is off centre begins a paragraph.
Starts SymmetricParagraphs(const ParagraphLayout& layout) {
  const Line& first = layout.range.First();
  if (!(std::fabs(OffCentre(layout, first)) < layout.Tolerance(first))) return {};
  return StartsWhere(layout.range, [&](const Line&, const Line& line) {
    // An underlined line gets twice the tolerance. One that ends with a comma or begins with a
    // double dash may be off centre without beginning a paragraph.
    const float tolerance = layout.Tolerance(line) * (line.has_full_underline ? 2 : 1);
    return std::fabs(OffCentre(layout, line)) >= tolerance && !IsOneOf(line.LastChar(), U",，") &&
           !line.starts_with_double_dash;
  });
}

Starts OffsetParagraphs(const ParagraphLayout& layout) {
  const Line& first = layout.range.First();
  // The counterpart of SymmetricParagraphs: here the first line itself has more white at its
  // start, and later lines that do the same begin paragraphs. A line shifted the other way does
  // not count.
  if (!(OffCentre(layout, first) > layout.Tolerance(first))) return {};
  return StartsWhere(layout.range, [&](const Line& above, const Line& line) {
    return OffCentre(layout, line) > layout.Tolerance(line) ||
           std::fabs(above.font_size - line.font_size) >= 0.5f;
  });
}

Starts SymmetryBreakParagraphs(const ParagraphLayout& layout) {
  return StartsWhere(layout.range, [&](const Line& above, const Line& line) {
    // Looks at the line above, not at the new one: a word of 40 begins a paragraph when that line
    // is more than 26 off centre. The rule has no condition on the first line, so it fits every
    // range.
    return std::fabs(OffCentre(layout, above)) > 0.65f * line.first_token_length ||
           std::fabs(above.font_size - line.font_size) >= 0.5f;
  });
}

// ---- Whether the paragraphs make sense

// Which breaks within paragraphs, or between them, speak against a way to cut them.
enum class BreakTest : uint8_t { kForStartAligned, kForCentred, kNone };

// The first line of a paragraph: centred text has as much white at its end.
bool IsSetInBelowSentence(const ParagraphLayout& layout, const LineBreak& b) {
  return b.above.ends_with_sentence_mark && StartDistance(layout, b.line) > layout.NextTolerance(b.line) &&
         EndDistance(layout, b.line) < layout.Tolerance(b.line);
}

bool IsWrongForCentred(const ParagraphLayout& layout, const LineBreak& b, bool begins_paragraph) {
  const RangeFacts& range = layout.range;
  const Line &above = b.above, &line = b.line;
  const float word = line.first_token_length;
  const float block = range.block.LengthOfBlock();
  const float off_centre = StartDistance(layout, above) - EndDistance(layout, above);
  // Within a paragraph, the line above may be off centre by at most 0.85 of the next word, 34 for
  // a word of 40. The tests after this one also hold for breaks between paragraphs.
  if (!begins_paragraph && (std::fabs(off_centre) > 0.85f * word || IsSetInBelowSentence(layout, b)))
    return true;
  if (std::fabs(above.font_size - line.font_size) > 2.5f && std::min(above.font_size, line.font_size) < 16)
    return true;
  if (b.index == range.lines.end - 1 && range.Count() > 2) {
    // A closing mark leaves white of its own, so half a line height is taken off: with a height of
    // 20, a start of 50 and an end of 60 count as even.
    const float end = EndDistance(layout, line) - (line.ends_with_sentence_mark ? line.line_height / 2 : 0);
    if (std::fabs(StartDistance(layout, line) - end) > 0.72f * word) return true;
  }
  // In a block of 400, a line over 380 below one under 200 of the same size does not look centred,
  // even where a new paragraph begins.
  return b.Length() > 0.95f * block && b.LengthAbove() < 0.5f * block &&
         FloatNearlyEqual(above.font_size, line.font_size);
}

// The next word had room, and yet the paragraph goes on.
bool IsWrongForStartAligned(const ParagraphLayout& layout, const LineBreak& b, bool begins_paragraph) {
  const bool is_full = layout.range.edition() == Edition::Full;
  const Line& line = b.line;
  const float room = EndDistance(layout, b.above);
  if (begins_paragraph || (is_full && !line.latin_only)) return false;
  // The same exceptions as in LineEndParagraphs. If they drift apart, a cut made there can be
  // refused here for a break that the rule left out on purpose.
  return line.first_token_length + layout.quote_tolerance < room && !line.starts_with_double_dash &&
         !(is_full && IsNumberSeparatorChar(b.last)) && !(line.lead_label_width >= room) &&
         !(line.dot_line_first_word_length >= room);
}

bool HasWrongBreak(const ParagraphLayout& layout, const std::vector<int>& ends, BreakTest test) {
  if (test == BreakTest::kNone) return false;
  // Both the ends and the lines ascend, so one pass with a moving iterator finds the cuts. The
  // last entry is the end of the range, which the loop does not reach.
  auto next_start = ends.begin();
  for (int i = layout.range.lines.begin + 1; i < layout.range.lines.end; ++i) {
    while (next_start != ends.end() && *next_start < i) ++next_start;
    const bool begins_paragraph = next_start != ends.end() && *next_start == i;
    // A line that is known to read on needs no test as long as the cut agrees. If a paragraph
    // begins there all the same, the break is tested.
    if (layout.range.block.ReadsOn(i) && !begins_paragraph) continue;
    const LineBreak b(layout.range.block, i);
    if (test == BreakTest::kForCentred ? IsWrongForCentred(layout, b, begins_paragraph)
                                       : IsWrongForStartAligned(layout, b, begins_paragraph)) {
      return true;
    }
  }
  return false;
}

// The ends must ascend and close with the end of the range. Besides the single breaks it compares
// the gaps between paragraphs, which should be about equal and not too wide.
bool ParagraphSplitValid(const ParagraphLayout& layout, const std::vector<int>& ends, BreakTest test) {
  const RangeFacts& range = layout.range;
  if (HasWrongBreak(layout, ends, test)) return false;
  int begin = range.lines.begin;
  float largest = kNaN, smallest = kNaN;  // gaps between the paragraphs
  for (const int end : ends) {
    if (!ParagraphNoTabBreak(range.block, {begin, end})) return false;
    if (begin != range.lines.begin) {
      const float gap = range.block.LineGapBefore(begin);
      // Any comparison with NaN is false, so the negated form lets the first gap set both values.
      if (!(largest >= gap)) largest = gap;
      if (!(smallest <= gap)) smallest = gap;
    }
    begin = end;
  }
  if (ends.size() < 2) return true;
  const float widest = std::max(largest, 0.0f);
  // With a mean height of 12, gaps of 5 and 10 pass: they differ by no more than 6, and 10 is
  // within 24. Gaps of 3 and 10 differ by 7 and don't. Overlapping lines count as a gap of 0.
  return widest - std::max(smallest, 0.0f) <= layout.mean_height / 2 && widest <= 2 * layout.mean_height;
}

// ---- Records

// From the first to the last line of a stretch, all lines are full. Paragraphs of one or two lines say
// little: they are judged together with the next.
bool IsJustifiedLayout(const ParagraphLayout& layout, const std::vector<int>& ends) {
  const RangeFacts& range = layout.range;
  int begin = range.lines.begin;
  for (const int end : ends) {
    if (end - begin < 3) continue;
    for (int i = begin; i < end; ++i) {
      const Line& line = range.At(i);
      const float tolerance = layout.Tolerance(line);
      // The last line of a stretch may end early and its first may be set in. The lines between
      // must reach both edges.
      if (i < end - 1 && !(layout.EndOffset(line) <= tolerance)) return false;
      if (i > begin && !(layout.StartOffset(line) <= tolerance)) return false;
    }
    begin = end;
  }
  // False if no stretch of three lines came about. Short paragraphs after the last stretch are not
  // judged.
  return begin != range.lines.begin;
}

// Unscoped, so that the values can be stored as plain numbers. These go into CombineEvidenceScore,
// so a new or moved name changes what the others count.
enum Evidence { kTorn, kLoneLine, kIrregular, kUnfinished, kFinishedLine, kShortParagraph, kParagraph };

// Whether the first line stands where the alignment of the record puts it. It reads the alignment
// and indent position, so Add must fill these in before it asks for the evidence.
bool IsFirstParagraphRegular(const ParagraphLayout& layout, const CJXQDFLR_TBPParagraphRecord& record) {
  const RangeFacts& range = layout.range;
  const Line& first = range.First();
  switch (record.alignment) {
    case LineAlignment::kStart:
      return layout.quote_tolerance > std::fabs(first.start_indent - record.indent_position);
    case LineAlignment::kCentre:
      return layout.quote_tolerance + layout.min_start_indent > first.start_indent - first.end_indent;
    case LineAlignment::kEnd: {
      const float indent = first.start_indent - record.indent_position;
      // The indent may be no wider than the first word below, which else would have had room. This
      // reads the second line of the range; ParagraphEvidence deals with a first paragraph of one
      // line before it gets here.
      return indent >= 0 && range.At(range.lines.begin + 1).first_token_length >= indent;
    }
    case LineAlignment::kJustified:
      return range.Count() >= 3 && IsJustifiedLayout(layout, {range.lines.end});
    case LineAlignment::kNone:
      break;
  }
  return false;
}

std::vector<int> ParagraphEvidence(const ParagraphLayout& layout, const CJXQDFLR_TBPParagraphRecord& record) {
  std::vector<int> levels;
  levels.reserve(record.paragraph_ends.size());
  int begin = record.lines.begin;
  for (const int end : record.paragraph_ends) {
    // Must be read before begin moves on to the next paragraph.
    const bool is_first = begin == record.lines.begin;
    const bool is_finished = layout.range.At(end - 1).ends_with_sentence_mark;
    const int count = end - begin;
    begin = end;
    int level = count < 3 ? kShortParagraph : kParagraph;
    if (is_first) {
      // The first paragraph may have begun before the range, so it has to pass more tests, and the
      // first that fails sets its level. Finished paragraphs of one, three and two lines give
      // kLoneLine, kParagraph and kShortParagraph.
      if (count == 1) {
        level = kLoneLine;
      } else if (layout.range.lines.begin > 0 && layout.range.block.ReadsOn(layout.range.lines.begin)) {
        level = kTorn;
      } else if (!is_finished) {
        level = kLoneLine;
      } else if (!IsFirstParagraphRegular(layout, record)) {
        level = kIrregular;
      }
    } else if (count == 1) {
      level = is_finished ? kFinishedLine : kLoneLine;
    } else if (!is_finished) {
      level = kUnfinished;
    }
    levels.push_back(level);
  }
  return levels;
}

// Of the ways to cut the range, keeps the one with the best score.
class Candidates {
 public:
  Candidates(const ParagraphLayout& layout, CJXQDFLR_TBPSubProcessor& creator)
      : layout_(layout), creator_(creator) {}

  // False when the rule did not fit, or its paragraphs make no sense.
  bool Add(LineAlignment alignment, BreakTest test, float indent_position, Starts starts) {
    if (!starts) return false;
    std::vector<int> ends = std::move(*starts);
    // The start of one paragraph is the end of the one before. In a range from 0 to 6, starts of 2
    // and 5 become ends of 2, 5 and 6. The check avoids an empty last paragraph when a rule has
    // already named the end.
    if (ends.empty() || ends.back() < layout_.range.lines.end) ends.push_back(layout_.range.lines.end);
    if (!ParagraphSplitValid(layout_, ends, test)) return false;

    const auto record = MakeCounted<CJXQDFLR_TBPParagraphRecord>(creator_, layout_.range.lines);
    // Full lines at both edges replace the alignment that the rule was tried for, and the evidence
    // is then judged by the new one.
    record->alignment = IsJustifiedLayout(layout_, ends) ? LineAlignment::kJustified : alignment;
    record->paragraph_ends = std::move(ends);
    record->indent_position = indent_position;
    record->start_edge = layout_.start_edge;
    record->end_edge = layout_.end_edge;
    record->evidence = ParagraphEvidence(layout_, *record);
    record->score = CombineEvidenceScore(record->evidence, layout_.range.Count(),
                                         layout_.range.block.StateGetItemCount());
    // An equal score does not replace the earlier record, so the order of the calls settles ties.
    // The test for an empty best_ comes first because IsAsGoodByItself reads its score.
    if (!best_ || record->score > best_->score || IsAsGoodByItself(*record)) best_ = record;
    return true;
  }

  const ParagraphRecordRef& best() const { return best_; }

 private:
  // Centred lines, each a paragraph, win against an equal score; and with two lines or more against any.
  bool IsAsGoodByItself(const CJXQDFLR_TBPParagraphRecord& record) const {
    constexpr float kFarIn = 3.5f;
    // Several paragraphs of one line can come out as justified, because IsJustifiedLayout judges
    // short ones together. So that alignment is accepted too.
    const bool is_centred =
        record.alignment == LineAlignment::kCentre || record.alignment == LineAlignment::kJustified;
    const size_t count = record.paragraph_ends.size();
    return is_centred && count == static_cast<size_t>(record.lines.Length()) &&
           record.indent_position > kFarIn * layout_.mean_height &&
           (count > 1 || FloatNearlyEqual(record.score, best_->score));
  }

  const ParagraphLayout& layout_;
  CJXQDFLR_TBPSubProcessor& creator_;
  ParagraphRecordRef best_;
};

void AddStartAligned(const ParagraphLayout& layout, Candidates& candidates) {
  constexpr auto kAlignment = LineAlignment::kStart;
  constexpr auto kTest = BreakTest::kForStartAligned;
  for (const Line& line : layout.range.Lines()) {
    // The first line away from the edge supplies the indent and ends the search. Line ends are
    // consulted only when no line stands out, since an indent is the clearer sign.
    if (!(StartDistance(layout, line) > layout.NextTolerance(line))) continue;
    candidates.Add(kAlignment, kTest, line.start_indent, HangingParagraphs(layout));
    candidates.Add(kAlignment, kTest, line.start_indent, IndentedParagraphs(layout));
    return;
  }
  candidates.Add(kAlignment, kTest, layout.min_start_indent, LineEndParagraphs(layout));
}

void AddEndAligned(const ParagraphLayout& layout, Candidates& candidates) {
  constexpr auto kAlignment = LineAlignment::kEnd;
  const RangeFacts& range = layout.range;
  const std::vector<CJXQDFLR_IntRange> runs = IndentedRuns(layout);
  // When every line is set in, none marks the edge that the runs are measured against, so no cut
  // is offered.
  if (runs.size() == 1 && runs.front() == range.lines) return;
  float first_indent = kNaN;
  for (const CJXQDFLR_IntRange& run : runs) {
    for (int i = run.begin; i < run.end; ++i) {
      const float offset = layout.StartOffset(range.At(i));
      // Finds the smallest offset in the runs; the negated comparison lets the first one replace
      // NaN. Without runs it stays NaN, and IsFirstParagraphRegular then finds no regular indent
      // for the third candidate.
      if (!(first_indent <= offset)) first_indent = offset;
    }
  }
  candidates.Add(kAlignment, BreakTest::kNone, layout.min_start_indent, RunBoundaryParagraphs(runs));
  candidates.Add(kAlignment, BreakTest::kNone, layout.min_start_indent,
                 LinesBetweenRuns(layout, runs, first_indent));
  candidates.Add(kAlignment, BreakTest::kNone, first_indent, RunLineParagraphs(range, runs));
}

void AddCentred(const ParagraphLayout& layout, Candidates& candidates) {
  constexpr auto kAlignment = LineAlignment::kCentre;
  constexpr auto kTest = BreakTest::kForCentred;
  for (const Line& line : layout.range.Lines()) {
    // Signed, so a line with more white at its end is passed over. The first one that leans the
    // other way supplies the indent for both rules, which exclude each other by how the first line
    // of the range stands.
    if (!(OffCentre(layout, line) > layout.Tolerance(line))) continue;
    const float first_indent = layout.StartOffset(line);
    candidates.Add(kAlignment, kTest, first_indent, SymmetricParagraphs(layout));
    candidates.Add(kAlignment, kTest, first_indent, OffsetParagraphs(layout));
    return;
  }
  candidates.Add(kAlignment, kTest, layout.min_start_indent, SymmetryBreakParagraphs(layout));
}

}  // namespace

// The layout may allow several alignments at once, and their candidates then compete in one
// contest. Start comes before end and centre, which favours it when scores are equal.
ParagraphRecordRef BuildParagraphCandidates(const ParagraphLayout& layout,
                                            CJXQDFLR_TBPSubProcessor& creator) {
  Candidates candidates(layout, creator);
  if (layout.may_align_start) AddStartAligned(layout, candidates);
  if (layout.may_align_end) AddEndAligned(layout, candidates);
  if (layout.may_be_centred) AddCentred(layout, candidates);
  return candidates.best();
}

}  // namespace layout
