#include "pdf/text/merge/reprints.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <utility>

#include "pdf/page/page_objects.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/box_index.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/text_cutting.h"

namespace pdf {
namespace {

constexpr float kFarthest = 0.08f;  // in font sizes; letters of neighbouring words are further apart

// Whether all letters of `copy` stand where `text` has the same ones.
bool Repeats(const TextObjAttr& copy, const TextObjAttr& text) {
  const float reach = kFarthest * text.font_size;
  const std::span<const TextItem> items = text.object->GetItems(), copied = copy.object->GetItems();
  if (copy.object->GetFont() != text.object->GetFont() || !AnglesNearlyEqual(copy.angle, text.angle) ||
      std::abs(copy.font_size - text.font_size) > reach || copied.size() > copy.char_origins.size() ||
      items.size() > text.char_origins.size())
    return false;
  size_t next = 0;
  bool has_letters = false;
  for (size_t i = 0; i < copied.size(); ++i) {
    const GlyphBox glyph = copy.object->GetFont()->GetCharBox(copied[i].code);
    if (copied[i].IsKerning() || glyph.left == glyph.right) continue;
    const auto is_same = [&](size_t k) {
      const CJXQ_PointF way = text.char_origins[k] - copy.char_origins[i];
      return items[k].code == copied[i].code && std::abs(way.x) < reach && std::abs(way.y) < reach;
    };
    while (next < items.size() && !is_same(next)) ++next;
    if (next++ == items.size()) return false;
    has_letters = true;
  }
  return has_letters;
}

// Returns the items at which a text steps back to print its last letters again.
std::vector<int> FindSecondPrints(const CJXQPDF_TextObject& text) {
  const std::span<const TextItem> items = text.GetItems();
  const float reach = kFarthest * std::abs(text.GetFontSize());
  std::vector<int> found;
  size_t begin = 0;  // of the present print
  std::optional<float> last;
  for (size_t i = 0; i < items.size(); ++i) {
    if (items[i].IsKerning()) continue;
    const auto is_same = [&](const TextItem& item) {
      return item.code == items[i].code && std::abs(item.position - items[i].position) < reach;
    };
    const bool steps_back = last && items[i].position < *last;
    if (steps_back && std::ranges::any_of(items.subspan(begin, i - begin), is_same)) {
      found.push_back(static_cast<int>(i));
      begin = i;
    }
    last = items[i].position;
  }
  return found;
}

using Copies = std::vector<std::vector<size_t>>;  // of each text of a group, which may have copies themselves

// Gives the text all its copies, and theirs. In a pile of equal texts each is a copy of the next one, so the
// lists are not handed on from text to text: that takes memory with the square of the pile.
void AddReprints(const TextGroup& group, const Copies& copies, size_t text) {
  std::vector<CJXQPDF_TextObject*>& reprints = group[text]->reprints;
  std::vector<size_t> open(copies[text].rbegin(), copies[text].rend());
  while (!open.empty()) {
    const size_t copy = open.back();
    open.pop_back();
    reprints.push_back(group[copy]->object);
    const std::vector<CJXQPDF_TextObject*> earlier = std::exchange(group[copy]->reprints, {});
    reprints.insert(reprints.end(), earlier.begin(), earlier.end());
    open.insert(open.end(), copies[copy].rbegin(), copies[copy].rend());
  }
}

}  // namespace

bool CutReprints(CJXQPDF_PageObjects& page) {
  std::vector<CJXQPDF_TextObject*> texts;
  for (const auto& object : page.GetObjects())
    if (object->IsText()) texts.push_back(object->AsText());
  bool has_cut = false;
  for (CJXQPDF_TextObject* const text : texts)
    has_cut |= !CutText(page, *text, FindSecondPrints(*text)).empty();
  return has_cut;
}

void LeaveOutReprints(TextGroup& group) {
  std::vector<CJXQ_FloatRect> boxes;
  for (const auto& attr : group) boxes.push_back(attr->ink_box);
  BoxIndex index(std::move(boxes));
  Copies copies(group.size());
  for (size_t i = 0; i < group.size(); ++i) {
    TextObjAttr& copy = *group[i];
    const auto is_repeated = [&](size_t k) {
      const bool has_more = group[k]->object->CountChars() > copy.object->CountChars();
      return k != i && (has_more || k > i) && Repeats(copy, *group[k]);
    };
    const std::optional<size_t> text = index.FindFirst(copy.ink_box, 0, is_repeated);
    if (!text) continue;
    copies[*text].push_back(i);
    index.Remove(i);
  }
  TextGroup kept;
  for (size_t i = 0; i < group.size(); ++i) {
    if (index.IsRemoved(i)) continue;
    AddReprints(group, copies, i);
    kept.push_back(std::move(group[i]));
  }
  group = std::move(kept);
}

}  // namespace pdf
