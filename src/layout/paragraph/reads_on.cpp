// Whether a sentence goes on from the line above, which had no room for its next word.

#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/verdicts.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/types/line_break.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// ---- How the lines begin and end

// Small letters begin nothing, but for addresses and unmarked items.
bool BeginsWithSmallLetter(const Line& line) {
  const std::u16string_view word = std::u16string_view(line.run_text).substr(0, line.run_text.find(u' '));
  return line.BeginsWith(base::CharClass::LowerLetter) && word.find(u'@') == word.npos;
}

// A word of letters; addresses on the web hold dots.
bool BeginsWithPlainWord(const Line& line) {
  const std::u16string_view word = std::u16string_view(line.run_text).substr(0, line.run_text.find(u' '));
  return word.find_first_of(u"./") >= word.size() - 1;
}

// "2019. The price includes".
bool BeginsWithYear(const Line& line) {
  constexpr size_t kDigits = 4;
  const std::u16string_view text = line.run_text;
  return (text.starts_with(u"19") || text.starts_with(u"20")) && text.size() > kDigits &&
         std::ranges::all_of(text.substr(0, kDigits), IsDigitOfAnyWidth) && !IsDigitOfAnyWidth(text[kDigits]);
}

base::MajorClass LastClass(const Line& line) { return base::MajorClassOf(line.run_text.back()); }

bool IsInCapitals(const Line& line) {
  return line.BeginsWith(base::CharClass::UpperLetter) && std::ranges::none_of(line.run_text, [](char16_t c) {
           return GetCharClass(c) == base::CharClass::LowerLetter;
         });
}

bool AreInCapitals(const LineBreak& b) { return IsInCapitals(b.above) && IsInCapitals(b.line); }

// ---- What decides

bool IsLoneQuotationMark(const LineBreak& b) {
  return b.line.run_text.size() == 1 && b.line.BeginsWith(base::CharClass::FinalQuote);
}

// "on the 26th August" above "2019. The price includes": hardly an item.
bool IsDateCutBeforeYear(const LineBreak& b) {
  const std::u16string_view text = b.above.run_text;
  const size_t month = text.rfind(u' ');
  if (month == text.npos || month == 0 || !BeginsWithYear(b.line)) return false;
  const size_t day = text.rfind(u' ', month - 1) + 1;  // 0 where the line begins with it
  return IsDigitOfAnyWidth(text[day]) && std::ranges::all_of(text.substr(month + 1), [](char16_t c) {
           return base::MajorClassOf(c) == base::MajorClass::Letter;
         });
}

bool HasNoPlainText(const Line& line) {
  return line.run_text.empty() || line.has_column_gaps || line.has_leader || line.has_leader_run;
}

// "Storage" in bold above "mRNA vaccines need a cold room.", or a bold title below an item without a full
// stop.
bool IsTitleBesideText(const LineBreak& b) {
  constexpr float kShort = 5;  // in font sizes: words in bold that go on below fill their line
  if (b.above.is_emphasized == b.line.is_emphasized) return false;
  return b.above.is_emphasized
             ? b.HadRoomForNextWord()
             : b.line.BeginsWith(base::CharClass::UpperLetter) && !b.line.ends_with_sentence_mark &&
                   b.line.end_indent > kShort * b.line.font_size;
}

bool IsBelowFewIdeographs(const LineBreak& b) {
  constexpr size_t kFewest = 12;
  return BreaksAnywhere(b.line.run_text) && b.above.text.size() < kFewest;
}

bool BeginsWithParticle(const LineBreak& b) {
  return BreaksAnywhere(b.line.run_text) && StartsWithParticle(b.line.text) && !b.above.HasLabels() &&
         !IsOneOf(b.above.run_text.back(), U"。.");
}

bool IsBelowFullLineOfIdeographs(const LineBreak& b) {
  return BreaksAnywhere(b.line.run_text) && b.room < b.above.font_size &&
         !IsPunctuation(b.above.run_text.back());
}

// A line that ends with a number goes on, unless the one below does so too: "Telephone 555 20" above
// "fax 555 21".
bool HasTextEnded(const LineBreak& b) {
  using base::MajorClass;
  const CJXQ_WideString& text = b.above.run_text;
  const char16_t last = text.back();
  if (LastClass(b.above) == MajorClass::Letter || IsOneOf(last, U",-&/")) return false;
  const char16_t before = CharAt(text, text.size() - 2);
  // A statement of a program ends with a bracket before the semicolon, too.
  if (last == u';') return !BeginsWithSmallLetter(b.line) || base::MajorClassOf(before) != MajorClass::Letter;
  // "(The list is long.)" ends a text.
  if (IsClosePunctuation(last)) return IsOneOf(before, U".!?") && !BeginsWithSmallLetter(b.line);
  return LastClass(b.above) != MajorClass::Number || LastClass(b.line) == MajorClass::Number;
}

// "rooms in the" above "hotel. Groups are".
bool HoldsEndOfSentence(const LineBreak& b) {
  const CJXQ_WideString& text = b.line.run_text;
  const size_t end = text.find(u'.');
  const size_t next = end == text.npos ? end : text.find_first_not_of(u' ', end + 1);
  return BeginsWithSmallLetter(b.line) && next != text.npos && next > end + 1 &&
         GetCharClass(text[next]) == base::CharClass::UpperLetter && end > 2 &&
         base::MajorClassOf(text[end - 1]) != base::MajorClass::Symbol;
}

bool IsBelowFewWords(const LineBreak& b) {
  constexpr int kFewestBlanks = 4;
  return std::ranges::count(b.above.run_text, u' ') < kFewestBlanks;
}

// "Name of the old" above "harbour". "Weedkiller 6000" above "alum" are two of a list.
bool GoesOnInNarrowColumn(const LineBreak& b) {
  return IsBelowFewWords(b) && BeginsWithSmallLetter(b.line) && BeginsWithPlainWord(b.line) &&
         b.above.BeginsWith(base::CharClass::UpperLetter) && LastClass(b.above) != base::MajorClass::Number &&
         !b.HadRoomForNextWord();
}

// By how much the text ends before the block does where something stands beside it: the line above and two
// next to it reach equally far.
float NarrowerAbove(const LineBreak& b) {
  constexpr int kLines = 3;
  constexpr float kEven = 1;   // in font sizes
  constexpr float kFarIn = 4;  // a formula, or other lines in the middle
  if (-b.Indent() > kFarIn * b.above.font_size) return 0;
  const std::span all(b.block.lines);
  const int end = std::min(b.index + kLines, static_cast<int>(all.size()) + 1);
  for (int last = std::max(b.index, kLines); last < end; ++last) {
    float least = kNaN, most = kNaN;
    for (const auto& line : all.subspan(last - kLines, kLines)) {
      if (!(least <= line->end_indent)) least = line->end_indent;
      if (!(most >= line->end_indent)) most = line->end_indent;
    }
    if (least > 0 && most - least < kEven * b.above.font_size) return least;
  }
  return 0;
}

bool HasRunningLetters(const LineBreak& b) { return BeginsWithSmallLetter(b.line) || AreInCapitals(b); }

// The lines around may reach further.
bool HadNoRoomForRunningLetters(const LineBreak& b) {
  constexpr float kRaggedEdge = 3.7f;  // in font sizes
  if (!HasRunningLetters(b)) return false;
  const bool ends_with_letter = LastClass(b.above) == base::MajorClass::Letter;
  const float margin = ends_with_letter ? kRaggedEdge * b.above.font_size : 0;
  return !b.above.HasRoomFor(b.line, NarrowerAbove(b) + margin);
}

// "Mr. Clark" begins like "A. Results".
bool IsBelowHeading(const LineBreak& b) {
  const bool is_numbered =
      b.above.has_heading_number && GetCharClass(b.above.run_text[1]) != base::CharClass::LowerLetter;
  return is_numbered || (b.above.is_emphasized && (b.above.has_heading_number || !b.line.is_emphasized));
}

// ---- The rules, in order

enum class Continuation : uint8_t { kNone, kLikely, kCertain };

struct BreakRule {
  std::string_view name;
  bool (*holds)(const LineBreak&);
  Continuation answer;
};

constexpr BreakRule kBreakRules[] = {
    {"text goes on: a lone quotation mark", IsLoneQuotationMark, Continuation::kCertain},
    {"text goes on: a date was cut before its year", IsDateCutBeforeYear, Continuation::kCertain},
    {"new text: columns or leaders",
     [](const LineBreak& b) { return HasNoPlainText(b.above) || HasNoPlainText(b.line); },
     Continuation::kNone},
    {"new text: a label", [](const LineBreak& b) { return b.line.HasLabels(); }, Continuation::kNone},
    {"new text: below answers to choose from", [](const LineBreak& b) { return b.above.HasOptions(); },
     Continuation::kNone},
    {"new text: another type size",
     [](const LineBreak& b) {
       constexpr float kSameSize = 1.2f;  // points
       return !FloatNearlyEqual(b.above.font_size, b.line.font_size, kSameSize);
     },
     Continuation::kNone},
    {"new text: a bold title beside plain text", IsTitleBesideText, Continuation::kNone},
    {"new text: below few ideographs", IsBelowFewIdeographs, Continuation::kNone},
    {"text goes on: a Japanese particle", BeginsWithParticle, Continuation::kCertain},
    {"text may go on: below a full line of ideographs", IsBelowFullLineOfIdeographs, Continuation::kLikely},
    {"new text: below a short line of ideographs",
     [](const LineBreak& b) { return BreaksAnywhere(b.line.run_text); }, Continuation::kNone},
    {"new text: the text above has ended", HasTextEnded, Continuation::kNone},
    {"text goes on: a sentence ends in the midst of the line", HoldsEndOfSentence, Continuation::kCertain},
    {"text goes on: a label of few words, which fill their column", GoesOnInNarrowColumn,
     Continuation::kCertain},
    {"new text: below few words", IsBelowFewWords, Continuation::kNone},
    {"text goes on: small letters, or capitals below capitals, had no room", HadNoRoomForRunningLetters,
     Continuation::kCertain},
    {"new text: small letters or capitals that had room", HasRunningLetters, Continuation::kNone},
    {"new text: below a heading", IsBelowHeading, Continuation::kNone},
    {"new text: there was room for the next word",
     [](const LineBreak& b) { return b.above.HasRoomFor(b.line, NarrowerAbove(b)); }, Continuation::kNone},
    {"text may go on: there was no room for the next word", [](const LineBreak&) { return true; },
     Continuation::kLikely},
};

const BreakRule& DecidingRule(const LineBreak& b) {
  return *std::ranges::find_if(kBreakRules, [&](const BreakRule& rule) { return rule.holds(b); });
}

// The rest of a bracket is certain where anything else is likely.
Continuation AnswerOf(const BreakRule& rule, const LineBreak& b) {
  return rule.answer == Continuation::kLikely && b.line.closes_open_bracket ? Continuation::kCertain
                                                                            : rule.answer;
}
Continuation ContinuationOf(const LineBreak& b) { return AnswerOf(DecidingRule(b), b); }

// ---- What is only likely

bool IsFurtherIn(const Line& line, const Line& other) {
  return line.start_indent - other.start_indent > line.font_size / 2;
}

// The text goes on below it, back at the margin.
bool IsFirstLineSetIn(const LineBreak& b) {
  const Line* next = b.block.StateGetItem(b.index + 1);
  return next && IsFurtherIn(b.line, b.above) && IsFurtherIn(b.line, *next) &&
         ContinuationOf(LineBreak(b.block, b.index + 1)) == Continuation::kCertain;
}

// The next reference, say, of which all lines but the first are set in, or a heading below a list. A centred
// title above the first line of a text is set in further than that.
bool IsBelowHangingLines(const LineBreak& b) {
  if (b.index < 2 || !IsFurtherIn(b.above, b.line)) return false;
  const Line& first = *b.block.lines[b.index - 2];
  return IsFurtherIn(first, b.line) && (b.above.HasLabels() || !IsFurtherIn(first, b.above));
}

constexpr Rule<bool(const LineBreak&)> kNewParagraphs[] = {
    {"new text: a first line that is set in", IsFirstLineSetIn},
    {"new text: below lines that hang", IsBelowHangingLines},
};

// A name, say, may also begin something new, but not behind a full line of running text.
bool IsAmongRunningText(const LineBreak& b) {
  constexpr int kFurthest = 3;  // lines
  const bool has_case = !b.line.BeginsWith(base::CharClass::OtherLetter);
  const Continuation least = has_case ? Continuation::kCertain : Continuation::kLikely;
  const int end = std::min(b.index + kFurthest + 1, b.block.StateGetItemCount());
  for (int i = std::max(b.index - kFurthest, 1); i < end; ++i) {
    if (i != b.index && ContinuationOf(LineBreak(b.block, i)) >= least) return true;
  }
  return false;
}

// ---- Lists of short texts

// The longest title has no room for the next, the others have.
bool IsAmongTitlesInCapitals(const LineBreak& b) {
  constexpr int kFurthest = 3, kFewest = 2;  // lines
  constexpr float kSpare = 2;                // in font sizes
  if (!AreInCapitals(b)) return false;
  int with_room = 0;
  const int end = std::min(b.index + kFurthest + 1, b.block.StateGetItemCount());
  for (int i = std::max(b.index - kFurthest, 1); i < end; ++i) {
    const LineBreak other(b.block, i);
    with_room += AreInCapitals(other) && other.above.HasRoomFor(other.line, kSpare * other.line.font_size);
  }
  return with_room >= kFewest;
}

constexpr Rule<bool(const LineBreak&)> kListsOfTexts[] = {
    {"new text: three lines begin with the same word",
     [](const LineBreak& b) { return b.block.RepeatsFirstWord(b.index); }},
    {"new text: titles in capitals below each other", IsAmongTitlesInCapitals},
};

}  // namespace

bool CJXQDFLR_TextBlockProcessorState::ReadsOn(int index) const {
  int& known = Remembered(kReadsOn, index);
  if (known != kUnknown) return known;
  const LineBreak b(*this, index);
  const BreakRule& rule = DecidingRule(b);
  NoteDecision(*context, rule.name);
  const Continuation continuation = AnswerOf(rule, b);
  known = (continuation == Continuation::kCertain ||
           (continuation == Continuation::kLikely && !AnyOf(*context, kNewParagraphs, b) &&
            IsAmongRunningText(b))) &&
          !AnyOf(*context, kListsOfTexts, b);
  return known;
}

}  // namespace layout
