/*
 * Remembers which texts were merged into one line and answers questions about a line from one of
 * its texts. AddLine files the objects under the index of their line, the lookups go through that
 * map, and GetLineQuad measures a line when it is first asked for and keeps the result.
 */
#include "pdf/text/merge/box_table.h"

#include "pdf/page/text_object.h"

namespace pdf {

void TextBoxTable::AddLine(std::vector<PlacedText> objects) {
  // The index is taken before the line is pushed, and the objects are read before they are moved
  // away. An object added again belongs to the later line.
  for (const PlacedText& text : objects) line_of_[text.object] = lines_.size();
  lines_.push_back({std::move(objects), std::nullopt});
}

const std::vector<PlacedText>* TextBoxTable::GetLineTexts(const CJXQPDF_TextObject* object) const {
  const auto entry = line_of_.find(object);
  return entry == line_of_.end() ? nullptr : &lines_[entry->second].objects;
}

bool TextBoxTable::OnSameLine(const CJXQPDF_TextObject* a, const CJXQPDF_TextObject* b) const {
  if (a == b) return true;
  const auto first = line_of_.find(a), second = line_of_.find(b);
  return first != line_of_.end() && second != line_of_.end() && first->second == second->second;
}

std::optional<CJXQ_Quad> TextBoxTable::GetLineQuad(const CJXQPDF_TextObject* object) const {
  const auto entry = line_of_.find(object);
  if (entry == line_of_.end()) return std::nullopt;
  const Line& line = lines_[entry->second];
  if (line.quad) return line.quad;

  line.quad.emplace();
  for (const PlacedText& text : line.objects) {
    const CJXQ_Matrix to_page = text.ToPage();
    if (const auto quad = text.object->GetRangeQuad(0, text.object->CountItems(), &to_page))
      AccumulateQuad(*line.quad, *quad);
  }
  return line.quad;
}

void AccumulateQuad(CJXQ_Quad& quad, const CJXQ_Quad& added) {
  if (quad.IsDegenerate()) {
    quad = added;
  } else {
    quad.MergeAligned(added);
  }
}

}  // namespace pdf
