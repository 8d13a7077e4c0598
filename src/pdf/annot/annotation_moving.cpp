#include "pdf/annot/annotation_moving.h"

#include "pdf/annot/annotation.h"
#include "pdf/core/objects/object.h"

namespace {

// Each place has `stride` numbers, and begins with its coordinates.
std::unique_ptr<CJXQPDF_Array> MovePlaces(const CJXQPDF_Array& places, CJXQ_PointF by, size_t stride) {
  auto moved = NewPdfArray();
  for (size_t i = 0; i < places.size(); ++i) {
    if (const CJXQPDF_Array* const line = places.GetArrayAt(i)) {
      moved->Add(MovePlaces(*line, by, stride));
    } else {
      moved->AddNumber(places.GetNumberAt(i) + (i % stride == 0 ? by.x : i % stride == 1 ? by.y : 0));
    }
  }
  return moved;
}

void MoveEntries(CJXQPDF_Dictionary& annotation, CJXQ_PointF by) {
  for (const char* const key : {"Rect", "QuadPoints", "L", "Vertices", "CL", "InkList", "InkListBrush"}) {
    const size_t stride = key == std::string_view("InkListBrush") ? 3 : 2;
    if (const CJXQPDF_Array* const places = annotation.GetArrayFor(key))
      annotation.SetFor(key, MovePlaces(*places, by, stride));
  }
  annotation.MarkChanged();
}

}  // namespace

std::unique_ptr<CJXQPDF_Array> MovedPlaces(const CJXQPDF_Array& places, CJXQ_PointF by) {
  return MovePlaces(places, by, 2);
}

void AnnotMoveBy(CJXQPDF_Annot& annot, CJXQ_PointF by) {
  CJXQPDF_Dictionary& dictionary = annot.GetDict();
  MoveEntries(dictionary, by);
  if (CJXQPDF_Dictionary* const popup = dictionary.GetDictFor("Popup")) MoveEntries(*popup, by);
  annot.ink_path.Transform({1, 0, 0, 1, by.x, by.y});
  const std::scoped_lock lock(annot.GetMutex());
  annot.appearances.border_form.reset();  // the other appearances do not depend on the place
  if (annot.appearances.unstored) annot.appearances.unstored->rect.Translate(by.x, by.y);
}
