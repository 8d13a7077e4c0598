// Measures lists with very many options.

#include <benchmark/benchmark.h>

#include "host/own_host.h"
#include "pdf/form/controls/list_box.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "testing/test_document.h"

namespace {

// A list of all the places in a country.
void OpenListOf20000(benchmark::State& state) {
  host::InstallOwnHost();
  test::TestDocument document;
  CPWL_FontMap fonts(*document);
  CPWL_CreateParams params;
  params.rect = {0, 200, 0, 100};
  params.font_map = &fonts;
  params.style = PWL_STYLE_VISIBLE | PWL_STYLE_BORDER | PWL_STYLE_VSCROLL | CPWL_ListBox::kMultipleSelection;
  for (auto _ : state) {
    CPWL_ListBox list;
    list.Create(params);
    for (int i = 0; i < 20'000; ++i) list.AddItem(i % 100 == 0 ? u"Łódź" : u"Saint-Germain-en-Laye");
    list.GetList().KeyEnd(/*shift=*/true, /*ctrl=*/false);
    benchmark::DoNotOptimize(list.GetList().GetFirstSelectedIndex());
  }
}
BENCHMARK(OpenListOf20000)->Unit(benchmark::kMillisecond);

}  // namespace
