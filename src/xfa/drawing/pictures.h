#pragma once

// The pictures that a form holds: in itself, or by name in its PDF file. Nothing else is ever read.

#include <unordered_map>

#include "pdf/core/objects/fwd.h"
#include "xfa/model/node.h"

namespace xfa {

struct Picture {
  const CJXQPDF_Stream* stream = nullptr;  // an image XObject; null if it cannot be shown
  int width = 0, height = 0;
  float points_per_pixel = 0.75f;  // where the file has a resolution, by that
};

class PictureStore {
 public:
  explicit PictureStore(CJXQPDF_Document& pdf) : pdf_(pdf) {}

  // Returns the picture of an "image" element.
  Picture Get(CXFA_Node& image);

 private:
  std::string ReadFile(CXFA_Node& image) const;

  CJXQPDF_Document& pdf_;
  std::unordered_map<std::string, Picture> known_;  // by the file's bytes
};

}  // namespace xfa
