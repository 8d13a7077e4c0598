// What speaks against two neighbouring lines in one list.

#include "layout/framework/characters/characters.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/lists/list_range.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// All lengths are measured in the mean line height of the range.
struct ListBreak : LineBreak {
  // The base class describes the line at index and the one above it, so index must have a line
  // above it.
  ListBreak(const RangeFacts& range, int index)
      : LineBreak(range.block, index), range(range), height(range.mean_height) {}

  const RangeFacts& range;
  // The unit for most limits below; a few use the font size or fixed lengths instead.
  float height;

  bool IsInFootnote() const { return block.region_kind == RegionKind::kFootnote; }
  // The label of the lower line did not fit behind the upper one.
  bool LabelNeedsMoreRoom() const { return line.lead_label_width > room; }
  // The lower line starts where the text of the item above it does, behind the label.
  bool HangsBelowItem() const { return !line.HasLabels() && StartsBehindLabel(above, line); }
  // By how much the white space above a line exceeds that of the block.
  float ExtraGap() const { return std::max(0.0f, block.LineGapBefore(index)) - block.block_mean_line_gap; }
};

using ListBreakVeto = Rule<bool(const ListBreak&)>;

// ---- Ends and starts of sentences

bool SentenceIsOver(const ListBreak& b) {
  constexpr PerEdition<float> kMostRoom{.full = 4, .lite = 6};
  // Text that hangs below its item belongs to it even after a full stop.
  if (!IsOneOf(b.last, U".?。？") || b.HangsBelowItem()) return false;
  // Measured from whichever line starts further out, so it is 0 rather than negative when the
  // lower line is the outer one.
  const float indent = b.line.start_indent - std::min(b.above.start_indent, b.line.start_indent);
  // With a height of 10, a room of 12 and an indent of 20 are enough: 12 > 11 and 20 > 18.
  if (b.room > 1.1f * b.height && indent > 1.8f * b.height) return true;
  // A label too wide for the room explains the short line above, so that line counts as filled as
  // well.
  const bool fills_line = b.room <= kMostRoom[b.block.edition()] * b.height || b.LabelNeedsMoreRoom();
  const bool is_no_sublist = !b.above.ends_with_colon || indent <= 1.8f * b.height;
  const bool gaps_agree = b.above.has_column_gaps || !b.line.has_column_gaps || b.line.answer_bracket_line;
  // A note is text in brackets that starts more than five heights in and ends within one height of
  // the edge.
  const bool is_no_note =
      !b.line.is_bracket_enclosed || b.line.start_indent <= 5 * b.height || b.height <= b.line.end_indent;
  // The lines stay together only if all four conditions hold; a single one that fails ends the
  // sentence.
  return !(fills_line && is_no_sublist && gaps_agree && is_no_note);
}

// Text that starts no further in than the label of the item above: white space parts them, the item ends with
// a blank to fill in, or the text stands further out than the line above, which had room for it.
bool IsBesideItem(const ListBreak& b) {
  constexpr float kApart = 0.5f;                          // of the mean line height
  constexpr float kSamePlace = 0.3f, kFurtherOut = 0.5f;  // of the font size
  constexpr float kLongBlank = 5;                         // the same
  const Line& item = b.range.First();
  // Compared with the first line of the range, not with the line directly above, so the reference
  // stays the same through the whole list.
  const float indent = b.line.start_indent - item.start_indent, size = item.font_size;
  if (!item.HasLabels() || b.line.HasLabels() || indent > kSamePlace * size) return false;
  // Standing further out makes a difference negative, hence the minus signs: with a size of 10,
  // text at 40 below an item at 50 gives 10 > 5.
  return b.ExtraGap() > kApart * b.height || b.BlankBehind(b.above) > kLongBlank * size ||
         (-indent > kFurtherOut * size && -b.Indent() > kFurtherOut * size && b.HadRoomForNextWord());
}

// ---- Headings

bool IsHeadingWithText(const ListBreak& b) {
  constexpr PerEdition<float> kMostRoom{.full = 4.8f, .lite = 5};
  constexpr float kLargeHeading = 14.5f;  // points
  const bool is_full = b.block.edition() == Edition::Full;
  const Line &above = b.above, &line = b.line;
  // Exactly one of the two lines must have a heading number; two headings or two lines of text are
  // no case for this rule.
  if (above.has_heading_number == line.has_heading_number || (is_full && b.IsInFootnote())) return false;
  if (above.line_height > 1.2f * line.line_height && above.line_height > kLargeHeading &&
      b.room > 10 * b.height) {
    return true;
  }
  // Becomes the largest of three lengths: with a height of 10 the full edition starts at 48, and a
  // first word of 60 raises it to 60. A label width of NaN fails the comparison and leaves the
  // limit as it was.
  float most_room = kMostRoom[b.block.edition()] * b.height;
  if (line.lead_label_width >= most_room) most_room = line.lead_label_width;
  if (line.first_token_length >= most_room) most_room = line.first_token_length;  // a long word had no room
  // The end indent of the lower line is taken off, so two lines that are equally short do not look
  // like a heading with its text: 100 - 60 stays below 48.
  if (b.room - line.end_indent > most_room) return true;
  if (above.has_column_gaps && !line.has_column_gaps && !above.answer_bracket_line && b.room > most_room)
    return true;
  return is_full && above.is_bracket_enclosed != line.is_bracket_enclosed &&
         above.latin_only != line.latin_only && b.room > 4 * b.height;
}

// A change of style alone parts nothing. It needs support from a very short line above, a heading
// number on one side only, an emphasized heading, or a finished sentence with extra white space.
bool ChangesFont(const ListBreak& b) {
  const Line &above = b.above, &line = b.line;
  if (line.same_style_as_previous) return false;
  return b.room > 10 * b.height || (above.has_heading_number != line.has_heading_number && b.last == u'）') ||
         (b.room > 2.5f * b.height && above.is_emphasized && above.has_heading_number) ||
         (above.ends_with_sentence_mark && b.ExtraGap() > 0.2f * b.height);
}

// ---- Lines that are set apart

bool IsCentredNumber(const ListBreak& b) {
  // The number is centred if the space on both sides differs by less than one height, as with 200
  // before it, 195 behind it and a height of 10.
  return b.above.text.size() < 4 && b.above.is_digits_and_punct && !b.line.latin_only &&
         !b.above.has_no_content && !b.line.has_no_content &&
         b.height > std::fabs(b.above.start_indent - b.room);
}

bool StandsFarOut(const ListBreak& b) {
  return b.ExtraGap() > 0.4f * b.height && b.above.start_indent - b.line.start_indent > 7 * b.height;
}

bool IsUnderlinedLatinLine(const ListBreak& b) {
  if (!b.above.latin_only || !b.line.latin_only || !b.line.has_full_underline) return false;
  // Here the line above is short only because the label did not fit, which says nothing about the
  // underline.
  if (b.block.edition() == Edition::Full && b.LabelNeedsMoreRoom()) return false;
  return b.room > 15 * b.height || (b.room > 5 * b.height && b.above.ends_with_sentence_mark);
}

bool IsLooseArabicLine(const ListBreak& b) {
  if (!b.above.arabic_only || !b.line.arabic_only) return false;
  const float gap = std::max(0.0f, b.block.LineGapBefore(b.index));
  // Without a second line above there is no gap to compare with. NaN then makes the comparison in
  // the return false, and the rule does not apply.
  const float gap_above = b.index > 1 ? std::max(0.0f, b.block.LineGapBefore(b.index - 1)) : kNaN;
  return gap - gap_above > 2.5f && std::fabs(b.above.line_height - b.line.line_height) > 4;
}

// With a font size of 10, indents of 70 and 60 pass: the end indent exceeds 50, and the two differ
// by less than 15.
bool IsCentredBelowNumbers(const ListBreak& b) {
  const Line& line = b.line;
  return b.above.is_bracketed_number_only && b.above.text.size() > 20 && !b.above.closes_open_bracket &&
         line.end_indent > 5 * line.font_size &&
         1.5f * line.font_size > std::fabs(line.end_indent - line.start_indent);
}

bool IsShortBelowNumberRow(const ListBreak& b) {
  return b.above.has_column_gaps && b.above.is_number_list && 0.5f * b.LengthAbove() > b.Length();
}

// The letter must be the whole first part of the line, so a word that merely begins with A does
// not count.
bool IsAnswerBelowQuestion(const ListBreak& b) {
  return b.above.ends_with_sentence_mark && b.above.HasLabels() && b.line.first_part_text.size() == 1 &&
         base::InRange(b.line.first_part_text[0], 'A', 'F');
}

// The line below goes on with the sentence no further in than the label of the item: this is the first line
// of a paragraph with an indent.
bool OpensIndentedParagraph(const ListBreak& b) {
  constexpr float kIndent = 0.3f;  // of the font size
  // The next line is looked up in the block and may lie behind the end of the range. It may also
  // be null, so it is tested before anything is read from it.
  const Line* next = b.block.StateGetItem(b.index + 1);
  const float size = b.line.font_size;
  // With a font size of 10, a line at 20 with the next one at 0 and the item at 0 passes. The line
  // must also be full, and the gap below it close to the mean, so that both belong to one
  // paragraph.
  return next && (!b.line.HasLabels() || b.line.is_false_number_label) && !next->HasLabels() &&
         !b.line.ends_with_sentence_mark && b.line.start_indent - next->start_indent > kIndent * size &&
         next->start_indent - b.range.First().start_indent < kIndent * size && !b.line.HasRoomFor(*next) &&
         FloatNearlyEqual(b.block.LineGapBefore(b.index + 1), b.block.block_mean_line_gap, 0.5f * b.height);
}

// Below the first line of a list, a paragraph begins.
bool IsParagraphBelowFirstLine(const ListBreak& b) {
  constexpr PerEdition<float> kFarIn{.full = 3, .lite = 2.2f};
  const Line &above = b.above, &line = b.line;
  // Only the second line of the range is judged, so the line two above it is the one just before
  // the list, if there is one.
  if (b.index != b.range.lines.begin + 1 || !above.HasLabels() || b.HangsBelowItem()) return false;
  const Line* before = b.block.StateGetItem(b.index - 2);
  const bool follows_sentence =
      before && before->ends_with_sentence_mark && before->end_indent > 2 * b.height;
  // A doubtful label counts as an item only if the text before the list ended its sentence on a
  // line that stops short.
  if (above.is_false_number_label && !follows_sentence) return false;

  const float start = line.start_indent;
  const bool is_centred =
      std::fabs(start - line.end_indent) < 9 && start > kFarIn[b.block.edition()] * b.height;
  // A speaker's name is short, so the colon must be among the first five characters; NaN means
  // that the line has no leading label.
  const bool is_speech = line.is_dialogue && line.colon_index < 5 && std::isnan(line.lead_label_width);
  if ((is_centred || is_speech) && !line.ends_with_sentence_mark && b.room > 1.5f * b.height) return true;

  // An indent of two characters, give or take 2.3: from 17.7 to 22.3 with a font size of 10.
  const bool has_paragraph_indent = std::fabs(start - 2 * line.font_size) < 2.3f;
  // The larger of label width and height; a width of NaN falls back to the height.
  const float label = line.lead_label_width >= b.height ? line.lead_label_width : b.height;
  return has_paragraph_indent &&
         (b.room > 15 * b.height || (above.ends_with_sentence_mark && b.room > label));
}

// ---- Forms and conversations

bool AreFieldsOfForm(const ListBreak& b) {
  const Line &above = b.above, &line = b.line;
  return above.HasLabels() && line.HasLabels() && above.is_false_number_label && line.is_false_number_label &&
         above.text.size() < 10 && line.text.size() < 10 && above.has_column_gaps && line.has_column_gaps;
}

bool RepeatsSpeech(const ListBreak& b) {
  if (!b.line.is_dialogue) return false;
  if (b.line.text == b.above.text) return true;
  const Line* next = b.block.StateGetItem(b.index + 1);
  // In the full edition an empty line is not compared with the next one, so two empty lines in a
  // row do not count as speech here.
  return next && (b.block.edition() == Edition::Lite || !b.line.text.empty()) && b.line.text == next->text;
}

bool HasCheckBoxes(const ListBreak& b) {
  // Taken from the mean line height of the block, unlike the other rules, which use that of the
  // range.
  const float short_line = 5 * b.block.block_mean_line_height;
  const bool is_labelled = b.above.HasLabels() && !b.above.is_false_number_label;
  return (b.line.checkbox_pair && (b.room > short_line || is_labelled)) ||
         (b.above.checkbox_pair && b.line.end_indent > short_line);
}

bool AreShortLinesOfTwoSizes(const ListBreak& b) {
  const float far = 21 * b.height;
  return b.room > far && far < b.line.end_indent && (b.above.latin_only || b.line.latin_only) &&
         std::fabs(b.above.line_height - b.line.line_height) > 5;
}

// One veto is enough for ListLinesConsistent to refuse the range, so a further rule can only make
// lists rarer. Entries marked kFullOnly are meant for the full edition.
constexpr ListBreakVeto kListBreakVetoes[] = {
    {"list: a sentence is over", SentenceIsOver},
    {"list: text beside the item", IsBesideItem},
    {"list: a heading with its text", IsHeadingWithText},
    {"list: a centred number", IsCentredNumber, kFullOnly},
    {"list: another font", ChangesFont},
    {"list: a line far out", StandsFarOut, kFullOnly},
    {"list: an underlined line", IsUnderlinedLatinLine},
    {"list: loose Arabic lines", IsLooseArabicLine},
    {"list: a centred line below numbers", IsCentredBelowNumbers, kFullOnly},
    {"list: a short line below a row of numbers", IsShortBelowNumberRow, kFullOnly},
    {"list: an answer below its question", IsAnswerBelowQuestion, kFullOnly},
    {"list: a paragraph begins", IsParagraphBelowFirstLine},
    {"list: a paragraph with an indent begins", OpensIndentedParagraph},
    {"list: fields of a form", AreFieldsOfForm},
    {"list: a line is said twice", RepeatsSpeech},
    {"list: boxes to tick", HasCheckBoxes},
    {"list: lines at different places",
     [](const ListBreak& b) {
       return b.room > 10 * b.height && std::fabs(b.line.start_indent - b.above.start_indent) > 10 * b.height;
     }},
    {"list: short lines of two sizes", AreShortLinesOfTwoSizes},
};

// ---- The line above the list

// The first line of the range goes on with the text above, and what looks like a label is a part of it.
bool GoesOnFromAbove(const ListBreak& b) {
  const Line &above = b.above, &line = b.line;
  const float little = 0.5f * b.height;
  // The label must stand at the very start below a line that is full: with a height of 10, both
  // lengths stay below 5. A NaN fails the negated comparisons and ends the rule here.
  if (!line.HasLabels() || !(little > b.room) || !(little > line.start_indent)) return false;
  // A label that resumes the count after deeper items is a real item, so this has to come before
  // the tests that would take it for text.
  if (IsNextItemFurtherOut(b.block, b.index)) return false;
  if (b.block.HasLabelInText(b.index)) return true;
  if (!above.ends_with_sentence_mark) {
    if (above.HasLabels() && above.indent_level != line.indent_level) return true;
    if (line.closes_open_bracket || line.is_false_number_label) return true;
  }
  // back() is undefined on an empty string, hence the check.
  const char16_t last = above.run_text.empty() ? u'\0' : above.run_text.back();
  // A comma, a dash or "≥" is enough to show that the text goes on; a hyphen or tilde needs a
  // doubtful label as well.
  return IsOneOf(last, U",\u2013\u2265\uFF0C") || (IsOneOf(last, U"-~") && line.is_false_number_label);
}

// "3 kg" below a short line.
bool BeginsWithQuantity(const ListBreak& b) {
  // The parity test below rests on the numeric values of NumberingKind, so reordering that
  // enumeration changes which labels pass. A detail of 1 or 3 is odd and passes, while 2 does not.
  const ListLabelCode label = OrdinalLabelOf(b.line);
  // A single number or capital; three levels count as well.
  const bool may_be_figure =
      label.form == LabelForm::kMultiLevel && static_cast<int>(label.kind) % 2 == 1 && label.detail % 2 == 1;
  if (!may_be_figure || !b.line.is_false_number_label) return false;
  if (b.block.edition() == Edition::Full && b.line.latin_only) return false;
  // The last character of the label. The checks keep the index from falling below 0 and demand
  // some text behind the label.
  const char16_t last =
      label.length > 0 && b.line.text.size() > label.length ? b.line.text[label.length - 1] : u'\0';
  return !IsDotLeaderChar(last) && b.room > 15 * b.height;
}

// Kept apart from the table above because these rules look at the first line of the range and a
// line outside it.
constexpr ListBreakVeto kVetoesOfLineAbove[] = {
    {"list: the text above goes on", GoesOnFromAbove},
    {"list: a quantity", BeginsWithQuantity},
};

// "结语" ("conclusion") below a single line is a heading.
bool EndsWithConclusion(const RangeFacts& range) {
  return range.Count() == 2 && range.Last().run_text.size() < 4 &&
         range.Last().first_part_text.Find(u"结语") >= 0;
}

}  // namespace

// Judges the pair at the upper edge first, then each pair of neighbours inside the range. A range
// of one line has no inner pair, so only the upper edge can speak against it.
bool ListLinesConsistent(const RangeFacts& range) {
  const CJXQDFLR_RecognizeContext& context = *range.block.context;
  // A break needs a line above, so a range at the top of the block skips this step; so does a
  // footnote in the full edition.
  const bool has_line_above = range.lines.begin > 0 && (range.edition() == Edition::Lite ||
                                                        range.block.region_kind != RegionKind::kFootnote);
  if (has_line_above && AnyOf(context, kVetoesOfLineAbove, ListBreak(range, range.lines.begin))) return false;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    if (AnyOf(context, kListBreakVetoes, ListBreak(range, i))) return false;
  }
  return !EndsWithConclusion(range);
}

}  // namespace layout
