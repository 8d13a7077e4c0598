/*
 * Works out where the lines of a block leave room for a picture. FindRoomForPictures goes through
 * the page's content, uses FindLinesBeside to find lines that all end before a picture or all
 * begin behind it, and gives the space they leave, with its height as depths below the top of the
 * first line. WithoutPictures takes such rooms and widens the lines again by what they left free.
 */
#include "editors/section/beside_pictures.h"

#include <algorithm>
#include <optional>

#include "editors/section/page_content.h"
#include "editors/section/room_below/box_relations.h"
#include "pdf/page/page_objects.h"

namespace editors {
namespace {

constexpr float kLeastHeight = 1.8f;  // of a line: lower things stand within their line
constexpr float kGap = 1;             // at most between ragged lines and a picture, in font sizes

// The lines between `first` and `last` end before the picture, or begin behind it.
struct Lines {
  size_t first, last;
  bool are_before;
};

std::optional<Lines> FindLinesBeside(const TextBoxBlock& block, const CJXQ_FloatRect& picture) {
  constexpr float kBody = 0.25f;  // lines of some fonts reach into the next ones
  std::optional<Lines> found;
  const auto is_before = [&](const TextBoxLine& line) { return line.rect.right < picture.left + kTouching; };
  const auto is_behind = [&](const TextBoxLine& line) { return line.rect.left > picture.right - kTouching; };
  for (size_t i = 0; i < block.lines.size(); ++i) {
    const CJXQ_FloatRect& line = block.lines[i].rect;
    const float body = kBody * line.Height();
    // Lines that reach into the picture's height by less than a quarter of their own are passed
    // over: less than 3 units for a line of 12.
    if (line.bottom + body > picture.top || line.top - body < picture.bottom) continue;
    const bool before = is_before(block.lines[i]);
    // A single line that runs into the picture means that the text isn't set beside it.
    if (!before && !is_behind(block.lines[i])) return {};
    if (!found) found = {i, i, before};
    if (found->are_before != before) return {};
    found->last = i;
  }
  if (!found) return {};
  // The picture's margin may take a line above and below it.
  const auto is_beside = [&](size_t i) {
    const TextBoxLine& line = block.lines[i];
    return found->are_before ? is_before(line) : is_behind(line);
  };
  const float height = block.lines[found->first].rect.Height();
  if (found->first > 0 && block.lines[found->first - 1].rect.bottom < picture.top + height / 2 &&
      is_beside(found->first - 1))
    --found->first;
  if (found->last + 1 < block.lines.size() &&
      block.lines[found->last + 1].rect.top > picture.bottom - height / 2 && is_beside(found->last + 1))
    ++found->last;
  return found;
}

}  // namespace

std::vector<pdf::RoomForPicture> FindRoomForPictures(const TextBoxBlock& block,
                                                     const CJXQPDF_PageObjects& page,
                                                     const CJXQ_Matrix& to_upright) {
  std::vector<pdf::RoomForPicture> rooms;
  if (block.lines.size() < 2) return rooms;
  const float font_size = block.lines[0].average_font_size, top = block.lines[0].rect.top;
  for (const PlacedObject& placed : ContentOf(page)) {
    // Whatever isn't text counts as a picture here.
    if (placed.object->IsText()) continue;
    const CJXQ_FloatRect picture = to_upright.TransformRect(placed.GetShownBox());
    if (picture.Height() < kLeastHeight * block.lines[0].rect.Height() || !picture.Overlaps(block.rect))
      continue;
    const std::optional<Lines> lines = FindLinesBeside(block, picture);
    if (!lines) continue;
    // Starting one font size from the picture keeps lines that are farther off from enlarging the
    // room. With its right side at 200, a font size of 10 and lines from 205 and 230, `left`
    // becomes 205; with the line from 230 alone it stays 210.
    float left = picture.right + kGap * font_size, right = picture.left - kGap * font_size;
    for (size_t i = lines->first; i <= lines->last; ++i) {
      left = std::min(left, block.lines[i].rect.left);
      right = std::max(right, block.lines[i].rect.right);
    }
    const CJXQ_FloatRect &first = block.lines[lines->first].rect, &last = block.lines[lines->last].rect;
    // Only at the block's end may the room go down to the picture's lower edge; elsewhere it could
    // reach into lines that aren't beside it.
    const float bottom =
        lines->last + 1 < block.lines.size() ? last.bottom : std::min(last.bottom, picture.bottom);
    // Coordinates grow upwards, depths downwards: with `top` at 700, lines from 650 down to 600
    // give a room from 50 to 100.
    pdf::RoomForPicture room{.top = top - first.top, .bottom = top - bottom};
    (lines->are_before ? room.right : room.left) =
        lines->are_before ? block.rect.right - right : left - block.rect.left;
    // Rooms no wider than the font size are left out.
    if (std::max(room.left, room.right) > font_size) rooms.push_back(room);
  }
  return rooms;
}

TextBoxBlock WithoutPictures(TextBoxBlock block, const std::vector<pdf::RoomForPicture>& rooms) {
  if (block.lines.empty()) return block;
  const float top = block.lines[0].rect.top;
  for (TextBoxLine& line : block.lines) {
    // The middle of a line decides which room applies, measured from the same top as the rooms.
    const pdf::RoomForPicture room = pdf::RoomBeside(top - line.rect.Center().y, rooms);
    line.rect.left -= room.left;
    line.rect.right += room.right;
  }
  return block;
}

}  // namespace editors
