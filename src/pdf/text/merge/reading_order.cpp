// Puts the records of one direction into rows, and the rows into order.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <iterator>

#include "base/text/drop_caps.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/page_objects.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/box_index.h"
#include "pdf/text/merge/drop_caps.h"
#include "pdf/text/merge/group_scripts.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/stacked_rows.h"
#include "pdf/text/merge/text_object_merge.h"
#include "services/engine_context.h"

using pdf::TextGroup;

namespace {

// Edges that differ by rounding errors only get one key.
double SortKey(float edge) { return std::round(double{edge} / pdf::kEdgeTolerance); }

std::pair<double, double> LeftThenTop(const CJXQ_FloatRect& box) {
  return {SortKey(box.left), -SortKey(box.top)};
}

// Each key is computed once; equal ones keep their order.
template <class Iterator, class KeyOf>
void SortBy(Iterator begin, Iterator end, KeyOf key_of) {
  if (end - begin < 2) return;
  std::vector<std::iter_value_t<Iterator>> items(std::make_move_iterator(begin),
                                                 std::make_move_iterator(end));
  std::vector<std::pair<decltype(key_of(items[0])), size_t>> keys;
  keys.reserve(items.size());
  for (size_t i = 0; i < items.size(); ++i) keys.emplace_back(key_of(items[i]), i);
  std::ranges::sort(keys);
  for (const auto& [key, index] : keys) *begin++ = std::move(items[index]);
}

CJXQ_FloatRect LeftmostNonMarkObject(const TextGroup& records) {
  CJXQ_FloatRect leftmost{FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX};
  for (const auto& attr : records) {
    if (!pdf::IsArabicMark(pdf::FirstUnitOf(*attr)) && !pdf::AtMost(leftmost.left, attr->box.left))
      leftmost = attr->box;
  }
  return leftmost;
}

// Arabic marks are drawn before their letter, and stay there.
void OrderRightToLeftGroup(TextGroup& group) {
  std::vector<TextGroup> runs(1);
  for (auto& attr : group) {
    const bool is_mark = pdf::IsArabicMark(pdf::FirstUnitOf(*attr)) && attr->object->CountItems() == 1;
    runs.back().push_back(std::move(attr));
    if (!is_mark) runs.emplace_back();
  }
  SortBy(runs.begin(), runs.end(),
         [](const TextGroup& run) { return LeftThenTop(LeftmostNonMarkObject(run)); });
  group.clear();
  for (TextGroup& run : runs) std::ranges::move(run, std::back_inserter(group));
}

// Glyphs without an advance, apart from the text around them; a blank may follow.
bool IsLoneMark(const TextObjAttr& attr) {
  const CJXQPDF_Font* const font = attr.object->GetFont();
  if (!font) return false;
  int marks = 0;
  for (const pdf::TextItem& item : attr.object->GetItems()) {
    if (item.IsKerning()) continue;
    const bool is_mark = font->GetCharAdvance(item.code) == 0;
    if (!is_mark && (marks == 0 || font->UnicodeFromCharCode(item.code) != u" ")) return false;
    marks += is_mark;
  }
  return marks > 0;
}

// Two boxes can only share a row if their reaches touch.
CJXQ_FloatRect ReachOf(const CJXQ_FloatRect& box, const CJXQ_FloatRect& ink) {
  if (ink.IsEmpty()) return {};
  return {ink.left - ink.Height(), ink.right + ink.Height(), box.bottom, box.top};
}

bool BelongsToRow(const TextBoxLine& row, const TextObjAttr& attr) {
  if (!pdf::ShareRow(row.rect, attr.box) || !pdf::AreNeighbours(row.ink_rect, attr.ink_box)) return false;
  return row.ink_rect.VerticalOverlapAtLeast(attr.ink_box, pdf::kLeastInkOverlap) ||
         (IsContextFeatureEnabled() && pdf::HasScript(attr, pdf::script_class::kThaiMark)) ||
         (pdf::HasScript(attr, pdf::script_class::kIndic | pdf::script_class::kThai) && IsLoneMark(attr));
}

// The signs of a Type 3 font may be of any size.
bool IsSizeKnown(const TextObjAttr& attr) {
  const CJXQPDF_Font* const font = attr.object->GetFont();
  return !font || !font->AsType3Font() || font->AsType3Font()->IsEmSizeKnown();
}

// Such signs count as large as the text before them, or else behind them. `size` is that of the row, 0 as
// long as there are only signs.
void ShareFontSize(const TextBoxLine& row, TextObjAttr& attr, float size) {
  if (!IsSizeKnown(attr)) {
    if (size > 0) attr.font_size = size;
  } else if (size == 0) {
    for (const auto& sign : row.objects) sign->font_size = attr.font_size;
  }
}

// For each drop cap the font size of a line beside it, and 0 for all others. Its box would join those lines.
std::vector<float> FindDropCaps(const TextGroup& group, const pdf::BoxIndex& reaches,
                                const CPDFSDK_TextObjMerge& merge) {
  std::vector<float> sizes(group.size());
  for (size_t i = 0; i < group.size(); ++i) {
    const TextObjAttr& letter = *group[i];
    if (letter.object->CountChars() > base::drop_cap::kMostLetters) continue;
    const auto is_line = [&](size_t number) {
      const TextObjAttr& text = *group[number];
      const float gap = text.box.left - letter.ink_box.right;
      return text.box.left > letter.box.left && gap < letter.font_size && pdf::HangsBeside(letter, text) &&
             !merge.IsAttachedScript(letter, text);
    };
    if (const std::optional<size_t> line = reaches.FindFirst(ReachOf(letter.box, letter.ink_box), 0, is_line))
      sizes[i] = group[*line]->font_size;
  }
  return sizes;
}

std::vector<TextBoxLine> FormRows(const TextGroup& group, const CPDFSDK_TextObjMerge& merge,
                                  bool for_editor) {
  std::vector<CJXQ_FloatRect> reaches;
  for (const auto& attr : group) reaches.push_back(ReachOf(attr->box, attr->ink_box));
  pdf::BoxIndex waiting(std::move(reaches));
  const std::vector<float> sizes_beside =
      for_editor ? FindDropCaps(group, waiting, merge) : std::vector<float>(group.size());

  std::vector<TextBoxLine> rows;
  for (size_t first = 0; first < group.size(); ++first) {
    if (waiting.IsRemoved(first)) continue;
    waiting.Remove(first);
    const TextObjAttr* base = group[first].get();
    TextBoxLine& row = rows.emplace_back();
    row.rect = base->box;
    row.ink_rect = base->ink_box;
    row.objects = {group[first]};
    if (row.ink_rect.IsEmpty()) continue;
    float size = IsSizeKnown(*base) ? base->font_size : 0;

    const auto belongs = [&](size_t number) {
      return (sizes_beside[number] > 0) == (sizes_beside[first] > 0) && BelongsToRow(row, *group[number]);
    };
    for (std::optional next = first;
         (next = waiting.FindFirst(ReachOf(row.rect, row.ink_rect), *next, belongs));) {
      waiting.Remove(*next);
      TextObjAttr& attr = *group[*next];
      if (for_editor) ShareFontSize(row, attr, size);
      row.objects.push_back(group[*next]);
      if (merge.IsAttachedScript(*base, attr)) {
        attr.attached = true;  // and must not make the row reach into its neighbours above and below
        row.rect.right = std::max(row.rect.right, attr.box.right);
        row.ink_rect.right = std::max(row.ink_rect.right, attr.ink_box.right);
      } else {
        row.rect.Union(attr.box);
        row.ink_rect.Union(attr.ink_box);
        base = &attr;
        if (IsSizeKnown(attr)) size = attr.font_size;
      }
    }
    if (const float size = sizes_beside[first]; size > 0) {  // it goes before the first line beside it
      row.rect.top = row.ink_rect.top;
      row.rect.bottom = std::max(row.rect.bottom, row.rect.top - size);
    }
  }
  return rows;
}

// They are below each other then, however high the label beside them is.
std::vector<TextBoxLine> PartStackedRows(std::vector<TextBoxLine> rows) {
  std::vector<TextBoxLine> parted;
  for (TextBoxLine& row : rows) {
    std::vector<TextGroup> parts = pdf::PartStackedRows(row.objects);
    if (parts.size() == 1) {
      parted.push_back(std::move(row));
      continue;
    }
    for (TextGroup& part : parts) {
      TextBoxLine& line = parted.emplace_back();
      const TextObjAttr& last = *part.back();  // not the label
      line.rect = last.box;
      line.ink_rect = last.ink_box;
      for (const auto& text : part) {
        line.rect.left = std::min(line.rect.left, text->box.left);
        line.ink_rect.left = std::min(line.ink_rect.left, text->ink_box.left);
      }
      line.objects = std::move(part);
    }
  }
  return parted;
}

void SortRows(std::vector<TextBoxLine>& rows) {
  SortBy(rows.begin(), rows.end(), [](const TextBoxLine& row) {
    return -SortKey((row.ink_rect.IsEmpty() ? row.rect : row.ink_rect).top);
  });
  for (auto begin = rows.begin(); begin != rows.end();) {
    auto end = begin + 1;
    while (end != rows.end() && pdf::ShareRow(end[-1].rect, end->rect)) ++end;
    SortBy(begin, end, [](const TextBoxLine& row) { return SortKey(row.rect.left); });
    begin = end;
  }
}

// The words of a crooked scan may be set upright, each a little lower or higher than the one before it. Rows
// of them would reach into the next ones, so their boxes are levelled.
void LevelScannedWords(const TextGroup& group) {
  constexpr size_t kFewestWords = 20;
  constexpr float kLeastSlope = 0.008f, kSameSlope = 0.01f;  // half a degree each
  const auto is_unseen = [](const TextObjAttr& attr) {
    return attr.object->text_state->render_mode == pdf::TextRenderMode::Invisible;
  };
  std::vector<float> slopes;  // from each word to the next one
  for (size_t i = 1; i < group.size(); ++i) {
    const TextObjAttr &word = *group[i - 1], &next = *group[i];
    const CJXQ_Matrix &from = word.upright_matrix, &to = next.upright_matrix;
    if (is_unseen(word) && is_unseen(next) && from.e < to.e && pdf::ContinuesRow(word.box, next.box))
      slopes.push_back((to.f - from.f) / (to.e - from.e));
  }
  if (slopes.size() < kFewestWords) return;
  const auto middle = slopes.begin() + std::ssize(slopes) / 2;
  std::ranges::nth_element(slopes, middle);
  const float slope = *middle;
  const auto is_same = [&](float other) { return std::abs(other - slope) < kSameSlope; };
  if (std::abs(slope) < kLeastSlope || 2 * std::ranges::count_if(slopes, is_same) < std::ssize(slopes))
    return;
  for (const auto& attr : group) {
    if (!is_unseen(*attr)) continue;
    attr->rise = slope * attr->upright_matrix.e;
    attr->box.Translate(0, -attr->rise);
    attr->ink_box.Translate(0, -attr->rise);
  }
}

// Objects that stay in a form are not the owner's to destroy.
bool JoinInto(TextObjAttr& left, TextObjAttr& right, CJXQPDF_PageObjects& owner) {
  const std::optional<size_t> index = owner.GetObjectIndex(right.object);
  if (!index || !owner.GetObjectIndex(left.object)) return false;
  if (!left.object->AppendTextObject(*right.object, pdf::HorizontalGap(left.box, right.box))) return false;
  left.box.Union(right.box);
  left.ink_box.Union(right.ink_box);
  owner.RemoveObject(*index);
  right.object = nullptr;
  return true;
}

}  // namespace

void CPDFSDK_TextObjMerge::OrderGroup(TextGroup& group) const {
  if (group.size() < 2) return;
  if (HasMode(pdf::merge_mode::kReading)) LevelScannedWords(group);
  if (GroupHasScript(group, pdf::script_class::kArabicMark)) {
    OrderRightToLeftGroup(group);
  } else if (GroupHasThai(group)) {
    // They are drawn in order.
  } else if (GroupHasScript(group, pdf::script_class::kIndic | pdf::script_class::kThai)) {
    // A mark without width may lie on its letter or beyond; it stays behind what was drawn before it.
    SortBy(group.begin(), group.end(), [last = 0.0](const auto& attr) mutable {
      if (!IsLoneMark(*attr)) last = SortKey(attr->box.left);
      return last;
    });
  } else {
    SortBy(group.begin(), group.end(), [](const auto& attr) { return LeftThenTop(attr->box); });
  }
  std::vector<TextBoxLine> rows = PartStackedRows(FormRows(group, *this, /*for_editor=*/!KeepsForms()));
  SortRows(rows);
  group.clear();
  for (TextBoxLine& row : rows) std::ranges::move(row.objects, std::back_inserter(group));
}

void CPDFSDK_TextObjMerge::JoinAdjacentObjects(CJXQPDF_PageObjects& owner, TextGroup& group) const {
  TextGroup kept;
  for (auto& attr : group) {
    if (!kept.empty()) {
      const CJXQ_FloatRect& last = kept.back()->box;
      const bool is_adjacent = pdf::ContinuesRow(last, attr->box) && !last.Overlaps(attr->box) &&
                               !SeparatorBetween(last, attr->box);
      if (is_adjacent && JoinInto(*kept.back(), *attr, owner)) continue;
    }
    kept.push_back(std::move(attr));
  }
  group = std::move(kept);
}
