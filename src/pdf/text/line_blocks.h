#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "pdf/text/line_pieces.h"

namespace pdf {

constexpr size_t kManyLines = 10;  // of columns that stay whole, also if the right one was painted first

// Pieces that were painted one after the other, and are a row or the lines of a paragraph.
struct LineBlock {
  size_t number = 0;  // in drawing order
  CJXQ_FloatRect box = {};
  int64_t lines = 0;  // numbers and single words do not count
  // Also those that follow and have no place of their own, such as blanks.
  std::vector<LinePiece> pieces = {};
};

// A line may have been cut where its font changes or signs overlap, and its end may come some lines later.
// Blanks stay with what was painted before them.
std::vector<LinePiece> JoinTouching(std::vector<LinePiece> pieces);

// A piece goes on with the block before it if it may and stands right behind or below that.
std::vector<LineBlock> FindBlocks(std::vector<LinePiece> pieces, const std::vector<bool>& may_go_on);

bool ShareWidth(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b);

}  // namespace pdf
