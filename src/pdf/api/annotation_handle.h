#pragma once

// An annotation and the page that it is on. Its page operations keep the page's "Annots", the annotation
// list, the form and the page view in step; they need the page loaded. None of them repaints, or records
// anything for undo.
//
// A new one gets its dictionary ("Subtype", "Rect", "Contents", "C"; highlights also "QuadPoints") from
// Create, its place from Insert, and then its look from GenerateAppearance.
//
// A handle may be kept through unloading, and is empty once its page or its document has gone. To move an
// annotation, Detach it and Insert it.

#include <cstdint>
#include <memory>

#include "base/byte_string.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/appearance_maker.h"
#include "pdf/api/fwd.h"
#include "pdf/form/model/field_type.h"

namespace pdf {

enum class MediaSharing {
  None,
  WithOtherAnnotation,  // another annotation plays the same sound or rich media
  AnnotationRepeated,   // the annotation itself stands in a further place
};

}  // namespace pdf

class CVQZ_PDFAnnotHandle {
 public:
  CVQZ_PDFAnnotHandle() = default;
  // `page` is valid and lists the annotation.
  CVQZ_PDFAnnotHandle(pdf::PagePtr page, pdf::AnnotPtr annot);
  // A new annotation, on no page yet. Its dictionary becomes an object of the open document.
  static CVQZ_PDFAnnotHandle Create(CVQZ_PDFDocument& document,
                                    std::unique_ptr<CJXQPDF_Dictionary> dictionary);

  bool HasDictionary() const;
  bool Equals(const CVQZ_PDFAnnotHandle& other) const;
  // All four are null for an empty handle; the page also for a detached one.
  CJXQPDF_Dictionary* GetDict() const;
  pdf::AnnotPtr GetAnnot() const;
  CVQZ_PDFPage* GetPage() const { return HasDictionary() ? page_.get() : nullptr; }
  CJXQPDF_Document* GetOwnerDocument() const;

  CJXQ_ByteString GetSubtype() const;
  bool IsFileAttachment() const { return GetSubtype() == "FileAttachment"; }
  bool IsMovie() const { return GetSubtype() == "Movie"; }
  bool IsRichMedia() const { return GetSubtype() == "RichMedia"; }
  bool IsScreen() const { return GetSubtype() == "Screen"; }
  bool IsSound() const { return GetSubtype() == "Sound"; }
  bool IsWidget() const { return GetSubtype() == "Widget"; }
  bool IsMultimedia() const;
  pdf::FieldType GetFieldType() const;

  int GetFlags() const;
  void SetFlags(int flags);
  float GetBorderWidth() const;

  bool HasNormalAppearance() const;
  // Stores a new appearance. To be called after each change of colour, text or place. False if there is none
  // afterwards.
  bool GenerateAppearance(pdf::CaretRect caret = pdf::CaretRect::Kept);
  bool RegenerateWidgetAppearance();

  // Puts the annotation on a page. An index that is negative or past the end appends. Returns the position,
  // or -1 with the annotation on no page: those of dynamic XFA forms take none.
  int Insert(const pdf::PagePtr& page, int index = -1);
  bool Detach(pdf::KeepRemoved keep = pdf::KeepRemoved::No);
  // Removes the annotation for good, with its popup. What only it used, such as its icon, is no longer saved.
  bool Delete();

  pdf::MediaSharing IsMediaShared() const;
  // Notes whether the annotation's file, media and icon are excluded (see pdf::RemovedObjects). What other
  // annotations use as well never is. Insert and Detach do this. Returns false for an annotation on no page,
  // and for other kinds.
  bool RegisterMediaObjects(bool excluded) const;

 private:
  bool RefreshFreeText(CJXQPDF_Annot& annot);
  bool TakeOffPage(pdf::KeepRemoved keep);
  void ExcludeIcon() const;  // unless others show it
  bool ApplyPendingName();

  std::weak_ptr<CVQZ_PDFDocLoader> file_;
  pdf::PagePtr page_;
  pdf::AnnotPtr annot_;
};
