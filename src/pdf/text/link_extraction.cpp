/*
 * Finds web and mail addresses in the characters of an extracted text page. DetectLinks starts a
 * scan that cuts the page into words at separators, joins a web address with words of the lines
 * below where position and spelling allow it, and passes each candidate on to be normalized and
 * stored. Words carry the page index of each character beside their text, so that an end found in
 * the text can be turned back into a range on the page. The getters read the stored links, and the
 * rectangles are asked of the text page again.
 */
#include "pdf/text/link_extraction.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "base/ascii.h"
#include "base/text/unicode_classes.h"
#include "base/text/wrapped_address.h"

namespace {

constexpr size_t kNowhere = std::u16string_view::npos;
constexpr size_t kShortestAddress = 6;
constexpr std::u16string_view kSeparators = u" \u00A0（），；？";
constexpr std::u16string_view kClosingPunctuation = u"),.>];\"”’。";
constexpr std::u16string_view kOnlyWithinMailbox = u"-+%'’";  // before it they are dashes and quotation marks

struct Address {
  CJXQ_WideString url;
  size_t end = 0;  // in the word
};

// Capitals do not count, so callers pass text that is already in lower case.
bool IsLetterOrDigit(char16_t unit) { return base::IsAsciiLower(unit) || base::IsAsciiDigit(unit); }
// Also letters with accents, as in "jürgen".
bool IsMailboxLetter(char16_t unit) { return IsLetterOrDigit(unit) || base::InRange(unit, 0xC0, 0x24F); }

bool IsMailboxChar(char16_t unit) {
  return IsMailboxLetter(unit) || unit == u'_' || unit == u'.' || kOnlyWithinMailbox.find(unit) != kNowhere;
}

bool IsHostChar(char16_t unit) { return IsLetterOrDigit(unit) || unit == u'-' || unit == u'.'; }

// The leftmost prefix wins: the address of an archived page holds another one.
std::optional<Address> NormalizeWebAddress(std::u16string_view word, std::u16string_view lower) {
  // A missing prefix gives npos, the greatest size_t, so the minimum is the leftmost prefix found,
  // or kNowhere if there is none.
  const size_t with_scheme = std::min(lower.find(u"http://"), lower.find(u"https://"));
  const size_t start = std::min(with_scheme, lower.find(u"www."));
  if (start == kNowhere) return std::nullopt;
  Address address{start == with_scheme ? u"" : u"http://", word.size()};
  // The offset comes from the lowered copy, so both texts must be equally long. The URL keeps the
  // capitals of the word.
  address.url += word.substr(start);
  return address;
}

std::optional<Address> NormalizeMailAddress(std::u16string_view lower) {
  const size_t at = lower.find(u'@');
  if (at == kNowhere || at == 0 || !IsMailboxLetter(lower[at - 1])) return std::nullopt;
  size_t start = at;
  while (start > 0 && IsMailboxChar(lower[start - 1])) --start;
  while (kOnlyWithinMailbox.find(lower[start]) != kNowhere) ++start;

  // The host needs at least one character between the "@" and its last dot, which refuses
  // "joe@.org" and a dot that stands only in the mailbox.
  const size_t last_dot = lower.rfind(u'.');
  if (last_dot == kNowhere || last_dot <= at + 1) return std::nullopt;
  size_t end = last_dot + 1;
  while (end < lower.size() && IsLetterOrDigit(lower[end])) ++end;
  if (end == last_dot + 1 || !std::ranges::all_of(lower.substr(at + 1, last_dot - at), IsHostChar))
    return std::nullopt;

  Address address{u"mailto:", end};
  address.url += lower.substr(start, end - start);
  std::ranges::replace(address.url, u'’', u'\'');  // the apostrophe of printed text
  return address;
}

// In the next line of the same column.
bool StandsRightBelow(const PageCharInfo& last, const PageCharInfo& first) {
  constexpr float kLeastStep = 0.5f, kGreatestStep = 2.5f;  // in font sizes
  // The vertical scale may be negative in mirrored text, and only its amount matters here.
  const float size = last.font_size * std::abs(last.matrix.d);
  const float step = last.origin.y - first.origin.y;
  // The page's y axis points up. At size 10 the next baseline must be more than 5 and less than 25
  // lower, and the word must begin left of where the line above ended, which rules out the top of
  // a column to the right.
  return step > kLeastStep * size && step < kGreatestStep * size && first.origin.x < last.origin.x;
}

// The raised number of a note stands close before the note.
bool BeginsWithNoteNumber(const IJXQPDF_TextPage& page, pdf::CharRange word) {
  constexpr float kGreatestShare = 0.85f;  // of the note's font size
  const auto size_of = [](const PageCharInfo& character) {
    return character.font_size * std::hypot(character.matrix.a, character.matrix.b);
  };
  // The first digit is measured against the first character that is no digit: 6 against 10 is
  // below 8.5 and marks a note. A word of digits alone gives false.
  const PageCharInfo number = *page.DescribeChar(word.start);
  for (int index = word.start; index < word.End(); ++index) {
    const PageCharInfo character = *page.DescribeChar(index);
    if (!base::IsAsciiDigit(character.unicode))
      return index > word.start && size_of(number) < kGreatestShare * size_of(character);
  }
  return false;
}

bool HoldsWebAddress(const CJXQ_WideString& word) {
  CJXQ_WideString lower = word;
  lower.MakeLower();
  return NormalizeWebAddress(word, lower).has_value();
}

// Whether the web address `above`, which ends its line, goes on with the first word of the next one.
bool GoesOnBelow(std::u16string_view above, CJXQ_WideString below, bool is_last_in_line) {
  if (above.empty() || below.empty()) return false;
  const char16_t last = above.back();
  if (!IsLetterOrDigit(base::ToAsciiLower(last)) && !base::IsUrlPunctuation(last)) return false;
  CJXQ_WideString lower_below = below;
  lower_below.MakeLower();
  // A word that is an address itself begins a new link.
  if (NormalizeWebAddress(below, lower_below) || NormalizeMailAddress(lower_below)) return false;
  // Else the full stop ends a sentence.
  if (last == u'.' && below[0] != lower_below[0]) return false;
  // Works on the function's own copy. The caller appends the word with its punctuation, which may
  // turn out to stand in the middle of a longer address.
  below.TrimRightChars(kClosingPunctuation);
  const auto may_stand_in_address = [](char16_t unit) {
    return base::IsAsciiLetterOrDigit(unit) || base::IsUrlPunctuation(unit) || unit == u'(' || unit == u')';
  };
  // Numbers in the margin are those of notes.
  if (!std::ranges::all_of(below, may_stand_in_address) || std::ranges::none_of(below, base::IsAsciiLetter))
    return false;
  // The last argument stands for what follows the word: nothing at the line's end, else a space.
  return base::AddressGoesOnWith(above, below, is_last_in_line ? u"" : u" ");
}

}  // namespace

CJXQ_WideString CJXQPDF_LinkExtract::GetLinkText(const IJXQPDF_TextPage* text_page) {
  return text_page ? text_page->GetRangeText(0, pdf::kToTheEnd) : CJXQ_WideString();
}

// A null or unextracted page leaves earlier links as they were, while an empty one clears them.
bool CJXQPDF_LinkExtract::DetectLinks(const IJXQPDF_TextPage* text_page) {
  if (!text_page || !text_page->IsPageExtracted()) return false;
  text_page_ = text_page;
  links_.clear();
  if (GetLinkText(text_page).empty()) return false;
  ScanForLinks();
  is_detected_ = true;
  return true;
}

void CJXQPDF_LinkExtract::ScanForLinks() {
  struct Place {
    pdf::CharRange range;
    bool begins_line;
  };
  std::vector<Place> places;
  int start = 0;
  bool begins_line = false;
  // Goes one step past the last character, where there is none to describe, so that a word at the
  // very end is closed too.
  for (int index = 0; index <= text_page_->GetCharCount(); ++index) {
    const std::optional<PageCharInfo> character = text_page_->DescribeChar(index);
    if (character && character->flag != pdf::CharFlag::Generated &&
        kSeparators.find(character->unicode) == kNowhere)
      continue;
    // Separators in a row give no empty words. The flag is reset only when a word is stored, so a
    // line break still counts if blanks follow it.
    if (index > start) places.push_back({{start, index - start}, std::exchange(begins_line, false)});
    begins_line |= character && character->unicode == u'\n';
    start = index + 1;
  }

  const auto begins_line_at = [&](size_t i) { return i < places.size() && places[i].begins_line; };
  for (size_t i = 0; i < places.size();) {
    const int first = places[i].range.start;
    Word word = ReadWord(places[i++].range);
    // The index has already moved on to the next word. Only a web address that ends its line may
    // be continued; mail addresses are not.
    const bool may_go_on = begins_line_at(i) && HoldsWebAddress(word.text);
    for (; may_go_on && begins_line_at(i); ++i) {
      const Word below = ReadWord(places[i].range);
      const bool is_last_in_line = i + 1 == places.size() || begins_line_at(i + 1);
      // Position is compared with the word taken last, not with the first one, so an address can
      // run over several lines.
      if (!StandsRightBelow(*text_page_->DescribeChar(places[i - 1].range.End() - 1),
                            *text_page_->DescribeChar(places[i].range.start)) ||
          BeginsWithNoteNumber(*text_page_, places[i].range) ||
          !GoesOnBelow(word.text, below.text, is_last_in_line))
        break;
      word.text += below.text;
      // Text and indexes must grow together, since TryCandidate looks up a text position in the
      // indexes.
      word.indexes.insert(word.indexes.end(), below.indexes.begin(), below.indexes.end());
    }
    TryCandidate(first, std::move(word));
  }
}

// Character by character: a range of text would grow to the whole "ActualText" around it.
CJXQPDF_LinkExtract::Word CJXQPDF_LinkExtract::ReadWord(pdf::CharRange range) const {
  Word word;
  for (int index = range.start; index < range.End(); ++index) {
    // Characters that have no place in the page's text are left out, and so are generated ones and
    // blanks below.
    if (text_page_->CharIndexToTextPos(index) == pdf::kNoIndex) continue;
    const PageCharInfo character = *text_page_->DescribeChar(index);
    if (character.flag == pdf::CharFlag::Generated || character.unicode == u' ') continue;
    // Nobody adds a hyphen to an address.
    word.text += character.flag == pdf::CharFlag::HyphenMarker ? u'-' : character.unicode;
    // One index for each character added to the text, in the same order.
    word.indexes.push_back(index);
  }
  return word;
}

void CJXQPDF_LinkExtract::TryCandidate(int start, Word word) {
  // Trimming shortens only the text. The indexes left over at the end do no harm, as the address
  // ends within the text.
  word.text.TrimRightChars(kClosingPunctuation);
  if (word.text.size() < kShortestAddress) return;

  CJXQ_WideString lower = word.text;
  lower.MakeLower();
  std::optional<Address> address = NormalizeWebAddress(word.text, lower);
  // Mail is tried only if there is no web address, so a URL with an "@" in it stays a web link.
  if (!address) address = NormalizeMailAddress(lower);
  if (address)
    links_.push_back({{start, word.indexes[address->end - 1] + 1 - start}, std::move(address->url)});
}

CJXQ_WideString CJXQPDF_LinkExtract::GetLinkUrl(int index) const {
  return GetLinkRange(index) ? links_[index].url : CJXQ_WideString();
}

std::optional<pdf::CharRange> CJXQPDF_LinkExtract::GetLinkRange(int index) const {
  // Before the first detection the count is -1, so no index passes. The other getters rely on this
  // check.
  return index >= 0 && index < GetLinkCount() ? std::optional(links_[index].range) : std::nullopt;
}

std::vector<CJXQ_FloatRect> CJXQPDF_LinkExtract::GetLinkRects(int index) const {
  std::vector<CJXQ_FloatRect> rects;
  if (const std::optional<pdf::CharRange> range = GetLinkRange(index)) {
    // A link that runs over several lines may give several rectangles.
    for (const pdf::SelectionRect& piece : text_page_->GetRangeRects(range->start, range->count))
      rects.push_back(piece.rect);
  }
  return rects;
}

std::unique_ptr<IJXQPDF_LinkExtract> CJXQPDF_LinkExtractCreate() {
  return std::make_unique<CJXQPDF_LinkExtract>();
}
