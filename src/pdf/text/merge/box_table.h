#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "pdf/text/merge/placed_objects.h"

namespace pdf {

// Which merged line each text object lies on; it outlives the merge.
class TextBoxTable {
 public:
  void AddLine(std::vector<PlacedText> objects);

  // The texts of the object's line, in order. Null for an object on no line.
  const std::vector<PlacedText>* GetLineTexts(const CJXQPDF_TextObject* object) const;
  bool OnSameLine(const CJXQPDF_TextObject* a, const CJXQPDF_TextObject* b) const;
  // Returns the box around the object's whole line, on the page. Nothing for an object on no line.
  std::optional<CJXQ_Quad> GetLineQuad(const CJXQPDF_TextObject* object) const;

 private:
  struct Line {
    std::vector<PlacedText> objects;
    mutable std::optional<CJXQ_Quad> quad;  // only selections need it
  };

  std::vector<Line> lines_;
  std::unordered_map<const CJXQPDF_TextObject*, size_t> line_of_;
};

// Grows `quad` around `added`, or becomes it while it is degenerate.
void AccumulateQuad(CJXQ_Quad& quad, const CJXQ_Quad& added);

}  // namespace pdf
