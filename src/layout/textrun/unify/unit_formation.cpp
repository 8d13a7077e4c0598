// Decides which characters at one place are one character, printed several times.

#include <unordered_set>

#include "base/text/han_variants.h"
#include "base/text/unicode_classes.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/textrun/unify/character_units.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

// Looked up from the font and the character code, apart from the stored code_point that Judge and
// IsRawPackedGroup use.
char32_t UnicodeOf(const RunChar& c) {
  return c.text->GetFontUtils().GetCharUnicode(c.text->GetFont(), c.code);
}

// Equal Unicode values are enough, whatever the fonts. Otherwise both need the same font, nearly
// the same size, and the same code or a pair of variants. Sizes 10 and 11 have the ratio 1.1 and
// pass; 10 and 13 have 1.3 and do not.
bool MayStandForEachOther(const RunChar& a, const RunChar& b) {
  constexpr float kOtherSize = 1.2f;
  const char32_t first = UnicodeOf(a), second = UnicodeOf(b);
  return first == second || (a.text->GetFont() == b.text->GetFont() &&
                             FloatRatioMaxOverMin(a.text->GetTextObject().GetFontSize(),
                                                  b.text->GetTextObject().GetFontSize()) < kOtherSize &&
                             (a.code == b.code || base::IsVariantPair(second, first)));
}

// Whether all are the same character as the first; one that surely is, at the end, is enough.
bool IsSameCharacter(RunChars group) {
  if (group.size() < 2) return false;
  // The last one has just been checked and is dropped. A pair then shrinks to one character, and
  // the test over the empty rest is true.
  if (UnicodeOf(group.back()) == UnicodeOf(group.front())) {
    // Those between are looked at first.
    group = group.first(group.size() - 1);
  }
  return std::ranges::all_of(group.subspan(1),
                             [&](const RunChar& c) { return MayStandForEachOther(group[0], c); });
}

// Measured against the shorter range, so one that lies inside the other gives 1. For 0 to 10 and 8
// to 12 it is 2 / 4 = 0.5.
float SharedPart(CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b) {
  return a.Intersection(b).Length() / std::min(a.Length(), b.Length());
}

// ---- How many characters stand at one place

class GroupMeter {
 public:
  GroupMeter(RunChars characters, const ReadingFrame& frame) : characters_(characters), frame_(frame) {}

  // Of the characters from the first on; at least one.
  size_t CountUnitChars() {
    for (size_t i = 0; i < characters_.size(); ++i) {
      const RunChar& next = characters_[i];
      // Empty boxes at the start are counted in without a test, and the first character with a
      // real box becomes the anchor. As box_ starts out empty, the index i - 1 below is never
      // negative.
      if (box_.IsEmpty()) {
        box_ = next.box;
        anchor_ = &next;
        continue;
      }
      switch (Judge(characters_[i - 1], next, i)) {
        case Answer::kJoins:
          box_.Union(next.box);
          break;
        case Answer::kJoinsAndEnds:
          return i + 1;
        case Answer::kEnds:
          return i;
      }
    }
    return characters_.size();
  }

 private:
  // An answer that joins counts the character in; kEnds leaves it to begin the next unit.
  enum class Answer : uint8_t { kJoins, kJoinsAndEnds, kEnds };

  // Compares with the anchor and not with the last character, so a unit cannot drift from one
  // letter to another by small steps.
  bool IsSameAsAnchor(const RunChar& next) const {
    const RunChar pair[] = {*anchor_, next};
    return IsSameCharacter(pair);
  }

  // Whether one of the first `count` characters belongs to that object. A page may print thousands at one
  // place.
  bool HoldsObject(int object, size_t count) {
    constexpr size_t kFew = 16;
    // A few are searched directly. Beyond that the set is filled from where it stopped, so each
    // character is inserted once, however many calls follow; this relies on `count` not shrinking
    // between calls.
    if (count > kFew) {
      for (; known_ < count; ++known_) objects_.insert(characters_[known_].object);
      return objects_.contains(object);
    }
    return std::ranges::count(characters_.first(count), object, &RunChar::object) > 0;
  }

  Answer Judge(const RunChar& last, const RunChar& next, size_t index) {
    constexpr float kPrintedOver = 0.75f, kBesideItsLike = 0.1f;
    // Letters of one object normally follow each other, so a small overlap means nothing here.
    // Such a character joins only if it covers the last one by three quarters both ways and is the
    // same as the anchor.
    if (HoldsObject(next.object, index)) {
      const bool is_over = next.box.Intersection(last.box).HasArea() &&
                           SharedPart(next.box.Horizontal(), last.box.Horizontal()) >= kPrintedOver &&
                           SharedPart(next.box.Vertical(), last.box.Vertical()) >= kPrintedOver;
      return is_over && IsSameAsAnchor(next) ? Answer::kJoins : Answer::kEnds;
    }
    // "ll": two of a kind side by side.
    if (last.code_point == next.code_point &&
        SharedPart(last.FontClippedAlong(frame_), next.FontClippedAlong(frame_)) < kBesideItsLike) {
      return Answer::kEnds;
    }
    const CJXQDFLR_FloatRange group = box_.Horizontal(), along = next.box.Horizontal();
    if (!group.Intersection(along).HasLength()) return Answer::kEnds;
    // Containment joins even different characters; KindOf decides later what they make.
    if (group.Contains(along) || along.Contains(group)) return Answer::kJoins;
    if (SharedPart(group, along) > LeastOverlap(next)) return Answer::kJoins;
    return JudgeByPosition(next);
  }

  // The same character needs less overlap than a different one. If the group spans 0 to 10 and the
  // next 6 to 16, they share 0.4: the same letter joins at once, another one goes on to
  // JudgeByPosition.
  float LeastOverlap(const RunChar& next) const {
    constexpr float kOfOthers = 0.87f, kOfSame = 0.3f, kOfSamePunctuation = 0.13f;
    constexpr char32_t kPunctuation[] = U"',.:;、。＇，．：；｡､";
    if (!IsSameAsAnchor(next)) return kOfOthers;
    return IsOneOf(UnicodeOf(*anchor_), kPunctuation) ? kOfSamePunctuation : kOfSame;
  }

  // The last chance for characters that overlap too little: their corners must nearly agree. With
  // a font size of 12 and a short side of 8 the tolerance is 2. A character 1.5 further along
  // joins if it is no more than 2 higher or lower; if it is 5 lower, it still joins but closes the
  // unit.
  Answer JudgeByPosition(const RunChar& next) const {
    constexpr float kSamePlace = 0.25f;  // of the font size, or of the character
    const float size = next.text->GetMatrix().TransformDistance(next.text->GetTextObject().GetFontSize());
    const float tolerance = kSamePlace * std::min(size, next.box.ShortSide());
    const float along = std::fabs(next.box.left - box_.left), across = std::fabs(next.box.top - box_.top);
    if (along > tolerance) return Answer::kEnds;
    if (across <= tolerance) return Answer::kJoins;
    return along < tolerance ? Answer::kJoinsAndEnds : Answer::kEnds;
  }

  // The span and the frame belong to the caller and must outlive the meter; anchor_ points into
  // the span.
  const RunChars characters_;
  const ReadingFrame& frame_;
  CJXQDFLR_Rect box_;
  const RunChar* anchor_ = nullptr;
  std::unordered_set<int> objects_;  // of the first `known_` characters
  size_t known_ = 0;
};

// ---- What they make

template <class Test>
bool AllNeighbours(RunChars group, Test test) {
  for (size_t i = 1; i < group.size(); ++i) {
    if (!test(group[i - 1], group[i])) return false;
  }
  return true;
}

// Takes the boxes of the whole texts, not those of the single characters.
bool ElementBoxesTouch(RunChars group) {
  return AllNeighbours(
      group, [](const RunChar& a, const RunChar& b) { return BoxOf(*a.text).Meets(BoxOf(*b.text)); });
}

// Long texts that lie beside each other on nearly all their length.
bool ElementsOverlapElongated(RunChars group, const ReadingFrame& frame, bool along_line) {
  // One of the two texts has to be more than five times as long as it is thick: 60 by 10 is
  // enough, 50 by 10 is not.
  constexpr float kLeastShare = 0.75f, kElongated = 5;
  return AllNeighbours(group, [&](const RunChar& a, const RunChar& b) {
    const CJXQDFLR_Rect first = frame.Turn(BoxOf(*a.text)), second = frame.Turn(BoxOf(*b.text));
    const Axis axis = along_line ? Axis::X : Axis::Y;
    const auto is_elongated = [axis](const CJXQDFLR_Rect& box) {
      return Along(box, axis).Length() > kElongated * Across(box, axis).Length();
    };
    return SharedPart(Along(first, axis), Along(second, axis)) > kLeastShare &&
           (is_elongated(first) || is_elongated(second));
  });
}

bool IsRawPackedGroup(RunChars group, const ReadingFrame& frame) {
  constexpr float kSqueezed = 1.39f;
  // A negative object index is treated like that of the first character, so it never makes a group
  // count as packed by itself.
  const auto of_first_object = [&](const RunChar& c) {
    return c.object < 0 || c.object == group.front().object;
  };
  if (std::ranges::all_of(group, of_first_object)) return false;
  float sum = 0;
  CJXQDFLR_FloatRange whole;
  for (const RunChar& c : group) {
    const CJXQDFLR_FloatRange along = c.FontClippedAlong(frame);
    if (c.code_point == 0 || !along.IsValid()) continue;
    whole.Union(along);
    sum += along.Length();
  }
  // Compares the summed widths with the stretch they cover. Two characters 10 wide at 0 and 3 sum
  // to 20 over 13, and 20 exceeds 1.39 * 13 = 18.07, so they are packed. At 0 and 5 the limit is
  // 20.85 and they are not.
  return sum > kSqueezed * whole.Length();
}

UnitKind KindOf(RunChars group, const ReadingFrame& frame) {
  // Repetition is tested before packing, because copies of one character would often pass as
  // squeezed too. Copies whose texts neither touch nor run alongside each other go on to the
  // second test.
  if (IsSameCharacter(group) &&
      (ElementBoxesTouch(group) || ElementsOverlapElongated(group, frame, /*along_line=*/true) ||
       ElementsOverlapElongated(group, frame, /*along_line=*/false))) {
    return UnitKind::kUnify;
  }
  return IsRawPackedGroup(group, frame) ? UnitKind::kRawPacked : UnitKind::kNormal;
}

}  // namespace

// Uses the same turned frame as the boxes of the characters, so that the horizontal side is the
// reading direction.
CJXQDFLR_FloatRange RunChar::FontClippedAlong(const ReadingFrame& frame) const {
  const CJXQDFLR_Rect clipped = frame.rotation()
                                    ? text->GetCharRotatedFontClippedBBox(index, *frame.rotation())
                                    : text->GetCharFontClippedBBox(index);
  return frame.Turn(clipped).Horizontal();
}

std::vector<CharUnit> FormUnits(const std::vector<RunChar>& characters, const ReadingFrame& frame) {
  // A fresh meter for each count, since a meter keeps what it has seen.
  const auto count_unit_chars = [&](RunChars left) { return GroupMeter(left, frame).CountUnitChars(); };
  std::vector<CharUnit> units;
  for (RunChars left = characters; !left.empty();) {
    size_t count = count_unit_chars(left);
    units.push_back({count > 1 ? KindOf(left.first(count), frame) : UnitKind::kNormal, {}, {}});
    // Single characters stay in one unit.
    if (count == 1) {
      while (count < left.size() && count_unit_chars(left.subspan(count)) == 1) ++count;
    }
    units.back().characters.reserve(count);
    for (const RunChar& character : left.first(count)) units.back().AddChar(character);
    left = left.subspan(count);
  }
  return units;
}

}  // namespace layout
