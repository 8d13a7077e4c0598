/*
 * Builds the form of a watermark and works out the matrices that put it on a page.
 * MakeWatermarkForm wraps a picture or writes text, and for a grid of text it repeats the lines
 * inside the form. PlaceWatermark then scales, turns and aligns the form's box, leaving turned
 * rows to PlaceRows. Both stages take their repeats from CopiesFor, where index 0 is the copy that
 * is aligned. Positions are worked out on the page as seen and led to the page's own coordinates
 * by seen_to_page as the last step.
 */
#include "editors/page_elements/watermark_look.h"

#include <algorithm>
#include <cmath>

#include "graphics/bitmap/bitmap.h"

namespace editors {
namespace {

// Copies that fill the room on the sides that the alignment leaves free.
struct CopyRange {
  // Both ends are included, so the default is a single copy.
  int first = 0, last = 0;
};

// The order must match the values of Horizontal, which ColumnsOf casts: 0 is aligned left and
// leaves room behind, 2 is aligned right and leaves room before.
enum class FreeSide { Behind, Both, Before };  // the first copy

CopyRange CopiesFor(float extent, float step, FreeSide side) {
  constexpr float kMostCopies = 100;
  // Counts the further copies after the first. An extent of 600 with a step of 200 gives 2:
  // indexes 0 to 2 behind, -1 to 1 on both sides, -2 to 0 before. A step wider than the extent
  // gives a value between -1 and 0, which rounds to the first copy alone. The upper limit keeps a
  // tiny step from yielding more than 101 copies.
  const float count = std::clamp((extent - step) / std::max(step, 1.0f), -1.0f, kMostCopies);
  switch (side) {
    case FreeSide::Behind:
      return {0, static_cast<int>(std::ceil(count))};
    case FreeSide::Both:
      return {static_cast<int>(std::floor(-count / 2)), static_cast<int>(std::ceil(count / 2))};
    case FreeSide::Before:
      break;
  }
  return {static_cast<int>(std::floor(-count)), 0};
}

FreeSide ColumnsOf(Horizontal alignment) { return static_cast<FreeSide>(alignment); }
// Y grows upwards, so a watermark at the top has its room at negative rows. The values of Vertical
// run from top to bottom, the other way round, so they can't be cast as in ColumnsOf.
FreeSide RowsOf(Vertical alignment) {
  return alignment == Vertical::Top      ? FreeSide::Before
         : alignment == Vertical::Bottom ? FreeSide::Behind
                                         : FreeSide::Both;
}

// What the page's edges leave of a line through its middle.
float Chord(const PageFrame& page, float radians) {
  constexpr double kLevel = 1e-6;
  // The line ends at whichever pair of edges it meets first. On a page of 600 by 800 at 45 degrees
  // these are the sides: 600 / 0.707 is about 849, against 1131 for top and bottom. Lines that are
  // nearly level or upright are handled apart to avoid a division by almost zero.
  const double along = std::abs(std::cos(radians)), up = std::abs(std::sin(radians));
  if (along < kLevel) return page.height;
  if (up < kLevel) return page.width;
  return static_cast<float>(std::min(page.width / along, page.height / up));
}

WatermarkForm MakeTextForm(const WatermarkSettings& settings, const PageFrame& page, ElementForms& forms,
                           CPWL_FontMap& fonts) {
  constexpr int kThickest = 2;
  constexpr float kBoldShare = 0.1f;
  const TextStyle& style = settings.style;
  const TextLook look(settings.text, style, fonts);
  if (!look.HasFont()) return {};
  const size_t count = look.GetLines().size();
  const float pitch = look.GetLineHeight(), width = look.GetWidth();
  // Baselines are measured upwards from the last line. Three unshaped lines with a pitch of 14 lie
  // at 28, 14 and 0; shaped lines have heights of their own, so those below are added up.
  const auto baseline = [&](size_t line) {
    return look.IsShaped() ? look.GetHeightBelow(line) - look.GetLines()[line].low
                           : static_cast<float>(count - 1 - line) * pitch;
  };
  CJXQ_FloatRect box{0, width, baseline(count - 1) - look.GetDepth(),
                     look.IsShaped() ? look.GetHeightBelow(0) + look.GetLines()[0].Height()
                                     : static_cast<float>(count) * pitch};
  // Slanted letters reach beyond the upright box, so the box is slanted too before anything is
  // derived from it.
  box = look.GetTextMatrix().TransformRect(box);

  // Bold is drawn as an outline around filled letters: 1 point at size 12, 2 from size 20 on.
  // Below size 10 this truncates to 0, which PDF draws as the thinnest line of the device. Half of
  // the stroke lies outside the letter, hence the inflated box.
  const int thickness = style.bold ? std::min(static_cast<int>(style.size * kBoldShare), kThickest) : 0;
  const float outline = static_cast<float>(thickness) / 2;  // around the letters
  box.Inflate(outline, outline);

  pdf::ContentText content;
  // A form inherits the graphics state of the place that draws it, so the values that the text
  // relies on are set here.
  content.Operator("0 g 0 G 0 i 0 J []0 d 0 j 10 M 0 Tc 0 Tw 100 Tz 0 TL").Integer(thickness).Raw("w ");
  content.Operator(style.bold ? "2 Tr 0 Ts" : "0 Tr 0 Ts");
  if (style.bold) {
    for (const uint8_t channel : style.color) content.Number(static_cast<float>(channel) / UINT8_MAX, 6);
    content.Operator("RG");
  }

  CopyRange columns, rows;
  // Taken from the box of one copy, before it grows to hold the grid. The minimum of 1 keeps a
  // large negative interval from stopping or reversing the steps.
  const float column_step = std::max(box.Width() + settings.interval.x, 1.0f);
  const float row_step = std::max(box.Height() + settings.interval.y, 1.0f);
  if (settings.tiling == Tiling::Grid) {
    // The grid is turned together with the form, so it spans the diagonal: 1000 on a page of 600
    // by 800.
    const float diagonal = std::hypot(page.width, page.height);
    columns = CopiesFor(diagonal, column_step, ColumnsOf(settings.horizontal));
    rows = CopiesFor(diagonal, row_step, RowsOf(settings.vertical));
  }
  const auto for_each_copy = [&](const auto& write) {
    for (int column = columns.first; column <= columns.last; ++column) {
      for (int row = rows.first; row <= rows.last; ++row) {
        const CJXQ_PointF corner{static_cast<float>(column) * column_step,
                                 static_cast<float>(row) * row_step};
        write([&](size_t line) { return CJXQ_PointF{corner.x, corner.y + baseline(line)}; });
      }
    }
  };
  // Underlines have a width of their own, which bold letters must not take over.
  for_each_copy([&](const auto& start) { look.WriteText(content, start); });
  for_each_copy([&](const auto& start) { look.WriteUnderlines(content, start); });
  const auto far = [](int steps, float step) { return static_cast<float>(steps) * step; };
  // The box grows only on the sides where copies were added. In a grid aligned left its left edge
  // is still that of copy 0, so aligning the box aligns that copy.
  box = {box.left + far(columns.first, column_step), box.right + far(columns.last, column_step),
         box.bottom + far(rows.first, row_step), box.top + far(rows.last, row_step)};
  std::unique_ptr<CJXQPDF_Dictionary> resources = NewPdfDictionary();
  resources->SetFor("Font", look.MakeFontResources(forms.GetDocument()));
  return {forms.MakeForm(content.text(), box, std::move(resources)), box, 2 * look.GetMeanAdvance()};
}

// In a grid the scale is that of each copy, and copies are placed by their own size: by a share of the page,
// the grid would miss the edge that it is aligned with.
float ScaleOf(CJXQ_PointF size, const PageFrame& page, const WatermarkSettings& settings) {
  if (!settings.is_relative || settings.tiling == Tiling::Grid) return settings.scale;
  const float width = std::max(size.x, 1.0f), height = std::max(size.y, 1.0f);
  // The smaller factor keeps the proportions and stays within the share both ways: a share of 0.5
  // for a form of 200 by 100 on a page of 600 by 800 gives min(1.5, 4) = 1.5.
  return std::min(settings.scale * page.width / width, settings.scale * page.height / height);
}

// Copies in lines that are turned together about the middle of the page.
std::vector<CJXQ_Matrix> PlaceRows(const WatermarkForm& form, const PageFrame& page,
                                   const WatermarkSettings& settings, CJXQ_PointF size, float scale) {
  constexpr int kMaxRows = 1000;
  // Without rows there is still one matrix, as callers take the first.
  if (settings.rows < 1) return {page.seen_to_page};
  const int count = std::min(settings.rows, kMaxRows);
  const float radians = base::DegreesToRadians(settings.rotation);
  const float quarter = base::DegreesToRadians(90);
  const float along = Chord(page, radians), across = Chord(page, radians + quarter);
  // Rows divide the chord across them, with a gap at either end: three rows on 800 points are 200
  // apart.
  const float spacing = across / static_cast<float>(count + 1), step = std::max(size.x + form.gap, 1.0f);
  const CJXQ_PointF middle{page.width / 2, page.height / 2};

  const float rows_above = static_cast<float>(count - 1) * spacing;
  const auto lines = static_cast<float>(std::ranges::count(settings.text, u'\n') + 1);
  const float text_height = (settings.picture ? 1 : lines) * settings.style.size;
  // Centres of row 0, the lowest, for top, centre and bottom, since further rows are stacked
  // upwards. Centred on a page 800 high, three rows start at 400 - 200 = 200 and reach 600.
  const float y[] = {middle.y + across / 2 - size.y / 2 - rows_above, middle.y - rows_above / 2,
                     middle.y - across / 2 + size.y / 2 + text_height / 2};
  const float x[] = {size.x / 2, middle.x, page.width - size.x / 2};
  const CJXQ_PointF centre{x[static_cast<int>(settings.horizontal)] + settings.offset.x,
                           y[static_cast<int>(settings.vertical)] + settings.offset.y};

  std::vector<CJXQ_Matrix> places;
  const auto place = [&](int column, int row) {
    CJXQ_Matrix matrix;
    // The order matters: the form's corner goes to the origin, is scaled and moved to its unturned
    // place, and only then turned about the middle of the page, so that rows stay parallel and
    // evenly spaced.
    matrix.Translate(-form.box.left, -form.box.bottom);
    matrix.Scale(scale, scale);
    matrix.Translate(centre.x - size.x / 2 + static_cast<float>(column) * step,
                     centre.y - size.y / 2 + static_cast<float>(row) * spacing);
    matrix.Translate(-middle.x, -middle.y);
    matrix.Rotate(radians);
    matrix.Translate(middle.x, middle.y);
    places.push_back(matrix * page.seen_to_page);
  };
  // Placed ahead of the loop, which starts at a negative column unless the alignment is left.
  place(0, 0);
  const CopyRange columns = CopiesFor(along, step, ColumnsOf(settings.horizontal));
  for (int column = columns.first; column <= columns.last; ++column) {
    for (int row = 0; row < count; ++row) {
      if (column != 0 || row != 0) place(column, row);
    }
  }
  return places;
}

}  // namespace

WatermarkForm MakeWatermarkForm(const WatermarkSettings& settings, const PageFrame& page, ElementForms& forms,
                                CPWL_FontMap& fonts) {
  constexpr float kGapBetweenPictures = 24;
  if (!settings.picture) return MakeTextForm(settings, page, forms, fonts);
  // One pixel counts as one point. The page is not read here, which lets pages of all sizes share
  // the form.
  const CJXQ_FloatRect box{0, static_cast<float>(settings.picture->width()), 0,
                           static_cast<float>(settings.picture->height())};
  const CJXQPDF_Stream* const form = forms.MakePictureForm(
      *settings.picture, {.compression = pdf::ImageCompression::Lossy, .lossy_soft_mask = true});
  return {form, box, kGapBetweenPictures};
}

std::vector<CJXQ_Matrix> PlaceWatermark(const WatermarkForm& form, const PageFrame& page,
                                        const WatermarkSettings& settings) {
  const float scale = ScaleOf({form.box.Width(), form.box.Height()}, page, settings);
  const CJXQ_PointF size{form.box.Width() * scale, form.box.Height() * scale};
  if (settings.tiling == Tiling::Rows) return PlaceRows(form, page, settings, size, scale);

  Placement placement{
      .horizontal = settings.horizontal, .vertical = settings.vertical, .offset = settings.offset};
  if (settings.offset_in_percent) {
    placement.offset = {settings.offset.x * page.width / 100, settings.offset.y * page.height / 100};
  }
  const CJXQ_PointF corner = placement.Corner(size, page);
  CJXQ_Matrix matrix;
  // Turning about the centre of the box leaves the centre where the unturned box would have it, so
  // the rotation does not shift the alignment.
  matrix.Translate(-form.box.Center().x, -form.box.Center().y);
  matrix.Rotate(base::DegreesToRadians(settings.rotation));
  matrix.Scale(scale, scale);
  matrix.Translate(corner.x + size.x / 2, corner.y + size.y / 2);

  CopyRange columns, rows;
  // Steps follow the turned outline: a box of 200 by 100 at 90 degrees needs columns 100 apart. A
  // text form that already holds a grid wider than the page gets no more columns, as a step of
  // 1250 on a width of 600 leaves just index 0.
  const CJXQ_FloatRect seen = matrix.TransformRect(form.box);
  const float column_step = std::max(seen.Width() + settings.interval.x, 1.0f);
  const float row_step = std::max(seen.Height() + settings.interval.y, 1.0f);
  if (settings.tiling == Tiling::Grid) {
    columns = CopiesFor(page.width, column_step, ColumnsOf(settings.horizontal));
    rows = CopiesFor(page.height, row_step, RowsOf(settings.vertical));
  }
  std::vector<CJXQ_Matrix> places{matrix * page.seen_to_page};
  for (int column = columns.first; column <= columns.last; ++column) {
    for (int row = rows.first; row <= rows.last; ++row) {
      if (column == 0 && row == 0) continue;
      CJXQ_Matrix copy = matrix;
      copy.Translate(static_cast<float>(column) * column_step, static_cast<float>(row) * row_step);
      places.push_back(copy * page.seen_to_page);
    }
  }
  return places;
}

}  // namespace editors
