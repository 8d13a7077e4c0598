// The helpers that the rules ask most, on the corpus's fifty pages with the most elements. Each run has
// elements that nobody has asked before, so what they keep counts once, as in a real job.

#include <benchmark/benchmark.h>

#include <fstream>

#include "host/own_host.h"
#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/framework/observer.h"
#include "layout/job/page_context.h"
#include "pdf/page/page.h"
#include "testing/files.h"
#include "testing/test_document.h"

namespace layout {
namespace {

using benchmark::DoNotOptimize;

// A page after the parsing step.
class ParsedPage : RecognitionObserver {
 public:
  // Runs the job until it no longer asks to be continued, then copies the content of its result.
  // Without a result the list stays empty.
  ParsedPage(CJXQPDF_Document& document, int index) {
    page_.Load(&document, document.GetPage(index));
    options_.observer = this;
    Status status = job_->Start(&page_, &options_);
    while (status == kToBeContinued) status = job_->Continue(nullptr);
    if (const auto* root = job_->GetResult()) elements.assign(Content(*root).begin(), Content(*root).end());
  }

  // Needs at least one element, since the page's box is reached through the first.
  CJXQDFLR_PixelGrid Grid() const {
    return {elements.front()->GetRecognizeContext().GetPageRect(), kDefaultFontSize / 2};
  }

  ElementList elements;
  LayerBitmap thumbnail;

 private:
  bool StepFinished(std::string_view, CJXQDFLR_RecognizeContext&) override { return false; }

  CJXQPDF_Page page_;
  CJXQDFLR_RecognizeOptions options_;
  // Declared last, so it is destroyed first, while the page and the options it was given pointers
  // to still exist. Being const, it also keeps the class from being moved, which would leave the
  // observer pointer behind.
  const std::unique_ptr<IJXQDFLR_Context> job_ = CreatePageContext();
};

// Remembers where a page is, not the parsed page, because Helper has to parse it afresh for every
// run.
struct CorpusPage {
  std::string file;
  int index = 0;
  size_t elements = 0;
};

std::vector<CorpusPage> FindBusiestPages() {
  constexpr size_t kPages = 50;
  host::InstallOwnHost();
  std::vector<CorpusPage> pages;
  std::ifstream index(test::CorpusFile("index.tsv"));
  for (std::string line; std::getline(index, line);) {
    // The file name runs up to the first tab; the column before the last one must be empty.
    if (!line.ends_with("\t\tsound")) continue;  // and without a password
    const std::string file = line.substr(0, line.find('\t'));
    const auto document = test::TestDocument::FromCorpus(file);
    for (int page = 0; page < document->GetPageCount(); ++page) {
      // The parsed page lives just long enough to be counted.
      if (document->GetPage(page)) pages.push_back({file, page, ParsedPage(*document, page).elements.size()});
    }
  }
  // Stable, so pages with equal counts keep the order of the index and the choice does not vary
  // between runs.
  std::ranges::stable_sort(pages, std::greater{}, &CorpusPage::elements);
  pages.resize(std::min(pages.size(), kPages));
  return pages;
}

using Work = void (*)(ParsedPage&);

// Times `work` on each page. Its items are elements.
void Helper(benchmark::State& state, Work prepare, Work work) {
  // The search runs once, before the timed loop of the first benchmark, and the later ones share
  // its result.
  static const std::vector<CorpusPage> pages = FindBusiestPages();
  int64_t elements = 0;
  for (auto _ : state) {
    // Opening, parsing, preparing and destroying a page stay off the clock. The timer has to be
    // running again when the loop ends, hence the last ResumeTiming.
    state.PauseTiming();
    for (const CorpusPage& place : pages) {
      const auto document = test::TestDocument::FromCorpus(place.file);
      ParsedPage page(*document, place.index);
      prepare(page);
      state.ResumeTiming();
      work(page);
      state.PauseTiming();
      elements += std::ssize(page.elements);
    }
    state.ResumeTiming();
  }
  state.SetItemsProcessed(elements);
}

void Nothing(ParsedPage&) {}

// Also prepares most other benchmarks, so that the first request for the boxes is not charged to
// them.
void Boxes(ParsedPage& page) { DoNotOptimize(BoxOf(page.elements)); }

void PixelBoxes(ParsedPage& page) {
  const CJXQDFLR_PixelGrid grid = page.Grid();
  for (const auto* element : page.elements) DoNotOptimize(ClipRectToGrid(grid, BoxOf(*element)));
}

// Reorders the page's own list, so there is no result to protect from the optimizer.
void Sorting(ParsedPage& page) { SortElementsByOrientation(page.elements, ReadingFrame(), kHead); }

void Colors(ParsedPage& page) {
  for (const auto* element : page.elements) DoNotOptimize(GetElementColor(*element));
}

void ColorsOfGroups(ParsedPage& page) {
  constexpr size_t kGroup = 8;
  // An incomplete last group is left out: 20 elements make two groups of eight, and four are not
  // asked.
  for (size_t first = 0; first + kGroup <= page.elements.size(); first += kGroup) {
    DoNotOptimize(GetElementsColor(ElementSpan(page.elements).subspan(first, kGroup), false));
  }
}

void InkBoxes(ParsedPage& page) {
  for (const auto* element : page.elements) DoNotOptimize(GetElementInkBox(*element));
}

void RuleTests(ParsedPage& page) {
  for (const auto* element : page.elements) DoNotOptimize(PathElementIsRuleWithin(*element, true));
}

// Leaves its bitmap in the page, where Rulings and GridTest find it when this is their
// preparation.
void Thumbnail(ParsedPage& page) {
  const CJXQDFLR_ThumbnailOptions options{.detail = true, .segment_analysis = true, .text_rules = true};
  page.thumbnail = CJXQDFLR_ThumbnailColourOrigin(page.Grid(), options).RenderTrimmed(page.elements).bitmap;
}

void Layer(ParsedPage& page) {
  const RecipeRef recipe = MakeCounted<CJXQDFLR_SectRecipe>();
  // The grid must be set before the layer is created from the recipe.
  recipe->canvas->grid = page.Grid();
  const LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(*recipe, page.elements);
  if (layer) DoNotOptimize(layer->picture());
}

void Rulings(ParsedPage& page) {
  // A page without a picture costs next to nothing here, yet its elements still count as items.
  if (page.thumbnail) DoNotOptimize(AdjacentIndexRatios(FindBitmapLines(*page.thumbnail)));
}

void GridTest(ParsedPage& page) {
  if (page.thumbnail) DoNotOptimize(BitmapShowsGrid(*page.thumbnail, false, Edition::Full));
}

// One iteration, since it already covers all the chosen pages. Mind the order: the macro takes the
// work first, Helper takes the preparation first.
#define HELPER_BENCHMARK(work, prepare) \
  BENCHMARK_CAPTURE(Helper, work, prepare, work)->Iterations(1)->Unit(benchmark::kMillisecond)

HELPER_BENCHMARK(Boxes, Nothing);
HELPER_BENCHMARK(PixelBoxes, Boxes);
HELPER_BENCHMARK(Sorting, Boxes);
HELPER_BENCHMARK(Colors, Boxes);
HELPER_BENCHMARK(ColorsOfGroups, Boxes);
HELPER_BENCHMARK(InkBoxes, Boxes);
HELPER_BENCHMARK(RuleTests, Boxes);
HELPER_BENCHMARK(Thumbnail, Boxes);
HELPER_BENCHMARK(Layer, Boxes);
HELPER_BENCHMARK(Rulings, Thumbnail);
HELPER_BENCHMARK(GridTest, Thumbnail);

}  // namespace
}  // namespace layout
