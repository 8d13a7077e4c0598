#include "pdf/text/jumbled_columns.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <functional>
#include <limits>

#include "base/text/unicode_classes.h"
#include "base/work_limits.h"
#include "pdf/page/text_object.h"
#include "pdf/text/line_pieces.h"

namespace pdf {

namespace {

constexpr float kShortestLine = 4;  // in font sizes: numbers and single words do not count
constexpr int64_t kFewestLines = 10;
constexpr int64_t kMostUneven = 3;     // the longer column to the shorter one, in pieces
constexpr float kLeastGutter = 0.5f;   // in font sizes
constexpr float kSameBaseline = 0.1f;  // in font sizes

struct Line {
  CJXQ_FloatRect body;
  float baseline, font_size;
  size_t number;  // as painted
  bool is_long;
};

struct Gutter {
  bool IsLeft(const Line& line) const { return line.body.right <= x; }

  float x = 0;
  size_t first = 0, end = 0;  // the lines from the top that it parts
  int64_t height = 0;         // of the shorter column, in pieces
};

std::vector<Line> LinesFromTheTop(std::span<const LinePiece* const> pieces) {
  std::vector<Line> lines;
  for (size_t i = 0; i < pieces.size(); ++i) {
    const LinePiece& piece = *pieces[i];
    if (piece.box.IsEmpty() || !std::ranges::all_of(piece.texts, IsUpright)) continue;
    const float font_size = piece.FontSize();
    lines.push_back(
        {BodyOf(piece.box), piece.Baseline(), font_size, i, piece.box.Width() > kShortestLine * font_size});
  }
  std::ranges::stable_sort(lines, std::ranges::greater(), [](const Line& line) { return line.body.top; });
  return lines;
}

// The ones with the most lines on both sides come first.
std::vector<Gutter> FindGutters(std::span<const Line> lines, base::WorkBudget& looks) {
  std::vector<float> ends;
  for (const Line& line : lines) ends.push_back(std::ceil(line.body.right));
  std::ranges::sort(ends);
  ends.erase(std::ranges::unique(ends).begin(), ends.end());

  std::vector<Gutter> gutters;
  for (const float x : ends) {
    if (!looks.Spend(std::ssize(lines))) break;
    Gutter gutter{.x = x};
    std::array<int64_t, 2> all = {}, long_ones = {};  // right, left
    const auto end_at = [&](size_t i) {
      const auto [shorter, longer] = std::ranges::minmax(all);
      gutter.end = i;
      gutter.height = shorter;
      if (std::ranges::min(long_ones) >= kFewestLines && longer <= kMostUneven * shorter)
        gutters.push_back(gutter);
      gutter.first = i + 1;
      all = long_ones = {};
    };
    float limit = std::numeric_limits<float>::infinity();
    for (size_t i = 0; i < lines.size(); ++i) {
      const Line& line = lines[i];
      if (line.body.left < x + kLeastGutter * line.font_size && line.body.right > x) {
        end_at(i);
        limit = line.body.bottom;
      } else if (line.body.top > limit) {
        gutter.first = i + 1;  // beside the line that crosses the gutter
      } else {
        ++all[gutter.IsLeft(line)];
        long_ones[gutter.IsLeft(line)] += line.is_long;
      }
    }
    end_at(lines.size());
  }
  std::ranges::stable_sort(gutters, std::ranges::greater(), &Gutter::height);
  return gutters;
}

bool IsNumber(const LinePiece& piece) {
  CJXQ_WideString units;
  for (const PlacedText& text : piece.texts) units += text.object->GetUnicodeText();
  return std::ranges::any_of(units, IsNumberChar) && std::ranges::none_of(units, [](char16_t unit) {
           return base::MajorClassOf(unit) == base::MajorClass::Letter;
         });
}

// Prices and other figures stand in rows with what they belong to.
bool CutsOffFigures(const Gutter& gutter, std::span<const Line> lines,
                    std::span<const LinePiece* const> pieces) {
  constexpr int64_t kFewestRows = 3;
  const auto has_figure = [&](const Line& left) {
    return gutter.IsLeft(left) && std::ranges::any_of(lines, [&](const Line& right) {
             return !gutter.IsLeft(right) && left.font_size == right.font_size &&
                    std::abs(left.baseline - right.baseline) < kSameBaseline * left.font_size &&
                    IsNumber(*pieces[right.number]);
           });
  };
  return std::ranges::count_if(lines, has_figure) >= kFewestRows;
}

// A long line of the left column does not end the gutter, unless it reaches over to the right one.
bool EndsWithinLeftColumn(const Gutter& gutter, std::span<const Line> lines) {
  constexpr float kNextLine = 1.5f;  // between the baselines of a column, in font sizes
  const auto parted = lines.subspan(gutter.first, gutter.end - gutter.first);
  CJXQ_FloatRect right;
  for (const Line& line : parted) {
    if (!gutter.IsLeft(line)) right.UnionNonEmpty(line.body);
  }
  const auto goes_on = [&](const Line& line) {
    return line.is_long && line.body.right > gutter.x && line.body.right < right.left &&
           std::ranges::any_of(parted, [&](const Line& next) {
             return gutter.IsLeft(next) && next.body.bottom < right.top && next.body.top > right.bottom &&
                    next.font_size == line.font_size &&
                    std::abs(next.baseline - line.baseline) < kNextLine * line.font_size;
           });
  };
  return (gutter.first > 0 && goes_on(lines[gutter.first - 1])) ||
         (gutter.end < lines.size() && goes_on(lines[gutter.end]));
}

bool PartsJumbledColumns(const Gutter& gutter, std::span<const Line> lines) {
  constexpr float kLeastJumble = 0.1f;     // of the pairs of lines on both sides
  constexpr float kBetweenColumns = 0.2f;  // what counts of those that are turned if columns stay whole
  constexpr float kMostAligned = 0.35f;    // of the lines; in tables they have baselines in common
  int64_t pairs = 0, turned_in_rows = 0, turned_in_columns = 0, long_ones = 0, aligned = 0;
  for (const Line& left : lines) {
    if (!gutter.IsLeft(left)) continue;
    bool is_aligned = false;
    for (const Line& right : lines) {
      if (gutter.IsLeft(right)) continue;
      const bool is_right_first = right.number < left.number;
      const bool is_right_higher = right.body.bottom > left.body.top;
      ++pairs;
      turned_in_columns += is_right_first;
      turned_in_rows += is_right_first != is_right_higher;
      is_aligned |=
          right.is_long && std::abs(left.baseline - right.baseline) < kSameBaseline * left.font_size;
    }
    long_ones += left.is_long;
    aligned += left.is_long && is_aligned;
  }
  const auto share = [](int64_t part, int64_t all) {
    return static_cast<float>(part) / static_cast<float>(all);
  };
  const float jumble = share(turned_in_rows, pairs), turned = share(turned_in_columns, pairs);
  // Labels that were painted after their values are no column, unless not one of them came before.
  return jumble >= kLeastJumble && (turned < 0.5f ? kBetweenColumns * turned < jumble : turned == 1) &&
         share(aligned, long_ones) <= kMostAligned;
}

}  // namespace

std::vector<ColumnPart> FindJumbledColumns(std::span<const LinePiece* const> pieces,
                                           base::WorkBudget& looks) {
  constexpr float kAsHigh = 0.95f;  // gutters between three columns
  if (std::ssize(pieces) < 2 * kFewestLines) return {};
  const std::vector<Line> lines = LinesFromTheTop(pieces);
  const std::vector<Gutter> gutters = FindGutters(lines, looks);
  const auto gutter = std::ranges::find_if(gutters, [&](const Gutter& candidate) {
    const size_t count = candidate.end - candidate.first;
    const std::span<const Line> parted = std::span(lines).subspan(candidate.first, count);
    return static_cast<float>(candidate.height) >= kAsHigh * static_cast<float>(gutters[0].height) &&
           !EndsWithinLeftColumn(candidate, lines) && looks.Spend(static_cast<int64_t>(count * count)) &&
           PartsJumbledColumns(candidate, parted) && !CutsOffFigures(candidate, parted, pieces);
  });
  if (gutter == gutters.end()) return {};

  std::vector<ColumnPart> parts(pieces.size(), ColumnPart::Above);
  std::vector<bool> has_place(pieces.size());
  for (size_t i = 0; i < lines.size(); ++i) {
    has_place[lines[i].number] = true;
    parts[lines[i].number] = i < gutter->first          ? ColumnPart::Above
                             : i >= gutter->end         ? ColumnPart::Below
                             : gutter->IsLeft(lines[i]) ? ColumnPart::Left
                                                        : ColumnPart::Right;
  }
  for (size_t i = 1; i < parts.size(); ++i) {
    if (!has_place[i]) parts[i] = parts[i - 1];
  }
  return parts;
}

}  // namespace pdf
