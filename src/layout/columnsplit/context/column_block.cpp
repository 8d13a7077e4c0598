/*
 * Sorts the elements of a region into blocks, one for each range on an axis, and sums up what each
 * block holds. GapContextStrips projects the elements, closes narrow gaps, lets AnalyzeRanges fill
 * the blocks and then joins pieces across lines and columns. DivideBlock runs AnalyzeRanges again
 * inside a block, on the other axis. The strips are kept in the context and made on first use, so
 * what the joins read, above all the lines, has to be there before the first call.
 */
#include "layout/columnsplit/context/column_block.h"

#include <memory>

#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/band_joins.h"
#include "layout/columnsplit/blocks/neighbour_joins.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/content_element.h"
#include "layout/elements/order/writing_direction.h"

namespace layout::ColumnSplit {
namespace {

// Fills one block.
class BlockFiller {
 public:
  explicit BlockFiller(ColumnBlock& block) : block_(block) {}

  void Add(CJXQDFLR_ContentElement& element, const CJXQDFLR_FloatRange& across,
           const ElementSummary& summary) {
    // Up to the first element of another kind, everything added was main text, so the lists and
    // profiles so far can be copied as those of the text. This has to happen before the new
    // element goes in: after five words and then an image, text holds five elements and graphics
    // one.
    if (!by_class_ && !summary.is_main_text) {
      by_class_ = std::make_unique<ByClass>();
      by_class_->text = elements_;
      block_.text_profile = block_.main_text_profile = block_.profile;
    }
    if (elements_.empty()) elements_.reserve(kUsualCount);
    elements_.push_back(&element);
    block_.profile.InsertRange(across);
    if (by_class_) AddByClass(element, across, summary);
  }

  // Moves the lists out of the filler, so it has to come once, after the last Add.
  void Finish() {
    block_.elements = SharedElements(std::move(elements_));
    if (!by_class_) {
      block_.text_elements = block_.elements;
      block_.text_profile = block_.main_text_profile = block_.profile;
      return;
    }
    block_.text_elements = SharedElements(std::move(by_class_->text));
    block_.graphic_elements = SharedElements(std::move(by_class_->graphics));
    block_.line_elements = SharedElements(std::move(by_class_->lines));
  }

 private:
  static constexpr size_t kUsualCount = 8;

  struct ByClass {
    ElementList text, graphics, lines;
  };

  void AddByClass(CJXQDFLR_ContentElement& element, const CJXQDFLR_FloatRange& across,
                  const ElementSummary& summary) {
    switch (summary.element_class) {
      case ElementClass::kContent:
        by_class_->text.push_back(&element);
        block_.text_profile.InsertRange(across);
        // Content that is not main text, such as an annotation, shows in the text profile but not
        // in this one.
        if (summary.is_main_text) block_.main_text_profile.InsertRange(across);
        break;
      case ElementClass::kGraphic:
        by_class_->graphics.push_back(&element);
        block_.graphic_profile.InsertRange(across);
        break;
      case ElementClass::kRule:
        by_class_->lines.push_back(&element);
        block_.line_profile.InsertRange(across);
        break;
      // Such an element still counts in the block's full list and profile, where Add has put it
      // already.
      case ElementClass::kUnset:
        break;
    }
  }

  // A reference into the caller's vector, which must not grow or move while fillers are at work.
  ColumnBlock& block_;
  ElementList elements_;
  std::unique_ptr<ByClass> by_class_;  // nearly all blocks hold nothing but main text, and need none
};

}  // namespace

const CJXQDFLR_RangeList& ColumnBlock::GetProfile(Profile which) const {
  switch (which) {
    case Profile::kText:
      return text_profile;
    case Profile::kGraphics:
      return graphic_profile;
    case Profile::kLines:
      return line_profile;
    case Profile::kMainText:
      return main_text_profile;
    case Profile::kAll:
      break;
  }
  return profile;
}

// The answer outlives KeepOnlyExtents, but a first call after it would have no elements to judge
// by.
WritingDirection ColumnBlock::GetOrientation() const {
  return known_orientation.Get([&] { return DetectGroupWritingDirection(elements); });
}

std::vector<ColumnBlock> AnalyzeRanges(const ColumnContext& context, ElementSpan elements,
                                       const CJXQDFLR_RangeList& ranges, Axis axis) {
  std::vector<ColumnBlock> blocks(ranges.Count());
  std::vector<BlockFiller> fillers(blocks.begin(), blocks.end());
  int index = -1;
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    const CJXQDFLR_FloatRange along = Along(box, axis);
    // Elements that follow each other often share a range, so the last one is tried before
    // searching. The index is negative at the start and after an element that no range holds.
    if (!ranges.At(index).Contains(along)) index = IndexOfRangeHolding(ranges, along);
    if (index < 0) continue;
    const ElementSummary summary = SummariseElement(context, *element);
    fillers[index].Add(*element, Across(box, axis), summary);

    ColumnBlock& block = blocks[index];
    // Set only when an element arrives, which leaves the extent of an empty block null.
    block.extent = ranges.At(index);
    block.index_range.Union(PageObjectOf(*element));
    block.char_count += summary.char_count;
    block.font_size += summary.size * summary.char_count;  // a sum for now
  }

  for (int i = 0; i < ranges.Count(); ++i) {
    ColumnBlock& block = blocks[i];
    block.axis = axis;
    // Turns the sum into a mean weighted by characters: 30 characters of size 10 and 10 of size 20
    // give 500 / 40 = 12.5. Without characters the sum is 0 and stays so.
    if (block.char_count > 0) block.font_size /= block.char_count;
    fillers[i].Finish();
    block.covered_length = block.profile.TotalLength();
    block.cross_extent = block.profile.Extent();
  }
  return blocks;
}

// Works in place and changes the profile too. If Divided has already made a copy, its result is
// taken over; the sub-blocks are copied, not moved, because copies of this block may share it.
// Otherwise gaps are closed by font size: at size 10, those below 2 in a band and below 1 in a
// column.
void DivideBlock(const ColumnContext& context, ColumnBlock& block) {
  if (!block.sub_blocks.empty()) return;
  if (block.divided) {
    const std::shared_ptr<ColumnBlock> divided = std::move(block.divided);
    block.profile = divided->profile;
    block.sub_blocks = divided->sub_blocks;
    return;
  }
  // Pieces of one word, and of one line, belong together.
  block.profile.MergeCloserThan(block.font_size * (block.axis == Axis::Y ? 0.2f : 0.1f));
  // The profile already lies on the other axis, so its merged ranges serve directly as the strips
  // to fill.
  block.sub_blocks = AnalyzeRanges(context, block.elements, block.profile, Other(block.axis));
}

// Leaves the profile of the block itself unmerged. The returned reference holds only until
// DivideBlock or KeepOnlyExtents lets go of the copy.
const ColumnBlock& Divided(const ColumnContext& context, const ColumnBlock& block) {
  if (!block.sub_blocks.empty()) return block;
  if (!block.divided) {
    auto divided = std::make_shared<ColumnBlock>(block);
    DivideBlock(context, *divided);
    block.divided = std::move(divided);
  }
  return *block.divided;
}

// The block counts as undivided afterwards. Dividing it again would only give empty sub-blocks,
// since the elements are gone.
void KeepOnlyExtents(ColumnBlock& block) {
  block.elements.clear();
  block.text_elements.clear();
  block.graphic_elements.clear();
  block.line_elements.clear();
  block.sub_blocks = {};
  block.divided.reset();
}

const ColumnStrips& GapContextStrips(const ColumnContext& context, Axis axis) {
  ColumnStrips& strips = context.strips_[axis];
  if (strips.IsEmpty()) strips.ranges = ProjectElementsOnAxis(context, context.elements, axis);
  // Returns for a region without content and for strips that are made. A call from within the
  // joins below also ends here, and sees blocks that are not fully joined yet.
  if (strips.IsEmpty() || !strips.items.empty()) return strips;

  const float unit = GetContextMinUnit(context);
  // For columns a unit of 12 closes gaps below 1.2, and a unit of 8 those below 1. For bands the
  // limit is 0.1 from a unit of 2 upwards, so that even tightly set lines stay apart.
  strips.ranges.MergeCloserThan(axis == Axis::X ? std::max(0.1f * unit, 1.0f)
                                                : std::clamp(0.05f * unit, 0.05f, 0.1f));
  // From here on the blocks can be asked for: the joins below look at the other axis, which may look back.
  strips.items = AnalyzeRanges(context, context.elements, strips.ranges, axis);

  if (axis == Axis::Y) {
    for (ColumnBlock& band : strips.items) {
      // At size 10 this closes gaps below 2. A band without text has size 0 and borrows the
      // region's unit.
      band.profile.MergeCloserThan(0.2f * (band.font_size < kEpsilon ? unit : band.font_size));
    }
    return strips;
  }

  // The pieces of a column follow the lines of text.
  if (context.text_extents.y.Count() == static_cast<int>(context.lines.size())) {
    // Reached only when each range of text has its line. If the lines are missing at the first
    // call, these joins are not made up for later, because the strips are kept.
    for (ColumnBlock& column : strips.items) {
      CloseInLineBandGaps(context, column);
      JoinContinuedLineBands(context, column);
    }
  }
  if (context.edition() == Edition::Full) {
    // Goes from left to right, so what one pair changes in its right column is seen by the next
    // pair.
    for (size_t i = 1; i < strips.items.size(); ++i) {
      BridgeStaggeredBands(context, strips.items[i - 1], strips.items[i]);
    }
  }
  RecordInLinePieceGroups(context, strips.items);
  return strips;
}

// The first call makes sure that the strips exist. Unlike Divided, this changes the kept blocks
// themselves.
void DivideBlocks(const ColumnContext& context, Axis axis) {
  GapContextStrips(context, axis);
  for (ColumnBlock& block : context.strips_[axis].items) DivideBlock(context, block);
}

}  // namespace layout::ColumnSplit
