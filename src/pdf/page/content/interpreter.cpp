/*
 * Executes the content of pages and forms, turning operators into objects of the owner. A page
 * goes through PreparePage and then Parse, a form through PrepareForm and ParseForm, which enters
 * the form's space and calls Parse itself. Parse reads one statement at a time and calls the
 * handler of its keyword. The other methods serve the handlers: they look up resources, combine
 * matrices, and add objects and clips. What is added is charged to the session, and Parse stops
 * once the memory is spent.
 */
#include "pdf/page/content/interpreter.h"

#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/page/color/color_space.h"

namespace {

constexpr size_t kMemoryPerObject = 512;  // with a state record or two of its own
constexpr size_t kMemoryPerClip = 192;

}  // namespace

CJXQPDF_ContentInterpreter::CJXQPDF_ContentInterpreter(CJXQPDF_PageObjects& owner,
                                                       pdf::ContentSession& session,
                                                       const CJXQPDF_ContentParseOptions& options)
    : owner_(owner), session_(session), options_(options), resources_(owner.GetResources()) {}

void CJXQPDF_ContentInterpreter::PreparePage(std::string_view content) {
  lexer_ = CJXQPDF_ContentLexer(content);
  bounding_box_ = owner_.GetBBox();
  state_.BeginPage();
}

void CJXQPDF_ContentInterpreter::PrepareForm(const CJXQPDF_Form& form, const pdf::FormParseSetup& setup) {
  if (setup.parent_matrix) content_to_user_ = *setup.parent_matrix;
  state_.BeginForm(form, setup.parent_states);
}

void CJXQPDF_ContentInterpreter::ParseForm(const CJXQPDF_Stream& stream) {
  // The visit has to live until Parse returns: it keeps the form open, so that a form that shows
  // itself is refused inside.
  const pdf::ContentSession::FormVisit visit = session_.EnterForm(&stream);
  const std::optional<std::string_view> content = visit ? session_.ReadContent(&stream) : std::nullopt;
  if (!content) {
    completely_parsed_ = false;
    return;
  }
  // Comes before parsing, as the operators build on the CTM and the clip set here.
  EnterFormSpace(*stream.GetDict());
  lexer_ = CJXQPDF_ContentLexer(*content);
  Parse();
}

void CJXQPDF_ContentInterpreter::EnterFormSpace(const CJXQPDF_Dictionary& form) {
  // Prepended, so the form's matrix acts first: with a shift by 10 and a CTM that doubles, x = 0
  // goes to 20. The exact CTM and the parent matrix are taken afterwards so that they include it.
  state_.ctm.Concat(form.GetMatrixFor("Matrix"), /*prepend=*/true);
  state_.exact_ctm = pdf::ExactMatrix::Of(state_.ctm);
  state_.parent_matrix = state_.ctm;
  const CJXQPDF_Array* box = form.GetArrayFor("BBox");
  if (!box) return;

  // The clip and the bounding box are stored in user space, so the box is transformed here, once.
  // A form without a box adds no clip.
  const CJXQ_Matrix to_user = CurrentToUser();
  CJXQPDF_Path outline = CJXQPDF_Path::FromRect(box->GetRect());
  outline.GetModify().Transform(to_user);
  AddClipPath(std::move(outline), pdf::FillRule::Winding);
  bounding_box_ = to_user.TransformRect(box->GetRect());
}

// Returns true if it stopped at max_objects, so that a further call goes on from there, and false
// at the end of the content or out of memory. The count is checked between statements only.
bool CJXQPDF_ContentInterpreter::Parse(size_t max_objects) {
  const size_t objects_before = owner_.CountObjects();
  while (owner_.CountObjects() - objects_before < max_objects) {
    const std::string_view keyword = lexer_.ReadStatement(operands_);
    if (keyword.empty()) return false;
    // Objects are charged when they are added, so the statement after the one that spent the last
    // memory is dropped here.
    if (session_.IsOutOfMemory()) {
      completely_parsed_ = false;
      session_.NoteLostContent();
      return false;
    }
    // A keyword without a handler is passed over, and parsing goes on.
    if (const Handler handler = FindHandler(keyword)) (this->*handler)();
  }
  return true;
}

CJXQPDF_DocPageData& CJXQPDF_ContentInterpreter::Cache() const {
  return owner_.GetDocument()->GetDocPageData();
}

// A form that lacks a whole category of resources may use the page's, but not its graphics states.
CJXQPDF_Object* CJXQPDF_ContentInterpreter::FindResource(std::string_view category, std::string_view name) {
  const CJXQPDF_Dictionary* entries = resources_ ? resources_->GetDictFor(category) : nullptr;
  // Falls back only if the category is missing altogether. A form with a "Font" dictionary that
  // lacks the name does not get the page's font.
  if (!entries && owner_.GetPageResources() && category != "ExtGState") {
    entries = owner_.GetPageResources()->GetDictFor(category);
  }
  CJXQPDF_Object* resource = entries ? entries->GetDirectObjectFor(name) : nullptr;
  // The "Default" names are only tried by FindColorSpace, and most content lacks them, so their
  // absence says nothing about the glyph's needs.
  if (!resource && !name.starts_with("Default")) glyph_.needs_resources = true;
  return resource;
}

pdf::ColorSpacePtr CJXQPDF_ContentInterpreter::FindColorSpace(std::string_view name) {
  struct DeviceSpace {
    std::string_view name;
    std::string_view replacement;
    ColorSpaceFamily family;
  };
  constexpr DeviceSpace kDeviceSpaces[] = {
      {"DeviceGray", "DefaultGray", ColorSpaceFamily::DeviceGray},
      {"DeviceRGB", "DefaultRGB", ColorSpaceFamily::DeviceRGB},
      {"DeviceCMYK", "DefaultCMYK", ColorSpaceFamily::DeviceCMYK},
  };
  if (name == "Pattern") return GetStockColorSpace(ColorSpaceFamily::Pattern);
  for (const DeviceSpace& device : kDeviceSpaces) {
    if (name != device.name) continue;
    // A default space in the resources takes the place of the device space: with "DefaultRGB"
    // present, "DeviceRGB" gives that one.
    const CJXQPDF_Object* replacement = FindResource("ColorSpace", device.replacement);
    return replacement ? Cache().GetColorSpace(replacement) : GetStockColorSpace(device.family);
  }
  const CJXQPDF_Object* resource = FindResource("ColorSpace", name);
  return resource ? Cache().GetColorSpace(resource) : nullptr;
}

std::shared_ptr<CJXQPDF_Pattern> CJXQPDF_ContentInterpreter::FindPattern(std::string_view name,
                                                                         pdf::PatternSource source) {
  CJXQPDF_Object* resource =
      FindResource(source == pdf::PatternSource::Shading ? "Shading" : "Pattern", name);
  if (!resource || !resource->GetDict()) return nullptr;
  return Cache().GetPattern(resource, source, state_.parent_matrix);
}

std::shared_ptr<CJXQPDF_Font> CJXQPDF_ContentInterpreter::FindFont(std::string_view name) {
  return FindFontByDict(FindResource("Font", name));
}

std::shared_ptr<CJXQPDF_Font> CJXQPDF_ContentInterpreter::FindFontByDict(CJXQPDF_Object* object) {
  CJXQPDF_Dictionary* dictionary = pdf::As<CJXQPDF_Dictionary>(object);
  // A missing font is replaced so that its text can still be shown. The cache's result below may
  // be null all the same.
  if (!dictionary) return GetStockStandardFont("Helvetica");

  std::shared_ptr<CJXQPDF_Font> font = Cache().GetFont(dictionary);
  if (font && font->GetKind() == FontKind::kType3) {
    font->AsType3Font()->SetFallbackResources(resources_);
    font->EnsureFontBox();
  }
  return font;
}

CJXQ_Matrix CJXQPDF_ContentInterpreter::CurrentToUser() const {
  return content_to_user_.IsIdentity() ? state_.ctm : state_.ctm * content_to_user_;
}

// Copies only what is set here. Stroke style, colour and text state are left to the caller.
void CJXQPDF_ContentInterpreter::SetGraphicStates(CJXQPDF_PageObject& object) const {
  object.general_state = state_.general_state;
  object.clip_path = state_.clip_path;
  object.content_marks = marks_;
}

// Objects under one CTM share it. Null for the identity.
std::shared_ptr<const pdf::MatrixAsRead> CJXQPDF_ContentInterpreter::CtmAsRead() {
  std::shared_ptr<const pdf::MatrixAsRead>& known = state_.ctm_as_read;
  // Rounding can hide a difference: an exact scale of 1.000000001 becomes 1 as a float, yet leaves
  // a rest, so the matrix is still recorded.
  const CJXQ_Matrix rest = state_.exact_ctm.Beyond(state_.ctm);
  if (state_.ctm.IsIdentity() && rest == CJXQ_Matrix{0, 0, 0, 0, 0, 0}) return nullptr;
  if (!known || known->rounded != state_.ctm)
    known = std::make_shared<pdf::MatrixAsRead>(state_.ctm, state_.exact_ctm);
  return known;
}

void CJXQPDF_ContentInterpreter::AddObject(std::unique_ptr<CJXQPDF_PageObject> object) {
  // Long lists that content can make every object have a copy of.
  size_t memory = kMemoryPerObject;
  // A pattern of 1000 dashes adds 4000 bytes to the 512 of the object itself.
  if (object->stroke_style) memory += std::span(object->stroke_style->dashes).size_bytes();
  session_.SpendMemory(memory + marks_.GetItems().size_bytes());
  if (options_.measure_texts) object->GetPaintedBox();
  // With another matrix behind it, the CTM alone does not say where the object lies, so none is
  // recorded.
  if (content_to_user_.IsIdentity()) object->matrix_as_read = CtmAsRead();
  owner_.AppendObject(std::move(object));
}

// The path must be in user space already, as EnterFormSpace passes it. Each clip is charged, since
// content can add clips without adding any object.
void CJXQPDF_ContentInterpreter::AddClipPath(CJXQPDF_Path path, pdf::FillRule rule) {
  state_.clip_path.AppendPath(std::move(path), rule, /*merge=*/true);
  session_.SpendMemory(kMemoryPerClip);
}
