#include "orientation/job_manager.h"

#include <QVector>
#include <atomic>
#include <new>
#include <optional>

#include "orientation/page_orientation.h"
#include "pdf/api/document_wrapper.h"
#include "services/engine_context.h"
#include "services/host_module.h"

namespace orientation {
namespace {

ScanResult ResultOf(int hits) { return hits == 0 ? kNothingToTurn : kPagesNeedTurning; }

class ZPdfAiRotateLiteMgr final : public IZPdfAiRotateLiteMgr {
 public:
  void Init(int32_t, IHostDocument* document, const HostHooks& hooks) override;
  ScanResult ScanOpenDocument(int32_t max_hits, const PageHandler& on_page) override;
  ScanResult ScanFile(int32_t* count, QVector<RotateItem>* items, const ProgressHandler& progress) override;
  void CancelFileScan() override { Cancel(); }
  void Cancel() override {
    stopped_ = true;
    page_callback_.Stop();
  }

 private:
  std::atomic<bool> stopped_ = false;
  IHostDocument* host_document_ = nullptr;
  ZPdfAIRotateRecognizeCallBack page_callback_;
};

void ZPdfAiRotateLiteMgr::Init(int32_t, IHostDocument* document, const HostHooks& hooks) {
  host_document_ = document;
  if (hooks.size() == 3 && hooks[1] && hooks[2]) {
    InstallRegistryHooks(reinterpret_cast<EngineContextGetter>(hooks[1]),
                         reinterpret_cast<HostModuleGetter>(hooks[2]));
  }
}

// Without the host's codecs and fonts no page can be read.
bool HasHost() { return GetThreadEngineContext() && GetThreadEngineContextB(); }

ScanResult ZPdfAiRotateLiteMgr::ScanOpenDocument(int32_t max_hits, const PageHandler& on_page) {
  CVQZ_PDFDocument* const wrapper = host_document_ ? host_document_->GetOpenDocument() : nullptr;
  CJXQPDF_Document* const document = wrapper ? wrapper->GetDocument() : nullptr;
  if (!document || !HasHost()) return kScanFailed;

  stopped_ = false;
  int hits = 0;
  const int page_count = host_document_->GetPageCount();
  for (int index = 0; index < page_count && !stopped_; ++index) {
    const std::optional<int> turns = CheckPage(*document, index, page_callback_);
    if (!turns) continue;
    if (*turns != 0) {
      ++hits;
      if (on_page) on_page(index);
    }
    if (hits >= max_hits) Cancel();
  }
  return ResultOf(hits);
}

ScanResult ZPdfAiRotateLiteMgr::ScanFile(int32_t* count, QVector<RotateItem>* items,
                                         const ProgressHandler& progress) try {
  if (!host_document_ || !items || !HasHost()) return kScanFailed;
  CVQZ_PDFDocument wrapper;
  if (wrapper.OpenFile(host_document_->GetFilePath()) != pdf::OpenResult::Opened) return kScanFailed;
  CJXQPDF_Document* const document = wrapper.GetDocument();
  if (!document) return kScanFailed;

  stopped_ = false;
  items->clear();
  int hits = 0;
  const int page_count = wrapper.GetPageCount();
  for (int index = 0; index < page_count && !stopped_; ++index) {
    if (progress) progress(index, page_count);
    if (const int turns = CheckPage(*document, index, page_callback_).value_or(0); turns != 0) {
      items->append({.listed = true, .pageIndices = {index}, .quarterTurns = turns});
      ++hits;
    }
  }
  if (count) *count = hits;
  return ResultOf(hits);
} catch (const std::bad_alloc&) {
  return kScanFailed;
}

}  // namespace
}  // namespace orientation

IZPdfAiRotateLiteMgr* GetAiRotateLiteMgr() { return new (std::nothrow) orientation::ZPdfAiRotateLiteMgr; }

void DeleteAiRotateLiteMgr(IZPdfAiRotateLiteMgr* manager) { delete manager; }
