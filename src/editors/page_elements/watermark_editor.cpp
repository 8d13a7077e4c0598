/*
 * Turns the settings of a watermark into undoable changes of the document. Both ways of adding one
 * start alike: the settings go as XML into the options of the forms, and WatermarkForms hands each
 * page its form, made when first needed. Build then places every copy as a page element, while
 * AddPageElements with fixed print makes one annotation per page instead. RemoveOtherElements
 * gathers such annotations for removal.
 */
#include "editors/page_elements/watermark_editor.h"

#include <map>

#include "editors/page_elements/fixed_print.h"
#include "editors/page_elements/layer_change.h"
#include "editors/page_elements/settings_xml.h"
#include "editors/page_elements/watermark_look.h"
#include "pdf/page/page.h"

using editors::ElementForms;
using editors::WatermarkForm;
using editors::WatermarkSettings;

namespace {

// With fixed print the options name no layer, since the watermark is then an annotation; otherwise
// the layer carries the visibility on screen and on paper.
ElementForms::Options OptionsFor(const WatermarkSettings& settings, std::string xml) {
  ElementForms::Options options{.settings_xml = std::move(xml), .opacity = settings.opacity};
  if (!settings.fixed_print) {
    options.layer = {
        .name = "Watermark", .element = "FG", .on_print = settings.on_print, .on_screen = settings.on_screen};
  }
  return options;
}

// Pages of one size show one form.
class WatermarkForms {
 public:
  WatermarkForms(const WatermarkSettings& settings, ElementForms& forms, CPWL_FontMap& fonts)
      : settings_(settings), forms_(forms), fonts_(fonts) {}

  const WatermarkForm& For(const editors::PageFrame& page) {
    // Only a grid of text is built to the size of the page. Everything else shares the key (0, 0),
    // so a picture gets a single form even where page sizes are mixed. If MakeWatermarkForm comes
    // to read the page in another case, that case belongs here too, or pages would show a form
    // made for another size.
    const bool depends_on_page = settings_.tiling == editors::Tiling::Grid && !settings_.picture;
    const std::pair size = depends_on_page ? std::pair(page.width, page.height) : std::pair(0.0f, 0.0f);
    // A form that could not be made stays in the map as null and is not tried again. Nodes of a
    // std::map do not move, so references returned earlier stay valid while further sizes are
    // added.
    const auto [form, is_new] = by_size_.try_emplace(size);
    if (is_new) form->second = MakeWatermarkForm(settings_, page, forms_, fonts_);
    return form->second;
  }

 private:
  const WatermarkSettings& settings_;
  ElementForms& forms_;
  CPWL_FontMap& fonts_;
  std::map<std::pair<float, float>, WatermarkForm> by_size_;
};

}  // namespace

// Returns 0 for settings that can be used, else 1. PlaceRows uses the alignments as indexes into
// arrays of three, so they must lie between 0 and 2; cast to unsigned, -1 becomes a huge number
// and fails the same comparison as 3.
int CVQZ_PdfPageWatermarkEditor::CheckSettings(const WatermarkSettings& settings) {
  const auto is_alignment = [](auto value) { return static_cast<unsigned>(value) <= 2; };
  const bool shows_nothing = !settings.picture && settings.text.empty();
  return shows_nothing || !is_alignment(settings.horizontal) || !is_alignment(settings.vertical) ? 1 : 0;
}

float CVQZ_PdfPageWatermarkEditor::MeasureText(const WatermarkSettings& settings) {
  return editors::TextLook(settings.text, settings.style, GetSource().GetWidgetFontMap()).GetWidth();
}

editors::UndoItem CVQZ_PdfPageWatermarkEditor::Build(const WatermarkSettings& settings,
                                                     OldElements old_elements) {
  ElementForms forms(GetSource().GetDocument(), GetKind(), OptionsFor(settings, WriteSettingsXml(settings)));
  WatermarkForms by_page(settings, forms, GetSource().GetWidgetFontMap());
  editors::UndoItem change = MakeChange(
      settings.pages,
      [&](const editors::PageFrame& page) {
        std::vector<editors::PlacedForm> elements;
        const WatermarkForm& form = by_page.For(page);
        // Without a form, as when no font is found for the text, the page gets no elements.
        if (!form.form) return elements;
        for (const CJXQ_Matrix& matrix : PlaceWatermark(form, page, settings))
          elements.push_back({form.form, matrix});
        return elements;
      },
      old_elements);
  return editors::JoinChanges(std::move(change), ListLayer(ShareSource(), forms.GetGroupToList()));
}

bool CVQZ_PdfPageWatermarkEditor::AddPageElements(const WatermarkSettings& settings) {
  if (!settings.fixed_print) return ElementEditor::AddPageElements(settings);
  // Checked before anything is created, so a refusal leaves the document as it was.
  if (CheckSettings(settings) != 0) return false;
  CJXQPDF_Document& document = GetSource().GetDocument();
  ElementForms forms(document, GetKind(), OptionsFor(settings, WriteSettingsXml(settings)));
  WatermarkForms by_page(settings, forms, GetSource().GetWidgetFontMap());
  std::vector<editors::AnnotationChange::Entry> added;
  for (const int index : SelectPages(settings.pages)) {
    CJXQPDF_Dictionary& dictionary = *document.GetPage(index);
    CJXQPDF_Page page;
    page.Load(&document, &dictionary, /*create_render_cache=*/false);
    const editors::PageFrame frame = editors::PageFrame::Of(page);
    const WatermarkForm& form = by_page.For(frame);
    // The change names pages and annotations by object number, so a page without one is passed
    // over.
    if (!form.form || dictionary.GetObjNum() == 0) continue;
    // PlaceWatermark returns at least one matrix, so front() always exists. A grid of text is
    // still whole, because its copies lie within the form.
    const CJXQ_Matrix placement = PlaceWatermark(form, frame, settings).front();
    added.push_back(
        {dictionary.GetObjNum(), CreateFixedPrintAnnotation(form, placement, settings, forms)->GetObjNum()});
  }
  using editors::AnnotationChange;
  Make(editors::JoinChanges(
           std::make_unique<AnnotationChange>(ShareSource(), AnnotationChange::Kind::Adds, std::move(added)),
           ListLayer(ShareSource(), forms.GetGroupToList())),
       Undoable::Yes);
  return true;
}

editors::UndoItem CVQZ_PdfPageWatermarkEditor::RemoveOtherElements() {
  using editors::AnnotationChange;
  auto found = editors::CollectWatermarkAnnotations(GetSource().GetDocument());
  // Null stands for nothing to remove, so no empty change is made.
  if (found.empty()) return nullptr;
  return std::make_unique<AnnotationChange>(ShareSource(), AnnotationChange::Kind::Removes, std::move(found));
}

std::string CVQZ_PdfPageWatermarkEditor::WriteSettingsXml(const WatermarkSettings& settings) const {
  constexpr size_t kLongestInfo = 10'240;
  constexpr int kPercent = 10;
  const editors::TextStyle& style = settings.style;
  // Channels are written as shares of 1: 51 becomes 0.2.
  const auto part = [&](int channel) { return static_cast<float>(style.color[channel]) / 255; };
  const auto flag = [](bool value) { return static_cast<int>(value); };
  editors::SettingsXml xml("WatermarkSettings");
  if (settings.picture) {
    xml.Element("SourceFile").Attribute("name", "CurrentImage").Attribute("type", "");
  } else {
    xml.Element("Font").Attribute("name", "").Attribute("type", "TrueType").Attribute("size", style.size);
    xml.Attribute("underline", style.underline ? "true" : "false").Attribute("bold", flag(style.bold));
    xml.Attribute("italic", flag(style.italic)).Text(settings.text);
  }
  // A negative scale marks a relative one.
  xml.Element("Scale").Attribute("value", settings.is_relative ? -settings.scale : settings.scale);
  xml.Element("Rotation")
      .Attribute("value", settings.rotation)
      .Attribute("relative", flag(settings.is_relative));
  xml.Element("Opacity").Attribute("value", settings.opacity);
  xml.Element("Location").Attribute("ontop", flag(settings.on_top));
  xml.Element("Color").Attribute("r", part(0)).Attribute("g", part(1)).Attribute("b", part(2));
  xml.Element("Alignment").Attribute("unit", settings.offset_in_percent ? kPercent : 0);
  xml.Attribute("horizvalue", settings.offset.x).Attribute("vertvalue", settings.offset.y);
  xml.Attribute("horizalign", static_cast<int>(settings.horizontal));
  xml.Attribute("vertalign", static_cast<int>(settings.vertical));
  xml.Element("Appearance").Attribute("onscreen", flag(settings.on_screen));
  xml.Attribute("onprint", flag(settings.on_print)).Attribute("fixedprint", flag(settings.fixed_print));
  xml.Attribute("tilemode", static_cast<int>(settings.tiling)).Attribute("xinterval", settings.interval.x);
  xml.Attribute("yinterval", settings.interval.y).Attribute("lines", settings.rows);
  // An open end of the range is written as -1.
  xml.Element("PageRange").Attribute("end", settings.pages.last_number.value_or(-1));
  xml.Attribute("start", settings.pages.first_number.value_or(-1));
  xml.Attribute("even", flag(settings.pages.even_pages)).Attribute("odd", flag(settings.pages.odd_pages));
  // A longer record is cut at 10,240 bytes, not refused.
  xml.Element("CustomInfo")
      .Attribute("record", std::string_view(settings.custom_info).substr(0, kLongestInfo));
  return xml.Finish();
}
