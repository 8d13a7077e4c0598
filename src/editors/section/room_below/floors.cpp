/*
 * Works out the levels below which texts on a page may not go, with y rising from the lower edge
 * of the paper. FindFloors gathers them once for a page, from the lowest text, the paper and a bar
 * that FindFootBar may find at its foot. FloorUnder then picks one of them by depth for a single
 * box, and raises it where a fixed rule lies in between.
 */
#include "editors/section/room_below/floors.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "editors/section/room_below/box_relations.h"
#include "editors/section/room_below/neighbours.h"
#include "editors/section/room_below/surroundings.h"

namespace editors {
namespace {

// Whether the last text stands further from the one above it than that from the next. Else it ends a form, a
// list or a table, which may go on further down.
bool StandsApart(std::vector<CJXQ_FloatRect> texts) {
  // The lowest text comes first, so the gaps are listed from the foot upwards. Texts that overlap
  // in height leave none. The list may not be empty.
  std::ranges::sort(texts, {}, &CJXQ_FloatRect::bottom);
  std::vector<float> gaps;
  float top = texts.front().top;
  for (const CJXQ_FloatRect& text : texts) {
    if (text.bottom > top) gaps.push_back(text.bottom - top);
    top = std::max(top, text.top);
  }
  // The number of a page in its middle may come close.
  const CJXQ_FloatRect& last = texts.front();
  const bool is_aligned = std::any_of(texts.begin() + 1, texts.end(), [&](const CJXQ_FloatRect& text) {
    return std::abs(text.left - last.left) < kTouching || std::abs(text.right - last.right) < kTouching;
  });
  // With gaps of 40 and 12 from below, the lowest text stands apart. With 12 and 12 it does so
  // only if neither its left nor its right side is in line with another text.
  return gaps.size() < 2 || gaps[0] > gaps[1] + kTouching || !is_aligned;
}

}  // namespace

Floor FloorUnder(const CJXQ_FloatRect& rect, const Floors& floors, std::span<const FixedRule> rules,
                 Depth depth) {
  Floor floor = {"the margin", floors.usual};
  if (depth == Depth::LeastMargin) floor = {"the least margin", floors.lowest};
  // An edge that was never set is the largest float, so the least margin holds then.
  if (depth == Depth::PaperEdge) floor = {"the edge of the paper", std::min(floors.edge, floors.lowest)};
  for (const FixedRule& rule : rules) {
    const bool is_below = SharedWidth(rect, rule.left, rule.right) > kTouching && rule.y < rect.Center().y;
    // A rule may cross the lower half of the box. The floor is then the bottom of the box, not the
    // rule, so that it never lies above where the box already ends. Of several rules the highest
    // counts.
    if (is_below && std::min(rule.y, rect.bottom) > floor.y)
      floor = {"a rule", std::min(rule.y, rect.bottom)};
  }
  return floor;
}

std::optional<float> FindFootBar(std::span<const Neighbour> neighbours, const CJXQ_FloatRect& text,
                                 const CJXQ_Matrix& from_page, const CJXQ_FloatRect& paper) {
  constexpr float kTallest = 0.12f, kLeast = 0.01f;  // of the paper's height
  constexpr float kWidestMargin = 0.125f;            // of its width
  std::vector<CJXQ_FloatRect> grounds;
  for (const Neighbour& neighbour : neighbours) {
    if (!neighbour.path || !neighbour.path->IsFilled() || neighbour.IsWhiteGround()) continue;
    const CJXQ_FloatRect box = neighbour.BoxIn(from_page);
    const float height = (box.top - paper.bottom) / paper.Height();
    // On paper 540 high, pieces between 5.4 and 64.8 qualify, if they reach down to the edge.
    if (box.bottom < paper.bottom + kTouching && height > kLeast && height < kTallest) grounds.push_back(box);
  }
  std::ranges::sort(grounds, {}, &CJXQ_FloatRect::left);
  // The bar may have the margins of the page.
  if (grounds.empty() || grounds[0].left > paper.left + kWidestMargin * paper.Width()) return {};
  const float margin = std::max(grounds[0].left - paper.left, 0.0f);
  float end = grounds[0].left, top = paper.bottom;
  for (const CJXQ_FloatRect& piece : grounds) {
    // The pieces are sorted from the left, so one that begins beyond the end so far leaves a hole,
    // and there is no bar.
    if (piece.left > end + kTouching) return {};
    end = std::max(end, piece.right);
    top = std::max(top, piece.top);
  }
  // The right margin may be no wider than the left one: on paper from 0 to 720, a bar that begins
  // at 30 has to reach about 690.
  const bool is_bar = end > paper.right - margin - kTouching;
  return is_bar && text.Center().y > top ? std::optional(top) : std::nullopt;
}

Floors FindFloors(std::span<const Neighbour> neighbours, const Surroundings& around,
                  const CJXQ_Matrix& from_page, const CJXQ_FloatRect& paper) {
  constexpr float kUsualMargin = 36, kTallestFoot = 72;
  constexpr float kFootOfPage = 0.1f, kHighFoot = 0.2f;  // of its height
  constexpr float kHeadOfPage = 0.15f;
  const auto is_head = [&](const CJXQ_FloatRect& text) {
    return text.bottom > paper.top - kHeadOfPage * paper.Height();
  };
  // The growing text stays first: the removal of heads below skips it, so the list is never empty.
  std::vector<CJXQ_FloatRect> texts = {around.text};
  std::ranges::copy_if(TextsOf(around), std::back_inserter(texts),
                       [&](const CJXQ_FloatRect& text) { return text.bottom > paper.bottom; });
  // A copy, since the list is thinned out and moved from afterwards.
  const CJXQ_FloatRect last_text = std::ranges::min(texts, {}, &CJXQ_FloatRect::bottom);
  // The gap below the head of the page may be wider than that above the foot.
  texts.erase(std::remove_if(texts.begin() + 1, texts.end(), is_head), texts.end());
  const bool is_foot = last_text.bottom < around.text.bottom &&
                       last_text.top < paper.bottom + kHighFoot * paper.Height() &&
                       StandsApart(std::move(texts));
  // A small picture beside the number of the page stays with it.
  float foot_top = last_text.top;
  for (const CJXQ_FloatRect& rect : std::span(around.rects).subspan(around.text_count)) {
    const float centre = last_text.Center().y;
    if (rect.Height() < kTallestLine && rect.bottom < centre && rect.top > centre)
      foot_top = std::max(foot_top, rect.top);
  }
  // A text that already stands lower than a margin lowers it: with the paper's edge at 0 and the
  // last text at 20, the usual floor is 20 and the lowest stays 4. The 1 above the foot makes the
  // foot itself begin below that level.
  Floors floors = {.usual = std::min(last_text.bottom, paper.bottom + kUsualMargin),
                   .lowest = std::min(last_text.bottom, paper.bottom + kLeastMargin),
                   .foot = paper.bottom + std::min(kTallestFoot, kFootOfPage * paper.Height()),
                   .keeps_gaps = true,
                   .last_text = is_foot ? foot_top + 1 : paper.bottom,
                   .edge = paper.bottom};
  floors.bar = FindFootBar(neighbours, around.text, from_page, paper);
  if (floors.bar) floors.foot = floors.last_text = *floors.bar;
  return floors;
}

}  // namespace editors
