// From the layout's lines to the records that the text editor works on.

#include <algorithm>
#include <iterator>
#include <set>

#include "editors/section_merge/section_merge.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/drop_caps.h"
#include "pdf/text/merge/first_words.h"
#include "pdf/text/merge/line_building.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/paragraph_split.h"

namespace {

// Of the first text.
float AngleOf(const TextBoxBlock& block) { return block.lines.front().objects.front()->angle; }

TextBoxBlock BlockOf(TextBoxLine line) {
  TextBoxBlock block;
  // Has to be read before the next line moves the text line away.
  block.alignment = line.alignment;
  block.AppendLine(std::move(line));
  return block;
}

}  // namespace

// Each text belongs to one line: whoever comes later finds none.
std::shared_ptr<TextObjAttr> CPDFSDK_LrSectionMerge::TakeRecord(const editors::LrPieceInfo& piece) {
  // Taking the node out of the map marks the text as used. What stays in records_ is what
  // PutDrawnBlanksIntoLines and LeftoversToBlocks look at.
  auto node = records_.extract(piece.object);
  return node ? std::move(node.mapped()) : nullptr;
}

// One layout line may give several text lines. A new one starts with the first record of the
// pieces, again with the first of the overprints, and wherever the angle changes. Pieces whose
// record is already taken are skipped, so the result may be empty.
std::vector<TextBoxLine> CPDFSDK_LrSectionMerge::SpansToLines(const editors::LrLine& line) {
  std::vector<TextBoxLine> lines;
  const auto add = [&](const editors::LrLine::Pieces& pieces) {
    bool is_first = true;
    for (const editors::LrPieceInfo& piece : pieces) {
      const std::shared_ptr<TextObjAttr> record = TakeRecord(piece);
      if (!record) continue;
      record->writing_mode = line.writing_mode;
      const bool runs_down = line.writing_mode > 2;
      // In a line that runs down, each record becomes a line of its own and is passed on with
      // writing mode 1. is_first is asked before the angles, since lines may still be empty.
      if (is_first || runs_down || !AnglesNearlyEqual(lines.back().objects.back()->angle, record->angle)) {
        lines.emplace_back().alignment = line.alignment;
        is_first = false;
      }
      if (runs_down) record->writing_mode = 1;
      pdf::AppendToLine(lines.back(), record);
      lines.back().fonts.insert(record->object->GetFont());
    }
  };
  add(line.pieces);
  add(line.overprints);
  // These steps need the finished line, so they wait until both the pieces and the overprints are
  // in.
  for (TextBoxLine& box_line : lines) {
    box_line.average_font_size = pdf::AverageFontSize(box_line.objects);
    pdf::LeaveOutDropCap(box_line);
    ClaimDecorations(box_line);
  }
  return lines;
}

// A fraction in small letters that stands between words is one of them: it moves with its line. Returns
// false, and nothing happens, for all other formulas.
bool CPDFSDK_LrSectionMerge::PutIntoLine(const editors::LrLine::Pieces& formula, TextBoxLine& line) {
  // Works in two passes: the first only looks the records up, the second takes them. So nothing
  // has changed when this returns false, and FormulaToBlocks can still take every piece. In a line
  // of 10 point letters, a formula may have letters of up to 8 points and be up to 20 high.
  constexpr float kLargestLetters = 0.8f, kHighest = 2;  // in font sizes of the line
  constexpr float kTouching = 1;
  float size = 0;
  for (const auto& text : line.objects) size = std::max(size, text->font_size);
  CJXQ_FloatRect box;
  for (const editors::LrPieceInfo& piece : formula) {
    const auto record = records_.find(piece.object);
    if (record == records_.end() || record->second->font_size > kLargestLetters * size ||
        !AnglesNearlyEqual(record->second->angle, line.objects.front()->angle))
      return false;
    box.UnionNonEmpty(record->second->ink_box);
  }
  const float middle = line.rect.Center().y;
  // An overlap of less than 1 is let through. For a formula from 50 to 60, a text that ends at
  // 50.9 lies beside it, and one that ends at 51 does not, unless it begins to the right of 59.
  const auto lies_beside = [&](const auto& text) {
    return text->box.right < box.left + kTouching || text->box.left > box.right - kTouching;
  };
  // The formula goes in before this text. If that is the first of the line, the formula would open
  // the line and is refused; end() is accepted, so a formula may also close it.
  const auto next =
      std::ranges::find_if(line.objects, [&](const auto& text) { return text->box.left > box.left; });
  // The formula must reach across the middle of the line. In a line from 100 to 110, a fraction
  // from 98 to 112 does, but an exponent that begins at 106 does not.
  if (box.bottom > middle || box.top < middle || box.Height() > kHighest * size ||
      next == line.objects.begin() || !std::ranges::all_of(line.objects, lies_beside))
    return false;
  pdf::TextGroup texts;
  for (const editors::LrPieceInfo& piece : formula) {
    std::shared_ptr<TextObjAttr> record = TakeRecord(piece);
    if (!record) continue;
    record->attached = true;
    line.fonts.insert(record->object->GetFont());
    texts.push_back(std::move(record));
  }
  // The iterator is still valid, as nothing has been put into line.objects since it was found. The
  // rect and the average font size of the line stay those of its words alone.
  line.objects.insert(next, texts.begin(), texts.end());
  return true;
}

// Groups the formula's texts by geometry, in the same steps as LeftoversToBlocks. Returns no block
// if all the records are already taken.
CPDFSDK_LrSectionMerge::Blocks CPDFSDK_LrSectionMerge::FormulaToBlocks(
    const editors::LrLine::Pieces& formula) {
  pdf::TextGroup group;
  for (const editors::LrPieceInfo& piece : formula) {
    if (auto record = TakeRecord(piece)) group.push_back(std::move(record));
  }
  if (group.empty()) return {};
  OrderGroup(group);
  return MergeLinesIntoBlocks(MergeObjectsIntoLines(group));
}

// Each line first becomes a block of its own, followed by the formulas that found no place in it.
// MergeParagraphBlocks then joins them, and the alignment is settled last because it depends on
// how many blocks remain.
CPDFSDK_LrSectionMerge::Blocks CPDFSDK_LrSectionMerge::ParagraphToBlocks(
    const editors::LrParagraph& paragraph) {
  Blocks blocks;
  for (const editors::LrLine& line : paragraph.lines) {
    std::vector<TextBoxLine> texts = SpansToLines(line);
    Blocks formulas;
    for (const editors::LrLine::Pieces& formula : line.formulas) {
      // With no text line, or with several, there is no single one that the formula could belong
      // to.
      if (texts.size() != 1 || !PutIntoLine(formula, texts.front()))
        std::ranges::move(FormulaToBlocks(formula), std::back_inserter(formulas));
    }
    // Comes after the formulas, because PutIntoLine changes the lines that are moved away here.
    for (TextBoxLine& text : texts) blocks.push_back(BlockOf(std::move(text)));
    std::ranges::move(formulas, std::back_inserter(blocks));
  }
  blocks = MergeParagraphBlocks(std::move(blocks));
  // A lone line only happens to stand where it does: it keeps its beginning when it grows.
  const bool runs_left = !paragraph.lines.empty() && paragraph.lines.front().writing_mode == 2;
  if (paragraph.lines.size() == 1 && !runs_left && !paragraph.is_at_right) {
    for (TextBoxBlock& block : blocks) block.SetAlignment(pdf::BlockAlignment::Left);
  }
  // Centred lines may only be known as such by the places of several.
  if (blocks.size() == 1 && !paragraph.is_list && paragraph.lines.size() > 2) {
    TextBoxBlock& block = blocks.front();
    const pdf::BlockAlignment usual = runs_left ? pdf::BlockAlignment::Right : pdf::BlockAlignment::Left;
    // If the lines share no alignment, the usual one stands in and the block keeps what it has. An
    // alignment that is not the usual one is never overruled.
    const pdf::BlockAlignment common = pdf::CommonAlignment(block).value_or(usual);
    if (block.alignment == usual && common != pdf::BlockAlignment::Left) block.SetAlignment(common);
  }
  // line_indices counts the lines of one block, so the breaks of the paragraph fit only if all of
  // it stands in one.
  if (blocks.size() == 1 && paragraph.is_list) {
    blocks.front().flags = 1;
    blocks.front().line_indices = paragraph.breaks;
  }
  return blocks;
}

// Compares each block only with the last merged one, so the order of the input decides the result.
CPDFSDK_LrSectionMerge::Blocks CPDFSDK_LrSectionMerge::MergeParagraphBlocks(Blocks blocks) {
  constexpr float kSameRow = 0.4f;
  const auto are_in_row = [](const TextBoxBlock& block, const TextBoxBlock& next) {
    return block.rect.VerticalOverlapAtLeast(next.rect, kSameRow);
  };
  // In listings, a line may end before the one above it begins.
  const bool has_columns = std::ranges::adjacent_find(blocks, are_in_row) != blocks.end();
  Blocks merged;
  for (TextBoxBlock& block : blocks) {
    // Five lines, 80 wide and 10 high, have their left edges at 20, 200, 20, 20, 200 and their
    // tops at 100, 100, 88, 76, 76. The second is in a row with the first, the third lies 100
    // beside the second, the fourth joins the third, and the fifth is in a row with that block:
    // four blocks. Without neighbours in a row, a gap alone parts nothing.
    if (merged.empty() || !AnglesNearlyEqual(AngleOf(merged.back()), AngleOf(block)) ||
        are_in_row(merged.back(), block) ||
        (has_columns && pdf::HorizontalGap(merged.back().rect, block.rect) > 0)) {
      merged.push_back(std::move(block));
      continue;
    }
    TextBoxBlock& above = merged.back();
    // Has to be asked before the rect grows, as the block could not reach above it afterwards.
    const bool is_above = block.rect.top > above.rect.top;
    above.rect.UnionNonEmpty(block.rect);
    above.lines.insert(is_above ? above.lines.begin() : above.lines.end(),
                       std::make_move_iterator(block.lines.begin()),
                       std::make_move_iterator(block.lines.end()));
  }
  return merged;
}

namespace {

// The lines of a cell with which a paragraph ends, although they may be the longest: the layout engine begins
// a new one below, or the next word had room in a ruled cell.
void MarkParagraphEnds(const std::set<const TextObjAttr*>& first_texts, const CJXQ_FloatRect& cell,
                       bool is_ruled, TextBoxBlock& block) {
  constexpr float kSpare = 1;  // in font sizes
  // The room is measured along the horizontal axis, which says nothing about turned text.
  const bool is_level = AngleOf(block) == 0;
  for (size_t i = 1; i < block.lines.size(); ++i) {
    const TextBoxLine &line = block.lines[i - 1], &next = block.lines[i];
    // This holds for both reasons below: a line that does not start like an entry marks nothing,
    // even if the layout engine begins a paragraph with it.
    if (next.objects.empty() || !pdf::StartsLikeEntry(next)) continue;
    // The distance at the left is taken for the right side too. In a cell from 0 to 100, a block
    // that begins at 5 with a 10 point line ending at 60 leaves 100 - 5 - 60 - 10 = 25. A next
    // word of 20 with its blank had room, so the paragraph ends here.
    const float padding = std::max(block.rect.left - cell.left, 0.0f);
    const float room = cell.right - padding - line.rect.right - kSpare * line.average_font_size;
    const bool had_room = is_ruled && is_level && line.alignment == pdf::BlockAlignment::Left &&
                          room > pdf::FindFirstWord(next).WidthWithBlank();
    if (had_room || first_texts.contains(next.objects.front().get()))
      block.line_indices.insert(static_cast<int>(i) - 1);
  }
}

// Sets the alignment and the paddings with which the content of a cell stands where it does.
void FitToContent(const CJXQ_FloatRect& cell, const CJXQ_FloatRect& content, TableCellBase& base) {
  using namespace editors::cell_alignment;
  // What is centred needs no padding, and anything else only one.
  const auto fit = [](float& before, float& behind, int first, int middle, int last) {
    // Spaces of 10 and 14 differ by 4, less than a quarter of 24: centred, and both become 0. With
    // 5 and 40 only the 5 before stays, with 40 and 5 only the 5 behind. Two zeros count as first.
    constexpr float kEven = 0.25f;
    before = std::max(before, 0.0f);
    behind = std::max(behind, 0.0f);
    const bool is_centred = std::abs(before - behind) < kEven * (before + behind);
    const bool is_last = !is_centred && before > behind;
    if (is_centred || is_last) before = 0;
    if (!is_last) behind = 0;
    return is_centred ? middle : is_last ? last : first;
  };
  // The names refer to base.padding itself, so the lines below and fit write straight into it.
  auto& [left, bottom, right, top] = base.padding;
  left = content.left - cell.left - base.sides.left.width / 2;
  bottom = content.bottom - cell.bottom - base.sides.bottom.width / 2;
  right = cell.right - content.right - base.sides.right.width / 2;
  top = cell.top - content.top - base.sides.top.width / 2;
  base.alignment = fit(left, right, kLeft, kCentre, kRight) | fit(top, bottom, kTop, kMiddle, kBottom);
}

}  // namespace

void CPDFSDK_LrSectionMerge::BuildTableSections(const std::vector<editors::LrTable>& tables,
                                                const CJXQ_Matrix& to_page) {
  const auto on_page = [&](const CJXQ_FloatRect& rect) { return to_page.TransformRect(rect).Normalized(); };
  // The boxes of objects are on the page and have to be turned back before they can be compared
  // with the cells and paragraphs of the layout engine.
  const CJXQ_Matrix to_upright = to_page.InverseOrIdentity();
  for (const editors::LrTable& table : tables) {
    MergeSectionRecord& record = tables_.emplace_back();
    record.angle = VectorAngleDegrees({to_page.a, to_page.b});
    record.rect = on_page(table.rect);
    record.ruling_objects = table.ruling_objects;
    for (const auto& row : table.rows) {
      std::vector<MergeTableCell>& cells = record.rows.emplace_back();
      for (const editors::LrTableDataCell& cell : row) {
        MergeTableCell& merged = cells.emplace_back();
        // Comes before FitToContent, which reads the sides and then sets the padding and the
        // alignment anew.
        static_cast<TableCellBase&>(merged) = cell;
        merged.rect = on_page(cell.rect);
        merged.objects = cell.objects;
        merged.background_objects = cell.background_objects;
        CJXQ_FloatRect content;
        for (const editors::LrParagraph& paragraph : cell.paragraphs) content.UnionNonEmpty(paragraph.rect);
        for (const CJXQPDF_PageObject* const object : cell.objects)
          content.UnionNonEmpty(to_upright.TransformRect(object->GetPaintedBox()).Normalized());
        if (!content.IsEmpty()) FitToContent(cell.rect, content, merged);
        bool is_divided = false;
        std::set<const TextObjAttr*> first_texts;
        std::vector<Blocks> frames;
        const editors::LrParagraph* above = nullptr;
        for (const editors::LrParagraph& paragraph : cell.paragraphs) {
          // Only paragraphs that follow each other in the same frame are collected together.
          if (!above || paragraph.frame != above->frame) frames.emplace_back();
          above = &paragraph;
          Blocks blocks = ParagraphToBlocks(paragraph);
          // Noted before the blocks are joined, when the starts of paragraphs can still be seen.
          // The addresses stay valid, because moving blocks moves only the shared pointers.
          if (!blocks.empty() && !blocks.front().lines.empty() &&
              !blocks.front().lines.front().objects.empty())
            first_texts.insert(blocks.front().lines.front().objects.front().get());
          is_divided = is_divided || blocks.size() > 1;
          std::ranges::move(blocks, std::back_inserter(frames.back()));
        }
        for (Blocks& blocks : frames) {
          // Once a single paragraph has fallen into several blocks, the paragraphs of the whole
          // cell stay apart. That is known only after all of them have been through, hence the
          // second loop.
          if (!is_divided) blocks = MergeParagraphBlocks(std::move(blocks));
          std::ranges::move(blocks, std::back_inserter(merged.blocks));
        }
        // What colours the cell does not highlight its text.
        for (TextBoxBlock& block : merged.blocks) {
          MarkParagraphEnds(first_texts, merged.rect, !table.ruling_objects.empty(), block);
          for (TextBoxLine& line : block.lines) {
            std::erase_if(line.decorations, [&](const MergePathRect& decoration) {
              return std::ranges::count(merged.background_objects, decoration.path) > 0;
            });
          }
        }
      }
    }
  }
}

// Some fonts call the dots of their leaders blanks, which are no text for the layout engine.
void CPDFSDK_LrSectionMerge::PutDrawnBlanksIntoLines() {
  // Such a text has ink although all its characters stand for blanks; kerning is not counted. This
  // has to run before LeftoversToBlocks, which clears both order_ and records_.
  const auto is_blank = [](const TextObjAttr& record) {
    const CJXQPDF_TextObject& text = *record.object;
    return !record.ink_box.IsEmpty() && std::ranges::all_of(text.GetItems(), [&](const pdf::TextItem& item) {
      return item.IsKerning() || text.GetFont()->UnicodeFromCharCode(item.code) == u" ";
    });
  };
  for (const std::shared_ptr<TextObjAttr>& record : order_) {
    if (!records_.contains(record->object) || !is_blank(*record)) continue;
    // The line has to span the whole text, so blanks that stick out at an end are not taken in.
    const auto holds = [&](const TextBoxLine& line) {
      return line.rect.left <= record->box.left && line.rect.right >= record->box.right &&
             pdf::ShareRow(line.rect, record->box) &&
             AnglesNearlyEqual(line.objects.front()->angle, record->angle);
    };
    for (TextBoxBlock& block : blocks_) {
      const auto line = std::ranges::find_if(block.lines, holds);
      if (line == block.lines.end()) continue;
      const auto next = std::ranges::find_if(
          line->objects, [&](const auto& text) { return text->box.left > record->box.left; });
      line->objects.insert(next, record);
      // Otherwise LeftoversToBlocks would put the same text into a second block.
      records_.erase(record->object);
      break;
    }
  }
}

// What the layout engine has put into no line, such as headers and labels of figures.
void CPDFSDK_LrSectionMerge::LeftoversToBlocks() {
  // Goes by order_, since the map has no order of its own. The moves leave null pointers behind,
  // which is why the list is cleared right after.
  for (std::shared_ptr<TextObjAttr>& record : order_) {
    if (records_.contains(record->object)) CPDFSDK_TextBoxMerge::AddTextObject(std::move(record));
  }
  order_.clear();
  records_.clear();
  for (auto* const groups : {&groups_.vertical, &groups_.horizontal}) {
    for (auto& [angle, group] : *groups) {
      OrderGroup(group);
      std::ranges::move(MergeLinesIntoBlocks(MergeObjectsIntoLines(group)), std::back_inserter(blocks_));
    }
  }
}
