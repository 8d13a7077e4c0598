// Whole pages of the corpus as the orientation job meets them: opened, parsed and drawn once each, at half
// scale, many in one process. One benchmark for each kind of content that the corpus's index names.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <sstream>

#include "base/file_stream.h"
#include "graphics/device/render_device.h"
#include "host/heap.h"
#include "host/own_host.h"
#include "pdf/core/file/file_parser.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_options.h"
#include "testing/files.h"

namespace {

constexpr float kScale = 0.5f;
constexpr int kPagesOfEachFile = 10;

// The sound files that need no password and whose row in the index holds `word`.
std::vector<std::string> CorpusFilesWith(std::string_view word) {
  std::vector<std::string> paths;
  std::istringstream index(test::ReadFile(test::CorpusFile("index.tsv")));
  for (std::string row; std::getline(index, row);) {
    if (row.ends_with("\t\tsound") && row.find(word) != std::string::npos) {
      paths.push_back(test::CorpusFile(row.substr(0, row.find('\t'))));
    }
  }
  return paths;
}

void DrawPage(CJXQPDF_Document& document, int index) {
  CJXQPDF_Page page;
  page.Load(&document, document.GetPage(index));
  page.ParseContent();
  CJXQ_GeDevice device;
  const int height = base::CeilToInt(page.GetPageHeight() * kScale);
  if (!device.Create(base::CeilToInt(page.GetPageWidth() * kScale), height, DIB_Argb32)) return;

  CJXQPDF_RenderOptions options;
  options.flags |= pdf::render_flag::kLimitImageCache;
  options.CacheByteLimit = 2 << 20;
  CJXQPDF_RenderContext context;
  context.Init(page);
  const CJXQ_Matrix to_pixels{kScale, 0, 0, -kScale, 0, static_cast<float>(height)};
  context.AppendLayerAndRender(device, page, page.GetPageMatrix() * to_pixels, &options);
}

// Returns the number of pages drawn.
int DrawFile(const std::string& path) {
  CJXQPDF_Parser parser;
  if (parser.StartParse(CreateFileReadFromPath(path)) != pdf::ParseStatus::Success) return 0;
  const int count = std::min(parser.GetDocument()->GetPageCount(), kPagesOfEachFile);
  for (int index = 0; index < count; ++index) DrawPage(*parser.GetDocument(), index);
  return count;
}

void Pages(benchmark::State& state, std::string_view word) {
  const std::vector<std::string> paths = CorpusFilesWith(word);
  int64_t pages = 0;
  for (auto _ : state) {
    for (const std::string& path : paths) pages += DrawFile(path);
  }
  state.SetItemsProcessed(pages);
}

}  // namespace

int main(int argc, char** argv) {
  host::PrepareHeap();
  host::InstallOwnHost();
  for (const char* word : {"sound", "text", "picture-page", "transparency", "shading", "pattern", "type3"}) {
    benchmark::RegisterBenchmark(word, Pages, word)->Unit(benchmark::kMillisecond);
  }
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
