/*
 * Links page elements to the environment they are edited in: it passes on undoable changes, looks
 * up loaded pages and keeps their views in step with changed annotations. The lookups go through
 * the virtual GetPageInUse, so a subclass that overrides it also redirects GetWholePageInUse and
 * both notifications.
 */
#include "editors/page_elements/page_source.h"

#include <ctime>

#include "pdf/annot/annotation_list.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_turns.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace editors {

CJXQPDF_Document& PageSource::GetDocument() const { return environment_.EnvGetPDFDocument(); }

CPWL_FontMap& PageSource::GetWidgetFontMap() const {
  return environment_.EnvGetSDKDocument().FormFillGetOrCreateFontMap();
}

void PageSource::MakeUndoable(std::unique_ptr<IJXQPDF_EditUndoRedo> change) const {
  if (!environment_.GetHost().GetUndoRecorder()) {
    // With no recorder nobody else would carry out the change, so it is made here and then
    // dropped. Otherwise the recorder's side takes ownership.
    change->Redo();
  } else {
    environment_.GetPageTurns().Record(std::move(change));
  }
}

pdf::LocalTime PageSource::GetLocalTime() const {
  pdf::LocalTime time = environment_.GetSystemHandler().GetHostTimeRecord();
  // A year of 0 means that the host gave no time. Only the date is then filled in from the system
  // clock: tm_year 124 and tm_mon 0 become 2024 and 1.
  if (time.year != 0) return time;
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  time.year = static_cast<uint16_t>(local.tm_year + 1900);
  time.month = static_cast<uint16_t>(local.tm_mon + 1);
  time.day = static_cast<uint16_t>(local.tm_mday);
  return time;
}

CJXQPDF_Page* PageSource::GetPageInUse(int index) const {
  IJXQ_Page* const page = environment_.GetHost().GetShownPage(index);
  return page ? page->GetPDFPage() : nullptr;
}

CJXQPDF_Page* PageSource::GetWholePageInUse(int index) const {
  CJXQPDF_Page* const page = GetPageInUse(index);
  CPDFSDK_ViewPage* const view = page ? environment_.EnvGetSDKDocument().GetPageViewIfAny(page) : nullptr;
  if (view) environment_.GetPageTurns().PutBack(*view);
  return page;
}

void PageSource::OnAnnotationChanged(int page_index, CJXQPDF_Dictionary& annotation, bool is_there) const {
  CJXQPDF_Page* const page = GetPageInUse(page_index);
  CPDFSDK_ViewPage* const view = page ? environment_.EnvGetSDKDocument().GetPageViewIfAny(page) : nullptr;
  CJXQPDF_AnnotList* const list = view ? view->GetAnnotList() : nullptr;
  if (!list) return;
  if (is_there) {
    const auto annot = std::make_shared<CJXQPDF_Annot>(page, annotation);
    // The annotation is appended while the arguments are evaluated, so it is already in the list
    // when the environment hears of it.
    environment_.OnAnnotInserted(*page, *annot, AnnotListAppend(*list, annot));
  } else if (const pdf::AnnotPtr annot = list->Find(&annotation)) {
    // The environment is told first, while the list still holds the annotation.
    environment_.OnAnnotRemoved(*page, *annot);
    AnnotListRemove(*list, annot.get(), pdf::KeepRemoved::No);
  }
}

void PageSource::OnPagesChanged(const std::vector<int>& indices) {
  for (const int index : indices) {
    if (CJXQPDF_Page* const page = GetPageInUse(index))
      environment_.FormFillEnvRepaintRect(page, page->GetBBox());
  }
}

}  // namespace editors
