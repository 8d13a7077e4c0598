// Two lines that are no paragraph: most often a title and a subtitle, a label and its value, a heading and
// text.

#include <tuple>

#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// The tests below read these measures instead of the range. It keeps references to the range and
// its lines, so it must not outlive the RangeFacts, and it needs a range of two lines: with one,
// first and second would be the same line.
struct TwoLines {
  explicit TwoLines(const RangeFacts& range)
      : range(range),
        first(range.First()),
        second(range.Last()),
        height(range.mean_height),
        gap(std::max(range.mean_gap, 0.0f)),
        block_length(range.block.LengthOfBlock()),
        first_length(range.block.LengthOf(first)),
        second_length(range.block.LengthOf(second)),
        are_latin(first.latin_only && second.latin_only),
        scripts_differ(first.latin_only != second.latin_only) {
    // The full edition compares font sizes, the lite edition line heights. The thresholds on
    // small, big and Step() thus apply to different measures.
    const auto size = [&](const Line& line) {
      return range.edition() == Edition::Full ? line.font_size : line.line_height;
    };
    std::tie(small, big) = std::minmax({size(first), size(second)});
    // Two lines that fill the block have balanced indents too. The last condition keeps them out:
    // the first must start, or the second end, more than a line height further in.
    are_centred =
        IsCentred(first) && IsCentred(second) && (first.start_indent > height || second.end_indent > height);
  }

  bool IsCentred(const Line& line) const { return height > std::fabs(line.start_indent - line.end_indent); }
  bool IsFirstOfBlock() const { return range.lines.begin == 0; }
  bool IsLastOfBlock() const { return range.lines.end == range.block.StateGetItemCount(); }
  float Step() const { return big - small; }

  const RangeFacts& range;
  const Line &first, &second;
  float height, gap;
  float block_length, first_length, second_length;
  bool are_latin, scripts_differ;
  float small, big;  // the sizes of the text; in the lite edition, the heights of the lines
  bool are_centred;
};

// ---- Sizes

bool AreTitleAndText(const TwoLines& t) {
  // Heights of 18 and 24 with a gap of 20 pass: the step is 6, and 18 is below the gap and above
  // 17.
  if (t.range.edition() == Edition::Lite) return t.Step() > 5 && t.small < t.gap && t.small > 17;
  // A large step is enough by itself, a smaller one needs a gap wider than the small text. Sizes
  // 12 and 16 with a gap of 13 get past this line, with a gap of 11 they don't.
  if (!(t.Step() > 9.8f || (t.Step() > 3.8f && t.small < t.gap))) return false;
  const float wide = 10 * t.height;
  // The step in size needs support: larger text below or above, a sentence mark, emphasis, or a
  // lopsided first line over a second that is set in far at both ends.
  return t.small > 17 || t.first.ends_with_sentence_mark ||
         (t.Step() > 7 && (t.first.is_emphasized || t.second.is_emphasized)) ||
         (std::fabs(t.first.start_indent - t.first.end_indent) > wide && t.second.start_indent > wide &&
          t.second.end_indent > wide);
}

bool AreTitles(const TwoLines& t) {
  const bool is_full = t.range.edition() == Edition::Full;
  // Sizes 9 and 13 count, since 13 is more than 12.6; 10 and 13 don't. Even then the pair must be
  // centred or mix scripts.
  if (t.big < 14 && t.big > 1.4f * t.small) {
    if (t.scripts_differ || t.are_centred) return true;
    if (is_full) return false;
  }
  if (t.are_centred && ((t.big > 25 && t.Step() > 5 && t.scripts_differ) || t.second.is_bracket_enclosed))
    return true;
  if (!is_full) return false;
  const float wide = 6 * t.height;
  return (t.are_centred && t.IsFirstOfBlock() && t.first.start_indent > wide &&
          t.second.start_indent > wide) ||
         (t.scripts_differ && t.first.is_bracket_enclosed != t.second.is_bracket_enclosed &&
          t.first.end_indent > 4 * t.height);
}

// ---- Lengths

bool IsSubtitleWider(const TwoLines& t) {
  // are_latin holds when both lines are Latin, so one line in another script is enough to get past
  // it.
  return ((t.first.is_emphasized && t.second.is_emphasized) || t.small > 16) && t.are_centred &&
         !t.second.starts_with_double_dash && !t.are_latin && t.second_length - t.first_length > t.height;
}

bool AreShortInWideBlock(const TwoLines& t) {
  constexpr PerEdition<float> kShort{.full = 0.5f, .lite = 0.4f};
  const float longer = std::max(t.first_length, t.second_length);
  // In a block 500 long, lines under 50 are short wherever they stand. Up to 250, or 200 in the
  // lite edition, the conditions below must help.
  if (longer < 0.1f * t.block_length) return true;
  if (!(longer < kShort[t.range.edition()] * t.block_length)) return false;
  // A gap more than twice the usual one of the block sets its last two lines apart from the rest.
  if (t.range.mean_gap > 2 * t.range.block.block_mean_line_gap && t.IsLastOfBlock()) return true;
  // Flush with the end of the block, and nowhere near its start.
  return t.range.edition() == Edition::Full &&
         std::fabs(t.first.end_indent - t.second.end_indent) < t.height / 2 &&
         t.height > std::max(t.first.end_indent, t.second.end_indent) &&
         std::max(t.first.start_indent, t.second.start_indent) > t.block_length / 2 && t.are_latin;
}

bool AreFarApart(const TwoLines& t) {
  // Up to a height of about 19.3 the fixed 5.8 decides, above it the factor: a height of 12 asks
  // for a gap over 17.8, a height of 24 for one over 31.2.
  return t.gap - t.height > 5.8f && t.gap > 1.3f * t.height &&
         (t.block_length < 8 * t.height || t.first.ends_with_sentence_mark);
}

// ---- Small blocks

bool AreLabelsInSmallBlock(const TwoLines& t) {
  const CJXQDFLR_TextBlockProcessorState& block = t.range.block;
  if (!(t.block_length < 100) || block.StateGetItemCount() > 4 || block.region_kind == RegionKind::kTable)
    return false;
  return (t.Step() > 0.9f && t.big < 9) || t.first.ends_with_colon ||
         (t.first.is_emphasized && t.second.is_emphasized && t.block_length > 2.5f * t.big &&
          HasCjkCharacter(t.first.text) && HasCjkCharacter(t.second.text));
}

bool AreLabelsInFigure(const TwoLines& t) {
  return t.range.block.region_kind == RegionKind::kFigure && t.block_length < 200 && t.height > 17 &&
         t.Step() > 1.8f;
}

// Each in its corner, or the date at the end of a line far above the words at the start of the next.
bool AreOnOppositeSides(const TwoLines& t) {
  constexpr float kFar = 5;  // line heights
  const ReadingFrame& frame = t.range.block.frame;
  // This call takes the second line first, for words that stand before the date above them. The
  // call below takes the lines in reading order and is content with any gap, but wants the first
  // flush with the start and the second with the end.
  if (frame.GapAlong(t.second.bbox, t.first.bbox) > kFar * t.height) return true;
  return t.range.IsWholeBlock() && frame.LineAxis() == Axis::X && t.first.start_indent < 1 &&
         t.second.end_indent < 1 && frame.GapAlong(t.first.bbox, t.second.bbox) > 0;
}

// ---- Texts

bool AreQuestions(const TwoLines& t) {
  const char16_t mark = t.first.LastChar();
  // Both must end with the same character, so a fullwidth mark above a plain one does not count.
  // The second must also end more than five line heights earlier than the first.
  return t.first.ends_with_sentence_mark && t.second.ends_with_sentence_mark && IsOneOf(mark, U"？?") &&
         t.second.LastChar() == mark && t.second.end_indent - t.first.end_indent > 5 * t.height;
}

// "Yes, I do."
bool BeginsSpeech(const Line& line) {
  return line.run_text.size() > 1 && IsOneOf(line.run_text[0], U"\"“„«") &&
         GetCharClass(line.run_text[1]) == base::CharClass::UpperLetter;
}

// "Payable in full by the 4th of May, 3%" still lacks the word for its share; "Cotton, 60%" is complete.
bool EndsWithBareShare(std::u16string_view text) {
  constexpr ptrdiff_t kFewestBlanks = 3;  // before the comma
  // The blank belongs to the pattern, so the comma of "1,5%" is passed over. "Payable in full by
  // the 4th of May" has seven blanks and qualifies, "Cotton" has none.
  const size_t comma = text.rfind(u", ");
  if (comma == text.npos || !text.ends_with(u'%')) return false;
  const auto is_letter = [](char16_t c) { return base::MajorClassOf(c) == base::MajorClass::Letter; };
  return std::ranges::count(text.substr(0, comma), u' ') >= kFewestBlanks &&
         std::ranges::none_of(text.substr(comma), is_letter);
}

// "Moved by the chair" above "All are in favour": the second begins with a capital that had room above. A
// line that ends with a short word, such as "for" or "in", goes on nevertheless.
bool AreShortStatements(const TwoLines& t) {
  constexpr float kSamePlace = 0.5f, kSpare = 2;  // in line heights
  constexpr size_t kShortWord = 3;
  const std::u16string_view first = t.first.run_text;
  // Without a blank, rfind returns npos, and adding one wraps to 0: the whole line is the last
  // word. If the line is empty, so is the word, which then passes as short and small, and the pair
  // is not refused here.
  const std::u16string_view last_word = first.substr(first.rfind(u' ') + 1);
  const auto is_small = [](char16_t c) { return GetCharClass(c) == base::CharClass::LowerLetter; };
  const bool goes_on = (last_word.size() <= kShortWord && std::ranges::all_of(last_word, is_small)) ||
                       IsOneOf(t.first.LastChar(), U",-–&/(") || t.first.ends_with_hyphen ||
                       EndsWithBareShare(first);
  const bool begins = t.second.BeginsWith(base::CharClass::UpperLetter) ||
                      (t.first.ends_with_colon && BeginsSpeech(t.second));
  // With a height of 12 and a first word 30 long, the line above must leave more than 54 at its
  // end, and the two starts must lie less than 6 apart.
  return !goes_on && begins &&
         std::fabs(t.first.start_indent - t.second.start_indent) < kSamePlace * t.height &&
         t.first.end_indent > t.second.first_token_length + kSpare * t.height;
}

// One rule that fits refuses the pair, so their order does not change the result, and a new rule
// can only add refusals.
constexpr Rule<bool(const TwoLines&)> kPairVetoes[] = {
    {"a title above text", AreTitleAndText},
    {"a title and a subtitle", AreTitles},
    {"a caption below", [](const TwoLines& t) { return t.second.is_caption_number_line; }},
    {"two questions", AreQuestions},
    {"a number below a note in brackets",
     [](const TwoLines& t) {
       return t.first.end_indent > 5 * t.height && t.first.is_bracket_enclosed &&
              t.second.is_bracketed_number_only;
     }},
    {"a heading beside plain text",
     [](const TwoLines& t) {
       return t.first.end_indent > 2 * t.height && t.first.ends_with_sentence_mark &&
              t.first.is_emphasized != t.second.is_emphasized;
     }},
    {"a link above other text",
     [](const TwoLines& t) {
       return t.first.has_full_underline && t.first.is_link && t.first.is_mostly_non_text &&
              !t.second.same_color_as_previous;
     },
     kFullOnly},
    {"closing words",
     [](const TwoLines& t) {
       // The words mean "concluding remarks". The limit of three characters keeps longer lines
       // that contain them.
       return t.second.run_text.size() <= 3 && t.second.first_part_text.Find(u"结语") >= 0;
     }},
};

// These measure lengths along the block, which says little about slanted text.
constexpr Rule<bool(const TwoLines&)> kLevelVetoes[] = {
    {"a wider subtitle", IsSubtitleWider},
    {"two short lines in a wide block", AreShortInWideBlock},
    {"two lines far apart", AreFarApart},
    {"two short statements", AreShortStatements},
    {"labels in a small block", AreLabelsInSmallBlock, kFullOnly},
    {"labels in a figure", AreLabelsInFigure, kFullOnly},
    {"two lines on opposite sides", AreOnOppositeSides, kFullOnly},
};

}  // namespace

// True means that the two lines must not become one paragraph. Ranges of another length, and pairs
// whose second line is known to read on, are left alone before anything is measured.
bool IsRefusedAsPair(const RangeFacts& range) {
  constexpr float kSmallPrint = 7.5f;  // points
  if (range.Count() != 2 || range.block.ReadsOn(range.lines.begin + 1)) return false;
  const TwoLines lines(range);
  // A mark alone on its line, a closing bracket or a caption number ties the lines together,
  // whatever the rules would say. Small print is judged by the bigger line: 6 and 7 are exempt, 6
  // and 8 are not.
  const bool is_lone_mark = lines.second.text.size() == 1 && IsPunctuation(lines.second.FirstChar());
  if (lines.first.is_caption_number_line || lines.second.closes_open_bracket || is_lone_mark ||
      lines.big < kSmallPrint) {
    return false;
  }
  const CJXQDFLR_RecognizeContext& context = *range.block.context;
  return AnyOf(context, kPairVetoes, lines) ||
         (!range.block.is_slanted && AnyOf(context, kLevelVetoes, lines));
}

}  // namespace layout
