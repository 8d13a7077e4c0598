#include "pdf/text/merge/drop_caps.h"

#include <algorithm>
#include <iterator>

#include "pdf/page/text_object.h"
#include "pdf/text/merge/line_building.h"
#include "pdf/text/merge/merge_geometry.h"

namespace pdf {
namespace {

// `text` is what follows the letter on the paragraph's first line.
bool IsFirstLetterOf(const TextObjAttr& letter, const TextObjAttr& text) {
  constexpr float kWidestGap = 1.5f, kDeepestOverlap = 1;  // in font sizes of the text
  const float gap = text.box.left - letter.ink_box.right;
  return HangsBeside(letter, text) && gap < kWidestGap * text.font_size &&
         gap > -kDeepestOverlap * text.font_size && letter.box.left < text.box.left;
}

}  // namespace

// Lines lie further apart than the base of a formula and its superscript.
bool HangsBeside(const TextObjAttr& letter, const TextObjAttr& text) {
  constexpr float kLeastSize = 1.5f, kLeastDrop = 0.95f;  // in font sizes of the text
  const float baseline = text.upright_matrix.f;
  return letter.font_size >= kLeastSize * text.font_size &&
         letter.upright_matrix.f < baseline - kLeastDrop * text.font_size && letter.ink_box.top > baseline &&
         !letter.vertical && AnglesNearlyEqual(letter.angle, text.angle) &&
         letter.object->CountChars() <= kLongestCap;
}

void LeaveOutDropCap(TextBoxLine& line) {
  int letters = 0;
  for (size_t i = 1; i < line.objects.size(); ++i) {
    letters += line.objects[i - 1]->object->CountChars();
    if (letters > kLongestCap) return;
    if (!IsFirstLetterOf(*line.objects[i - 1], *line.objects[i])) continue;
    const TextGroup rest(line.objects.begin() + static_cast<ptrdiff_t>(i), line.objects.end());
    CJXQ_FloatRect rect = rest[0]->box;
    for (const auto& attr : rest) rect = United(rect, attr->box);
    // Behind the superscript of a formula, text goes on at the height of its base.
    const TextObjAttr& letter = *line.objects[i - 1];
    const auto is_beside = [&](const auto& attr) { return HangsBeside(letter, *attr); };
    if (rect.Width() < letter.font_size || !std::ranges::all_of(rest, is_beside)) return;
    line.rect = rect;
    line.average_font_size = AverageFontSize(rest);
    return;
  }
}

void JoinDropCaps(std::vector<TextBoxBlock>& blocks) {
  const auto is_short = [](const TextBoxBlock& block) {
    if (block.lines.size() != 1 || block.lines[0].objects.empty()) return false;
    int letters = 0;
    for (const auto& attr : block.lines[0].objects) letters += attr->object->CountChars();
    return letters <= kLongestCap;
  };
  std::vector<bool> has_moved(blocks.size());
  for (size_t i = 0; i < blocks.size(); ++i) {
    if (!is_short(blocks[i])) continue;
    TextBoxLine& cap = blocks[i].lines[0];
    TextBoxBlock* paragraph = nullptr;
    for (size_t k = 0; k < blocks.size(); ++k) {
      if (k == i || has_moved[k] || blocks[k].lines.empty() || blocks[k].lines[0].objects.empty()) continue;
      const TextGroup& texts =
          blocks[k].lines[0].objects;  // a small quotation mark may stand before the letter
      const auto follows = [&](const auto& text) { return IsFirstLetterOf(*cap.objects.back(), *text); };
      if (std::none_of(texts.begin(), texts.begin() + std::min<ptrdiff_t>(std::ssize(texts), 2), follows))
        continue;
      if (!paragraph || blocks[k].lines[0].rect.top > paragraph->lines[0].rect.top) paragraph = &blocks[k];
    }
    if (!paragraph) continue;
    // The line keeps its box: see LeaveOutDropCap.
    TextBoxLine& line = paragraph->lines[0];
    line.objects.insert(line.objects.begin(), cap.objects.begin(), cap.objects.end());
    line.decorations.insert(line.decorations.end(), cap.decorations.begin(), cap.decorations.end());
    line.fonts.insert(cap.fonts.begin(), cap.fonts.end());
    paragraph->rect.Union(cap.rect);
    has_moved[i] = true;
  }
  std::vector<TextBoxBlock> kept;
  for (size_t i = 0; i < blocks.size(); ++i)
    if (!has_moved[i]) kept.push_back(std::move(blocks[i]));
  blocks = std::move(kept);
}

}  // namespace pdf
