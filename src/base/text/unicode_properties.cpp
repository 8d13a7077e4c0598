/*
 * Turns a UTF-16 unit into a related form by means of constant tables sorted by `from`. Find does
 * the binary search for both kinds of entry, and Replaced adds the rule that a character without
 * an entry comes back unchanged. Decompositions differ in length, so their entries point into one
 * shared array of units. Arabic marks are classed by a scan of short lists instead.
 */
#include "base/text/unicode_properties.h"

#include <algorithm>
#include <span>
#include <string_view>

namespace {

struct Replacement {
  char16_t from, to;
};

// A character's units end where those of the next entry begin.
struct Decomposition {
  char16_t from;
  uint16_t first_unit;
};

#include "base/text/unicode_forms.inc"

constexpr Replacement kVerticalForms[] = {
    {u'_', u'︳'},  {u'–', u'︲'},      {u'—', u'︱'},      {u'‘', u'﹁'},  {u'’', u'﹂'},  {u'“', u'﹃'},
    {u'”', u'﹄'},  {u'\u3008', u'︿'}, {u'\u3009', u'﹀'}, {u'《', u'︽'}, {u'》', u'︾'}, {u'「', u'﹁'},
    {u'」', u'﹂'}, {u'『', u'﹃'},     {u'』', u'﹄'},     {u'【', u'︻'}, {u'】', u'︼'}, {u'〔', u'︹'},
    {u'〕', u'︺'}, {u'﹏', u'︴'},     {u'（', u'︵'},     {u'）', u'︶'}, {u'｛', u'︷'}, {u'｝', u'︸'}};
static_assert(std::ranges::is_sorted(kVerticalForms, {}, &Replacement::from));

template <class Entry>
const Entry* Find(std::span<const Entry> table, char16_t c) {
  // The search stops at the first entry that is not below `c`. That may be a later character or
  // the end, so both are ruled out.
  const auto entry = std::ranges::lower_bound(table, c, {}, &Entry::from);
  return entry != table.end() && entry->from == c ? &*entry : nullptr;
}

char16_t Replaced(std::span<const Replacement> table, char16_t c) {
  const Replacement* const entry = Find(table, c);
  return entry ? entry->to : c;
}

}  // namespace

char16_t GetUnicodeCharProps(char16_t c, bool mirror, bool vertical) {
  // Has to come first: the vertical table is keyed by horizontal forms, and a mirrored bracket is
  // still one.
  if (mirror) c = Replaced(kMirrors, c);
  return vertical ? Replaced(kVerticalForms, c) : c;
}

std::u16string DecomposeUnicodeChar(char16_t c) {
  const Decomposition* const entry =
      c < kDecompositions[0].from ? nullptr : Find<Decomposition>(kDecompositions, c);
  if (!entry) return {c};
  // The last entry has no successor to mark its end, so its units run to the end of the array.
  const size_t end =
      entry + 1 == std::end(kDecompositions) ? std::size(kDecomposedUnits) : entry[1].first_unit;
  return {kDecomposedUnits + entry->first_unit, kDecomposedUnits + end};
}

char16_t base::ToLowerCase(char16_t c) { return Replaced(kLowerCases, c); }

base::ArabicMark ArabicMarkClass(char16_t c) {
  using enum base::ArabicMark;
  static constexpr std::pair<base::ArabicMark, std::u16string_view> kMarks[] = {
      {VowelAbove, u"\u064B\u064C\u064E\u064F\u0652\u0657\u0658\u06E1"},
      {VowelBelow, u"\u064D\u0650"},
      {Shadda, u"\u0651"},
      {QuranicAbove,
       u"\u0610\u0611\u0612\u0613\u0614\u0659\u06D6\u06D7\u06D8\u06D9\u06DA\u06DB\u06DC\u06DF\u06E0\u06E2"
       u"\u06E4\u06E7\u06E8\u06EB\u06EC"},
      {QuranicBelow, u"\u06E3\u06EA\u06ED"},
      {SuperscriptAlef, u"\u0670"},
      {Madda, u"\u0653"},
      {Hamza, u"\u0654\u0655"}};
  if (!IsArabicBlockChar(c)) return None;
  for (const auto& [mark, members] : kMarks) {
    if (members.find(c) != members.npos) return mark;
  }
  return None;
}

bool HasArabicMarkDecomposition(char16_t c) {
  // A plain mark without an entry decomposes to itself, so this holds for marks and their
  // presentation forms alike.
  return ArabicMarkClass(DecomposeUnicodeChar(c)[0]) != base::ArabicMark::None;
}
