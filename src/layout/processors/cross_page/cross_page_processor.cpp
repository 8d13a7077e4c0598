/*
 * Matches the page's edges and middle with the records of earlier pages, then records the page
 * itself. Recording comes last, so that a page is not compared with itself and what was just set
 * apart enters its record as recognised. A page that PageFrame::Of turns down is neither compared
 * nor recorded.
 */
#include "layout/processors/cross_page/cross_page_processor.h"

#include "graphics/bitmap/bitmap.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/cross_page/band_candidates.h"
#include "layout/processors/cross_page/band_match.h"
#include "layout/processors/cross_page/page_recording.h"
#include "layout/processors/cross_page/page_tree.h"
#include "layout/processors/cross_page/repeated_watermark.h"

namespace layout {
namespace {

// The last page first, and pages whose header was sure before those with mere candidates.
void RecognizeRepeatedBand(const PageFrame& page, PageBand band) {
  const auto& records = page.history.records;
  const ElementList candidates = records.empty() ? ElementList() : CollectBandCandidates(page, band);
  if (candidates.empty()) return;
  for (const bool is_recognised : {true, false}) {
    for (auto record = records.rbegin(); record != records.rend(); ++record) {
      if (band.Of(*record).is_recognised != is_recognised) continue;
      // Checked before each record, for an earlier match or step may have set the band apart
      // already.
      if (FindDecorationGroup(page.root, band.kind)) return;
      MatchBandWithRecord(page, band, candidates, *record);
    }
  }
  if (band.IsHeader() && !FindDecorationGroup(page.root, band.kind))
    MatchRecurringHeaderRule(page, candidates);
}

}  // namespace

Status CJXQDFLR_CrossPageProcessor::Run(IJXQDFLR_CallBack*) {
  const std::optional<PageFrame> page = PageFrame::Of(context());
  if (!page) return kFinished;
  // One thumbnail serves the whole history. It takes its size from the first page that gets here,
  // about 141 by 200 pixels for 595 by 842 points.
  std::shared_ptr<CJXQ_DIBitmap>& thumbnail = page->history.watermark_thumbnail;
  if (!thumbnail) {
    thumbnail =
        CJXQ_DIBitmap::Make(static_cast<int>(page->thumbnail_scale * page->page_box.Width()),
                            static_cast<int>(page->thumbnail_scale * page->page_box.Height()), DIB_Argb32);
    if (!thumbnail) return kFinished;
  }
  RecognizeRepeatedWatermark(*page);
  RecognizeRepeatedBand(*page, kHeaderBand);
  RecognizeRepeatedBand(*page, kFooterBand);
  RecordCurrentPage(*page);
  return kFinished;
}

}  // namespace layout
