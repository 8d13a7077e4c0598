#pragma once

// Structure trees over bare boxes, for what needs no page objects:
//
//   TestTree tree;
//   auto& line = tree.Leaf(StructureType::kLine, {&tree.Box({0, 50, 90, 100}), &tree.Box({55, 80, 90,
//   100})}); tree.Root({&tree.Group(StructureType::kSection, {&line})});

#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_edit.h"
#include "pdf/page/page.h"

namespace test {

// Content with a box and a place in painting order, and nothing else.
class BoxElement final : public layout::CJXQDFLR_ContentElement {
 public:
  BoxElement(layout::CJXQDFLR_RecognizeContext& context, const layout::CJXQDFLR_Rect& box, int index)
      : CJXQDFLR_ContentElement(layout::ElementKind::kNone, context, nullptr), box_(box), index_(index) {}

  int GetPageObjectIndex() const override { return index_; }
  layout::CJXQDFLR_Rect CalcBBox(layout::Space) const override { return box_; }

  void Resize(const layout::CJXQDFLR_Rect& box) {
    box_ = box;
    ForgetMeasurements();
  }

 private:
  layout::CJXQDFLR_Rect box_;
  int index_;
};

class TestTree {
 public:
  explicit TestTree(const layout::CJXQDFLR_RecognizeOptions& options = {})
      : context_(layout::MakeCounted<layout::CJXQDFLR_RecognizeContext>(page_, options)) {}

  layout::CJXQDFLR_RecognizeContext& context() const { return *context_; }
  const layout::ContextRef& context_ref() const { return context_; }

  // Each is painted after the one made before it.
  BoxElement& Box(const layout::CJXQDFLR_Rect& box = {0, 1, 0, 1}) {
    return context_->New<BoxElement>(*context_, box, painted_++);
  }
  layout::CJXQDFLR_StructureElement& Leaf(layout::StructureType type, layout::ElementList content = {}) {
    return NewLeaf(*context_, type, std::move(content));
  }
  layout::CJXQDFLR_StructureElement& Group(layout::StructureType type, layout::StructureList children = {},
                                           layout::BlockOrientation orientation = {}) {
    return NewGroup(*context_, type, std::move(children), layout::ContentsKind::kFlow, orientation);
  }
  // Also makes it the context's result.
  layout::CJXQDFLR_StructureElement& Root(layout::StructureList children) {
    context_->result_root = &Group(layout::StructureType::kRoot, std::move(children));
    return *context_->result_root;
  }

 private:
  CJXQPDF_Page page_;
  layout::ContextRef context_;
  int painted_ = 0;
};

// Returns "Page(Div24 Decoration18)": the types, and of leaves the number of their elements.
inline std::string ShapeOf(const layout::CJXQDFLR_StructureElement& element) {
  std::string shape(layout::TagOf(element.GetType()));
  if (element.IsLeaf()) return shape + std::to_string(layout::Content(element).size());
  shape += '(';
  for (const layout::CJXQDFLR_StructureElement* child : layout::Children(element))
    shape += ShapeOf(*child) + ' ';
  shape.back() = ')';
  return shape;
}

}  // namespace test
