// Breaks between lines that are no running text: whatever stands on one line with itself.

#include "layout/basics/range_gaps.h"
#include "layout/framework/characters/characters.h"
#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// Whether the lines start or end at the same place, though not because they fill a wide block.
bool LinesShareEdge(const LineBreak& b) {
  // At a mean size of 10, edges count as shared within 5. In a block 300 wide, two lines longer
  // than 255 share their edges simply because they are full, so that says nothing. In a block
  // narrower than 180 it still counts, as short lines fill it easily.
  constexpr float kFull = 0.85f, kNarrowBlock = 18;  // the second in font sizes
  const float width = b.block.LengthOfBlock();
  const float size = (b.above.font_size + b.line.font_size) / 2;
  const bool share = size / 2 > std::fabs(b.Indent()) || size / 2 > std::fabs(b.room - b.line.end_indent);
  const bool are_full = b.LengthAbove() > kFull * width && b.Length() > kFull * width;
  return share && (!are_full || width < kNarrowBlock * size);
}

bool AreAlikeSpeeches(const LineBreak& b) {
  constexpr int kSimilarNames = 15;
  const auto speaks = [](const Line& line) {
    // The colon needs two or more characters before it, which leaves out "解：", a case with a veto
    // of its own.
    return line.is_dialogue && !line.ends_with_colon && line.colon_index > 1;
  };
  if (!speaks(b.above) || !speaks(b.line)) return false;
  // Names are of similar length: colons at 3 and 20 are 17 apart, so one of them more likely
  // stands inside a sentence.
  if (b.block.edition() == Edition::Full &&
      std::abs(b.above.colon_index - b.line.colon_index) >= kSimilarNames) {
    return false;
  }
  // A comma at the end of the line above means that the speech goes on. A label on an emphasized
  // line is enough without a shared edge.
  return (LinesShareEdge(b) && !IsOneOf(b.last, U",，")) || (b.above.HasLabels() && b.above.is_emphasized);
}

bool IsBeforeColonLine(const LineBreak& b) {
  const Line &above = b.above, &line = b.line;
  const auto is_within = [](int index, int from, int to) { return index >= from && index <= to; };
  // Either a short name and its speech stand above a line that ends with a colon, or, in the Full
  // edition, a finished sentence stands above a short label whose line holds little text.
  return (above.is_dialogue && is_within(above.colon_index, 2, 4) && line.ends_with_colon) ||
         (b.block.edition() == Edition::Full && above.ends_with_sentence_mark &&
          is_within(line.colon_index, 2, 3) && line.is_mostly_non_text);
}

constexpr BreakVeto kSpeechVetoes[] = {
    {"two speeches", AreAlikeSpeeches},
    {"a line that ends with a colon", IsBeforeColonLine},
    {"the solution of an exercise",
     [](const LineBreak& b) { return b.line.colon_index == 1 && IsOneOf(b.first, U"解设"); }},
    {"a bold speech behind a dash",
     [](const LineBreak& b) {
       return b.line.is_dialogue && b.line.starts_with_dash && b.line.font_weight_range.end > 700;
     }},
};

// ---- Answers to choose from

bool HasFreeCheckboxes(const LineBreak& b, const Line& line) {
  constexpr int kShortBlock = 4;  // lines
  // In a longer block the line must also end early, by more than five mean line heights, because
  // boxes can stand within running text too.
  return line.checkbox_pair &&
         (line.end_indent > 5 * b.block.block_mean_line_height || b.block.StateGetItemCount() < kShortBlock);
}

// The line above ends early, or other boxes stand above or below this one.
bool IsBesideDrawnBox(const LineBreak& b) {
  return b.line.has_drawn_box &&
         (b.HadRoomForNextWord() || std::ranges::any_of(b.block.lines, [&](const auto& other) {
            // The line itself has a box, so without this comparison it would be found every time
            // and the test would say nothing.
            return other.get() != &b.line && other->has_drawn_box;
          }));
}

constexpr BreakVeto kChoiceVetoes[] = {
    {"choices in columns",
     [](const LineBreak& b) {
       return !b.above.HasOptions() && b.line.HasOptions() && b.line.has_column_gaps;
     }},
    {"choices below choices",
     [](const LineBreak& b) {
       return b.above.options_abc && (b.line.options_abc || b.above.answer_bracket_line);
     }},
    {"boxes to tick",
     [](const LineBreak& b) {
       return HasFreeCheckboxes(b, b.above) || HasFreeCheckboxes(b, b.line) || IsBesideDrawnBox(b);
     }},
};

// ---- Title pages, forms and headings

float PageLengthAlong(const CJXQDFLR_TextBlockProcessorState& block) {
  // Taken along the reading direction, so that it can be compared with the lengths of lines
  // whichever way the text runs.
  return block.frame.Along(block.context->GetPageRect()).Length();
}

bool AreCoverFields(const LineBreak& b) {
  // Measured against the page, since a block of short fields may be no wider than the fields are.
  // On a page 600 long, both lines must stay under 360, unless both are speeches.
  constexpr float kShort = 0.6f;  // of the page
  if (!b.above.has_cover_field_label || !b.line.has_cover_field_label) return false;
  const float page = PageLengthAlong(b.block);
  return (b.LengthAbove() < kShort * page && b.Length() < kShort * page) ||
         (b.above.is_dialogue && b.line.is_dialogue);
}

bool IsCentredTitle(const Line& title, const Line& other) {
  // The indents may differ by less than a line height, and the title must be set in by more than
  // two line heights of the other line. For a title on the lower line the caller passes that line
  // twice, so its own height is the measure.
  return title.is_contents_title && std::fabs(title.start_indent - title.end_indent) < title.line_height &&
         title.start_indent > 2 * other.line_height;
}

// "王一 编 / 李二 校". Sentences that fill their lines may end with the same characters.
bool AreCredits(const LineBreak& b) {
  if (!b.above.is_credit_line || !b.line.is_credit_line) return false;
  const bool are_sentences = (b.above.text + b.line.text).find_first_of(u"。，") != CJXQ_WideString::npos;
  // Without a comma or a full stop the two flags are enough. With one, a font size of 10 needs
  // more than 10 free, which a full line of text doesn't leave.
  return !are_sentences || b.room + b.line.start_indent > b.above.font_size;
}

// Labels with underscores to write on, which take up most of the line.
bool IsTypedBlank(const Line& line) {
  constexpr ptrdiff_t kFewest = 10;
  const auto blank = std::ranges::count(line.text, u'_');
  // Of 20 characters, 11 to 19 must be underscores. With 20 of 20 the line is a mere rule without
  // a label.
  return blank >= kFewest && 2 * blank > std::ssize(line.text) && blank < std::ssize(line.text);
}

// "Name: ____" above "Town: ____". In running text a capital may follow a blank, but few lines are mostly
// blank.
bool IsBelowBlank(const LineBreak& b) {
  constexpr float kLongBlank = 5;  // in font sizes
  if (IsTypedBlank(b.above) && IsTypedBlank(b.line)) return true;
  const auto has_dots = [](const Line& line) { return line.has_leader_run || line.has_trailing_leaders; };
  const float blank = b.BlankBehind(b.above);
  return blank > kLongBlank * b.above.font_size && b.line.BeginsWith(base::CharClass::UpperLetter) &&
         (b.above.HasLabels() || blank > b.LengthAbove() / 2 || (has_dots(b.above) && has_dots(b.line)) ||
          b.BlankBehind(b.line) > kLongBlank * b.line.font_size);
}

constexpr BreakVeto kFormVetoes[] = {
    {"below a blank to fill in", IsBelowBlank},
    {"two credits", AreCredits},
    {"a row of numbered choices",
     [](const LineBreak& b) { return b.above.has_roman_choice_row && b.room > 2 * b.above.line_height; }},
    {"an abstract begins",
     [](const LineBreak& b) { return b.above.ends_with_sentence_mark && b.line.starts_with_abstract_label; },
     kFullOnly},
    {"two fields of a title page", AreCoverFields},
    {"a field beside spaced letters",
     [](const LineBreak& b) {
       return b.above.is_spaced_letters != b.line.is_spaced_letters &&
              (b.above.has_cover_field_label || b.line.has_cover_field_label);
     }},
    {"an author below a subtitle",
     [](const LineBreak& b) {
       return b.above.starts_with_double_dash && b.line.has_cover_field_label &&
              b.line.looks_like_person_names;
     },
     kFullOnly},
    {"the title of a table of contents",
     [](const LineBreak& b) { return IsCentredTitle(b.above, b.line) || IsCentredTitle(b.line, b.line); }},
    {"a speech below names",
     [](const LineBreak& b) { return b.above.looks_like_person_names && b.line.is_dialogue; }},
};

// ---- What cannot stand inside a paragraph, only at its end

bool MayBeOnContentsPage(const CJXQDFLR_TextBlockProcessorState& block) {
  // The Full edition goes by the mark of the page; the Lite edition looks for the title in this
  // block, so a title in another block doesn't count.
  if (block.edition() == Edition::Full) return block.page_contents_mark;
  return std::ranges::any_of(block.lines, [](const auto& line) { return line->is_contents_title; });
}

// These judge the line above and the room behind it, whatever the next line holds. Such a line can
// therefore end a paragraph but not be followed by more of it.
constexpr BreakVeto kInnerLineVetoes[] = {
    {"a figure on a short line",
     [](const LineBreak& b) {
       return b.above.has_figure_child && b.room > 8 * b.above.font_size_range.Center();
     }},
    {"a formula ends a sentence",
     [](const LineBreak& b) {
       return b.above.has_formula && b.above.ends_with_sentence_mark && b.room > 3 * b.above.font_size;
     }},
    {"an entry of a table of contents", [](const LineBreak& b) { return IsContentsEntry(b.block, b.above); }},
};

// ---- Tables typed with gaps

// Whether something explains the gaps in a line.
bool HasReasonForGaps(const Line& line, Edition edition) {
  // Gaps around a region, between answers or behind a label are no columns. A field of a title
  // page counts as a reason in the Full edition alone.
  return line.widest_gap_holds_region || line.HasOptions() || line.answer_bracket_line || line.HasLabels() ||
         (edition == Edition::Full && line.has_cover_field_label);
}

// The few words of a justified line in a narrow column: all blanks are equally wide, and together hold no
// word more. "Lemon cake   $40" has a price instead.
bool IsStretched(const LineBreak& b, const Line& line) {
  constexpr float kNarrowBlock = 16, kEven = 0.5f;  // in font sizes
  const int gaps = line.part_ranges.GapCount();
  if (b.block.StateGetItemCount() < 3 || b.block.LengthOfBlock() > kNarrowBlock * line.font_size)
    return false;
  // A justified line reaches both edges. More blanks than gaps mean that some blanks kept their
  // usual width, so the line was not stretched evenly: "Lemon cake   $40" has one gap but a
  // further blank between its words.
  if (line.start_indent + line.end_indent > kEven * line.font_size || gaps == 0 ||
      std::ranges::count(line.run_text, u' ') > gaps) {
    return false;
  }
  const float widest = line.part_ranges.ExtremeGap(Extreme::kLargest);
  // At size 10, gaps of 30 and 32 are even, as they differ by less than 5. Together they count as
  // 64, which must be less than the room the next word needs plus 5; otherwise that word would
  // have fitted and the gaps are there on purpose.
  return widest - line.part_ranges.ExtremeGap(Extreme::kSmallest) < kEven * line.font_size &&
         static_cast<float>(gaps) * widest < b.line.RoomNeededBehind(line) + kEven * line.font_size;
}

bool IsTableRow(const LineBreak& b) {
  constexpr float kShortLine = 100;  // points
  const Line &above = b.above, &line = b.line;
  // Text that goes on beside a hanging label looks like a row with two columns, so it is ruled out
  // before the gaps are judged.
  if (!above.has_column_gaps || GoesOnBesideLabel(b)) return false;
  if (!line.has_column_gaps && IsStretched(b, above)) return false;
  // Two lines with gaps confirm each other, so labels or options don't excuse them here. From this
  // point on, the line above has to be judged mostly by itself.
  if (line.has_column_gaps && !above.answer_bracket_line && !line.answer_bracket_line &&
      !above.widest_gap_holds_region && !line.widest_gap_holds_region) {
    return true;
  }
  if (b.block.edition() == Edition::Lite) return !HasReasonForGaps(above, Edition::Lite);
  if (above.is_number_list && b.Length() < b.LengthAbove() / 2) return true;
  // The first two lines of a narrow block are spared if they are equally long to within a point
  // and the second fills its line: their gaps may come from justified text. A sentence mark above
  // takes this exception away.
  const bool is_first_of_narrow_block = b.index == 1 && FloatNearlyEqual(b.LengthAbove(), b.Length(), 1) &&
                                        b.LengthAbove() < kShortLine && line.start_indent + b.room < 2 &&
                                        !above.ends_with_sentence_mark;
  return !is_first_of_narrow_block && !HasReasonForGaps(above, Edition::Full);
}

constexpr BreakVeto kTableVeto[] = {{"a row with gaps as between columns", IsTableRow}};

}  // namespace

bool GoesOnBesideLabel(const LineBreak& b) {
  constexpr float kSamePlace = 0.5f;  // in font sizes
  // There is no value if the line above has a single part. The widest gap is taken for the one
  // between the label and its text.
  const std::optional<RangeGap> gap = Gaps(b.above.part_ranges).Widest();
  if (!gap || b.line.has_column_gaps || b.line.HasLabels() || b.HadRoomForNextWord()) return false;
  // The text begins at the low or the high end of the part behind the gap, depending on which way
  // the lines run.
  const float text = b.block.frame.Sign(kLineStart) > 0 ? gap->after.lo : gap->after.hi;
  // At size 10, text that begins at 72 and a lower line that begins at 75 are in the same place,
  // as 3 is less than 5.
  return FloatNearlyEqual(text, b.line.line_start, kSamePlace * b.above.font_size);
}

bool IsContentsEntry(const CJXQDFLR_TextBlockProcessorState& block, const CJXQDFLR_StatisticLine& line) {
  // A leader is required but not enough, as dots also occur in forms. A label supports it if the
  // leader isn't drawn. The contents page comes last because the Lite edition goes through the
  // whole block for it.
  return line.has_leader && (line.is_contents_entry || line.is_known_contents_entry || line.is_link ||
                             (!line.has_drawn_leader && line.HasLabels()) || MayBeOnContentsPage(block));
}

bool IsRefusedByLineEnds(const LineBreak& b) {
  const CJXQDFLR_RecognizeContext& context = *b.block.context;
  // One group that objects is enough, so their order doesn't change the result.
  return AnyOf(context, kTableVeto, b) || AnyOf(context, kInnerLineVetoes, b) ||
         AnyOf(context, kChoiceVetoes, b) || AnyOf(context, kSpeechVetoes, b) ||
         AnyOf(context, kFormVetoes, b);
}

bool ParagraphNoTabBreak(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines) {
  constexpr int kLongRangeEnd = 5;  // lines
  // Starts at the second line, because LineBreak(block, i) stands for the break between line i - 1
  // and line i.
  for (int i = lines.begin + 1; i < lines.end; ++i) {
    if (AnyOf(*block.context, kTableVeto, LineBreak(block, i))) return false;
  }
  if (block.edition() == Edition::Full || lines.end > kLongRangeEnd) return true;
  if (lines.end < block.StateGetItemCount())
    return !AnyOf(*block.context, kTableVeto, LineBreak(block, lines.end));
  // The range reaches the end of the block, so there is no break left to test, and the last line
  // is judged by its own gaps.
  const Line& last = *block.lines.back();
  return !last.has_column_gaps || HasReasonForGaps(last, Edition::Lite);
}

}  // namespace layout
