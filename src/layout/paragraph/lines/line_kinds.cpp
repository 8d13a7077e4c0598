// What kind of text a line holds, told from its characters.

#include "base/ascii.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/text_recognizers.h"
#include "layout/framework/fonts/code_text.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {

// Sets the flags that tell what a line holds, such as its scripts, how it ends, and whether it is
// a contact, a date, two spread words or a page reference. The Detect methods read fields already
// filled, like text, part_ranges and line_height; where one gives up early, its flag stays as it
// was. Some build on others: DetectContactLine reads latin_only from ClassifyScripts,
// DetectChineseDate reads ends_with_sentence_mark from DetectSentenceEnd, and DetectTwoWordLine
// asks for labels, so these must be settled first. IsDigitCommaDashLine and IsPageReferenceText
// return their answers instead of storing them.
void LineWording::ClassifyScripts() {
  using base::Script;
  bool has_text = false, has_latin = false, has_arabic = false, has_other = false;
  for (const CJXQDFLR_ContentElement* content : content_->Elements()) {
    const CJXQDFLR_TextElement* inked = AsTextElement(content);
    if (!inked) continue;
    const CJXQDFLR_IntRange characters = inked->GetCharIntRange();
    for (int i = characters.begin; i < characters.end; ++i) {
      if (IsInvalidCharCode(inked->GetCharCode(i))) continue;
      const Script script = GetUnicodeScript(inked->GetCharCodePoint(i));
      has_text = true;
      has_latin |= script == Script::Latin;
      has_arabic |= script == Script::Arabic;
      // Common characters, such as ASCII digits, count as text but speak for no script. "12 km" is
      // therefore still Latin, and a line of digits alone comes out as both latin_only and
      // arabic_only.
      has_other |= script != Script::Latin && script != Script::Arabic && script != Script::Common;
    }
  }
  // Without has_text, a line with no valid character would pass both tests, since no other script
  // was found in it.
  latin_only = has_text && !has_arabic && !has_other;
  arabic_only = has_text && !has_latin && !has_other;
  // all_of holds for an empty run_text, so in the Full edition a line without text is ASCII too.
  // In any other edition the flag is false.
  is_ascii = content_->block().edition() == Edition::Full &&
             std::ranges::all_of(run_text, [](char16_t c) { return c < 0x80; });
}

// ---- How it ends

void CJXQDFLR_StatisticLine::DetectSentenceEnd() {
  const StructureSpan children = MainChildren(*element);
  // A last child that is no span, for instance a hyphen, leaves the flag as it was.
  if (children.empty() || !children.back()->Is(StructureType::kSpan)) return;
  const ElementSpan content = Content(*children.back());
  // Walks back from the end: the last character that has a valid code and is no space decides
  // alone. In "Done. " the trailing space is skipped and the full stop is looked up.
  for (auto piece = content.rbegin(); piece != content.rend(); ++piece) {
    const CJXQDFLR_TextElement* inked = AsTextElement(*piece);
    if (!inked) continue;
    const CJXQDFLR_IntRange characters = inked->GetCharIntRange();
    for (int i = characters.end - 1; i >= characters.begin; --i) {
      const char32_t c = inked->GetCharCodePoint(i);
      if (IsInvalidCharCode(inked->GetCharCode(i)) || IsSpaceChar(c)) continue;
      ends_with_sentence_mark = GetCharClassSet(CharClassType::kSentenceEnds).Contains(c);
      return;
    }
  }
}

namespace {

// "…第12页（上）": what a volume's index says of a text.
bool EndsWithPageOfVolume(std::u16string_view text) {
  constexpr size_t kEarliest = 3, kShortest = 4, kLongest = 9;
  const size_t begin = text.rfind(u'第');
  // At least three characters must stand before the mark, so a line that is nothing but the mark
  // does not count.
  if (begin == text.npos || begin < kEarliest) return false;
  const std::u16string_view mark = text.substr(begin);
  // In 第12页（上） the mark has 7 characters: ） at 6, one free character at 5, （ at 4 and 页 at 3. The
  // lower limit has to be tested first, since size() - 4 is unsigned and would wrap round for a
  // shorter mark.
  return mark.size() >= kShortest && mark.size() <= kLongest && mark.ends_with(u'）') &&
         mark[mark.size() - 3] == u'（' && mark[mark.size() - 4] == u'页';
}

}  // namespace

// Judges the line by the last character of its last run. A line that ends with an element, or
// whose last character lacks a font or a valid code, keeps its flags unchanged.
void CJXQDFLR_StatisticLine::DetectLineEndMarks() {
  constexpr CharSet kCreditWords = U"编校注绘著译";  // edited, illustrated, translated and the like
  if (text.empty() || text_runs.empty() || text_runs.back().kind != WalkItemKind::kCharRun) return;
  const CJXQDFLR_TextWalkItem& run = text_runs.back();
  const CJXQDFLR_TextElement& inked = *AsTextElement(run.element->AsContentElement());
  if (!inked.GetFont() || IsInvalidCharCode(inked.GetCharCode(run.range.end - 1))) return;
  const char32_t last = inked.GetCharCodePoint(run.range.end - 1);

  const StructureSpan children = Children(*element);
  // Set before the comparison below, so it holds even where LastChar() differs from the last code
  // point of the run.
  ends_with_hyphen = !children.empty() && children.back()->Is(StructureType::kHyphen) && last == '-';
  if (LastChar() != last) return;
  ends_with_colon = IsColonChar(last);
  // A credit word counts in any line, a page mark only in one whose end_indent is less than its
  // own height.
  is_credit_line = kCreditWords.Contains(last) || (line_height > end_indent && EndsWithPageOfVolume(text));
}

// ---- Dialogues and choices

void CJXQDFLR_StatisticLine::DetectDialogue() {
  CJXQDFLR_TxtRcgr_Dialogue recognizer;
  is_dialogue = content_->Feed(recognizer) == recognizer.kSpeechBegins;
}

void LineHead::DetectOptionMarkers() {
  const OptionMarkers markers = FindOptionMarkers(text);
  options_ab = markers.ab;
  options_cd = markers.cd;
  options_abc = markers.abc;
}

void CJXQDFLR_StatisticLine::DetectCheckboxPair() { checkbox_pair = IsCheckboxPairText(run_text); }

// A square about as large as the type. Bullets are smaller.
void CJXQDFLR_StatisticLine::DetectDrawnBox() {
  // kEven bounds the ratio of the longer side to the shorter. In type of size 10, a box of 10 by
  // 11 passes with a ratio of 1.1 and a relative height of 1.1, while a bullet of 5 by 5 fails at
  // 0.5.
  constexpr float kEven = 1.15f, kSmallest = 0.7f, kLargest = 1.8f;  // the last two in font sizes
  if (char_ranges.Count() == 0) return;
  const ReadingFrame& frame = content_->frame();
  has_drawn_box = std::ranges::any_of(Children(*element), [&](const CJXQDFLR_StructureElement* child) {
    if (!child->Is(StructureType::kDecoration)) return false;
    const CJXQDFLR_Rect box = BoxOf(*child);
    const float size = box.Height() / font_size;
    // The box must also stand clear of the characters along the line and begin within half a font
    // size of the line's start, so a frame around the text is passed over. If font_size is not a
    // number, the comparisons are false and no box is found.
    return FloatRatioMaxOverMin(box.Width(), box.Height()) < kEven && size > kSmallest && size < kLargest &&
           !frame.Along(box).Intersects(char_ranges.Extent()) &&
           FloatNearlyEqual(frame.Edge(box, kLineStart), line_start, font_size / 2);
  });
}

// ---- Names, numbers and the like

void CJXQDFLR_StatisticLine::DetectPersonNames() {
  // A colon_index above 0 rules names out, whatever the words look like.
  looks_like_person_names = colon_index <= 0 && LooksLikePersonNames(run_text, content_->block().edition());
}

void CJXQDFLR_StatisticLine::DetectPercentageLine() { is_percentage_line = IsPercentageText(text); }
void CJXQDFLR_StatisticLine::DetectOrganisationName() {
  ends_with_organisation_word = EndsWithOrganisationWord(text);
}
void CJXQDFLR_StatisticLine::DetectDictionaryEntry() { is_dictionary_entry = IsDictionaryEntryText(text); }

// Finds two equally long words set apart, such as 甲乙丙丁 戊己庚辛, which counts 4 and 4.
void CJXQDFLR_StatisticLine::DetectTwoWordLine() {
  constexpr size_t kShortestLine = 7, kShortestWord = 4, kLongestWord = 8;
  constexpr float kSameLength = 0.5f;  // of the line's height
  if (run_text.size() < kShortestLine || part_ranges.Count() != 2 || HasLabels()) return;
  // Equal counts are not enough: the parts must also be equally long on the page to within half
  // the line's height, which is 6 for a height of 12.
  if (!FloatNearlyEqual(part_ranges.At(0).Length(), part_ranges.At(1).Length(), kSameLength * line_height))
    return;

  // The first space parts the words; others may stand within them.
  size_t lengths[] = {0, 0}, word = 0;
  for (const char16_t c : run_text) {
    if (IsSpaceChar(c)) {
      // The index never goes back to 0, so a leading space leaves lengths[0] at 0 and the line
      // fails below.
      word = 1;
    } else if (base::IsCjk(c)) {
      ++lengths[word];
    } else {
      return;
    }
  }
  is_two_word_line = lengths[0] == lengths[1] && lengths[0] >= kShortestWord && lengths[0] <= kLongestWord;
}

void CJXQDFLR_StatisticLine::DetectContactLine() {
  is_contact_line = IsContactText({.text = text,
                                   .run_text = run_text,
                                   .colon_index = colon_index,
                                   .part_count = part_ranges.Count(),
                                   .latin_only = latin_only});
}

void CJXQDFLR_StatisticLine::DetectChineseDate() {
  is_chinese_date = IsChineseDateText(text, part_ranges.Count(), ends_with_sentence_mark);
}

void LineHead::DetectCoverLabels() {
  const Edition edition = content_->block().edition();
  has_cover_field_label = HasCoverFieldLabel(text, edition);
  has_roman_choice_row = HasRomanChoiceRow(text);
  starts_with_abstract_label = edition == Edition::Full && StartsWithAbstractLabel(text);
}

// ---- Part of it

namespace {

// These marks may stand anywhere in a page reference. The three checks below let them pass, so
// "12-14" and "A-3" are judged by their digits and letters.
constexpr bool JoinsPages(char32_t c) { return c == ',' || c == '-'; }

// The parts of a text, between which there is something else than text.
using TextParts = std::vector<std::u32string>;

// "12-14"
bool IsPageNumbers(const TextParts& parts) {
  // IsPageReferenceText asks this only for a range without elements, which gives a single part.
  return std::ranges::all_of(parts, [](const std::u32string& part) {
    return std::ranges::all_of(part, [](char32_t c) { return JoinsPages(c) || base::IsAsciiDigit(c); });
  });
}

// "General Index"
bool IsCapitalisedWords(const TextParts& parts) {
  return std::ranges::all_of(parts, [](const std::u32string& part) {
    // Skips leading commas and dashes to reach the letter that has to be a capital; a part with
    // nothing else passes. A space is no letter, so "General Index" fits only when its words come
    // as two parts.
    const auto first = std::ranges::find_if_not(part, JoinsPages);
    return (first == part.end() || base::IsAsciiUpper(*first)) &&
           std::all_of(first, part.end(), [](char32_t c) { return JoinsPages(c) || base::IsAsciiLetter(c); });
  });
}

// "A3", "A3.1"
bool IsWordWithNumber(const TextParts& parts) {
  // "A3.1" runs through kWord, kNumber, kDot and kNumber and passes. "A3." stops at kDot, and "3A"
  // fails at its first character.
  enum { kStart, kWord, kNumber, kDot } state = kStart;
  for (const std::u32string& part : parts) {
    for (const char32_t c : part) {
      if (JoinsPages(c)) continue;
      // The state chooses the test: a capital at the start, then letters of either case while
      // still in the word. A letter behind a digit falls through to the last branch.
      if (state == kStart ? base::IsAsciiUpper(c) : state == kWord && base::IsAsciiLetter(c)) {
        state = kWord;
      } else if (state != kStart && base::IsAsciiDigit(c)) {
        state = kNumber;
      } else if (state == kNumber && c == '.') {
        state = kDot;
      } else {
        return false;
      }
    }
  }
  return state == kNumber;
}

}  // namespace

bool IsDigitCommaDashLine(std::span<const CJXQDFLR_TextWalkItem> runs, std::span<const LineChar> characters) {
  const auto is_element = [](const auto& item) { return item.kind == WalkItemKind::kWholeElement; };
  // Empty runs are refused, since none_of is true with nothing to look at.
  return !runs.empty() && std::ranges::none_of(runs, is_element) &&
         std::ranges::all_of(characters, [](const LineChar& c) {
           return JoinsPages(c.code_point) || base::IsAsciiDigit(c.code_point);
         });
}

bool LineWording::IsPageReferenceText(CJXQDFLR_FloatRange along) const {
  // One part is there from the start, so that parts.back() is valid before any element has come.
  TextParts parts(1);
  bool has_element = false;
  const std::vector<CJXQDFLR_TextWalkItem> selected = SelectRunsInRange(along);
  if (selected.empty()) return false;
  for (const CJXQDFLR_TextWalkItem& item : selected) {
    if (item.kind == WalkItemKind::kCharRun) {
      const CJXQDFLR_TextElement& inked = *AsTextElement(item.element->AsContentElement());
      for (int i = item.range.begin; i < item.range.end; ++i) {
        if (!IsInvalidCharCode(inked.GetCharCode(i))) parts.back() += inked.GetCharCodePoint(i);
      }
    } else {
      has_element = true;
      // Two elements in a row leave an empty part between them, which IsCapitalisedWords lets
      // pass.
      parts.emplace_back();
    }
  }
  // Only capitalised words may be broken up by elements; digits and a word with a number must come
  // without any.
  return (!has_element && IsPageNumbers(parts)) || IsCapitalisedWords(parts) ||
         (!has_element && IsWordWithNumber(parts));
}

}  // namespace layout
