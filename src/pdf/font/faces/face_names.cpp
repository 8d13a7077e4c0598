/*
 * Makes the names of fonts comparable, reads style and family out of them, and fetches names from
 * the bytes of a TrueType table. ParseFaceName drops a leading '@' and a subset tag, then uses the
 * remaining name twice: as a whole for the key and the style words, and up to a comma or hyphen
 * for the family. The functions keep no state between calls.
 */
#include "pdf/font/faces/face_names.h"

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <optional>

#include "base/ascii.h"

namespace {

constexpr size_t kSubsetTagLength = 6;

bool ContainsAny(std::u16string_view text, std::initializer_list<std::u16string_view> words) {
  return std::ranges::any_of(words, [&](std::u16string_view word) { return base::Contains(text, word); });
}

// Endings stack, so passes repeat until one cuts nothing: "timesnewromanpsbolditalicmt" loses
// "mt", "italic" and "bold" in the first pass and "ps" in the second. "semibold" stands before
// "bold", or "semi" would be left over. A key that is nothing but an ending is kept.
void CutStyleEndings(std::u16string& key) {
  constexpr std::u16string_view kEndings[] = {u"mt",      u"ps",        u"italic",   u"oblique",
                                              u"regular", u"semibold",  u"bold",     u"light",
                                              u"medium",  u"identityh", u"identityv"};
  for (bool cut = true; cut;) {
    cut = false;
    for (const std::u16string_view ending : kEndings) {
      if (key.size() <= ending.size() || !key.ends_with(ending)) continue;
      key.resize(key.size() - ending.size());
      cut = true;
    }
  }
}

}  // namespace

CJXQ_WideString StripSubsetPrefix(std::u16string_view name) {
  const size_t plus = name.find(u'+');
  if (plus == name.npos) return name;
  const std::u16string_view before = name.substr(0, plus);
  const bool is_tag = before.size() >= kSubsetTagLength && std::ranges::none_of(before, base::IsAsciiLower);
  return is_tag ? name.substr(plus + 1) : before;
}

CJXQ_WideString NormalizeFaceKey(std::u16string_view name, bool strip_style) {
  // The style is found by its capitals, so this comes before the key is made lower case.
  if (strip_style) {
    const size_t bold = name.find(u",Bold");
    name = name.substr(0, bold != name.npos ? bold : name.find(u",Italic"));
  }
  CJXQ_WideString key;
  for (const char16_t unit : name) {
    if (unit != u' ' && unit != u'-' && unit != u',') key += base::ToAsciiLower(unit);
  }
  const size_t plus = key.find(u'+');
  if (plus != 0 && plus != key.npos) key.resize(plus);
  return key;
}

CJXQ_ByteString ReadTrueTypeName(std::string_view table, int name_id) {
  constexpr size_t kHeader = 6, kRecord = 12;
  // Big-endian; the caller must make sure that offset + 1 lies within the table.
  const auto word = [&](size_t offset) -> size_t {
    return static_cast<uint8_t>(table[offset]) << 8 | static_cast<uint8_t>(table[offset + 1]);
  };
  // Two records end at 6 + 12 * 2 = 30. A table shorter than its count promises gives no name.
  const size_t end = table.size() < kHeader ? 0 : kHeader + kRecord * word(2);
  if (end == 0 || end > table.size()) return {};
  const auto find = [&](size_t platform, size_t encoding, std::optional<size_t> language) {
    for (size_t at = kHeader; at < end; at += kRecord) {
      const bool is_wanted = word(at) == platform && word(at + 2) == encoding &&
                             (!language || word(at + 4) == *language) &&
                             word(at + 6) == static_cast<size_t>(name_id);
      const size_t start = word(4) + word(at + 10), length = word(at + 8);
      // A record whose text runs past the table is passed over, and the search goes on.
      if (is_wanted && start + length <= table.size()) return std::optional(table.substr(start, length));
    }
    return std::optional<std::string_view>();
  };
  if (const auto macintosh = find(1, 0, std::nullopt)) return CJXQ_ByteString(*macintosh);
  const std::string_view windows = find(3, 1, 0x409).value_or("");
  CJXQ_ByteString name;
  // Takes the second byte of each pair; an odd length gives an empty name.
  for (size_t i = 1; i < windows.size() && windows.size() % 2 == 0; i += 2) name += windows[i];
  return name;
}

namespace pdf {

FaceName ParseFaceName(std::u16string_view name) {
  if (name.starts_with(u'@')) name.remove_prefix(1);  // how some systems name a face in vertical use
  const CJXQ_WideString bare = StripSubsetPrefix(name);
  FaceName parsed;
  parsed.key = NormalizeFaceKey(bare, false);
  // The short forms are sought in bare, as the key has lost the hyphen and the capitals that mark
  // them.
  parsed.bold = ContainsAny(parsed.key, {u"bold", u"black", u"heavy", u"demi"}) ||
                base::Contains(bare, u"-Bd") || bare.ends_with(u"-Medi") || bare.ends_with(u"-MediItal");
  parsed.italic = ContainsAny(parsed.key, {u"italic", u"oblique", u"slanted"}) || bare.ends_with(u"It") ||
                  bare.ends_with(u"Ital");

  // A hyphen near the start belongs to the family: "MS-Mincho".
  constexpr size_t kShortestFamily = 3;
  parsed.family = NormalizeFaceKey(bare.substr(0, bare.find_first_of(u",-", kShortestFamily)), false);
  CutStyleEndings(parsed.family);
  return parsed;
}

}  // namespace pdf
