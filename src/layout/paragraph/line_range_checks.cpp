// What the recognisers ask a block about ranges of its lines: questions of CJXQDFLR_TextBlockProcessorState.
//
// They ask about every range of a segment, in the order of its first line. So an answer that holds for all
// longer ranges too is worked out once for each first line.

#include "base/utf8.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

constexpr int kUnknown = -1;

bool IsUnderlineOnly(const Line& line) {
  return line.has_full_underline && line.is_rule_line && line.text.empty();
}

}  // namespace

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
  return NextWhere(kIsEmpty, range.begin, is_empty) >= range.end - 1;
}

bool CJXQDFLR_TextBlockProcessorState::HasBareLine(CJXQDFLR_IntRange range) const {
  const auto is_bare = [this](int i) {
    const bool is_underline = edition() == Edition::Full && lines[i]->has_full_underline;
    return lines[i]->has_no_content && !lines[i]->has_formula && !is_underline;
  };
  return NextWhere(kIsBare, range.begin, is_bare) < range.end;
}

// ---- Lines of a special kind

bool CJXQDFLR_TextBlockProcessorState::NoOperatorTail(CJXQDFLR_IntRange range) const {
  return NextWhere(kHasGaps, range.begin, [this](int i) { return lines[i]->has_column_gaps; }) >= range.end;
}

bool CJXQDFLR_TextBlockProcessorState::AnyLineHasMarkers(CJXQDFLR_IntRange range) const {
  return NextWhere(kHasLabels, range.begin, [this](int i) { return lines[i]->HasLabels(); }) < range.end;
}

bool CJXQDFLR_TextBlockProcessorState::MarkersOnlyOnFirstLine(CJXQDFLR_IntRange range) const {
  return range.Length() < 2 || !AnyLineHasMarkers({range.begin + 1, range.end});
}

bool CJXQDFLR_TextBlockProcessorState::NoOutlineLines(CJXQDFLR_IntRange range, bool skip_flagged) const {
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
  if (is_full && has_label_column && block_mean_line_height < kSmallPrint) return false;
  const auto is_special = [&](int i) {
    const Line& line = *lines[i];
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
  const auto is_no_listing = [&](int i) {
    const Line& line = *lines[i];
    return line.is_emphasized || !line.is_ascii || !line.latin_only ||
           (line.is_bracket_enclosed && line.text.size() < kShortNote) || line.LastChar() == u'.';
  };
  return NextWhere(kIsNoListing, range.begin, is_no_listing) >= range.end;
}

bool CJXQDFLR_TextBlockProcessorState::HasColonLabelGap(CJXQDFLR_IntRange range) const {
  const auto has_colon_before = [this](const Line& line, const CJXQDFLR_FloatRange& gap) {
    const float sign = frame.Sign(kLineStart), start = sign > 0 ? gap.lo : gap.hi;
    const CJXQDFLR_TextElement* last = nullptr;
    for (const CJXQDFLR_ContentElement* content : line.content().Elements()) {
      if (content->IsText() && (frame.Edge(BoxOf(*content), kLineEnd) - start) * sign <= 0)
        last = AsTextElement(content);
    }
    return last && IsOneOf(last->GetCharCodePoint(last->GetLastCharIndex()), U":：");
  };
  for (int i = range.begin; i < range.end; ++i) {
    for (int gap = 0; lines[i]->is_dialogue && gap < lines[i]->part_ranges.GapCount(); ++gap) {
      if (has_colon_before(*lines[i], lines[i]->part_ranges.GapAt(gap))) return true;
    }
  }
  return false;
}

// ---- Changes from line to line

namespace {

// A word of letters; addresses on the web hold dots.
bool BeginsWithPlainWord(const Line& line) {
  const std::u16string_view word = std::u16string_view(line.run_text).substr(0, line.run_text.find(u' '));
  return word.find_first_of(u"./") >= word.size() - 1;
}

// Ideographs and kana may be parted anywhere.
bool BreaksAnywhere(const Line& line) {
  const base::Script script = GetUnicodeScript(line.run_text.front());
  return IsCjkScript(script) && script != base::Script::Hangul;
}

// Small letters begin nothing, but for addresses and unmarked items.
bool BeginsWithSmallLetter(const Line& line) {
  const std::u16string_view word = std::u16string_view(line.run_text).substr(0, line.run_text.find(u' '));
  return line.BeginsWith(base::CharClass::LowerLetter) && word.find(u'@') == word.npos;
}

bool IsInCapitals(const Line& line) {
  return line.BeginsWith(base::CharClass::UpperLetter) && std::ranges::none_of(line.run_text, [](char16_t c) {
           return GetCharClass(c) == base::CharClass::LowerLetter;
         });
}

// A line that ends with a number goes on, unless the one below does so too: "Telephone 555 20" above
// "fax 555 21".
bool MayGoOnBehind(const Line& above, const Line& line) {
  using base::MajorClass;
  const CJXQ_WideString& text = above.run_text;
  const char16_t last = text.back();
  if (base::MajorClassOf(last) == MajorClass::Letter || IsOneOf(last, U",-&/")) return true;
  if (last == u';') {  // a statement of a program ends with a bracket, too
    return BeginsWithSmallLetter(line) && base::MajorClassOf(text[text.size() - 2]) == MajorClass::Letter;
  }
  if (IsClosePunctuation(last)) {  // "(The list is long.)" ends a text
    const bool ends_sentence = IsOneOf(CharAt(text, text.size() - 2), U".!?") && !BeginsWithSmallLetter(line);
    return !above.is_bracket_enclosed && !ends_sentence;
  }
  return base::MajorClassOf(last) == MajorClass::Number &&
         base::MajorClassOf(line.run_text.back()) != MajorClass::Number;
}

// "rooms in the" above "hotel. Groups are": a sentence ends in the midst of the line.
bool EndsSentenceInside(const Line& line) {
  const CJXQ_WideString& text = line.run_text;
  const size_t end = text.find(u'.');
  const size_t next = end == text.npos ? end : text.find_first_not_of(u' ', end + 1);
  return next != text.npos && next > end + 1 && GetCharClass(text[next]) == base::CharClass::UpperLetter &&
         end > 2 && base::MajorClassOf(text[end - 1]) != base::MajorClass::Symbol;
}

// By how much the text ends before the block does where something stands beside it: the line above and two
// next to it reach equally far.
float NarrowerAbove(std::span<const std::unique_ptr<Line>> lines, int index) {
  constexpr int kLines = 3;
  constexpr float kEven = 1;   // in font sizes
  constexpr float kFarIn = 4;  // a formula, or other lines in the middle
  const Line& above = *lines[index - 1];
  if (above.start_indent - lines[index]->start_indent > kFarIn * above.font_size) return 0;
  const int end = std::min(index + kLines, static_cast<int>(lines.size()) + 1);
  for (int last = index; last < end; ++last) {
    if (last < kLines) continue;
    float least = kNaN, most = kNaN;
    for (const auto& line : lines.subspan(last - kLines, kLines)) {
      if (!(least <= line->end_indent)) least = line->end_indent;
      if (!(most >= line->end_indent)) most = line->end_indent;
    }
    if (least > 0 && most - least < kEven * above.font_size) return least;
  }
  return 0;
}

// "Storage" in bold above "mRNA vaccines need a cold room.", or a bold title below an item without a full
// stop.
bool IsTitleBesideText(const Line& above, const Line& line) {
  constexpr float kShort = 5;  // in font sizes: words in bold that go on below fill their line
  if (above.is_emphasized == line.is_emphasized) return false;
  return above.is_emphasized ? above.HasRoomFor(line)
                             : line.BeginsWith(base::CharClass::UpperLetter) &&
                                   !line.ends_with_sentence_mark && line.end_indent > kShort * line.font_size;
}

enum class Continuation : uint8_t { kNone, kLikely, kCertain };

// "26th August" above "2019. The price includes": hardly an item.
bool BeginsWithYear(const Line& line) {
  constexpr size_t kDigits = 4;
  const std::u16string_view text = line.run_text;
  return (text.starts_with(u"19") || text.starts_with(u"20")) && text.size() > kDigits &&
         std::ranges::all_of(text.substr(0, kDigits), IsDigitOfAnyWidth) && !IsDigitOfAnyWidth(text[kDigits]);
}

// Whether a date is cut before its year: "on the 26th August" above "2019. The price includes".
bool GoesOnWithYear(const Line& above, const Line& line) {
  const std::u16string_view text = above.run_text;
  const size_t month = text.rfind(u' ');
  if (month == text.npos || month == 0 || !BeginsWithYear(line)) return false;
  const size_t day = text.rfind(u' ', month - 1) + 1;  // 0 where the line begins with it
  return IsDigitOfAnyWidth(text[day]) && std::ranges::all_of(text.substr(month + 1), [](char16_t c) {
           return base::MajorClassOf(c) == base::MajorClass::Letter;
         });
}

// How the lower line goes on from a line of text that had no room for its first word. Beside a picture, the
// text ends `narrower` than the block.
Continuation ContinuationOf(const Line& above, const Line& line, float narrower) {
  using enum Continuation;
  constexpr int kFewestBlanks = 4, kFewestIdeographs = 12;
  constexpr float kSameSize = 1.2f;    // points
  constexpr float kRaggedEdge = 3.7f;  // in font sizes
  const auto is_plain = [](const Line& l) {
    const bool has_leader = (l.has_leader || l.has_leader_run) && !l.closes_open_bracket;
    return !l.run_text.empty() && !l.has_column_gaps && !has_leader;
  };
  const bool is_lone_quote = line.run_text.size() == 1 && line.BeginsWith(base::CharClass::FinalQuote);
  if (is_lone_quote || GoesOnWithYear(above, line)) return kCertain;
  if (!is_plain(above) || !is_plain(line) || line.HasLabels() || above.HasOptions() ||
      !FloatNearlyEqual(above.font_size, line.font_size, kSameSize)) {
    return kNone;
  }
  if (line.has_drawn_box) return kNone;
  if (IsTitleBesideText(above, line)) return kNone;
  const Continuation likely = line.closes_open_bracket ? kCertain : kLikely;
  if (BreaksAnywhere(line)) {
    if (above.text.size() < kFewestIdeographs) return kNone;
    if (StartsWithParticle(line.text) && !above.HasLabels() && !IsOneOf(above.run_text.back(), U"。."))
      return kCertain;
    const bool is_full = above.end_indent < above.font_size;
    return is_full && !IsPunctuation(above.run_text.back()) ? likely : kNone;
  }
  if (!MayGoOnBehind(above, line)) return kNone;
  if (BeginsWithSmallLetter(line) && EndsSentenceInside(line)) return kCertain;
  if (std::ranges::count(above.run_text, u' ') < kFewestBlanks) {
    // A narrow column holds few words. "Weedkiller 6000" above "alum" are two of a list.
    return BeginsWithSmallLetter(line) && BeginsWithPlainWord(line) &&
                   above.BeginsWith(base::CharClass::UpperLetter) &&
                   base::MajorClassOf(above.run_text.back()) != base::MajorClass::Number &&
                   !above.HasRoomFor(line)
               ? kCertain
               : kNone;
  }

  if (BeginsWithSmallLetter(line) || (IsInCapitals(above) && IsInCapitals(line))) {
    // The lines around may reach further.
    const bool ends_with_letter = base::MajorClassOf(above.run_text.back()) == base::MajorClass::Letter;
    const float margin = ends_with_letter ? kRaggedEdge * above.font_size : 0;
    if (!ends_with_letter && !IsOneOf(above.run_text.back(), U",&")) narrower = 0;
    return above.HasRoomFor(line, narrower + margin) ? kNone : kCertain;
  }
  // "Mr. Clark" begins like "A. Results".
  const bool is_numbered =
      above.has_heading_number && GetCharClass(above.run_text[1]) != base::CharClass::LowerLetter;
  const bool is_heading =
      is_numbered || (above.is_emphasized && (above.has_heading_number || !line.is_emphasized));
  return above.HasRoomFor(line, narrower) || is_heading ? kNone : likely;
}

// Titles in capitals below each other: the longest has no room for the next, the others have.
bool IsAmongTitlesInCapitals(std::span<const std::unique_ptr<Line>> lines, int index) {
  constexpr int kFurthest = 3, kFewest = 2;  // lines
  constexpr float kSpare = 2;                // in font sizes
  const auto are_in_capitals = [&](int i) { return IsInCapitals(*lines[i - 1]) && IsInCapitals(*lines[i]); };
  if (!are_in_capitals(index)) return false;
  int with_room = 0;
  const int end = std::min(index + kFurthest + 1, static_cast<int>(lines.size()));
  for (int i = std::max(index - kFurthest, 1); i < end; ++i)
    with_room += are_in_capitals(i) && lines[i - 1]->HasRoomFor(*lines[i], kSpare * lines[i]->font_size);
  return with_room >= kFewest;
}

}  // namespace

bool CJXQDFLR_TextBlockProcessorState::ReadsOn(int index) const {
  constexpr int kFurthest = 3;  // lines
  int& known = Remembered(kReadsOn, index);
  if (known != kUnknown) return known;
  const auto continuation = [this](int i) {
    return ContinuationOf(*lines[i - 1], *lines[i], NarrowerAbove(lines, i));
  };
  const auto is_further_in = [this](int line, int other) {
    return lines[line]->start_indent - lines[other]->start_indent > lines[line]->font_size / 2;
  };
  // The text goes on below it, back at the margin.
  const bool is_first_line = index + 1 < StateGetItemCount() && is_further_in(index, index - 1) &&
                             is_further_in(index, index + 1) &&
                             continuation(index + 1) == Continuation::kCertain;
  // The next reference, say, of which all lines but the first are set in.
  const bool hangs_above = index > 1 && is_further_in(index - 1, index) && is_further_in(index - 2, index);
  const bool has_case = !lines[index]->BeginsWith(base::CharClass::OtherLetter);
  Continuation needed = Continuation::kCertain;
  if (continuation(index) == Continuation::kLikely && !is_first_line && !hangs_above) {
    // A name, say, may also begin something new, but not behind a full line of running text.
    const int end = std::min(index + kFurthest + 1, StateGetItemCount());
    for (int i = std::max(index - kFurthest, 1); i < end; ++i) {
      const Continuation least = has_case ? Continuation::kCertain : Continuation::kLikely;
      if (i != index && continuation(i) >= least) needed = Continuation::kLikely;
    }
  }
  known = continuation(index) >= needed && !RepeatsFirstWord(index) && !IsAmongNumbers(index) &&
          !IsAmongTitlesInCapitals(lines, index);
  return known;
}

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

namespace {

// "12", "½" or the 3 of "-3" at the head of the line. Empty for none.
std::u16string_view AmountAtHead(const Line& line) {
  std::u16string_view text = line.run_text;
  if (!text.empty() && IsOneOf(text.front(), U"-–−+±")) text.remove_prefix(1);
  const auto end = std::ranges::find_if_not(
      text, [](char16_t c) { return base::MajorClassOf(c) == base::MajorClass::Number; });
  return text.substr(0, end - text.begin());
}

// "b Totals" below "29a Totals" is another entry. Small words such as "to" may end two lines of a text.
bool EndWithSameName(const Line& above, const Line& line) {
  const auto last_word = [](const Line& l) {
    return std::u16string_view(l.run_text).substr(l.run_text.rfind(u' ') + 1);
  };
  const std::u16string_view word = last_word(line);
  return !word.empty() && GetCharClass(word.front()) == base::CharClass::UpperLetter &&
         word == last_word(above);
}

// What stands behind that amount.
std::u16string_view TextBehindAmount(const Line& line) {
  const std::u16string_view amount = AmountAtHead(line), text = line.run_text;
  return text.substr(amount.data() + amount.size() - text.data());
}

// "49" above "50 }", but not "0.50" above "1.00".
bool CountsOn(const Line& above, const Line& line) {
  const auto number = [](const Line& l) {
    const std::u16string_view rest = TextBehindAmount(l);
    const bool is_decimal = IsOneOf(CharAt(rest, 0), U".,") && IsDigitOfAnyWidth(CharAt(rest, 1));
    return is_decimal ? 0 : CJXQ_WideString(AmountAtHead(l)).GetInteger();
  };
  return number(above) > 0 && number(line) == number(above) + 1;
}

// "9. Whoever has the key of number" above "5 asks at the door".
bool GoesOnBelowLabel(const Line& above, const Line& line) {
  const auto has_label = [](const Line& l) {
    const std::u16string_view rest = TextBehindAmount(l);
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
  return above.HasRoomFor(line) || CountsOn(above, line) ||
         (!BeginsWithYear(line) && !IsOneOf(above.run_text.back(), U",;-–—&/("));
}

// Two lines of running text may begin with numbers, too, but hardly if these count on, if there was room for
// the next word, or if both lines end alike.
bool AreNumberedEntries(const Line& above, const Line& line) {
  return BeginWithNumbers(above, line) &&
         (above.HasRoomFor(line) || CountsOn(above, line) || EndWithSameName(above, line));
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

bool CJXQDFLR_TextBlockProcessorState::HasLabelInText(int index) const {
  int& known = Remembered(kLabelInText, index);
  if (known != kUnknown) return known;
  const Line &above = *lines[index - 1], &line = *lines[index];
  const char16_t last = above.run_text.empty() ? u'\0' : above.run_text.back();
  // "… all signs on the keys," above "* and some others": hardly an item where it is the only one.
  const bool is_after_comma = IsOneOf(last, U",，、");
  // "di" is a word as well as a number. A letter of a font for formulas may have no Unicode, as some bullets.
  const bool may_be_text =
      line.HasLabels() &&
      (IsDigitOfAnyWidth(line.FirstChar()) || IsOneOf(line.FirstChar(), U"#-–—") ||
       (line.labels.front().form == number_form::kApart && line.BeginsWith(base::CharClass::LowerLetter)) ||
       (is_after_comma && (IsOneOf(line.FirstChar(), U"+*>") || base::IsHighSurrogate(line.FirstChar()))));
  const auto is_item_beside = [&](const auto& other) {
    if (other.get() == &line || !other->HasLabels() ||
        other->labels.front().form != line.labels.front().form) {
      return false;
    }
    const bool is_bullet = line.labels.front().code > label_code::kBullet;
    const bool is_below = other->labels.front().code == line.labels.front().code &&
                          (!is_bullet || other->FirstChar() == line.FirstChar()) &&
                          std::fabs(other->start_indent - line.start_indent) < line.font_size / 2;
    return is_below || IsNextLabel(*other, line) || IsNextLabel(line, *other);
  };
  // "9." above and "10." below leave no place for another number.
  const auto is_counted_across = [&] {
    int before = index - 1, after = index + 1;
    while (before >= 0 && !lines[before]->HasLabels()) --before;
    while (after < StateGetItemCount() && !lines[after]->HasLabels()) ++after;
    return IsDigitOfAnyWidth(line.FirstChar()) && before >= 0 && after < StateGetItemCount() &&
           IsNextLabel(*lines[before], *lines[after]);
  };
  known = may_be_text && (base::MajorClassOf(last) == base::MajorClass::Letter || is_after_comma) &&
          (!above.HasRoomFor(line) || BeginsWithYear(line)) &&
          (std::ranges::none_of(lines, is_item_beside) || is_counted_across());
  return known;
}

bool CJXQDFLR_TextBlockProcessorState::SameRotation(CJXQDFLR_IntRange range) const {
  const auto is_turned = [this](int i) {
    return lines[i]->element->GetOrientation().GetWritingDirection() !=
           lines[i - 1]->element->GetOrientation().GetWritingDirection();
  };
  return range.Length() < 2 || NextWhere(kIsTurned, range.begin + 1, is_turned) >= range.end;
}

bool CJXQDFLR_TextBlockProcessorState::LinesJoinAsParagraph(CJXQDFLR_IntRange range) const {
  constexpr int kFewWords = 5;  // in a line of an address, say
  const auto changes_color = [this](int i) {
    const Line &above = *lines[i - 1], &line = *lines[i];
    if (line.is_bracketed_number_only || (edition() == Edition::Full && IsUnderlineOnly(line))) return false;
    const float same_size = std::max(1.2f, 0.1f * std::min(above.font_size, line.font_size));
    // In running text a long word, such as a coloured address, may have had no room above.
    const bool is_text = std::ranges::count(above.run_text, u' ') >= kFewWords;
    const float room = std::max(0.5f * block_mean_line_height, is_text ? line.RoomNeededBehind(above) : 0);
    const bool fills_line = above.end_indent + line.start_indent < room && !above.ends_with_sentence_mark &&
                            FloatNearlyEqual(above.font_size, line.font_size, same_size);
    return !fills_line && !IsNumberSeparatorChar(above.LastChar()) && !line.same_color_as_previous;
  };
  return range.Length() < 2 || NextWhere(kChangesColor, range.begin + 1, changes_color) >= range.end;
}

int CJXQDFLR_TextBlockProcessorState::FindChangeOfWeight(int first) const {
  constexpr int kClearlyApart = 100;
  CJXQDFLR_IntRange weights = lines[first]->font_weight_range;
  if (!weights.IsValid()) return StateGetItemCount();
  const int end = EndOfQuestions(first);
  for (int i = first + 1; i < end; ++i) {
    const Line &above = *lines[i - 1], &line = *lines[i];
    if (line.same_style_as_previous || ReadsOn(i)) {
      weights.Union(line.font_weight_range);
      continue;
    }
    const bool is_wrapped_entry =
        line.has_leader && line.is_contents_entry && line.has_leading_leaders && !above.is_contents_entry;
    if (!line.font_weight_range.IsValid() || is_wrapped_entry) continue;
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
    if (!(lines[i]->line_height > smallest)) smallest = lines[i]->line_height;
  }
  return smallest;
}

bool CJXQDFLR_TextBlockProcessorState::FirstLineLeftmost(CJXQDFLR_IntRange range) const {
  const Line& first = *lines[range.begin];
  if (range.Length() == 2) {
    // A numbered entry that goes on on a line with dots and the page number.
    const Line& second = *lines[range.begin + 1];
    if (first.HasLabels() && !first.is_contents_entry && !first.has_leader && !second.HasLabels() &&
        second.is_contents_entry && second.has_leader && second.font_size > second.start_indent) {
      return true;
    }
  }
  for (int i = range.begin; i < range.end; ++i) {
    if (lines[i]->indent_level < first.indent_level) return false;
  }
  return true;
}

bool CJXQDFLR_TextBlockProcessorState::LineHeightsUniform(CJXQDFLR_IntRange range) const {
  float lowest = kNaN, highest = kNaN, smallest = kNaN, largest = kNaN;
  for (int i = range.begin; i < range.end; ++i) {
    const Line& line = *lines[i];
    if (!(lowest <= line.line_height)) lowest = line.line_height;
    if (!(highest >= line.line_height)) highest = line.line_height;
    if (!(smallest <= line.font_size)) smallest = line.font_size;
    if (!(largest >= line.font_size)) largest = line.font_size;
  }
  const bool are_same = FloatNearlyEqual(smallest, lowest) && FloatNearlyEqual(largest, highest);
  return !(FloatRatioMaxOverMin(lowest, highest) > 2) &&
         !(FloatRatioMaxOverMin(smallest, largest) > (are_same ? 2 : 1.57f));
}

std::optional<int> StatisticLineFirstPositive(const LineHead& line) {
  for (const LineLabel& label : line.labels) {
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
  const Line &above = *block.lines[index - 1], &line = *block.lines[index];
  float widest = (line.has_leading_leaders || line.has_leader) && line.is_contents_entry ? 1.7f : 1.6f;
  if (mean_gap > 1.9f * height) widest = 2;
  if (range.Length() == 2 && mean_gap > 1.6f * height) widest = 1.72f;
  return above.IsWrappedBefore(line) ? 2 : widest;
}

// A short line between two long ones.
bool IsShortBetweenLong(const ReadingFrame& frame, const Line& above, const Line& line, const Line& next,
                        float height) {
  const CJXQDFLR_FloatRange all = frame.Along(above.bbox.United(line.bbox).United(next.bbox));
  const auto is_long = [&](const Line& other) {
    return frame.Along(other.bbox).Length() > 0.8f * all.Length();
  };
  const float room =
      frame.Sign(kLineStart) > 0 ? all.hi - frame.Along(line.bbox).hi : frame.Along(line.bbox).lo - all.lo;
  return is_long(above) && room > 0.5f * all.Length() && is_long(next) && all.Length() > 10.5f * height;
}

}  // namespace

bool CJXQDFLR_TextBlockProcessorState::SpacingConsistent(CJXQDFLR_IntRange range) const {
  constexpr float kEven = 0.05f;  // of the line height
  if (range.Length() < 2) return true;
  const float height = MeanLineHeight(range), mean_gap = std::max(MeanLineGap(range), 0.0f);
  // A line of low letters has more white above it, though the lines stand evenly.
  const auto stands_evenly = [&](int i) {
    return i - 1 > range.begin && std::fabs(BaselineDistance(i) - BaselineDistance(i - 1)) < kEven * height;
  };
  float gap = 0;
  for (int i = range.begin + 1; i < range.end; ++i) {
    gap = std::max(LineGapBefore(i), 0.0f);
    const float white = stands_evenly(i) ? std::min(gap, mean_gap) : gap;
    if ((white - mean_gap > 0.23f * height && mean_gap > 3.5f) ||
        white > WidestGap(*this, range, i, mean_gap, height) * height) {
      return false;
    }
  }

  // The lines above it.
  if (range.begin - 3 > segment_lines.begin) {
    const float before = std::max(MeanLineGap({range.begin - 3, range.begin}), 0.0f);
    if (LineGapBefore(range.begin + 1) - before > 0.9f * height) return false;
  }

  // The line below it may belong to the last one rather than that to the line above.
  if (range.end >= segment_lines.end || range.end >= StateGetItemCount()) return true;
  const float next_gap = LineGapBefore(range.end);
  if (!(gap - next_gap > 0.2f * height) || gap < std::min(0.4f * height, 3.0f)) return true;
  const Line &above = *lines[range.end - 2], &last = *lines[range.end - 1], &next = *lines[range.end];
  if (next_gap < -0.5f && !next.same_style_as_previous && !next.same_color_as_previous) return true;
  if (edition() == Edition::Full && next.font_size > 1.3f * last.font_size && next.HasLabels() &&
      HasPageNumber(last)) {
    return true;
  }
  const float step = std::fabs(BaselineDistance(range.end)) - std::fabs(BaselineDistance(range.end - 1));
  if (HasPageNumber(next) && HasPageNumber(last)) {
    if (std::fabs(step) <= 0.2f * height) return true;
  } else if (std::fabs(step) <= kEven * height && (!above.HasLabels() || !above.HasRoomFor(last))) {
    return true;  // no short items below each other, of which the second shows no label
  }
  if (above.end_indent + last.start_indent < 0.5f * height && last.run_text.size() < 3) return true;
  if (!(height > gap)) return false;
  return IsShortBetweenLong(frame, above, last, next, height) ||
         (lines[range.begin]->HasLabels() && next.HasLabels());
}

// ---- Table cells

namespace {

struct CellSizes {
  float length, depth;              // of the cell, along and across the lines
  float block_length, block_depth;  // of the text in it
  float height;                     // the mean line height
  bool is_in_first_row;
};

// Of the cell that the block is all there is in.
std::optional<CellSizes> CellAround(const CJXQDFLR_TextBlockProcessorState& block) {
  const CJXQDFLR_StructureElement* cell = FindAncestor(*block.element, StructureType::kTableCell);
  if (!cell || cell->GetContents().Count() != 1) return std::nullopt;
  const CJXQDFLR_Rect box = BoxOf(*cell);
  if (box.IsInvalid() || block.block_rect.IsInvalid()) return std::nullopt;
  const ReadingFrame& frame = block.frame;
  return CellSizes{.length = frame.Along(box).Length(),
                   .depth = frame.Across(box).Length(),
                   .block_length = frame.Along(block.block_rect).Length(),
                   .block_depth = frame.Across(block.block_rect).Length(),
                   .height = block.block_mean_line_height,
                   .is_in_first_row = cell->GetAttr(attr::kRowColSpan).rows.begin == 0};
}

bool StandApartInWideCell(const Line& above, const Line& line, float height, Edition edition) {
  constexpr PerEdition<float> kFarFromEnd{.full = 7.5f, .lite = 6.5f};
  const float far = kFarFromEnd[edition] * height;
  if (above.cell_end_indent > far && line.cell_end_indent > far) return true;
  if (above.cell_start_indent > 6.5f * height &&
      FloatNearlyEqual(above.cell_start_indent, line.cell_start_indent, height)) {
    return true;
  }
  return edition == Edition::Full && above.ends_with_sentence_mark && line.cell_start_indent > 3 * height &&
         FloatNearlyEqual(line.cell_start_indent, line.cell_end_indent, 0.5f * height);
}

// The cell had no room for the next word.
bool IsWrappedInCell(const Line& above, const Line& line) {
  constexpr float kPadding = 0.5f, kWhiteOfBracket = 0.5f;  // in font sizes; the first at either side
  // A line of single letters, such as "A B", holds as many values.
  const auto is_number = [](const Line& l) {
    return l.is_digits_and_punct || l.run_text.size() + 1 >= 2 * l.text.size();
  };
  if (line.run_text.empty() || above.ends_with_sentence_mark || IsClosePunctuation(above.LastChar()) ||
      (is_number(above) && is_number(line)) || EndWithSameName(above, line)) {
    return false;
  }
  const float word = BreaksAnywhere(line) ? above.font_size : line.RoomNeededBehind(above);
  const float white = 2 * kPadding + (above.starts_with_open_quote ? kWhiteOfBracket : 0);
  return above.cell_start_indent + above.cell_end_indent < word + white * above.font_size;
}

bool StandApartInNarrowCell(const Line& above, const Line& line, const CellSizes& cell, bool is_last) {
  const auto is_centred = [&](const Line& l) {
    return std::fabs(l.start_indent - l.end_indent) < 0.7f * cell.height;
  };
  if (above.is_bracketed_number_only && line.is_bracketed_number_only) return true;
  if (IsWrappedInCell(above, line)) return false;
  if (is_centred(above) && is_centred(line)) {
    const size_t length = above.text.size();
    if (FloatNearlyEqual(cell.depth, cell.block_depth, 0.5f * cell.block_depth) && length > 0 && length < 6 &&
        line.text.size() == length) {
      return true;
    }
    const bool are_latin = above.latin_only && line.latin_only;
    const bool is_title = cell.is_in_first_row && !above.is_digits_and_punct && !line.is_digits_and_punct;
    if (!(are_latin && is_title)) {
      if (!is_last && (above.start_indent > cell.height || line.start_indent > cell.height)) return true;
      if (are_latin) return true;
    }
  }
  return line.LastChar() != 0 && line.LastChar() == above.LastChar() &&
         FloatNearlyEqual(above.end_indent, line.end_indent, 1);
}

// Whether more brackets are opened than closed, so that the next line goes on.
bool LeavesBracketOpen(const Line& line) {
  int open = 0;
  for (const char16_t c : line.text) open += IsOpenPunctuation(c) - (open > 0 && IsClosePunctuation(c));
  return open > 0;
}

}  // namespace

bool CJXQDFLR_TextBlockProcessorState::CellLayoutAllows(CJXQDFLR_IntRange range) const {
  constexpr float kWideBlock = 300, kMiddlingBlock = 150, kNarrowBlock = 65, kTinyBlock = 50;  // points
  if (range.Length() < 2 || region_kind != RegionKind::kTable) return true;
  const std::optional<CellSizes> cell = CellAround(*this);
  if (!cell || cell->block_length > kWideBlock) return true;
  if (edition() == Edition::Full && cell->length > 2 * cell->block_length &&
      cell->block_length > kMiddlingBlock) {
    return true;
  }
  const float height = cell->height;
  if (cell->depth > 3 * height && FloatNearlyEqual(cell->depth, cell->block_depth, 2 * height) &&
      cell->block_length < kTinyBlock && cell->length > 10 * cell->block_length) {
    return false;
  }
  for (int i = range.begin + 1; i < range.end; ++i) {
    if (ReadsOn(i) || lines[i]->closes_open_bracket || LeavesBracketOpen(*lines[i - 1])) continue;
    const Line &above = *lines[i - 1], &line = *lines[i];
    if (cell->block_length > kNarrowBlock ? StandApartInWideCell(above, line, height, edition())
                                          : StandApartInNarrowCell(above, line, *cell, i == range.end - 1)) {
      return false;
    }
  }
  return true;
}

}  // namespace layout
