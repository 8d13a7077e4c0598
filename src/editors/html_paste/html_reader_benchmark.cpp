// Measures how long large pasted documents take to read.

#include <benchmark/benchmark.h>

#include <string>

#include "editors/html_paste/html_reader.h"

namespace {

// 5 MB, as an office program writes them.
void BM_ReadStyledElements(benchmark::State& state) {
  std::u16string html =
      u"<html><head><style>p.text { font-family: \"Serif\"; font-size: 11pt }</style></head><body>";
  while (html.size() < 5'000'000) {
    html +=
        u"<p class=\"text\"><span style=\"font-size:12pt;color:#102030\">Some words and</span> "
        u"<b>more</b></p>\r\n";
  }
  for (auto _ : state) benchmark::DoNotOptimize(CJXQPDF_HtmlPasteReader(html).ReadRuns());
}
BENCHMARK(BM_ReadStyledElements)->Unit(benchmark::kMillisecond);

}  // namespace
