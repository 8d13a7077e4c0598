#include "pdf/text/merge/paragraph_split.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <optional>
#include <span>

#include "base/function_ref.h"
#include "base/text/list_label.h"
#include "base/text/unicode_classes.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/box_index.h"
#include "pdf/text/merge/drop_caps.h"
#include "pdf/text/merge/first_words.h"
#include "pdf/text/merge/group_scripts.h"
#include "pdf/text/merge/merge_geometry.h"

using pdf::BlockAlignment;
using pdf::ParagraphSigns;
using enum pdf::BlockAlignment;

namespace {

constexpr float kFontSizesPerTolerance = 7.5f;
constexpr float kSameIndent = 1;  // points

struct KindCounts {
  size_t& operator[](BlockAlignment kind) { return counts[static_cast<size_t>(kind)]; }
  size_t operator[](BlockAlignment kind) const { return counts[static_cast<size_t>(kind)]; }

  std::array<size_t, 4> counts{};
};

struct LineAlignments {
  std::vector<BlockAlignment> kinds;
  std::optional<BlockAlignment> uniform;
};

bool IsFlush(const TextBoxLine& line, float edge, float other_edge) {
  return std::abs(edge - other_edge) < std::abs(line.average_font_size) / kFontSizesPerTolerance;
}

BlockAlignment AlignmentIn(const CJXQ_FloatRect& block, const TextBoxLine& line) {
  const bool right = IsFlush(line, line.rect.right, block.right);
  if (IsFlush(line, line.rect.left, block.left)) return right ? Justified : Left;
  if (right) return Right;
  if (IsFlush(line, line.rect.Center().x, block.Center().x)) return Centred;
  return GroupHasScript(line.objects, pdf::script_class::kArabic) ? Right : Left;
}

constexpr float kMostIndent = 0.25f;  // of the width

// The indented first lines of justified paragraphs end flush, but are not set to the right.
bool AreIndentsOnly(const TextBoxBlock& block) {
  const size_t count = block.lines.size();
  const TextBoxLine* first = nullptr;
  for (size_t i = 0; i < count; ++i) {
    const TextBoxLine& line = block.lines[i];
    const BlockAlignment kind = AlignmentIn(block.rect, line);
    if (kind == Justified) continue;
    const bool opens_paragraph =
        kind == Right && i + 1 < count && AlignmentIn(block.rect, block.lines[i + 1]) == Justified;
    if (!opens_paragraph || line.rect.left - block.rect.left > kMostIndent * block.rect.Width()) return false;
    if (first && !IsFlush(line, line.rect.left, first->rect.left)) return false;
    first = &line;
  }
  return first != nullptr;
}

LineAlignments DetectLineAlignment(const TextBoxBlock& block) {
  const std::vector<TextBoxLine>& lines = block.lines;
  LineAlignments found;
  KindCounts counts;
  for (const TextBoxLine& line : lines) ++counts[found.kinds.emplace_back(AlignmentIn(block.rect, line))];

  // Lines that begin at one place are left-aligned, wherever that is.
  for (size_t i = 0; i + 1 < lines.size(); ++i) {
    if (IsFlush(lines[i], lines[i].rect.left, lines[i + 1].rect.left))
      found.kinds[i] = found.kinds[i + 1] = Left;
  }
  if (AreIndentsOnly(block)) {
    found.uniform = Left;
    return found;
  }
  // A full line goes with every alignment.
  for (const BlockAlignment kind : {Left, Centred, Right, Justified}) {
    if (counts[kind] + counts[Justified] != lines.size()) continue;
    found.uniform = kind == Justified ? Left : kind;
    break;
  }
  return found;
}

// Of a run of lines that began with a full one.
BlockAlignment PrevailingAlignment(const KindCounts& counts) {
  if (counts[Left] > 0) return Left;
  return counts[Centred] > 0 ? Centred : counts[Right] > 0 ? Right : Left;
}

// The indented first line of a ragged paragraph may end as far from the edge as it begins.
bool IsIndentThatLooksCentred(const TextBoxBlock& block, size_t index) {
  return block.lines[index].rect.left - block.rect.left <= kMostIndent * block.rect.Width() &&
         !pdf::IsNextLineApart(block, index, pdf::LeastLineDistance(block));
}

std::vector<TextBoxBlock> SplitBlockByKinds(const TextBoxBlock& block,
                                            std::span<const BlockAlignment> kinds) {
  std::vector<TextBoxBlock> runs(1);
  runs.back().alignment = kinds[0];
  KindCounts counts;
  for (size_t i = 0; i < kinds.size(); ++i) {
    BlockAlignment& current = runs.back().alignment;
    const bool follows_one_line = runs.back().lines.size() == 1 && kinds[i] == Left;
    if (current == Right && counts[Right] == 1 && kinds[i] == Left) {
      current = Left;  // an indented first line only looked right-aligned
    } else if (current == Centred && follows_one_line && IsIndentThatLooksCentred(block, i - 1)) {
      current = Left;
    } else if (kinds[i] != current && kinds[i] != Justified && current != Justified) {
      runs.emplace_back().alignment = kinds[i];
      counts = {};
    }
    runs.back().AppendLine(block.lines[i]);
    ++counts[kinds[i]];
  }
  for (TextBoxBlock& run : runs) {
    if (run.alignment == Justified) run.alignment = PrevailingAlignment(counts);
    if (run.lines.size() == 1 || AreIndentsOnly(run)) run.alignment = Left;
  }
  return runs;
}

std::vector<CJXQ_FloatRect> BoxesOf(std::span<const TextBoxLine> lines) {
  std::vector<CJXQ_FloatRect> boxes;
  for (const TextBoxLine& line : lines) boxes.push_back(line.rect);
  return boxes;
}

// What is asked of a block for each of its lines.
struct BlockMeasures {
  pdf::BoxIndex lines;
  float least_distance;
  std::vector<bool> are_entries;  // the line and that before it
};

bool LineOverlapsOtherLine(const TextBoxBlock& block, const BlockMeasures& measures,
                           const CJXQ_FloatRect& rect) {
  const CJXQ_FloatRect row{-FLT_MAX, FLT_MAX, rect.bottom, rect.top};
  const auto overlaps = [&](size_t other) {
    const CJXQ_FloatRect& box = block.lines[other].rect;
    return pdf::ShareRow(rect, box) && !FloatPointsNearlyEqual(rect, box);
  };
  return measures.lines.FindFirst(row, 0, overlaps).has_value();
}

bool StartsWithBullet(const TextBoxLine& line) {
  const char16_t first = line.objects.empty() ? u'\0' : pdf::FirstUnitOf(*line.objects[0]);
  return first == u'•' || first == u'‣';
}

// "12." or "b)" below another such label begins the next item.
bool StartsWithLabel(const TextBoxLine& line) {
  const std::u16string label = pdf::FindFirstWord(line).text;
  return label.size() > 1 && base::IsListLabel(label);
}

// The room between a line and one of its block's edges.
float Margin(const TextBoxBlock& block, const TextBoxLine& line, bool on_the_left) {
  return on_the_left ? line.rect.left - block.rect.left : block.rect.right - line.rect.right;
}

// From a line to the next one.
float DistanceBelow(const TextBoxBlock& block, size_t index) {
  return block.lines[index].rect.bottom - block.lines[index + 1].rect.bottom;
}

// Two lines alone don't tell how far apart those of one text would stand. A title and what stands below it
// differ in their font, or begin alike.
bool AreTitleAndNextText(const TextBoxBlock& block) {
  constexpr float kApart = 1.55f, kSameSize = 0.03f;  // in font sizes
  if (block.lines.size() != 2) return false;
  const TextBoxLine &title = block.lines[0], &next = block.lines[1];
  const float size = std::max(title.average_font_size, next.average_font_size);
  if (DistanceBelow(block, 0) < kApart * size || pdf::ShareRow(title.rect, next.rect)) return false;
  return std::abs(title.average_font_size - next.average_font_size) > kSameSize * size ||
         std::ranges::none_of(next.fonts, [&](const auto* font) { return title.fonts.contains(font); }) ||
         pdf::StartsLikeEntry(next);
}

bool IsNextLineFar(const TextBoxBlock& block, size_t index, float least_distance) {
  constexpr float kWider = 1.35f, kFarApart = 2.5f;  // the latter are font sizes; drafts are set with two
  const float distance = DistanceBelow(block, index), font_size = block.lines[index].average_font_size;
  return AreTitleAndNextText(block) ||
         distance > kWider * std::max(std::min(distance, least_distance), font_size) ||
         distance > kFarApart * font_size;
}

// Addresses and the like stay in one box.
std::vector<bool> FindEntries(const TextBoxBlock& block, float least_distance) {
  std::vector<bool> are_entries(block.lines.size());
  for (size_t begin = 0, end = 0; begin < block.lines.size(); begin = end) {
    end = begin + 1;
    while (end < block.lines.size() && !IsNextLineFar(block, end - 1, least_distance)) ++end;
    if (pdf::AreEntries(std::span(block.lines).subspan(begin, end - begin)))
      std::fill(are_entries.begin() + static_cast<std::ptrdiff_t>(begin) + 1,
                are_entries.begin() + static_cast<std::ptrdiff_t>(end), true);
  }
  return are_entries;
}

// `index` is above 0.
bool StartsParagraph(const TextBoxBlock& block, const BlockMeasures& measures, size_t index,
                     ParagraphSigns signs) {
  const TextBoxLine &line = block.lines[index], &previous = block.lines[index - 1];
  const bool starts_left = block.alignment == Left;
  const float char_width = pdf::FirstCharWidth(line);
  const auto holds_a_char = [&](float room) { return room > 0 && room >= char_width; };

  // All lines beside a drop cap are indented.
  const bool is_indented = holds_a_char(Margin(block, line, starts_left)) &&
                           (!starts_left || std::abs(previous.rect.left - line.rect.left) >= kSameIndent) &&
                           !pdf::GoesOnBelowIndent(block, index, measures.least_distance);
  const bool starts = is_indented || (signs == ParagraphSigns::StartOrEnd && !measures.are_entries[index] &&
                                      pdf::IsNextLineApart(block, index - 1, measures.least_distance));
  return starts && !LineOverlapsOtherLine(block, measures, line.rect);
}

// Where lines are centred, only their distances tell.
void SplitCentredLines(const TextBoxBlock& block, std::vector<TextBoxBlock>& out) {
  const float least_distance = pdf::LeastLineDistance(block);
  for (size_t i = 0; i < block.lines.size(); ++i) {
    if (i == 0 || IsNextLineFar(block, i - 1, least_distance)) out.emplace_back().alignment = Centred;
    out.back().AppendLine(block.lines[i]);
  }
}

void SplitIntoParagraphs(const TextBoxBlock& block, ParagraphSigns signs, std::vector<TextBoxBlock>& out) {
  const bool looks_at_ends = signs == ParagraphSigns::StartOrEnd;
  if (block.alignment == Centred && looks_at_ends) return SplitCentredLines(block, out);
  if (block.alignment != Left && !looks_at_ends) return out.push_back(block);

  BlockMeasures measures{pdf::BoxIndex(BoxesOf(block.lines)), pdf::LeastLineDistance(block), {}};
  if (signs == ParagraphSigns::StartOrEnd && block.alignment == Left)
    measures.are_entries = FindEntries(block, measures.least_distance);
  measures.are_entries.resize(block.lines.size());
  bool is_list = false;                  // its continuation lines are indented
  const TextBoxLine* hanging = nullptr;  // the second line of the present item
  for (size_t i = 0; i < block.lines.size(); ++i) {
    const TextBoxLine& line = block.lines[i];
    const bool goes_on = hanging && std::abs(line.rect.left - hanging->rect.left) < kSameIndent;
    const bool ends_item = hanging && !goes_on;
    if (!goes_on) {
      const TextBoxLine* const next = i + 1 < block.lines.size() ? &line + 1 : nullptr;
      hanging = next && pdf::HangsBelowLabel(line, *next) ? next : nullptr;
    }
    const bool has_bullet = StartsWithBullet(line);
    is_list |= has_bullet;
    const bool has_label = signs == ParagraphSigns::StartOrEnd && i > 0 && !goes_on &&
                           StartsWithLabel(line) && StartsWithLabel(out.back().lines[0]);
    const bool starts_item = has_bullet || has_label || ends_item || (hanging && !goes_on);
    if (i == 0 || starts_item || (!goes_on && !is_list && StartsParagraph(block, measures, i, signs)))
      out.emplace_back().alignment = block.alignment;
    out.back().AppendLine(line);
  }
}

// Whether most lines of a block end where the next word had no room.
bool IsRunningText(const TextBoxBlock& block) {
  size_t full = 0;
  for (size_t i = 0; i + 1 < block.lines.size(); ++i) {
    const float room = block.rect.Width() - block.lines[i].rect.Width();
    full += room <= pdf::FindFirstWord(block.lines[i + 1]).WidthWithBlank();
  }
  return full > 0 && 2 * full >= block.lines.size() - 1;
}

// A column of amounts, times or numbers, maybe with a head.
bool HoldsNumbers(const TextBoxBlock& block) {
  constexpr size_t kMostWords = 3;
  const auto has_digit = [](const pdf::LineWord& word) {
    return std::ranges::any_of(word.text, [](char16_t unit) { return base::InRange(unit, u'0', u'9'); });
  };
  const auto is_number = [&](const TextBoxLine& line) {
    const std::vector<pdf::LineWord> words = pdf::WordsOf(line, kMostWords + 1);
    return !words.empty() && words.size() <= kMostWords &&
           (has_digit(words.front()) || has_digit(words.back()));
  };
  return 4 * std::ranges::count_if(block.lines, is_number) >= 3 * std::ssize(block.lines);
}

// The lines of all blocks, by the rows that they stand in.
class Rows {
 public:
  explicit Rows(std::span<const TextBoxBlock> blocks) {
    for (const TextBoxBlock& block : blocks) {
      for (const TextBoxLine& line : block.lines) lines_.push_back({line.rect, &block});
    }
    std::ranges::sort(lines_, {}, &Line::Bottom);
  }

  // Returns whether another line stands beside this one, from a block that is accepted.
  bool HasNeighbour(const CJXQ_FloatRect& line, base::FunctionRef<bool(const TextBoxBlock&)> accept) const {
    return CountNeighbours(line, accept) > 0;
  }
  int CountNeighbours(const CJXQ_FloatRect& line, base::FunctionRef<bool(const TextBoxBlock&)> accept) const {
    constexpr float kSameRow = 0.1f;  // of a line's height
    const float reach = kSameRow * line.Height();
    int count = 0;
    for (auto it = std::ranges::lower_bound(lines_, line.bottom - reach, {}, &Line::Bottom);
         it != lines_.end() && it->Bottom() <= line.bottom + reach; ++it) {
      count += (it->rect.right < line.left || it->rect.left > line.right) && accept(*it->block);
    }
    return count;
  }

 private:
  struct Line {
    float Bottom() const { return rect.bottom; }

    CJXQ_FloatRect rect;
    const TextBoxBlock* block;
  };

  std::vector<Line> lines_;
};

// Where the cells of a column begin, given the lines that have a neighbour. Of a cell with several lines only
// the first or the last has one.
std::vector<bool> FindCells(const TextBoxBlock& block, const std::vector<bool>& has_neighbour) {
  std::vector<bool> starts(block.lines.size(), true);
  for (size_t i = 1; i < starts.size(); ++i) {
    if (has_neighbour[i]) {
      starts[i] = has_neighbour[i - 1] || !starts[i - 1];
    } else {
      const float room = block.rect.right - block.lines[i - 1].rect.right;
      starts[i] = has_neighbour[i - 1] && room > pdf::FindFirstWord(block.lines[i]).WidthWithBlank();
    }
  }
  return starts;
}

// Cuts columns of tables and price lists without rules into their cells.
void SplitIntoCells(std::vector<TextBoxBlock>& blocks) {
  constexpr float kLeastGap = 0.5f;  // of a line's height
  const Rows rows(blocks);
  std::vector<bool> hold_numbers;
  for (const TextBoxBlock& block : blocks) hold_numbers.push_back(HoldsNumbers(block));
  const auto has_numbers = [&](const TextBoxBlock& block) { return hold_numbers[&block - blocks.data()]; };

  std::vector<TextBoxBlock> cells;
  for (const TextBoxBlock& block : blocks) {
    // Running text may have numbers before its lines, but no more columns.
    const auto has_columns_beside = [&](const TextBoxLine& line) {
      return rows.CountNeighbours(line.rect, [](const TextBoxBlock&) { return true; }) > 1;
    };
    const bool is_text = IsRunningText(block) &&
                         2 * std::ranges::count_if(block.lines, has_columns_beside) < std::ssize(block.lines);
    const auto is_cell = [&](const TextBoxBlock& other) {
      return has_numbers(block) || (has_numbers(other) && (!is_text || other.rect.left > block.rect.right));
    };
    std::vector<bool> has_cell_beside, has_any_beside;
    for (const TextBoxLine& line : block.lines) {
      has_cell_beside.push_back(rows.HasNeighbour(line.rect, is_cell));
      has_any_beside.push_back(rows.HasNeighbour(line.rect, [](const TextBoxBlock&) { return true; }));
    }
    const auto is_close = [&](const TextBoxLine& above, const TextBoxLine& below) {
      return above.rect.bottom - below.rect.top <= kLeastGap * below.rect.Height();
    };
    std::vector<bool> starts(block.lines.size());
    if (2 * std::ranges::count(has_cell_beside, true) > std::ssize(starts)) {
      starts = FindCells(block, has_cell_beside);
    } else if (std::ranges::adjacent_find(block.lines, is_close) == block.lines.end()) {
      // In columns of text, lines stand closer.
      starts.assign(starts.size(), std::ranges::count(has_any_beside, false) == 0);
    }
    for (size_t i = 0; i < block.lines.size(); ++i) {
      if (i == 0 || starts[i]) cells.emplace_back();
      cells.back().AppendLine(block.lines[i]);
    }
  }
  blocks = std::move(cells);
}

// Numbers in the column of a table end at one place, and begin at several.
void AlignNumbers(std::vector<TextBoxBlock>& blocks) {
  constexpr float kSamePlace = 0.5f, kFarAway = 6;  // the latter in heights of the line
  const Rows rows(blocks);
  const auto is_before = [](const TextBoxBlock& block) {
    return [&block](const TextBoxBlock& other) { return other.rect.right < block.rect.left; };
  };
  std::vector<TextBoxBlock*> by_left;
  for (TextBoxBlock& block : blocks) {
    if (block.lines.size() == 1 && rows.HasNeighbour(block.rect, is_before(block))) by_left.push_back(&block);
  }
  using Edge = float CJXQ_FloatRect::*;
  const auto place_of = [](Edge edge) {
    return [edge](const TextBoxBlock* block) { return block->rect.*edge; };
  };
  constexpr Edge kLeft = &CJXQ_FloatRect::left, kRight = &CJXQ_FloatRect::right;
  std::vector<TextBoxBlock*> by_right = by_left;
  std::ranges::sort(by_left, {}, place_of(kLeft));
  std::ranges::sort(by_right, {}, place_of(kRight));

  // Whether a line nearby has this edge at the same place, and the other one elsewhere.
  const auto shares_only = [&](const CJXQ_FloatRect& rect, Edge edge, Edge other_edge,
                               std::span<TextBoxBlock* const> by_edge) {
    const auto first = std::ranges::lower_bound(by_edge, rect.*edge - kSamePlace, {}, place_of(edge));
    const auto last = std::ranges::upper_bound(by_edge, rect.*edge + kSamePlace, {}, place_of(edge));
    return std::any_of(first, last, [&](const TextBoxBlock* line) {
      return std::abs(line->rect.Center().y - rect.Center().y) < kFarAway * rect.Height() &&
             std::abs(line->rect.*other_edge - rect.*other_edge) > kSameIndent;
    });
  };
  for (TextBoxBlock* block : by_left) {
    if (shares_only(block->rect, kRight, kLeft, by_right) &&
        !shares_only(block->rect, kLeft, kRight, by_left))
      block->alignment = Right;
  }
}

// Short lines of one width, such as the head of a column, are centred if the column below them is.
void AlignEvenLines(std::vector<TextBoxBlock>& blocks) {
  constexpr float kWidest = 10, kFarAway = 6;  // in font sizes and in heights of a line
  constexpr float kSamePlace = 0.5f;
  const auto is_same = [](float a, float b) { return std::abs(a - b) < kSamePlace; };
  for (TextBoxBlock& block : blocks) {
    const auto is_even = [&](const TextBoxLine& line) {
      return IsFlush(line, line.rect.left, block.rect.left) &&
             IsFlush(line, line.rect.right, block.rect.right);
    };
    if (block.lines.size() < 2 || block.rect.Width() > kWidest * block.lines[0].average_font_size ||
        !std::ranges::all_of(block.lines, is_even))
      continue;
    int centred = 0, others = 0;
    const float reach = kFarAway * block.lines[0].rect.Height();
    for (const TextBoxBlock& other : blocks) {
      const CJXQ_FloatRect& rect = other.rect;
      const bool is_below = rect.top < block.rect.bottom + kSamePlace && rect.top > block.rect.bottom - reach;
      if (!is_below || rect.right < block.rect.left || rect.left > block.rect.right) continue;
      const bool is_centred = is_same(rect.Center().x, block.rect.Center().x);
      ++(is_centred && !is_same(rect.left, block.rect.left) ? centred : others);
    }
    if (centred > others) block.alignment = Centred;
  }
}

bool IsLoneBullet(const TextBoxBlock& block) {
  constexpr std::u16string_view kBullets =
      u"\u2022\u2023\u25E6\u25AA\u25AB\u25CF\u25CB\u25A0\u25A1\uF0B7\uF0A7";
  if (block.lines.size() != 1) return false;
  const std::vector<pdf::LineWord> words = pdf::WordsOf(block.lines[0], 2);
  return words.size() == 1 && words[0].text.size() == 1 && kBullets.find(words[0].text) != kBullets.npos;
}

// Word processors set the bullets of lists far from their text. They are moved and deleted with it.
void JoinBullets(std::vector<TextBoxBlock>& blocks) {
  constexpr float kFarthest = 4, kSameLine = 0.2f;  // in font sizes of the text
  for (TextBoxBlock& bullet : blocks) {
    if (!IsLoneBullet(bullet)) continue;
    const TextBoxLine& sign = bullet.lines[0];
    TextBoxBlock* item = nullptr;
    for (TextBoxBlock& block : blocks) {
      if (block.lines.empty() || block.lines[0].objects.empty() || &block == &bullet) continue;
      const TextObjAttr &first = *block.lines[0].objects[0], &mark = *sign.objects[0];
      const float gap = first.box.left - sign.rect.right;
      if (gap < 0 || gap > kFarthest * first.font_size || !AnglesNearlyEqual(first.angle, mark.angle) ||
          std::abs(first.upright_matrix.f - mark.upright_matrix.f) > kSameLine * first.font_size)
        continue;
      if (!item || block.rect.left < item->rect.left) item = &block;
    }
    if (!item || item->alignment != Left || IsLoneBullet(*item)) continue;
    TextBoxLine& line = item->lines[0];
    line.objects.insert(line.objects.begin(), sign.objects.begin(), sign.objects.end());
    line.decorations.insert(line.decorations.end(), sign.decorations.begin(), sign.decorations.end());
    line.fonts.insert(sign.fonts.begin(), sign.fonts.end());
    line.rect.Union(sign.rect);
    item->rect.Union(sign.rect);
    bullet.lines.clear();
  }
  std::erase_if(blocks, [](const TextBoxBlock& block) { return block.lines.empty(); });
}

}  // namespace

float pdf::FirstCharWidth(const TextBoxLine& line) {
  if (line.objects.empty() || !line.objects[0]->object) return 0;
  const TextObjAttr& attr = *line.objects[0];
  for (int i = 0; i < attr.object->CountItems(); ++i) {
    if (attr.object->GetItems()[i].IsKerning()) continue;
    const auto box = attr.object->GetCharBox(i, &attr.upright_matrix);
    return box ? box->box.Width() : 0;
  }
  return 0;
}

float pdf::LeastLineDistance(const TextBoxBlock& block) {
  float least = FLT_MAX;
  for (size_t i = 0; i + 1 < block.lines.size(); ++i) {
    if (!ShareRow(block.lines[i].rect, block.lines[i + 1].rect))
      least = std::min(least, DistanceBelow(block, i));
  }
  return least;
}

bool pdf::IsNextLineApart(const TextBoxBlock& block, size_t index, float least_distance) {
  const TextBoxLine &line = block.lines[index], &next = block.lines[index + 1];
  const bool starts_left = line.alignment == Left || line.alignment == Justified;
  const float room = starts_left ? block.rect.right - line.rect.right
                     : line.alignment == Right
                         ? line.rect.left - block.rect.left  // it may hang below a label
                         : block.rect.Width() - line.rect.Width();
  const float word = pdf::FindFirstWord(next).WidthWithBlank();
  if (word > 0 && room > word) return true;
  // Numbers or names below each other leave no room beside the widest.
  const auto is_single_word = [](const TextBoxLine& l) {
    return pdf::FindFirstWord(l).WidthWithBlank() >= l.rect.Width();
  };
  if (!starts_left && is_single_word(line) && is_single_word(next)) return true;
  return IsNextLineFar(block, index, least_distance);
}

bool pdf::GoesOnBelowIndent(const TextBoxBlock& block, size_t index, float least_distance) {
  const float indented = block.lines[index - 1].rect.left;
  const auto begins_before = [&](const TextBoxLine& line) {
    return line.rect.left <= indented - kSameIndent;
  };
  return block.alignment == Left && begins_before(block.lines[index]) &&
         (index == 1 || begins_before(block.lines[index - 2])) &&
         !IsNextLineApart(block, index - 1, least_distance);
}

void SplitBlocksByAlignment(std::vector<TextBoxBlock>& blocks, ParagraphSigns signs) {
  if (signs == ParagraphSigns::StartOrEnd) SplitIntoCells(blocks);
  std::vector<TextBoxBlock> pieces;
  for (TextBoxBlock& block : blocks) {
    if (block.lines.empty()) continue;
    const LineAlignments found = DetectLineAlignment(block);
    if (found.uniform) {
      block.SetAlignment(*found.uniform);
      SplitIntoParagraphs(block, signs, pieces);
    } else {
      for (TextBoxBlock& run : SplitBlockByKinds(block, found.kinds)) {
        run.SetAlignment(run.alignment);
        SplitIntoParagraphs(run, signs, pieces);
      }
    }
  }
  if (signs == ParagraphSigns::StartOrEnd) {
    AlignNumbers(pieces);
    AlignEvenLines(pieces);
    pdf::JoinDropCaps(pieces);
    JoinBullets(pieces);
  }
  for (TextBoxBlock& piece : pieces) piece.SetAlignment(piece.alignment);
  blocks = std::move(pieces);
}
