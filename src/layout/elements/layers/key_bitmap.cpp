/*
 * Reads key-colour pictures line by line and run by run, through views that own no pixels, so the
 * bitmap behind a view must outlive it. The scans in the header reduce a box to marked lines or to
 * runs one pixel high; the code here turns those into stretches and connected regions, and gathers
 * the facts of rows and columns. Joining works in two passes over runs in reading order: the first
 * unites touching runs, the second collects each set into a region.
 */
#include "layout/elements/layers/key_bitmap.h"

#include <numeric>

#include "graphics/bitmap/bitmap.h"

namespace layout {
namespace {

// Collects the facts of one line while its painted pixels come in ascending order.
class LineCounter {
 public:
  void Add(Argb pixel, int position) {
    Add(facts_.painted, painted_run_, position);
    if (IsTextPixel(pixel)) Add(facts_.text, text_run_, position);
    if (IsGraphicPixel(pixel)) Add(facts_.graphic, graphic_run_, position);
    if (IsRulePixel(pixel)) Add(facts_.rule, rule_run_, position);
  }
  const RowFacts& facts() const { return facts_; }

 private:
  static void Add(RowFacts::OfMark& mark, int& run, int position) {
    // The run grows only if this pixel directly follows the last one of its kind. With marks at 1,
    // 3, 4 and 5 it goes 1, 1, 2, 3. This must be read before the extent's end moves on.
    run = mark.extent.end == position ? run + 1 : 1;
    mark.longest_run = std::max(mark.longest_run, run);
    if (mark.count++ == 0) mark.extent.begin = position;
    mark.extent.end = position + 1;
  }

  RowFacts facts_;
  int text_run_ = 0, graphic_run_ = 0, rule_run_ = 0, painted_run_ = 0;
};

// Sets of indices, each known by its smallest member.
class JoinedSets {
 public:
  explicit JoinedSets(size_t count) : parents_(count) { std::iota(parents_.begin(), parents_.end(), 0); }

  // Halves the path on its way up, which keeps later lookups short.
  size_t FirstOf(size_t index) {
    while (parents_[index] != index) index = parents_[index] = parents_[parents_[index]];
    return index;
  }
  void Join(size_t a, size_t b) {
    a = FirstOf(a);
    b = FirstOf(b);
    // The smaller root becomes the parent, so a root is the smallest index of its set. JoinRuns
    // relies on this to meet a region's first run before its others.
    parents_[std::max(a, b)] = std::min(a, b);
  }

 private:
  std::vector<size_t> parents_;
};

}  // namespace

KeyBitmap::KeyBitmap(CJXQ_DIBitmap& bitmap) {
  // On return the members keep their defaults, a view of size 0 by 0.
  if (bitmap.format() != DIB_Argb32 || !bitmap.HasBuffer()) return;
  *this = {reinterpret_cast<Argb*>(bitmap.RowAt(0)), bitmap.width(), bitmap.height(),
           static_cast<ptrdiff_t>(bitmap.pitch() / sizeof(Argb))};
}

KeyBitmap KeyBitmap::Part(const PixelRect& box) const {
  const PixelRect inside = box.Intersection(Bounds());
  if (inside.IsEmpty()) return {};
  // The stride stays that of the whole picture, so rows of the part still step over the pixels
  // beside it.
  return {&Row(inside.y)[inside.x], inside.width, inside.height, stride_};
}

void KeyBitmap::Paste(const KeyBitmap& source, PixelPoint place) const {
  // Clipping happens in positions of this picture; subtracting `place` leads back to the source. A
  // place of -2 therefore starts copying at the source's column 2.
  const PixelRect inside = source.Bounds().Moved(place).Intersection(Bounds());
  for (int y = inside.y; y < inside.Rows().end; ++y) {
    std::copy_n(&source.Row(y - place.y)[inside.x - place.x], inside.width, &Row(y)[inside.x]);
  }
}

std::vector<RowFacts> KeyBitmap::FactsOfLines(const PixelRect& box, Axis axis) const {
  const PixelRect inside = box.Intersection(Bounds());
  // One counter per line lets columns be gathered in the same row-by-row walk as rows. Each
  // counter still sees its positions ascend, as LineCounter needs.
  std::vector<LineCounter> lines(Across(inside, axis).Length());
  for (int y = inside.y; y < inside.Rows().end; ++y) {
    const std::span<const Argb> row = Row(y);
    for (int x = inside.x; x < inside.Columns().end; ++x) {
      if (IsBlankPixel(row[x])) continue;
      axis == Axis::X ? lines[y - inside.y].Add(row[x], x) : lines[x - inside.x].Add(row[x], y);
    }
  }
  std::vector<RowFacts> facts(lines.size());
  std::ranges::transform(lines, facts.begin(), &LineCounter::facts);
  return facts;
}

RowFacts KeyBitmap::FactsOfLine(Axis axis, int position) const {
  LineCounter line;
  int along = 0;
  ForEach(Line(axis, position), [&](Argb pixel) {
    if (IsPaintedPixel(pixel)) line.Add(pixel, along);
    ++along;
  });
  return line.facts();
}

// Expects only zeros and ones. From position 10 on, 0 1 1 0 1 gives the stretches 11 to 13 and 14
// to 15, ends excluded.
CJXQDFLR_IntRangeSet KeyBitmap::StretchesOf(std::span<const uint8_t> marked, int first_position) {
  const auto position = [&](auto at) { return first_position + static_cast<int>(at - marked.begin()); };
  CJXQDFLR_IntRangeSet stretches;
  for (auto first = marked.begin(); (first = std::find(first, marked.end(), 1)) != marked.end();) {
    const auto behind = std::find(first, marked.end(), 0);
    stretches.Append({position(first), position(behind)});
    first = behind;
  }
  return stretches;
}

std::vector<PixelRegion> KeyBitmap::JoinRuns(std::span<const PixelRect> runs, Connectivity connectivity) {
  const int reach = connectivity == Connectivity::kByCornersToo ? 1 : 0;
  JoinedSets sets(runs.size());
  size_t above = 0;  // the first run that may still touch one of the row below it
  for (size_t index = 0; index < runs.size(); ++index) {
    const int row_above = runs[index].y - 1;
    // By corners, a run over columns 3 and 4 reaches from 2 to 6, end excluded, so a run above
    // that ends with column 2 still touches it.
    const CJXQDFLR_IntRange touched{runs[index].x - reach, runs[index].Columns().end + reach};
    // Skips runs that lie too high or end too far left. They can't touch a later run either, as
    // those start further right or lower. The loop stops at `index` at the latest, whose row is
    // below `row_above`.
    while (std::pair(runs[above].y, runs[above].Columns().end) <= std::pair(row_above, touched.begin))
      ++above;
    // Leaves `above` where it is, because a wide run above may also touch the next run of this
    // row.
    for (size_t other = above; runs[other].y == row_above && runs[other].x < touched.end; ++other) {
      sets.Join(other, index);
    }
  }

  std::vector<PixelRegion> regions;
  std::vector<size_t> region_begun_by(runs.size());
  for (size_t index = 0; index < runs.size(); ++index) {
    const size_t first = sets.FirstOf(index);
    // A set's first run opens its region, so the regions come in the order of their first pixels,
    // and the lookup below finds an entry that is already set.
    if (first == index) {
      region_begun_by[index] = regions.size();
      regions.emplace_back();
    }
    PixelRegion& region = regions[region_begun_by[first]];
    region.box.Union(runs[index]);
    region.count += runs[index].width;
    region.runs.push_back(runs[index]);
  }
  return regions;
}

}  // namespace layout
