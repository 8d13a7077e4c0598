/*
 * Moves the ends of a character range so that a word cut by the edge of a cell falls to one side.
 * WordsOfText finds the word that runs across a given index, from the gaps between the measured
 * characters. KeepWordsWhole asks it about both ends of the range and weighs each word by the
 * share of its extent inside the cell.
 */
#include "layout/generators/tables/cells/whole_words.h"

#include "layout/elements/text/font_size.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/characters/character_sets.h"

namespace layout {
namespace {

class WordsOfText {
 public:
  explicit WordsOfText(const CJXQDFLR_TextElement& text)
      : axis_(text.IsVertical() ? Axis::Y : Axis::X),
        widest_joint_(kWidestJoint * GetElementFontSize(text).value_or(kDefaultFontSize)),
        characters_(MeasuredChars(text)) {}

  // The characters of the word that goes on at `index` from the one before, or an empty range.
  CJXQDFLR_IntRange WordAcross(int index) const {
    // Places in this list need not equal indices in the text, so the index is looked up. One
    // behind the last character gives the list's size, which AreJoined refuses.
    const auto next = std::ranges::find_if(characters_, [&](const auto& c) { return c.index >= index; });
    const int at = static_cast<int>(next - characters_.begin());
    if (!AreJoined(at)) return {index, index};
    int begin = at - 1, end = at + 1;
    while (AreJoined(begin)) --begin;
    while (AreJoined(end)) ++end;
    // Goes back from places to text indices, with the end one past the last character.
    return {characters_[begin].index, characters_[end - 1].index + 1};
  }

 private:
  static constexpr float kWidestJoint = 0.18f;  // of the font size, between the ink of two letters

  // Whether the character at this place of the list belongs to the same word as the one before it.
  bool AreJoined(int at) const {
    if (at <= 0 || at >= std::ssize(characters_)) return false;
    const MeasuredChar &before = characters_[at - 1], &after = characters_[at];
    if (before.kind != CharKind::kOther || after.kind != CharKind::kOther ||
        IsCjkScriptChar(before.code_point) || IsCjkScriptChar(after.code_point)) {
      return false;
    }
    const CJXQDFLR_FloatRange a = Along(before.Box(), axis_), b = Along(after.Box(), axis_);
    // The larger difference is the gap, whichever character comes first along the axis.
    // Overlapping boxes give a negative one and count as joined. At font size 10 the gap must be
    // under 1.8.
    return std::max(b.lo - a.hi, a.lo - b.hi) < widest_joint_;
  }

  const Axis axis_;
  const float widest_joint_;
  const std::vector<MeasuredChar> characters_;
};

}  // namespace

CJXQDFLR_IntRange KeepWordsWhole(const CJXQDFLR_TextElement& text, CJXQDFLR_IntRange inside,
                                 const CJXQDFLR_Rect& cell) {
  constexpr float kHalf = 0.5f;
  const CJXQDFLR_IntRange whole = text.GetCharIntRange();
  if (inside == whole) return inside;
  const Axis axis = text.IsVertical() ? Axis::Y : Axis::X;
  const WordsOfText words(text);
  const CJXQDFLR_IntRange first = words.WordAcross(inside.begin), last = words.WordAcross(inside.end);
  // One word runs past both ends, so neither end has a better place and the cut stays.
  if (first.HasLength() && first.Contains(inside) && first.end > inside.end) return inside;

  const auto has_most = [&](CJXQDFLR_IntRange word) {
    const CJXQDFLR_FloatRange extent = Along(text.GetRangeBBox(word), axis);
    return extent.Intersection(Along(cell, axis)).Length() >= kHalf * extent.Length();
  };
  CJXQDFLR_IntRange kept = inside;
  // For the range {5, 12} and a word {3, 8}, it begins at 3 if the cell has at least half of the
  // word, else at 8.
  if (first.HasLength()) kept.begin = has_most(first) ? first.begin : first.end;
  if (last.HasLength()) kept.end = has_most(last) ? last.end : last.begin;
  // When both words go to other cells the ends can meet or cross; the result is then empty and
  // stands at the old begin.
  return kept.begin < kept.end ? kept : CJXQDFLR_IntRange{inside.begin, inside.begin};
}

}  // namespace layout
