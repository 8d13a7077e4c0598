/*
 * Tests texts for signs that they go on, repeat or label something, and hands out keys for parts
 * that belong together. The tests depend on their arguments alone: the finders return a position
 * or npos, and the others build on them or on copies freed of spaces. The key counter is the only
 * state kept between calls, and threads may share it.
 */
#include "layout/processors/continuation/text_marks.h"

#include <algorithm>
#include <atomic>
#include <limits>

#include "layout/framework/characters/text_likeness.h"
#include "layout/framework/fonts/font_name.h"

namespace layout {

CJXQ_WideString WithoutSpaces(std::u16string_view text) {
  CJXQ_WideString kept(text);
  RemoveSpaces(kept);
  return kept;
}

size_t FirstDigit(std::u16string_view text) {
  const auto digit = std::ranges::find_if(text, [](char16_t c) { return IsDigitOfAnyWidth(c); });
  return digit == text.end() ? text.npos : digit - text.begin();
}

size_t FirstColonOf(std::u16string_view text) {
  const auto colon = std::ranges::find_if(text, [](char16_t c) { return IsColonChar(c); });
  return colon == text.end() ? text.npos : colon - text.begin();
}

bool StartsWithCaptionLabel(std::u16string_view text) {
  // Whatever begins with a longer word begins with one of these.
  constexpr std::u16string_view kWords[] = {u"Fig", u"fig", u"FIG.", u"Tab", u"TABLE",
                                            u"tab", u"图",  u"表",   u"圖"};
  constexpr size_t kShortest = 8, kLongestLabel = 8;
  const size_t digit = FirstDigit(text);
  // "Figure 12" has 9 characters and its digit at 7, so it passes. A digit at 0 leaves no label,
  // and npos is above the limit.
  return text.size() >= kShortest && digit > 0 && digit <= kLongestLabel &&
         std::ranges::any_of(kWords, [&](auto word) { return text.substr(0, digit).starts_with(word); });
}

bool HasBracketOpenInTailClosedInHead(std::u16string_view tail, std::u16string_view head) {
  constexpr std::u16string_view kOpening = u"([{«‘“【（［｛｟｢", kClosing = u")]}»’”】）］｝｠｣";
  for (size_t pair = 0; pair < kOpening.size(); ++pair) {
    // Only the last opening bracket of the tail and the first closing one of the head count. "see
    // (page" and "4) for" match; "(a) b" and "c) d" do not.
    const size_t opened = tail.rfind(kOpening[pair]), closed = head.find(kClosing[pair]);
    if (opened != tail.npos && tail.find(kClosing[pair], opened) == tail.npos && closed != head.npos &&
        head.substr(0, closed).find(kOpening[pair]) == head.npos) {
      return true;
    }
  }
  return false;
}

bool AreTextsNearlyEqual(std::u16string_view a, std::u16string_view b) {
  constexpr size_t kShort = 4, kLong = 2000;
  const size_t longer = std::max(a.size(), b.size()), shorter = std::min(a.size(), b.size());
  // Short texts are never equal here, not even identical ones.
  if (shorter <= kShort) return false;
  if (a == b) return true;
  if (longer - shorter > 2 || longer > kLong) return false;
  // Ten characters allow two edits, as 3 is the least bound; thirty allow five.
  return static_cast<float>(EditDistance(a, b)) < std::max(3.0f, 0.2f * static_cast<float>(longer));
}

bool IsSymmetricCommaPair(std::u16string_view text) {
  const CJXQ_WideString plain = WithoutSpaces(text);
  if (plain.size() < 5 || plain.size() > 20) return false;
  const size_t wide = plain.find(u'，'), comma = wide != plain.npos ? wide : plain.find(u',');
  if (comma == plain.npos || comma < 3) return false;
  const auto is_cjk = [](char16_t c) { return IsCjkScript(GetUnicodeScript(c)); };
  size_t before = 0, after = 0;
  while (before < comma && is_cjk(plain[comma - 1 - before])) ++before;
  while (comma + 1 + after < plain.size() && is_cjk(plain[comma + 1 + after])) ++after;
  return before >= 3 && before <= 7 && before == after;
}

int NextCrossParagraphId() {
  static std::atomic<uint32_t> last = 0;
  constexpr uint32_t kKeys = std::numeric_limits<int>::max();
  // The remainder is 0 to kKeys - 1, so adding 1 stays within int and never gives 0, even after
  // the counter wraps.
  return static_cast<int>(last++ % kKeys) + 1;
}

}  // namespace layout
