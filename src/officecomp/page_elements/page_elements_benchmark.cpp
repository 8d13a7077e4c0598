/*
 * Times how long it takes to put a text watermark on a document of 2000 pages with 100 lines of
 * text each, leaving out the opening of the document.
 */
#include <benchmark/benchmark.h>

#include "host/own_host.h"
#include "officecomp/page_elements/watermark_editor.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

void WatermarkOn2000Pages(benchmark::State& state) {
  host::InstallOwnHost();
  test::PdfBuilder pdf;
  std::string text = "BT /F 12 Tf ";
  // Baselines are 6 apart, from 700 down to 106, so all hundred lines have a place of their own.
  for (int i = 0; i < 100; ++i)
    text += "1 0 0 1 72 " + std::to_string(700 - 6 * i) + " Tm (A line of text) Tj ";
  const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  for (int i = 0; i < 2000; ++i) pdf.AddPage(text + "ET", "/Resources<</Font<</F " + font + ">>>>");
  const std::string file = pdf.Build();
  for (auto _ : state) {
    // Adding the watermark changes the document, so each round opens a new session from the same
    // bytes, with the clock stopped.
    state.PauseTiming();
    test::FormSession session(file);
    CVQZ_PdfPageWatermarkEditor editor(std::make_shared<officecomp::PageSource>(*session.environment));
    state.ResumeTiming();
    editor.AddPageElements({.text = u"DRAFT"});
  }
}
BENCHMARK(WatermarkOn2000Pages)->Unit(benchmark::kMillisecond);

}  // namespace
