// A page of 50,000 paths under the pointer: a move should take less than 2 ms, a step of a drag less than 5.

#include <benchmark/benchmark.h>

#include <cmath>

#include "editors/manager/edit_manager.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

struct CrowdedPage : test::FormSession {
  explicit CrowdedPage(int paths) : test::FormSession(Build(paths)), view(Open(0)) {
    sdk().SetEditMode(pdf::EditMode::Content);
    manager().OpenPage(view);
  }
  static std::string Build(int paths) {
    std::string content;
    for (int i = 0; i < paths; ++i)
      content += std::to_string(i % 250 * 4) + " " + std::to_string(i / 250 * 4) + " 3 3 re f\n";
    // Painted last, so it lies above the squares. This is what DragStep drags.
    content += "400 300 200 100 re f\n";
    test::PdfBuilder pdf;
    pdf.AddPage(content, "/MediaBox[0 0 1000 800]");
    return pdf.Build();
  }
  CJXQPDF_EditManager& manager() { return FormFillEnvGetEditManager(*environment); }
  CPDFSDK_ViewPage& view;
};

void PointerMove(benchmark::State& state) {
  CrowdedPage page(50'000);
  float x = 0;
  for (auto _ : state) {
    // Steps of 1.7 along y = 401, inside a row of squares from 400 to 403 and just above the large
    // rectangle.
    x = x < 900 ? x + 1.7f : 0;
    page.manager().OnPointerMove(&page.view, 0, {x, 401});
  }
}
BENCHMARK(PointerMove)->Unit(benchmark::kMillisecond);

void DragStep(benchmark::State& state) {
  CrowdedPage page(static_cast<int>(state.range(0)));
  CJXQPDF_EditManager& manager = page.manager();
  // Inside the large rectangle, but in the gaps between the squares, which end at 503 and 351
  // here.
  const CJXQ_PointF start{503.5f, 351.5f};
  manager.OnPointerDown(&page.view, 0, start);
  manager.OnPointerUp(&page.view, 0, start);
  // The first click selects the rectangle; this second press begins the drag.
  manager.OnPointerDown(&page.view, 0, start);
  const CJXQPDF_EditHandle* const path = manager.GetFocusHandle();
  float x = start.x;
  for (auto _ : state) {
    x = x < 900 ? x + 1.7f : 410;
    manager.OnPointerMove(&page.view, 0, {x, 430});
  }
  // The pointer holds the rectangle 3.5 right of its centre at 500, so a tolerance of 10 suffices.
  if (!path || std::abs(path->track_rect.Center().x - x) > 10)
    state.SkipWithError("nothing is being dragged");
  manager.OnPointerUp(&page.view, 0, {x, 430});
}
// Pages of ten thousand objects have no guides any more.
BENCHMARK(DragStep)->Arg(9'000)->Arg(50'000)->Unit(benchmark::kMillisecond);

}  // namespace
