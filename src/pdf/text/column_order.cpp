#include "pdf/text/column_order.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "base/text/bidi_runs.h"
#include "base/text/unicode_classes.h"
#include "pdf/page/text_object.h"
#include "pdf/text/line_pieces.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/sentences.h"

namespace pdf {

namespace {

constexpr size_t kLeastLines = 4;    // of a column
constexpr size_t kMostColumns = 30;  // this many share the work on a huge page
constexpr size_t kLongestPageNumber = 4;

// In font sizes.
constexpr float kSameEdge = 0.3f;
constexpr float kLeastColumn = 10;
constexpr float kRaggedness = 5;    // how much shorter a line is if the next word does not fit
constexpr float kLongestLabel = 3;  // with the gap behind it
constexpr float kFarPart = 1.5f;    // between columns and a table
constexpr float kFarRow = 2.5f;     // between columns and a running head
constexpr float kNextLine = 2;      // between the baselines of a paragraph
constexpr float kClimb = 1.2f;      // lines that are painted from the top down rise less

class ColumnOrder {
 public:
  explicit ColumnOrder(std::vector<LinePiece>& pieces) : pieces_(pieces) {
    SortFromTheTop();
    const auto is_leftward = [&](size_t i) {
      return base::DirectionOf(FirstLetterOf(pieces_[i])) == base::BidiDirection::RightToLeft;
    };
    is_from_right_ = 2 * std::ranges::count_if(from_the_top_, is_leftward) > std::ssize(from_the_top_);
  }

  bool has_changed() const { return has_changed_; }

  // In front of each column: many of its lines begin at one place.
  std::vector<float> FindGutters() const {
    const float forwards = is_from_right_ ? -1 : 1;
    const auto start_of = [&](const LinePiece& piece) {
      return forwards * (is_from_right_ ? piece.box.right : piece.box.left);
    };
    struct Start {
      float place, reach;
    };
    std::vector<Start> starts;
    for (size_t i = 0; i < pieces_.size(); ++i) {
      const LinePiece& line = pieces_[i];
      if (!IsLong(line)) continue;
      const LinePiece& first = i > 0 && IsLabelOf(pieces_[i - 1], line) ? pieces_[i - 1] : line;
      starts.push_back({start_of(first), kSameEdge * line.FontSize()});
    }
    std::ranges::sort(starts, {}, &Start::place);
    const size_t least_lines = std::max(kLeastLines, starts.size() / kMostColumns);
    std::vector<float> gutters;
    for (size_t first = 0, next = 0; first < starts.size(); first = next) {
      const auto [place, reach] = starts[first];
      while (next < starts.size() && starts[next].place - place <= reach) ++next;
      if (next - first >= least_lines) gutters.push_back(forwards * (place - reach));
    }
    return gutters;
  }

  // What reaches over the gutter, such as a heading, parts the columns above from those below.
  void ReadSidesApart(float gutter) {
    std::vector<size_t> band;
    for (const size_t i : from_the_top_) {
      if (pieces_[i].box.left < gutter && gutter < pieces_[i].box.right) {
        ReadSidesApart(std::move(band), gutter);
        band.clear();
      } else {
        band.push_back(i);
      }
    }
    ReadSidesApart(std::move(band), gutter);
    SortFromTheTop();
  }

 private:
  using Numbers = std::vector<size_t>;  // of pieces, from the top

  static bool IsLong(const LinePiece& line) { return line.box.Width() > kLeastColumn * line.FontSize(); }

  // "•" or "1."
  static bool IsLabelOf(const LinePiece& label, const LinePiece& line) {
    return !IsLong(label) && ShareRow(label.box, line.box) &&
           HorizontalGap(label.box, line.box) < kLongestLabel * line.FontSize();
  }

  void SortFromTheTop() {
    from_the_top_.clear();
    for (size_t i = 0; i < pieces_.size(); ++i) {
      if (IsUpright(pieces_[i].texts[0]) && !pieces_[i].box.IsEmpty()) from_the_top_.push_back(i);
    }
    std::ranges::stable_sort(from_the_top_, std::greater(), [&](size_t i) { return pieces_[i].Baseline(); });
  }

  // Returns how many pieces the first row has if one of them is the number of the page.
  size_t CountPageNumberRow(const Numbers& band) const {
    const auto shares_row = [&](size_t i) { return ShareRow(pieces_[band[0]].box, pieces_[i].box); };
    const auto end = std::ranges::find_if_not(band, shares_row);
    const auto is_number = [&](size_t i) {
      const CJXQ_WideString text = pieces_[i].texts[0].object->GetUnicodeText();
      return pieces_[i].texts.size() == 1 && !text.empty() && text.size() <= kLongestPageNumber &&
             std::ranges::all_of(text, [](char16_t c) { return IsNumberChar(c) || IsSpaceChar(c); });
    };
    return std::any_of(band.begin(), end, is_number) ? end - band.begin() : 0;
  }

  // Returns how many pieces at the start of the list stand by themselves: running heads, page numbers, and
  // the rows of a table above or below the columns.
  size_t CountOutside(const Numbers& band) const {
    size_t outside = CountPageNumberRow(band);
    CJXQ_FloatRect part;
    bool has_long_lines = false, is_one_row = true;
    for (size_t k = outside; k < band.size(); ++k) {
      const LinePiece& piece = pieces_[band[k]];
      const float gap = part.IsEmpty() ? 0 : VerticalGap(part, piece.box) / piece.FontSize();
      if (gap > kFarPart) {
        if (has_long_lines && !(is_one_row && gap > kFarRow)) break;
        outside = k;
        part = {};
        has_long_lines = false;
        is_one_row = true;
      }
      is_one_row &= part.IsEmpty() || ShareRow(part, piece.box);
      part.UnionNonEmpty(piece.box);
      has_long_lines |= IsLong(piece);
    }
    return outside;
  }

  void DropOutside(Numbers& band) const {
    for (int end = 0; end < 2 && !band.empty(); ++end) {
      std::ranges::reverse(band);
      band.erase(band.begin(), band.begin() + static_cast<ptrdiff_t>(CountOutside(band)));
    }
  }

  static float VerticalGap(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
    return std::max(a.bottom, b.bottom) - std::min(a.top, b.top);
  }

  // Whether the column next to the gutter has lines that were broken where it ends.
  bool IsBrokenAtGutter(const Numbers& side, bool is_left) const {
    float edge = is_left ? -INFINITY : INFINITY;
    for (const size_t i : side)
      edge = is_left ? std::max(edge, pieces_[i].box.right) : std::min(edge, pieces_[i].box.left);
    Numbers column;
    CJXQ_FloatRect widest;
    for (const size_t i : side) {
      const CJXQ_FloatRect& box = pieces_[i].box;
      const float inset = is_left ? edge - box.right : box.left - edge;
      if (inset < kRaggedness * pieces_[i].FontSize() && box.Width() > widest.Width()) widest = box;
    }
    for (const size_t i : side) {
      const CJXQ_FloatRect& box = pieces_[i].box;
      if (HorizontalGap(box, widest) < 0) column.push_back(i);
      // The gutter is the gap behind the labels of a list.
      if (is_left != is_from_right_ && (is_left ? box.left >= widest.right : box.right <= widest.left))
        return false;
    }
    size_t full = 0, flowing = 0;
    for (size_t k = 0; k + 1 < column.size(); ++k) {
      const LinePiece &line = pieces_[column[k]], &next = pieces_[column[k + 1]];
      const float size = line.FontSize();
      if (!IsLong(line) || widest.Width() - line.box.Width() > kRaggedness * size) continue;
      ++full;
      flowing += line.Baseline() - next.Baseline() < kNextLine * size && GoesOnWithSentence(next);
    }
    return full + 1 >= kLeastLines && 3 * full >= column.size() && 2 * flowing >= full;
  }

  // Whether the order goes from side to side, and hardly ever up again, as it does behind each cell of a
  // table.
  bool IsPaintedAcross(const Numbers& in_order, float gutter, size_t least_turns) const {
    size_t turns = 0, climbs = 0;
    for (size_t k = 1; k < in_order.size(); ++k) {
      const LinePiece &last = pieces_[in_order[k - 1]], &next = pieces_[in_order[k]];
      turns += IsLeft(last, gutter) != IsLeft(next, gutter);
      climbs += next.Baseline() - last.Baseline() > kClimb * last.FontSize();
    }
    return turns >= least_turns && 4 * climbs <= turns;
  }

  static bool IsLeft(const LinePiece& piece, float gutter) { return piece.box.right <= gutter; }

  void ReadSidesApart(Numbers band, float gutter) {
    if (band.size() < 2 * kLeastLines) return;
    DropOutside(band);
    Numbers left, right;
    for (const size_t i : band) (IsLeft(pieces_[i], gutter) ? left : right).push_back(i);
    const size_t lines = std::min(left.size(), right.size());
    if (lines < kLeastLines) return;
    Numbers places = band;
    std::ranges::sort(places);
    if (!IsPaintedAcross(places, gutter, lines) || !IsBrokenAtGutter(left, true) ||
        !IsBrokenAtGutter(right, false))
      return;

    Numbers order = places;
    std::ranges::stable_partition(order,
                                  [&](size_t i) { return IsLeft(pieces_[i], gutter) != is_from_right_; });
    std::vector<LinePiece> moved;
    for (const size_t i : order) moved.push_back(std::move(pieces_[i]));
    for (size_t k = 0; k < places.size(); ++k) pieces_[places[k]] = std::move(moved[k]);
    has_changed_ = true;
  }

  std::vector<LinePiece>& pieces_;
  Numbers from_the_top_;
  bool is_from_right_ = false;
  bool has_changed_ = false;
};

}  // namespace

void ReadColumnsOneByOne(OrderedTexts& texts) {
  std::vector<LinePiece> pieces = CutIntoPieces(texts);
  if (pieces.size() < 2 * kLeastLines) return;
  ColumnOrder order(pieces);
  for (const float gutter : order.FindGutters()) order.ReadSidesApart(gutter);
  if (order.has_changed()) SetOrder(texts, std::move(pieces));
}

}  // namespace pdf
