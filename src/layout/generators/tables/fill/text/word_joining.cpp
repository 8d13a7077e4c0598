/*
 * Closes gaps in what a line covers by inserting ranges that reach from one character to another.
 * The characters are first laid out from left to right, then joined by what is written, such as
 * brackets and numbers, and then by the words that a language model finds. The refining functions
 * change the line itself, while WrittenTogether() works on a copy and needs no model. Break
 * positions are indices into the text, so they fit the list of characters only when each character
 * is one code unit, which is checked before they are used.
 */
#include "layout/generators/tables/fill/text/word_joining.h"

#include <set>
#include <string>

#include "layout/elements/element_access.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/model_modules.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

struct PlacedChar {
  CJXQ_WideString text;
  CJXQDFLR_FloatRange range;

  // A character may be written with several code units, or none. The test of the size comes first
  // because front() needs one.
  bool IsOneOf(CharSet set) const { return text.size() == 1 && set(text.front()); }
  bool IsNumber() const { return IsAllNumberChars(text); }
};
using PlacedChars = std::span<const PlacedChar>;

// Joins by what is written, whatever the words.
class CharacterGroups {
 public:
  CharacterGroups(PlacedChars characters, float width, CJXQDFLR_RangeList& extents)
      : characters_(characters), count_(std::ssize(characters)), width_(width), extents_(extents) {}

  // Each step tests the places of the characters and not the extents, so what one step joins has
  // no influence on the next.
  void Join() {
    JoinBrackets();
    for (int i = 0; i + 1 < count_; ++i) {
      // With a width of 10, a bracket 4 wide that stands 8 behind a character 10 wide is joined: 8
      // <= 15, and the padded gap is 8 - 6 = 2.
      if (characters_[i + 1].IsOneOf(kOpening) && GapAfter(i) <= 1.5f * characters_[i].range.Length() &&
          PaddedGap(i, i + 1) < width_) {
        Unite(i, i + 1);
      }
      if (characters_[i].IsNumber() && characters_[i + 1].IsOneOf(kUnits) && PaddedGap(i, i + 1) < width_)
        Unite(i, i + 1);
    }
    // Leaves out the first and the last character, since a separator needs a neighbour on both
    // sides.
    for (int i = 0; i + 2 < count_; ++i) JoinNumbersAround(i + 1);
    JoinEnumeration();
  }

 private:
  static constexpr CharSet kOpening = U"([{\u2E28\uFF08", kClosing = U")]}\u2E29\uFF09", kUnits = U"号层",
                           kSeparators = U":\u205A\u2236~\u223C\uFF5E.\uFF0E", kEnumeration = U"、";

  float GapAfter(int i) const { return characters_[i + 1].range.lo - characters_[i].range.hi; }
  // What is left when both characters are taken to be as wide as usual.
  float PaddedGap(int a, int b) const {
    // With a width of 10, characters 4 and 10 wide and 12 between them, 12 - 6 - 0 = 6 is left. A
    // character wider than usual takes nothing away.
    const CJXQDFLR_FloatRange &left = characters_[a].range, &right = characters_[b].range;
    return right.lo - left.hi - std::max(width_ - left.Length(), 0.0f) -
           std::max(width_ - right.Length(), 0.0f);
  }
  // Covers everything from the left edge of the first to the right edge of the second, with all
  // gaps between them.
  void Unite(int a, int b) { extents_.InsertRange({characters_[a].range.lo, characters_[b].range.hi}); }

  // A bracket that is closed on another line has nothing to do with the next one on this line.
  void JoinBrackets() {
    // The index of the bracket that is open, or -1. A later opening bracket takes its place, so of
    // nested brackets the inner pair is joined. The codes help to tell the kinds apart: ")" comes
    // one after "(", and "]" and "}" two after theirs, so "]" does not close "(".
    int opening = -1;
    for (int i = 0; i < count_; ++i) {
      if (characters_[i].IsOneOf(kOpening)) {
        opening = i;
      } else if (opening >= 0 && characters_[i].IsOneOf(kClosing) &&
                 characters_[i].text.front() <= characters_[opening].text.front() + 2) {
        Unite(std::exchange(opening, -1), i);
      }
    }
  }

  // "12:30", "1.5": and the digits beside them that stand as close.
  void JoinNumbersAround(int separator) {
    const int before = separator - 1, after = separator + 1;
    if (!characters_[before].IsNumber() || !characters_[separator].IsOneOf(kSeparators) ||
        !characters_[after].IsNumber()) {
      return;
    }
    Unite(before, separator);
    Unite(separator, after);
    // Digits further out must stand at least as close as the tighter side of the separator. With
    // gaps of 2 and 3 around it and a width of 10, the limit is 2.
    const float close = std::min({GapAfter(before), GapAfter(separator), width_});
    for (int i = before; i > 0 && characters_[i - 1].IsNumber() && GapAfter(i - 1) <= close; --i)
      Unite(i - 1, i);
    for (int i = after; i + 1 < count_ - 2 && characters_[i + 1].IsNumber() && GapAfter(i) <= close; ++i)
      Unite(i, i + 1);
  }

  // "1、" and what it numbers.
  void JoinEnumeration() {
    if (count_ <= 2 || !characters_[0].IsNumber() || !characters_[1].IsOneOf(kEnumeration)) return;
    Unite(0, 1);
    Unite(1, 2);
    // Goes on from character to character until a padded gap is wider than one character.
    for (int i = 3; i < count_ - 2 && !(width_ < PaddedGap(i - 1, i)); ++i) Unite(i - 1, i);
  }

  const PlacedChars characters_;
  const int count_;
  const float width_;
  CJXQDFLR_RangeList& extents_;
};

// Keeps the gaps between the characters, which tell later whether a word is torn apart.
CJXQDFLR_RangeList InkOfChars(PlacedChars characters) {
  CJXQDFLR_RangeList ink;
  for (const PlacedChar& character : characters) ink.InsertRange(character.range);
  return ink;
}

// From left to right; nothing when some run back.
std::vector<PlacedChar> CharactersAlong(const TableGridBand& line) {
  const CJXQDFLR_FloatRange extent = line.cross_extents.Extent();
  // Sorting must not change the line of the caller.
  TableGridBand sorted = line;
  SortBandTextElements({}, sorted);
  std::vector<PlacedChar> characters;
  for (const MeasuredChar& character : MeasuredChars(sorted.elements)) {
    const CJXQDFLR_FloatRange range = character.Box(Measure::kFontClipped).Horizontal();
    // A character that sticks out of what the line covers is left out.
    if (extent.Contains(range)) characters.push_back({character.text->GetCharText(character.index), range});
  }
  // With characters 10 wide, an overlap of up to 5 is accepted. Beyond that the list comes back
  // empty, and the callers then join nothing.
  const auto runs_back = [&](const PlacedChar& a, const PlacedChar& b) {
    return a.range.hi - b.range.lo > 0.5f * line.char_width;
  };
  if (std::ranges::adjacent_find(characters, runs_back) != characters.end()) return {};
  return characters;
}

// Where the second and later words begin. The sort of the text is that of `letters`.
std::vector<int> FindWords(CJXQDF_LM_Module& model, std::u16string_view text, std::u16string_view letters) {
  if (text.size() < 2 || !std::ranges::all_of(text, [&](char16_t c) { return model.KnowsChar(c); }))
    return {};
  const auto second_sort =
      std::ranges::count_if(letters, [&](char16_t c) { return model.IsOfSecondSort(c); });
  // Characters of both sorts together are not divided, and those of the second sort alone only in
  // a text of four or more.
  const bool is_pure = second_sort == 0 || (second_sort == std::ssize(letters) && text.size() > 3);
  if (!is_pure || std::ranges::all_of(text, [&](char16_t c) { return c == text.front(); })) return {};
  std::optional<CJXQDF_LM_Module::Segmentation> words = model.Segment(text);
  // A division that the model is not sure of counts as none.
  return words && words->is_sure ? std::move(words->breaks) : std::vector<int>();
}

// Joins the characters of each word, unless a gap in it is one between columns.
void JoinLanguageModelWords(CJXQDF_LM_Module& model, std::u16string_view text, PlacedChars characters,
                            float width, CJXQDFLR_RangeList& extents) {
  std::vector<int> starts = SegmentTextByLanguageModel(model, text);
  if (starts.empty()) return;
  // With both ends added, each neighbouring pair bounds a word: a break at 2 in five characters
  // gives 0, 2, 5, and so the words [0, 2) and [2, 5).
  starts.insert(starts.begin(), 0);
  starts.push_back(static_cast<int>(text.size()));

  struct Word {
    std::u16string_view text;
    CJXQDFLR_RangeList ink;
  };
  std::vector<Word> words;
  for (size_t i = 1; i < starts.size(); ++i) {
    const int begin = starts[i - 1], length = starts[i] - begin;
    // Breaks that run backwards or past the end stop everything before the first range is
    // inserted. Cutting `characters` at the same places needs as many of them as `text` has code
    // units.
    if (begin < 0 || length < 0 || static_cast<size_t>(starts[i]) > text.size()) return;
    if (length > 0)
      words.push_back({text.substr(begin, length), InkOfChars(characters.subspan(begin, length))});
  }
  const auto is_torn = [&](size_t index) {
    const CJXQDFLR_RangeList& ink = words[index].ink;
    const float widest = ink.ExtremeGap(Extreme::kLargest);
    if (ink.GapCount() == 1 && widest > 2 * width) return true;
    // A word is compared with the one behind it, and the last word with the one before. This needs
    // two words, so the size is tested below before the first call.
    const size_t left = index + 1 < words.size() ? index : index - 1;
    if (words[left].ink.IsEmpty() || words[left + 1].ink.IsEmpty()) return false;
    const float distance = words[left + 1].ink.Front().lo - words[left].ink.Back().hi;
    // With a width of 10, a word with a gap of 14 inside and only 4 to its neighbour is torn: its
    // parts stand further apart than the two words do.
    return (distance < width && widest > width) ||
           (ink.GapCount() > 1 && widest > std::max(distance, 2 * width));
  };
  if (words.size() < 2) return;
  for (size_t i = 0; i < words.size(); ++i) {
    // The model is asked again about the word by itself. Single characters fail here, so they
    // insert nothing.
    if (!is_torn(i) && IsModelWord(model, words[i].text)) extents.InsertRange(words[i].ink.Extent());
  }
}

}  // namespace

bool IsModelWord(CJXQDF_LM_Module& model, std::u16string_view text) {
  if (text.size() < 2) return false;
  for (const char16_t c : text) {
    // Stricter than FindWords(), which also takes longer texts that are wholly of the second sort.
    if (!model.KnowsChar(c) || model.IsOfSecondSort(c)) return false;
  }
  if (std::ranges::all_of(text, [&](char16_t c) { return c == text.front(); })) return false;
  const std::optional<CJXQDF_LM_Module::Segmentation> words = model.Segment(text);
  // Sure and without a break means that the whole text is one word.
  return words && words->is_sure && words->breaks.empty();
}

std::vector<int> SegmentTextByLanguageModel(CJXQDF_LM_Module& model, std::u16string_view text) {
  return FindWords(model, text, text);
}

std::vector<int> SplitTextByLanguageModel(CJXQDF_LM_Module& model, std::u16string_view text) {
  std::vector<int> places;
  size_t begin = 0;
  // Reads `begin` by reference, so it must be called before `begin` moves behind the unknown
  // character.
  const auto add_words = [&](size_t end) {
    const std::u16string_view run = text.substr(begin, end - begin);
    // Full stops and commas are of both sorts.
    std::u16string letters(run);
    std::erase_if(letters, [](char16_t c) { return GetLabelPunctuationSet()(c); });
    // The breaks count from the start of the run and are moved to places in the whole text.
    for (const int start : FindWords(model, run, letters)) places.push_back(static_cast<int>(begin) + start);
  };
  for (size_t i = 0; i < text.size(); ++i) {
    if (model.KnowsChar(text[i])) continue;
    add_words(i);
    places.push_back(static_cast<int>(i));
    begin = i + 1;
  }
  // Also true for an empty text.
  if (begin == text.size()) return {};
  // If X is unknown in "abXcd" and neither side is divided, the places are 2 and 3. Adding the
  // start of the last run before its breaks keeps them in order.
  if (begin > 0) places.push_back(static_cast<int>(begin));
  add_words(text.size());
  return places;
}

CJXQ_WideString SegmentTextWithLanguageModel(const CJXQDFLR_RecognizeContext& context, CJXQ_WideString text,
                                             bool only_known) {
  CJXQDF_LM_Module* const model = ModelsOf(context).language;
  if (!model) return text;
  std::set<size_t> blanks;
  // Goes from one run of known characters to the next. `end` stops at an unknown character, and
  // the next run begins behind it.
  for (size_t begin = 0, end = 0; begin < text.size(); begin = end + 1) {
    for (end = begin; end < text.size() && model->KnowsChar(text[end]);) ++end;
    if (end < text.size() && only_known) return text;
    if (end == begin) continue;
    const auto words = model->Segment(std::u16string_view(text).substr(begin, end - begin));
    // The text is changed only after the loop, so each return up to here gives it back as it came.
    if (!words) return text;
    for (const int start : words->breaks) {
      // Drops breaks at either end of the run, where a blank would not stand between two words.
      if (start > 0 && static_cast<size_t>(start) < end - begin) blanks.insert(begin + start);
    }
  }
  // From the back, so that the places still to come stay valid: blanks at 4 and 2 turn "abcde"
  // into "abcd e" and then into "ab cd e".
  for (auto place = blanks.rbegin(); place != blanks.rend(); ++place) text.insert(*place, 1, u' ');
  return text;
}

void RefineLineBandWithLanguageModel(CJXQDF_LM_Module& model, TableGridBand& line) {
  const std::vector<PlacedChar> characters = CharactersAlong(line);
  CJXQ_WideString text;
  for (const PlacedChar& character : characters) text.append(character.text);
  // From here on an index into `text` also serves as an index into `characters`. Where the sizes
  // differ, the line is left as it is.
  if (characters.empty() || text.size() != characters.size()) return;

  // If the whole line is one word, all its gaps are closed, however wide, and nothing else is left
  // to join.
  if (IsModelWord(model, text)) {
    line.cross_extents.InsertRange(InkOfChars(characters).Extent());
    return;
  }
  if (characters.size() > 1) CharacterGroups(characters, line.char_width, line.cross_extents).Join();
  JoinLanguageModelWords(model, text, characters, line.char_width, line.cross_extents);
}

CJXQDFLR_RangeList WrittenTogether(const TableGridBand& line) {
  constexpr float kWidestBlank = 1.1f;  // between two words, in characters
  CJXQDFLR_RangeList extents = line.cross_extents;
  const std::vector<PlacedChar> characters = CharactersAlong(line);
  if (characters.size() > 1) CharacterGroups(characters, line.char_width, extents).Join();
  for (size_t i = 1; i < characters.size(); ++i) {
    const PlacedChar &left = characters[i - 1], &right = characters[i];
    const bool are_numbers = left.IsNumber() && right.IsNumber();
    // With characters 10 wide, a blank of 10 is closed and one of 12 is not. A number and a letter
    // beside it are joined, but two numbers are not.
    if (!are_numbers && right.range.lo - left.range.hi < kWidestBlank * line.char_width)
      extents.InsertRange(left.range.United(right.range));
  }
  return extents;
}

void RefineBandIfModelPresent(const CJXQDFLR_RecognizeContext& context, TableGridBand& line) {
  CJXQDF_LM_Module* const model = ModelsOf(context).language;
  // A single element that is no text keeps the line from being refined.
  if (model && std::ranges::all_of(line.elements, &CJXQDFLR_ContentElement::IsText))
    RefineLineBandWithLanguageModel(*model, line);
}

}  // namespace layout
