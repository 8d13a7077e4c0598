// Cuts runs where the direction of the text changes, and counts the characters of each.

#include <ranges>

#include "layout/elements/page_object_readers.h"
#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/char_direction.h"
#include "layout/textrun/bidi/direction.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// The characters of a text while it is searched for changes of direction. Words of the old direction are cut
// off one by one, and each piece that is left counts its characters again up to the change. So a few letters
// of another script weigh more when they stand behind many words: "ab cd אב" has 8 characters, 3 of them from
// right to left with the blank, and counts as 13 and 6.
class DirectionChanges {
 public:
  DirectionChanges(const CJXQDFLR_TextElement& text, DirectionCounts& counts) : counts_(counts) {
    const CJXQDFLR_IntRange range = text.GetCharIntRange();
    for (int index = range.begin; index < range.end; ++index) {
      if (text.GetCharCode(index) != -1) Add(index, text.GetCharCodePoint(index));
    }
  }

  const std::vector<int>& places() const { return places_; }

 private:
  struct Character {
    int index;
    bool is_blank;
    int64_t right_to_left_before;  // counted so far, without this one
  };
  // The characters without direction that end a word, and the first one of the next word.
  struct WordEnd {
    size_t neutrals, next_word;
  };

  void Add(int index, char32_t c) {
    characters_.push_back({index, IsSpaceChar(c), right_to_left_});
    ++counts_.examined;
    const PageDirection direction = CharOrientationCode(c);
    if (direction == PageDirection::kNone) {
      ++neutrals_;
      return;
    }
    const size_t place = characters_.size() - 1;
    if (direction == PageDirection::kLeft) Count(neutrals_ + 1);
    const bool is_change = direction_ != PageDirection::kNone && direction != direction_;
    if (direction_ != PageDirection::kNone && (neutrals_ > 0 || is_change)) {
      words_.push_back({place - neutrals_, place});
    }
    if (is_change) CutWords(place, direction);
    direction_ = direction;
    neutrals_ = 0;
  }

  void Count(int64_t characters) {
    right_to_left_ += characters;
    counts_.right_to_left += characters;
  }

  // What each word leaves counts anew, up to the change: of "ab cd אב" it is "cd א", with 2 of its 4 from
  // right to left, and then "א".
  void CutWords(size_t change, PageDirection direction) {
    for (const auto [neutrals, next_word] : words_) {
      places_.push_back(characters_[neutrals].index);
      size_t begin = neutrals;
      while (begin < next_word && characters_[begin].is_blank) ++begin;
      counts_.examined += static_cast<int64_t>(change - begin) + 1;
      counts_.right_to_left += right_to_left_ - characters_[next_word].right_to_left_before;
      const bool counts_neutrals = (next_word == change ? direction : direction_) == PageDirection::kLeft;
      if (counts_neutrals) counts_.right_to_left -= static_cast<int64_t>(begin - neutrals);
    }
    words_.clear();
  }

  DirectionCounts& counts_;
  std::vector<Character> characters_;
  std::vector<WordEnd> words_;  // since the last change
  std::vector<int> places_;
  PageDirection direction_ = PageDirection::kNone;
  size_t neutrals_ = 0;  // since the last character with a direction
  int64_t right_to_left_ = 0;
};

void SplitTextAtDirectionChange(Element& run, DirectionCounts& counts) {
  ElementList content;
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    if (CJXQDFLR_TextElement* text = AsTextElement(element)) {
      const ElementList pieces = CutTextAt(*text, DirectionChanges(*text, counts).places());
      content.insert(content.end(), pieces.begin(), pieces.end());
    } else {
      content.push_back(element);
    }
  }
  if (content.size() > Content(run).size()) StoreChildren(run, std::move(content));
}

// Which way the text was painted, with the content upright.
PageDirection PhysicalToLogicalDirection(BlockOrientation orientation, PageDirection direction) {
  const int index = DirectionCodeIndex(direction);
  if (index < 0 || orientation.GetRotation() == BlockRotation::kUndetermined) return direction;
  const int turned = orientation.IsMirrored() ? 4 - index : index;
  return DirectionCodeAt((turned + 4 - orientation.QuarterTurns()) % 4);
}

// Whether the order of its characters is that of its elements in the run.
bool RunsWith(const CJXQDFLR_TextElement& text, const Element& run, PageDirection painted) {
  const PageDirection direction = DirectionOf(text);
  if (text.GetCharCount() == 1 || direction == PageDirection::kNone) return true;
  const PageDirection of_run = IsReadLeftwards(run) ? PageDirection::kLeft : PageDirection::kRight;
  // Latin text on a slant is in order whatever its angle.
  const bool has_angle = painted == PageDirection::kOblique && direction == PageDirection::kRight;
  return direction == of_run && (painted == of_run || has_angle);
}

void ExplodeMisdirectedText(const LineEdit& line, Element& run) {
  line.SortContent(run);
  ElementList content;
  for (CJXQDFLR_ContentElement* element : Content(run)) {
    CJXQDFLR_TextElement* text = AsTextElement(element);
    const PageDirection painted =
        text ? PhysicalToLogicalDirection(run.GetOrientation(), GetTextElementDirectionCode(*text->link()))
             : PageDirection::kNone;
    if (!text || RunsWith(*text, run, painted)) {
      content.push_back(element);
      continue;
    }
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    std::vector<int> places;
    for (int index = range.begin + 1; index < range.end; ++index) {
      if (text->GetCharCode(index) != -1) places.push_back(index);
    }
    ElementList characters = CutTextAt(*text, places);
    if (painted != (IsReadLeftwards(run) ? PageDirection::kLeft : PageDirection::kRight)) {
      std::ranges::reverse(characters);
    }
    content.insert(content.end(), characters.begin(), characters.end());
  }
  if (content.size() > Content(run).size()) StoreChildren(run, std::move(content));
}

void SplitLeafIntoDirectionRuns(LineEdit& line, Element& run) {
  PageDirection last = PageDirection::kNone;
  std::vector<int> places;
  const ElementSpan content = Content(run);
  for (size_t i = 0; i < content.size(); ++i) {
    if (!content[i]->IsText()) continue;
    const PageDirection direction = DirectionOf(*content[i]);
    if (direction != last && i > 0) places.push_back(static_cast<int>(i));
    last = direction;
  }
  line.CutAt(run, places);
}

}  // namespace

PageDirection DirectionOf(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  const CJXQDFLR_IntRange range = text ? text->GetCharIntRange() : CJXQDFLR_IntRange{0, 0};
  for (int index = range.begin; index < range.end; ++index) {
    const PageDirection direction = CharOrientationCode(text->GetCharCodePoint(index));
    if (direction != PageDirection::kNone) return direction;
  }
  return PageDirection::kNone;
}

void SplitRunsByDirection(LineEdit& line, Element& element, DirectionCounts& counts) {
  if (!element.IsLeaf()) {
    const StructureList children(Children(element).begin(), Children(element).end());
    for (Element* child : children) SplitRunsByDirection(line, *child, counts);
    return;
  }
  SplitTextAtDirectionChange(element, counts);
  ExplodeMisdirectedText(line, element);
  SplitLeafIntoDirectionRuns(line, element);
}

}  // namespace layout
