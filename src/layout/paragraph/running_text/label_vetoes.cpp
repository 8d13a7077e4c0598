// Vetoes on a paragraph's start that come from labels, and from a heading in the first line.

#include "base/ascii.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

struct LabelTraits {
  // 0 stands for no ordinal; UnpackLabel gives its kind and form.
  int ordinal = 0;  // packed
  int code = -1, form = 0;
};

// The Lite edition reads the first label alone, so the line must have one, and fills in either the
// ordinal or the form. The Full edition goes through all labels: a line can then have both, and a
// later label replaces an earlier one of its sort.
LabelTraits TraitsOf(const CJXQDFLR_StatisticLine& line, Edition edition) {
  LabelTraits traits;
  if (edition == Edition::Lite) {
    const LineLabel& first = line.labels.front();
    return first.ordinal_label > 0 ? LabelTraits{.ordinal = first.ordinal_label, .code = first.code}
                                   : LabelTraits{.code = first.code, .form = first.form};
  }
  for (const LineLabel& label : line.labels) {
    if (label.ordinal_label > 0) {
      traits.ordinal = label.ordinal_label;
    } else {
      traits.code = label.code;
      traits.form = label.form;
    }
  }
  return traits;
}

// Above a title or an entry, the line stops early.
bool StopsShort(const LineBreak& b, float line_heights) {
  return b.room > line_heights * b.above.line_height || b.above.ends_with_sentence_mark;
}

// "They were approx." above "300 people": the number had no room above, and no line around counts on.
bool IsNumberInText(const LineBreak& b) {
  constexpr int kFurthest = 5;  // lines
  const int number = QuantityOf(b.line);
  // A quantity of 0 means that the line is no number. A number above, a shift of more than a font
  // size or room left above all suggest a list or a column instead.
  if (number == 0 || QuantityOf(b.above) != 0 || std::fabs(b.Indent()) > b.line.font_size ||
      b.HadRoomForNextWord()) {
    return false;
  }
  const int end = std::min(b.index + kFurthest + 1, b.block.StateGetItemCount());
  for (int i = std::max(b.index - kFurthest, 0); i < end; ++i) {
    const int other = QuantityOf(*b.block.lines[i]);
    // A 3 with a 4 two lines below is part of a count. The line itself is in the window too, but
    // differs from itself by 0 and so does no harm.
    if (other != 0 && std::abs(other - number) == 1) return false;
  }
  return true;
}

// Reads the first label, so the line must have one; IsRefusedByLabels checks that before it tries
// these reasons.
bool HasBullet(const CJXQDFLR_StatisticLine& line) { return line.labels.front().code > label_code::kBullet; }

// ---- What looks like a label may well stand at the head of a line of running text

constexpr BreakVeto kReasonsToGoOn[] = {
    {"below a caption that fills its line",
     [](const LineBreak& b) { return b.above.is_caption_number_line && b.above.font_size > b.room; }},
    {"the label belongs to the text above",
     [](const LineBreak& b) {
       return b.line.is_bracket_number_note || b.line.closes_open_bracket || b.line.continues_semicolon_list;
     }},
    {"no label is 0", [](const LineBreak& b) { return b.first == u'0' || b.first == u'０'; }},
    {"a name goes on behind its dot",
     [](const LineBreak& b) { return b.first == u'·' && b.last != u'。' && !b.line.latin_only; }},
    {"a row of numbers goes on",
     [](const LineBreak& b) { return IsNumberSeparatorChar(b.last) && !HasBullet(b.line); }},
    {"the number of a formula",
     [](const LineBreak& b) {
       return b.line.starts_with_bracket_number && b.last == u'式' && b.above.font_size > b.room;
     }},
    {"an underlined number in a sentence",
     [](const LineBreak& b) {
       return b.line.chapter_label_underlined && b.line.latin_only && !b.above.ends_with_sentence_mark;
     }},
    {"a number in the text", IsNumberInText},
    {"the line above had no room for it", [](const LineBreak& b) { return b.block.HasLabelInText(b.index); }},
    {"a dash joins the lines",
     [](const LineBreak& b) { return IsDashLeaderChar(b.last) && b.last != u'一'; }},
    {"the line above is full",
     [](const LineBreak& b) {
       // The free space is what both lines leave together: the indent of the lower one and the
       // room behind the upper one.
       const float height = b.above.line_height, free = b.line.start_indent + b.room;
       const bool may_go_on =
           b.block.edition() == Edition::Lite ||
           (b.block.region_kind != RegionKind::kFootnote && 2 * height > b.above.start_indent);
       // "steps (a) and (b) of" holds no answers.
       const bool has_answers = b.above.HasLabels() && b.above.HasOptions();
       // With a height of 12 and 20 free, the line above is full if it has no labels, as 20 is
       // below 24. If it has labels, less than 6 must be free, because a labelled line is more
       // likely to be a short item.
       return may_go_on && !has_answers && !IsPunctuation(b.last) && b.first != u'第' &&
              ((2 * height > free && !b.above.HasLabels()) || free < 0.5f * height);
     }},
    {"a sentence goes on with \"first,\"",
     [](const LineBreak& b) {
       // The reason before this one leaves out lines that begin with 第. This one takes back those
       // like "第一，", whose third character is a comma, if the lines leave less than half a line
       // height free. The size is checked first because text[2] is read.
       return b.line.text.size() > 2 && b.first == u'第' && IsOneOf(b.line.text[2], U",，") &&
              !IsPunctuation(b.last) && b.line.start_indent + b.room < 0.5f * b.above.line_height;
     }},
    {"a reference to a figure or a table",
     [](const LineBreak& b) { return b.line.has_marked_number && (b.last == u'图' || b.last == u'表'); }},
};

bool HasOrdinalLabel(const LineBreak& b) {
  const int label = TraitsOf(b.line, b.block.edition()).ordinal;
  const bool has_dots = UnpackLabel(label).form == LabelForm::kMultiLevel,
             closes = b.line.closes_open_bracket;
  const bool is_sure = !b.line.is_false_number_label && StopsShort(b, 9);
  if (label == 0) return false;
  // Chinese numerals have rules of their own in both editions. In a footnote of the Full edition,
  // a line above that stops early is enough, even if the label has a single level.
  if (UnpackLabel(label).kind == NumberingKind::kChineseNumeral) {
    if (b.block.edition() == Edition::Lite) return (has_dots && is_sure) || !closes;
    return (b.block.region_kind == RegionKind::kFootnote && StopsShort(b, 10)) ||
           (has_dots && (is_sure || !closes));
  }
  // Labels of digits don't count here, even with several levels; HasNumberedLabel judges lines by
  // the form of their label instead.
  return b.block.edition() == Edition::Full && UnpackLabel(label).kind != NumberingKind::kDigit && has_dots &&
         !closes;
}

bool HasNumberedLabel(const LineBreak& b) {
  constexpr PerEdition<float> kShortLine{.full = 10, .lite = 9};
  constexpr float kNarrowestLabel = 2.5f;  // in font sizes
  const Edition edition = b.block.edition();
  const int form = TraitsOf(b.line, edition).form;
  const bool may_be_label = !b.line.is_false_number_label;
  const float narrowest = kNarrowestLabel * b.above.font_size;
  // A label counts as at least 2.5 font sizes wide: at size 10, one that measures 18 is taken as
  // 25, so a tiny room above doesn't look like enough for it.
  const float width = b.line.lead_label_width > narrowest ? b.line.lead_label_width : narrowest;
  switch (form) {
    case number_form::kChinese:
      // This form is enough by itself, even if the line is marked as a false number label.
      return true;
    case number_form::kOrdinal:
      return may_be_label && StopsShort(b, kShortLine[edition]);
    case number_form::kBracketed:
    case number_form::kCircled:
      return may_be_label && StopsShort(b, 4);
    case number_form::kDot:
    case number_form::kDash:
    case number_form::kBeforeBracket:
    case number_form::kComma:
      // Even a false number label counts if a sentence ended above and the label would have fitted
      // there: with a width of 25 and a room of 30, the line was broken on purpose.
      return may_be_label || (b.above.ends_with_sentence_mark && width < b.room);
    default:
      return false;
  }
}

constexpr BreakVeto kItemVetoes[] = {
    {"an ordinal label", HasOrdinalLabel},
    {"a numbered label", HasNumberedLabel},
    {"a number in brackets", [](const LineBreak& b) { return b.line.starts_with_bracket_number; }},
    {"a bullet",
     [](const LineBreak& b) {
       // The code must be above this value. A line whose labels are all ordinals keeps the code -1
       // in the Full edition and so is no bullet.
       constexpr int kBulletCode = 0x4000;
       return TraitsOf(b.line, b.block.edition()).code > kBulletCode;
     }},
    {"the number of a chapter",
     [](const LineBreak& b) { return b.line.has_marked_number && !b.line.is_false_number_label; }},
};

bool IsNumeralInOtherSize(const LineBreak& b) {
  // Many sentences begin with a Chinese numeral such as 一, so the end of a sentence above proves
  // nothing unless the font size changes too.
  return b.last == u'。' && ClassifyNumberingChar(b.first) == NumberingKind::kChineseNumeral &&
         std::fabs(b.above.font_size - b.line.font_size) >= 0.5f;
}

// "II - the members", as the paragraphs of a law are numbered. "I - as I said" may go on with a sentence.
bool IsParagraphOfLaw(const LineBreak& b) {
  const std::u16string_view text = b.line.run_text;
  const size_t blank = text.find(u' ');
  // In "II - the members" the blank is at 2, the dash at 3 and the second blank at 4, so the text
  // must reach beyond blank + 2 before these are read. A numeral of one letter, like "I", could be
  // a word, and therefore needs a punctuation mark at the end of the line above.
  return blank != text.npos && blank + 2 < text.size() && text[blank + 2] == u' ' &&
         IsOneOf(text[blank + 1], U"-–—") && std::ranges::all_of(text.substr(0, blank), base::IsAsciiUpper) &&
         IsRomanNumeral(text.substr(0, blank)) && (blank > 1 || IsOneOf(b.last, U".,;:"));
}

constexpr BreakVeto kNumeralVetoes[] = {
    {"a numeral in another size after a sentence", IsNumeralInOtherSize},
    {"a numeral and a dash", IsParagraphOfLaw},
};

// ---- The first line may be a heading

// "1. Scope" above its text, of which much would have fitted beside it.
bool IsNumberedTitle(const LineBreak& b) {
  constexpr float kFree = 0.3f;  // of the block
  const bool breaks_anywhere = HasCjkCharacter(b.line.text);
  // Two emphasized lines may be one heading that goes on, so they are left together. In a block
  // 400 long, more than 120 must be free. CJK text can break almost anywhere, so there the room
  // alone is enough; other text must show that its next word would have fitted.
  return b.above.HasLabels() && !b.line.HasLabels() && !b.above.is_false_number_label &&
         !(b.above.is_emphasized && b.line.is_emphasized) && b.room > kFree * b.block.LengthOfBlock() &&
         (breaks_anywhere || b.HadRoomForNextWord());
}

constexpr BreakVeto kHeadingVetoes[] = {
    {"a numbered title", IsNumberedTitle},
    {"a short first line with a Chinese number",
     [](const LineBreak& b) {
       // HasLabels comes first, because front() needs a label to read.
       return b.above.HasLabels() && b.room > 6 * b.above.line_height &&
              UnpackLabel(b.above.labels.front().ordinal_label).kind == NumberingKind::kChineseNumeral;
     }},
    {"a short note in brackets below a short first line",
     [](const LineBreak& b) {
       return b.line.is_bracket_enclosed && b.line.text.size() < 10 && b.room > 3 * b.above.line_height;
     }},
    {"two words set apart below the first line", [](const LineBreak& b) { return b.line.is_two_word_line; },
     kFullOnly},
};

}  // namespace

// The vetoes take b.above for the heading, so the break passed in has to be the one below the
// first line.
bool IsHeadingAboveText(const LineBreak& first) { return AnyOf(*first.block.context, kHeadingVetoes, first); }

bool IsRefusedByLabels(const LineBreak& b) {
  const CJXQDFLR_RecognizeContext& context = *b.block.context;
  // These come before the check for labels, so they also hold for lines without any, and no reason
  // to go on can overrule them.
  if (AnyOf(context, kNumeralVetoes, b)) return true;
  // HasLabels guards the vetoes that read the first label. A single reason to go on then outweighs
  // whatever the item vetoes would say.
  return b.line.HasLabels() && !AnyOf(context, kReasonsToGoOn, b) && AnyOf(context, kItemVetoes, b);
}

}  // namespace layout
