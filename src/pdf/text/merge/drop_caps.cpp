/*
 * Brings large initial letters together with the paragraphs they begin. HangsBeside is the
 * geometric test behind all of it. LeaveOutDropCap changes only the measurements of a line that
 * already holds such a letter, JoinDropCaps moves a letter from its own block into the first line
 * of a paragraph, and JoinLinesAtDropCaps then appends blocks that continue that paragraph. The
 * last one looks for the letter inside a block's first line, so letters that stand in blocks of
 * their own must have been joined before.
 */
#include "pdf/text/merge/drop_caps.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <memory>
#include <span>

#include "base/text/drop_caps.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/box_index.h"
#include "pdf/text/merge/line_building.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/paragraph_split.h"

namespace pdf {
namespace {

// `text` is what follows the letter on the paragraph's first line.
bool IsFirstLetterOf(const TextObjAttr& letter, const TextObjAttr& text) {
  constexpr float kWidestGap = 1.5f, kDeepestOverlap = 1;  // in font sizes of the text
  // The gap runs from the ink of the letter to the box of the text. For a text of size 10 it must
  // lie between -10 and 15, so the two may overlap a little.
  const float gap = text.box.left - letter.ink_box.right;
  return HangsBeside(letter, text) && gap < kWidestGap * text.font_size &&
         gap > -kDeepestOverlap * text.font_size && letter.box.left < text.box.left;
}

// The texts that may follow the letter: before them, a small quotation mark may stand in the line.
std::span<const std::shared_ptr<TextObjAttr>> HeadOf(const TextBoxBlock& block) {
  constexpr size_t kMost = 2;
  if (block.lines.empty()) return {};
  const TextGroup& texts = block.lines[0].objects;
  return std::span(texts).first(std::min(texts.size(), kMost));
}

CJXQ_FloatRect BoxOf(std::span<const std::shared_ptr<TextObjAttr>> texts) {
  CJXQ_FloatRect box;
  for (const auto& text : texts) box.UnionNonEmpty(text->box);
  return box;
}

// The letter that the block begins with, or null.
const TextObjAttr* DropCapOf(const TextBoxBlock& block) {
  if (block.lines.empty()) return nullptr;
  const TextGroup& texts = block.lines[0].objects;
  int letters = 0;
  // Counting i + 1 keeps an empty list from wrapping around. The letters add up over the objects,
  // so a quotation mark and the initial share one limit.
  for (size_t i = 0; i + 1 < texts.size(); ++i) {
    letters += texts[i]->object->CountChars();
    if (letters > base::drop_cap::kMostLetters) return nullptr;
    if (HangsBeside(*texts[i], *texts[i + 1])) return texts[i].get();
  }
  return nullptr;
}

// Whether the other block goes on with the paragraph that the letter begins.
bool GoesOn(const TextBoxBlock& block, const TextObjAttr& cap, const TextBoxBlock& next) {
  constexpr float kSameSize = 0.1f, kFarthest = 1.6f;  // the latter in font sizes
  if (next.lines.empty() || next.lines[0].objects.empty() || next.flags != 0) return false;
  const TextBoxLine &last = block.lines.back(), &line = next.lines[0];
  // At size 10, the next line must be 5 to 16 lower than the last one, differ by at most 1 in size
  // and begin within 5 of the expected left edge.
  const float size = last.average_font_size, distance = last.rect.bottom - line.rect.bottom;
  const bool is_beside = line.objects[0]->upright_matrix.f > cap.upright_matrix.f - kSameSize * size;
  // Beside the letter, lines begin where the measured first line does; below it, they begin at the
  // first object of that line, which is the letter or the mark before it.
  const float left = is_beside ? block.lines[0].rect.left : block.lines[0].objects[0]->box.left;
  if (std::abs(line.average_font_size - size) > kSameSize * size || distance < size / 2 ||
      distance > kFarthest * size || std::abs(line.rect.left - left) > size / 2)
    return false;
  // The join is tried on a copy, and the paragraph rules judge the seam, which lies after the
  // block's present last line.
  TextBoxBlock joined = block;
  for (const TextBoxLine& other : next.lines) joined.AppendLine(other);
  return !IsNextLineApart(joined, block.lines.size() - 1, LeastLineDistance(joined));
}

}  // namespace

bool HangsBeside(const TextObjAttr& letter, const TextObjAttr& text) {
  using namespace base::drop_cap;
  // The baseline of the letter must lie well below that of the text while its ink still rises
  // above it. All distances scale with the font size of the text, not of the letter.
  const float baseline = text.upright_matrix.f;
  return letter.font_size >= kLeastSize * text.font_size &&
         letter.upright_matrix.f < baseline - kLeastDrop * text.font_size && letter.ink_box.top > baseline &&
         !letter.vertical && AnglesNearlyEqual(letter.angle, text.angle) &&
         letter.object->CountChars() <= base::drop_cap::kMostLetters;
}

void LeaveOutDropCap(TextBoxLine& line) {
  int letters = 0;
  for (size_t i = 1; i < line.objects.size(); ++i) {
    letters += line.objects[i - 1]->object->CountChars();
    if (letters > base::drop_cap::kMostLetters) return;
    if (!IsFirstLetterOf(*line.objects[i - 1], *line.objects[i])) continue;
    const TextGroup rest(line.objects.begin() + static_cast<ptrdiff_t>(i), line.objects.end());
    // Only the box and the average size are taken from the rest; the letter stays among the
    // objects. Behind a letter of size 40, a rest that is 30 wide changes nothing.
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
    return letters <= base::drop_cap::kMostLetters;
  };
  // A page may have thousands of numbers that are as short.
  std::vector<CJXQ_FloatRect> heads;
  // Each block adds a box, an empty one too, so that the numbers in the index are those of the
  // blocks.
  for (const TextBoxBlock& block : blocks) heads.push_back(BoxOf(HeadOf(block)));
  BoxIndex index(std::move(heads));
  std::vector<bool> has_moved(blocks.size());
  for (size_t i = 0; i < blocks.size(); ++i) {
    if (!is_short(blocks[i])) continue;
    TextBoxLine& cap = blocks[i].lines[0];
    // The last object is the letter itself; a quotation mark stands before it.
    const TextObjAttr& letter = *cap.objects.back();
    const auto is_begun = [&](size_t k) {
      return k != i && std::ranges::any_of(HeadOf(blocks[k]),
                                           [&](const auto& text) { return IsFirstLetterOf(letter, *text); });
    };
    CJXQ_FloatRect around = United(letter.box, letter.ink_box);
    around.Inflate(letter.font_size, letter.font_size);
    TextBoxBlock* paragraph = nullptr;
    // The lines beside a letter may be separate blocks that all pass the test. The highest of them
    // is the one that the letter begins.
    for (auto k = index.FindFirst(around, 0, is_begun); k; k = index.FindFirst(around, *k + 1, is_begun))
      if (!paragraph || blocks[*k].lines[0].rect.top > paragraph->lines[0].rect.top) paragraph = &blocks[*k];
    if (!paragraph) continue;
    // The line keeps its box: see LeaveOutDropCap.
    TextBoxLine& line = paragraph->lines[0];
    line.objects.insert(line.objects.begin(), cap.objects.begin(), cap.objects.end());
    line.decorations.insert(line.decorations.end(), cap.decorations.begin(), cap.decorations.end());
    line.fonts.insert(cap.fonts.begin(), cap.fonts.end());
    paragraph->rect.Union(cap.rect);
    // The block is only marked, since erasing it now would shift the numbers that the index holds.
    // Taking it out of the index keeps a later letter from joining a block that is about to be
    // dropped.
    has_moved[i] = true;
    index.Remove(i);
  }
  std::vector<TextBoxBlock> kept;
  for (size_t i = 0; i < blocks.size(); ++i)
    if (!has_moved[i]) kept.push_back(std::move(blocks[i]));
  blocks = std::move(kept);
}

void JoinLinesAtDropCaps(std::vector<TextBoxBlock>& blocks) {
  for (size_t i = 0; i < blocks.size(); ++i) {
    const TextObjAttr* const cap = DropCapOf(blocks[i]);
    if (!cap || blocks[i].flags != 0) continue;
    // The lambda reads i by reference and so follows it when an erased block shifts it. The letter
    // stays where it is in memory, because joining moves only the shared pointers to it.
    const auto goes_on = [&](const TextBoxBlock& next) { return GoesOn(blocks[i], *cap, next); };
    // Each join gives the block a new last line and invalidates the iterators, so the search
    // starts again from the first block.
    for (auto next = blocks.begin(); (next = std::ranges::find_if(blocks, goes_on)) != blocks.end();) {
      // The part with more lines knows the alignment better, and a tie keeps that of the block. It
      // must be read before the lines are appended, which changes the counts.
      const BlockAlignment alignment =
          (next->lines.size() > blocks[i].lines.size() ? *next : blocks[i]).alignment;
      for (TextBoxLine& line : next->lines) blocks[i].AppendLine(std::move(line));
      blocks[i].SetAlignment(alignment);
      // If the erased block stood before this one, this one moves down: with i = 5 and next at 2,
      // i becomes 4. This has to be worked out while next is still valid.
      i -= static_cast<size_t>(next - blocks.begin()) < i;
      blocks.erase(next);
    }
  }
}

}  // namespace pdf
