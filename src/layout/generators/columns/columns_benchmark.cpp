// How the time for a form grows with its rows.

#include <benchmark/benchmark.h>

#include "host/own_host.h"
#include "testing/test_page.h"

namespace layout {
namespace {

// A line of text, and a rule under it.
void RuledForm(benchmark::State& state) {
  host::InstallOwnHost();
  constexpr float kPitch = 20;
  const auto rows = static_cast<int>(state.range(0));
  for (auto _ : state) {
    state.PauseTiming();
    test::TestPage page(595, kPitch * static_cast<float>(rows) + 100);
    for (int row = 0; row < rows; ++row) {
      const float y = 50 + kPitch * static_cast<float>(rows - row);
      page.Text("Name and address", {.x = 50, .y = y + 5});
      page.Line({50, y}, {545, y}, 1);
    }
    state.ResumeTiming();
    if (page.Recognize().root->GetContents().Count() == 0) state.SkipWithError("nothing was found");
  }
  state.SetComplexityN(rows);
}
BENCHMARK(RuledForm)->Arg(100)->Arg(1000)->Complexity()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace layout
