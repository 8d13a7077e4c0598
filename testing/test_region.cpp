/*
 * Paints a typed drawing onto a TestPage and puts all its elements into one section under a root.
 * Draftsman works on a copy of the signs: pictures, rules and underlines are painted in turn, and
 * each step blanks the signs it has used. Texts have to come last, because they are whatever is
 * left. Only then are the elements requested, since that loads the page and ends the drawing. They
 * stand in the section in painting order.
 */
#include "testing/test_region.h"

#include <stdexcept>

#include "layout/elements/tree/tree_edit.h"

namespace test {
namespace {

using layout::Axis;
using layout::CJXQDFLR_FloatRange;
using layout::CJXQDFLR_Rect;

// The sign size fits the default text style: Courier at size 10 advances 6 units, so a text covers
// exactly the cells of its signs.
constexpr float kWidth = 6, kHeight = 12, kMargin = 20;  // of a sign; around the drawing
constexpr float kBaseline = 3, kUnderline = 1;           // above the foot of a line

float WidthOf(const std::vector<std::string_view>& drawing) {
  size_t longest = 0;
  for (const std::string_view line : drawing) longest = std::max(longest, line.size());
  return 2 * kMargin + kWidth * static_cast<float>(longest);
}

float HeightOf(const std::vector<std::string_view>& drawing) {
  return 2 * kMargin + kHeight * static_cast<float>(drawing.size());
}

struct PlacedText {
  std::string text;
  int row, column;
};

// Takes the signs of a drawing apart. What has been drawn becomes a blank.
class Draftsman {
 public:
  explicit Draftsman(const std::vector<std::string_view>& drawing) : height_(HeightOf(drawing)) {
    size_t longest = 0;
    for (const std::string_view line : drawing) longest = std::max(longest, line.size());
    // Rows are padded to the longest one, so that columns can be walked without a check of each
    // row's length. A sign is one byte here.
    for (const std::string_view line : drawing) {
      rows_.emplace_back(line);
      rows_.back().resize(longest, ' ');
    }
    used_.assign(rows_.size(), std::string(longest, ' '));
  }

  // `run` tells how the signs from one end to the other look.
  void DrawRules(TestPage& page) {
    // Signs are only marked as used until both directions are done. A '+' belongs to a row and a
    // column, and blanking it after the first pass would shorten the rules of the second.
    for (const Axis axis : {Axis::X, Axis::Y}) {
      const char sign = axis == Axis::X ? '-' : '|';
      for (int line = 0; line < CountAlong(Other(axis)); ++line) DrawRulesIn(page, axis, line, sign);
    }
    Blank();
  }

  void DrawUnderlines(TestPage& page) {
    for (int row = 0; row < CountAlong(Axis::Y); ++row) {
      for (int begin = 0, end; begin < CountAlong(Axis::X); begin = end + 1) {
        for (end = begin; end < CountAlong(Axis::X) && rows_[row][end] == '_'; ++end) used_[row][end] = 'x';
        if (end - begin < 2) continue;
        const float y = Cell(row, begin).bottom + kUnderline;
        page.Line({Cell(row, begin).left, y}, {Cell(row, end - 1).right, y});
      }
    }
    Blank();
  }

  void DrawPictures(TestPage& page) {
    for (int row = 0; row < CountAlong(Axis::Y); ++row) {
      for (int column = 0; column < CountAlong(Axis::X); ++column) {
        if (rows_[row][column] != '#') continue;
        // The top row and the left column of an area give its size, so it should be a full
        // rectangle. All of it is blanked at once, or its other signs would start further
        // pictures.
        int right = column, bottom = row;
        while (right + 1 < CountAlong(Axis::X) && rows_[row][right + 1] == '#') ++right;
        while (bottom + 1 < CountAlong(Axis::Y) && rows_[bottom + 1][column] == '#') ++bottom;
        for (int r = row; r <= bottom; ++r)
          rows_[r].replace(column, right - column + 1, right - column + 1, ' ');
        page.Image(Cell(row, column).United(Cell(bottom, right)), 0x336699);
      }
    }
  }

  std::vector<PlacedText> TakeTexts() const {
    std::vector<PlacedText> texts;
    for (int row = 0; row < CountAlong(Axis::Y); ++row) {
      const std::string& line = rows_[row];
      for (size_t begin = line.find_first_not_of(' '); begin != line.npos;) {
        size_t end = std::min(line.find("  ", begin), line.size());
        // Padding can leave a single blank after the last text, which the search for two doesn't
        // find.
        if (line[end - 1] == ' ') --end;
        texts.push_back({line.substr(begin, end - begin), row, static_cast<int>(begin)});
        begin = line.find_first_not_of(' ', end);
      }
    }
    return texts;
  }

  // Rows count from the top while y grows upwards. In a drawing of 4 rows, 88 units high, the last
  // row lies between 20 and 32.
  CJXQDFLR_Rect Cell(int row, int column) const {
    const float left = kMargin + kWidth * static_cast<float>(column);
    const float top = height_ - kMargin - kHeight * static_cast<float>(row);
    return {left, left + kWidth, top - kHeight, top};
  }

 private:
  int CountAlong(Axis axis) const {
    return static_cast<int>(axis == Axis::Y ? rows_.size() : rows_.empty() ? 0 : rows_[0].size());
  }
  // The sign at a place along `axis` in a line of that direction.
  char& At(std::vector<std::string>& signs, Axis axis, int line, int place) const {
    return axis == Axis::X ? signs[line][place] : signs[place][line];
  }

  void DrawRulesIn(TestPage& page, Axis axis, int line, char sign) {
    const auto is_rule = [&](int place) {
      const char found = At(rows_, axis, line, place);
      return found == sign || found == '+';
    };
    for (int begin = 0, end; begin < CountAlong(axis); begin = end + 1) {
      bool has_sign = false;
      for (end = begin; end < CountAlong(axis) && is_rule(end); ++end)
        has_sign |= At(rows_, axis, line, end) == sign;
      // A rule needs two signs or more, and not only '+'. The hyphen in "2-3" thus stays text, and
      // so does "++".
      if (!has_sign || end - begin < 2) continue;
      for (int place = begin; place < end; ++place) At(used_, axis, line, place) = 'x';
      // Rules run from centre to centre, so that those sharing a '+' meet in one point.
      // "+-------+" at the left edge runs from x 23 to 71.
      const auto centre = [&](int place) {
        return axis == Axis::X ? Cell(line, place).Center() : Cell(place, line).Center();
      };
      const layout::CJXQDFLR_Point from = centre(begin), to = centre(end - 1);
      page.Line({from.x, from.y}, {to.x, to.y});
    }
  }

  void Blank() {
    for (size_t row = 0; row < rows_.size(); ++row) {
      for (size_t column = 0; column < rows_[row].size(); ++column) {
        // Marks from earlier steps stay in used_, which does no harm, as their signs are blank
        // already.
        if (used_[row][column] != ' ') rows_[row][column] = ' ';
      }
    }
  }

  const float height_;
  std::vector<std::string> rows_, used_;
};

}  // namespace

TestRegion::TestRegion(const std::vector<std::string_view>& drawing, const RegionOptions& options)
    : page_(WidthOf(drawing), HeightOf(drawing), options.edition) {
  Draftsman draftsman(drawing);
  draftsman.DrawPictures(page_);
  draftsman.DrawRules(page_);
  draftsman.DrawUnderlines(page_);
  std::vector<PlacedText> texts = draftsman.TakeTexts();
  if (options.order == PaintingOrder::kColumnByColumn) {
    // Texts come in row by row, and the stable sort keeps that order within a column: A and B
    // above C and D are painted as A, C, B, D. Only texts that begin at the same column count as
    // one.
    std::ranges::stable_sort(texts, {}, &PlacedText::column);
  }
  for (const PlacedText& text : texts) {
    const CJXQDFLR_Rect cell = draftsman.Cell(text.row, text.column);
    page_.Text(text.text, {.x = cell.left, .y = cell.bottom + kBaseline});
  }

  section_ = &NewLeaf(context(), layout::StructureType::kGroup, page_.Elements());
  context().result_root = &NewGroup(context(), layout::StructureType::kRoot, {section_});
}

layout::CJXQDFLR_TextElement& TestRegion::Text(std::string_view text) {
  for (layout::CJXQDFLR_ContentElement* element : elements()) {
    // The whole text has to match. Of equal texts the one painted first is found, so the painting
    // order can decide which.
    if (element->IsText() && element->GetText().UTF8Encode() == text) return *AsTextElement(element);
  }
  throw std::runtime_error("the region has no text " + std::string(text));
}

}  // namespace test
