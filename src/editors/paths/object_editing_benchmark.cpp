// A page of 50,000 paths under the pointer: a move should take less than 2 ms, a step of a drag less than 5.

#include <benchmark/benchmark.h>

#include "editors/manager/edit_manager.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

struct CrowdedPage : test::FormSession {
  CrowdedPage() : test::FormSession(Build()), view(Open(0)) {
    sdk().SetEditMode(pdf::EditMode::Content);
    manager().OpenPage(view);
  }
  static std::string Build() {
    std::string content;
    for (int i = 0; i < 50'000; ++i)
      content += std::to_string(i % 250 * 4) + " " + std::to_string(i / 250 * 4) + " 3 3 re f\n";
    test::PdfBuilder pdf;
    pdf.AddPage(content, "/MediaBox[0 0 1000 800]");
    return pdf.Build();
  }
  CJXQPDF_EditManager& manager() { return FormFillEnvGetEditManager(*environment); }
  CPDFSDK_ViewPage& view;
};

void PointerMove(benchmark::State& state) {
  CrowdedPage page;
  float x = 0;
  for (auto _ : state) {
    x = x < 900 ? x + 1.7f : 0;
    page.manager().OnPointerMove(&page.view, 0, {x, 401});
  }
}
BENCHMARK(PointerMove)->Unit(benchmark::kMillisecond);

void DragStep(benchmark::State& state) {
  CrowdedPage page;
  page.manager().OnPointerDown(&page.view, 0, {401.5f, 401.5f});
  float x = 401.5f;
  for (auto _ : state) {
    x = x < 900 ? x + 1.7f : 400;
    page.manager().OnPointerMove(&page.view, 0, {x, 430});
  }
  page.manager().OnPointerUp(&page.view, 0, {x, 430});
}
BENCHMARK(DragStep)->Unit(benchmark::kMillisecond);

}  // namespace
