// Measures the parser of page content on long streams.

#include <benchmark/benchmark.h>

#include <string>

#include "host/own_host.h"
#include "testing/test_content.h"

namespace {

// Parses a page that holds `statement` ten thousand times.
void Parse(benchmark::State& state, std::string_view statement) {
  host::InstallOwnHost();
  std::string content;
  for (int i = 0; i < 10'000; ++i) content += statement;
  // Built before the timed loop, so that only the parsing counts.
  const test::TestContent page(content);
  // Without a reparse, later rounds could find the page already parsed and measure nothing.
  for (auto _ : state) page->ParseContent({}, /*reparse=*/true);
  state.SetBytesProcessed(state.iterations() * std::ssize(content));
  // Items are page objects. Each round yields the same number, so the size after the last one
  // serves for all.
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(page.size()));
}

// Mostly strings and numbers within one array operand.
BENCHMARK_CAPTURE(Parse, KernedLines,
                  "BT /F 9.96 Tf 72 700.5 Td [(The)-333(quic)28(k)-334(bro)27(wn)-333(fo)28(x)]TJ ET\n");
BENCHMARK_CAPTURE(Parse, TaggedWords,
                  "/P <</MCID 7>> BDC q 0 0 595 842 re W* n BT /F 11 Tf 1 0 0 1 72.02 700.5 Tm 0 g "
                  "[(w)4(ord)] TJ ET Q EMC\n");
// Mostly plain number operands and path building.
BENCHMARK_CAPTURE(Parse, StrokedCurves,
                  "q .2 .4 .6 RG 10.25 20.5 m 30.125 40.75 l 50.5 60.5 70.25 10.5 90.75 20.25 c h S Q\n");

}  // namespace
