/*
 * Draws the text of six slots, three in the header and three in the footer, and places it on the
 * pages of a range. Build composes each filled slot for the page it is handed, lets MakeSlotForm
 * draw a text the first time it turns up, and asks PlaceSlot where it stands. WriteSettingsXml
 * records the settings as XML, which Build gives to the forms before it makes the first one.
 * CheckSettings composes the same kind of text without drawing it, to learn whether the fonts
 * cover it, and NumberPages gives both the same idea of the range.
 */
#include "editors/page_elements/header_footer_editor.h"

#include <algorithm>
#include <map>

#include "base/utf8.h"
#include "editors/page_elements/element_forms.h"
#include "editors/page_elements/settings_xml.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/character_sets.h"
#include "pdf/form/fonts/widget_font_map.h"

using editors::HeaderFooterSettings;
using editors::PlacedForm;

namespace {

// How far lines reach beyond their font size, in its parts.
constexpr float kLineMargin = 0.25f;

struct SlotForm {
  const CJXQPDF_Stream* form = nullptr;
  CJXQ_PointF size;
};

// The origin of the form is the baseline of the last line if the text is not shaped. Three lines
// of size 10 have baselines at 20, 10 and 0 and a box from -2.5 to 32.5, so the returned height is
// 35. PlaceSlot counts on this box.
SlotForm MakeSlotForm(editors::ElementForms& forms, const std::u16string& text,
                      const editors::TextStyle& style, CPWL_FontMap& fonts) {
  const editors::TextLook look(text, style, fonts);
  // The null form tells Build to leave this slot out.
  if (!look.HasFont()) return {};
  const float pitch = style.size, margin = kLineMargin * style.size;
  const size_t count = look.GetLines().size();
  const auto baseline = [&](size_t line) {
    return look.IsShaped() ? look.GetHeightBelow(line) - look.GetLines()[line].low
                           : static_cast<float>(count - 1 - line) * pitch;
  };
  pdf::ContentText content;
  const auto start = [&](size_t line) { return CJXQ_PointF{0, baseline(line)}; };
  look.WriteText(content, start);
  look.WriteUnderlines(content, start);
  const float width = look.GetWidth();
  const float top = look.IsShaped() ? look.GetHeightBelow(0) + look.GetLines()[0].Height()
                                    : static_cast<float>(count) * pitch + margin;
  const float bottom = look.IsShaped() ? look.GetLines().back().low : -margin;
  std::unique_ptr<CJXQPDF_Dictionary> resources = NewPdfDictionary();
  resources->SetFor("Font", look.MakeFontResources(forms.GetDocument()));
  return {forms.MakeForm(content.text(), {0, width, bottom, top}, std::move(resources)),
          {width, top - bottom}};
}

CJXQ_PointF PlaceSlot(int slot, CJXQ_PointF size, const editors::PageFrame& page,
                      const HeaderFooterSettings& settings) {
  const float font_size = settings.style.size, margin = kLineMargin * font_size;
  const bool is_header = slot < HeaderFooterSettings::FooterLeft;
  // Header boxes stand on the top margin and grow upwards, footer boxes hang from a fixed top edge
  // and grow downwards. With size 12 and margins of 36 on a page 800 high, a header starts at 767
  // and its box at 764. An unshaped footer of one line starts at 24 and one of two lines at 12;
  // both boxes end at 39.
  const float y = is_header ? page.height - settings.margin_top + margin
                            : font_size + settings.margin_bottom - size.y - 2 * margin;
  // The centre ignores the side margins: on a page 600 wide, text 100 wide starts at 36, 250 or
  // 464.
  const float x[] = {settings.margin_left, (page.width - size.x) / 2,
                     page.width - settings.margin_right - size.x};
  return {x[slot % 3], y};
}

}  // namespace

int CVQZ_PdfPageHeaderFooterEditor::CheckSettings(const HeaderFooterSettings& settings) {
  CPWL_FontMap& fonts = GetSource().GetWidgetFontMap();
  const editors::NumberedPages pages = NumberPages(settings.pages);
  for (const editors::HeaderFooterSlot& slot : settings.slots) {
    if (slot.empty()) continue;
    // One sample page stands for the whole range, so the check costs the same for any number of
    // pages.
    const std::u16string text = ComposeSlotText(slot, /*page_index=*/1, pages, GetSource().GetLocalTime());
    const int font = fonts.FontIndexForCharName(settings.style.font_name, pdf::CharsetOfText(text).character);
    // The loop has no step of its own: NextCodePoint moves i on, past both halves of a surrogate
    // pair.
    for (size_t i = 0; i < text.size();) {
      const char32_t character = base::NextCodePoint(text, i);
      // These only lay out the text, so a font without glyphs for them must not fail the check.
      if (character == '\n' || character == '\t' || character == '\r') continue;
      const int other = fonts.GetCharFontIndex(character, pdf::FontCharset::kDefault, font);
      if (other < 0 || !fonts.CoversChar(other, character)) return 2;
    }
  }
  return 0;
}

// Turns numbers that count from 1 into indexes that count from 0; a missing number becomes -1. For
// the even pages of 1 to 7, start and end are 0 and 6, while first and last are 1 and 5, the pages
// really chosen. If none is chosen, first and last keep their defaults.
editors::NumberedPages CVQZ_PdfPageHeaderFooterEditor::NumberPages(const editors::PageRange& range) const {
  const std::vector<int> selected = SelectPages(range);
  editors::NumberedPages pages{.start = range.first_number.value_or(0) - 1,
                               .end = range.last_number.value_or(0) - 1};
  if (!selected.empty()) pages.first = selected.front(), pages.last = selected.back();
  return pages;
}

editors::UndoItem CVQZ_PdfPageHeaderFooterEditor::Build(const HeaderFooterSettings& settings,
                                                        OldElements old_elements) {
  editors::ElementForms::Options options{.settings_xml = WriteSettingsXml(settings)};
  if (!settings.fixed_print) options.layer = {.name = "Headers/Footers", .element = "HF"};
  editors::ElementForms forms(GetSource().GetDocument(), GetKind(), std::move(options));
  const editors::NumberedPages pages = NumberPages(settings.pages);
  // Read once, so that all pages bear the same date even if midnight passes meanwhile.
  const pdf::LocalTime today = GetSource().GetLocalTime();
  // The text alone can be the key because the style is the same throughout one call. A title makes
  // one form for all pages, "1/7" and "2/7" make one each. A text without a font is remembered
  // too, with its null form, and not tried again.
  std::map<std::u16string, SlotForm> by_text;
  return MakeChange(
      settings.pages,
      [&](const editors::PageFrame& page) {
        std::vector<PlacedForm> elements;
        for (int slot = 0; slot < std::ssize(settings.slots); ++slot) {
          if (settings.slots[slot].empty()) continue;
          const std::u16string text = ComposeSlotText(settings.slots[slot], page.index, pages, today);
          const auto [known, is_new] = by_text.try_emplace(text);
          if (is_new)
            known->second = MakeSlotForm(forms, text, settings.style, GetSource().GetWidgetFontMap());
          const SlotForm& form = known->second;
          if (!form.form) continue;
          CJXQ_Matrix matrix;
          const CJXQ_PointF corner = PlaceSlot(slot, form.size, page, settings);
          matrix.Translate(corner.x, corner.y);
          // The corner is measured on the page as it is seen, so the move comes first and
          // seen_to_page then takes the result to the page's own coordinates.
          elements.push_back({form.form, matrix * page.seen_to_page, text});
        }
        return elements;
      },
      old_elements);
}

std::string CVQZ_PdfPageHeaderFooterEditor::WriteSettingsXml(const HeaderFooterSettings& settings) const {
  CPWL_FontMap& fonts = GetSource().GetWidgetFontMap();
  const pdf::FontPtr font =
      fonts.GetFontByIndex(fonts.FontIndexForName(settings.style.font_name, pdf::FontCharset::kDefault));
  // Colour channels go from 0 to 255 here but from 0 to 1 in the XML: 128 becomes 0.501961.
  const auto part = [&](int channel) { return static_cast<float>(settings.style.color[channel]) / 255; };
  editors::SettingsXml xml("HeaderFooterSettings");
  xml.Element("Font").Attribute("name", font ? std::string_view(font->GetBaseFont()) : std::string_view());
  xml.Attribute("type", "Type0").Attribute("size", settings.style.size);
  xml.Element("Color").Attribute("r", part(0)).Attribute("g", part(1)).Attribute("b", part(2));
  xml.Element("Margin").Attribute("top", settings.margin_top).Attribute("left", settings.margin_left);
  xml.Attribute("right", settings.margin_right).Attribute("bottom", settings.margin_bottom);
  xml.Element("Appearance").Attribute("shrink", settings.shrink);
  xml.Attribute("fixedprint", static_cast<int>(settings.fixed_print));
  xml.Element("PageRange").Attribute("end", settings.pages.last_number.value_or(0) - 1);
  xml.Attribute("start", settings.pages.first_number.value_or(0) - 1);
  xml.Attribute("even", static_cast<int>(settings.pages.even_pages));
  xml.Attribute("odd", static_cast<int>(settings.pages.odd_pages));
  xml.Markup("<Page offset=\"" + std::to_string(settings.page_offset) + "\">" +
             editors::GetNumberFormatXml(settings.page_number_format) + "</Page>");
  xml.Markup(editors::GetDateFormatXml(settings.date_format));
  constexpr const char* kPlaces[] = {"Left", "Center", "Right"};
  for (int slot = 0; slot < std::ssize(settings.slots); ++slot) {
    const std::string place = kPlaces[slot % 3], band = slot < 3 ? "Header" : "Footer";
    // The band opens before slot 0 or 3 and closes after slot 2 or 5, which relies on the slots
    // standing in the order left, centre, right.
    if (slot % 3 == 0) xml.Markup("<" + band + ">");
    xml.Markup("<" + place + ">" + editors::WriteSlotXml(settings.slots[slot]) + "</" + place + ">");
    if (slot % 3 == 2) xml.Markup("</" + band + ">");
  }
  return xml.Finish();
}
