/*
 * Shares out the ink of a pictured line among the characters that a model has read in it, and
 * gives each a box on the page and a colour. `AssignInkColumnsToCells` marks the columns with ink,
 * lets the expected characters claim them from left to right, and joins the columns of each into a
 * cell. The steps share one `Owners` list, and their order matters, since a later claim looks at
 * what an earlier one took. `SplitGlyphBitmapIntoCells` moves the cells to page space; boxes like
 * these, with the text, go into `BuildOcrCharItems`. Input that does not fit yields nothing rather
 * than part of a result.
 */
#include "layout/input/glyph_ocr/character_cells.h"

#include <algorithm>

#include "base/numbers.h"
#include "layout/elements/element_access.h"
#include "layout/elements/ink/color_distance.h"
#include "layout/elements/ink/dominant_color.h"

namespace layout {
namespace {

using Cells = std::vector<CJXQDFLR_IntRange>;

// For each column the index of its character, or one of these.
using Owners = std::vector<int>;
// Both are negative, so `CellsOf` can skip them with one comparison and no index is mistaken for
// them.
constexpr int kBlank = -2, kNobody = -1;

Owners FindInkColumns(ArgbPixels pixels) {
  Owners owners(pixels.width(), kBlank);
  for (int y = 0; y < pixels.height(); ++y) {
    for (int x = 0; x < pixels.width(); ++x) {
      // Filling in the alpha makes the test one of colour alone: half transparent white is still
      // white. One pixel of another colour marks the whole column.
      if ((pixels.At(x, y) | pdf::kOpaqueBlack) != kWhite) owners[x] = kNobody;
    }
  }
  return owners;
}

// The columns to which a character lays claim. Its borders lie halfway to its neighbours.
struct Claim {
  CJXQDFLR_IntRange borders;
  CJXQDFLR_IntRange core;  // all ink in it
  int reach;               // leftwards, for ink that hangs together with the core
};

// With a width of 30 and spans 2-8, 12-18 and 22-28, the middle one has borders 10 and 20. Its
// slack is a third of 12 - 10, so the core runs from 10.67 to 20.67, rounded up to columns 11 to
// 21 with the end left out, and the reach is 9.33, rounded up to 10. The first claim starts at
// column 0 and the last ends at the width.
Claim ClaimOf(std::span<const CJXQDFLR_FloatRange> expected, size_t index, int width) {
  constexpr float kThird = 0.33333f;
  const CJXQDFLR_FloatRange own = expected[index];
  const float left = index == 0 ? 0 : (expected[index - 1].hi + own.lo) / 2;
  const float right = index + 1 == expected.size() ? width : (own.hi + expected[index + 1].lo) / 2;
  const float slack = (own.lo - left) * kThird;
  // A begin must be a column that exists, while an end may lie one past the last. The limits need
  // a width of at least 1, which `AssignInkColumnsToCells` sees to.
  const auto begin = [width](float x) { return std::clamp(base::CeilToInt(x), 0, width - 1); };
  const auto end = [width](float x) { return std::clamp(base::CeilToInt(x), 1, width); };
  return {.borders = {begin(left), end(right)},
          .core = {begin(left + slack), end(right + (right - own.hi) * kThird)},
          .reach = begin(left - slack)};
}

void TakeClaim(const Claim& claim, int character, Owners& owners) {
  // Walks left from the core for as long as the ink is unbroken, at most to `reach`. A blank
  // column ends it, even the first.
  for (int x = claim.core.begin; x >= claim.reach && owners[x] != kBlank; --x) {
    if (owners[x] != kNobody) {
      // It touches the character before: they part at the border.
      for (; x >= claim.borders.begin; --x) owners[x] = character;
      break;
    }
    owners[x] = character;
  }
  for (int x = claim.core.begin; x < claim.core.end; ++x) {
    if (owners[x] != kBlank) owners[x] = character;
  }
}

void GiveLooseInk(int begin, int end, int character, Owners& owners) {
  // Replaces only what nobody has claimed, so blank and owned columns stay. The check matters
  // because `from` may lie at or beyond `to`, and `std::replace` needs an ordered range.
  if (begin < end) std::replace(owners.begin() + begin, owners.begin() + end, kNobody, character);
}

void ShareOutInk(std::span<const CJXQDFLR_FloatRange> expected, Owners& owners) {
  const int width = static_cast<int>(owners.size()), last = static_cast<int>(expected.size()) - 1;
  std::vector<Claim> claims;
  // All claims are made before loose ink is given away, as the next loop needs the claims of both
  // neighbours.
  for (int i = 0; i <= last; ++i) {
    claims.push_back(ClaimOf(expected, i, width));
    TakeClaim(claims.back(), i, owners);
  }
  for (int i = 0; i < last; ++i) {
    const int from = claims[i].core.end, to = claims[i + 1].core.begin, border = claims[i].borders.end;
    // The gap goes to the side of the border on which more of it lies. From 20 to 24 with the
    // border at 21, the distances are 1 and 3, so the next character gets it; a tie goes to the
    // earlier one.
    GiveLooseInk(from, to, std::abs(border - from) < std::abs(border - to) ? i + 1 : i, owners);
  }
  // Ink before the first core and after the last has only one character to go to.
  GiveLooseInk(0, claims.front().core.begin, 0, owners);
  GiveLooseInk(claims.back().core.end, width, last, owners);
}

Cells CellsOf(const Owners& owners) {
  Cells cells;
  int current = kNobody;
  for (int x = 0; x < std::ssize(owners); ++x) {
    if (owners[x] < 0) continue;
    // Blank columns do not reset `current`, so a character in two pieces stays one cell: owners 0,
    // 0, blank, 0, 1 give 0-4 and 4-5. The first owner always differs from `kNobody`, so a cell
    // exists before `back` is used.
    if (std::exchange(current, owners[x]) != owners[x]) cells.push_back({x, x});
    cells.back().end = x + 1;
  }
  return cells;
}

// Cuts the last cell into equal parts, or as many of the last as have the room.
bool CutUpTo(int count, Cells& cells) {
  const int end = cells.empty() ? 0 : cells.back().end;
  // For four cells out of 0-5 and 5-6, the last is one column wide and cannot hold the three
  // missing, so it is dropped. The next try cuts 0-6 into four of width 6 / 4 = 1, and the last
  // takes the rest: 0-1, 1-2, 2-3, 3-6. Fails if there is no ink or never enough room.
  while (!cells.empty()) {
    const int begin = cells.back().begin;
    cells.pop_back();
    const int missing = count - static_cast<int>(cells.size());
    const int width = (end - begin) / missing;
    if (width == 0) continue;
    for (int i = 0; i < missing; ++i) cells.push_back({begin + i * width, begin + (i + 1) * width});
    cells.back().end = end;
    return true;
  }
  return false;
}

Argb SnappedToPure(Argb color) {
  for (const Argb pure : {0xFF000000, 0xFFFF0000, 0xFF00FF00, 0xFF0000FF}) {
    if (!ColorsDiffer(color, pure)) return pure;
  }
  return color;
}

// The columns that show `box`, where all of them show `line`.
ArgbPixels ColumnsOf(ArgbPixels source, CJXQDFLR_FloatRange line, CJXQDFLR_FloatRange box) {
  // A line without length gives scale 0, and so the first column alone. With 100 columns for a
  // line from 10 to 60, a box from 20 to 25 has scale 2 and gets 10 columns from column 20.
  const float scale = line.Length() > 0 ? source.width() / line.Length() : 0;
  const int left = std::clamp(base::ToIntClamped(scale * (box.lo - line.lo)), 0, source.width() - 1);
  // At least one column, so that there is something to take a colour from; `left` is below the
  // width, so the limits are in order.
  const int width = std::clamp(base::RoundToInt(scale * box.Length()), 1, source.width() - left);
  return source.Part({left, 0, width, source.height()});
}

}  // namespace

std::optional<Cells> AssignInkColumnsToCells(ArgbPixels pixels,
                                             std::span<const CJXQDFLR_FloatRange> expected) {
  // Each character needs a column of its own.
  if (expected.empty() || std::ssize(expected) > pixels.width()) return std::nullopt;
  const int count = static_cast<int>(expected.size());
  Owners owners = FindInkColumns(pixels);
  ShareOutInk(expected, owners);
  Cells cells = CellsOf(owners);
  // Too few cells can be cut further, but too many are refused. That happens when the columns of
  // one character lie on both sides of another's.
  if (std::ssize(cells) > count || (std::ssize(cells) < count && !CutUpTo(count, cells))) return std::nullopt;
  return cells;
}

CJXQDFLR_Rect PixelRectToPageRect(const ElementPicture& picture, float scale, const CJXQDFLR_Rect& pixels) {
  if (scale < kEpsilon) return {};
  // Rows count down and the page counts up. For a picture at y 0 with 20 rows and scale 2, rows 0
  // to 19 become 0 to 10: the 1 taken off below brings in the whole last row.
  const int top = picture.y + picture.bitmap.height();
  return {(picture.x + pixels.left) / scale, (picture.x + pixels.right) / scale,
          (top - pixels.bottom - 1) / scale, (top - pixels.top) / scale};
}

std::optional<std::vector<CJXQDFLR_Rect>> SplitGlyphBitmapIntoCells(
    const ElementPicture& picture, float scale, std::span<const CJXQDFLR_FloatRange> expected) {
  const std::optional<Cells> cells = AssignInkColumnsToCells(picture.bitmap, expected);
  if (!cells) return std::nullopt;
  std::vector<CJXQDFLR_Rect> boxes;
  for (const CJXQDFLR_IntRange cell : *cells) {
    // Down to one row below the picture.
    const auto pixels = CJXQDFLR_Rect::FromCorners(cell.begin, picture.bitmap.height(), cell.end, 0);
    boxes.push_back(PixelRectToPageRect(picture, scale, pixels));
  }
  return boxes;
}

Argb GetDominantInkColor(ArgbPixels pixels, std::optional<float> scale) {
  constexpr float kOtherColor = 65;
  constexpr int kLeastAlpha = 0x0F;
  constexpr double kStandsOut = 0.25;

  ColorCounts inks = ClusterBitmapColors(pixels, scale.value_or(0), kOtherColor);
  // Paper and nearly transparent pixels go first, or they would outnumber the ink and pale the
  // mean.
  std::erase_if(inks, [](const ColorCounts::value_type& ink) {
    return pdf::AlphaOf(ink.first) < kLeastAlpha || ColorDistance(ink.first, kWhite) < kOtherColor;
  });
  int64_t total = 0, red = 0, green = 0, blue = 0;
  for (const auto& [color, count] : inks) {
    total += count;
    // Widened before the product, which could overflow an int in a large picture.
    red += int64_t{count} * pdf::RedOf(color);
    green += int64_t{count} * pdf::GreenOf(color);
    blue += int64_t{count} * pdf::BlueOf(color);
  }
  // Also keeps the divisions and `max_element` below from an empty set.
  if (total == 0) return pdf::kOpaqueBlack;

  const auto& [commonest, count] = *std::ranges::max_element(inks, {}, &ColorCounts::value_type::second);
  // Of 120 counted pixels, a colour needs more than 30. Otherwise the mean is taken, rounded down:
  // without a scale, three pure red pixels and one pure blue give red 191 and blue 63.
  if (scale && count > kStandsOut * total) return SnappedToPure(commonest);
  return pdf::MakeArgb(0xFF, red / total, green / total, blue / total);
}

std::optional<std::vector<CJXQDFLR_ElementPart>> BuildOcrCharItems(ArgbPixels source, ElementSpan elements,
                                                                   std::u16string_view text,
                                                                   std::span<const CJXQDFLR_Rect> boxes) {
  const CJXQDFLR_Rect all = BoxOf(elements);
  if (!all.HasArea() || text.size() != boxes.size() || source.Bounds().IsEmpty()) return std::nullopt;
  // An image has colours besides its ink; all that anything else paints is ink.
  const std::optional<float> scale =
      elements.front()->IsImage() ? std::optional(source.height() / all.Height()) : std::nullopt;

  std::vector<CJXQDFLR_ElementPart> parts;
  for (size_t i = 0; i < boxes.size(); ++i) {
    // Takes the boxes to run from left to right and `source` to span them from the first to the
    // last. Each part lists all the elements, but its colour comes from its own columns.
    const ArgbPixels own = ColumnsOf(source, {boxes.front().left, boxes.back().right}, boxes[i].Horizontal());
    parts.push_back({.box = boxes[i],
                     .line_box = boxes[i],
                     .text = CJXQ_WideString(text.substr(i, 1)),
                     .line_height = all.Height(),
                     .elements = ElementList(elements.begin(), elements.end()),
                     .color = GetDominantInkColor(own, scale)});
  }
  return parts;
}

}  // namespace layout
