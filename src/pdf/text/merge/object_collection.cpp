// From page objects to records.

#include <algorithm>
#include <cmath>

#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/page/form_object.h"
#include "pdf/page/path_edges.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/form_lifting.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/placed_objects.h"
#include "pdf/text/merge/reprints.h"
#include "pdf/text/merge/text_object_merge.h"
#include "services/engine_context.h"

namespace merge_mode = pdf::merge_mode;

namespace {

// Text whose box is narrower or lower than this on the page gets no record.
constexpr float kLeastTextSize = 0.01f;
constexpr float kVerticalWritingTurn = 270;  // degrees from the text's x axis
// Once paths_ is full, AddPathRect returns before it looks at a path, so later paths add no grid
// rules either. The limit also bounds its linear search for equal rectangles.
constexpr size_t kMaxPathRecords = 1501;
constexpr size_t kMaxOrderedObjects = 40000;  // a larger horizontal group keeps its content order

// Measuring a glyph may raise its font's ascent. With all glyphs seen first, boxes do not depend on the
// order.
void SettleFontExtents(const CJXQPDF_PageObjects& owner) {
  // Runs before the first box is measured. Done during the walk instead, an object met early would
  // get a lower box than one met later in the same font.
  pdf::VisitObjects(owner, [](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix&) {
    CJXQPDF_Font* font = object.IsText() ? object.AsText()->GetFont() : nullptr;
    if (!font) return;
    for (const pdf::TextItem& item : object.AsText()->GetItems()) {
      if (!item.IsKerning()) font->WidenAscentAndDescent(font->GetCharBox(item.code));
    }
  });
}

// Type 3 fonts bring their own glyph space, so their nominal size has to be scaled before it can
// be compared with others. The sign is dropped because a mirrored em would make the size negative.
float EmSizeOf(const CJXQPDF_Font& font) {
  const CJXQPDF_Type3Font* const type3_font = font.AsType3Font();
  return type3_font ? std::abs(type3_font->GetEmSize()) : 1;
}

// The rules of a table that is drawn as one path, or as one for the rows and one for the columns. The box of
// such a path separates nothing, since it lies around all texts.
void AddGridRules(const CJXQPDF_PathObject& path, const CJXQ_Matrix& upright,
                  std::vector<CJXQ_FloatRect>& rules) {
  // Six points are three separate strokes of two points each, the fewest that can pass as half a
  // grid below.
  constexpr size_t kLeastPoints = 6, kMostRules = 1500;
  constexpr float kThickness = 0.1f, kLeastLength = 6;
  if (path.path.GetPoints().size() < kLeastPoints) return;
  pdf::PathEdges edges = pdf::EdgesOf(path, upright);
  std::erase_if(
      edges, [](const CJXQ_FloatRect& edge) { return std::max(edge.Width(), edge.Height()) < kLeastLength; });
  // The partition puts the level edges first and returns the rest, so both spans look into
  // `edges`. The vector must not grow or shrink after this line.
  const auto upright_edges =
      std::ranges::partition(edges, [](const CJXQ_FloatRect& edge) { return edge.Width() > edge.Height(); });
  const std::span level_edges = std::span(edges).first(edges.size() - upright_edges.size());
  using Place = float CJXQ_FloatRect::*;
  const auto spread = [](std::span<const CJXQ_FloatRect> some, Place place) {
    if (some.empty()) return 0.0f;
    const auto [least, most] = std::ranges::minmax(some, {}, place);
    return most.*place - least.*place;
  };
  // Of rules without others across them, some reach from end to end. Underlines seldom do.
  const auto count_whole = [](std::span<const CJXQ_FloatRect> some, Place begin, Place end) {
    // With level edges 50 to 500, 50.5 to 499.5 and 50 to 300, the ends are 50 and 500. The first
    // two count as whole; the third stops 200 short and does not.
    constexpr float kSamePlace = 1;
    const float first = some.empty() ? 0 : std::ranges::min(some, {}, begin).*begin;
    const float last = some.empty() ? 0 : std::ranges::max(some, {}, end).*end;
    return std::ranges::count_if(some, [&](const CJXQ_FloatRect& edge) {
      return edge.*begin - first < kSamePlace && last - edge.*end < kSamePlace;
    });
  };
  constexpr size_t kRows = 3, kSides = 2;
  constexpr ptrdiff_t kLeastWhole = 3;
  // A grid needs rules both ways that also lie apart: three level edges within 6 units of height,
  // such as one thick or doubled line, do not count as rows.
  const bool is_grid = level_edges.size() >= kRows && upright_edges.size() >= kSides &&
                       spread(level_edges, &CJXQ_FloatRect::top) >= kLeastLength &&
                       spread(upright_edges, &CJXQ_FloatRect::left) >= kLeastLength;
  const bool is_half = (upright_edges.empty() && count_whole(level_edges, &CJXQ_FloatRect::left,
                                                             &CJXQ_FloatRect::right) >= kLeastWhole) ||
                       (level_edges.empty() && count_whole(upright_edges, &CJXQ_FloatRect::bottom,
                                                           &CJXQ_FloatRect::top) >= kLeastWhole);
  // The limit takes a path's edges all together or not at all, so no table is left with only part
  // of its rules.
  if ((!is_grid && !is_half) || rules.size() + edges.size() > kMostRules) return;
  // A straight stroke may have no extent across its direction; inflating turns it into a box with
  // an area.
  for (CJXQ_FloatRect& edge : edges) {
    edge.Inflate(kThickness, kThickness);
    rules.push_back(edge);
  }
}

// The lines of a scan are skewed by a little to either side.
int WholeDegrees(const TextObjAttr& attr) { return base::RoundToInt(attr.angle) % 360; }

// Both signs are required, the content mark on the form and the entry in its dictionary. Text
// directly in such a form goes to groups_.contents, whatever its angle.
bool IsTableOfContents(const CJXQPDF_FormObject& form) {
  if (!form.content_marks.HasMark("TOC") || !form.form || !form.form->GetDict()) return false;
  const CJXQPDF_Dictionary* piece_info = form.form->GetDict()->GetDictFor("PieceInfo");
  return piece_info && piece_info->KeyExist("JXQ_TOCType");
}

// One sum tests all four edges, because an infinite or NaN edge makes its width or height, and
// then the sum, infinite or NaN.
bool IsFinite(const CJXQ_FloatRect& box) { return std::isfinite(box.Width() + box.Height()); }

// Behind the last word of a line there is often a blank, which would reach into a narrow gutter.
void LeaveOutLastBlanks(TextObjAttr& attr) {
  const std::span<const pdf::TextItem> items = attr.object->GetItems();
  const auto is_drawn = [&](const pdf::TextItem& item) {
    const pdf::GlyphBox box = attr.object->GetFont()->GetCharBox(item.code);
    return !item.IsKerning() && box.left != box.right;
  };
  // For the items A, B, blank the reverse search stops at B, and last.base() is the index of the
  // blank, 2. The origin of that item is where B's advance ends. This needs one origin for each
  // item, kerning included, so char_origins must be filled before the call.
  const auto last = std::find_if(items.rbegin(), items.rend(), is_drawn);
  if (attr.vertical || last == items.rbegin() || last == items.rend()) return;
  const float end = attr.char_origins[static_cast<size_t>(last.base() - items.begin())].x;
  // Kerning can move the end back to before the text begins, which would turn the box inside out.
  // The minimum lets the box shrink but not grow.
  if (end > attr.ink_box.left) attr.ink_box.right = std::min(attr.ink_box.right, end);
}

// The signs of some Type 3 fonts are hatchings, and claim the height of many pages. With such a box, texts
// far above and below would count as one row.
bool IsHatching(const TextObjAttr& attr, const CJXQ_FloatRect& page) {
  // The longer side of the page is the measure because the text may be turned.
  return attr.object->GetFont()->AsType3Font() && attr.box.Height() > std::max(page.Width(), page.Height());
}

}  // namespace

bool pdf::RunsInEditor() {
  constexpr uint32_t kEditorContext = 3;
  const CJXQ_EngineContext* context = GetThreadEngineContext();
  return context && context->GetOptionWord() == kEditorContext;
}

// Horizontal groups come first, then vertical ones, then the contents. Watermarks are held outside
// TextGroups and are not among them.
pdf::TextGroup pdf::TextGroups::Concatenated() const {
  TextGroup all;
  for (const auto* groups : {&horizontal, &vertical}) {
    for (const auto& [angle, group] : *groups) all.insert(all.end(), group.begin(), group.end());
  }
  all.insert(all.end(), contents.begin(), contents.end());
  return all;
}

// Empties groups_, so a second call returns nothing until records are added again.
std::vector<CJXQPDF_PageObject*> CPDFSDK_TextObjMerge::TakeTextObjects() {
  std::vector<CJXQPDF_PageObject*> objects;
  for (const auto& attr : groups_.Concatenated()) objects.push_back(attr->object);
  groups_ = {};
  return objects;
}

void CPDFSDK_TextObjMerge::AddTextObject(std::shared_ptr<TextObjAttr> attr) {
  auto& groups = attr->vertical ? groups_.vertical : groups_.horizontal;
  // An angle of 359.6 rounds to 360 and becomes key 0, so it shares a group with 0.2. The key is
  // worked out before the record is moved from.
  groups[WholeDegrees(*attr)].push_back(std::move(attr));
}

// Records and paths hold bare pointers into the page, so they are dropped together with page_.
// box_owner_ is not touched; a value set before a collection holds during it.
void CPDFSDK_TextObjMerge::ResetMerge() {
  groups_ = {};
  content_order_ = {};
  watermarks_.clear();
  paths_.clear();
  path_index_.reset();
  claimed_paths_.clear();
  grid_rules_.clear();
  page_ = nullptr;
  page_matrix_ = {};
  mode_ = 0;
}

void CPDFSDK_TextObjMerge::CollectPageObjects(CJXQPDF_PageObjects& owner, uint32_t mode,
                                              const CJXQ_Matrix* matrix) {
  ResetMerge();
  page_ = &owner;
  mode_ = mode;
  if (matrix) page_matrix_ = *matrix;
  SettleFontExtents(owner);
  WalkObjectList(owner, {.matrix = page_matrix_});
  // Copied before anything is sorted, since OrderGroup changes the order within groups_. The copy
  // shares the records, so later changes to a record show in both.
  if (HasMode(merge_mode::kReading)) content_order_ = groups_;
  IndexPaths();

  // Reprints go before the ordering and joining, or a text could be joined with its own double.
  if (!KeepsForms()) {
    for (auto* const groups : {&groups_.horizontal, &groups_.vertical})
      for (auto& [angle, group] : *groups) pdf::LeaveOutReprints(group);
  }
  const bool joins = HasMode(merge_mode::kJoinObjects);
  const auto order = [&](pdf::TextGroup& group) {
    OrderGroup(group);
    if (joins) JoinAdjacentObjects(owner, group);
  };
  // A horizontal group above the limit is not joined either, because joining works on neighbours
  // in the order that OrderGroup made.
  for (auto& [angle, group] : groups_.horizontal) {
    if (group.size() <= kMaxOrderedObjects) order(group);
  }
  for (auto& [angle, group] : groups_.vertical) order(group);
  for (auto& [angle, group] : watermarks_) order(group);
  // Contents are joined in content order; they are not sorted first.
  if (joins) JoinAdjacentObjects(owner, groups_.contents);
}

// When forms are kept, watermark forms are taken too. Otherwise their text is left out, and that
// of headers and footers needs its mode bit.
bool CPDFSDK_TextObjMerge::IsFormContentTaken(const CJXQPDF_FormObject& form) const {
  if (KeepsForms()) return true;
  return !form.IsWatermarkArtifact() &&
         (HasMode(merge_mode::kHeadersAndFooters) || !form.IsHeaderFooterArtifact());
}

// Calls itself for nested forms, while `owner` stays the page and `nesting` carries the form and
// its matrix. A form that is not taken loses only its own text: its paths and nested forms are
// still walked.
void CPDFSDK_TextObjMerge::WalkObjectList(CJXQPDF_PageObjects& owner, const pdf::FormNesting& nesting) {
  CJXQPDF_FormObject* const form = nesting.form;
  if (form && !form->form) return;
  const bool is_taken = !form || IsFormContentTaken(*form);
  const bool lifts = form && is_taken && !KeepsForms();
  pdf::FormLifter lifter(owner, nesting);

  // Lifting changes the lists, and what it has moved must not be met again.
  std::vector<CJXQPDF_PageObject*> objects;
  for (const auto& object : (form ? *form->form : owner).GetObjects()) objects.push_back(object.get());

  for (CJXQPDF_PageObject* object : objects) {
    // Must precede the lifting, since text outside the form is no longer governed by the form's
    // optional content. A nested form gets it before its own contents are walked, so it is handed
    // down level by level.
    if (lifts && !object->IsImage() && !object->IsShading()) PropagateOptionalContent(*object, *form);
    if (object->IsText() && is_taken) {
      if (lifts && !lifter.Lift(*object->AsText())) continue;
      MakeTextObjAttr(owner, *object->AsText(), nesting);
    } else if (object->IsPath() && !HasMode(merge_mode::kReading)) {
      AddPathRect(owner, *object->AsPath(), nesting);
    } else if (object->IsForm()) {
      WalkObjectList(owner, pdf::EnterForm(*object->AsForm(), nesting));
    }
  }
}

// Boxes can be compared only if they were turned about the same centre, so box_owner_, when set,
// replaces the owner for all of them.
CJXQ_Matrix CPDFSDK_TextObjMerge::UprightRotation(const CJXQPDF_PageObjects& owner, float degrees) const {
  return MakeRectCenterRotationMatrix((box_owner_ ? *box_owner_ : owner).GetBBox(), degrees,
                                      /*reverse=*/true);
}

bool CPDFSDK_TextObjMerge::MakeTextObjAttr(const CJXQPDF_PageObjects& owner, CJXQPDF_TextObject& text,
                                           const pdf::FormNesting& nesting) {
  if (!text.GetFont() || (!KeepsForms() && !text.HasVisibleText())) return false;
  auto attr = std::make_shared<TextObjAttr>();
  attr->object = &text;
  attr->vertical = text.GetFont()->IsVerticalCIDFont();
  // For lifted text the parent matrix stays the identity, as the object's own matrix already leads
  // to the page.
  if (KeepsForms()) attr->parent_matrix = nesting.matrix;

  const CJXQ_Matrix to_page = text.GetTextMatrix() * attr->parent_matrix;
  attr->angle = VectorAngleDegrees({to_page.a, to_page.b});
  attr->upright_matrix = to_page * UprightRotation(owner, attr->angle);
  // Text of size 6 under a matrix that doubles and turns by 90 degrees has d = 0. Turned back
  // upright, d is 2 and the font size 12.
  attr->font_size = std::abs(attr->upright_matrix.d * text.GetFontSize());
  if (!KeepsForms()) attr->font_size *= EmSizeOf(*text.GetFont());

  CJXQ_Matrix to_row = attr->upright_matrix;
  if (attr->vertical) {
    // Vertical text with its x axis at 100 degrees gets 370, hence 10. Only the boxes and origins
    // use this further turn; upright_matrix keeps the glyphs upright.
    attr->angle += kVerticalWritingTurn;
    if (attr->angle > 360) attr->angle -= 360;
    to_row = to_page * UprightRotation(owner, attr->angle);
  }
  attr->box = text.CalcTextBox(&to_row, pdf::CharExtent::Font);
  attr->ink_box = text.CalcTextBox(&to_row, pdf::CharExtent::Glyph);
  if (!IsFinite(attr->box) || !IsFinite(attr->ink_box)) return false;
  if (attr->box.Width() < kLeastTextSize || attr->box.Height() < kLeastTextSize) return false;
  if (!KeepsForms()) {
    if (IsHatching(*attr, owner.GetBBox())) return false;
    for (int i = 0; i < text.CountItems(); ++i)
      attr->char_origins.push_back(text.GetCharBox(i, &to_row)->origin);
    LeaveOutLastBlanks(*attr);
  }

  // The order decides: watermark text within a table of contents counts as contents. Outside
  // reading mode, watermark text that gets here is grouped like other text.
  if (nesting.form && IsTableOfContents(*nesting.form)) {
    groups_.contents.push_back(std::move(attr));
  } else if (HasMode(merge_mode::kReading) && (nesting.is_watermark || text.IsWatermarkArtifact())) {
    watermarks_[WholeDegrees(*attr)].push_back(std::move(attr));
  } else {
    AddTextObject(std::move(attr));
  }
  return true;
}

void CPDFSDK_TextObjMerge::AddPathRect(const CJXQPDF_PageObjects& owner, CJXQPDF_PathObject& path,
                                       const pdf::FormNesting& nesting) {
  if (paths_.size() >= kMaxPathRecords) return;
  CJXQ_Matrix upright = UprightRotation(owner, VectorAngleDegrees({path.matrix.a, path.matrix.b}));
  if (nesting.form) upright.Concat(nesting.matrix);
  const CJXQ_FloatRect rect = pdf::BoxOfPathUnder(path, upright);

  const auto is_equal = [&](const MergePathRect& other) { return FloatPointsNearlyEqual(other.rect, rect); };
  // Of paths with equal rectangles only the first is recorded, and the others add no grid rules.
  // In the editor each path keeps its own record.
  if (!pdf::RunsInEditor() && std::ranges::any_of(paths_, is_equal)) return;
  paths_.push_back({.rect = rect, .path = &path, .form = nesting.form});
  AddGridRules(path, upright, grid_rules_);
}

// Reading mode skips paths during the walk; this fetches them afterwards without touching the text
// records. It relies on page_ and page_matrix_ from CollectPageObjects, and does nothing once
// paths_ has entries.
void CPDFSDK_TextObjMerge::CollectPathsLate() {
  if (!page_ || !HasMode(merge_mode::kReading) || !paths_.empty()) return;
  const auto add = [this](CJXQPDF_PageObject& object, CJXQPDF_FormObject* form, const CJXQ_Matrix& matrix) {
    if (object.IsPath()) AddPathRect(*page_, *object.AsPath(), {form, matrix});
  };
  pdf::VisitObjects(*page_, add, page_matrix_);
}
