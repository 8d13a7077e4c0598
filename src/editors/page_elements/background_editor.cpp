/*
 * Paints a page background, a picture or a plain colour, as a form placed on each page by its own
 * matrix. Build makes one form for each size that occurs and has PlaceBackground compute the
 * matrix page by page. WriteSettingsXml supplies the settings that ElementForms stores with the
 * forms. The layer is listed last, because its group comes into being only with the first form.
 */
#include "editors/page_elements/background_editor.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/ascii.h"
#include "editors/page_elements/element_forms.h"
#include "editors/page_elements/layer_change.h"
#include "editors/page_elements/settings_xml.h"
#include "graphics/bitmap/bitmap.h"
#include "pdf/writing/content_text.h"

using editors::BackgroundSettings;
using editors::LengthUnit;

namespace {

// Points and percentages both give 1. PlaceBackground therefore has to work out percentages
// itself, from the size of the page.
float PointsIn(LengthUnit unit) {
  switch (unit) {
    case LengthUnit::Inch:
      return 72;
    case LengthUnit::Millimetre:
      return 2.8346457f;
    case LengthUnit::Centimetre:
      return 28.346457f;
    case LengthUnit::Pica:
      return 12;
    default:
      return 1;
  }
}

// Only the ending counts, in either case: "A.JPG" passes, an empty name does not.
bool IsJpegName(std::u16string_view name) {
  std::u16string lower(name);
  std::ranges::transform(lower, lower.begin(), base::ToAsciiLower<char16_t>);
  return lower.ends_with(u".jpg") || lower.ends_with(u".jpeg");
}

// The order of steps matters: turn, measure, scale, measure again, align, and only then leave the
// page as seen. For example, a 200 by 100 picture turned by 90 degrees measures 100 by 200. On a
// 600 by 800 page it fits at min(6, 4) = 4, so a scale of -0.5 gives 2 and a background of 200 by
// 400.
CJXQ_Matrix PlaceBackground(CJXQ_PointF size, const editors::PageFrame& page,
                            const BackgroundSettings& settings) {
  const CJXQ_FloatRect box{0, size.x, 0, size.y};
  CJXQ_Matrix matrix;
  matrix.Rotate(base::DegreesToRadians(static_cast<float>(settings.rotation)));
  const CJXQ_FloatRect turned = matrix.TransformRect(box);
  const bool is_natural_size = settings.picture && settings.scale > 0;
  // A side shorter than one point counts as one, which also keeps an empty size from dividing by
  // zero.
  const float fit =
      std::min(page.width / std::max(turned.Width(), 1.0f), page.height / std::max(turned.Height(), 1.0f));
  // A colour ends up in the second case whatever the sign, so 1 and -1 both fill the page as far
  // as it fits.
  const float scale = is_natural_size ? settings.scale : std::abs(settings.scale) * fit;
  matrix.Scale(scale, scale);

  editors::Placement placement{.horizontal = settings.horizontal,
                               .vertical = settings.vertical,
                               .offset = settings.offset * PointsIn(settings.unit),
                               .inwards = true};
  // Replaces the offset set above: 10 percent across a page 600 wide is 60, while the vertical
  // part is taken from the height.
  if (settings.unit == LengthUnit::PercentOfPage)
    placement.offset = {settings.offset.x * page.width / 100, settings.offset.y * page.height / 100};
  const CJXQ_FloatRect placed = matrix.TransformRect(box);
  const CJXQ_PointF corner = placement.Corner({placed.Width(), placed.Height()}, page);
  // Turning about the origin can push the box to negative coordinates. A 200 by 100 box turned by
  // 90 degrees starts at x = -100, so its own left and bottom must be taken off before it goes to
  // the corner.
  matrix.Translate(corner.x - placed.left, corner.y - placed.bottom);
  return matrix * page.seen_to_page;
}

}  // namespace

// 0 accepts the settings, 1 rejects them. Only the alignments are checked.
int CVQZ_PdfPageBackgroundEditor::CheckSettings(const BackgroundSettings& settings) {
  // The cast turns negative values into huge ones, so one comparison rejects both ends of the
  // range.
  const auto is_alignment = [](auto value) { return static_cast<unsigned>(value) <= 2; };
  return is_alignment(settings.horizontal) && is_alignment(settings.vertical) ? 0 : 1;
}

editors::UndoItem CVQZ_PdfPageBackgroundEditor::Build(const BackgroundSettings& settings,
                                                      OldElements old_elements) {
  editors::ElementForms forms(GetSource().GetDocument(), GetKind(),
                              {.settings_xml = WriteSettingsXml(settings),
                               .layer = editors::Layer{.name = "Background",
                                                       .element = "BG",
                                                       .on_print = settings.on_print,
                                                       .on_screen = settings.on_screen},
                               .opacity = settings.opacity});
  // A picture has one key for all pages and is stored once; a colour gets a form for each
  // different page size. Sizes must match exactly. The document owns the streams.
  std::map<std::pair<float, float>, const CJXQPDF_Stream*> by_size;
  editors::UndoItem change = MakeChange(
      settings.pages,
      [&](const editors::PageFrame& page) -> std::vector<editors::PlacedForm> {
        const CJXQ_PointF size = settings.picture
                                     ? CJXQ_PointF{static_cast<float>(settings.picture->width()),
                                                   static_cast<float>(settings.picture->height())}
                                     : CJXQ_PointF{page.width, page.height};
        // The entry starts out null and stays so if the picture cannot be stored. Later pages then
        // find it and do not try again.
        const auto [form, is_new] = by_size.try_emplace({size.x, size.y});
        if (is_new && settings.picture) {
          const bool is_photo = IsJpegName(settings.source_file);
          form->second = forms.MakePictureForm(
              *settings.picture,
              {.compression = is_photo ? pdf::ImageCompression::Lossy : pdf::ImageCompression::Lossless});
        } else if (is_new) {
          pdf::ContentText content;
          content.Color(settings.color, pdf::Ink::Fill).Rect({0, 0}, size).Operator("f");
          form->second = forms.MakeForm(content.text(), {0, size.x, 0, size.y}, NewPdfDictionary());
        }
        if (!form->second) return {};
        return {{form->second, PlaceBackground(size, page, settings)}};
      },
      old_elements);
  // The group number must be read after the pages were handled. Before the first form it is still
  // 0, as if there were nothing to list.
  return editors::JoinChanges(std::move(change), ListLayer(ShareSource(), forms.GetGroupToList()));
}

std::string CVQZ_PdfPageBackgroundEditor::WriteSettingsXml(const BackgroundSettings& settings) const {
  const auto flag = [](bool value) { return static_cast<int>(value); };
  // Offsets are written in points, but beside them stands the original unit: 2 inches become 144
  // with unit 1. Whoever reads them back must divide by the same factor. Percentages stay as they
  // are.
  const float points = PointsIn(settings.unit);
  editors::SettingsXml xml("BackgroundSettings");
  if (settings.picture)
    xml.Element("SourceFile").Attribute("name", CJXQ_WideString(settings.source_file).UTF8Encode());
  xml.Element("Scale").Attribute("value", settings.scale);
  xml.Element("Rotation").Attribute("value", settings.rotation);
  xml.Element("Opacity").Attribute("value", settings.opacity);
  xml.Element("Location").Attribute("ontop", flag(settings.on_top));
  xml.Element("Color").Attribute("r", settings.color[0]).Attribute("g", settings.color[1]);
  xml.Attribute("b", settings.color[2]);
  xml.Element("Alignment").Attribute("vertalign", static_cast<int>(settings.vertical));
  xml.Attribute("horizalign", static_cast<int>(settings.horizontal));
  xml.Attribute("vertvalue", settings.offset.y * points).Attribute("horizvalue", settings.offset.x * points);
  xml.Attribute("unit", static_cast<int>(settings.unit));
  xml.Element("Appearance").Attribute("onprint", flag(settings.on_print));
  xml.Attribute("onscreen", flag(settings.on_screen));
  // -1 stands for a bound that is not set.
  xml.Element("PageRange").Attribute("end", settings.pages.last_number.value_or(-1));
  xml.Attribute("start", settings.pages.first_number.value_or(-1));
  xml.Attribute("even", flag(settings.pages.even_pages)).Attribute("odd", flag(settings.pages.odd_pages));
  xml.Element("ZelvoPDF").Attribute("PageRange", CJXQ_WideString(settings.page_range_text).UTF8Encode());
  return xml.Finish();
}
