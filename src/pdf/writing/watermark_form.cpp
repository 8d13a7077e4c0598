// Gives one page its own copy of a watermark that many pages share.

#include <algorithm>

#include "pdf/core/objects/document.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/writing/content_generator.h"
#include "pdf/writing/content_text.h"
#include "pdf/writing/resource_names.h"

namespace {

// An artifact isn't part of the page's real content; the properties say which kind it is.
CJXQPDF_MarkedContentItem WatermarkMark() {
  std::unique_ptr<CJXQPDF_Dictionary> properties = NewPdfDictionary();
  properties->SetNameFor("Subtype", "Watermark");
  properties->SetNameFor("Type", "Pagination");
  return {.name = "Artifact", .direct = std::move(properties)};
}

// An empty form that lies and shows like `model`.
std::unique_ptr<CJXQPDF_Stream> NewFormLike(const CJXQPDF_Dictionary& model, CJXQPDF_Document& document) {
  std::unique_ptr<CJXQPDF_Stream> stream = NewPdfStream();
  CJXQPDF_Dictionary& form = *stream->GetDict();
  form.SetNameFor("Type", "XObject");
  form.SetNameFor("Subtype", "Form");
  // The content is placed relative to this matrix, which `WrapInWatermarkForm` has to undo for the
  // image.
  form.SetRectFor("BBox", model.GetRectFor("BBox"));
  form.SetMatrixFor("Matrix", model.GetMatrixFor("Matrix"));
  // The copy stays in the same layer, so it is shown and hidden together with the original.
  if (const CJXQPDF_Dictionary* layer = model.GetDictFor("OC"))
    form.SetFor("OC", layer->ReferenceOrClone(&document));
  // This also creates the "Resources" that `WrapInWatermarkForm` later uses without a check.
  CJXQPDF_Array& procedures = *form.GetOrCreateDictFor("Resources")->GetOrCreateArrayFor("ProcSet");
  procedures.AddName("PDF");
  procedures.AddName("ImageC");
  return stream;
}

// Whether no other page or form can be using the owner's "XObject" names.
bool HasPrivateXObjects(const CJXQPDF_PageObjects& owner) {
  const CJXQPDF_Dictionary* resources = owner.GetResources();
  // The owner's entry must be the very dictionary in use. One that is inherited or held by
  // reference may serve other pages as well, and doesn't pass.
  if (!resources || !owner.GetDict() || owner.GetDict()->GetObjectFor("Resources") != resources) return false;
  return pdf::As<CJXQPDF_Dictionary>(resources->GetObjectFor("XObject")) != nullptr;
}

// Also in forms, which may borrow their user's resources.
bool Shows(const CJXQPDF_PageObjects& owner, const CJXQPDF_Stream* stream) {
  return std::ranges::any_of(owner.GetObjects(), [&](const auto& object) {
    const CJXQPDF_Form* form = object->IsForm() ? object->AsForm()->form.get() : nullptr;
    return object->GetSourceStream() == stream || (form && Shows(*form, stream));
  });
}

}  // namespace

std::unique_ptr<CJXQPDF_FormObject> CJXQPDF_ContentGenerator::WrapInWatermarkForm(
    const CJXQPDF_FormObject& source, std::unique_ptr<CJXQPDF_ImageObject> image) {
  // The image is owned by this function, so it is lost when null is returned.
  if (!owner_ || !source.GetSourceStream() || !image || !image->GetSourceStream()) return nullptr;
  const CJXQPDF_Dictionary& model = *source.form->GetDict();
  CJXQPDF_Stream& stream = *document_->AddIndirectObject(NewFormLike(model, *document_));
  if (const CJXQPDF_Dictionary* piece_info = model.GetDictFor("PieceInfo")) {
    WriteWatermarkPieceInfo(*stream.GetDict(), *piece_info);
  }

  const std::string name = AddResourceFirstFreeName(*stream.GetDict()->GetDictFor("Resources"),
                                                    *image->GetSourceStream(), "XObject");
  pdf::ContentText content(pdf::NumberFormat::Short);
  // Drawing the form applies its matrix after this one, so the inverse is put in here. If the form
  // doubles sizes and the image is to be 100 wide, 50 is written. A matrix without an inverse
  // counts as the identity.
  content.Operator("q").WriteMatrix(image->matrix * model.GetMatrixFor("Matrix").InverseOrIdentity());
  content.Name(name).Operator("Do Q");
  stream.SetData(base::ToBytes(base::AsBytes(content.text())));
  CJXQPDF_Dictionary& resources = pdf::ResourcesForChange(*owner_);
  // The page's content can only draw the form by a name in the owner's resources.
  AddResourceFirstFreeName(resources, stream, "XObject");

  auto object = std::make_unique<CJXQPDF_FormObject>();
  object->CopyStates(source);
  object->matrix = source.matrix;
  object->SetPaintedBox(source.GetPaintedBox());
  object->content_marks.AddMark(WatermarkMark());
  object->form = std::make_unique<CJXQPDF_Form>(document_, &stream,
                                                pdf::FormResources{.page = &resources, .parent = &resources});
  // Parsed, the form counts as complete. Then the caller's image takes the place of its twin.
  object->form->ParseContent({.parent_states = &source.form->GetInheritedStates()});
  // The content written above draws just one image, so that is object 0. Putting in the caller's
  // object keeps its address valid, which `ReplaceWithWatermarkForm` hands out.
  object->form->RemoveObject(0);
  object->form->AppendObject(std::move(image));
  return object;
}

std::optional<CJXQPDF_ContentGenerator::WatermarkReplacement>
CJXQPDF_ContentGenerator::ReplaceWithWatermarkForm(const CJXQPDF_FormObject& form,
                                                   const CJXQPDF_ImageObject& image) {
  auto copy = std::make_unique<CJXQPDF_ImageObject>();
  copy->CopyStates(image);
  copy->image = image.image;
  copy->matrix = image.matrix;
  copy->SetPaintedBox(image.GetPaintedBox());
  // Taken before the move. Only the ownership passes on; the object stays at its address.
  CJXQPDF_ImageObject* const new_image = copy.get();
  std::unique_ptr<CJXQPDF_FormObject> wrapped = WrapInWatermarkForm(form, std::move(copy));
  if (!wrapped) return std::nullopt;

  // `owner_` is set here, or wrapping would have failed. The new form goes in at the old one's
  // index and so keeps its place in the painting order.
  const size_t index = owner_->GetObjectIndex(&form).value_or(0);
  CJXQPDF_FormObject* const new_form = owner_->InsertObject(index, std::move(wrapped)).AsForm();
  // The old form has moved on by one, but it is looked up again by its address. The result owns
  // it, so `form` remains valid for the caller as long as that lives.
  return WatermarkReplacement{new_form, new_image, RemoveFormObject(form)};
}

std::unique_ptr<CJXQPDF_PageObject> CJXQPDF_ContentGenerator::RemoveFormObject(
    const CJXQPDF_PageObject& object) {
  if (!owner_) return nullptr;
  const std::optional<size_t> index = owner_->GetObjectIndex(&object);
  // `removed` keeps the object alive, as `object` is still read below.
  std::unique_ptr<CJXQPDF_PageObject> removed = index ? owner_->RemoveObject(*index) : nullptr;
  const CJXQPDF_Stream* stream = object.GetSourceStream();
  // This has to follow the removal, or `Shows` would find the object itself. The name stays if
  // other pages or forms may use the dictionary, or if something left on this page shows the same
  // stream.
  if (stream && HasPrivateXObjects(*owner_) && !Shows(*owner_, stream)) RemoveResourceOf(*stream, "XObject");
  return removed;
}

void CJXQPDF_ContentGenerator::WriteWatermarkPieceInfo(CJXQPDF_Dictionary& form,
                                                       const CJXQPDF_Dictionary& source_piece_info) {
  constexpr std::string_view kOwner = "ADBE_CompoundType";
  // Starts from an empty dictionary: the date and kind are written anew, and only the settings
  // come from the source.
  CJXQPDF_Dictionary& data = *form.SetFor("PieceInfo", NewPdfDictionary())->GetOrCreateDictFor(kOwner);
  data.SetStringFor("LastModified", FormatModDate());
  data.SetNameFor("Private", "Watermark");
  const CJXQPDF_Dictionary* source = source_piece_info.GetDictFor(kOwner);
  if (const CJXQPDF_Stream* settings = source ? source->GetStreamFor("DocSettings") : nullptr) {
    data.SetFor("DocSettings", settings->ReferenceOrClone(document_));
  }
}
