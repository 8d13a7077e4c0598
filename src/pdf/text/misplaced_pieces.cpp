#include "pdf/text/misplaced_pieces.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <iterator>
#include <limits>
#include <span>
#include <vector>

#include "base/text/bidi_runs.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"
#include "pdf/text/line_pieces.h"
#include "pdf/text/merge/merge_geometry.h"

namespace pdf {

namespace {

constexpr size_t kMostPieces = 3000;  // every two of them are compared

struct Piece {
  size_t number = 0;  // in drawing order
  CJXQ_FloatRect box;
  bool is_upright = false;
  bool is_leftward = false;
  int figure = 0;  // counted from 1; 0 for text of the page itself
};

bool IsLeftward(const LinePiece& piece) {
  return std::ranges::any_of(piece.texts, [](const PlacedText& text) {
    return std::ranges::any_of(text.object->GetUnicodeText(), [](char16_t unit) {
      return base::DirectionOf(unit) == base::BidiDirection::RightToLeft;
    });
  });
}

// Without the blanks at its ends, which may reach into other columns. Empty where nothing is left.
CJXQ_FloatRect BoxOfLetters(const PlacedText& text) {
  const std::span<const TextItem> items = text.object->GetItems();
  const CJXQPDF_Font& font = *text.object->GetFont();
  const auto is_letter = [&](const TextItem& item) {
    return !item.IsKerning() && font.UnicodeFromCharCode(item.code) != u" ";
  };
  const auto first = std::ranges::find_if(items, is_letter);
  if (first == items.end()) return {};
  const auto last = std::find_if(items.rbegin(), items.rend(), is_letter);
  CJXQ_FloatRect box = text.Box();
  if (!IsUpright(text)) return box;
  const CJXQ_Matrix to_page = text.ToPage();
  box.left = std::max(box.left, to_page.Transform({first->position, 0}).x);
  const float end = last->position + text.object->GetCharAdvance(last->code);
  box.right = std::min(box.right, to_page.Transform({end, 0}).x);
  return box;
}

// A line may have been cut where its font changes. Blanks stay with what was painted before them.
std::vector<LinePiece> JoinTouching(std::vector<LinePiece> pieces) {
  std::vector<LinePiece> lines;
  for (LinePiece& piece : pieces) {
    piece.box = {};
    for (const PlacedText& text : piece.texts) piece.box.UnionNonEmpty(BoxOfLetters(text));
    const auto touches = [&](const CJXQ_FloatRect& last) {
      const float height = std::min(last.Height(), piece.box.Height());
      return ShareRow(last, piece.box) && std::abs(piece.box.left - last.right) < height;
    };
    if (lines.empty() || !(piece.box.IsEmpty() || touches(lines.back().box))) {
      lines.push_back(std::move(piece));
      continue;
    }
    lines.back().box.UnionNonEmpty(piece.box);
    std::ranges::move(piece.texts, std::back_inserter(lines.back().texts));
  }
  return lines;
}

float MiddleOf(const CJXQ_FloatRect& box) { return (box.bottom + box.top) / 2; }

bool StandsAbove(const Piece& a, const Piece& b) {
  return MiddleOf(a.box) > b.box.top && MiddleOf(b.box) < a.box.bottom;
}

bool ShareWidth(const Piece& a, const Piece& b) {
  constexpr float kLeastOverlap = 0.25f;  // of the narrower one
  return a.is_upright && b.is_upright && a.box.HorizontalOverlapAtLeast(b.box, kLeastOverlap);
}

bool IsNextInColumn(const Piece& a, const Piece& b) { return ShareWidth(a, b) && StandsAbove(a, b); }

// What speaks for a place in the order: that a piece comes behind what stands above it in its own column,
// then that it does not part the text of another, then that the page is read row by row.
constexpr int64_t kAcrossColumns = 1;
constexpr int64_t kBetweenLines = kAcrossColumns * kMostPieces * kMostPieces;
constexpr int64_t kInOneColumn = 4 * kBetweenLines;

int64_t WeightOfOrder(const Piece& first, const Piece& second) {
  if (!first.is_upright || !second.is_upright) return 0;
  if (StandsAbove(first, second)) return ShareWidth(first, second) ? kInOneColumn : kAcrossColumns;
  if (StandsAbove(second, first)) return 0;
  const bool is_leftward = first.is_leftward || second.is_leftward;
  const bool comes_first =
      is_leftward ? first.box.left >= second.box.right : first.box.right <= second.box.left;
  return comes_first ? kAcrossColumns : 0;
}

// Charts and plans are often forms of their own, with no other text in their place. Their labels have no
// order that is worth more than that in which they were painted.
void FindFigures(std::span<const LinePiece> lines, std::vector<Piece>& pieces) {
  constexpr float kLargestShare = 0.5f;  // of the pieces: a form may hold the whole page
  struct Form {
    CJXQ_Matrix matrix;
    CJXQ_FloatRect box = {};
    size_t pieces = 0;
  };
  std::vector<Form> forms;
  for (size_t i = 0; i < lines.size(); ++i) {
    const CJXQ_Matrix& matrix = lines[i].texts[0].form_matrix;
    if (matrix == CJXQ_Matrix()) continue;
    auto form = std::ranges::find(forms, matrix, &Form::matrix);
    if (form == forms.end()) form = forms.insert(form, {.matrix = matrix});
    form->box.UnionNonEmpty(pieces[i].box);
    ++form->pieces;
    pieces[i].figure = static_cast<int>(form - forms.begin()) + 1;
  }
  std::vector<bool> is_figure(forms.size() + 1);
  for (size_t i = 0; i < forms.size(); ++i) {
    const auto is_foreign = [&](const Piece& piece) {
      return piece.figure != static_cast<int>(i) + 1 && forms[i].box.Overlaps(piece.box);
    };
    is_figure[i + 1] =
        static_cast<float>(forms[i].pieces) < kLargestShare * static_cast<float>(pieces.size()) &&
        std::ranges::none_of(pieces, is_foreign);
  }
  for (Piece& piece : pieces) {
    if (!is_figure[piece.figure]) piece.figure = 0;
  }
}

// Pieces that were painted one after the other, and are a row or the lines of a paragraph.
using Block = std::vector<Piece>;

std::vector<Block> FindBlocks(std::span<const Piece> pieces) {
  constexpr float kGreatestGap = 1;  // between the lines, of the lower one's height
  std::vector<Block> blocks;
  for (const Piece& piece : pieces) {
    const auto goes_on = [&](const Piece& last) {
      if (last.figure != 0 || piece.figure != 0) return last.figure == piece.figure;
      if (!last.is_upright || !piece.is_upright) return false;
      if (ShareRow(last.box, piece.box)) return HorizontalGap(last.box, piece.box) >= 0;
      const float height = std::min(last.box.Height(), piece.box.Height());
      return IsNextInColumn(last, piece) && last.box.bottom - piece.box.top < kGreatestGap * height;
    };
    if (blocks.empty() || !goes_on(blocks.back().back())) blocks.emplace_back();
    blocks.back().push_back(piece);
  }
  return blocks;
}

// Whether both belong to one column, be it of a text or a table, and the second is further down.
bool GoesOn(const Block& first, const Block& second) {
  const auto as_one = [](const Block& block) {
    Piece all = block.front();
    for (const Piece& piece : block) all.box.UnionNonEmpty(piece.box);
    return all;
  };
  return IsNextInColumn(as_one(first), as_one(second));
}

// Whether a piece of the later one stands above one of the earlier, and shares its width.
bool AreInConflict(const Block& earlier, const Block& later) {
  return std::ranges::any_of(earlier, [&](const Piece& below) {
    return std::ranges::any_of(later, [&](const Piece& above) { return IsNextInColumn(above, below); });
  });
}

// Takes out as few pieces as it can, so that no block that stays is in conflict with another.
std::vector<Block> TakeMisplaced(std::vector<Block>& blocks) {
  std::vector<std::vector<uint32_t>> conflicts(blocks.size());
  std::vector<double> counts(blocks.size());  // of the pieces in their way, for each of their own
  const auto share_of = [&](size_t other, size_t own) {
    return static_cast<double>(blocks[other].size()) / static_cast<double>(blocks[own].size());
  };
  for (uint32_t later = 1; later < blocks.size(); ++later) {
    for (uint32_t earlier = 0; earlier < later; ++earlier) {
      if (!AreInConflict(blocks[earlier], blocks[later])) continue;
      conflicts[earlier].push_back(later);
      conflicts[later].push_back(earlier);
      counts[earlier] += share_of(later, earlier);
      counts[later] += share_of(earlier, later);
    }
  }

  std::vector<bool> is_taken(blocks.size());
  while (true) {
    // Of two that are as good, the one painted later.
    const auto worst = std::max_element(counts.rbegin(), counts.rend());
    if (*worst <= 0) break;
    const size_t number = counts.rend() - worst - 1;
    is_taken[number] = true;
    counts[number] = 0;
    for (const uint32_t other : conflicts[number]) {
      if (is_taken[other]) continue;
      const auto is_in_its_way = [&](uint32_t third) { return !is_taken[third]; };
      const bool is_free = std::ranges::none_of(conflicts[other], is_in_its_way);
      counts[other] = is_free ? 0 : counts[other] - share_of(number, other);
    }
  }
  std::vector<Block> taken, kept;
  for (size_t i = 0; i < blocks.size(); ++i) (is_taken[i] ? taken : kept).push_back(std::move(blocks[i]));
  blocks = std::move(kept);
  return taken;
}

// Blocks that were painted one below the other, with nothing else between them, stay together.
std::vector<Block> JoinColumns(std::span<const Block> taken, std::span<const Block> kept) {
  std::vector<Block> joined;
  for (const Block& block : taken) {
    const auto stands_between = [&](const Block& other) {
      return GoesOn(joined.back(), other) && GoesOn(other, block);
    };
    const bool goes_on = !joined.empty() && joined.back().back().number + 1 == block.front().number &&
                         GoesOn(joined.back(), block) && std::ranges::none_of(kept, stands_between);
    if (!goes_on) joined.emplace_back();
    std::ranges::copy(block, std::back_inserter(joined.back()));
  }
  return joined;
}

// Whether a good part of the page stands above the block and begins before it, and would yet be read after
// it.
bool ComesBeforeItsTurn(const Block& block, std::span<const Block> blocks, size_t place) {
  constexpr int kFewest = 15;  // pieces; a title may stand below some words
  const Piece& first = block.front();
  int before = 0, behind = 0;
  for (size_t i = 0; i < blocks.size(); ++i) {
    const auto above = std::ranges::count_if(blocks[i], [&](const Piece& piece) {
      if (!piece.is_upright || !first.is_upright || !StandsAbove(piece, first)) return false;
      return piece.is_leftward ? piece.box.right > first.box.right : piece.box.left < first.box.left;
    });
    (i < place ? before : behind) += static_cast<int>(above);
  }
  return behind > kFewest && behind > before;
}

size_t PlaceAsPainted(const Block& block, std::span<const Block> blocks) {
  size_t place = 0, last = 0;
  for (size_t i = 0; i < blocks.size(); ++i) {
    const size_t number = blocks[i].back().number;
    if (number > block.front().number || number < last) continue;
    last = number;
    place = i + 1;
  }
  return place;
}

void PutBack(Block block, std::vector<Block>& blocks) {
  int64_t balance = 0, best = std::numeric_limits<int64_t>::min();
  size_t place = 0;
  for (size_t i = 0; i <= blocks.size(); ++i) {
    const bool parts_text = i > 0 && i < blocks.size() && GoesOn(blocks[i - 1], blocks[i]) &&
                            !GoesOn(blocks[i - 1], block) && !GoesOn(block, blocks[i]);
    const int64_t value = balance - (parts_text ? kBetweenLines : 0);
    if (value > best) {
      best = value;
      place = i;
    }
    if (i == blocks.size()) break;
    for (const Piece& other : blocks[i]) {
      for (const Piece& piece : block) balance += WeightOfOrder(other, piece) - WeightOfOrder(piece, other);
    }
  }
  if (ComesBeforeItsTurn(block, blocks, place)) place = PlaceAsPainted(block, blocks);
  blocks.insert(blocks.begin() + static_cast<ptrdiff_t>(place), std::move(block));
}

}  // namespace

void PutMisplacedPiecesBack(OrderedTexts& texts) {
  std::vector<LinePiece> lines = JoinTouching(CutIntoPieces(texts));
  if (lines.size() < 2 || lines.size() > kMostPieces) return;
  std::vector<Piece> pieces;
  for (const LinePiece& line : lines) {
    const bool is_upright = !line.box.IsEmpty() && std::ranges::all_of(line.texts, IsUpright);
    pieces.push_back({pieces.size(), line.box, is_upright, IsLeftward(line)});
  }
  FindFigures(lines, pieces);
  std::vector<Block> blocks = FindBlocks(pieces);
  std::vector<Block> misplaced = TakeMisplaced(blocks);
  if (misplaced.empty()) return;
  misplaced = JoinColumns(misplaced, blocks);
  std::ranges::stable_sort(misplaced, std::greater(),
                           [](const Block& block) { return block.front().box.top; });
  for (Block& block : misplaced) PutBack(std::move(block), blocks);

  std::vector<LinePiece> ordered;
  for (const Block& block : blocks) {
    for (const Piece& piece : block) ordered.push_back(std::move(lines[piece.number]));
  }
  SetOrder(texts, std::move(ordered));
}

}  // namespace pdf
