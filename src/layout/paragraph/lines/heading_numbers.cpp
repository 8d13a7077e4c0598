// Marks at the head of a line, and the numbers of headings.

#include "base/ascii.h"
#include "base/utf8.h"
#include "layout/basics/range_gaps.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_labels.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {

// ---- Dashes and brackets

void LineHead::DetectLeadingDash() {
  const auto is_dash = [](char16_t c) { return base::InRange(c, U'‒', U'―') || c == u'一'; };
  CJXQ_WideString head = text;
  if (HasLabels()) {
    // Behind an ordinal label. Other labels may be dashes themselves.
    const int packed = labels.front().ordinal_label;
    if (packed <= 0) return;
    const size_t length = UnpackLabel(packed).length;
    if (text.size() > length) {
      head = text.substr(length);
    } else if (run_text.size() > length) {
      head = run_text.substr(length);
      LowerCaseWithoutSpaces(head);
    }
  }
  const char16_t first = CharAt(head, 0);
  starts_with_dash = is_dash(first);
  starts_with_double_dash = CharAt(head, 1) == first && (is_dash(first) || first == u'-');
}

void LineHead::DetectBracketNumber() {
  using base::CharClass;
  constexpr size_t kMaxDigits = 3;
  if (text.empty() || text_runs.empty() || GetCharClass(text[0]) != CharClass::OpenPunctuation) return;
  is_bracket_enclosed = GetCharClass(text.back()) == CharClass::ClosePunctuation;

  const auto end = std::ranges::find_if_not(text.begin() + 1, text.end(), IsUnicodeDigit);
  const size_t digits = end - text.begin() - 1;
  starts_with_bracket_number = end != text.end() && GetCharClass(*end) == CharClass::ClosePunctuation &&
                               digits >= 1 && digits <= kMaxDigits;
  if (!starts_with_bracket_number) return;
  const std::optional<SmallHead> head = FindSmallHead(*this);
  is_bracket_number_note =
      CharAt(text, digits + 2) == u'。' || (head && (head->room_above <= 1 || head->room_below <= 1));
}

// ---- Numbers of headings

namespace {

constexpr CharSet kSmallNumerals = U"0123456789一二三四五六七八九十";
constexpr CharSet kNumeralsOfHeadings = U"一二三四五六七八九十百千０１２３４５６７８９";
constexpr char32_t kEndsOfNumber[] = U"、章节篇回条";
constexpr CharSet kPrefixesOfNumber = U"第（(";

// Whether the first text after a break begins like a title: with a capital, a number or a minor word. A full
// stop before any number ends an abbreviation, as in "U.S. exports", or a sentence.
bool BeginsLikeTitle(std::u16string_view words) {
  constexpr std::u16string_view kMinorWords[] = {u"-",  u"a",    u"the", u"an",   u"of",    u"for",
                                                 u"le", u"upon", u"or",  u"from", u"versus"};
  if (words.empty() || std::ranges::find(kMinorWords, words) != std::end(kMinorWords)) return true;
  if (!base::IsAsciiUpper(words[0]) && !kSmallNumerals(words[0])) return false;
  return std::ranges::find_if(words, kSmallNumerals) <=
         std::ranges::find_if(words, [](char16_t c) { return c == u'.' || c == u'、'; });
}

// The first text, with the letters behind it where a program paints letter by letter: the "a" of "apples" is
// no article.
CJXQ_WideString FirstTextOf(std::span<const CJXQDFLR_TextWalkItem> items) {
  CJXQ_WideString text;
  for (const CJXQDFLR_TextWalkItem& item : items) {
    if (item.kind != WalkItemKind::kCharRun) break;
    const CJXQ_WideString part = AsTextElement(item.element->AsContentElement())->GetAllText();
    const bool is_letter = part.size() == 1 && base::MajorClassOf(part[0]) == base::MajorClass::Letter;
    if (text.empty() || is_letter) text += part;
    if (!is_letter) break;
  }
  return text;
}

// "Tel. 0555 …" and "cf. § 16": behind an abbreviation, no number of a heading begins with a zero, a sign or
// a bracket.
bool IsTelephone(std::u16string_view head) {
  const size_t stop = head.find(u'.');
  if (stop == head.npos || stop < 2 || std::ranges::any_of(head.substr(0, stop), kSmallNumerals))
    return false;
  const size_t number = head.find_first_not_of(u' ', stop + 1);
  return number != head.npos && IsOneOf(head[number], U"0+(§");
}

// "Ann B. Clark", but not "No I.Q.". The blank may be missing here.
bool IsName(std::u16string_view head) {
  const size_t stop = head.find(u'.');
  if (stop == head.npos || stop < 3 || !base::IsAsciiUpper(head[stop - 1])) return false;
  if (stop + 2 < head.size() && head[stop + 2] == u'.') return false;
  return base::IsAsciiLower(head[stop - (head[stop - 2] == u' ' ? 3 : 2)]);
}

// "Positions. The others …": a long word before the full stop is no number.
bool BeginsWithShortSentence(std::u16string_view text) {
  constexpr size_t kLongestAbbreviation = 6;
  const size_t stop = text.find(u'.');
  return stop != text.npos && stop > kLongestAbbreviation &&
         std::ranges::all_of(text.substr(0, stop),
                             [](char16_t c) { return base::MajorClassOf(c) == base::MajorClass::Letter; });
}

// Whether a full stop or the like stands among the first characters, and a word beside it.
bool HasNumberAndWord(std::u16string_view head) {
  constexpr CharSet kSeparators = U".、．", kNeutral = U" %)*,/（）";
  const auto is_word = [&](char32_t c) { return !kSeparators(c) && !kNeutral(c) && !kSmallNumerals(c); };
  return std::ranges::any_of(head, kSeparators) && std::ranges::any_of(head, is_word);
}

// The first place of the first mark, in their order, that occurs at all: not the first of them in the text.
size_t FindFirstOf(std::u16string_view text, std::u32string_view marks) {
  for (const char32_t mark : marks) {
    if (const size_t found = text.find(static_cast<char16_t>(mark)); found != text.npos) return found;
  }
  return text.npos;
}

// "三", "第3"
bool IsMarkedNumber(std::u16string_view number) {
  const bool has_prefix = number.size() > 1 && kPrefixesOfNumber(number[0]);
  return std::ranges::all_of(number.substr(has_prefix), [&](char32_t c) {
    return kNumeralsOfHeadings(c) || (has_prefix && base::IsAsciiDigit(c));
  });
}

// "(12", "（三章"; without the closing bracket.
bool IsBracketedHeadingNumber(std::u16string_view number) {
  if (number.size() > 1 && kPrefixesOfNumber(number[0])) number.remove_prefix(1);
  if (number.size() > 1 && IsOneOf(number.back(), kEndsOfNumber)) number.remove_suffix(1);
  return std::ranges::all_of(number,
                             [](char32_t c) { return kNumeralsOfHeadings(c) || base::IsAsciiDigit(c); });
}

}  // namespace

bool HasMarkedHeadingNumber(std::u16string_view text) {
  const size_t closing = FindFirstOf(text, U"])）】");
  const size_t end = std::min(FindFirstOf(text, kEndsOfNumber), closing);  // npos is the greatest
  if (end != text.npos && end >= 1 && IsMarkedNumber(text.substr(0, end))) return true;
  return FindFirstOf(text, U"[(（【") == 0 && closing != text.npos &&
         IsBracketedHeadingNumber(text.substr(0, closing));
}

bool StartsWithPercentage(std::u16string_view text) {
  const size_t end = text.find(u'%');
  if (end == text.npos || text.size() < 2) return false;
  const bool has_sign = IsOneOf(text[0], U"+-");
  if (!has_sign && !IsUnicodeDigit(text[0])) return false;
  return IsPlainNumber(text.substr(has_sign, end - has_sign));
}

void LineHead::DetectHeadingNumberByRuns() {
  constexpr size_t kHead = 10;
  bool begins_segment = true;
  for (auto item = text_runs.begin(); item != text_runs.end(); ++item) {
    if (item->kind != WalkItemKind::kCharRun) {
      const bool is_narrow = item->kind >= WalkItemKind::kSpace && item->kind <= WalkItemKind::kElementGap;
      begins_segment |= !is_narrow;
    } else if (std::exchange(begins_segment, false) &&
               !BeginsLikeTitle(FirstTextOf({item, text_runs.end()}))) {
      return;
    }
  }

  CJXQ_WideString head;
  for (const LineChar& c : content_->Chars()) {
    if (head.size() >= kHead) break;
    if (c.text) base::AppendUtf16CodePoint(head, c.code_point);
  }
  has_heading_number = HasNumberAndWord(head.Left(kHead)) && !BeginsWithShortSentence(run_text) &&
                       !IsTelephone(head) && !IsName(head) && !StartsWithPercentage(text);
}

namespace {

// "1.2" that stands apart from its title.
bool IsDottedNumber(std::u16string_view number) {
  return AllCharsMatch(number, [](char32_t c) { return base::IsAsciiDigit(c) || IsDotLeaderChar(c); }) &&
         !IsDotLeaderChar(number[0]) && std::ranges::any_of(number, IsDotLeaderChar);
}

// "1", "12." or "三、"
bool IsShortNumber(std::u16string_view number) {
  constexpr size_t kLongest = 3;
  if (number.empty() || number.size() > kLongest) return false;
  if (number.size() > 1 && (IsDotLeaderChar(number.back()) || number.back() == u'、'))
    number.remove_suffix(1);
  return std::ranges::all_of(number,
                             [](char32_t c) { return base::IsAsciiDigit(c) || kNumeralsOfHeadings(c); });
}

// "1 Introduction", but not "12 May 2020".
bool HasNumberBeforeTitle(std::u16string_view text) {
  constexpr size_t kMaxDigits = 2, kDigitsOfYear = 4;
  const size_t number = std::ranges::find_if_not(text, IsDigitOfAnyWidth) - text.begin();
  if (number == 0 || number > kMaxDigits || CharAt(text, number) != u' ') return false;
  const std::u16string_view title = text.substr(number + 1);
  const size_t last_word = title.rfind(u' ') + 1;  // 0 when there is only one
  const bool is_date = last_word > 0 && title.size() - last_word == kDigitsOfYear &&
                       std::ranges::all_of(title.substr(last_word), IsDigitOfAnyWidth);
  return GetCharClass(CharAt(title, 0)) == base::CharClass::UpperLetter && !is_date;
}

// "46 Annual Report" at the very head or foot of a page is a running head with its page number.
bool StandsInMargin(const LineMeasures& line) {
  constexpr float kMargin = 0.08f;  // of the page
  const ReadingFrame& frame = line.content().frame();
  const CJXQDFLR_FloatRange page = frame.Across(line.content().block().context->GetPageRect());
  const float margin = kMargin * page.Length();
  return !CJXQDFLR_FloatRange{page.lo + margin, page.hi - margin}.Intersects(frame.Across(line.bbox));
}

}  // namespace

void LineHead::DetectHeadingNumberByMarks() {
  constexpr float kNarrowestGap = 0.45f;  // of the line's height
  if (has_heading_number) return;
  has_heading_number = HasMarkedHeadingNumber(text) ||
                       (is_emphasized && HasNumberBeforeTitle(run_text) && !StandsInMargin(*this));
  const CJXQDFLR_RangeList parts = WithoutGapsBelow(part_ranges, kNarrowestGap * line_height);
  if (has_heading_number || parts.Count() != 2) return;

  const size_t length = content_->TextIn(parts.Front()).size();
  const std::u16string_view number = std::u16string_view(text).substr(0, length);
  has_heading_number = IsDottedNumber(number);
  if (has_heading_number || !IsShortNumber(number) || 2 * length > text.size() || element->IsLeaf()) return;
  const auto is_overprinted = [](const CJXQDFLR_StructureElement* child) {
    return child->GetContentsKind() == ContentsKind::kUnified;
  };
  const auto is_bold = [&](const CJXQDFLR_ContentElement* content) {
    const CJXQDFLR_TextElement* inked = AsTextElement(content);
    return inked && (content_->fonts().IsBoldFont(inked->GetTextObject(), StyleBy::kName) ||
                     content_->fonts().IsBoldFont(inked->GetTextObject(), StyleBy::kFontData));
  };
  has_heading_number = std::ranges::any_of(Children(*element), is_overprinted) ||
                       std::ranges::any_of(CollectChildContentElementsFrom(*element), is_bold);
}

}  // namespace layout
