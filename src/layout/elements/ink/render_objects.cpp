/*
 * Gathers the page objects to draw so that just one element, or a range of it, appears.
 * RenderObjects holds either the page's own object, borrowed through `own`, or new ones that it
 * owns in `made`, with the matrix `to_page` that leads from them to the page.
 * AddElementRenderObjects fills it; after that the objects can be put back into copies of the
 * forms around them. WrapInEnclosingForms does this for one element alone, while SharedForms lets
 * several elements share one copy of a form.
 */
#include "layout/elements/ink/render_objects.h"

#include <ranges>

#include "layout/elements/annotation_readers.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/path_shapes.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

void AddText(CJXQPDF_TextObject& text, CJXQDFLR_IntRange range, RenderObjects& objects) {
  // A range that covers the whole text borrows the page's object and saves a copy. Otherwise a
  // clone is cut down, and the original stays as it is.
  if (range.begin <= 0 && range.end >= text.CountItems()) {
    objects.own = &text;
    return;
  }
  objects.made.emplace_back(text.Clone())->AsText()->KeepItems(range.begin, range.end);
}

CJXQPDF_PathObject& AddCopyWith(const CJXQPDF_PathObject& path, CJXQ_PathData points,
                                RenderObjects& objects) {
  // The object lives on the heap, so the returned reference stays good when `made` grows.
  CJXQPDF_PathObject& copy = *objects.made.emplace_back(path.Clone())->AsPath();
  copy.path.Emplace(std::move(points));
  return copy;
}

// Shapes are only filled, segments only stroked.
void AddPath(const CJXQDFLR_PathElement& element, CJXQDFLR_IntRange range, RenderObjects& objects) {
  // Parts are numbered with the segments first and the shapes after them. With 4 segments and 1
  // shape, a range from 2 to 5 strokes segments 2 and 3 and fills shape 0, which is part 4.
  const int segments = element.GetPartCounts().Segments();
  const int parts = segments + element.GetPartCounts().shapes;
  if (range.begin <= 0 && range.end >= parts) {
    objects.own = element.GetPageObject();
    return;
  }
  const CJXQPDF_PathObject& path = element.GetPathObject();
  const auto anatomy = element.GetRecognizeContext().PerJob<PathShapeCache>().AnatomyOf(path);
  // The filled shapes are added before the segments, so that the strokes lie on top, as when a
  // path is painted in one go.
  if (const int first = std::max(segments, range.begin), end = std::min(range.end, parts); first < end) {
    CJXQ_PathData shapes;
    for (int part = first; part < end; ++part) shapes.Append(anatomy->ExtractPathShape(part - segments));
    AddCopyWith(path, std::move(shapes), objects).stroke = false;
  }
  if (range.begin < segments) {
    // The range may run on into the shapes or begin below zero, so it is cut to the segments.
    const CJXQDFLR_IntRange drawn{std::max(range.begin, 0), std::min(segments, range.end)};
    AddCopyWith(path, anatomy->ExtractPathParts(drawn), objects).fill_rule = pdf::FillRule::None;
  }
}

void AddAppearance(const CJXQDFLR_PageObjectElement_Annot& annot, RenderObjects& objects) {
  const CJXQPDF_Form* appearance = annot.GetNormalAppearance();
  // Without an appearance nothing is added, and the caller gets an empty set of objects.
  if (appearance && annot.GetAnnot())
    objects.made.push_back(CreateAnnotAppearanceFormObject(*annot.GetAnnot(), *appearance));
}

// The copy of an image object shares the image, and with it the decoded pixels that the page keeps.
std::unique_ptr<CJXQPDF_PageObject> CopyOf(const CJXQPDF_PageObject& object) {
  const CJXQPDF_ImageObject* image = object.AsImage();
  if (!image) return object.Clone();
  auto copy = std::make_unique<CJXQPDF_ImageObject>();
  copy->CopyStates(*image);
  copy->SetPaintedBox(image->GetPaintedBox());
  copy->matrix = image->matrix;
  copy->image = image->image;
  return copy;
}

// Copies the form's states, box and matrix but none of its content, so that whatever is put in is
// drawn under the same conditions as in the original. The object must have a form.
std::unique_ptr<CJXQPDF_FormObject> EmptyCopyOf(const CJXQPDF_FormObject& object) {
  const CJXQPDF_Form& form = *object.form;
  auto copy = std::make_unique<CJXQPDF_FormObject>();
  copy->CopyStates(object);
  copy->SetPaintedBox(object.GetPaintedBox());
  copy->matrix = object.matrix;
  copy->form = std::make_unique<CJXQPDF_Form>(
      form.GetDocument(), form.GetFormStream(),
      pdf::FormResources{.page = form.GetPageResources(), .parent = form.GetResources()});
  return copy;
}

void MoveInto(CJXQPDF_Form& form, RenderObjects& objects) {
  // `own` belongs to the page and the form takes ownership of what it is given, so a copy goes in.
  // Afterwards `objects` is empty and can take the wrapper.
  if (objects.own) form.AppendObject(CopyOf(*std::exchange(objects.own, nullptr)));
  for (auto& object : objects.made) form.AppendObject(std::move(object));
  objects.made.clear();
}

}  // namespace

RenderObjects AddElementRenderObjects(const CJXQDFLR_ContentElement& element, CJXQDFLR_IntRange range) {
  // This matrix fits objects that are drawn without their forms; wrapping replaces it.
  RenderObjects objects{.to_page = element.GetParentMatrix()};
  if (element.IsText()) {
    AddText(*element.GetPageObject()->AsText(), range, objects);
  } else if (element.IsPath()) {
    AddPath(*AsPathElement(&element), range, objects);
  } else if (element.link()->GetType() == LinkType::kAnnotation) {
    AddAppearance(static_cast<const CJXQDFLR_PageObjectElement_Annot&>(*element.link()), objects);
  } else {
    objects.own = element.GetPageObject();
  }
  return objects;
}

// Tells from the image and its dictionary alone; a stencil, a mask or transparency within the
// image data rules it out. The opacity set on the page is not considered, and SilhouetteOfImage
// carries it over with the states.
bool IsOpaqueImage(const CJXQDFLR_ContentElement& element) {
  const CJXQPDF_Image* image = element.IsImage() ? element.GetPageObject()->AsImage()->image.get() : nullptr;
  if (!image || image->is_mask() || image->width() <= 0 || image->height() <= 0) return false;
  const CJXQPDF_Dictionary* dictionary = image->GetDict();
  return dictionary && !dictionary->KeyExist("SMask") && !dictionary->KeyExist("Mask") &&
         dictionary->GetIntegerFor("SMaskInData") == 0;
}

RenderObjects SilhouetteOfImage(const CJXQDFLR_ContentElement& image) {
  const CJXQPDF_ImageObject& object = *image.GetPageObject()->AsImage();
  auto square = std::make_unique<CJXQPDF_PathObject>();
  square->CopyStates(object);
  // Drops the colours, so just the alpha of the result means anything.
  square->color_state.Release();
  square->SetPaintedBox(object.GetPaintedBox());
  square->matrix = object.matrix;
  // An image fills the unit square of its own space, so this square covers the same place under
  // the same matrix.
  square->path = CJXQPDF_Path::FromRect({0, 1, 0, 1});
  square->fill_rule = pdf::FillRule::Winding;
  RenderObjects objects{.to_page = image.GetParentMatrix()};
  objects.made.push_back(std::move(square));
  return objects;
}

void WrapInEnclosingForms(const CJXQDFLR_ContentElement& element, RenderObjects& objects) {
  for (const auto* link = element.link()->GetParent(); link; link = link->GetParent()) {
    // Works from the inside outwards. For an element in form B within form A, the objects go into
    // a copy of B and that into a copy of A. Links that are no forms, or have no object holder,
    // are passed over.
    if (link->GetType() != LinkType::kForm || !link->GetObjectHolder()) continue;
    std::unique_ptr<CJXQPDF_FormObject> wrapper = EmptyCopyOf(*link->GetPageObject()->AsForm());
    MoveInto(*wrapper->form, objects);
    objects.made.push_back(std::move(wrapper));
    // Set anew with every wrapper, so in the end it is the matrix outside the outermost form.
    objects.to_page = link->GetParent()->GetMatrix();
  }
}

void SharedForms::Add(const CJXQDFLR_ContentElement& element, RenderObjects objects) {
  CJXQPDF_Form* holder = nullptr;
  // Goes from the outermost form inwards, since a new copy has to be put into the copy of the form
  // around it.
  for (const CJXQDFLR_PageObjectElement* link : CollectEnclosingForms(element) | std::views::reverse) {
    if (!link->GetObjectHolder()) continue;
    // A reference into the map, null at the first visit, so the assignment below records the copy.
    // The copies are owned by the wrappers in `drawn_` and must not outlive them.
    CJXQPDF_Form*& copy = copies_[link];
    if (!copy) {
      std::unique_ptr<CJXQPDF_FormObject> wrapper = EmptyCopyOf(*link->GetPageObject()->AsForm());
      copy = wrapper->form.get();
      if (holder) {
        holder->AppendObject(std::move(wrapper));
      } else {
        drawn_.push_back({.to_page = link->GetParent()->GetMatrix()});
        drawn_.back().made.push_back(std::move(wrapper));
      }
    }
    holder = copy;
  }
  if (holder) {
    // Appended after what earlier calls put there, so the order of calls is the order of painting
    // within a form. The `to_page` of `objects` is dropped, as the entry of the outermost form has
    // its own.
    MoveInto(*holder, objects);
  } else {
    drawn_.push_back(std::move(objects));
  }
}

}  // namespace layout
