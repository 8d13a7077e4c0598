/*
 * Turns a leaf block and its recipe into structure elements. BuildSection only renames the block
 * when a single layer describes it whole; otherwise a SectionBuilder lets the layers draw their
 * content from a shared pool, one after the other, and gathers the new elements in lists. The
 * lists are attached towards the end of the build, once grounds are linked and it is known which
 * element becomes the parent. That can be the block, a new element inside it, or an element above
 * it when headers or footers were found.
 */
#include "layout/processors/separate/section_building.h"

#include <algorithm>

#include "layout/elements/layers/element_pool.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

// Whether one layer says what the block as a whole is: a figure, a decoration.
bool NamesWholeBlock(const CJXQDFLR_StructureElement& block, const CJXQDFLR_SectRecipe& recipe) {
  // The size test also guards the front() below, so a recipe without layers ends here.
  if (!(recipe.type == StructureType::kGroup && recipe.layers.size() == 1)) return false;
  const StructureType type = recipe.layers.front()->type;
  // A group with one figure layer passes and simply becomes a figure. A decoration with one figure
  // layer does not, and goes through the builder, which puts the figure inside it.
  return (type == StructureType::kDecoration && block.Is(StructureType::kDecoration)) ||
         (block.Is(StructureType::kGroup) &&
          (type == StructureType::kFigure || type == StructureType::kDecoration));
}

// The element that will stand for the section: the block itself, or a new one inside a page, a cell or a
// note.
CJXQDFLR_StructureElement& ChooseContainer(CJXQDFLR_StructureElement& block,
                                           const CJXQDFLR_SectRecipe& recipe) {
  if (recipe.type == StructureType::kGroup) return block;
  // A page gets no new element for a recipe that holds nothing but artifacts. For a root the
  // recipe must have at least one layer, because front() is read when the size is not above one.
  const bool holds_more =
      block.Is(StructureType::kRoot)
          ? recipe.layers.size() > 1 || recipe.layers.front()->type != StructureType::kArtifacts
          : block.Is(StructureType::kTableHeaderCell) || block.Is(StructureType::kTableCell) ||
                block.Is(StructureType::kDecoration);
  if (!holds_more) {
    // A group takes on the recipe's type in place; a block of another type keeps its own.
    if (block.Is(StructureType::kGroup)) block.SetType(recipe.type);
    return block;
  }
  CJXQDFLR_StructureElement& container = NewStructure(block.GetRecognizeContext(), recipe.type);
  // This replaces what the block held, so its content must have been read before.
  block.GetContents().SetStructureChildren({&container}, ContentsKind::kBlocks);
  return container;
}

class SectionBuilder {
 public:
  // The members are initialised in the order of their declaration, and `content_` has to stay
  // ahead of `container_`: ChooseContainer may replace the contents of the block. A recipe kind
  // meant for leaves falls back to kBlocks, since the container will hold structure children.
  SectionBuilder(CJXQDFLR_StructureElement& block, const CJXQDFLR_SectRecipe& recipe, StructureList& output)
      : context_(block.GetRecognizeContext()),
        recipe_(recipe),
        output_(output),
        content_(Content(block)),
        container_(ChooseContainer(block, recipe)),
        kind_(IsLeafKind(recipe.contents_kind) ? ContentsKind::kBlocks : recipe.contents_kind),
        orientation_(recipe.orientation) {}

  // The order matters. A ground may be the last layer, so links wait until all layers are in.
  // DissolveOnlySection takes the children of the section away and must therefore come before the
  // loop that attaches them.
  void Build() {
    container_.CopyAttrsFrom(recipe_.attributes);
    for (const LayerRef& layer : recipe_.layers) AddLayer(*layer);
    LinkGrounds();
    DissolveOnlySection();
    for (TextSection& section : sections_) {
      section.element->GetContents().SetStructureChildren(std::move(section.children), section.kind,
                                                          section.orientation);
    }
    // Content that no layer claimed is kept in a last group. It comes after the dissolving, so it
    // does not stop a lone section from replacing its block: three boxes with two claimed as spans
    // give Sect(Span1 Span1 Div1).
    if (!content_.IsEmpty()) children_.push_back(&NewLeaf(context_, StructureType::kGroup, content_.Rest()));

    // From here on `children_` is the complete child list of `parent`, which may be an element
    // above the container.
    CJXQDFLR_StructureElement& parent = HoistHeadersFooters();
    if (!IsRootStructureElement(parent)) MoveArtifactsToRoot();
    parent.GetContents().SetStructureChildren(std::move(children_), kind_, orientation_);
    if (parent.Is(StructureType::kSection) || parent.Is(StructureType::kTable)) output_.push_back(&parent);
  }

 private:
  // A text block whose lines are the layers behind its own.
  struct TextSection {
    CJXQDFLR_StructureElement* element;
    ContentsKind kind;
    BlockOrientation orientation;
    StructureList children = {};
  };

  // An empty `aux_rect` leaves the rectangle of the element alone.
  static void Dress(CJXQDFLR_StructureElement& element, const CJXQDFLR_SectRecipeLayer& layer) {
    element.CopyAttrsFrom(layer.attributes);
    if (!layer.aux_rect.IsEmpty()) element.SetRect(layer.aux_rect);
  }

  // A section layer brings no content itself; it opens a section for the spans that follow. A
  // layer of another type closes it, and a span without an open section is treated as loose.
  void AddLayer(const CJXQDFLR_SectRecipeLayer& layer) {
    if (layer.type == StructureType::kSection) {
      OpenSection(layer);
      return;
    }
    if (layer.type != StructureType::kSpan) open_section_ = false;
    ElementList members = content_.Take(layer);
    const bool is_cell =
        layer.type == StructureType::kTableCell || layer.type == StructureType::kTableHeaderCell;
    // An empty cell still becomes an element, so the table does not lose that place. Other layers
    // without content leave no trace.
    if (members.empty() && !is_cell) return;

    const bool has_content = !members.empty();
    const ContentsKind kind = IsLeafKind(layer.sub_type) ? layer.sub_type : ContentsKind::kContent;
    const BlockOrientation orientation = open_section_ ? sections_.back().orientation : recipe_.orientation;
    CJXQDFLR_StructureElement& element = NewLeaf(context_, layer.type, std::move(members), kind, orientation);
    Dress(element, layer);
    // If several layers are placed as ground, the last one wins; the same goes for the foreground
    // below.
    if (HasCode(layer.attributes, attr::kPlacement, Placement::kBackground)) background_ = &element;
    if (HasCode(layer.attributes, attr::kPlacement, Placement::kForeground)) foreground_ = &element;

    // What holds all that is left of the block would only be found again.
    const auto holds_content = [](const auto* child) { return child->IsLeaf() && !Content(*child).empty(); };
    // Take two loose layers that share the content. The first leaves some in the pool, and the
    // second finds the first among `children_`, so neither counts as everything. A lone layer that
    // empties the pool does, and is not put out again.
    const bool is_all = content_.IsEmpty() && std::ranges::none_of(children_, holds_content);
    if (has_content && layer.keep && !is_all) output_.push_back(&element);

    if (open_section_) {
      sections_.back().children.push_back(&element);
    } else {
      loose_.push_back(&element);
      children_.push_back(&element);
    }
  }

  void OpenSection(const CJXQDFLR_SectRecipeLayer& layer) {
    CJXQDFLR_StructureElement& element = NewStructure(context_, StructureType::kSection);
    Dress(element, layer);
    // Set after Dress, so that the attributes of the layer cannot override the mode.
    element.SetAttr(attr::kLRMode, LRMode::kSection);
    const ContentsKind kind = IsLeafKind(layer.sub_type) ? ContentsKind::kFlow : layer.sub_type;
    sections_.push_back({&element, kind, layer.orientation});
    open_section_ = true;
    children_.push_back(&element);
    output_.push_back(&element);
  }

  // Layers only say that they lie on a ground; now there is an element to name.
  void LinkGrounds() {
    // Spans inside a section are not in `loose_` and get no links.
    for (CJXQDFLR_StructureElement* element : loose_) {
      Link(*element, attr::kBackgroundRef, background_);
      Link(*element, attr::kForegroundRef, foreground_);
    }
  }
  static void Link(CJXQDFLR_StructureElement& element, AttrKey<ElementRef> key,
                   CJXQDFLR_StructureElement* to) {
    if (to && element.HasAttr(key)) {
      element.SetAttr(key, to);
    } else {
      // Without a target, the empty reference that came from the layer must not stay behind.
      element.RemoveAttr(key);
    }
  }

  // The container becomes the text block itself when it would hold nothing else.
  void DissolveOnlySection() {
    // One loose element is enough to keep the section apart: with a figure beside it the block
    // stays Div(Sect(Span1 Span1) Figure1).
    if (sections_.size() != 1 || !loose_.empty() || !container_.Is(StructureType::kGroup)) return;
    TextSection& section = sections_.front();
    children_ = std::move(section.children);
    container_.CopyAttrsFrom(*section.element);
    container_.SetType(StructureType::kSection);
    kind_ = section.kind;
    orientation_ = section.orientation;
    Retire(*section.element);
    // Comes last because `section` refers into this list. Emptying it also keeps Build from giving
    // children to the retired element.
    sections_.clear();
  }

  // ---- Headers and footers belong to the page, not to the block that they were found in

  // False, and nothing changes, when there are neither in `children_`. Else they are put around the children
  // of `parent`, with `instead` in the place of `part`.
  template <class Replace>
  bool Hoist(CJXQDFLR_StructureElement& parent, const CJXQDFLR_StructureElement& part, Replace instead) {
    StructureList headers, rest, footers;
    for (CJXQDFLR_StructureElement* child : children_) {
      const Decoration kind =
          child->Is(StructureType::kDecoration) ? child->GetAttr(attr::kDecoration) : Decoration::kNone;
      (kind == Decoration::kHeader ? headers : kind == Decoration::kFooter ? footers : rest).push_back(child);
    }
    if (headers.empty() && footers.empty()) return false;

    // `instead` may change the tree, so it runs only once it is certain that something moves.
    const StructureList kept = instead(std::move(rest));
    headers.insert(headers.end(), kept.begin(), kept.end());
    children_ = TakeChildren(parent);
    // Headers and the kept elements go where `part` stood, footers behind all other children. If
    // `part` is not found, everything is appended.
    auto place = std::ranges::find(children_, &part);
    if (place != children_.end()) place = children_.erase(place);
    children_.insert(place, headers.begin(), headers.end());
    children_.insert(children_.end(), footers.begin(), footers.end());
    return true;
  }

  // The element that gets `children_`.
  CJXQDFLR_StructureElement& HoistHeadersFooters() {
    CJXQDFLR_StructureElement* const owner = container_.GetOwner();
    if (!container_.Is(StructureType::kGroup) || !owner) return container_;
    CJXQDFLR_StructureElement* const above = owner->GetOwner();
    const bool is_below_group = owner->Is(StructureType::kGroup) && above && above->Is(StructureType::kRoot);
    if (!owner->Is(StructureType::kRoot) && !is_below_group) return container_;

    if (!Hoist(*owner, container_, [](StructureList rest) { return rest; })) return container_;
    // The block ends up without contents, which tells the caller that it has left the tree.
    TakeContentElements(container_);  // they are in the new elements
    if (!is_below_group) return *owner;
    // `children_` now lists what the owner is to hold, and the same split is repeated one level
    // up. If the block gave a header, A and B beside a figure, the page gets the header and then
    // the owner with A, B and the figure. An owner left with nothing is retired.
    Hoist(*above, *owner, [&](StructureList rest) {
      const bool is_empty = rest.empty();
      owner->GetContents().SetStructureChildren(std::move(rest), kind_, orientation_);
      if (is_empty) Retire(*owner);
      return is_empty ? StructureList{} : StructureList{owner};
    });
    return *above;
  }

  void MoveArtifactsToRoot() {
    // Artifacts that are the only child stay, or the parent would end up empty.
    if (children_.size() < 2) return;
    const auto artifacts =
        std::ranges::find(children_, StructureType::kArtifacts, &CJXQDFLR_StructureElement::GetType);
    if (artifacts == children_.end()) return;
    const ElementSpan content = Content(**artifacts);
    // When the content cannot be put back, the artifacts element stays where it is.
    if (!ReinsertHeldBackElements(context_, {content.begin(), content.end()})) return;
    Retire(**artifacts);
    children_.erase(artifacts);
  }

  CJXQDFLR_RecognizeContext& context_;
  const CJXQDFLR_SectRecipe& recipe_;
  StructureList& output_;
  ElementPool content_;  // not yet in a new element
  CJXQDFLR_StructureElement& container_;
  ContentsKind kind_;
  BlockOrientation orientation_;

  // First the children of the container, after a hoist those of the element above.
  StructureList children_;
  StructureList loose_;  // those that belong to no text section
  std::vector<TextSection> sections_;
  // While this is true, AddLayer puts new elements into `sections_.back()`.
  bool open_section_ = false;
  CJXQDFLR_StructureElement* background_ = nullptr;
  CJXQDFLR_StructureElement* foreground_ = nullptr;
};

}  // namespace

// Returns false only for a block without content. A block that is merely renamed adds nothing to
// `output`.
bool BuildSection(CJXQDFLR_StructureElement& block, const CJXQDFLR_SectRecipe& recipe,
                  StructureList& output) {
  if (Content(block).empty()) return false;
  if (NamesWholeBlock(block, recipe)) {
    const CJXQDFLR_SectRecipeLayer& layer = *recipe.layers.front();
    block.SetType(layer.type);
    block.GetContents().SetChildren(TakeContentElements(block), ContentsKind::kContent);
    block.CopyAttrsFrom(layer.attributes);
    return true;
  }
  SectionBuilder(block, recipe, output).Build();
  return true;
}

}  // namespace layout
