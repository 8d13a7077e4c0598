/*
 * Implements the page wrapper, whose loaded state is one CVQZ_PDFPageData with a count of loads.
 * The first Load creates it, ContinueLoad parses it and tells the form and the editors, and the
 * Unload that brings the count to zero drops it. Text, search and annotations hang on that data
 * and go with it. A recursive mutex guards it, because these methods call one another, and are
 * called back by the form, while they hold the lock.
 */
#include "pdf/api/page_wrapper.h"

#include <utility>

#include "base/pause.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/api/annotation_handle.h"
#include "pdf/api/document_helpers.h"
#include "pdf/api/document_wrapper.h"
#include "pdf/core/objects/document.h"
#include "pdf/sdk/xfa_page.h"

using pdf::LoadState;

namespace {

constexpr CJXQ_FloatRect kA4 = CJXQ_FloatRect::FromCorners(0, 0, 595, 842);

// An entry that is missing or is no array gives an empty rectangle, which the caller treats as
// absent. Normalizing puts swapped corners in order.
CJXQ_FloatRect InheritedBox(CJXQPDF_Dictionary* page, std::string_view key) {
  const CJXQPDF_Array* box = ToArray(CJXQPDF_Page::GetInheritableAttr(page, key));
  return box ? box->GetRect().Normalized() : CJXQ_FloatRect();
}

}  // namespace

CVQZ_PDFPageData::CVQZ_PDFPageData() = default;
CVQZ_PDFPageData::~CVQZ_PDFPageData() = default;

CVQZ_PDFPage::CVQZ_PDFPage(CVQZ_PDFDocument& owner, int index, std::shared_ptr<CPDFXFA_Page> xfa_page)
    : owner_(&owner),
      index_(index),
      dictionary_(owner.GetDocument()->GetPage(index)),
      xfa_page_(std::move(xfa_page)) {}

CVQZ_PDFPage::~CVQZ_PDFPage() = default;

bool CVQZ_PDFPage::IsValid() const { return dictionary_ || xfa_page_; }

// The PDF pages of such a form only ask for another viewer.
bool CVQZ_PDFPage::IsLaidOut() const { return xfa_page_ && owner_->HasLaidOutPages(); }

int CVQZ_PDFPage::GetPageIndex() const {
  if (!IsValid()) return -1;
  CJXQPDF_Document& document = *owner_->GetDocument();
  // The remembered index is tried first, and the page is searched by object number only if another
  // dictionary now stands there.
  if (IsLaidOut() || document.GetPage(index_) == dictionary_) return index_;
  return dictionary_ ? document.GetPageIndex(dictionary_->GetObjNum()) : -1;
}

std::optional<CJXQ_FloatRect> CVQZ_PDFPage::GetPageBox() const {
  const std::scoped_lock lock(mutex_);
  if (!IsValid()) return std::nullopt;
  if (IsLaidOut()) return xfa_page_->GetViewBox();
  CJXQ_FloatRect media = InheritedBox(dictionary_, "MediaBox");
  if (media.IsEmpty()) media = kA4;
  const CJXQ_FloatRect crop = InheritedBox(dictionary_, "CropBox");
  // A media box [0 0 100 50] with a crop box from (10, 10) to (500, 500) leaves 10 to 100 by 10 to
  // 50, so 90 by 40.
  return crop.IsEmpty() ? media : crop.Intersected(media);
}

std::optional<pdf::PageRect> CVQZ_PDFPage::GetPageRect() const {
  const std::optional<CJXQ_FloatRect> box = GetPageBox();
  if (!box) return std::nullopt;
  return pdf::PageRect{box->left, box->bottom, box->Width(), box->Height()};
}

pdf::PageSize CVQZ_PDFPage::GetSize() const {
  const CJXQ_FloatRect box = GetPageBox().value_or(CJXQ_FloatRect());
  // An odd number of quarter turns swaps width and height.
  return GetRotation() % 2 ? pdf::PageSize{box.Height(), box.Width()}
                           : pdf::PageSize{box.Width(), box.Height()};
}

int CVQZ_PDFPage::GetRotation() const {
  const std::scoped_lock lock(mutex_);
  if (IsLaidOut()) return xfa_page_->GetRotation();
  const CJXQPDF_Object* degrees = CJXQPDF_Page::GetInheritableAttr(dictionary_, "Rotate");
  // The remainder keeps the sign of the dividend, hence the added 4: -90 gives -1 and then 3, and
  // 450 gives 5 and then 1. Angles short of a quarter turn are cut off, so 45 gives 0.
  return degrees ? (degrees->GetInteger() / 90 % 4 + 4) % 4 : 0;
}

LoadState CVQZ_PDFPage::GetLoadState() const {
  const std::scoped_lock lock(mutex_);
  if (!IsValid()) return LoadState::Failed;
  if (!data_) return LoadState::NotLoaded;
  // A page without an engine page, laid out by an XFA form, has nothing to parse here and counts
  // as loaded.
  const bool is_parsing = data_->page && data_->page->GetParseState() == pdf::ParseState::Parsing;
  return is_parsing ? LoadState::Parsing : LoadState::Loaded;
}

LoadState CVQZ_PDFPage::Load() {
  const std::scoped_lock lock(mutex_);
  if (data_) {
    // New data starts with a count of 1, so only a repeated load is added here. A failed Load
    // counts nothing and wants no Unload.
    ++data_->load_count;
  } else if (!IsValid() || !MakePageData()) {
    return LoadState::Failed;
  }
  if (data_->annotations) owner_->GetHelpers().ShowMissingAppearances(*data_->annotations);
  return GetLoadState();
}

bool CVQZ_PDFPage::MakePageData() {
  // Built aside and stored at the end, so that a failure leaves the page not loaded.
  auto data = std::make_unique<CVQZ_PDFPageData>();
  if (owner_->IsFullXfa()) {
    if (!xfa_page_ || !xfa_page_->LoadPage()) return false;
    data->page = xfa_page_->SharePDFPage();
  } else {
    if (!dictionary_) return false;
    data->page = std::make_shared<CJXQPDF_Page>();
    data->page->Load(owner_->GetDocument(), dictionary_);
    data->annotations = std::make_unique<CJXQPDF_AnnotList>(*data->page);
    data->page->StartParse();
    // Both wrappers then share one engine page; DropPageData takes it away from the XFA page
    // again.
    if (xfa_page_) xfa_page_->SetPDFPage(data->page);
  }
  data_ = std::move(data);
  return true;
}

// A page that has been turned or cropped stays loaded, with all that can be undone on it.
void CVQZ_PDFPage::FollowDictionary() {
  const std::scoped_lock lock(mutex_);
  CJXQPDF_Page* const page = GetEnginePage();
  if (!page || !dictionary_ || IsLaidOut()) return;
  // A second page is read from the dictionary just to compare matrix and box. Only if they differ
  // is the existing page loaded again, in place, so that pointers to it stay good.
  CJXQPDF_Page now;
  now.Load(owner_->GetDocument(), dictionary_, /*create_render_cache=*/false);
  if (now.GetPageMatrix() == page->GetPageMatrix() && now.GetBBox() == page->GetBBox()) return;
  page->Load(owner_->GetDocument(), dictionary_, /*create_render_cache=*/false);
  RefreshPageText();
}

LoadState CVQZ_PDFPage::ContinueLoad(int milliseconds) {
  CJX_Pause pause;
  pause.SetTimeout(milliseconds);
  return ContinueLoad(&pause);
}

LoadState CVQZ_PDFPage::ContinueLoad(IJXQ_Pause* pause) {
  std::unique_lock lock(mutex_);
  if (!data_) return LoadState::Failed;
  const bool was_parsing = GetLoadState() == LoadState::Parsing;
  if (was_parsing) data_->page->ContinueParse(pause);
  // The flag is set only once the page is Loaded, and under the lock, so that the editors are told
  // a single time even if they call back into this method.
  const bool is_new = GetLoadState() == LoadState::Loaded && !std::exchange(data_->is_announced, true);
  lock.unlock();

  owner_->GetFormFillEnvironment().OnPageInUse(*this);
  // If Release ran during the call before, owner_ is null by now.
  if (is_new && owner_) owner_->OnPageLoaded(*this);
  return GetLoadState();
}

LoadState CVQZ_PDFPage::Unload() {
  const std::scoped_lock lock(mutex_);
  if (!data_) return LoadState::Failed;
  if (data_->load_count == 1) {
    // The count stays at 1, so the caller still owes this Unload after EndKeeping.
    if (keep_count_ > 0) return GetLoadState();
    // The form may load the page meanwhile, for a moment or for good; neither is a last load.
    ++data_->load_count;
    owner_->GetFormFillEnvironment().OnPageUnloading(*this);
    // The page may have been released during the call, and its data with it.
    if (!data_) return LoadState::Failed;
    --data_->load_count;
  }
  // If the form kept a load of its own during the call, the count goes from 2 to 1 here and the
  // page stays loaded.
  if (--data_->load_count == 0) DropPageData();
  return GetLoadState();
}

void CVQZ_PDFPage::DropPageData() {
  // The caches are about the loaded page, so they are cleared while it still exists.
  ReleaseCaches(/*also_lasting=*/true);
  if (xfa_page_) xfa_page_->SetPDFPage(nullptr);
  data_.reset();
}

// However many loads are still counted: the page itself is going.
void CVQZ_PDFPage::Release() {
  const std::scoped_lock lock(mutex_);
  if (data_) {
    // Keeps an Unload made during the call from being the last, which would tell the form again
    // from within.
    ++data_->load_count;
    owner_->GetFormFillEnvironment().OnPageUnloading(*this);
  }
  // Must come before xfa_page_ is reset, because it detaches the engine page through it.
  DropPageData();
  xfa_page_.reset();
  dictionary_ = nullptr;
  owner_ = nullptr;
}

void CVQZ_PDFPage::ReleaseCaches(bool also_lasting) {
  const std::scoped_lock lock(mutex_);
  caches.ClearAll();
  if (also_lasting) lasting_caches.ClearAll();
}

CJXQPDF_Page* CVQZ_PDFPage::GetEnginePage() const {
  const std::scoped_lock lock(mutex_);
  return data_ ? data_->page.get() : nullptr;
}

pdf::PageText* CVQZ_PDFPage::GetTextPage(bool create) {
  const std::scoped_lock lock(mutex_);
  if (!GetEnginePage()) return nullptr;
  if (!data_->text && create) {
    std::unique_ptr<pdf::PageText> text = owner_->GetHelpers().MakePageText(*owner_);
    // Text that fails to load is not kept, so the next call with `create` tries again.
    if (text && text->Load(*data_->page)) data_->text = std::move(text);
  }
  return data_->text.get();
}

pdf::PageTextFind* CVQZ_PDFPage::GetTextFind(bool create) {
  const std::scoped_lock lock(mutex_);
  pdf::PageText* text = GetTextPage(create);
  if (!text) return nullptr;
  if (!data_->text_find && create) data_->text_find = text->MakeFind();
  return data_->text_find.get();
}

bool CVQZ_PDFPage::RefreshPageText() {
  const std::scoped_lock lock(mutex_);
  if (GetLoadState() != LoadState::Loaded) return false;
  // The search refers to the text that is about to be replaced, so it goes first. Where no text
  // was made yet there is nothing to refresh, and the result is true.
  data_->text_find.reset();
  return !data_->text || data_->text->Load(*data_->page);
}

IJXQ_Page* CVQZ_PDFPage::GetSdkKey() const {
  // The XFA page is there whether loaded or not, but an engine page exists only while loaded. The
  // form must therefore be told of an unload before the data is dropped.
  if (xfa_page_) return xfa_page_.get();
  return GetEnginePage();
}

CPDFSDK_Annot* CVQZ_PDFPage::GetSdkAnnot(CJXQPDF_Annot& annot) {
  const std::scoped_lock lock(mutex_);
  if (!data_) return nullptr;
  // A load for the length of this query, taken back by the Unload below. If that turns out to be
  // the last one, the annotation found has gone with the page, and null is returned.
  ++data_->load_count;
  pdf::FormFillHolder& forms = owner_->GetFormFillEnvironment();
  forms.OnPageInUse(*this);
  CPDFSDK_Annot* found = forms.GetSdkAnnot(*this, annot);
  return Unload() == LoadState::NotLoaded ? nullptr : found;
}

CJXQPDF_AnnotList* CVQZ_PDFPage::GetAnnotList() const { return data_ ? data_->annotations.get() : nullptr; }

int CVQZ_PDFPage::GetAnnotCount() const {
  const std::scoped_lock lock(mutex_);
  return GetAnnotList() ? static_cast<int>(GetAnnotList()->GetAnnots().size()) : 0;
}

CVQZ_PDFAnnotHandle CVQZ_PDFPage::GetAnnot(int index) {
  const std::scoped_lock lock(mutex_);
  if (index < 0 || index >= GetAnnotCount()) return {};
  return {shared_from_this(), GetAnnotList()->GetAnnots()[index]};
}

CVQZ_PDFAnnotHandle CVQZ_PDFPage::FindAnnot(const CJXQPDF_Dictionary& dictionary) {
  const std::scoped_lock lock(mutex_);
  const pdf::AnnotPtr annot = GetAnnotList() ? GetAnnotList()->Find(&dictionary) : nullptr;
  return annot ? CVQZ_PDFAnnotHandle(shared_from_this(), annot) : CVQZ_PDFAnnotHandle();
}

CVQZ_PDFAnnotHandle CVQZ_PDFPage::FindAnnotByObjNum(uint32_t number) {
  const std::scoped_lock lock(mutex_);
  // Runs from the end, so that the last of several matches is found. Direct dictionaries have the
  // number 0, which therefore matches nothing.
  for (int index = GetAnnotCount() - 1; index >= 0 && number != 0; --index) {
    if (GetAnnotList()->GetAnnots()[index]->GetDict().GetObjNum() == number) return GetAnnot(index);
  }
  return {};
}

pdf::PageLoad::PageLoad(PagePtr page)
    : page_(std::move(page)), is_counted_(page_ && page_->Load() != LoadState::Failed) {
  // Load only starts the parsing; without a pause object nothing asks the parser to stop early.
  if (is_counted_) page_->ContinueLoad(nullptr);
}

pdf::PageLoad::~PageLoad() {
  if (is_counted_) page_->Unload();
}
