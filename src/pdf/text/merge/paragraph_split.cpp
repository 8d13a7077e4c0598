/*
 * Cuts blocks of lines into paragraphs by how the lines sit between the edges of their block. Each
 * line is first judged as left, centred, right or justified. A block whose lines agree goes on
 * whole, and a mixed one is first cut into runs that are measured by their own, often narrower,
 * rectangles. Each of these is then read from top to bottom for bullets, hanging labels and
 * indents that open a new paragraph. Lines must be in order from the top, because distances are
 * taken from one line to the next.
 */
#include "pdf/text/merge/paragraph_split.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <optional>
#include <span>

#include "base/text/list_label.h"
#include "base/text/unicode_records.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/box_index.h"
#include "pdf/text/merge/first_words.h"
#include "pdf/text/merge/group_scripts.h"
#include "pdf/text/merge/merge_geometry.h"

using pdf::BlockAlignment;
using pdf::ParagraphSigns;
using enum pdf::BlockAlignment;

namespace {

// At 12 points, edges less than 1.6 points apart count as the same.
constexpr float kFontSizesPerTolerance = 7.5f;
constexpr float kSameIndent = 1;  // points

// Indexed by the enum's values 0 to 3, so a new alignment needs a longer array.
struct KindCounts {
  size_t& operator[](BlockAlignment kind) { return counts[static_cast<size_t>(kind)]; }
  size_t operator[](BlockAlignment kind) const { return counts[static_cast<size_t>(kind)]; }

  std::array<size_t, 4> counts{};
};

// `kinds` has one entry for each line; `uniform` is empty where the lines do not agree.
struct LineAlignments {
  std::vector<BlockAlignment> kinds;
  std::optional<BlockAlignment> uniform;
};

// The comparison is strict, so with a font size of 0 not even equal edges are flush.
bool IsFlush(const TextBoxLine& line, float edge, float other_edge) {
  return std::abs(edge - other_edge) < std::abs(line.average_font_size) / kFontSizesPerTolerance;
}

// In a block from 50 to 450 at 12 points, a line from 51 to 449.5 is Justified, 51 to 300 is Left,
// and 150 to 349 is Centred, its centre 249.5 being near 250. A line from 100 to 300 fits nothing,
// so its script decides. The edges are tested before the centre because a full line is centred as
// well.
BlockAlignment AlignmentIn(const CJXQ_FloatRect& block, const TextBoxLine& line) {
  const bool right = IsFlush(line, line.rect.right, block.right);
  if (IsFlush(line, line.rect.left, block.left)) return right ? Justified : Left;
  if (right) return Right;
  if (IsFlush(line, line.rect.Center().x, block.Center().x)) return Centred;
  return GroupHasScript(line.objects, pdf::script_class::kArabic) ? Right : Left;
}

constexpr float kMostIndent = 0.25f;  // of the width

// The indented first lines of justified paragraphs end flush, but are not set to the right.
bool AreIndentsOnly(const TextBoxBlock& block) {
  // True if each line that is not full is an indented one with a full line below it, and there is
  // at least one. A short last line makes it false. In a block 400 wide the indent may be up to
  // 100.
  const size_t count = block.lines.size();
  const TextBoxLine* first = nullptr;
  for (size_t i = 0; i < count; ++i) {
    const TextBoxLine& line = block.lines[i];
    const BlockAlignment kind = AlignmentIn(block.rect, line);
    if (kind == Justified) continue;
    const bool opens_paragraph =
        kind == Right && i + 1 < count && AlignmentIn(block.rect, block.lines[i + 1]) == Justified;
    if (!opens_paragraph || line.rect.left - block.rect.left > kMostIndent * block.rect.Width()) return false;
    if (first && !IsFlush(line, line.rect.left, first->rect.left)) return false;
    // Moves on to the latest indented line, so each indent is compared with the one before it.
    first = &line;
  }
  return first != nullptr;
}

LineAlignments DetectLineAlignment(const TextBoxBlock& block) {
  const std::vector<TextBoxLine>& lines = block.lines;
  LineAlignments found;
  KindCounts counts;
  for (const TextBoxLine& line : lines) ++counts[found.kinds.emplace_back(AlignmentIn(block.rect, line))];

  // Lines that begin at one place are left-aligned, wherever that is.
  for (size_t i = 0; i + 1 < lines.size(); ++i) {
    // Changes only `kinds`, after the counting. `uniform` below still rests on how the lines lie
    // between the edges, so this matters just for blocks that are cut into runs.
    if (IsFlush(lines[i], lines[i].rect.left, lines[i + 1].rect.left))
      found.kinds[i] = found.kinds[i + 1] = Left;
  }
  if (AreIndentsOnly(block)) {
    found.uniform = Left;
    return found;
  }
  // A full line goes with every alignment.
  for (const BlockAlignment kind : {Left, Centred, Right, Justified}) {
    // Of 5 lines, 3 Left and 2 Justified add up to 5, and the block is Left. A block of full lines
    // already matches at Left with 0 + 5, so `uniform` is never Justified.
    if (counts[kind] + counts[Justified] != lines.size()) continue;
    found.uniform = kind == Justified ? Left : kind;
    break;
  }
  return found;
}

// Of a run of lines that began with a full one.
BlockAlignment PrevailingAlignment(const KindCounts& counts) {
  if (counts[Left] > 0) return Left;
  return counts[Centred] > 0 ? Centred : counts[Right] > 0 ? Right : Left;
}

// The indented first line of a ragged paragraph may end as far from the edge as it begins.
bool IsIndentThatLooksCentred(const TextBoxBlock& block, size_t index) {
  // There must be a line after `index`, as the question is whether that one continues the indented
  // line.
  return block.lines[index].rect.left - block.rect.left <= kMostIndent * block.rect.Width() &&
         !pdf::IsNextLineApart(block, index, pdf::LeastLineDistance(block));
}

std::vector<TextBoxBlock> SplitBlockByKinds(const TextBoxBlock& block,
                                            std::span<const BlockAlignment> kinds) {
  // `kinds` must not be empty. The first run starts with the first line's own kind, so that line
  // never opens a second run.
  std::vector<TextBoxBlock> runs(1);
  runs.back().alignment = kinds[0];
  KindCounts counts;
  for (size_t i = 0; i < kinds.size(); ++i) {
    BlockAlignment& current = runs.back().alignment;
    const bool follows_one_line = runs.back().lines.size() == 1 && kinds[i] == Left;
    // Only a single Right line is reinterpreted; after two of them, a Left line begins a new run.
    if (current == Right && counts[Right] == 1 && kinds[i] == Left) {
      current = Left;  // an indented first line only looked right-aligned
    } else if (current == Centred && follows_one_line && IsIndentThatLooksCentred(block, i - 1)) {
      current = Left;
    } else if (kinds[i] != current && kinds[i] != Justified && current != Justified) {
      // Full lines join the present run whatever its kind. A run that began with a full line takes
      // in everything after it.
      runs.emplace_back().alignment = kinds[i];
      counts = {};
    }
    runs.back().AppendLine(block.lines[i]);
    ++counts[kinds[i]];
  }
  for (TextBoxBlock& run : runs) {
    // A new run never starts as Justified, and a Justified one is never closed, so such a run is
    // the only one and `counts` covers all its lines. Justified, Centred, Left gives Left.
    if (run.alignment == Justified) run.alignment = PrevailingAlignment(counts);
    // A single line fills its own rectangle and says nothing about alignment.
    if (run.lines.size() == 1 || AreIndentsOnly(run)) run.alignment = Left;
  }
  return runs;
}

std::vector<CJXQ_FloatRect> BoxesOf(std::span<const TextBoxLine> lines) {
  std::vector<CJXQ_FloatRect> boxes;
  for (const TextBoxLine& line : lines) boxes.push_back(line.rect);
  return boxes;
}

// What is asked of a block for each of its lines.
struct BlockMeasures {
  pdf::BoxIndex lines;
  float least_distance;
};

bool LineOverlapsOtherLine(const TextBoxBlock& block, const BlockMeasures& measures,
                           const CJXQ_FloatRect& rect) {
  // The search row spans the whole width at the line's height. The line finds itself there too and
  // is told apart by its equal box.
  const CJXQ_FloatRect row{-FLT_MAX, FLT_MAX, rect.bottom, rect.top};
  const auto overlaps = [&](size_t other) {
    const CJXQ_FloatRect& box = block.lines[other].rect;
    return pdf::ShareRow(rect, box) && !FloatPointsNearlyEqual(rect, box);
  };
  return measures.lines.FindFirst(row, 0, overlaps).has_value();
}

bool StartsWithBullet(const TextBoxLine& line) {
  return !line.objects.empty() && base::IsBullet(pdf::FirstUnitOf(*line.objects[0]));
}

// From a line to the next one.
float DistanceBelow(const TextBoxBlock& block, size_t index) {
  // Page coordinates grow upwards, so the result is positive when the next line is lower. `index`
  // must not be that of the last line.
  return block.lines[index].rect.bottom - block.lines[index + 1].rect.bottom;
}

// Two lines alone don't tell how far apart those of one text would stand. A title and what stands below it
// differ in their font, or begin alike.
bool AreTitleAndNextText(const TextBoxBlock& block) {
  constexpr float kApart = 1.55f, kSameSize = 0.03f;  // in font sizes
  if (block.lines.size() != 2) return false;
  const TextBoxLine &title = block.lines[0], &next = block.lines[1];
  const float size = std::max(title.average_font_size, next.average_font_size);
  // A 14 point title over 10 point text needs a distance of at least 21.7. The sizes then differ
  // by 4, more than the allowed 0.42, and that settles it.
  if (DistanceBelow(block, 0) < kApart * size || pdf::ShareRow(title.rect, next.rect)) return false;
  return std::abs(title.average_font_size - next.average_font_size) > kSameSize * size ||
         std::ranges::none_of(next.fonts, [&](const auto* font) { return title.fonts.contains(font); }) ||
         pdf::StartsLikeEntry(next);
}

bool IsNextLineFar(const TextBoxBlock& block, size_t index, float least_distance) {
  constexpr float kWider = 1.35f, kFarApart = 2.5f;  // the latter are font sizes; drafts are set with two
  constexpr float kSameDistance = 0.05f;             // in font sizes
  const float distance = DistanceBelow(block, index), font_size = block.lines[index].average_font_size;
  // Any distance is right for lines that all have it.
  const bool is_usual = block.lines.size() > 2 && distance < least_distance + kSameDistance * font_size;
  // With 10 point text and a least distance of 12, a line more than 16.2 below is far. The inner
  // minimum serves the case where LeastLineDistance found no pair and returned FLT_MAX: the
  // distance is then measured against itself, and this rule stays silent.
  return AreTitleAndNextText(block) ||
         distance > kWider * std::max(std::min(distance, least_distance), font_size) ||
         (distance > kFarApart * font_size && !is_usual);
}

// Hebrew and Arabic lines begin at their right end.
float WidthOfFirstWord(const TextBoxLine& line) {
  const std::vector<pdf::LineWord> words = pdf::WordsOf(line);
  if (words.empty()) return 0;
  const auto runs_left = [](const pdf::LineWord& word) {
    return std::ranges::any_of(word.text, [](char16_t unit) {
      const base::BidiClass direction = GetUnicodeBidiClass(unit);
      return direction == base::BidiClass::R || direction == base::BidiClass::AL;
    });
  };
  const auto right_end = [](const pdf::LineWord& word) { return word.box.right; };
  // A single word written from right to left is enough for the whole line to count as beginning at
  // its right end.
  const bool begins_right = std::ranges::any_of(words, runs_left);
  return (begins_right ? *std::ranges::max_element(words, {}, right_end) : words[0]).WidthWithBlank();
}

// The room between a line and one of its block's edges.
float MarginOf(const TextBoxLine& line, const TextBoxBlock& block, bool on_the_left) {
  return on_the_left ? line.rect.left - block.rect.left : block.rect.right - line.rect.right;
}

// An indented line does, but for those beside a drop cap. `index` is above 0.
bool StartsParagraph(const TextBoxBlock& block, const BlockMeasures& measures, size_t index,
                     ParagraphSigns signs) {
  const TextBoxLine &line = block.lines[index], &previous = block.lines[index - 1];
  const bool starts_left = block.alignment == Left, looks_at_ends = signs == ParagraphSigns::StartOrEnd;
  const float char_width = pdf::FirstCharWidth(line);
  const auto has_room = [&](const TextBoxLine& beside, bool on_the_left) {
    const float margin = MarginOf(beside, block, on_the_left);
    // The width is 0 when the line has no measurable character. Without the first test, a line
    // exactly at the edge would then pass as indented.
    return margin > 0 && margin >= char_width;
  };
  // With StartOrEnd the indent alone is enough. Otherwise the line must also begin at least a
  // point away from the one above, or each line of an evenly indented passage would open a
  // paragraph.
  const bool is_indented = has_room(line, starts_left) &&
                           (looks_at_ends || std::abs(previous.rect.left - line.rect.left) >= kSameIndent) &&
                           !pdf::GoesOnBelowIndent(block, index, measures.least_distance);
  // With StartOrEnd, a line above that stops short of the far edge also ends its paragraph. The
  // overlap test holds for both signs, since beside a drop cap the room is taken by another line.
  return (is_indented || (looks_at_ends && has_room(previous, !starts_left))) &&
         !LineOverlapsOtherLine(block, measures, line.rect);
}

// Centred blocks pass whole, as an indent means nothing in them. `block` must not be an element of
// `out`, whose growth could move it during the loop.
void SplitIntoParagraphs(const TextBoxBlock& block, ParagraphSigns signs, std::vector<TextBoxBlock>& out) {
  const bool may_be_cut =
      block.alignment == Left || (block.alignment == Right && signs == ParagraphSigns::StartOrEnd);
  if (!may_be_cut) return out.push_back(block);
  const BlockMeasures measures{pdf::BoxIndex(BoxesOf(block.lines)), pdf::LeastLineDistance(block)};
  bool is_list = false;                  // its continuation lines are indented
  const TextBoxLine* hanging = nullptr;  // the second line of the present item
  for (size_t i = 0; i < block.lines.size(); ++i) {
    const TextBoxLine& line = block.lines[i];
    // With a label line at 50 and its text lines at 62, 62 and then 50, the first opens an item
    // and makes the second `hanging`. The two at 62 go on, and the one at 50 ends the item and may
    // open the next.
    const bool goes_on = hanging && std::abs(line.rect.left - hanging->rect.left) < kSameIndent;
    const bool ends_item = hanging && !goes_on;
    if (!goes_on) {
      const TextBoxLine* const next = i + 1 < block.lines.size() ? &line + 1 : nullptr;
      hanging = next && pdf::HangsBelowLabel(line, *next) ? next : nullptr;
    }
    const bool has_bullet = StartsWithBullet(line);
    // Stays set to the end of the block: after the first bullet, indents no longer cut, only
    // bullets and labels do.
    is_list |= has_bullet;
    const bool starts_item = has_bullet || ends_item || (hanging && !goes_on);
    // The first line always opens a piece, because out.back() may belong to an earlier block.
    if (i == 0 || starts_item || (!goes_on && !is_list && StartsParagraph(block, measures, i, signs)))
      out.emplace_back().alignment = block.alignment;
    out.back().AppendLine(line);
  }
}

}  // namespace

float pdf::FirstCharWidth(const TextBoxLine& line) {
  if (line.objects.empty() || !line.objects[0]->object) return 0;
  const TextObjAttr& attr = *line.objects[0];
  // Kerning items have no glyph to measure, so the first real character counts. Under the upright
  // matrix its width is comparable with the line rectangles.
  for (int i = 0; i < attr.object->CountItems(); ++i) {
    if (attr.object->GetItems()[i].IsKerning()) continue;
    const auto box = attr.object->GetCharBox(i, &attr.upright_matrix);
    return box ? box->box.Width() : 0;
  }
  return 0;
}

float pdf::LeastLineDistance(const TextBoxBlock& block) {
  float least = FLT_MAX;
  for (size_t i = 0; i + 1 < block.lines.size(); ++i) {
    // Parts of one row have nearly the same bottom and would bring the least distance down to
    // about 0. If no pair remains, the result is FLT_MAX.
    if (!ShareRow(block.lines[i].rect, block.lines[i + 1].rect))
      least = std::min(least, DistanceBelow(block, i));
  }
  return least;
}

// If the next line's first word would have fitted into the room left here, the line was broken on
// purpose. A line ending at 400 in a block that reaches 450 leaves 50: a word of 32 with its blank
// means the next line stands apart, one of 60 does not. `index` must not be the last line.
bool pdf::IsNextLineApart(const TextBoxBlock& block, size_t index, float least_distance) {
  const TextBoxLine &line = block.lines[index], &next = block.lines[index + 1];
  const bool starts_left = line.alignment == Left || line.alignment == Justified;
  const float room = starts_left ? block.rect.right - line.rect.right
                     : line.alignment == Right
                         ? line.rect.left - block.rect.left  // it may hang below a label
                         : block.rect.Width() - line.rect.Width();
  const float word = starts_left ? pdf::FindFirstWord(next).WidthWithBlank() : WidthOfFirstWord(next);
  // A width of 0 means that no word was found, which proves nothing; the other signs then decide.
  if (word > 0 && room > word) return true;
  // Numbers or names below each other leave no room beside the widest.
  const auto is_single_word = [](const TextBoxLine& l) {
    return pdf::FindFirstWord(l).WidthWithBlank() >= l.rect.Width();
  };
  if (!starts_left && is_single_word(line) && is_single_word(next)) return true;
  return IsNextLineFar(block, index, least_distance);
}

// Asks whether the line at `index` carries on a paragraph whose indented first line is just above
// it. With lines beginning at 50, 62 and 50, the third does, unless it stands apart from the
// second. `index` must be at least 1.
bool pdf::GoesOnBelowIndent(const TextBoxBlock& block, size_t index, float least_distance) {
  const float indented = block.lines[index - 1].rect.left;
  const auto begins_before = [&](const TextBoxLine& line) {
    return line.rect.left <= indented - kSameIndent;
  };
  return block.alignment == Left && begins_before(block.lines[index]) &&
         (index == 1 || begins_before(block.lines[index - 2])) &&
         !IsNextLineApart(block, index - 1, least_distance);
}

// The answer is Left, Centred or Right, or nothing if the lines disagree. An empty block counts as
// Left.
std::optional<pdf::BlockAlignment> pdf::CommonAlignment(const TextBoxBlock& block) {
  return DetectLineAlignment(block).uniform;
}

void SplitBlocksByAlignment(std::vector<TextBoxBlock>& blocks, ParagraphSigns signs) {
  std::vector<TextBoxBlock> pieces;
  for (TextBoxBlock& block : blocks) {
    if (block.lines.empty()) continue;
    const LineAlignments found = DetectLineAlignment(block);
    if (found.uniform) {
      // Must come before the cut, which reads the alignment both from the block and, through
      // IsNextLineApart, from its lines.
      block.SetAlignment(*found.uniform);
      SplitIntoParagraphs(block, signs, pieces);
    } else {
      for (TextBoxBlock& run : SplitBlockByKinds(block, found.kinds)) {
        run.SetAlignment(run.alignment);
        SplitIntoParagraphs(run, signs, pieces);
      }
    }
  }
  // The pieces got their alignment before their lines were appended; this passes it on to the
  // lines.
  for (TextBoxBlock& piece : pieces) piece.SetAlignment(piece.alignment);
  blocks = std::move(pieces);
}
