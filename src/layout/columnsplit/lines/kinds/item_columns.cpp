/*
 * Finds the lists of a region by their labels, and the blanks between lists that stand side by
 * side. The texts are first filed by line, from left to right; then a label is looked for wherever
 * a text begins behind a blank, and labels that follow each other straight below are chained into
 * a column. Columns with too few items are dropped and the others sorted by their left edge,
 * before pairs of them are searched for a gutter. ListsIn keeps the result with the region.
 */
#include "layout/columnsplit/lines/kinds/item_columns.h"

#include <algorithm>

#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/kinds/labels.h"
#include "layout/elements/text/element_texts.h"

namespace layout::ColumnSplit {
namespace {

constexpr int kLeastItems = 2;

struct PlacedText {
  CJXQDFLR_FloatRange extent;
  CJXQ_WideString text;
};
using Texts = std::vector<PlacedText>;

class ItemColumnFinder {
 public:
  explicit ItemColumnFinder(const ColumnContext& context)
      : context_(context), size_(GetContextMinUnit(context)), lines_(context.lines.size()) {
    FileTexts();
    // Lines must be read from the top down: `column.lines` then rises, which the binary search in
    // ShareLine and the use of front() and back() in GutterBetween depend on.
    for (int line = 0; line < std::ssize(lines_); ++line) AddItemsOf(line);
    std::erase_if(columns_, [](const ItemColumn& column) { return std::ssize(column.lines) < kLeastItems; });
    std::ranges::stable_sort(columns_, {}, [](const ItemColumn& column) { return column.labels.lo; });
  }

  const std::vector<ItemColumn>& Lists() const { return columns_; }

  std::vector<ListGutter> Gutters() const {
    std::vector<ListGutter> gutters;
    for (size_t right = 1; right < columns_.size(); ++right) {
      for (size_t left = 0; left < right; ++left) {
        const std::optional<ListGutter> gutter = GutterBetween(columns_[left], columns_[right]);
        if (gutter) gutters.push_back(*gutter);
      }
    }
    return gutters;
  }

 private:
  // Lone bullets may pass for drawings, which the lines' own items leave out.
  void FileTexts() {
    for (const CJXQDFLR_ContentElement* element : context_.elements) {
      const CJXQDFLR_Rect box = BoxOf(context_, *element);
      const int line = IndexOfRangeHolding(context_.text_extents.y, box.Vertical());
      // Elements outside the region's lines have no index and are left out.
      if (line < 0 || !element->IsText()) continue;
      CJXQ_WideString text = GetElementText(*element);
      if (!text.IsEmpty()) lines_[line].push_back({box.Horizontal(), std::move(text)});
    }
    for (Texts& texts : lines_) {
      // AddItemsOf measures the blank to the text before, which needs this order.
      std::ranges::stable_sort(texts, {}, [](const PlacedText& text) { return text.extent.lo; });
    }
  }

  void AddItemsOf(int line) {
    const Texts& texts = lines_[line];
    for (size_t i = 0; i < texts.size(); ++i) {
      // A text close behind another goes on with it and can't begin an item. At a size of 10,
      // close means less than 5.
      if (i > 0 && texts[i].extent.lo - texts[i - 1].extent.hi < LeastGutter()) continue;
      // A blank may part the label from its text.
      CJXQ_WideString text = texts[i].text;
      // "1." and "boats" written apart are read as "1.boats". The item's place remains that of the
      // first text.
      if (i + 1 < texts.size()) text.append(texts[i + 1].text);
      if (const std::optional<CJXQ_WideString> label = ReadItemLabel(text)) {
        AddItem(line, texts[i].extent, *label);
      }
    }
  }

  void AddItem(int line, const CJXQDFLR_FloatRange& place, const CJXQ_WideString& label) {
    // The first column that fits takes the item; if none does, the label opens a new one. A column
    // takes one item from a line at most.
    const auto goes_on = std::ranges::find_if(columns_, [&](const ItemColumn& column) {
      return std::fabs(column.labels.lo - place.lo) <= Straight() && column.lines.back() != line &&
             DoItemLabelsFollow(column.last_label, label, context_.edition());
    });
    if (goes_on == columns_.end()) {
      columns_.push_back({place, label, {line}, context_.lines[line].extent});
    } else {
      // The left edge moves out if a later label begins farther left, as "10." may below "9.".
      goes_on->labels.Union(place);
      goes_on->last_label = label;
      goes_on->lines.push_back(line);
      goes_on->rows.Union(context_.lines[line].extent);
    }
  }

  float LeastGutter() const { return 0.5f * size_; }
  float Straight() const { return 0.8f * size_; }  // "9." may stand farther in than "10."

  // Items of an inner list begin in lines of their own, or right behind a label.
  bool ShareLine(const ItemColumn& left, const ItemColumn& right) const {
    return std::ranges::any_of(left.lines, [&](int line) {
      if (!std::ranges::binary_search(right.lines, line)) return false;
      CJXQ_WideString item;
      for (const PlacedText& text : lines_[line]) {
        if (text.extent.lo >= left.labels.lo && text.extent.lo < right.labels.lo) item.append(text.text);
      }
      return ReadItemLabel(item).has_value();
    });
  }

  // Nothing where text runs through.
  std::optional<ListGutter> GutterBetween(const ItemColumn& left, const ItemColumn& right) const {
    const int first = std::max(left.lines.front(), right.lines.front());
    const int last = std::min(left.lines.back(), right.lines.back());
    // The lists must run beside each other for two rows at least.
    if (last <= first || !ShareLine(left, right)) return std::nullopt;
    // Starts with the widest gap there could be, and the texts of the shared rows narrow it from
    // both sides. With a size of 10 and the right labels at 100, a text from 20 to 130 moves `lo`
    // to 130, past `hi`, and the check below finds no gutter left. Lines between the items count
    // too, so the second line of an item can close the gap.
    ListGutter gutter{.gap = {left.labels.lo, right.labels.lo}, .rows = {}};
    for (int line = first; line <= last; ++line) {
      gutter.rows.Union(context_.lines[line].extent);
      for (const PlacedText& text : lines_[line]) {
        if (text.extent.lo < right.labels.lo - Straight()) {
          gutter.gap.lo = std::max(gutter.gap.lo, text.extent.hi);
        } else {
          gutter.gap.hi = std::min(gutter.gap.hi, text.extent.lo);
        }
      }
    }
    if (gutter.gap.Length() < LeastGutter()) return std::nullopt;
    return gutter;
  }

  const ColumnContext& context_;
  const float size_;
  std::vector<Texts> lines_;
  std::vector<ItemColumn> columns_;
};

}  // namespace

RegionLists::RegionLists(const ColumnContext& context) {
  const ItemColumnFinder finder(context);
  lists = finder.Lists();
  gutters = finder.Gutters();
}

const RegionLists& ListsIn(const ColumnContext& context) { return context.Keep<RegionLists>(); }

}  // namespace layout::ColumnSplit
