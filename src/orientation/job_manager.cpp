/*
 * Walks the pages of a document one by one and reports those that are shown turned. Each scan
 * first goes through StartScan, which clears what the last scan has left and asks for the host's
 * objects, so Init must have named a document before. A PageChecks object made for the scan then
 * gives each page to CheckPage under a work budget that shrinks as pages prove costly. Cancel sets
 * a flag that the page loops read between pages, and exceptions end as a failed result with a
 * reason.
 */
#include "orientation/job_manager.h"

#include <QVector>
#include <atomic>
#include <new>
#include <optional>

#include "base/limits.h"
#include "base/work_limits.h"
#include "orientation/page_orientation.h"
#include "pdf/api/document_wrapper.h"
#include "pdf/core/objects/document.h"
#include "services/engine_context.h"
#include "services/host_module.h"

namespace orientation {
namespace {

// A literal, since no text could be put together once memory has run out.
constexpr const char* kThrown = "out of memory, or a handler has thrown an exception";

ScanResult ResultOf(int hits) { return hits == 0 ? kNothingToTurn : kPagesNeedTurning; }

// The pages of one scan, and what they cost.
class PageChecks {
 public:
  PageChecks(CJXQPDF_Document& document, CJXQDFAIRoate_CallBack& callback)
      : document_(document), callback_(callback) {}

  // Nothing for a page that cannot be read.
  std::optional<int> Check(int index) {
    using namespace base::limits;
    // A larger file earns more processor time for the scan and more work for each page.
    const int64_t work_for_size = document_.GetFileSize() * kWorkPerFileByte;
    const bool hurries = base::ProcessorTime() - start_ > kUnhurriedScanTime + work_for_size;
    // Each page that has used up its budget takes two halvings off the later ones, up to the
    // limit. After one such page the shift is 2, which leaves a quarter, if the limit allows it
    // and the scan does not hurry.
    const int halvings =
        std::max(std::min(2 * heavy_pages_, kMaxPageScanHalvings), hurries ? kHurriedPageScanHalvings : 0);
    base::WorkBudget work((kPageScanWork + work_for_size) >> halvings);
    std::optional<int> turns;
    {
      const base::BudgetScope scope(work);
      turns = CheckPage(document_, index, callback_);
    }
    // With the full budget a page has shown enough of itself to be judged.
    if (work.HasRefused() && halvings > 0) turns.reset();
    heavy_pages_ += work.HasRefused();
    // Comes after the reset above, so a page whose judgement was dropped counts as unread too.
    unread_pages_ += !turns;
    return turns;
  }

  int unread_pages() const { return unread_pages_; }

 private:
  CJXQPDF_Document& document_;
  CJXQDFAIRoate_CallBack& callback_;
  // Taken when the scan's pages begin, so the opening of the file in ScanFile does not count.
  const int64_t start_ = base::ProcessorTime();
  int heavy_pages_ = 0;
  int unread_pages_ = 0;
};

class ZPdfAiRotateLiteMgr final : public IZPdfAiRotateLiteMgr {
 public:
  void Init(int32_t, IHostDocument* document, const HostHooks& hooks) override;
  ScanResult ScanOpenDocument(int32_t max_hits, const PageHandler& on_page) override;
  ScanResult ScanFile(int32_t* count, QVector<RotateItem>* items, const ProgressHandler& progress) override;
  void CancelFileScan() override { Cancel(); }
  int32_t CountUnreadPages() const override { return unread_pages_; }
  const char* ExplainFailure() const override { return failure_; }
  void Cancel() override {
    // CheckPage clears the callback for every page, so it is this flag that lasts until the next
    // scan.
    stopped_ = true;
    page_callback_.Stop();
  }

 private:
  bool StartScan();
  ScanResult Fail(const char* reason) {
    // Keeps the pointer and copies nothing, so the text must outlive the call.
    failure_ = reason;
    return kScanFailed;
  }

  std::atomic<bool> stopped_ = false;
  int32_t unread_pages_ = 0;
  const char* failure_ = "";
  IHostDocument* host_document_ = nullptr;
  CJXQDFAIRoate_CallBack page_callback_;
};

void ZPdfAiRotateLiteMgr::Init(int32_t, IHostDocument* document, const HostHooks& hooks) {
  host_document_ = document;
  // A list of another length, or with a null getter, is passed over silently; StartScan finds out
  // whether the objects are there.
  if (hooks.size() == 3 && hooks[1] && hooks[2]) {
    InstallRegistryHooks(reinterpret_cast<EngineContextGetter>(hooks[1]),
                         reinterpret_cast<HostModuleGetter>(hooks[2]));
  }
}

// False without a host's objects and its document.
bool ZPdfAiRotateLiteMgr::StartScan() {
  stopped_ = false;  // before the file is opened, so that a Cancel meanwhile counts
  unread_pages_ = 0;
  failure_ = "";
  if (!GetThreadEngineContext() || !GetThreadHostModule()) {
    Fail("Init was given no codecs and fonts");
  } else if (!host_document_) {
    Fail("Init was given no document");
  }
  // Success is read off the empty text, so no reason for a failure may be empty.
  return *failure_ == '\0';
}

ScanResult ZPdfAiRotateLiteMgr::ScanOpenDocument(int32_t max_hits, const PageHandler& on_page) try {
  if (!StartScan()) return kScanFailed;
  CVQZ_PDFDocument* const wrapper = host_document_->GetOpenDocument();
  CJXQPDF_Document* const document = wrapper ? wrapper->GetDocument() : nullptr;
  if (!document) return Fail("no document is open");

  int hits = 0;
  PageChecks checks(*document, page_callback_);
  const int page_count = host_document_->GetPageCount();
  for (int index = 0; index < page_count && !stopped_; ++index) {
    const std::optional<int> turns = checks.Check(index);
    // Stored before the handler runs, so the count holds even if the handler throws.
    unread_pages_ = checks.unread_pages();
    if (!turns) continue;
    if (*turns != 0) {
      ++hits;
      if (on_page) on_page(index);
    }
    // Checked after the page, so with a limit of 0 the scan still judges one readable page.
    if (hits >= max_hits) Cancel();
  }
  return ResultOf(hits);
} catch (...) {  // a host may be built so that it cannot catch anything
  return Fail(kThrown);
}

ScanResult ZPdfAiRotateLiteMgr::ScanFile(int32_t* count, QVector<RotateItem>* items,
                                         const ProgressHandler& progress) try {
  if (!StartScan()) return kScanFailed;
  if (!items) return Fail("there is no list for the result");
  CVQZ_PDFDocument wrapper;
  const pdf::OpenResult opened = wrapper.OpenFile(host_document_->GetFilePath());
  CJXQPDF_Document* const document = wrapper.GetDocument();
  if (!pdf::HasOpenPages(opened) || !document) return Fail(pdf::Describe(opened).data());

  // Cleared only once the file is open; a failure before this leaves the host's list alone.
  items->clear();
  int hits = 0;
  PageChecks checks(*document, page_callback_);
  const int page_count = wrapper.GetPageCount();
  for (int index = 0; index < page_count && !stopped_; ++index) {
    if (progress) progress(index, page_count);
    // An unread page is not listed; only the count of unread pages tells of it.
    const int turns = checks.Check(index).value_or(0);
    unread_pages_ = checks.unread_pages();
    if (turns != 0) {
      items->append({.listed = true, .pageIndices = {index}, .quarterTurns = turns});
      ++hits;
    }
  }
  if (count) *count = hits;
  return ResultOf(hits);
} catch (...) {
  return Fail(kThrown);
}

}  // namespace
}  // namespace orientation

IZPdfAiRotateLiteMgr* GetAiRotateLiteMgr() { return new (std::nothrow) orientation::ZPdfAiRotateLiteMgr; }

// The module frees what it has allocated itself. Null does nothing.
void DeleteAiRotateLiteMgr(IZPdfAiRotateLiteMgr* manager) { delete manager; }
