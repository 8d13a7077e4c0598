#include "pdf/text/merge/layer_split.h"

#include <algorithm>
#include <utility>

#include "pdf/page/text_object.h"

namespace {

using Layers = std::vector<const CJXQPDF_Dictionary*>;  // from the outermost

Layers LayersOf(const TextObjAttr& text) {
  Layers layers;
  if (!text.object) return layers;
  for (const CJXQPDF_MarkedContentItem& mark : text.object->content_marks.GetItems()) {
    if (mark.name == "OC") layers.push_back(mark.GetProperties());
  }
  return layers;
}

// The part of the line that belongs to some layers.
TextBoxLine PartOf(const TextBoxLine& line, pdf::TextGroup texts) {
  TextBoxLine part = line;
  part.rect = {};
  for (const auto& text : texts) part.rect.UnionNonEmpty(text->box);
  part.objects = std::move(texts);
  std::erase_if(part.decorations, [&](const MergePathRect& decoration) {
    return decoration.rect.right <= part.rect.left || decoration.rect.left >= part.rect.right;
  });
  return part;
}

}  // namespace

void SplitBlocksByLayer(std::vector<TextBoxBlock>& blocks) {
  std::vector<TextBoxBlock> pieces;
  for (TextBoxBlock& block : blocks) {
    std::vector<std::pair<Layers, TextBoxBlock>> by_layers;
    for (const TextBoxLine& line : block.lines) {
      std::vector<std::pair<Layers, pdf::TextGroup>> parts;
      for (const auto& text : line.objects) {
        const Layers layers = LayersOf(*text);
        auto part = std::ranges::find(parts, layers, &std::pair<Layers, pdf::TextGroup>::first);
        if (part == parts.end()) part = parts.insert(parts.end(), {layers, {}});
        part->second.push_back(text);
      }
      for (auto& [layers, texts] : parts) {
        auto piece = std::ranges::find(by_layers, layers, &std::pair<Layers, TextBoxBlock>::first);
        if (piece == by_layers.end()) {
          piece = by_layers.insert(by_layers.end(), {layers, {}});
          piece->second.alignment = block.alignment;
          piece->second.flags = block.flags;
          piece->second.line_indices = block.line_indices;
        }
        piece->second.AppendLine(parts.size() == 1 ? line : PartOf(line, std::move(texts)));
      }
    }
    if (by_layers.size() < 2) {
      pieces.push_back(std::move(block));
    } else {
      for (auto& piece : by_layers) pieces.push_back(std::move(piece.second));
    }
  }
  blocks = std::move(pieces);
}
