#include "pdf/text/page_cuts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <limits>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "base/axis.h"
#include "base/text/bidi_runs.h"
#include "base/work_limits.h"
#include "pdf/page/text_object.h"
#include "pdf/text/jumbled_columns.h"
#include "pdf/text/line_blocks.h"
#include "pdf/text/line_pieces.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/sentences.h"

namespace pdf {

namespace {

constexpr size_t kMostPieces = 3000;
constexpr int64_t kMostLooks = 100'000'000;  // at two blocks; what is not cut by then is read as painted

bool IsLeftward(const LinePiece& piece) {
  return std::ranges::any_of(piece.texts, [](const PlacedText& text) {
    return std::ranges::any_of(text.object->GetUnicodeText(), [](char16_t unit) {
      return base::DirectionOf(unit) == base::BidiDirection::RightToLeft;
    });
  });
}

// Cuts a page into parts that are read one after the other, and each of them again.
class PageCuts {
 public:
  explicit PageCuts(bool is_from_right)
      : from_sides_{base::Side::Top, is_from_right ? base::Side::Right : base::Side::Left} {}

  std::vector<LinePiece> Read(std::vector<LinePiece> pieces) {
    ReadBlocks(std::move(pieces));
    return std::move(read_);
  }

 private:
  // The best cuts from one side on.
  struct Cuts {
    std::pair<float, float> Rank() const { return {cost, -gap}; }

    std::span<LineBlock* const> First() const { return std::span(order).first(places[0]); }
    std::span<LineBlock* const> Rest() const { return std::span(order).subspan(places[0]); }

    base::Side from = {};
    std::vector<LineBlock*> order = {};
    std::vector<size_t> places = {};  // one, or all that change nothing
    float cost = std::numeric_limits<float>::infinity(), gap = 0;
    std::optional<float> early_foot = {};  // the top of one that was painted before other texts
  };

  void ReadBlocks(std::vector<LinePiece> pieces) {
    const std::vector<bool> may_go_on(pieces.size(), true);
    ReadBlocks(FindBlocks(std::move(pieces), may_go_on), /*have_joined_lines=*/true);
  }

  void ReadBlocks(std::vector<LineBlock> blocks, bool have_joined_lines) {
    std::vector<LineBlock*> part;
    for (LineBlock& block : blocks) part.push_back(&block);
    ReadPart(part, have_joined_lines);
  }

  // Blocks that reach around each other, or belong to several rows, may be cut between their lines. Sentences
  // stay whole, unless words of them were painted apart.
  void ReadLines(std::span<LineBlock* const> part) {
    std::vector<const LineBlock*> running;
    std::ranges::copy_if(part, std::back_inserter(running),
                         [](const LineBlock* block) { return IsRunningText(block->pieces); });
    const auto is_torn = [&](const LineBlock* block) {
      return std::ranges::any_of(part, [&](const LineBlock* other) {
        return other != block && HoldsWordsOf(other->pieces, block->pieces);
      });
    };
    if (std::ranges::any_of(running, is_torn)) running.clear();
    std::vector<LinePiece> pieces;
    std::vector<bool> may_go_on;
    for (LineBlock* const block : part) {
      const bool is_running = std::ranges::find(running, block) != running.end();
      for (size_t i = 0; i < block->pieces.size(); ++i)
        may_go_on.push_back(is_running && i > 0 && MayGoOnBelow(block->pieces[i - 1]));
      std::ranges::move(block->pieces, std::back_inserter(pieces));
    }
    ReadBlocks(FindBlocks(std::move(pieces), may_go_on), /*have_joined_lines=*/false);
  }

  void ReadPart(std::span<LineBlock*> part, bool has_joined_lines) {
    std::ranges::sort(part, {}, &LineBlock::number);
    Cuts best = FindCuts(part, base::Side::Top);
    if (Cuts columns = FindCuts(part, from_sides_[1], has_joined_lines); columns.Rank() < best.Rank()) {
      if (!PartsLabelsFromValues(columns)) {
        best = std::move(columns);
      } else if (best.places.empty()) {
        if (has_joined_lines) return ReadLines(part);
        best = std::move(columns);
      }
    }
    is_whole_page_ = false;
    if ((best.cost > 0 || best.early_foot) && ReadJumbledColumns(part)) {
      const auto is_above_foot = [&](const LinePiece& piece) {
        return piece.box.IsEmpty() || BodyOf(piece.box).bottom >= *best.early_foot;
      };
      if (best.early_foot) std::ranges::stable_partition(read_, is_above_foot);
      return;
    }
    if (best.places.empty() || (has_joined_lines && PartsLabelsFromRows(best))) {
      if (part.size() > 1 && has_joined_lines) return ReadLines(part);
      for (LineBlock* const block : part) std::ranges::move(block->pieces, std::back_inserter(read_));
      return;
    }
    std::ranges::copy(best.order, part.begin());
    best.places.push_back(part.size());
    std::vector<std::span<LineBlock*>> parts;
    size_t begin = 0;
    for (const size_t end : best.places)
      parts.push_back(part.subspan(std::exchange(begin, end), end - begin));
    if (best.from == base::Side::Top && best.cost == 0 && has_joined_lines) return ReadRows(parts);
    for (const std::span<LineBlock*> next : parts) ReadPart(next, has_joined_lines);
  }

  // A column's blank lines are free cuts where nothing stands beside them. Columns side by side take in what
  // goes on above and below them first, so that each is read whole.
  void ReadRows(std::span<const std::span<LineBlock*>> rows) {
    size_t next = 0;
    for (size_t i = 0; i < rows.size(); ++i) {
      const auto [first, last] = FindRestOfColumns(rows, next, i);
      if (first == last) continue;
      const Cuts columns = FindCuts({rows[first].begin(), rows[last].end()}, from_sides_[1]);
      if (columns.places.empty() || !PartsColumnsOfLines(columns)) continue;
      for (; next < first; ++next) ReadPart(rows[next], /*has_joined_lines=*/true);
      ReadColumns(columns);
      i = last;
      next = last + 1;
    }
    for (; next < rows.size(); ++next) ReadPart(rows[next], /*has_joined_lines=*/true);
  }

  // Returns the first and the last of the rows, from `least` on, that hold lines of the columns in row `i`.
  std::pair<size_t, size_t> FindRestOfColumns(std::span<const std::span<LineBlock*>> rows, size_t least,
                                              size_t i) {
    if (rows[i].size() < 2 || FindCuts(rows[i], base::Side::Top).cost == 0) return {i, i};
    const Cuts columns = FindCuts(rows[i], from_sides_[1]);
    if (columns.places.empty()) return {i, i};
    const auto goes_on = [&](size_t row, size_t next) {
      return GoesOn(columns.First(), columns.Rest(), rows[row], rows[next]) ||
             GoesOn(columns.Rest(), columns.First(), rows[row], rows[next]);
    };
    size_t first = i, last = i;
    while (first > least && goes_on(first, first - 1)) --first;
    while (last + 1 < rows.size() && goes_on(last, last + 1)) ++last;
    // A single line may be a running head, or a heading.
    const auto has_lines = [&](size_t begin, size_t end) {
      int64_t lines = 0;
      for (size_t row = begin; row < end; ++row) lines += CountLines(rows[row]);
      return lines > 1;
    };
    return {has_lines(first, i) ? first : i, has_lines(i + 1, last + 1) ? last : i};
  }

  // Returns whether the next row, above or below, is more of a column, with no more than a blank line
  // between.
  static bool GoesOn(std::span<const LineBlock* const> column, std::span<const LineBlock* const> other,
                     std::span<const LineBlock* const> row, std::span<const LineBlock* const> next) {
    constexpr float kWidestGap = 3;  // in font sizes
    const CJXQ_FloatRect box = BoxOf(next);
    if (!ShareWidth(box, BoxOf(column)) || HorizontalGap(box, BoxOf(other)) <= 0) return false;
    return std::ranges::any_of(row, [&](const LineBlock* block) {
      const bool is_below = block->box.top > box.top;
      const LinePiece& line = is_below ? block->pieces.back() : block->pieces.front();
      const LinePiece& next_line = is_below ? next.front()->pieces.front() : next.back()->pieces.back();
      const float gap = is_below ? block->box.bottom - box.top : box.bottom - block->box.top;
      return ShareWidth(block->box, box) && line.FontSize() == next_line.FontSize() &&
             gap < kWidestGap * line.FontSize();
    });
  }

  // Rows, and the labels of charts, are no columns.
  bool PartsColumnsOfLines(const Cuts& cuts) {
    constexpr float kFewestLines = 0.7f, kMostAligned = 0.35f;  // of the texts
    constexpr float kSameBaseline = 0.1f;                       // in font sizes
    const auto is_column = [&](std::span<const LineBlock* const> blocks,
                               std::span<const LineBlock* const> others) {
      int64_t texts = 0, lines = 0, aligned = 0;
      for (const LineBlock* const block : blocks) {
        lines += block->lines;
        for (const LinePiece& line : block->pieces) {
          texts += !line.box.IsEmpty();
          aligned += FindBeside(line, others, kSameBaseline) != nullptr;
        }
      }
      const auto all = static_cast<float>(texts);
      return static_cast<float>(lines) >= kFewestLines * all &&
             static_cast<float>(aligned) <= kMostAligned * all;
    };
    return is_column(cuts.First(), cuts.Rest()) && is_column(cuts.Rest(), cuts.First());
  }

  // One after the other, or as painted if that turned most of it.
  void ReadColumns(Cuts columns) {
    constexpr float kMostTurned = 0.5f;
    const std::span<LineBlock*> blocks(columns.order);
    if (columns.cost < kMostTurned) {
      ReadPart(blocks.first(columns.places[0]), /*has_joined_lines=*/true);
      ReadPart(blocks.subspan(columns.places[0]), /*has_joined_lines=*/true);
      return;
    }
    std::ranges::sort(blocks, {}, &LineBlock::number);
    for (LineBlock* const block : blocks) std::ranges::move(block->pieces, std::back_inserter(read_));
  }

  // In a form, what was filled in may have been painted after all labels, such as "Name:".
  bool PartsLabelsFromValues(const Cuts& cuts) {
    constexpr float kSameBaseline = 0.3f;  // in font sizes
    std::vector<const LineBlock*> values;  // a paragraph beside the labels is none
    std::ranges::copy_if(cuts.Rest(), std::back_inserter(values),
                         [](const LineBlock* block) { return !IsRunningText(block->pieces); });
    int lines = 0, labels = 0;
    for (const LineBlock* const block : cuts.First()) {
      for (const LinePiece& line : block->pieces) {
        if (line.box.IsEmpty()) continue;
        ++lines;
        if (!EndsWithColon(line)) continue;
        const LinePiece* const value = FindBeside(line, values, kSameBaseline);
        labels += value && !EndsWithColon(*value);
      }
    }
    return labels > 1 && 2 * labels >= lines;
  }

  // Returns a text with the same baseline, or null. The distance that is allowed is in font sizes.
  const LinePiece* FindBeside(const LinePiece& line, std::span<const LineBlock* const> blocks,
                              float distance) {
    if (line.box.IsEmpty()) return nullptr;
    for (const LineBlock* const block : blocks) {
      if (!looks_.Spend(std::ssize(block->pieces))) return nullptr;
      const auto text = std::ranges::find_if(block->pieces, [&](const LinePiece& piece) {
        return !piece.box.IsEmpty() &&
               std::abs(line.Baseline() - piece.Baseline()) < distance * line.FontSize();
      });
      if (text != block->pieces.end()) return &*text;
    }
    return nullptr;
  }

  // Labels that were painted after the values in their rows may look like a column that is read first.
  bool PartsLabelsFromRows(const Cuts& cuts) const {
    constexpr float kLeastCost = 0.8f;
    if (cuts.cost < kLeastCost || from_sides_[1] == base::Side::Right) return false;
    return StandBesideValues(cuts.First(), cuts.Rest()) || StandBesideValues(cuts.Rest(), cuts.First());
  }

  static bool HasWideGaps(const LineBlock& row) {
    constexpr float kMostDense = 0.8f;  // words are nearer to each other
    float width = 0;
    for (const LinePiece& piece : row.pieces) {
      for (const PlacedText& text : piece.texts) width += text.Box().Width();
    }
    return width < kMostDense * row.box.Width();
  }

  // Whether most lines have a short text or several beside them that were painted by themselves.
  static bool StandBesideValues(std::span<const LineBlock* const> blocks,
                                std::span<const LineBlock* const> others) {
    constexpr float kSameBaseline = 0.3f, kOneRow = 1.5f;  // in font sizes, and in heights
    int lines = 0, in_rows = 0;
    for (const LineBlock* const block : blocks) {
      for (const LinePiece& line : block->pieces) {
        if (line.box.IsEmpty()) continue;
        ++lines;
        in_rows += std::ranges::any_of(others, [&](const LineBlock* other) {
          const LinePiece& value = other->pieces[0];
          return (other->lines == 0 || HasWideGaps(*other)) &&
                 other->box.Height() < kOneRow * value.box.Height() &&
                 std::abs(line.Baseline() - value.Baseline()) < kSameBaseline * value.FontSize();
        });
      }
    }
    return lines > 1 && 5 * in_rows >= 3 * lines;
  }

  bool ReadJumbledColumns(std::span<LineBlock* const> part) {
    std::vector<LinePiece*> pieces;
    for (LineBlock* const block : part) {
      for (LinePiece& piece : block->pieces) pieces.push_back(&piece);
    }
    const std::vector<ColumnPart> places = FindJumbledColumns(pieces, looks_);
    if (places.empty()) return false;
    std::array<std::vector<LinePiece>, 4> parts;
    for (size_t i = 0; i < pieces.size(); ++i)
      parts[static_cast<size_t>(places[i])].push_back(std::move(*pieces[i]));
    if (from_sides_[1] == base::Side::Right) std::swap(parts[1], parts[2]);
    for (std::vector<LinePiece>& read : parts) ReadBlocks(std::move(read));
    return true;
  }

  static CJXQ_FloatRect BoxOf(std::span<const LineBlock* const> blocks) {
    CJXQ_FloatRect box;
    for (const LineBlock* const block : blocks) box.UnionNonEmpty(block->box);
    return box;
  }

  static int64_t CountLines(std::span<const LineBlock* const> blocks) {
    int64_t lines = 0;
    for (const LineBlock* const block : blocks) lines += block->lines;
    return lines;
  }

  static float Along(const CJXQ_FloatRect& box, base::Side from, base::Side edge) {
    return from == base::Side::Left ? EdgeOf(box, edge) : -EdgeOf(box, edge);
  }

  static constexpr float kBetweenColumns = 0.2f;

  // What lies between two cuts, and the gap before it.
  struct Band {
    CJXQ_FloatRect box = {};
    float gap = 0;
  };

  // A row far below all others is read last, whenever it was painted. If the row above it begins or ends at
  // the same place, and is as far from what comes before that, both are rows of a roomy table.
  static bool IsFoot(std::span<const LineBlock* const> lowest, float gap, const Band& above) {
    constexpr float kLeastGap = 2, kGreatestHeight = 1.5f;  // in heights of its text
    constexpr float kSameGap = 0.25f;
    constexpr size_t kMostPieces = 4;
    CJXQ_FloatRect box;
    float height = 0;
    size_t pieces = 0;
    for (const LineBlock* const block : lowest) {
      pieces += block->pieces.size();
      if (pieces > kMostPieces) return false;
      for (const LinePiece& piece : block->pieces) {
        box.UnionNonEmpty(piece.box);
        height = std::max(height, piece.box.Height());
      }
    }
    const float inset = std::min(std::abs(box.left - above.box.left), std::abs(box.right - above.box.right));
    const bool is_next_row = above.box.Height() < kGreatestHeight * height && inset < height / 2 &&
                             std::abs(gap - above.gap) < kSameGap * gap;
    return gap > kLeastGap * height && box.Height() < kGreatestHeight * height && !is_next_row;
  }

  // A single text far above columns that begin side by side, and no larger than they, is read first. It may
  // stand above the right one only, and have been painted after that. If the next row is as far below, both
  // are rows of a roomy table.
  static bool IsRunningHead(std::span<const LineBlock* const> order, float gap) {
    constexpr float kLeastGap = 2, kSameTop = 1;  // in heights of its text
    constexpr float kSameGap = 0.25f;
    constexpr int64_t kFewestLines = 2;
    if (order.size() < 3 || order[0]->pieces.size() > 1 || order[1]->lines < kFewestLines ||
        order[2]->lines < kFewestLines)
      return false;
    const LinePiece& head = order[0]->pieces[0];
    const CJXQ_FloatRect& below = order[1]->box;
    const auto next_row = std::ranges::find_if(
        order.subspan(2), [&](const LineBlock* block) { return block->box.top < below.bottom; });
    const bool is_row =
        next_row != order.end() && std::abs(gap - (below.bottom - (*next_row)->box.top)) < kSameGap * gap;
    return gap > kLeastGap * head.box.Height() && head.FontSize() <= order[1]->pieces[0].FontSize() &&
           below.top - order[2]->box.top < kSameTop * head.box.Height() && !is_row;
  }

  // Returns whether all behind the cut was painted before all that it is parted from, and both can be read by
  // themselves: a payment slip, the columns at the foot of a letter, or the right one of two columns.
  bool PartsEarlyPart(const Cuts& cuts) {
    constexpr float kLeastGap = 3;  // below what stands above it, in font sizes
    constexpr int64_t kFewestLines = 4;
    const auto first = cuts.First(), rest = cuts.Rest();
    if (std::ranges::max(rest, {}, &LineBlock::number)->number >
            std::ranges::min(first, {}, &LineBlock::number)->number ||
        std::min(CountLines(first), CountLines(rest)) < kFewestLines)
      return false;
    if (cuts.from != base::Side::Top)  // a box that stands above the text is read where it was painted
      return ShareRow(BoxOf(first), BoxOf(rest)) && PartsColumnsOfLines(cuts);
    return cuts.gap > kLeastGap * rest[0]->pieces[0].FontSize() && ShareWidth(BoxOf(first), BoxOf(rest));
  }

  // What a cut costs is the share of the pairs of pieces on both sides that are read in another order than
  // they were painted in, though none of the two stands above the other.
  Cuts FindCuts(std::span<LineBlock* const> part, base::Side from, bool has_joined_lines = true) {
    constexpr float kWithinWord = 0.1f;  // in font sizes: single texts may be parts of a word
    const float least_gap = has_joined_lines ? 0 : kWithinWord;
    std::vector<LineBlock*> order(part.begin(), part.end());
    const auto start_of = [&](const LineBlock* block) { return Along(block->box, from, from); };
    std::ranges::stable_sort(order, {}, start_of);
    Cuts cuts{.from = from};
    size_t widest = 0;  // the place of the widest gap
    float widest_gap = 0;
    int64_t all = 0, before = 0, all_lines = 0, lines_before = 0, turned = 0;
    for (const LineBlock* const block : order) {
      all += std::ssize(block->pieces);
      all_lines += block->lines;
    }
    float end = -std::numeric_limits<float>::infinity();
    Band band;
    for (size_t i = 0; i + 1 < order.size() && looks_.Spend(std::ssize(order)); ++i) {
      const LineBlock& block = *order[i];
      before += std::ssize(block.pieces);
      lines_before += block.lines;
      for (size_t k = 0; k < order.size(); ++k) {
        const LineBlock& other = *order[k];
        const bool was_turned = k < i && other.number > block.number,
                   is_turned = k > i && other.number < block.number;
        if (was_turned == is_turned || ShareWidth(block.box, other.box)) continue;
        turned += (is_turned ? 1 : -1) * std::ssize(block.pieces) * std::ssize(other.pieces);
      }
      end = std::max(end, Along(block.box, from, Opposite(from)));
      band.box.UnionNonEmpty(block.box);
      float gap = start_of(order[i + 1]) - end;
      if (gap < least_gap * order[i + 1]->pieces[0].FontSize()) continue;
      if (gap > widest_gap) {
        widest_gap = gap;
        widest = i + 1;
      }
      const Band above = std::exchange(band, {.gap = gap});
      float cost = static_cast<float>(turned) / static_cast<float>(before * (all - before));
      if (from != base::Side::Top &&
          std::min(lines_before, all_lines - lines_before) >= static_cast<int64_t>(kManyLines))
        cost = kBetweenColumns * std::min(cost, 1 - cost);
      const bool is_early_foot = is_whole_page_ && cost > 0 && from == base::Side::Top &&
                                 IsFoot(std::span(order).subspan(i + 1), gap, above);
      if (is_early_foot) cost = 0;
      if (i == 0 && is_whole_page_ && cost > 0 && from == base::Side::Top && IsRunningHead(order, gap)) {
        cost = 0;
        gap = std::numeric_limits<float>::infinity();  // before any cut between columns
      }
      const bool is_best = std::pair(cost, -gap) < cuts.Rank();
      if (is_best) {
        if (cuts.cost > 0) cuts.places.clear();
        cuts.cost = cost;
        cuts.gap = gap;
        cuts.early_foot = is_early_foot ? std::optional(order[i + 1]->box.top) : std::nullopt;
      }
      if (is_best || cost == 0) cuts.places.push_back(i + 1);
    }
    cuts.order = std::move(order);
    if (cuts.cost == 0 || widest == 0) return cuts;
    Cuts early{.from = from, .order = cuts.order, .places = {widest}, .cost = 0, .gap = widest_gap};
    return PartsEarlyPart(early) ? early : cuts;
  }

  const std::array<base::Side, 2> from_sides_;
  base::WorkBudget looks_{kMostLooks};
  std::vector<LinePiece> read_;
  bool is_whole_page_ = true;  // until it is cut
};

bool IsFromRight(std::span<const LinePiece> pieces) {
  float all = 0, leftward = 0;
  for (const LinePiece& piece : pieces) {
    all += piece.box.Width();
    if (IsLeftward(piece)) leftward += piece.box.Width();
  }
  return 2 * leftward > all;
}

}  // namespace

void ReadPartsInOrder(OrderedTexts& texts) {
  std::vector<LinePiece> pieces = JoinTouching(CutIntoPieces(texts));
  if (pieces.size() > kMostPieces) return;
  PageCuts cuts(IsFromRight(pieces));
  SetOrder(texts, cuts.Read(std::move(pieces)));
}

}  // namespace pdf
