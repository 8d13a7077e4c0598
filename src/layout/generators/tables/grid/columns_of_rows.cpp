#include "layout/generators/tables/grid/columns_of_rows.h"

#include <set>

#include "layout/elements/scans/bitmap_lines.h"

namespace layout {
namespace {

// What lies between two rules across the table, with the column lines that run through all of it. A line that
// takes two pixels counts once.
struct RowBand {
  CJXQDFLR_IntRange rows;
  std::vector<int> lines;  // inner ones, as columns of the picture
  bool has_sides;
};

constexpr int kSide = 2;  // pixels

RowBand ReadRowBand(const KeyBitmap& picture, CJXQDFLR_IntRange rows) {
  constexpr float kWhole = 0.9f;
  const auto is_line = [&](int x) {
    int drawn = 0;
    for (int y = rows.begin; y < rows.end; ++y) drawn += IsRulePixel(picture.Row(y)[x]);
    return static_cast<float>(drawn) >= kWhole * static_cast<float>(rows.Length());
  };
  RowBand band{.rows = rows, .lines = {}, .has_sides = false};
  for (int x = kSide; x + kSide < picture.width(); ++x) {
    if (is_line(x) && (band.lines.empty() || band.lines.back() + 1 < x)) band.lines.push_back(x);
  }
  const int right = picture.width() - 1;
  band.has_sides = right > kSide && (is_line(0) || is_line(1)) && (is_line(right) || is_line(right - 1));
  return band;
}

// Where shading from side to side ends, and perhaps another shade begins.
std::set<int> FindEdgesOfShading(const TableRegion& region, float across) {
  std::set<int> edges;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      const PixelRect& box = mark.place.box;
      if (mark.ink == InkClass::kGraphic &&
          static_cast<float>(box.width) >= across * static_cast<float>(region.width()))
        edges.insert({box.y, box.Rows().end});
    }
  }
  return edges;
}

std::vector<RowBand> FindRowBands(const TableRegion& region) {
  constexpr float kAcross = 0.95f;
  const KeyBitmap picture = region.picture();
  const std::set<int> edges = FindEdgesOfShading(region, kAcross);
  std::vector<RowBand> bands;
  const auto is_across = [&](int pixels) {
    return static_cast<float>(pixels) >= kAcross * static_cast<float>(picture.width());
  };
  // What stands above the first rule or below the last one is no row, unless it is shaded.
  const auto is_shaded = [&](int y) { return is_across(CountOnLine<IsGraphicPixel>(picture, Axis::X, y)); };
  int begin = 0;  // behind the last rule
  const auto add_band = [&](int end) {
    if (begin < end && (begin > 0 || is_shaded(0))) {
      bands.push_back(ReadRowBand(picture, {begin, end}));
      // Of a head in two shades, one is a title.
      bands.back().has_sides |=
          is_shaded(begin) && edges.upper_bound(begin + 1) == edges.lower_bound(end - 1);
    }
    begin = end + 1;
  };
  for (int y = 0; y < picture.height(); ++y) {
    if (is_across(CountOnLine<IsRulePixel>(picture, Axis::X, y))) add_band(y);
  }
  if (begin < picture.height() && is_shaded(picture.height() - 1)) add_band(picture.height());
  return bands;
}

// Where the line was painted on the page, which is more exact than its pixels.
float PlaceOfLine(const TableRegion& region, int line, CJXQDFLR_IntRange rows) {
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      if (mark.IsRule() && mark.place.box.x == line && mark.place.box.width == 1 &&
          !mark.place.box.Rows().Intersection(rows).IsEmpty())
        return mark.place.rect.Horizontal().Center();
    }
  }
  return region.PageBox({line, rows.begin, 1, rows.Length()}).Horizontal().Center();
}

// Whether the lines cross no text of the band, and nearly all columns between them have some. A few texts may
// lie between them by chance: if `is_doubtful`, all columns need some.
bool DivideTexts(const TableRegion& region, std::span<const float> lines, CJXQDFLR_IntRange rows,
                 bool is_doubtful) {
  constexpr float kTouching = 0.5f;  // points
  const CJXQDFLR_FloatRange band = region.PageBox({0, rows.begin, 1, rows.Length()}).Vertical();
  std::vector<bool> has_text(lines.size() + 1);
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    if (!entry.element->IsText() || !band.ContainsValue(BoxOf(*entry.element).Vertical().Center())) continue;
    for (const ElementMark& mark : entry.marks) {
      const CJXQDFLR_FloatRange text = mark.place.rect.Horizontal();
      const auto next = std::ranges::upper_bound(lines, text.lo + kTouching);
      if (next != lines.end() && *next < text.hi - kTouching) return false;
      has_text[next - lines.begin()] = true;
    }
  }
  return std::ranges::count(has_text, true) >= std::ssize(lines) + is_doubtful;
}

}  // namespace

bool CompleteColumnsOfRows(TableRegion& region, bool has_even_rows) {
  const size_t fewest_lines = has_even_rows ? 1 : 2;  // a single one may part two boxes of a form
  const KeyBitmap picture = region.picture();
  const std::vector<RowBand> bands = FindRowBands(region);
  const auto model =
      std::ranges::max_element(bands, {}, [](const RowBand& band) { return band.lines.size(); });
  if (bands.size() < 2 || model->lines.size() < fewest_lines) return false;
  bool has_titled_box = false;
  std::vector<float> places;
  for (const int line : model->lines) places.push_back(PlaceOfLine(region, line, model->rows));
  for (size_t i = 0; i < bands.size(); ++i) {
    const RowBand& band = bands[i];
    // Open sides tell the text between two tables from a row, and where all lines are drawn, a cell may lie
    // across columns. Between titles and a total with the same lines both are rows of the table. In a total
    // at its end, the word may lie across columns. Titles above a box have no sides either.
    const bool is_doubtful = region.kind == TableKind::kRuled || (model->has_sides && !band.has_sides);
    const auto has_model_lines = [&](size_t row) {
      const std::vector<int>& lines = bands[row].lines;
      return lines == model->lines ||
             (row + 1 == bands.size() && !lines.empty() && std::ranges::includes(model->lines, lines));
    };
    const bool is_between_boxes =
        i > 0 && i + 1 < bands.size() && bands[i - 1].lines == model->lines && has_model_lines(i + 1);
    const bool is_title_of_box = has_even_rows && is_doubtful && i == 0 && bands[1].lines == model->lines;
    if (!band.lines.empty() || (is_doubtful && !is_between_boxes && !is_title_of_box) ||
        !DivideTexts(region, places, band.rows, is_doubtful)) {
      continue;
    }
    std::vector<int> lines = model->lines;
    if (is_title_of_box) lines.insert(lines.end(), {0, picture.width() - 1});
    for (const int line : lines) MarkRectRuling(picture, {line, band.rows.begin, 1, band.rows.Length()});
    has_titled_box |= is_title_of_box;
  }
  return has_titled_box;
}

}  // namespace layout
