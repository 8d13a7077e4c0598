/*
 * Turns a page into blocks of text, or into tables for export, by joining the recognised layout
 * with the text records collected from the page. Before the two are joined, Merge drops watermarks
 * from the lines, cuts text objects that run over several lines, and points the lines to the
 * prints that have records. The records are shared by the steps: order_ keeps their sequence and
 * records_ finds them by object. FindPageTexts merges by sections and, if that returns false, by
 * text boxes, which gives no tables.
 */
#include "editors/section_merge/section_merge.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <set>
#include <utility>

#include "editors/section_merge/section_merge_proxy.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/job/page_context.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/text/merge/column_alignment.h"
#include "pdf/text/merge/drop_caps.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/paragraph_split.h"
#include "pdf/text/merge/reprints.h"
#include "pdf/text/merge/text_cutting.h"

namespace {

constexpr size_t kMaxObjects = 20'000;
constexpr int kLongestWork = 15'000;  // milliseconds

using Pieces = editors::LrLine::Pieces;

enum class Overprints : uint8_t { Visited, LeftOut };

// Calls for each list of pieces that shall stay together.
void ForEachLine(editors::LrPage& page, base::FunctionRef<void(Pieces&)> visit,
                 Overprints overprints = Overprints::Visited) {
  // Empty lists are visited, too. Their addresses hold while no paragraph or line is added or
  // removed; SplitTextObjects and PutMarksIntoTheirLines rely on that.
  const auto visit_paragraphs = [&](std::vector<editors::LrParagraph>& paragraphs) {
    for (editors::LrParagraph& paragraph : paragraphs) {
      for (editors::LrLine& line : paragraph.lines) {
        visit(line.pieces);
        if (overprints == Overprints::Visited) visit(line.overprints);
        std::ranges::for_each(line.formulas, visit);
      }
    }
  };
  visit_paragraphs(page.paragraphs);
  for (editors::LrTable& table : page.tables) {
    for (auto& row : table.rows) {
      for (editors::LrTableDataCell& cell : row) visit_paragraphs(cell.paragraphs);
    }
  }
}

// Large letters that lie over or under the lines of a page belong to none of them, nor to a cell.
void LeaveOutWatermarks(editors::LrPage& page) {
  // A text is large if the smaller side of its box is at least 2.5 times the median height, so a
  // long narrow one is not. It is a watermark if two or more much lower texts cross its middle: in
  // a box of 200 by 60 they must be lower than 24 and touch the middle 36 of its height. A large
  // heading with nothing across it stays.
  constexpr float kLarger = 2.5f, kMargin = 0.2f;
  constexpr int kLeastCovered = 2;
  std::map<const CJXQPDF_TextObject*, CJXQ_FloatRect> boxes;
  ForEachLine(page, [&](Pieces& line) {
    for (const editors::LrPieceInfo& piece : line)
      boxes.emplace(piece.object, piece.object->GetPaintedBox().Normalized());
  });
  std::vector<float> heights;
  for (const auto& [object, box] : boxes) heights.push_back(box.Height());
  if (heights.empty()) return;
  std::ranges::nth_element(heights, heights.begin() + std::ssize(heights) / 2);
  const float usual_height = heights[heights.size() / 2];

  std::set<const CJXQPDF_TextObject*> watermarks;
  for (const auto& [object, box] : boxes) {
    const float size = std::min(box.Width(), box.Height());
    if (size < kLarger * usual_height) continue;
    CJXQ_FloatRect core = box;
    core.Inflate(0, -kMargin * box.Height());
    const auto covered = std::ranges::count_if(boxes, [&](const auto& other) {
      return other.second.Height() * kLarger < size && other.second.Overlaps(core);
    });
    if (covered >= kLeastCovered) watermarks.insert(object);
  }
  if (watermarks.empty()) return;
  ForEachLine(page, [&](Pieces& line) {
    std::erase_if(line, [&](const editors::LrPieceInfo& piece) { return watermarks.contains(piece.object); });
  });
}

// Of texts that are printed several times, the lines may hold another print than the records do.
void TakePrintsOfRecords(const pdf::TextGroup& records, editors::LrPage& page) {
  // A record stands for one print and lists the others as reprints. If its own print is in none of
  // the lines, it replaces the reprint found there, which would lead to no record. Overprints are
  // left out, since a print that stands only among them must not count as present.
  std::set<const CJXQPDF_TextObject*> in_lines;
  const auto note = [&](Pieces& line) {
    for (const editors::LrPieceInfo& piece : line) in_lines.insert(piece.object);
  };
  ForEachLine(page, note, Overprints::LeftOut);
  std::map<const CJXQPDF_TextObject*, CJXQPDF_TextObject*> prints;
  for (const std::shared_ptr<TextObjAttr>& record : records) {
    if (in_lines.contains(record->object)) continue;
    for (const CJXQPDF_TextObject* const reprint : record->reprints) prints.emplace(reprint, record->object);
  }
  if (prints.empty()) return;
  const auto replace = [&](Pieces& line) {
    for (editors::LrPieceInfo& piece : line)
      if (const auto print = prints.find(piece.object); print != prints.end()) piece.object = print->second;
  };
  ForEachLine(page, replace, Overprints::LeftOut);
}

using Records = std::unordered_map<const CJXQPDF_TextObject*, std::shared_ptr<TextObjAttr>>;

// Vowel marks, and the hamza on an alef, take no room.
bool IsMark(const CJXQPDF_TextObject& text) {
  // The test of all codes is true for an empty text, so the count is asked first.
  return text.CountChars() > 0 && std::ranges::all_of(text.GetCharCodes(), [&](uint32_t code) {
           return text.GetFont()->GetCharAdvance(code) == 0;
         });
}

bool IsDottedCircle(const CJXQPDF_TextObject& text) {
  const CJXQ_WideString shown = text.GetUnicodeText();
  return std::u16string_view(shown).find(u'\u25CC') != std::u16string_view::npos;
}

// A mark that is a text of its own may lie nearer to the line above than to its letter. Its baseline tells
// where it belongs. Charts of characters show marks on dotted circles, and are no lines of words.
void PutMarksIntoTheirLines(const Records& records, editors::LrPage& page) {
  constexpr float kSameLine = 0.5f;  // between the baselines, in font sizes
  struct Letter {
    Pieces* line;
    const TextObjAttr* record;
  };
  std::vector<Letter> letters, marks;
  ForEachLine(page, [&](Pieces& line) {
    for (const editors::LrPieceInfo& piece : line) {
      if (const auto record = records.find(piece.object); record != records.end())
        (IsMark(*piece.object) ? marks : letters).push_back({&line, record->second.get()});
    }
  });
  // For a mark of size 12, a letter with its baseline 14 away is at 1.17, in another line; one 2
  // away is at 0.17, in the same.
  const auto distance = [](const TextObjAttr& mark, const TextObjAttr& letter) {
    return std::abs(mark.upright_matrix.f - letter.upright_matrix.f) / mark.font_size;
  };
  for (const Letter& mark : marks) {
    const float x = mark.record->ink_box.Center().x;
    const auto holds = [&](const Letter& letter) {
      const CJXQ_FloatRect& box = letter.record->box;
      return box.left <= x && x <= box.right && AnglesNearlyEqual(letter.record->angle, mark.record->angle) &&
             distance(*mark.record, *letter.record) < kSameLine;
    };
    const auto is_beside = [&](const Letter& letter) {
      return letter.line == mark.line && distance(*mark.record, *letter.record) < kSameLine;
    };
    if (std::ranges::any_of(letters, is_beside)) continue;
    const auto letter = std::ranges::find_if(letters, holds);
    if (letter == letters.end() || IsDottedCircle(*letter->record->object)) continue;
    const auto is_of = [](const TextObjAttr& record) {
      return [&record](const editors::LrPieceInfo& piece) { return piece.object == record.object; };
    };
    const auto piece = std::ranges::find_if(*mark.line, is_of(*mark.record));
    const editors::LrPieceInfo moved = *piece;
    // The two lines differ: this letter is near the mark's baseline, and a mark with such a letter
    // in its own line was skipped above. So the erase does not disturb the line that is searched
    // next.
    mark.line->erase(piece);
    letter->line->insert(std::ranges::find_if(*letter->line, is_of(*letter->record)) + 1, moved);
  }
}

}  // namespace

// Returns false for anything but a page, for 20,000 objects or more, and if the recognition fails
// or runs out of time. The time limit holds only with kBlocks; otherwise the loop goes on until
// the recognition ends. CutReprints has worked on the page by then, so were_objects_split_ may be
// set after a false return, too.
bool CPDFSDK_LrSectionMerge::Merge(CJXQPDF_PageObjects* owner, uint32_t mode, const CJXQ_Matrix* matrix) {
  auto* const page = dynamic_cast<CJXQPDF_Page*>(owner);
  if (!page || page->CountObjects() >= kMaxObjects) return false;
  lines_.clear();
  blocks_.clear();
  tables_.clear();
  records_.clear();
  order_.clear();
  were_objects_split_ = pdf::CutReprints(*page);

  editors::LrPage structure;
  CJXQ_Matrix to_page;
  {
    const std::unique_ptr<layout::IJXQDFLR_Context> job = layout::CreatePageContext();
    CJXQPDF_LRPause pause;
    const bool has_limit = (mode & pdf::merge_mode::kBlocks) != 0;
    if (has_limit) pause.SetTimeout(kLongestWork);
    layout::CJXQDFLR_RecognizeOptions options;
    options.publisher_notice = publisher_notice_;
    layout::Status status = job->Start(page, &options);
    while (status == layout::kToBeContinued && !(has_limit && pause.NeedToPauseNow()))
      status = job->Continue(has_limit ? &pause : nullptr);
    if (status != layout::kFinished || !job->GetResult()) return false;
    // The result goes with the job at the end of this block, so what later steps need is read
    // here.
    structure = editors::ReadLayoutStructure(*job->GetResult());
    to_page = job->GetRotationMatrix(job->GetOrientation()).InverseOrIdentity();
  }
  LeaveOutWatermarks(structure);
  // Watermarks are out of the lines by now and are not cut for their sake. Cutting makes new text
  // objects, so it comes before the records are collected.
  SplitTextObjects(structure);
  CollectPageObjects(*page, mode, matrix);
  pdf::LeaveOutReprints(order_);
  TakePrintsOfRecords(order_, structure);
  // Built anew from order_, so that prints which were left out there are not found here any more.
  records_.clear();
  for (const std::shared_ptr<TextObjAttr>& record : order_) records_.emplace(record->object, record);
  PutMarksIntoTheirLines(records_, structure);
  BuildTableSections(structure.tables, to_page);
  if (HasMode(pdf::merge_mode::kTables)) return ExportTables(*page);
  for (const editors::LrParagraph& paragraph : structure.paragraphs)
    std::ranges::move(ParagraphToBlocks(paragraph), std::back_inserter(blocks_));
  PutDrawnBlanksIntoLines();
  LeftoversToBlocks();
  pdf::JoinDropCaps(blocks_);
  pdf::JoinLinesAtDropCaps(blocks_);
  MergeTocList();
  return true;
}

// False means that option_page_ belongs to another page. Without option_page_, or on a rotated
// page, the result is true and nothing is exported.
bool CPDFSDK_LrSectionMerge::ExportTables(const CJXQPDF_Page& page) {
  if (!option_page_) return true;
  if (option_page_->GetPDFPage() != &page) return false;
  if (page.GetRotation() != 0) return true;
  CPWL_FontMap fonts(*page.GetDocument(), pdf::FontAccess::Read);
  for (const MergeSectionRecord& table : tables_)
    table_layouts_.push_back(ExportLayoutTable(page, fonts, table));
  return true;
}

void CPDFSDK_LrSectionMerge::AddTextObject(std::shared_ptr<TextObjAttr> attr) {
  // The first record of an object wins, and order_ grows only when records_ does, so both hold the
  // same ones. The map has its own copy of the pointer before it is moved.
  if (attr && attr->object && records_.emplace(attr->object, attr).second) order_.push_back(std::move(attr));
}

void CPDFSDK_LrSectionMerge::SplitTextObjects(editors::LrPage& page) {
  struct Part {
    const Pieces* line;
    editors::LrPieceInfo* piece;
  };
  std::map<CJXQPDF_TextObject*, std::vector<Part>> parts;
  ForEachLine(page, [&](Pieces& line) {
    for (editors::LrPieceInfo& piece : line) parts[piece.object].push_back({&line, &piece});
  });
  for (auto& [object, of_object] : parts) {
    std::ranges::stable_sort(of_object, {}, [](const Part& part) { return part.piece->first_item; });
    // Blanks between two lines stay with the first.
    std::vector<int> cuts;
    for (size_t i = 1; i < of_object.size(); ++i) {
      if (of_object[i].line != of_object[i - 1].line) cuts.push_back(of_object[i].piece->first_item);
    }
    if (cuts.empty()) continue;
    const std::vector<CJXQPDF_TextObject*> tails =
        pdf::CutText(*of_object.front().piece->holder, *object, cuts);
    // Without tails the pieces go on sharing the whole object.
    if (tails.empty()) continue;
    for (const Part& part : of_object) {
      // Pieces at 0 and 3 in one line, 7 in the next and 12 in a third give the cuts 7 and 12. The
      // piece at 3 has no cut before it and keeps the object, 7 gets tails[0] and 12 gets
      // tails[1]. It has to be upper_bound, as a piece that begins at a cut belongs to the tail.
      const auto after = std::ranges::upper_bound(cuts, part.piece->first_item);
      if (after != cuts.begin()) part.piece->object = tails[after - cuts.begin() - 1];
    }
    were_objects_split_ = true;
  }
}

namespace editors {

// Leaves blocks and tables empty, so a second call finds nothing. Columns are aligned last, over
// the blocks of the page and of the cells together.
std::vector<TextBoxBlock> PageTexts::TakeAllBlocks() {
  std::vector<TextBoxBlock> all = std::exchange(blocks, {});
  for (MergeSectionRecord& table : std::exchange(tables, {})) {
    for (auto& row : table.rows) {
      for (MergeTableCell& cell : row) {
        // Lines that are paragraphs of their own tell only together how they are aligned.
        for (TextBoxBlock& block : cell.blocks) {
          if (block.lines.size() > 1 && block.flags == 0 && block.alignment == pdf::BlockAlignment::Left)
            block.SetAlignment(pdf::CommonAlignment(block).value_or(block.alignment));
          all.push_back(std::move(block));
        }
      }
    }
  }
  pdf::AlignColumns(all);
  return all;
}

PageTexts FindPageTexts(CJXQPDF_Page& page, const layout::PublisherNotice* notice) {
  constexpr uint32_t kMode = pdf::merge_mode::kBlocks;
  CPDFSDK_SectionMergeProxy sections(MergeKind::Sections);
  sections.SetPublisherNotice(notice);
  if (sections.Merge(&page, kMode)) {
    for (TextBoxBlock& block : sections.GetBlocks()) {
      // For a block of two lines only a common right alignment is taken over; any other finding
      // leaves the block as it is.
      const bool is_pair = block.lines.size() == 2 && block.flags == 0;
      if (is_pair && pdf::CommonAlignment(block) == pdf::BlockAlignment::Right)
        block.SetAlignment(pdf::BlockAlignment::Right);
    }
    pdf::AlignColumns(sections.GetBlocks());
    return {std::move(sections.GetBlocks()), std::move(sections.GetSectionRecords())};
  }
  CPDFSDK_SectionMergeProxy merge(MergeKind::TextBoxes);
  merge.Merge(&page, kMode);
  return {std::move(merge.GetBlocks()), {}};
}

}  // namespace editors
