#include "editors/page_elements/fixed_print.h"

#include <ranges>

#include "base/clock_and_ids.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"
#include "pdf/writing/content_generator.h"

namespace editors {

CJXQPDF_Dictionary* CreateFixedPrintAnnotation(const WatermarkForm& form, const CJXQ_Matrix& placement,
                                               const WatermarkSettings& settings, ElementForms& forms) {
  constexpr int kPrintAndReadOnly = 68;
  CJXQPDF_Document& document = forms.GetDocument();
  CJXQPDF_Dictionary& fixed = *document.AddIndirectObject(NewPdfDictionary());
  fixed.SetNameFor("Type", "FixedPrint");
  fixed.SetMatrixFor("Matrix", placement);
  fixed.SetIntegerFor("H", 0);
  fixed.SetIntegerFor("V", 0);

  CJXQPDF_Stream& look =
      *document.AddIndirectObject(NewPdfStream(base::ToBytes(base::AsBytes("q\n/JXQX1 Do\nQ\n"))));
  CJXQPDF_Dictionary& appearance = *look.GetDict();
  appearance.SetRectFor("BBox", form.box);
  appearance.SetMatrixFor("Matrix", placement);
  appearance.SetNameFor("Subtype", "Form");
  appearance.GetOrCreateDictFor("Resources")
      ->GetOrCreateDictFor("XObject")
      ->SetReferenceFor("JXQX1", &document, form.form->GetObjNum());

  CJXQPDF_Dictionary& annotation = *document.AddIndirectObject(NewPdfDictionary());
  annotation.GetOrCreateDictFor("AP")->SetReferenceFor("N", &document, look.GetObjNum());
  annotation.SetReferenceFor("FixedPrint", &document, fixed.GetObjNum());
  forms.PutOnLayer(
      annotation,
      {.name = "Watermark", .element = "FG", .on_print = settings.on_print, .on_screen = settings.on_screen});
  annotation.SetRectFor("Rect", placement.TransformRect(form.box));
  annotation.SetNameFor("Subtype", "Watermark");
  annotation.SetNameFor("Type", "Annot");
  annotation.SetStringFor("M", CJXQPDF_ContentGenerator::FormatModDate());
  annotation.SetIntegerFor("F", kPrintAndReadOnly);
  annotation.SetStringFor("NM", MakeUuidString());
  return &annotation;
}

bool AnnotationChange::CollectPageIndices(std::set<int>& pages) {
  pages.clear();
  const std::shared_ptr<PageSource> source = source_.lock();
  if (!source) return false;
  for (const Entry& entry : entries_) {
    if (const int index = source->GetDocument().GetPageIndex(entry.page); index >= 0) pages.insert(index);
  }
  return true;
}

bool AnnotationChange::Apply(bool adds) {
  const std::shared_ptr<PageSource> source = source_.lock();
  if (!source) return false;
  CJXQPDF_Document& document = source->GetDocument();
  std::vector<int> changed;
  const auto apply = [&](const Entry& entry) {
    const int index = document.GetPageIndex(entry.page);
    CJXQPDF_Dictionary* const annotation =
        pdf::As<CJXQPDF_Dictionary>(document.GetIndirectObject(entry.annotation));
    if (index < 0 || !annotation) return;
    CJXQPDF_Dictionary& page = *document.GetPage(index);
    CJXQPDF_Array* list = page.GetArrayFor("Annots");
    if (!list) list = page.SetFor("Annots", NewPdfArray());
    if (adds) {
      list->InsertAt(entry.position, NewPdfReference(&document, entry.annotation));
    } else {
      for (size_t i = list->size(); i-- > 0;) {
        if (list->GetDirectObjectAt(i) == annotation) list->RemoveAt(i);
      }
      if (list->empty() && page.GetObjectFor("Annots") == list) page.RemoveFor("Annots");
    }
    list = page.GetArrayFor("Annots");
    if (list) list->MarkChanged();
    page.MarkChanged();
    source->OnAnnotationChanged(index, *annotation, adds);
    changed.push_back(index);
  };
  // Each place counts on those before it.
  if (adds) {
    std::ranges::for_each(entries_, apply);
  } else {
    std::ranges::for_each(std::views::reverse(entries_), apply);
  }
  if (!changed.empty()) source->OnPagesChanged(changed);
  return !changed.empty();
}

std::vector<AnnotationChange::Entry> CollectWatermarkAnnotations(CJXQPDF_Document& document) {
  std::vector<AnnotationChange::Entry> found;
  for (int index = 0; index < document.GetPageCount(); ++index) {
    CJXQPDF_Dictionary* const page = document.GetPage(index);
    CJXQPDF_Array* const list = page ? page->GetArrayFor("Annots") : nullptr;
    for (size_t i = 0; list && i < list->size(); ++i) {
      const CJXQPDF_Dictionary* const annotation = list->GetDictObjectAt(i);
      if (!annotation || annotation->GetConstStringFor("Subtype") != "Watermark") continue;
      const CJXQPDF_Dictionary* const looks = annotation->GetDictFor("AP");
      const CJXQPDF_Stream* const look = looks ? looks->GetStreamFor("N") : nullptr;
      const CJXQPDF_Dictionary* const resources = look ? look->GetDict()->GetDictFor("Resources") : nullptr;
      const CJXQPDF_Dictionary* const shown = resources ? resources->GetDictFor("XObject") : nullptr;
      if (!shown || shown->empty()) continue;
      // Moved, not copied: whoever has the page open points to it.
      if (list->GetObjectAt(i)->IsDictionary()) {
        const uint32_t number = document.AddIndirectObject(list->TakeAt(i))->GetObjNum();
        list->SetAt(i, NewPdfReference(&document, number));
      }
      found.push_back({page->GetObjNum(), list->GetDictObjectAt(i)->GetObjNum(), i});
    }
  }
  return found;
}

}  // namespace editors
