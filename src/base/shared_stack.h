#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <memory>
#include <utility>
#include <vector>

namespace base {

// A stack whose copies share what lies in them: a copy costs nothing, and what is pushed onto it lies on top
// of the common elements. Nested states that each hold all outer ones thus take no more than their sum. Reads
// from the top down. Elements never change.
template <class T>
class SharedStack {
  struct Level {
    Level(T&& element, std::shared_ptr<Level> rest)
        : value(std::move(element)), below(std::move(rest)), size(below ? below->size + 1 : 1) {}
    Level(const Level&) = delete;
    Level& operator=(const Level&) = delete;
    // One after the other: a tall stack would need too many calls within each other.
    ~Level() {
      while (below && below.use_count() == 1) below = std::move(below->below);
    }

    const T value;
    std::shared_ptr<Level> below;
    const size_t size;
  };

 public:
  class Iterator {
   public:
    using value_type = T;
    using difference_type = std::ptrdiff_t;

    Iterator() = default;
    explicit Iterator(const Level* level) : level_(level) {}
    const T& operator*() const { return level_->value; }
    const T* operator->() const { return &level_->value; }
    Iterator& operator++() {
      level_ = level_->below.get();
      return *this;
    }
    Iterator operator++(int) { return std::exchange(*this, Iterator(level_->below.get())); }
    bool operator==(const Iterator&) const = default;

   private:
    const Level* level_ = nullptr;
  };

  bool empty() const { return !top_; }
  size_t size() const { return top_ ? top_->size : 0; }
  Iterator begin() const { return Iterator(top_.get()); }
  Iterator end() const { return {}; }

  const T& Top() const { return top_->value; }
  void Push(T element) { top_ = std::make_shared<Level>(std::move(element), std::move(top_)); }
  void Pop() { top_ = std::shared_ptr<Level>(top_->below); }

  // All but the lowest `skipped` elements, from the lowest up. They live as long as a stack that holds them.
  std::vector<const T*> FromBottom(size_t skipped = 0) const {
    std::vector<const T*> elements(size() - std::min(size(), skipped));
    const Level* level = top_.get();
    for (size_t i = elements.size(); i > 0; level = level->below.get()) elements[--i] = &level->value;
    return elements;
  }

  // The number of elements that both share.
  size_t CountShared(const SharedStack& other) const {
    const Level *a = top_.get(), *b = other.top_.get();
    while (a != b) {
      const size_t a_size = a ? a->size : 0, b_size = b ? b->size : 0;
      if (a_size >= b_size) a = a->below.get();
      if (b_size >= a_size) b = b->below.get();
    }
    return a ? a->size : 0;
  }

 private:
  std::shared_ptr<Level> top_;
};

}  // namespace base
