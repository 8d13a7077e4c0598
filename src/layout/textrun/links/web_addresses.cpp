#include "layout/textrun/links/web_addresses.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/text/presentation_forms.h"
#include "base/text/wrapped_address.h"
#include "layout/basics/range_list.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/input/text_element_walker.h"

namespace layout {
namespace {

using Text = std::u16string_view;

// Of the root zone, also some that have been retired; in ascending order.
constexpr Text kTopLevelDomains[] = {
#include "layout/textrun/links/top_level_domains.inc"
};
constexpr size_t kLongestDomain = 24;
static_assert(std::ranges::is_sorted(kTopLevelDomains));
static_assert(std::ranges::all_of(kTopLevelDomains, [](Text name) { return name.size() <= kLongestDomain; }));

constexpr bool IsAlphanumeric(char16_t c) {
  return base::IsAsciiLetterOrDigit(c) || base::IsLatinLigature(c);
}

// The word "HTTP" alone is no address.
bool BeginsWithScheme(Text text) {
  if (!text.starts_with(u"http") && !text.starts_with(u"Http") && !text.starts_with(u"HTTP")) return false;
  text.remove_prefix(4);
  if (text.starts_with('s') || text.starts_with('S')) text.remove_prefix(1);
  return text.starts_with(u"://");
}

bool BeginsWithWww(Text text) {
  return (text.starts_with(u"www.") || text.starts_with(u"WWW.")) && text.size() > 4 &&
         IsAlphanumeric(text[4]);
}

// The lengths of the domains that `text` begins with, the longest first; `test` ends the search.
template <class Test>
bool AnyDomainAt(Text text, Test test) {
  for (size_t length = std::min(text.size(), kLongestDomain); length > 0; --length) {
    if (std::ranges::binary_search(kTopLevelDomains, text.substr(0, length)) && test(length)) return true;
  }
  return false;
}

// Whether it is an address by its beginning, or by a domain that stands behind `first`.
bool IsAddressFrom(Text text, size_t first) {
  if (BeginsWithScheme(text) || BeginsWithWww(text)) return true;
  if (text.substr(0, 2).find(':') != Text::npos) return false;
  for (size_t dot = text.find('.', std::max<size_t>(first, 1)); dot != Text::npos;
       dot = text.find('.', dot + 1)) {
    const Text behind = text.substr(dot + 1);
    if (AnyDomainAt(behind, [&](size_t length) {
          return length == behind.size() || !base::IsAsciiLetter(behind[length]);
        })) {
      return true;
    }
  }
  return false;
}

// ---- Where does a word end?

// For each unit of a text whether a word begins there.
std::vector<bool> FindWords(const SpanText& text, ElementSpan elements, PageDirection direction) {
  std::vector<bool> begins_word(text.text.size());
  size_t unit = 0;
  bool is_after_gap = false;
  for (const CJXQDFLR_TextWalkItem& item : CreateTextElementWalker(elements, direction).WalkToEnd()) {
    if (item.kind != WalkItemKind::kCharRun) {
      is_after_gap = true;
      continue;
    }
    while (unit < text.origins.size() &&
           (text.origins[unit].element != item.element || text.origins[unit].index < item.range.begin)) {
      ++unit;
    }
    if (unit < begins_word.size()) begins_word[unit] = std::exchange(is_after_gap, false);
  }
  return begins_word;
}

std::optional<float> GapBetween(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  const CJXQDFLR_RangeList both{a, b};
  return both.GapCount() == 1 ? std::optional(both.GapAt(0).Length()) : std::nullopt;
}

// Where a character stands too far from the one before it to belong to the same address.
class AddressGaps {
 public:
  AddressGaps(const SpanText& text, ElementSpan elements, PageDirection direction)
      : text_(text), begins_word_(FindWords(text, elements, direction)) {}

  // A word begins there for everyone who reads the text. No address goes on.
  bool BeginsWord(size_t index) const { return begins_word_[index]; }

  // The walk takes both for one word, but the gap is wide for the spacing of the address: the next word may
  // only stand close. Lines run along either axis.
  bool IsWideForAddress(size_t index) const {
    if (index < 2) return false;
    const CJXQDFLR_Rect before = BoxAt(index - 1), here = BoxAt(index);
    for (const Axis axis : base::kAxes) {
      const CJXQDFLR_FloatRange rows = Across(before, axis), own_rows = Across(here, axis);
      CJXQDFLR_FloatRange all_rows = rows;
      all_rows.Union(own_rows);
      if (rows.Intersection(own_rows).Length() > 0.5f * all_rows.Length() &&
          !Along(before, axis).Intersects(Along(here, axis))) {
        return IsWide(index, axis);
      }
    }
    return false;
  }

 private:
  CJXQDFLR_Rect BoxAt(size_t index) const {
    if (index >= text_.origins.size()) return {};
    const auto& [element, character] = text_.origins[index];
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    return text ? text->GetCharFontClippedBBox(character) : CJXQDFLR_Rect{};
  }

  // At least twice as wide as the gaps in the address, and wider than a character; or nearly so, if the next
  // word is spaced like the address. An "l" and an "i" are narrower than the gap between them.
  bool IsWide(size_t index, Axis axis) const {
    constexpr float kTwice = 2, kNearlyACharacter = 0.75f, kNarrowestCharacter = 0.25f;  // of its height
    const auto along = [&](size_t i) { return Along(BoxAt(i), axis); };
    const CJXQDFLR_FloatRange before = along(index - 1), here = along(index);
    const std::optional<float> gap = GapBetween(before, here);
    if (!gap) return false;
    const std::optional<float> earlier = GapBetween(along(index - 2), before);
    if (earlier && *gap <= kTwice * *earlier) return false;
    const float character =
        std::max({before.Length(), here.Length(), kNarrowestCharacter * Across(BoxAt(index), axis).Length()});
    if (*gap > character) return true;
    if (axis == Axis::Y || !earlier) return false;
    const std::optional<float> later = GapBetween(here, along(index + 1));
    return later && *gap > kTwice * *later && *gap > kNearlyACharacter * character;
  }

  const SpanText& text_;
  const std::vector<bool> begins_word_;
};

// ---- Tokens

// At the end of an address these belong to the sentence around it. A question mark that ends the line may
// have its query in the next one.
bool BelongsToSentence(Text text, size_t last) {
  const char16_t c = text[last];
  return c == '.' || c == ':' || (c == '?' && last + 1 < text.size());
}

class AddressReader {
 public:
  AddressReader(Text text, const AddressGaps& gaps) : text_(text), gaps_(gaps) {}

  std::vector<CJXQDFLR_IntRange> Read() {
    for (size_t i = 0; i < text_.size(); ++i) {
      const char16_t c = text_[i];
      if (gaps_.BeginsWord(i)) Close(i);
      if (IsAlphanumeric(c)) {
        if (IsOpen() && EndsBefore(i)) Close(i);
        if (!IsOpen()) Open(i);
      } else if (const size_t bracket = EndOfInnerBracket(i); bracket != Text::npos) {
        i = bracket;
      } else if (!base::IsUrlPunctuation(c) || BeginsLeader(i)) {
        Close(i);
      } else if (c == '/' && IsOpen()) {
        // What has been an address stays one, and else only what is new can make it one.
        const size_t judged = last_slash_ == Text::npos ? 0 : last_slash_ - begin_;
        is_address_up_to_slash_ = is_address_up_to_slash_ || BeginsWithScheme(text_.substr(begin_)) ||
                                  IsAddressFrom(text_.substr(begin_, i - begin_), judged);
        last_slash_ = i;
      }
    }
    Close(text_.size());
    return std::move(found_);
  }

 private:
  bool IsOpen() const { return begin_ != Text::npos; }
  void Open(size_t i) {
    begin_ = i;
    last_slash_ = Text::npos;
    is_address_up_to_slash_ = false;
  }

  // "www.example.org.....12", but not "example.org/../".
  bool BeginsLeader(size_t i) const {
    return text_.substr(i).starts_with(u"..") && !text_.substr(i).starts_with(u"../");
  }

  // "example.org/wiki/Mill_(river)": the bracket that closes the one at `i`.
  size_t EndOfInnerBracket(size_t i) const {
    if (text_[i] != '(' || !IsOpen() || last_slash_ == Text::npos || !is_address_up_to_slash_)
      return Text::npos;
    size_t end = i + 1;
    while (end < text_.size() && !gaps_.BeginsWord(end) &&
           (IsAlphanumeric(text_[end]) || base::IsUrlPunctuation(text_[end]))) {
      ++end;
    }
    return end > i + 1 && end < text_.size() && text_[end] == ')' ? end : Text::npos;
  }

  bool EndsBefore(size_t i) const {
    if (BeginsWithScheme(text_.substr(i))) return true;
    if (last_slash_ != Text::npos && (!is_address_up_to_slash_ || last_slash_ + 1 == i)) return false;
    return gaps_.IsWideForAddress(i);
  }

  void Close(size_t end) {
    if (!IsOpen()) return;
    while (end > begin_ && BelongsToSentence(text_, end - 1)) --end;
    if (end > begin_ && IsWebAddressCandidate(text_.substr(begin_, end - begin_)))
      found_.push_back({static_cast<int>(begin_), static_cast<int>(end)});
    begin_ = Text::npos;
  }

  const Text text_;
  const AddressGaps& gaps_;
  std::vector<CJXQDFLR_IntRange> found_;
  size_t begin_ = Text::npos, last_slash_ = Text::npos;  // of the token that is being read
  bool is_address_up_to_slash_ = false;
};

// Sections have numbers such as "5.2.10.1" far more often than hosts do, but none as great as "78.46.77.79".
bool NumbersSection(Text number) {
  constexpr int kGreatest = 40;
  int value = 0;
  for (const char16_t c : number) {
    value = base::IsAsciiDigit(c) ? 10 * value + (c - '0') : 0;
    if (value > kGreatest) return false;
  }
  return !number.starts_with(u"10.0.");
}

void CollectIPv4Addresses(Text text, const AddressGaps& gaps, int begin, int end,
                          std::vector<CJXQDFLR_IntRange>& found) {
  const auto is_part = [&](int i) { return base::IsAsciiDigit(text[i]) || text[i] == '.'; };
  for (int first = begin; first < end;) {
    int behind = first;
    while (behind < end && is_part(behind) && (behind == first || !gaps.BeginsWord(behind))) ++behind;
    const int last = behind > first && text[behind - 1] == '.' ? behind - 1 : behind;
    const Text number = text.substr(first, last - first);
    if (IsIPv4Address(number) && !NumbersSection(number)) found.push_back({first, last});
    first = std::max(behind, first + 1);
  }
}

}  // namespace

bool ContainsDomainName(Text text) {
  for (size_t dot = text.find('.'); dot != Text::npos; dot = text.find('.', dot + 1)) {
    std::optional<size_t> longest;
    AnyDomainAt(text.substr(dot + 1), [&](size_t length) {
      longest = length;
      return true;
    });
    // A degree is none of these.
    if (longest && !(text.substr(dot + 1, *longest) == u"degree" && text.substr(0, dot).ends_with(u"Tech")))
      return true;
  }
  return false;
}

bool MayHoldWebAddress(Text text) {
  return ContainsDomainName(text) || text.find(u"http") != Text::npos || text.find(u"Http") != Text::npos ||
         text.find(u"HTTP") != Text::npos;
}

bool IsWebAddressCandidate(Text text) { return IsAddressFrom(text, 0); }

bool IsIPv4Address(Text text) {
  constexpr int kParts = 4, kGreatest = 255, kMaxDigits = 3;
  int parts = 0;
  for (size_t begin = 0; begin <= text.size(); ++parts) {
    const size_t end = std::min(text.find('.', begin), text.size());
    int value = 0;
    for (const char16_t c : text.substr(begin, std::min<size_t>(end - begin, kMaxDigits + 1))) {
      if (!base::IsAsciiDigit(c)) return false;
      value = value * 10 + (c - '0');
    }
    if (end == begin || value > kGreatest || end - begin > kMaxDigits) return false;
    begin = end + 1;
  }
  return parts == kParts;
}

std::optional<std::vector<CJXQDFLR_IntRange>> FindWebAddresses(ElementSpan texts, PageDirection direction) {
  std::vector<CJXQDFLR_IntRange> found, numbers;
  const CJXQ_WideString characters = TextOf(texts);
  const bool may_hold_any = MayHoldWebAddress(characters);
  if (!may_hold_any && std::ranges::count(characters, u'.') < 3) return found;
  const SpanText text(texts);
  const AddressGaps gaps(text, texts, direction);
  if (may_hold_any) found = AddressReader(text.text, gaps).Read();
  int begin = 0;
  for (const CJXQDFLR_IntRange& address : found) {
    CollectIPv4Addresses(text.text, gaps, begin, address.begin, numbers);
    begin = address.end;
  }
  if (!numbers.empty()) return std::nullopt;
  CollectIPv4Addresses(text.text, gaps, begin, static_cast<int>(text.text.size()), found);
  return found;
}

int FindEndOfWrappedAddress(Text above, ElementSpan texts, PageDirection direction) {
  const SpanText text(texts);
  const AddressGaps gaps(text, texts, direction);
  const Text all = text.text;
  size_t end = 0;
  while (end < all.size() && (IsAlphanumeric(all[end]) || base::IsUrlPunctuation(all[end])) &&
         (end == 0 || !(gaps.BeginsWord(end) || gaps.IsWideForAddress(end)))) {
    ++end;
  }
  while (end > 0 && BelongsToSentence(all, end - 1)) --end;
  return base::AddressGoesOnWith(above, all.substr(0, end), all.substr(end)) ? static_cast<int>(end) : 0;
}

}  // namespace layout
