#pragma once

// Whether a line of pixels is in a list, without searching it each time.

#include <span>
#include <vector>

namespace layout {

class LineFlags {
 public:
  explicit LineFlags(std::span<const int> lines) {
    for (const int line : lines) {
      if (line < 0) continue;
      if (static_cast<size_t>(line) >= flags_.size()) flags_.resize(line + 1);
      flags_[line] = true;
    }
  }

  // False for any number that is no line.
  bool operator[](int line) const {
    return line >= 0 && static_cast<size_t>(line) < flags_.size() && flags_[line];
  }
  bool HasNeighbour(int line) const { return (*this)[line - 1] || (*this)[line + 1]; }
  void Remove(int line) {
    if ((*this)[line]) flags_[line] = false;
  }

 private:
  std::vector<bool> flags_;
};

}  // namespace layout
