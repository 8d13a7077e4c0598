// Lines that begin alike, or with a number: what looks like a label may be text, and lines may stand for
// themselves.

#include "base/utf8.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/verdicts.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/types/line_break.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

}  // namespace

// ---- Lines that begin alike

bool CJXQDFLR_TextBlockProcessorState::RepeatsFirstWord(int index) const {
  const Line& line = *lines[index];
  const size_t blank = line.run_text.find(u' ');
  if (blank == 0 || blank == CJXQ_WideString::npos) return false;
  constexpr ptrdiff_t kManyUnknown = 4;  // letters of a font that doesn't name them stand apart, like words
  if (std::ranges::count_if(line.run_text, base::IsHighSurrogate) > kManyUnknown) return false;
  // In running text, three lines may begin with the same word, but hardly with the same letter.
  if (blank > 1 && !lines[index - 1]->HasRoomFor(line)) return false;
  const std::u16string_view word = std::u16string_view(line.run_text).substr(0, blank + 1);
  // "% Opens the gate, and" above "% waits for the boats": behind the sign of a comment, a sentence goes on.
  const auto goes_on_with = [&](const Line& other, base::CharClass letter) {
    const size_t begin = word.size() + IsOpenPunctuation(CharAt(other.run_text, word.size()));
    return other.run_text.starts_with(word) && GetCharClass(CharAt(other.run_text, begin)) == letter;
  };
  if (goes_on_with(line, base::CharClass::LowerLetter) && std::ranges::any_of(lines, [&](const auto& other) {
        return goes_on_with(*other, base::CharClass::UpperLetter);
      })) {
    return false;
  }
  const auto begins_alike = [&](int other_index) {
    const Line* other = StateGetItem(other_index);
    return other && other->run_text.starts_with(word) &&
           std::fabs(other->start_indent - line.start_indent) < line.line_height / 2;
  };
  return begins_alike(index - 1) && (begins_alike(index - 2) || begins_alike(index + 1));
}

// ---- Lines that begin with numbers

namespace {

// "12", "½" or the 3 of "-3" at the head of the line. Empty for none.
std::u16string_view AmountAtHead(const Line& line) {
  std::u16string_view text = line.run_text;
  if (!text.empty() && IsOneOf(text.front(), U"-–−+±")) text.remove_prefix(1);
  const auto end = std::ranges::find_if_not(
      text, [](char16_t c) { return base::MajorClassOf(c) == base::MajorClass::Number; });
  return text.substr(0, end - text.begin());
}

// "49" above "50 }".
bool CountsOn(const Line& above, const Line& line) {
  const auto number = [](const Line& l) { return CJXQ_WideString(AmountAtHead(l)).GetInteger(); };
  return number(above) > 0 && number(line) == number(above) + 1;
}

// "9. Whoever has the key of number" above "5 asks at the door".
bool GoesOnBelowLabel(const Line& above, const Line& line) {
  const auto has_label = [](const Line& l) {
    const std::u16string_view amount = AmountAtHead(l), text = l.run_text;
    const std::u16string_view rest = text.substr(amount.data() + amount.size() - text.data());
    return IsOneOf(CharAt(rest, 0), U".)") && !IsDigitOfAnyWidth(CharAt(rest, 1));
  };
  return has_label(above) && !has_label(line) && !above.HasRoomFor(line);
}

// "… of September 13," above "2022, from the archive" goes on.
bool BeginWithNumbers(const Line& above, const Line& line) {
  if (AmountAtHead(above).empty() || AmountAtHead(line).empty() || GoesOnBelowLabel(above, line) ||
      std::fabs(above.start_indent - line.start_indent) > line.font_size) {
    return false;
  }
  return above.HasRoomFor(line) || CountsOn(above, line) || !IsOneOf(above.run_text.back(), U",;-–—&/(");
}

// Two lines of running text may begin with numbers, too, but hardly if these count on, if there was room for
// the next word, or if both lines end alike.
bool AreNumberedEntries(const Line& above, const Line& line) {
  return BeginWithNumbers(above, line) &&
         (above.HasRoomFor(line) || CountsOn(above, line) || EndWithSameName(above.run_text, line.run_text));
}

}  // namespace

bool CJXQDFLR_TextBlockProcessorState::IsAmongNumbers(int index) const {
  const auto holds = [this](bool (*test)(const Line&, const Line&), int i) {
    return i > 0 && i < StateGetItemCount() && test(*lines[i - 1], *lines[i]);
  };
  const auto are_entries = [&](int first) {  // three lines
    return holds(BeginWithNumbers, first + 1) && holds(BeginWithNumbers, first + 2) &&
           (holds(AreNumberedEntries, first + 1) || holds(AreNumberedEntries, first + 2));
  };
  const Line& above = *lines[index - 1];
  return are_entries(index - 2) || are_entries(index - 1) ||
         (are_entries(index) && (above.ends_with_sentence_mark || above.HasRoomFor(*lines[index])));
}

// ---- What only looks like a label

namespace {

// "… all signs on the keys," above "* and some others".
bool IsBelowComma(const LineBreak& b) {
  return !b.above.run_text.empty() && IsOneOf(b.above.run_text.back(), U",，、");
}

constexpr Rule<bool(const LineBreak&)> kWordsLikeLabels[] = {
    {"no label: a number in a sentence", [](const LineBreak& b) { return IsDigitOfAnyWidth(b.first); }},
    {"no label: a dash in a sentence", [](const LineBreak& b) { return IsOneOf(b.first, U"#-–—"); }},
    {"no label: a word that is a Roman number, too, such as \"di\"",
     [](const LineBreak& b) {
       return b.line.labels.front().form == number_form::kApart &&
              b.line.BeginsWith(base::CharClass::LowerLetter);
     }},
    // A letter of a font for formulas may have no Unicode, as some bullets.
    {"no label: a sign behind a comma",
     [](const LineBreak& b) {
       return IsBelowComma(b) && (IsOneOf(b.first, U"+*>") || base::IsHighSurrogate(b.first));
     }},
};

// Another line counts on from this one, or has such a label at the same place.
bool HasItemBeside(const LineBreak& b) {
  const Line& line = b.line;
  const LineLabel& label = line.labels.front();
  return std::ranges::any_of(b.block.lines, [&](const auto& other) {
    if (other.get() == &line || !other->HasLabels() || other->labels.front().form != label.form) return false;
    const bool is_bullet = label.code > label_code::kBullet;
    const bool is_below = other->labels.front().code == label.code &&
                          (!is_bullet || other->FirstChar() == line.FirstChar()) &&
                          std::fabs(other->start_indent - line.start_indent) < line.font_size / 2;
    return is_below || IsNextLabel(*other, line) || IsNextLabel(line, *other);
  });
}

// "9." above and "10." below leave no place for another number.
bool IsCountedAcross(const LineBreak& b) {
  int before = b.index - 1, after = b.index + 1;
  while (before >= 0 && !b.block.lines[before]->HasLabels()) --before;
  while (after < b.block.StateGetItemCount() && !b.block.lines[after]->HasLabels()) ++after;
  return IsDigitOfAnyWidth(b.first) && before >= 0 && after < b.block.StateGetItemCount() &&
         IsNextLabel(*b.block.lines[before], *b.block.lines[after]);
}

}  // namespace

bool CJXQDFLR_TextBlockProcessorState::HasLabelInText(int index) const {
  int& known = Remembered(kLabelInText, index);
  if (known != kUnknown) return known;
  const LineBreak b(*this, index);
  const CJXQ_WideString& text = b.above.run_text;
  const bool may_go_on =
      !text.empty() && (base::MajorClassOf(text.back()) == base::MajorClass::Letter || IsBelowComma(b));
  known = may_go_on && b.line.HasLabels() && !b.HadRoomForNextWord() &&
          (!HasItemBeside(b) || IsCountedAcross(b)) && AnyOf(*context, kWordsLikeLabels, b);
  return known;
}

}  // namespace layout
