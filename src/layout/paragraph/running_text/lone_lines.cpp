// Names, addresses and short statements, each a paragraph of one line. They stand at even distances, so only
// a look at several of them tells that none goes on.

#include "base/text/unicode_classes.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// The lower line starts at the same place, and neither it nor the one above says that the text goes on.
bool MayBeginAfresh(const LineBreak& b) {
  if (b.above.ends_with_hyphen || IsOneOf(b.last, U",，、-–—(&/") || b.line.run_text.empty()) return false;
  return std::fabs(b.Indent()) < b.line.line_height / 2 &&
         FloatNearlyEqual(b.above.font_size, b.line.font_size, 0.5f) &&
         !b.line.BeginsWith(base::CharClass::LowerLetter);
}

// Further apart than lines with one and a half times the usual spacing.
bool AreSetApart(const LineBreak& b) {
  constexpr float kWideStep = 1.78f;  // in font sizes
  return b.block.BaselineDistance(b.index) > kWideStep * b.line.font_size && MayBeginAfresh(b);
}

// The dots of a leader end no sentence.
bool EndsSentence(const Line& line) {
  return IsOneOf(line.LastChar(), U".!?。．！？؟") && !line.has_leader && !line.has_leader_run;
}

bool AreSentencesOfOneLine(const LineBreak& b) {
  return EndsSentence(b.above) && EndsSentence(b.line) && MayBeginAfresh(b);
}

// An empty line stands between two sentences, each on its line. In text with that much spacing, some sentence
// would go on after another such gap.
bool AreSentencesAcrossEmptyLine(const LineBreak& b) {
  constexpr float kEmptyLine = 2.1f, kEven = 0.3f;  // in font sizes
  const float distance = b.block.BaselineDistance(b.index);
  if (!(distance >= kEmptyLine * b.line.font_size) || !AreSentencesOfOneLine(b)) return false;
  for (int i = 1; i < b.block.StateGetItemCount(); ++i) {
    const bool is_as_far = b.block.BaselineDistance(i) > distance - kEven * b.line.font_size;
    if (is_as_far && b.block.ReadsOn(i)) return false;
  }
  return true;
}

bool BeginsWithCapital(const Line& line) { return line.BeginsWith(base::CharClass::UpperLetter); }

// Text in scripts without capitals may break early for other reasons, such as a long foreign word.
bool StopsEarly(const LineBreak& b) {
  constexpr float kSpare = 8;  // in line heights
  return b.above.HasRoomFor(b.line, BeginsWithCapital(b.line) ? 0 : kSpare * b.line.line_height);
}

// Whether the lines around the break, as far as they are alike and evenly spaced, often had room for the next
// word. The longest of them never has, nor has one above a long word: where many begin with a capital, once
// will do. When several reach equally far, they fill a column.
bool StopShort(const LineBreak& b, bool (*are_alike)(const LineBreak&), int fewest_breaks) {
  constexpr int kFurthest = 10, kManyBreaks = 4;
  constexpr float kEven = 0.15f;  // in font sizes
  if (!are_alike(b) || (!BeginsWithCapital(b.line) && !StopsEarly(b))) return false;
  const auto is_full = [](const LineBreak& other) { return other.room < other.above.line_height; };
  const float distance = b.block.BaselineDistance(b.index);
  int breaks = 0, early = 0, capitals = 0, full = 0;
  const auto count = [&](int index) {
    const LineBreak other(b.block, index);
    if (!are_alike(other) ||
        !FloatNearlyEqual(b.block.BaselineDistance(index), distance, kEven * b.line.font_size)) {
      return false;
    }
    ++breaks;
    early += StopsEarly(other);
    full += is_full(other);
    capitals += BeginsWithCapital(other.line);
    return true;
  };
  const int last = std::min(b.index + kFurthest, b.block.StateGetItemCount() - 1);
  for (int i = b.index; i <= last && count(i); ++i) continue;
  for (int i = b.index - 1; i >= std::max(b.index - kFurthest, 1) && count(i); --i) continue;
  return breaks >= fewest_breaks && !(is_full(b) && full > 1) &&
         (2 * early > breaks || (capitals == breaks && breaks >= kManyBreaks && early > 0));
}

bool HasDigit(const Line& line) { return std::ranges::any_of(line.text, IsDigitOfAnyWidth); }

// A line without a sentence, such as "12 Mill Lane", "+420 724 919" or "Mon  9.00 - 17.00".
bool MayBeFact(const Line& line) {
  if (line.run_text.empty() || EndsSentence(line) || IsOneOf(line.LastChar(), U",;&/-–—")) return false;
  const base::MajorClass first = base::MajorClassOf(line.run_text.front());
  return BeginsWithCapital(line) || first == base::MajorClass::Number || first == base::MajorClass::Symbol;
}

bool HasFewWords(const Line& line) {
  constexpr int kMostBlanks = 4;
  return MayBeFact(line) && std::ranges::count(line.run_text, u' ') <= kMostBlanks;
}

// Returns the lines around the break that pass the test and stand below each other at even distances.
CJXQDFLR_IntRange LinesAlike(const LineBreak& b, bool (*test)(const Line&)) {
  constexpr int kFurthest = 10;   // lines
  constexpr float kEven = 0.15f;  // in font sizes
  const CJXQDFLR_TextBlockProcessorState& block = b.block;
  const float distance = block.BaselineDistance(b.index);
  const auto are_joined = [&](int index) {
    const LineBreak other(block, index);
    const float same_place = other.line.line_height / 2;
    const bool share_edge =
        std::fabs(other.Indent()) < same_place || std::fabs(other.room - other.line.end_indent) < same_place;
    return test(other.above) && test(other.line) && share_edge &&
           FloatNearlyEqual(other.above.font_size, other.line.font_size, 0.5f) &&
           FloatNearlyEqual(block.BaselineDistance(index), distance, kEven * b.line.font_size);
  };
  int begin = b.index, end = b.index;  // of the breaks
  while (begin > std::max(b.index - kFurthest, 0) && are_joined(begin)) --begin;
  while (end < std::min(b.index + kFurthest, block.StateGetItemCount()) && are_joined(end)) ++end;
  return {begin, end};
}

// "Lawn cutting, twice a month in summer 1370.00" above "Signs for the pond 31.78".
bool EndsWithAmount(const Line& line) { return MayBeFact(line) && IsDigitOfAnyWidth(line.LastChar()); }

// Three lines or more of an address, of opening hours or of a bank account. Some hold numbers, and the next
// word often had room, or all end with a number.
bool AreAddressLines(const LineBreak& b) {
  constexpr int kFewestLines = 3;
  CJXQDFLR_IntRange lines = LinesAlike(b, HasFewWords);
  if (lines.end < b.block.StateGetItemCount() && b.block.ReadsOn(lines.end))
    --lines.end;  // text begins there
  if (lines.Length() < kFewestLines) return false;

  int with_number = 0, ending_with_number = 0, early = 0;
  for (int i = lines.begin; i < lines.end; ++i) {
    const Line& line = *b.block.lines[i];
    with_number += HasDigit(line);
    ending_with_number += IsDigitOfAnyWidth(line.LastChar());
    early += i > lines.begin && LineBreak(b.block, i).HadRoomForNextWord();
  }
  return with_number > 0 && (early > 0 || ending_with_number == lines.Length());
}

// Whether all lines begin with a capital, and most words within them don't.
bool BeginWithCapitals(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines) {
  constexpr float kMostCapitals = 0.2f;
  int words = 0, capitals = 0;
  for (int i = lines.begin; i < lines.end; ++i) {
    const CJXQ_WideString& text = block.lines[i]->run_text;
    if (!BeginsWithCapital(*block.lines[i])) return false;
    for (size_t k = 1; k < text.size(); ++k) {
      if (text[k - 1] != u' ') continue;
      words += base::MajorClassOf(text[k]) == base::MajorClass::Letter;
      capitals += GetCharClass(text[k]) == base::CharClass::UpperLetter;
    }
  }
  return capitals <= kMostCapitals * words;
}

// "Account of the rowing club: 1234 5678" above "Sort code of the branch office: 20 30 40".
bool AreLongFacts(const LineBreak& b) {
  constexpr int kFewestLines = 4, kFewestNumbers = 2;
  const CJXQDFLR_IntRange lines = LinesAlike(b, MayBeFact);
  int with_number = 0;
  for (int i = lines.begin; i < lines.end; ++i) with_number += HasDigit(*b.block.lines[i]);
  return lines.Length() >= kFewestLines && with_number >= kFewestNumbers && BeginWithCapitals(b.block, lines);
}

// "Sweeping — Mr. Baker" above "Windows — the scouts".
bool IsNameWithDash(const Line& line) {
  const CJXQ_WideString& text = line.run_text;
  const size_t dash = text.find_first_of(u"–—");
  return dash != text.npos && dash > 1 && text[dash - 1] == u' ' && CharAt(text, dash + 1) == u' ' &&
         text.find_first_of(u"–—", dash + 1) == text.npos && MayBeFact(line);
}

// "Call the plumber about the kitchen tap" above "Pay the electricity bill" and "Return the library books":
// all lines but the longest had room for the next word, so that one is no wrap either.
bool AreNotices(const LineBreak& b) {
  constexpr int kFewestLines = 3, kMostBlanks = 9;  // text fills longer lines
  const CJXQDFLR_IntRange lines = LinesAlike(b, MayBeFact);
  int full = 0;
  for (int i = lines.begin; i < lines.end; ++i) {
    if (std::ranges::count(b.block.lines[i]->run_text, u' ') > kMostBlanks) return false;
    full += i > lines.begin && !StopsEarly(LineBreak(b.block, i));
  }
  return lines.Length() >= kFewestLines && full <= 1 && BeginWithCapitals(b.block, lines);
}

bool IsTitleInCapitals(const Line& line) {
  constexpr int kMostBlanks = 9;  // text fills longer lines
  return MayBeFact(line) && BeginsWithCapital(line) &&
         std::ranges::count(line.run_text, u' ') <= kMostBlanks &&
         std::ranges::none_of(line.run_text,
                              [](char16_t c) { return GetCharClass(c) == base::CharClass::LowerLetter; });
}

// "LETTERS TO THE MASTER" below "THE BOATS OF THE HARBOUR AND THEIR CREWS" and above "SALT AND WIND": all but
// the longest had more room than a title leaves that goes on.
bool AreTitlesInCapitals(const LineBreak& b) {
  constexpr int kFewestLines = 4;  // of three, two may be one title
  constexpr float kSpare = 4;      // in line heights
  const CJXQDFLR_IntRange lines = LinesAlike(b, IsTitleInCapitals);
  int full = 0;
  for (int i = lines.begin + 1; i < lines.end; ++i) {
    const Line& line = *b.block.lines[i];
    full += !b.block.lines[i - 1]->HasRoomFor(line, kSpare * line.line_height);
  }
  return lines.Length() >= kFewestLines && full <= 1;
}

}  // namespace

bool StandForThemselves(const LineBreak& b) {
  constexpr int kFewestPairs = 3;
  return b.block.IsAmongNumbers(b.index) || StopShort(b, AreSetApart, 1) ||
         StopShort(b, AreSentencesOfOneLine, 2) || AreSentencesAcrossEmptyLine(b) ||
         ((b.block.region_kind == RegionKind::kNone || b.block.region_kind == RegionKind::kFigure) &&
          (AreAddressLines(b) || AreLongFacts(b) || AreNotices(b) || AreTitlesInCapitals(b) ||
           LinesAlike(b, EndsWithAmount).Length() >= kFewestPairs ||
           LinesAlike(b, IsNameWithDash).Length() >= kFewestPairs));
}

}  // namespace layout
