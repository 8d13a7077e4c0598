#include "pdf/writing/page_object_writer.h"

#include <algorithm>
#include <bit>
#include <ranges>
#include <string>

#include "pdf/core/navigation/number_tree.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object_writer.h"
#include "pdf/page/color/pattern.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/path_object.h"
#include "pdf/page/shading_object.h"
#include "pdf/page/text_object.h"
#include "pdf/writing/shown_text.h"

namespace pdf {
namespace {

using ClipEntry = CJXQPDF_ClipPathData::Entry;

// Objects repeat their clip paths. Beyond what ordinary pages have they share whole groups of them.
constexpr size_t kClipPathsPerGroup = 16, kFewestShared = 64;

// The objects of a form hold its "Matrix" and what it has inherited; its content must say neither again.
CJXQPDF_ContentState StateAtStart(const CJXQPDF_PageObjects& owner) {
  CJXQPDF_ContentState state;
  if (const auto* form = dynamic_cast<const CJXQPDF_Form*>(&owner)) {
    state.BeginForm(*form, &form->GetInheritedStates());
    if (form->GetDict()) state.ctm = form->GetDict()->GetMatrixFor("Matrix");
  } else {
    state.BeginPage();
  }
  return state;
}

bool IsWritable(const CJXQPDF_PageObject& object) {
  if (object.IsText()) return object.AsText()->GetFont() != nullptr;
  if (const CJXQPDF_ShadingObject* shading = object.AsShading()) {
    return shading->shading && shading->shading->shading_object();
  }
  return object.IsPath() ? !object.AsPath()->path.GetPoints().empty() : object.GetSourceStream() != nullptr;
}

TextRenderMode WithoutClipping(TextRenderMode mode) {
  if (mode == TextRenderMode::Clip) return TextRenderMode::Invisible;
  return static_cast<TextRenderMode>(static_cast<int>(mode) % static_cast<int>(TextRenderMode::FillClip));
}

// As bits, since a NaN has no place in an order.
uint64_t OriginOf(const CJXQPDF_TextObject& text) { return std::bit_cast<uint64_t>(text.GetPosition()); }

// A clip holds copies of its texts, which are known by where they stand.
std::unordered_set<uint64_t> OriginsOfClippingTexts(const CJXQPDF_PageObjects& owner) {
  std::unordered_set<uint64_t> origins;
  std::unordered_set<const CJXQPDF_ClipPathData*> seen;
  for (const auto& object : owner.GetObjects()) {
    if (object->clip_path.IsNull() || !seen.insert(&*object->clip_path).second) continue;
    for (const CJXQPDF_ClipPathData::TextGroup& group : object->clip_path->text_groups) {
      for (const auto& text : group) origins.insert(OriginOf(*text));
    }
  }
  return origins;
}

// Two sequences with the same replacement text stand for that text twice, so they must stay two.
bool IsSameMark(const CJXQPDF_MarkedContentItem& a, const CJXQPDF_MarkedContentItem& b) {
  if (a.name != b.name || a.resource != b.resource) return false;
  return a.direct == b.direct ||
         (a.direct && !a.direct->KeyExist("ActualText") && a.direct->Equals(b.direct.get()));
}

// Whether the path is the form's "BBox", which clips without being asked.
bool IsBoxOfForm(const CJXQPDF_Path& path, const CJXQPDF_PageObjects* form, const CJXQ_Matrix& placement) {
  const CJXQPDF_Dictionary* dictionary = dynamic_cast<const CJXQPDF_Form*>(form) ? form->GetDict() : nullptr;
  if (!dictionary || !dictionary->GetArrayFor("BBox")) return false;
  CJXQPDF_Path box = CJXQPDF_Path::FromRect(dictionary->GetRectFor("BBox"));
  box.GetModify().Transform(dictionary->GetMatrixFor("Matrix") * placement);
  return *box == *path;
}

bool IsRectAround(const CJXQPDF_Path& path, const CJXQ_FloatRect& box) {
  const std::optional<CJXQ_FloatRect> rect = path.AsRect();
  return rect && rect->ContainsRect(box);
}

const CJXQPDF_Dictionary* ActualTextOf(const CJXQPDF_PageObject& object) {
  const auto marks = object.content_marks.GetItems();
  const CJXQPDF_Dictionary* const innermost = marks.empty() ? nullptr : marks.back().direct.get();
  return innermost && innermost->KeyExist("ActualText") ? innermost : nullptr;
}

}  // namespace

PageObjectWriter::PageObjectWriter(CJXQPDF_PageObjects& owner, ResourceNames::Mode mode, ContentText& content)
    : owner_(owner),
      content_(content),
      names_(owner, mode),
      state_(*owner.GetDocument(), StateAtStart(owner), names_, content) {}

void PageObjectWriter::Finish() {
  ShareClipPaths({});
  WriteMarks({});
  WriteEmptySequences();
}

void PageObjectWriter::Write(const CJXQPDF_PageObject& object) {
  if (owner_.IsObjectInIndex(&object) || !IsWritable(object) || IsWrittenAsClip(object)) return;
  CJXQPDF_ContentMarks around = object.content_marks;
  if (HasOwnActualText(object)) around.DeleteLastMark();
  WriteMarks(around);
  ShareClipPaths(object.clip_path ? object.clip_path->paths : ClipPaths());
  state_.Save();
  WriteClip(object);
  state_.WriteGeneralState(object.general_state);
  if (object.IsText()) WriteTextObject(*object.AsText());
  if (object.IsPath()) WritePathObject(*object.AsPath());
  if (object.IsImage()) WriteImageObject(*object.AsImage());
  if (object.IsShading()) WriteShadingObject(*object.AsShading());
  if (object.IsForm()) WriteFormObject(*object.AsForm());
  state_.Restore();
}

// Text that only clips is written with the objects that it clips. If there are none it stays as invisible
// text, which can still be searched.
bool PageObjectWriter::IsWrittenAsClip(const CJXQPDF_PageObject& object) {
  const CJXQPDF_TextObject* text = object.AsText();
  if (!text || text->text_state->render_mode != TextRenderMode::Clip) return false;
  if (!clip_origins_) clip_origins_ = OriginsOfClippingTexts(owner_);
  return clip_origins_->contains(OriginOf(*text));
}

// What one text object stands for is written right around its string: some readers take the size of that text
// from the state at its end.
bool PageObjectWriter::HasOwnActualText(const CJXQPDF_PageObject& object) {
  const CJXQPDF_Dictionary* const own = object.IsText() ? ActualTextOf(object) : nullptr;
  if (!own) return false;
  if (!actual_texts_) {
    actual_texts_.emplace();
    for (const auto& other : owner_.GetObjects()) {
      for (const CJXQPDF_MarkedContentItem& mark : other->content_marks.GetItems())
        if (mark.direct) ++(*actual_texts_)[mark.direct.get()];
    }
  }
  return (*actual_texts_)[own] == 1;
}

void PageObjectWriter::WriteTextObject(const CJXQPDF_TextObject& text) {
  const TextRenderMode mode = WithoutClipping(text.text_state->render_mode);
  // The line width of stroked text counts in the CTM, not in the text matrix.
  const LinearMap& pen_space = text.text_state->ctm;
  const MatrixAsRead* const space = SpaceAsRead(text);
  if (space) {
    state_.TransformTo(space->rounded, space);
  } else if (Strokes(mode) && pen_space != LinearMap::Of(state_.ctm()) && pen_space.ToMatrix().Inverse()) {
    state_.TransformTo(pen_space.ToMatrix(state_.ctm().e, state_.ctm().f));
  }
  content_.Operator("BT");
  state_.WriteTextState(text.text_state, mode);
  state_.WriteLineStyle(text.stroke_style);
  WriteTextMatrix(text, space);
  state_.WriteColors(text.color_state);
  const bool has_own_text = HasOwnActualText(text);
  if (has_own_text) WriteMark(text.content_marks.GetItems().back());
  WriteText(content_, text);
  if (has_own_text) content_.Operator("EMC");
  content_.Operator("ET");
}

// The CTM of the text's source, if the text stands there still and single precision would move it. Null
// if it is to be written in the present CTM.
const MatrixAsRead* PageObjectWriter::SpaceAsRead(const CJXQPDF_TextObject& text) const {
  const MatrixAsRead* const space = text.matrix_as_read.get();
  const bool is_moved = text.GetRestOfMatrix() == CJXQ_Matrix{0, 0, 0, 0, 0, 0};
  if (!space || is_moved || !state_.ctm().IsIdentity() || !space->rounded.Inverse()) return nullptr;
  const bool strokes = Strokes(text.text_state->render_mode);
  return strokes && text.text_state->ctm != LinearMap::Of(space->rounded) ? nullptr : space;
}

void PageObjectWriter::WriteTextMatrix(const CJXQPDF_TextObject& text, const MatrixAsRead* space) {
  const CJXQ_Matrix matrix = text.GetTextMatrix();
  CJXQ_Matrix rest = text.GetRestOfMatrix();
  if (space) {
    const ExactMatrix exact = state_.ExactTextMatrixOperand(ExactMatrix::Of(matrix).Plus(rest));
    content_.Matrix(exact.Before(space->exact)).Operator(" Tm");
    return;
  }
  const CJXQ_Matrix operand = state_.TextMatrixOperand(matrix);
  if (!state_.ctm().IsIdentity()) rest = {0, 0, 0, 0, 0, 0};
  if (operand.a != matrix.a) rest.a = rest.b = 0;  // the scaling is said elsewhere
  content_.Matrix(ExactMatrix::Of(operand).Plus(rest), operand).Operator(" Tm");
}

void PageObjectWriter::WritePathObject(const CJXQPDF_PathObject& path) {
  state_.WriteColors(path.color_state);
  state_.WriteLineStyle(path.stroke_style);
  state_.TransformTo(path.matrix, path.matrix_as_read.get());
  content_.WritePath(path.path.GetPoints()).Paint(path.fill_rule, path.stroke);
}

void PageObjectWriter::WriteImageObject(const CJXQPDF_ImageObject& image) {
  state_.TransformTo(image.matrix, image.matrix_as_read.get());
  state_.WriteColors(image.color_state);
  content_.Name(names_.NameOfImage(*image.image)).Operator("Do");
}

void PageObjectWriter::WriteShadingObject(const CJXQPDF_ShadingObject& shading) {
  state_.TransformTo(shading.matrix, shading.matrix_as_read.get());
  content_.Name(names_.NameOf(*shading.shading->shading_object(), "Shading")).Operator("sh");
}

// The form's content may rely on inheriting any part of the state.
void PageObjectWriter::WriteFormObject(const CJXQPDF_FormObject& form) {
  state_.WriteColors(form.color_state);
  state_.WriteLineStyle(form.stroke_style);
  if (form.text_state) state_.WriteTextState(form.text_state, form.text_state->render_mode);
  state_.TransformTo(form.matrix, form.matrix_as_read.get());
  content_.Name(names_.NameOf(*form.GetSourceStream(), "XObject")).Operator("Do");
}

// Outer sequences stay open while inner ones change: an "MCID" may begin only once.
void PageObjectWriter::WriteMarks(const CJXQPDF_ContentMarks& marks) {
  const auto open = open_marks_.GetItems();
  const auto wanted = marks.GetItems();
  const size_t kept = std::ranges::mismatch(open, wanted, IsSameMark).in1 - open.begin();
  for (size_t i = kept; i < open.size(); ++i) content_.Operator("EMC");
  for (const CJXQPDF_MarkedContentItem& mark : wanted.subspan(kept)) WriteMark(mark);
  open_marks_ = marks;
}

void PageObjectWriter::WriteMark(const CJXQPDF_MarkedContentItem& mark) {
  content_.Name(mark.name);
  if (mark.direct) {
    std::string properties;
    WritePdfObject(properties, mark.direct.get(), Reals::Exact);
    content_.Raw(properties);
  } else if (mark.resource) {
    content_.Name(names_.NameOf(*mark.resource, "Properties"));
  }
  const CJXQPDF_Dictionary* const all = mark.GetProperties();
  content_.Operator(all ? "BDC" : "BMC");
  if (all && all->KeyExist("MCID")) numbers_.insert(all->GetIntegerFor("MCID"));
}

// The document's structure still names the sequences whose objects have gone, or that never had any.
void PageObjectWriter::WriteEmptySequences() {
  const CJXQPDF_Dictionary* const dictionary = owner_.GetDict();
  if (!dictionary || !dictionary->KeyExist("StructParents")) return;
  const CJXQPDF_Dictionary* const root = owner_.GetDocument()->GetRoot();
  const CJXQPDF_Dictionary* const structure = root ? root->GetDictFor("StructTreeRoot") : nullptr;
  if (!structure) return;
  const CJXQPDF_Object* const parents = CJXQPDF_NumberTree(structure->GetDictFor("ParentTree"))
                                            .LookupValue(dictionary->GetIntegerFor("StructParents"));
  const CJXQPDF_Array* const elements = parents ? parents->AsArray() : nullptr;
  for (size_t i = 0; elements && i < elements->size(); ++i) {
    const int number = static_cast<int>(i);
    if (!elements->GetDictAt(i) || numbers_.contains(number)) continue;
    content_.Name("Span").Raw("<</MCID " + std::to_string(number) + ">>").Operator("BDC");
    content_.Operator("EMC");
  }
}

// Leaves the whole groups among `paths` in force until an object comes that is not within them. Where
// thousands of clips lie in each other, the text would else grow with the square of their number.
void PageObjectWriter::ShareClipPaths(ClipPaths paths) {
  if (paths.size() < kFewestShared) paths = {};
  while (paths.size() % kClipPathsPerGroup != 0) paths.Pop();
  const size_t shared = shared_clip_paths_.CountShared(paths) / kClipPathsPerGroup;
  for (size_t i = shared_clip_paths_.size() / kClipPathsPerGroup; i > shared; --i) state_.Restore();
  const std::vector<const ClipEntry*> added = paths.FromBottom(shared * kClipPathsPerGroup);
  for (size_t i = 0; i < added.size(); i += kClipPathsPerGroup) {
    state_.Save();
    WriteClipPaths(std::span(added).subspan(i, kClipPathsPerGroup));
  }
  shared_clip_paths_ = std::move(paths);
}

// Without those that are in force and those that cut nothing off. Parsing would drop some of these, and other
// ones each time.
std::vector<const ClipEntry*> PageObjectWriter::EffectiveClipPaths(const CJXQPDF_PageObject& object) const {
  const CJXQPDF_ClipPathData& clip = *object.clip_path;
  const CJXQPDF_FormObject* form = object.AsForm();
  std::vector<const ClipEntry*> kept;
  const std::vector<const ClipEntry*> own = clip.paths.FromBottom(shared_clip_paths_.size());
  for (const ClipEntry* entry : std::views::reverse(own)) {
    if (entry->path->empty() || IsBoxOfForm(entry->path, &owner_, {})) continue;
    if (form && IsBoxOfForm(entry->path, form->form.get(), form->matrix)) continue;
    if (kept.empty() || !IsRectAround(entry->path, kept.back()->path->GetBoundingBox()))
      kept.push_back(entry);
  }
  const bool one_is_left = kept.size() == 1 && clip.paths.size() > 1 && clip.text_groups.empty();
  if (one_is_left && !object.IsShading() && IsRectAround(kept[0]->path, object.GetPaintedBox())) kept.clear();
  std::ranges::reverse(kept);
  return kept;
}

void PageObjectWriter::WriteClipPaths(std::span<const ClipEntry* const> paths) {
  for (const ClipEntry* entry : paths) {
    CJXQPDF_Path path = entry->path;
    if (!state_.ctm().IsIdentity()) path.GetModify().Transform(state_.ctm().InverseOrIdentity());
    content_.WritePath(path.GetPoints()).Clip(entry->rule);
  }
}

void PageObjectWriter::WriteClip(const CJXQPDF_PageObject& object) {
  if (object.clip_path.IsNull()) return;
  WriteClipPaths(EffectiveClipPaths(object));
  for (const CJXQPDF_ClipPathData::TextGroup* group : object.clip_path->text_groups.FromBottom()) {
    content_.Operator("BT");
    for (const auto& text : *group) {
      if (!text->GetFont()) continue;
      state_.WriteTextState(text->text_state, TextRenderMode::Clip);
      WriteTextMatrix(*text);
      WriteText(content_, *text);
    }
    content_.Operator("ET");
  }
}

}  // namespace pdf
