// The operators that show forms, images and shadings, mark content, and describe a Type 3 glyph.

#include "base/limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/color/mesh_reader.h"
#include "pdf/page/content/inline_image.h"
#include "pdf/page/content/interpreter.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/shading_object.h"

namespace {

constexpr size_t kMemoryPerForm = 512;
// A guess for a colour space that does not load, so that the size of a pixel can still be worked
// out.
constexpr int kComponentsOfUnknownSpace = 3;

int ToThousandths(float value) { return RoundFloatToInt(value * 1000); }

}  // namespace

void CJXQPDF_ContentInterpreter::ExecuteXObject() {
  auto* stream = pdf::As<CJXQPDF_Stream>(FindResource("XObject", operands_.GetString(0)));
  if (!stream) return;
  const std::string_view subtype = stream->GetDict()->GetConstStringFor("Subtype");
  // Forms are run even if only text is wanted, because they may contain some.
  if (subtype == "Image" && !options_.text_only) AddImage(Cache().GetImage(stream));
  if (subtype != "Form") return;

  // Charged at each "Do", so a form that is shown again and again uses up the budget although its
  // stream exists once.
  session_.SpendMemory(kMemoryPerForm);
  if (options_.separate_forms) {
    AddForm(*stream);
  } else {
    ParseFormInPlace(*stream);
  }
}

void CJXQPDF_ContentInterpreter::AddForm(CJXQPDF_Stream& stream) {
  auto object = std::make_unique<CJXQPDF_FormObject>();
  object->form = std::make_unique<CJXQPDF_Form>(
      owner_.GetDocument(), &stream,
      pdf::FormResources{.page = owner_.GetPageResources(), .parent = resources_});
  // The content stays in the form's own space, and this matrix alone places it on the page.
  object->matrix = CurrentToUser();

  // The clip holds for the form as a whole; its content inherits all else.
  object->CopyStates(state_);
  // Must happen before the parse, which hands the object's states down to the content.
  // SetGraphicStates puts the clip back afterwards.
  object->clip_path.Release();
  object->form->ParseContent({.parent_states = object.get(), .options = &options_, .session = &session_});
  if (object->form->IsBackgroundAlphaNeeded()) owner_.SetBackgroundAlphaNeeded();

  SetGraphicStates(*object);
  object->CalcBoundingBox();
  AddObject(std::move(object));
}

void CJXQPDF_ContentInterpreter::ParseFormInPlace(const CJXQPDF_Stream& stream) {
  // The same owner, so the objects land directly in its list. The inner interpreter has its own
  // stack of saved states, so a surplus "Q" in the form cannot undo a "q" of this content, and
  // what the form changes in its copy of the state ends with it.
  CJXQPDF_ContentInterpreter inner(owner_, session_, options_);
  CJXQPDF_Dictionary* own_resources = stream.GetDict()->GetDictFor("Resources");
  inner.resources_ = own_resources ? own_resources : resources_;
  inner.content_to_user_ = content_to_user_;
  inner.state_ = state_;
  inner.ParseForm(stream);
  completely_parsed_ &= inner.completely_parsed_;
}

void CJXQPDF_ContentInterpreter::AddImage(std::shared_ptr<CJXQPDF_Image> image) {
  if (!image) return;
  auto object = std::make_unique<CJXQPDF_ImageObject>();
  // A mask has no colours of its own and is painted in the current fill colour; other images need
  // none.
  if (image->is_mask()) object->color_state = state_.color_state;
  SetGraphicStates(*object);
  object->image = std::move(image);
  object->matrix = CurrentToUser();
  object->CalcBoundingBox();
  AddObject(std::move(object));
}

void CJXQPDF_ContentInterpreter::BeginInlineImage() {
  std::unique_ptr<CJXQPDF_Dictionary> dictionary = pdf::ReadInlineDictionary(lexer_);
  if (!dictionary) return;
  const int bits_per_pixel = CountInlineImageBits(*dictionary);
  // Taken before the read, so that the bytes used can be found from what is left: with 1000 before
  // and 880 after, the first 120 were the image, and they end in "EI" if its end was found.
  const std::string_view data = lexer_.GetRest();
  std::unique_ptr<CJXQPDF_Stream> stream = ReadInlineStream(lexer_, std::move(dictionary), bits_per_pixel,
                                                            options_.decode_inline_images, session_);
  if (!stream) {
    // An image that nobody can decode is no loss. Without an end, though, it has swallowed what follows it.
    const bool has_end = data.substr(0, data.size() - lexer_.GetRest().size()).ends_with("EI");
    if (!has_end || session_.HasLostContent()) completely_parsed_ = false;
  }
  // Only now may the image be dropped: the lexer has to be past its data first, or the data would
  // be read as operators.
  if (!stream || options_.text_only) return;

  session_.SpendMemory(stream->GetRawSize());
  stream->GetDict()->SetNameFor("Subtype", "Image");
  auto image = std::make_shared<CJXQPDF_Image>(*owner_.GetDocument());
  image->InitFromStream(std::move(stream));
  AddImage(std::move(image));
}

// Also copies a colour space that stands directly in the resources into the image, in place of its name.
int CJXQPDF_ContentInterpreter::CountInlineImageBits(CJXQPDF_Dictionary& image) {
  const CJXQPDF_Object* space = image.GetDirectObjectFor("ColorSpace");
  const std::string_view name = space ? space->GetConstString() : std::string_view();
  if (space && space->IsName() && name != "DeviceGray" && name != "DeviceRGB" && name != "DeviceCMYK") {
    space = FindResource("ColorSpace", name);
    if (space && space->GetObjNum() == 0) image.SetFor("ColorSpace", space->Clone());
  } else if (space && space->IsArray()) {
    // Not through the cache, which would know this short-lived array by its address.
    const pdf::ColorSpacePtr own = CJXQPDF_ColorSpace::Load(*owner_.GetDocument(), space);
    return pdf::BitsPerPixel(image, own ? own->component_count() : kComponentsOfUnknownSpace);
  }
  // Reached without a space if the image names none or the resources lack the name; a pixel then
  // counts as one bit, as in a mask.
  if (!space) return 1;
  const pdf::ColorSpacePtr loaded = Cache().GetColorSpace(space);
  return pdf::BitsPerPixel(image, loaded ? loaded->component_count() : kComponentsOfUnknownSpace);
}

void CJXQPDF_ContentInterpreter::ShadeFill() {
  if (options_.text_only) return;
  const std::shared_ptr<CJXQPDF_Pattern> pattern =
      FindPattern(operands_.GetString(0), pdf::PatternSource::Shading);
  CJXQPDF_ShadingPattern* shading = pattern ? pattern->AsShading() : nullptr;
  // A shading that does not load is passed over and does not make the content incomplete, unlike
  // the mesh below that the session refuses to read.
  if (!shading || !shading->is_bare_shading() || !shading->Load()) return;

  auto object = std::make_unique<CJXQPDF_ShadingObject>();
  object->shading = std::static_pointer_cast<CJXQPDF_ShadingPattern>(pattern);
  object->matrix = CurrentToUser();
  SetGraphicStates(*object);
  object->SetPaintedBox(bounding_box_);
  // Follows SetGraphicStates, which supplies the clip. Without one the bounding box stays, such as
  // 0 to 200 in the tests; "1 2 3 4 re W n" narrows it to 1 to 4 and 2 to 6.
  object->SetBBoxFromClip();
  if (shading->IsMesh()) {
    // Measuring reads the whole mesh, every time.
    const auto* mesh = pdf::As<CJXQPDF_Stream>(shading->shading_object());
    if (!session_.ReadContent(mesh)) {
      completely_parsed_ = false;
      return;
    }
    // Intersected, so that a mesh larger than the clip does not widen the box again.
    object->SetPaintedBox(object->GetPaintedBox().Intersected(GetMeshShadingBBox(*shading, object->matrix)));
  }
  AddObject(std::move(object));
}

void CJXQPDF_ContentInterpreter::BeginMark(CJXQPDF_MarkedContentItem mark) {
  if (marks_.GetItems().size() < base::limits::kMaxOpenMarks) {
    marks_.AddMark(std::move(mark));
  } else {
    // Only counted, so that its "EMC" has something to match without the mark being stored.
    ++unkept_marks_;
  }
}

void CJXQPDF_ContentInterpreter::BeginMarkedContent() {
  if (options_.keep_marked_content) BeginMark({.name = std::string(operands_.GetString(0))});
}

// Without usable properties the mark is still opened: its "EMC" must not close another.
void CJXQPDF_ContentInterpreter::BeginMarkedContentWithProperties() {
  if (!options_.keep_marked_content) return;
  // The name comes before the properties and is therefore the last operand but one.
  CJXQPDF_MarkedContentItem mark{.name = std::string(operands_.GetString(1))};
  const ContentOperand::Kind properties = operands_.Get(0).kind;
  if (properties == ContentOperand::Kind::Dictionary) {
    // The mark becomes the owner of a dictionary written in the content, while one from the
    // resources is only pointed to.
    mark.direct = operands_.TakeDictionary();
  } else if (properties == ContentOperand::Kind::Name) {
    const CJXQPDF_Object* resource = FindResource("Properties", operands_.GetString(0));
    mark.resource = resource ? resource->GetDict() : nullptr;
  }
  BeginMark(std::move(mark));
}

void CJXQPDF_ContentInterpreter::EndMarkedContent() {
  // Marks beyond the limit are the innermost, so their ends come first: with two uncounted for,
  // two "EMC" pass before a stored mark is closed.
  if (unkept_marks_ > 0) {
    --unkept_marks_;
  } else {
    marks_.DeleteLastMark();
  }
}

void CJXQPDF_ContentInterpreter::SetCharWidth() {
  glyph_.colored = true;
  // The operands are the horizontal and the vertical advance; index 1 is the horizontal one, and
  // the other is not read.
  glyph_.width = ToThousandths(operands_.GetNumber(1));
}

// Six operands: both advances, then the lower left and upper right corners. Index 5 is the
// horizontal advance, and index 4, the vertical one, is left out. Such a glyph sets no colour
// itself but takes that of the text, hence colored is false.
void CJXQPDF_ContentInterpreter::SetCachedDevice() {
  glyph_.colored = false;
  glyph_.width = ToThousandths(operands_.GetNumber(5));
  glyph_.left = ToThousandths(operands_.GetNumber(3));
  glyph_.bottom = ToThousandths(operands_.GetNumber(2));
  glyph_.right = ToThousandths(operands_.GetNumber(1));
  glyph_.top = ToThousandths(operands_.GetNumber(0));
}
