/*
 * Separates the texts of each block by their optional content marks and by whether a later filled
 * rectangle hides them. Covers is built once from the page's drawing order, and CoveredTexts asks
 * it about one block at a time. Each line is then divided by layers, and parts with equal layers
 * are gathered across lines into one new block. Blocks with a single kind of text pass through
 * unchanged.
 */
#include "pdf/text/merge/layer_split.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "pdf/page/page_objects.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/box_index.h"

namespace {

// Knows the rectangles with which a page covers what it has drawn before.
class Covers {
 public:
  explicit Covers(const CJXQPDF_PageObjects& page) {
    for (const auto& object : page.GetObjects()) {
      // The number of covers collected so far is the text's place: covers with this index or a
      // higher one are drawn after it.
      if (object->IsText()) places_.emplace(object.get(), covers_.size());
      if (const CJXQPDF_PathObject* path = object->AsPath(); path && IsOpaque(*path)) {
        CJXQ_FloatRect box = path->matrix.TransformRect(*path->path.AsRect());
        if (!path->clip_path.IsNull()) box.Intersect(path->clip_path.GetClipBox());
        covers_.push_back(box);
      }
    }
    index_.emplace(covers_);
  }

  // How many of them are drawn before the text; nothing for text of a form.
  std::optional<size_t> CountBelow(const TextObjAttr& text) const {
    const auto place = places_.find(text.object);
    return place == places_.end() ? std::nullopt : std::optional(place->second);
  }
  bool IsCovered(const TextObjAttr& text, size_t begin, size_t end) const {
    const CJXQ_FloatRect& box = text.object->GetPaintedBox();
    // A rectangle around the whole text must also contain its lower left corner, so the index is
    // searched with that point and the predicate checks the full box. Two covers that hide one
    // half each do not count.
    const CJXQ_FloatRect corner{box.left, box.left, box.bottom, box.bottom};
    const std::optional<size_t> first =
        index_->FindFirst(corner, begin, [&](size_t cover) { return covers_[cover].ContainsRect(box); });
    return first && *first < end;
  }

 private:
  static bool IsOpaque(const CJXQPDF_PathObject& path) {
    const CJXQPDF_GeneralState& state = path.general_state;
    const CJXQ_Matrix& matrix = path.matrix;
    // Only without a turn, or after quarter turns, does the transformed box equal the rectangle.
    // At other angles it would be larger than what is painted.
    const bool is_upright = (matrix.b == 0 && matrix.c == 0) || (matrix.a == 0 && matrix.d == 0);
    return path.IsFilled() && path.IsVisible() && is_upright && path.path.AsRect() &&
           !path.color_state.IsNull() && !path.color_state->fill_color.IsPattern() &&
           state.GetFillAlpha() == 1 && state.GetBlendMode() == BlendType::Normal &&
           (state.IsNull() || !state->soft_mask);
  }

  std::vector<CJXQ_FloatRect> covers_;
  std::optional<pdf::BoxIndex> index_;
  std::unordered_map<const CJXQPDF_PageObject*, size_t> places_;
};

// The texts of a block that are covered by what stands between them and its uppermost text.
std::unordered_set<const TextObjAttr*> CoveredTexts(const Covers& covers, const TextBoxBlock& block) {
  std::vector<std::pair<const TextObjAttr*, size_t>> texts;
  // The highest place in the block, known only after all its texts are seen, hence the second
  // loop. With places 0 and 2, covers 0 and 1 are tested for the first text and none for the
  // second. If all places are equal, nothing counts as covered, even below a later rectangle.
  size_t top = 0;
  for (const TextBoxLine& line : block.lines) {
    for (const auto& text : line.objects) {
      const std::optional<size_t> below = covers.CountBelow(*text);
      if (!below) continue;
      texts.emplace_back(text.get(), *below);
      top = std::max(top, *below);
    }
  }
  std::unordered_set<const TextObjAttr*> covered;
  for (const auto& [text, below] : texts)
    if (covers.IsCovered(*text, below, top)) covered.insert(text);
  return covered;
}

struct Layers {
  bool is_covered = false;
  std::vector<const CJXQPDF_Dictionary*> marks = {};  // from the outermost

  // Marks must agree in order as well as in content, and dictionaries are compared by address.
  bool operator==(const Layers&) const = default;
};

Layers LayersOf(const TextObjAttr& text, bool is_covered) {
  Layers layers{.is_covered = is_covered};
  if (!text.object) return layers;
  for (const CJXQPDF_MarkedContentItem& mark : text.object->content_marks.GetItems()) {
    if (mark.name == "OC") layers.marks.push_back(mark.GetProperties());
  }
  return layers;
}

// The part of the line that belongs to some layers.
TextBoxLine PartOf(const TextBoxLine& line, pdf::TextGroup texts) {
  TextBoxLine part = line;
  part.rect = {};
  for (const auto& text : texts) part.rect.UnionNonEmpty(text->box);
  part.objects = std::move(texts);
  // Decorations are kept if they overlap the part horizontally. For a part from 10 to 50, one from
  // 40 to 80 stays and one from 50 to 80 goes.
  std::erase_if(part.decorations, [&](const MergePathRect& decoration) {
    return decoration.rect.right <= part.rect.left || decoration.rect.left >= part.rect.right;
  });
  return part;
}

}  // namespace

void SplitBlocksByLayer(const CJXQPDF_PageObjects& page, std::vector<TextBoxBlock>& blocks) {
  const Covers covers(page);
  std::vector<TextBoxBlock> pieces, covered_pieces;
  for (TextBoxBlock& block : blocks) {
    const std::unordered_set<const TextObjAttr*> covered = CoveredTexts(covers, block);
    std::vector<std::pair<Layers, TextBoxBlock>> by_layers;
    for (const TextBoxLine& line : block.lines) {
      // Texts with equal layers need not be neighbours: layers A, B, A make two parts, the first
      // with both texts of A.
      std::vector<std::pair<Layers, pdf::TextGroup>> parts;
      for (const auto& text : line.objects) {
        const Layers layers = LayersOf(*text, covered.contains(text.get()));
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
        // An undivided line is taken as it is, with its own rectangle and all decorations.
        piece->second.AppendLine(parts.size() == 1 ? line : PartOf(line, std::move(texts)));
      }
    }
    if (by_layers.size() < 2) {
      pieces.push_back(std::move(block));
    } else {
      for (auto& [layers, piece] : by_layers)
        (layers.is_covered ? covered_pieces : pieces).push_back(std::move(piece));
    }
  }
  // Appended after the loop, so covered pieces follow the visible ones of all blocks, not just of
  // their own.
  std::ranges::move(covered_pieces, std::back_inserter(pieces));
  blocks = std::move(pieces);
}
