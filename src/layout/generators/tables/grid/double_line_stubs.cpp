// Small squares that touch a rule, such as the handles of a selection, leave a few ruled pixels beside it.
// These would count as a second line.

#include <unordered_map>

#include "layout/elements/element_boxes.h"
#include "layout/elements/paths/frames.h"
#include "layout/generators/tables/grid/line_repair.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// Also sets the size of the pixel buffer in IsDrawnAllAround and the reach of the search in
// SquareAround, so a change here affects both.
constexpr int kLargestSquare = 4;  // pixels

// Both pointers lead into the region's marks and own nothing, so the marks must neither move nor
// go away while a finder is in use.
struct StubPart {
  const CJXQDFLR_ContentElement* element;
  const ElementMark* mark;
};

// Indexes the rule marks of a region once, so that many stubs can be looked up. `parts_` and
// `places_` run in parallel: an index that the grid returns is an index into `parts_`.
class StubFinder {
 public:
  explicit StubFinder(const TableRegion& region) : region_(region) {
    std::vector<CJXQDFLR_Rect> places;
    for (const ElementMarks::Entry& entry : region.marks.entries()) {
      for (const ElementMark& mark : entry.marks) {
        if (!mark.IsRule()) continue;
        // This comes before the size filter on purpose: SidesOfRectangle needs the marks of a
        // rectangle in full, long sides included, to tell whether they form a frame.
        if (const CJXQPDF_PageObject* object = RectangleOf(*entry.element)) {
          rectangles_[object].push_back(&mark);
        }
        // A stub may be painted by a rectangle that is a little longer.
        if (mark.place.box.width > kLargestSquare + 2 || mark.place.box.height > kLargestSquare) continue;
        parts_.push_back({entry.element, &mark});
        places.push_back(PlaceOf(mark.place.box));
      }
    }
    // The grid is built from all places at once, which is why it is an optional that stays empty
    // until the loop is done.
    places_.emplace(places);
  }

  // The pixels of the square that a stub is a side of; empty when it is none.
  std::vector<PixelRect> BoxesAround(const PixelRect& stub) const {
    const StubPart* const part = PartAt(stub);
    if (!part) return {};
    // The sides of a whole rectangle settle the matter. Only if there are none is the square
    // pieced together from neighbouring marks.
    if (std::vector<PixelRect> boxes = SidesOfRectangle(*part->element); !boxes.empty()) return boxes;
    return SquareAround(*part, stub);
  }

 private:
  // The order is left, right, top, bottom, with ends that are exclusive: a box at 10, 20 that is 3
  // wide and 1 high becomes 10, 13, 20, 21.
  static CJXQDFLR_Rect PlaceOf(const PixelRect& box) {
    return {static_cast<float>(box.x), static_cast<float>(box.Columns().end), static_cast<float>(box.y),
            static_cast<float>(box.Rows().end)};
  }

  // Only the full edition looks at whole rectangles.
  const CJXQPDF_PageObject* RectangleOf(const CJXQDFLR_ContentElement& element) const {
    constexpr Editions kKnowsRectangles = kFullOnly;
    const CJXQDFLR_PathElement* const path = AsPathElement(&element);
    if (!kKnowsRectangles[region_.edition()] || !path || !path->link()) return nullptr;
    return path->GetPathObject().path.AsRect() ? path->GetPageObject() : nullptr;
  }

  // Finds the mark that painted a stub. The grid only narrows the choice, so the boxes are
  // compared again in whole pixels.
  const StubPart* PartAt(const PixelRect& stub) const {
    for (const int index : places_->Meeting(PlaceOf(stub))) {
      const PixelRect& box = parts_[index].mark->place.box;
      if (box == stub) return &parts_[index];
      // A stub of 4 pixels may thus come from a rectangle's mark of up to 6, which is the widest
      // one the constructor lets into `parts_`. Rows and height must still agree.
      if (box.y == stub.y && box.height == stub.height && box.Columns().Intersects(stub.Columns()) &&
          std::abs(box.width - stub.width) <= 2 && RectangleOf(*parts_[index].element)) {
        return &parts_[index];
      }
    }
    return nullptr;
  }

  std::vector<PixelRect> SidesOfRectangle(const CJXQDFLR_ContentElement& element) const {
    const CJXQPDF_PageObject* const object = RectangleOf(element);
    if (!object) return {};
    std::vector<PixelRect> boxes;
    std::vector<CJXQDFLR_Rect> rects;
    // The lookup cannot miss: the element belongs to a part, and the constructor stored that
    // part's mark under the same object first.
    for (const ElementMark* mark : rectangles_.at(object)) {
      boxes.push_back(mark->place.box);
      rects.push_back(mark->place.rect);
    }
    return IsFrame(rects) ? boxes : std::vector<PixelRect>{};
  }

  // Gathers the marks that hang together with the stub, then tests whether they make up a small
  // closed square. Returns their boxes, or nothing if one of the tests fails.
  std::vector<PixelRect> SquareAround(const StubPart& stub_part, const PixelRect& stub) const {
    constexpr PerEdition<size_t> kMostParts{.full = 9, .lite = 8};
    std::vector<const ElementMark*> members;
    std::vector<CJXQDFLR_Rect> rects;
    std::vector<PixelRect> boxes;
    // What is further away belongs to no square of that size, so a few pixels around the stub are enough.
    constexpr int kFar = 2 * kLargestSquare;
    // For a stub of 4 by 1 pixels this is an area of 20 by 17, with the stub in its middle.
    const PixelRect near{stub.x - kFar, stub.y - kFar, stub.width + 2 * kFar, stub.height + 2 * kFar};
    const std::vector<int> candidates = places_->Meeting(PlaceOf(near));
    const auto touches_group = [&](const PixelRect& box) {
      // Growing the box by one pixel lets boxes count as touching when they only lie side by side
      // or meet at a corner.
      const PixelRect grown{box.x - 1, box.y - 1, box.width + 2, box.height + 2};
      return !grown.Intersection(stub).IsEmpty() || std::ranges::any_of(boxes, [&](const PixelRect& other) {
        return !grown.Intersection(other).IsEmpty();
      });
    };
    // One pass is not enough: a mark passed over early may touch a box that joins the group later.
    // The loop ends when a whole pass adds nothing.
    for (bool has_grown = true; has_grown;) {
      has_grown = false;
      for (const int index : candidates) {
        const ElementMark* const mark = parts_[index].mark;
        const PixelRect& box = mark->place.box;
        // PushBackUnique has to stay last, since it adds the mark as well as testing for it. Marks
        // that fail the other tests must not get into `members`.
        if (box.width > kLargestSquare || mark->place.rect.IsNull() || !touches_group(box) ||
            !PushBackUnique(members, mark)) {
          continue;
        }
        // A group that grows beyond this is part of something larger, so the search gives up at
        // once.
        if (members.size() > kMostParts[region_.edition()]) return {};
        PushBackUnique(boxes, box);
        rects.push_back(mark->place.rect);
        has_grown = true;
      }
    }
    // The group starts from the stub's pixels and not from its mark, so the mark may have been
    // left out, for instance because it is wider than the square may be.
    const bool has_stub = std::ranges::find(members, stub_part.mark) != members.end();
    return has_stub && IsFrame(rects) && IsSmallSquare(rects) && IsDrawnAllAround(boxes)
               ? boxes
               : std::vector<PixelRect>{};
  }

  static bool IsFrame(std::span<const CJXQDFLR_Rect> rects) {
    constexpr float kDrawn = 0.95f;
    return RectsFormFrame(rects, kDrawn, kDrawn);
  }

  // Measures in page units what IsDrawnAllAround measures in pixels. With a pixel size of 1, a
  // square of 1.8 by 1.6 passes, but 1.8 by 1.4 does not, as 1.2 times 1.4 is only 1.68.
  bool IsSmallSquare(std::span<const CJXQDFLR_Rect> rects) const {
    constexpr float kMostPixels = 2, kMostRatio = 1.2f;
    const CJXQDFLR_Rect all = BoxAround(rects);
    const float limit = kMostPixels * region_.section_pixel_size();
    return !(all.Width() > limit || all.Height() > limit || all.Width() > kMostRatio * all.Height() ||
             all.Height() > kMostRatio * all.Width());
  }

  // Paints the boxes alone into a small picture of their own, so that the rule beside the square
  // cannot fill a gap in its outline.
  static bool IsDrawnAllAround(std::span<const PixelRect> boxes) {
    PixelRect all;
    for (const PixelRect& box : boxes) all.Union(box);
    // This has to precede the drawing: the buffer holds 4 by 4 pixels, and a larger outline would
    // be written past its end.
    if (std::min(all.width, all.height) < 2 || std::max(all.width, all.height) > kLargestSquare) return false;
    std::array<Argb, kLargestSquare * kLargestSquare> pixels;
    pixels.fill(kKeyBlank);
    const KeyBitmap square(pixels.data(), all.width, all.height, all.width);
    for (const PixelRect& box : boxes) square.Mark(box.Moved({-all.x, -all.y}), kKeyRule);
    return IsRectOutlineSet(square);
  }

  const TableRegion& region_;
  std::vector<StubPart> parts_;
  std::optional<BoxGrid> places_;
  std::unordered_map<const CJXQPDF_PageObject*, std::vector<const ElementMark*>> rectangles_;
};

// The row of two neighbours that is next to empty, while the other is a rule.
std::optional<int> WeakRow(const RunMap& lengths, int row) {
  // Lengths from 5 to 7 are neither stub nor rule and decide nothing. Rows with longest runs of 3
  // and 200 yield the first, while two rows of 3 yield none.
  constexpr int kStub = 4, kRule = 8;  // pixels
  const int length = RunOf(lengths, row), next_length = RunOf(lengths, row + 1);
  if (length <= kStub && next_length >= kRule) return row;
  if (length >= kRule && next_length <= kStub) return row + 1;
  return std::nullopt;
}

}  // namespace

// Works in two passes: the stubs and their squares are collected from the unchanged picture, and
// only then is anything erased. Just the pixels change; the positions and lengths in
// `region.rulings` keep their values.
void EraseDoubleLineStubs(TableRegion& region) {
  constexpr int kShortest = 3, kLongest = 4;  // pixels
  const KeyBitmap bitmap = region.picture();
  const std::vector<int>& rows = region.rulings.rows();
  // Indexing the marks is put off until the first stub turns up, as regions without one have no
  // need of it.
  std::optional<StubFinder> finder;
  std::vector<PixelRect> found;
  for (size_t i = 1; i < rows.size(); ++i) {
    // Only rows on directly adjoining pixels can be a rule and its stub, which relies on the rows
    // being in ascending order.
    if (rows[i] != rows[i - 1] + 1) continue;
    const std::optional<int> row = WeakRow(region.rulings.lengths.x, rows[i - 1]);
    if (!row) continue;
    for (const CJXQDFLR_IntRange run : bitmap.Runs<IsRulePixel>(Axis::X, *row)) {
      if (run.Length() < kShortest || run.Length() > kLongest) continue;
      const PixelRect stub = PixelRect::FromRanges(Axis::X, run, CJXQDFLR_IntRange::At(*row));
      // The sides of a square found earlier are in the list already, so its other stub needs no
      // second search.
      if (std::ranges::find(found, stub) != found.end()) continue;
      if (!finder) finder.emplace(region);
      const std::vector<PixelRect> boxes = finder->BoxesAround(stub);
      found.insert(found.end(), boxes.begin(), boxes.end());
    }
  }
  for (const PixelRect& box : found) {
    bitmap.ForEach(box, [](Argb& pixel) {
      // Takes one rule's worth off the rule channel and leaves the other channels alone. Boxes may
      // overlap at the corners of a square and lower a pixel twice, hence the stop at zero.
      const Argb rule = pixel & kRuleChannel;
      pixel = (pixel & ~kRuleChannel) | (rule >= kKeyRule % 0x100 ? rule - kKeyRule % 0x100 : 0);
    });
  }
}

}  // namespace layout
