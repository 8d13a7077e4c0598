// Forms with many rows, merged with their data and laid out.

#include <benchmark/benchmark.h>

#include <string>

#include "testing/test_form.h"
#include "xfa/data/merge.h"
#include "xfa/pages/layout_processor.h"
#include "xfa/som/plain_names.h"

namespace {

// Each round builds, merges and lays out a form from nothing; only the strings are made
// beforehand. 35 rows of 20 points fill the 700 of a page, so 1250 rows take 36 pages.
void RepeatedRows(benchmark::State& state) {
  const std::string form_template =
      "<subform name='f' layout='tb'><pageSet><pageArea><contentArea w='500pt' h='700pt'/><medium "
      "short='500pt' "
      "long='700pt'/></pageArea></pageSet><subform name='Row' layout='lr-tb' w='500pt'><occur max='-1'/>"
      "<field name='a' w='50pt' h='20pt'/><field name='b' w='50pt' h='20pt'/></subform></subform>";
  std::string data;
  for (int i = 0; i < state.range(0); ++i) data += "<Row><a>1</a><b>2</b></Row>";
  data = "<f>" + data + "</f>";
  for (auto _ : state) {
    test::TestForm form(
        form_template, data,
        {.scripts = xfa::MakeNamesOnlyContext, .layout = MakeLayoutProcessor, .merge = MakeDataMerge});
    form.document.GetMerge()->MergeFormData();
    form.document.EnsureLayoutProcessor()->RelayoutChanged();
    benchmark::DoNotOptimize(form.document.EnsureLayoutProcessor()->GetPageCount());
  }
}
// Between the two ends come the powers of the multiplier: 2048, 4096 and 8192. A time that more
// than doubles from one of these to the next shows growth worse than linear.
BENCHMARK(RepeatedRows)->RangeMultiplier(2)->Range(1250, 10'000)->Unit(benchmark::kMillisecond);

}  // namespace
