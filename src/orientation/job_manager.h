#pragma once

// All that a host application sees of the module. It loads the module, looks up the two functions at the end,
// and goes on through the manager's virtual operations, whose order is fixed. The module in turn works with
// the host's codecs, fonts and settings; a host that has none takes ours from host/host_hooks.h.

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

class CVQZ_PDFDocument;
template <typename T>
class QVector;

// The host's document object.
class IHostDocument {
 public:
  virtual ~IHostDocument() = default;

  // Returns an empty text when it has no file. Bytes of a path that are no UTF-8 are lone surrogates, U+DC80
  // to U+DCFF.
  virtual std::u16string GetFilePath() = 0;
  virtual CVQZ_PDFDocument* GetOpenDocument() = 0;  // may be null; host/document/own_document.h has one
  virtual int32_t GetPageCount() = 0;               // of the open document
};

// A page that needs turning.
struct RotateItem {
  int32_t reserved1 = -1;
  int32_t reserved2 = -1;
  bool listed = false;
  std::vector<int32_t> pageIndices;  // from 0; the module names one page in each item
  int32_t quarterTurns = 0;          // clockwise, 1 to 3, to be added to the page's rotation
};

namespace orientation {

enum ScanResult : int32_t { kScanFailed = -1, kPagesNeedTurning = 0, kNothingToTurn = 1 };

// How the module finds the host's objects. A list of exactly three is taken: an unused entry, the getter of
// the calling thread's engine context, the getter of its module object. They hold for the whole process.
using HostHook = void (*)();
using HostHooks = std::vector<HostHook>;

using PageHandler = std::function<void(int32_t page_index)>;
using ProgressHandler = std::function<void(int32_t page_index, int32_t page_count)>;

}  // namespace orientation

// Runs one scan at a time, on the caller's thread, and changes nothing in the document. Several managers may
// scan at once, each on a thread and with a document of its own. Handlers may be empty. No exception comes
// out: a scan in which one is thrown, by a handler too, has failed.
class IZPdfAiRotateLiteMgr {
 public:
  virtual ~IZPdfAiRotateLiteMgr() = default;

  // The document stays the host's.
  virtual void Init(int32_t unused, IHostDocument* document, const orientation::HostHooks& hooks) = 0;

  // Names the turned pages of the document that the host has open, and ends after `max_hits` of them.
  virtual orientation::ScanResult ScanOpenDocument(int32_t max_hits,
                                                   const orientation::PageHandler& on_page) = 0;

  // Lets the page under way finish and ends the scan with what it has found. May be called from a handler,
  // from another thread and from a signal handler.
  virtual void Cancel() = 0;

  // Opens the document's file by itself, so it fails on one that needs a password. `progress` is called
  // before each page. A failure leaves `count` as it was, which may be null; `items` must be given.
  virtual orientation::ScanResult ScanFile(int32_t* count, QVector<RotateItem>* items,
                                           const orientation::ProgressHandler& progress) = 0;

  // The same as Cancel.
  virtual void CancelFileScan() = 0;

  // Returns how many pages the last scan has passed over because they are lost, damaged or ask for endless
  // work.
  virtual int32_t CountUnreadPages() const = 0;

  // Tells why the last scan has failed, in a few words that stay valid; empty when it has not.
  virtual const char* ExplainFailure() const = 0;
};

extern "C" {

// Returns null for lack of memory.
[[gnu::visibility("default")]] IZPdfAiRotateLiteMgr* GetAiRotateLiteMgr();
[[gnu::visibility("default")]] void DeleteAiRotateLiteMgr(IZPdfAiRotateLiteMgr* manager);
}
