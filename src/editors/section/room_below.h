#pragma once

// What a text that grows finds around it. It pushes down what follows in its column instead of covering it,
// and a single line ends before what stands beside it.

#include <functional>
#include <span>
#include <unordered_set>
#include <vector>

#include "pdf/page/page.h"
#include "pdf/text/merge/merge_records.h"

namespace editors {

// Text may be so much wider than its words, whose places are rounded.
inline constexpr float kRoundedPlaces = 0.05f;

// Something on a page was moved down by so much to make room for a text. The key is that of the neighbour.
struct Push {
  const void* key;
  float distance;
  CJXQ_PointF way;  // on the page
};
using Pushes = std::vector<Push>;

// Something on a page that can make room for a text.
struct Neighbour {
  const void* key;         // the same one for as long as the page is open
  CJXQ_FloatRect on_page;  // its box
  std::function<void(CJXQ_PointF by)> move;
  bool is_text = false;                      // or a table
  const CJXQPDF_PathObject* path = nullptr;  // that it is
  const void* follows = nullptr;             // the key of the text that it belongs to
};

// The texts on a page, without the one that is being edited.
struct TextsAround {
  std::vector<Neighbour> texts;
  std::unordered_set<const CJXQPDF_PageObject*> objects;  // that the texts consist of
};

// In the axes of the text that grows, from here on.

// Part of a drawing that stays where it is.
struct FixedRule {
  float left, right, y;
};

struct PushedDown {
  std::vector<float> distances;  // one for each neighbour, 0 for those that stay
  bool has_room = true;          // else text covers what follows it
};

struct Floors {
  float usual, lowest;
};

// `text` is a box that its text has outgrown at the bottom by `growth`; `neighbours` are the boxes of all
// else on the page, of which the first `text_count` are texts. Nothing is pushed over a rule, or below the
// usual floor; if there is no room otherwise, down to the lowest one. White space gives way before more is
// moved.
PushedDown PushDown(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
                    size_t text_count, std::span<const FixedRule> rules, Floors floors);

// Moves the object with its clip, if that would cut it off at its new place.
void MoveObject(CJXQPDF_PageObject& object, CJXQ_PointF by);
std::vector<CJXQPDF_PageObject*> ObjectsOf(const TextBoxBlock& block);  // texts and decorations
// The record alone, not its objects. Copies of it stay as they are.
void MoveRecord(TextBoxBlock& block, const CJXQPDF_PageObjects& page, CJXQ_PointF by);

}  // namespace editors
