// What the parsing step reads besides the page's content: its annotations and, once for all pages, the
// document's links, outline and page labels.

#include <algorithm>

#include "layout/elements/annotation_readers.h"
#include "layout/elements/document_outline.h"
#include "layout/elements/link_destinations.h"
#include "layout/elements/page_labels.h"
#include "layout/framework/document_memory.h"
#include "layout/input/doc_data_revert.h"
#include "layout/input/parsing_processor.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/appearance/standard_appearances.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"

namespace layout {
namespace {

constexpr int kAnnotationsBetweenPauses = 50;

// Whether the objects of an appearance are read like those of the page. If not, the annotation is one
// element.
bool IsAppearanceContent(const CJXQPDF_Annot& annot, const CJXQPDF_Form& appearance) {
  constexpr std::string_view kAlwaysContent[] = {"Underline", "Squiggly", "StrikeOut", "FreeText", "Square"};
  const CJXQ_ByteString subtype = AnnotGetSubtype(annot);
  if (std::ranges::count(kAlwaysContent, std::string_view(subtype)) > 0) return true;
  if (subtype == "Widget") return FormHasTextObjects(appearance);
  return FormHasOnlyTextObjects(appearance) || (subtype == "Highlight" && !IsPopupShown(annot));
}

template <class Store, class Read>
void ReadOnce(CJXQPDF_Document& document, const std::shared_ptr<Store>& store, Read read) {
  if (!store) return;
  const std::scoped_lock lock(store->mutex);
  if (!store->is_read) read(document, *store);
  store->is_read = true;
}

}  // namespace

bool CJXQDFLR_ParsingProcessor::ReadsAnnotations() const {
  return context().edition() == Edition::Full || context().options.lite_mode != LiteMode::kTextOnly;
}

// One page at a time, so that the lock is not held during a pause.
StageResult CJXQDFLR_ParsingProcessor::ReadDocumentLinks() {
  const DocumentMemory* memory = context().options.memory;
  CJXQPDF_Document* document = context().page.GetDocument();
  if (!ReadsAnnotations() || !document || !memory || !memory->link_targets) return kDone;

  CJXQDFLR_DestStore& store = *memory->link_targets;
  const std::scoped_lock lock(store.mutex);
  if (store.is_read) return kDone;
  if (!state_->revert && !context().options.partial_store_read && !store.HasAllPagesOf(*document)) {
    state_->revert = std::make_shared<CJXQDFLR_DocDataRevert>(*document);
  }
  if (CollectAnnotDestinations(*document, store, state_->page_cursor)) return kMore;
  store.is_read = !context().options.reduced_analysis;
  return kDone;
}

void CJXQDFLR_ParsingProcessor::ReadOutlineAndLabels() {
  const DocumentMemory* memory = context().options.memory;
  CJXQPDF_Document* document = context().page.GetDocument();
  if (!ReadsAnnotations() || !document || !memory) return;
  ReadOnce(*document, memory->outline, ReadDocumentOutlines);
  ReadOnce(*document, memory->page_labels, ReadPageLabels);
  if (const auto revert = std::move(state_->revert)) revert->Revert(0);
}

StageResult CJXQDFLR_ParsingProcessor::CollectAnnotations() {
  if (!ReadsAnnotations()) return kDone;
  std::shared_ptr<CJXQPDF_AnnotList>& list = state_->page_link->annot_list;
  if (!list) {
    list = std::make_shared<CJXQPDF_AnnotList>(context().page);
    // Marked words and the values of fields count as such even where the file leaves the look to the viewer.
    pdf::StandardAppearances().ShowMissingTexts(*list);
  }

  size_t& next = state_->cursor.item;
  for (int i = 0; i < kAnnotationsBetweenPauses; ++i) {
    if (next == list->GetAnnots().size()) return kDone;
    LinkAnnotation(*list->GetAnnots()[next++]);
  }
  return kMore;
}

void CJXQDFLR_ParsingProcessor::LinkAnnotation(CJXQPDF_Annot& annot) {
  IJXQPDF_OCContext* const layers = context().options.optional_content;
  const auto is_hidden = [layers](const CJXQPDF_Dictionary* dictionary) {
    return layers && dictionary && !layers->IsGroupVisible(dictionary->GetDictFor("OC"));
  };
  if (is_hidden(&annot.GetDict())) return;
  const CJXQ_FloatRect rect = AnnotGetShownRect(annot);
  const CJXQ_FloatRect& clip = context().options.clip;
  if (!clip.IsEmpty() && state_->page_link->GetMatrix().TransformRect(rect).Intersected(clip).IsEmpty())
    return;

  // Nobody else knows our list, so its annotations keep their forms.
  const CJXQPDF_Form* appearance = AnnotGetAppearanceForm(annot, context().page).get();
  if (appearance && is_hidden(appearance->GetDict())) return;
  // Of looks that the file lacks, only what fields say counts, no frames.
  if (appearance && AnnotIsWidget(annot) && !AnnotHasNormalAppearance(annot) &&
      !FormHasTextObjects(*appearance))
    appearance = nullptr;
  const CJXQDFLR_PageObjectElement_Annot::Source source{&annot, &annot.GetDict(), rect, appearance};
  if (!appearance || !IsAppearanceContent(annot, *appearance)) {
    const int index = static_cast<int>(context().object_links.size());
    context().object_links.push_back(CreateAnnotElement(state_->page_link, source, index, nullptr));
    return;
  }

  std::unique_ptr<CJXQPDF_FormObject> form = CreateAnnotAppearanceFormObject(annot, *appearance);
  CJXQPDF_FormObject& shown = *form;
  LinkRef annot_link = CreateAnnotElement(state_->page_link, source, -1, std::move(form));
  state_->walker.PushList(CreatePageObjectElement(std::move(annot_link), shown, -1));
  while (CJXQPDF_PageObject* object = state_->walker.Next()) LinkObject(*object);
}

}  // namespace layout
