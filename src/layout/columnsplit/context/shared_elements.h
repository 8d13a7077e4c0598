#pragma once

#include <memory>

#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

// The elements of a block. Rules join long blocks for a trial, again and again, and most of them never look
// at single elements: so copies share the list, and joined lists are written out when somebody reads them.
class SharedElements {
 public:
  SharedElements() = default;
  explicit SharedElements(ElementList elements) {
    if (!elements.empty()) root_ = std::make_shared<Part>(Part{std::move(elements)});
  }

  void push_back(CJXQDFLR_ContentElement* element) {
    if (!root_) root_ = std::make_shared<Part>();
    if (root_.use_count() > 1) root_ = std::make_shared<Part>(Part{WrittenOut()});
    WriteOut(*root_);
    root_->elements.push_back(element);
    ++root_->size;
  }
  void Append(const SharedElements& more) {
    constexpr int kDeepest = 200;  // bounds the recursion
    if (more.empty()) return;
    if (empty()) {
      root_ = more.root_;
      return;
    }
    const int depth = std::max(root_->depth, more.root_->depth) + 1;
    root_ = std::make_shared<Part>(Part{{}, root_, more.root_, root_->size + more.root_->size, depth});
    if (depth > kDeepest) WriteOut(*root_);
  }
  void clear() { root_.reset(); }
  bool IsSharedWith(const SharedElements& other) const { return root_ == other.root_; }

  bool empty() const { return !root_ || root_->size == 0; }
  size_t size() const { return root_ ? root_->size : 0; }
  const ElementList& WrittenOut() const {
    static const ElementList kNone;
    if (!root_) return kNone;
    WriteOut(*root_);
    return root_->elements;
  }
  operator const ElementList&() const { return WrittenOut(); }
  auto begin() const { return WrittenOut().begin(); }
  auto end() const { return WrittenOut().end(); }
  CJXQDFLR_ContentElement* operator[](size_t index) const { return WrittenOut()[index]; }

 private:
  // Either a list, or two parts one after the other.
  struct Part {
    ElementList elements;
    std::shared_ptr<const Part> first = nullptr, second = nullptr;
    size_t size = elements.size();
    int depth = 0;
  };

  static void Collect(const Part& part, ElementList& all) {
    if (part.first) {
      Collect(*part.first, all);
      Collect(*part.second, all);
    } else {
      all.insert(all.end(), part.elements.begin(), part.elements.end());
    }
  }
  static void WriteOut(Part& part) {
    if (!part.first) return;
    ElementList all;
    all.reserve(part.size);
    Collect(part, all);
    part = Part{std::move(all)};
  }

  std::shared_ptr<Part> root_;
};

}  // namespace layout::ColumnSplit
