/*
 * Links dots in the text of a line to the characters they stress. The finder's constructor splits
 * the texts of the spans into dots and pieces of other characters; Find then takes the dots in
 * order and looks for a base character in another text object. Characters are measured only when a
 * dot may lie over their text, and that work is charged to the budget of the line's context.
 * Earlier links decide later ones: a character takes one dot, and a dot that follows another of
 * its text must go to a text that is already stressed.
 */
#include "layout/textrun/emphasis_marks.h"

#include <set>

#include "base/text/unicode_classes.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/framework/fonts/code_text.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

// Edges are those of the reading frame, so that rotated text compares like upright text. The index
// counts within the text element.
struct StressedChar {
  int index;
  CJXQDFLR_FloatRange along;
  float head, foot;
  bool is_cjk;
};

// Consecutive characters of a text without dots among them. They are measured when a dot may belong to them.
class EmphasisPiece {
 public:
  // The extent is that of the whole text element, not of the piece. MayLieOver is thus a coarse
  // filter, and may hold for a piece whose own characters lie elsewhere.
  EmphasisPiece(CJXQDFLR_TextElement& text, const ReadingFrame& frame)
      : text_(&text), along_(frame.Along(BoxOf(text, frame, Measure::kFontClipped))) {}

  CJXQDFLR_TextElement& text() const { return *text_; }
  bool MayLieOver(CJXQDFLR_FloatRange along) const { return along_.Intersects(along); }
  void AddIndex(int index) { range_.AddIndex(index); }

  // The result is kept, and FindBase hands out pointers into it. They stay valid because a filled
  // list is not filled again and no piece is added after the constructor.
  const std::vector<StressedChar>& Characters(const ReadingFrame& frame) const {
    if (!characters_.empty()) return characters_;
    for (int i = range_.begin; i < range_.end; ++i) {
      const char32_t c = text_->GetCharCodePoint(i);
      // The range also spans spaces and codes that SplitRunAtDots passed over, so they are sorted
      // out here.
      if (IsSpaceChar(c) || IsNonTextCode(c)) continue;
      const CJXQDFLR_Rect box = frame.rotation() ? text_->GetCharRotatedFontClippedBBox(i, *frame.rotation())
                                                 : text_->GetCharFontClippedBBox(i);
      if (!box.IsEmpty())
        characters_.push_back(
            {i, frame.Along(box), frame.Edge(box, kHead), frame.Edge(box, kFoot), IsCjkScriptChar(c)});
    }
    return characters_;
  }

 private:
  CJXQDFLR_TextElement* text_;
  CJXQDFLR_IntRange range_;
  CJXQDFLR_FloatRange along_;
  mutable std::vector<StressedChar> characters_;
};

struct EmphasisDot {
  EmphasisPlace place;
  CJXQDFLR_FloatRange along;
  float head, foot;
  bool is_full_stop;
  bool ends_number;  // "4." is no digit and a mark
};

class EmphasisFinder {
 public:
  explicit EmphasisFinder(const LineEdit& line) : frame_(line.frame), budget_(line.context().budget) {
    for (const CJXQDFLR_StructureElement* child : line.children) {
      if (!child->Is(StructureType::kSpan)) continue;
      for (CJXQDFLR_ContentElement* element : Content(*child)) {
        if (CJXQDFLR_TextElement* text = AsTextElement(element)) SplitRunAtDots(*text);
      }
    }
  }

  // Works once for each finder, since the links are moved out at the end.
  std::vector<EmphasisLink> Find() {
    for (size_t i = 0; i < dots_.size(); ++i) {
      // This asks for the dot before in the same text, whether or not that one found a base.
      const bool follows_dot = i > 0 && dots_[i - 1].place.text == dots_[i].place.text;
      const std::optional<Found> found = FindBase(dots_[i], follows_dot);
      if (!found) continue;
      const bool is_doubled = i + 1 < dots_.size() && dots_[i + 1].place.text == dots_[i].place.text &&
                              IsDoubledMark(*found, dots_[i + 1]);
      if (is_doubled) {
        // The loop's own step passes the first dot and this one the second. A third dot of a
        // leader still counts as following a dot, and the skipped pair has entered no text for it
        // in stressed_texts_.
        ++i;  // neither of the two
        continue;
      }
      CJXQDFLR_TextElement& text = pieces_[found->piece].text();
      taken_.insert({text.GetPageObjectIndex(), found->character->index});
      stressed_texts_.insert(&text);
      links_.push_back({dots_[i].place, {&text, found->character->index}});
    }
    return std::move(links_);
  }

 private:
  struct Found {
    size_t piece;
    const StressedChar* character;
  };

  // Each dot closes the piece before it: "ab•c" gives the pieces "ab" and "c" and one dot.
  void SplitRunAtDots(CJXQDFLR_TextElement& text) {
    const CJXQDFLR_IntRange range = text.GetCharIntRange();
    bool is_open = false, is_behind_digit = false;
    for (int i = range.begin; i < range.end; ++i) {
      const int code = text.GetCharCode(i);
      const char32_t c = text.GetCharCodePoint(i);
      if (code == -1) continue;
      // A space without area neither opens a piece nor resets is_behind_digit, so the stop in "4
      // ." still ends a number.
      if (IsSpaceChar(c) && !text.GetFontUtils().GetCharBBox(text.GetFont(), code).HasArea()) continue;
      if (IsDotLeaderChar(c)) {
        const CJXQDFLR_Rect box = frame_.rotation()
                                      ? text.GetCharRotatedFontClippedBBox(i, *frame_.rotation())
                                      : text.GetCharFontClippedBBox(i);
        dots_.push_back({{&text, i},
                         frame_.Along(box),
                         frame_.Edge(box, kHead),
                         frame_.Edge(box, kFoot),
                         c == '.',
                         c == '.' && is_behind_digit});
        is_open = is_behind_digit = false;
        continue;
      }
      is_behind_digit = c >= '0' && c <= '9';
      // Only the first character after a dot or at the start of the text opens a piece; the others
      // extend it.
      if (!std::exchange(is_open, true)) pieces_.emplace_back(text, frame_);
      pieces_.back().AddIndex(i);
    }
  }

  // Below the character, or above one of Japanese, within its width but for a little.
  bool Stresses(const EmphasisDot& dot, const StressedChar& character) const {
    // A full stop below a letter ends a sentence, or leads to a page number.
    if (dot.ends_number || (dot.is_full_stop && !character.is_cjk)) return false;
    constexpr float kMargin = 0.1f, kLeastMargin = 2.5f;  // a share, and points
    const CJXQDFLR_FloatRange common = dot.along.Intersection(character.along);
    // How far the dot may stick out on either side of the character. A dot 10 wide may do so by
    // 2.5, since its tenth is only 1; one 40 wide by 4.
    const float margin = std::max(kMargin * dot.along.Length(), kLeastMargin);
    // A dot from 4 to 8 and a character from 5 to 15 share 5 to 8, and the 1 that sticks out is
    // within the margin. A mere touch has no common length and fails. The epsilon below lets the
    // dot touch the character's edge.
    return common.HasLength() && common.lo - dot.along.lo <= margin && dot.along.hi - common.hi <= margin &&
           ((character.foot - dot.head) * frame_.Sign(kHead) < kEpsilon ||
            (character.is_cjk && (dot.foot - character.head) * frame_.Sign(kHead) < kEpsilon));
  }

  // Takes the first piece, in reading order of the spans, with a fitting character that is still
  // free. Only the first fitting character of a piece is tried; if that is taken, the search goes
  // on with the next piece.
  std::optional<Found> FindBase(const EmphasisDot& dot, bool follows_dot) const {
    if (!dot.along.IsValid()) return std::nullopt;
    for (size_t i = 0; i < pieces_.size(); ++i) {
      const EmphasisPiece& piece = pieces_[i];
      const int object = piece.text().GetPageObjectIndex();
      // A dot can't stress a character of its own text object.
      if (!piece.MayLieOver(dot.along) || object == dot.place.text->GetPageObjectIndex()) continue;
      const std::vector<StressedChar>& characters = piece.Characters(frame_);
      // When the budget is spent, the dot counts as having no base and stays ordinary text.
      if (!budget_.Spend(std::ssize(characters))) return std::nullopt;
      const auto found = std::ranges::find_if(
          characters, [&](const StressedChar& character) { return Stresses(dot, character); });
      if (found == characters.end() || taken_.contains({object, found->index})) continue;
      // A second dot of one text belongs to the text that the first belongs to, or is a leader.
      if (!follows_dot || stressed_texts_.contains(&piece.text())) return Found{i, &*found};
    }
    return std::nullopt;
  }

  // Two dots below one character are a colon or a leader.
  bool IsDoubledMark(const Found& found, const EmphasisDot& next) const {
    // Walks from the base character onwards until one character decides. With characters at 0 to
    // 10 and 10 to 20 and the first dot under the first, a second dot at 6 to 8 is doubled, while
    // one at 13 to 15 belongs to the second character.
    if (!next.along.IsValid()) return false;
    const auto judge = [&](const StressedChar& character) -> std::optional<bool> {
      if (&character == found.character && character.along.Contains(next.along)) return true;
      // The next dot has a character of its own, or reaches out of the base character, so the two
      // are not a pair.
      if (character.along.Intersects(next.along)) return false;
      // The next dot begins before a character that it doesn't touch, so it lies in a gap and
      // stresses nothing here.
      if (next.along.lo <= character.along.lo) return true;
      return std::nullopt;
    };
    const CJXQDFLR_TextElement* text = &pieces_[found.piece].text();
    for (size_t i = found.piece; i < pieces_.size(); ++i) {
      // The piece right behind the base is read even if it is of another text. After that the walk
      // ends where the text changes.
      if (i > found.piece + 1 && &pieces_[i].text() != text) break;
      text = &pieces_[i].text();
      for (const StressedChar& character : pieces_[i].Characters(frame_)) {
        if (i == found.piece && character.index < found.character->index) continue;
        if (const std::optional<bool> answer = judge(character)) return *answer;
      }
    }
    // No character decided, as when the line ends before the next dot.
    return false;
  }

  // The frame and the budget belong to the line and its context, which must outlive the finder.
  const ReadingFrame& frame_;
  base::WorkBudget& budget_;
  std::vector<EmphasisDot> dots_;
  std::vector<EmphasisPiece> pieces_;
  std::set<std::pair<int, int>> taken_;  // page object and character
  std::set<const CJXQDFLR_TextElement*> stressed_texts_;
  std::vector<EmphasisLink> links_;
};

}  // namespace

std::vector<EmphasisLink> FindEmphasisLinks(const LineEdit& line) { return EmphasisFinder(line).Find(); }

}  // namespace layout
