/*
 * Shifts text by a way on the page, as page objects and as the record that describes them.
 * ObjectsOf gathers the objects of a block from its record, and MoveObject shifts one with its
 * clip. MoveRecord changes the record alone, so moving a block takes both, with the same way.
 */
#include "editors/section/moving.h"

#include <algorithm>

#include "editors/section/controller/page_items.h"
#include "editors/section/turned_box.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/merge_records.h"

namespace editors {

void MoveClip(CJXQPDF_PageObject& object, CJXQ_PointF by) {
  if (object.IsShading() || object.clip_path.IsNull()) return;
  const CJXQ_Matrix move{1, 0, 0, 1, by.x, by.y};
  const CJXQ_FloatRect clip = object.clip_path.GetClipBox(), old_box = object.GetPaintedBox();
  // The clip stays only if it holds the whole object before and after. With a clip from 0 to 100
  // and a box from 10 to 30, a way of 50 leaves it alone, but 80 ends at 110 and takes it along.
  const bool cuts = !object.clip_path->text_groups.empty() || !clip.ContainsRect(old_box) ||
                    !clip.ContainsRect(move.TransformRect(old_box));
  if (cuts) object.clip_path.Transform(move);
}

void MoveObject(CJXQPDF_PageObject& object, CJXQ_PointF by) {
  // The clip comes first, for its test needs the box from before the move.
  MoveClip(object, by);
  object.Transform({1, 0, 0, 1, by.x, by.y});
}

std::vector<CJXQPDF_PageObject*> ObjectsOf(const TextBoxBlock& block) {
  std::vector<CJXQPDF_PageObject*> objects;
  for (const TextBoxLine& line : block.lines) {
    for (const auto& text : line.objects) {
      if (text->object) objects.push_back(text->object);
      objects.insert(objects.end(), text->reprints.begin(), text->reprints.end());
    }
    for (const MergePathRect& decoration : line.decorations) {
      if (decoration.path) objects.push_back(decoration.path);
    }
  }
  // Sorting by address lets unique() find them, but loses the drawing order.
  std::ranges::sort(objects);  // lines may share a decoration
  objects.erase(std::ranges::unique(objects).begin(), objects.end());
  return objects;
}

bool HaveInk(const std::vector<CJXQPDF_PageObject*>& objects) {
  return std::ranges::any_of(objects, [](const CJXQPDF_PageObject* object) {
    const CJXQ_FloatRect& box = object->GetPaintedBox();
    const CJXQPDF_TextObject* const text = object->AsText();
    if (!text) return box.Height() > 0 || box.Width() > 0;
    // The box of several blanks is flat. That of bold text holds its outline, too, which blanks don't have.
    constexpr float kRounded = 0.01f;
    const bool has_outline = pdf::Strokes(text->text_state->render_mode) && text->stroke_style;
    // With a line width of 0.5, stroked text must be higher than 0.51 to count.
    return box.Height() > (has_outline ? text->stroke_style->line_width + kRounded : 0);
  });
}

void MoveRecord(TextBoxBlock& block, const CJXQPDF_PageObjects& page, CJXQ_PointF by) {
  const auto upright = [&](float degrees) {
    return TransformWay(MakeRectCenterRotationMatrix(page.GetBBox(), degrees, /*reverse=*/true), by);
  };
  const auto move = [](CJXQ_FloatRect& rect, CJXQ_PointF way) { rect.Translate(way.x, way.y); };
  const CJXQ_PointF along = upright(AngleOfBox(block));
  move(block.rect, along);
  for (TextBoxLine& line : block.lines) {
    move(line.rect, along);
    move(line.ink_rect, along);
    for (MergePathRect& decoration : line.decorations) move(decoration.rect, along);
    for (auto& text : line.objects) {
      // A text has its own angle, so its way may differ from that of the block.
      const CJXQ_PointF way = upright(text->angle);
      // Copies of the block share the old one, which has to stay unmoved.
      text = std::make_shared<TextObjAttr>(*text);
      move(text->box, way);
      move(text->ink_box, way);
      text->upright_matrix.e += way.x;
      text->upright_matrix.f += way.y;
      for (CJXQ_PointF& origin : text->char_origins) origin = origin + way;
    }
  }
}

}  // namespace editors
