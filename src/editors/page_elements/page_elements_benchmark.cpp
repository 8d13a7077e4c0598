// Elements on 2,000 pages of text. A watermark should take less than 2 s.

#include <benchmark/benchmark.h>

#include "editors/page_elements/header_footer_editor.h"
#include "editors/page_elements/watermark_editor.h"
#include "host/own_host.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

// Each page has 100 lines from y = 700 down to 106. Tm sets an absolute position, so the lines do
// not depend on each other. All pages share one font object but have contents of their own.
std::string LongDocument() {
  test::PdfBuilder pdf;
  std::string text = "BT /F 12 Tf ";
  for (int i = 0; i < 100; ++i)
    text += "1 0 0 1 72 " + std::to_string(700 - 6 * i) + " Tm (A line of text) Tj ";
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  for (int i = 0; i < 2000; ++i) pdf.AddPage(text + "ET", "/Resources<</Font<</F " + font + ">>>>");
  return pdf.Build();
}

template <class Editor, class Settings>
void AddToAllPages(benchmark::State& state, const Settings& settings) {
  host::InstallOwnHost();
  const std::string file = LongDocument();
  for (auto _ : state) {
    // Every round starts from a freshly opened document, so elements do not pile up, and opening
    // it is not timed. Closing it at the end of the round is.
    state.PauseTiming();
    test::FormSession session(file);
    Editor editor(std::make_shared<editors::PageSource>(*session.environment));
    state.ResumeTiming();
    editor.AddPageElements(settings);
  }
}

void Watermark(benchmark::State& state) {
  AddToAllPages<CVQZ_PdfPageWatermarkEditor>(state, editors::WatermarkSettings{.text = u"DRAFT"});
}
BENCHMARK(Watermark)->Unit(benchmark::kMillisecond);

// The opposite of the watermark: the text differs on every page, so the editor has to make 2,000
// forms instead of sharing one.
void PageNumbers(benchmark::State& state) {
  editors::HeaderFooterSettings settings;
  settings.slots[editors::HeaderFooterSettings::FooterCentre] = {
      {.kind = editors::HeaderFooterTextItem::PageNumber, .number_format = 2}};
  AddToAllPages<CVQZ_PdfPageHeaderFooterEditor>(state, settings);
}
BENCHMARK(PageNumbers)->Unit(benchmark::kMillisecond);

}  // namespace
