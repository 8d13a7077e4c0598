#pragma once

// A page as the editors and forms hold it. It knows its box from the start, and has content and annotations
// while anybody keeps it loaded. Loading changes nothing in the document.
//
//   const pdf::PageLoad load(document.GetPage(0));
//   if (load.IsComplete()) Use(*load->GetEnginePage());
//
// A wrapper whose page has left the document, or whose document is closed, is invalid and answers nothing.

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>

#include "base/geometry.h"
#include "base/private_data.h"
#include "pdf/annot/fwd.h"
#include "pdf/api/fwd.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/sdk/fwd.h"

class IJXQ_Page;
class IJXQ_Pause;

namespace pdf {

enum class LoadState { Failed = -1, NotLoaded = 0, Parsing = 1, Loaded = 3 };

struct PageSize {
  float width = 0, height = 0;
};

// A rectangle in points from its lower left corner; y grows upwards.
struct PageRect {
  float x = 0, y = 0, width = 0, height = 0;
};

}  // namespace pdf

// What exists of a page while it is loaded. Later members point into earlier ones.
struct CVQZ_PDFPageData {
  CVQZ_PDFPageData();
  ~CVQZ_PDFPageData();

  int load_count = 1;
  bool is_announced = false;                       // the editors know that its content is complete
  std::shared_ptr<CJXQPDF_Page> page;              // null for a page that an XFA form lays out
  std::unique_ptr<CJXQPDF_AnnotList> annotations;  // null for any page of a dynamic form
  std::unique_ptr<pdf::PageText> text;
  std::unique_ptr<pdf::PageTextFind> text_find;
};

class CVQZ_PDFPage : public std::enable_shared_from_this<CVQZ_PDFPage> {
 public:
  // Pages come from CVQZ_PDFDocument::GetPage. `xfa_page` is for XFA forms only.
  CVQZ_PDFPage(CVQZ_PDFDocument& owner, int index, std::shared_ptr<CPDFXFA_Page> xfa_page);
  ~CVQZ_PDFPage();

  bool IsValid() const;
  CVQZ_PDFDocument* GetOwner() const { return owner_; }
  CJXQPDF_Dictionary* GetDict() const { return dictionary_; }
  const std::shared_ptr<CPDFXFA_Page>& GetXfaPage() const { return xfa_page_; }
  int GetPageIndex() const;  // -1 when invalid

  // The crop box within the media box, unrotated.
  std::optional<CJXQ_FloatRect> GetPageBox() const;
  std::optional<pdf::PageRect> GetPageRect() const;
  pdf::PageSize GetSize() const;  // as shown
  int GetRotation() const;        // quarter turns clockwise, 0 to 3

  // Starts the parsing, and no more. Every Load that does not fail wants one Unload, which returns NotLoaded
  // if it was the last.
  pdf::LoadState Load();
  pdf::LoadState ContinueLoad(int milliseconds);
  pdf::LoadState ContinueLoad(IJXQ_Pause* pause);
  pdf::LoadState Unload();
  pdf::LoadState GetLoadState() const;
  // Between these two calls the last load cannot be undone.
  void BeginKeeping() { ++keep_count_; }
  void EndKeeping() { --keep_count_; }

  // All of these are null while the page is not loaded, and last until it is unloaded.
  CVQZ_PDFPageData* GetPageData() const { return data_.get(); }
  CJXQPDF_Page* GetEnginePage() const;
  CJXQPDF_AnnotList* GetAnnotList() const;
  pdf::PageText* GetTextPage(bool create);
  pdf::PageTextFind* GetTextFind(bool create);
  // Must be called after the content has been edited. The search starts afresh.
  bool RefreshPageText();

  // Returns what the form-fill environment knows this page by; null if it cannot know it now.
  IJXQ_Page* GetSdkKey() const;
  CPDFSDK_Annot* GetSdkAnnot(CJXQPDF_Annot& annot);

  // A page that is not loaded has no annotations. Handles of none are empty.
  int GetAnnotCount() const;
  CVQZ_PDFAnnotHandle GetAnnot(int index);
  CVQZ_PDFAnnotHandle FindAnnot(const CJXQPDF_Dictionary& dictionary);
  CVQZ_PDFAnnotHandle FindAnnotByObjNum(uint32_t number);  // the last; never a direct one

  // What editors keep about the loaded page. Both go with the last load.
  CJXQ_PrivateData caches;
  CJXQ_PrivateData lasting_caches;
  void ReleaseCaches(bool also_lasting);

  // The lock of all that loading changes.
  std::recursive_mutex& GetMutex() const { return mutex_; }

 private:
  friend class CVQZ_PDFDocument;

  bool MakePageData();
  void FollowDictionary();
  void DropPageData();
  void Release();
  bool IsLaidOut() const;

  mutable std::recursive_mutex mutex_;
  CVQZ_PDFDocument* owner_;
  std::atomic<int> index_;
  CJXQPDF_Dictionary* dictionary_;
  std::shared_ptr<CPDFXFA_Page> xfa_page_;
  std::unique_ptr<CVQZ_PDFPageData> data_;
  std::atomic<int> keep_count_ = 0;
};

using CVQZ_PDFPageImp = CVQZ_PDFPage;

namespace pdf {

// Holds a page loaded and completely parsed. The page may be null.
class PageLoad {
 public:
  explicit PageLoad(PagePtr page);
  PageLoad(const PageLoad&) = delete;
  PageLoad& operator=(const PageLoad&) = delete;
  ~PageLoad();

  bool IsComplete() const { return is_counted_ && page_->GetLoadState() == LoadState::Loaded; }
  CVQZ_PDFPage* operator->() const { return page_.get(); }

 private:
  const PagePtr page_;
  const bool is_counted_;
};

}  // namespace pdf
