// Reads the paragraphs and lines of a recognised page.

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string_view>
#include <utility>

#include "base/text/unicode_classes.h"
#include "editors/section_merge/layout_structure.h"
#include "layout/elements/page_object_link.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/structure_checks.h"
#include "pdf/page/page.h"

namespace editors {
namespace {

using enum layout::StructureType;
using Element = layout::CJXQDFLR_StructureElement;
using layout::WritingMode;

// Start and end depend on the direction of the text: the end of a right-to-left paragraph is at
// the left. Values other than centre and end count as start.
pdf::BlockAlignment AlignmentOf(const Element& paragraph) {
  using enum pdf::BlockAlignment;
  const WritingMode mode = paragraph.GetAttr(layout::attr::kWritingMode);
  const bool runs_left = mode == WritingMode::kRightToLeft;
  switch (paragraph.GetAttr(layout::attr::kLineAlignment, layout::LineAlignment::kStart)) {
    case layout::LineAlignment::kCentre:
      return Centred;
    case layout::LineAlignment::kEnd:
      return runs_left ? Left : Right;
    default:
      return runs_left ? Right : Left;
  }
}

// PartRunningTexts relies on these numbers: 1 is the only mode it aligns to the right, and those
// above 2 are vertical and stay whole.
int WritingModeOf(const Element& line) {
  switch (line.GetAttr(layout::attr::kWritingMode)) {
    case WritingMode::kRightToLeft:
      return 2;
    case WritingMode::kVerticalRightToLeft:
      return 3;
    case WritingMode::kVerticalLeftToRight:
      return 4;
    default:
      return 1;
  }
}

void AddPiece(layout::CJXQDFLR_ContentElement& element, LrLine::Pieces& pieces) {
  const auto* const text = layout::ElementCast<layout::CJXQDFLR_TextElement>(&element);
  // Only text that belongs to the page's content is taken, not that of annotations.
  if (!text || element.GetAnnot() || element.GetEnclosingAnnot()) return;
  const layout::CJXQDFLR_PageObjectElement* const parent = element.link()->GetParent();
  // Text nested in another page object belongs to the holder of that object, and other text to the
  // page itself.
  CJXQPDF_PageObjects* const holder = parent ? parent->GetObjectHolder() : &element.GetPage();
  if (!holder) return;
  pieces.push_back({.object = element.GetPageObject()->AsText(),
                    .holder = holder,
                    .first_item = text->GetCharIntRange().begin,
                    .rect = element.GetBBox().ToFloatRect()});
}

// In "Anna Miller*, Ben" the mark of a footnote may stand above the comma. It flows with the text.
bool IsMarkAbovePunctuation(const Element& formula) {
  constexpr std::u16string_view kPunctuation = u",.;:";
  constexpr size_t kLongestMark = 2;
  size_t signs = 0, punctuation = 0;
  for (const layout::CJXQDFLR_ContentElement* const content : Content(formula)) {
    for (const char16_t sign : content->GetText()) {
      if (base::MajorClassOf(sign) == base::MajorClass::Letter) return false;
      ++(kPunctuation.find(sign) != kPunctuation.npos ? punctuation : signs);
    }
  }
  // "*," has one sign and one punctuation mark and passes, as does "12,". "1.5," fails with two
  // punctuation marks, and a single letter has already ruled the formula out.
  return punctuation == 1 && signs > 0 && signs <= kLongestMark && Children(formula).empty();
}

void ReadLineInto(const Element& element, LrLine& line) {
  // With unified contents, the first element stands for the text and the later ones are kept apart
  // as overprints, so that the same text is not read twice.
  const bool prints_over = element.GetContentsKind() == layout::ContentsKind::kUnified;
  bool is_first = true;
  for (layout::CJXQDFLR_ContentElement* const content : Content(element)) {
    AddPiece(*content, prints_over && !is_first ? line.overprints : line.pieces);
    is_first = false;
  }
  for (const Element* const child : Children(element)) {
    if (child->Is(kFormula) && !IsMarkAbovePunctuation(*child)) {
      // A formula gets a list of pieces of its own. Other children, marks above punctuation among
      // them, add theirs to the line itself, after the element's own content.
      LrLine formula;
      ReadLineInto(*child, formula);
      if (!formula.pieces.empty()) line.formulas.push_back(std::move(formula.pieces));
    } else {
      ReadLineInto(*child, line);
    }
  }
}

void ReadLinesInto(const Element& element, pdf::BlockAlignment alignment, LrParagraph& paragraph) {
  // Stores the index of the last line so far as the end of an item. Two lines of text followed by
  // a nested item of three give the breaks 1 and 4. Before the first line there is nothing to end.
  const auto end_item = [&] {
    if (!paragraph.lines.empty()) paragraph.breaks.insert(static_cast<int>(paragraph.lines.size()) - 1);
  };
  for (const Element* const child : Children(element)) {
    if (!child->Is(kLine)) {
      end_item();
      ReadLinesInto(*child, AlignmentOf(*child), paragraph);
      end_item();
      continue;
    }
    LrLine line = ReadLine(*child);
    // Has to come before the line is added, as the breaks count only the lines that are kept.
    if (line.IsEmpty()) continue;
    line.alignment = alignment;
    paragraph.lines.push_back(std::move(line));
  }
}

}  // namespace

bool IsMergeSectionType(const Element* element) {
  if (!element) return false;
  const layout::StructureType type = element->GetType();
  // The range follows the order of the enumerators, so a type added between kParagraph and kList
  // is included as well. ReadInto reads these types as one paragraph and descends into the others.
  return (type >= kParagraph && type <= kList) || type == kCaption || type == kContents || type == kCode;
}

// Leaves the alignment to the caller, since it comes from the enclosing paragraph and not from the
// line.
LrLine ReadLine(const Element& element) {
  LrLine line;
  line.writing_mode = WritingModeOf(element);
  ReadLineInto(element, line);
  return line;
}

LrParagraph ReadParagraph(const Element& element) {
  LrParagraph paragraph;
  // This is the box of the whole element, also when some of its lines are left out. The lines may
  // even be empty, which callers have to check.
  paragraph.rect = element.GetBBox().ToFloatRect();
  paragraph.is_list = element.Is(kList);
  ReadLinesInto(element, AlignmentOf(element), paragraph);
  return paragraph;
}

namespace {

// Running heads and feet hold up to three texts in a row: at the left, in the middle and at the right.
std::vector<LrParagraph> PartRunningTexts(LrParagraph paragraph, const CJXQ_FloatRect& content) {
  constexpr float kLeastGap = 3;  // in heights of the line
  std::vector<LrParagraph> parts;
  bool was_whole = false;
  for (LrLine& line : paragraph.lines) {
    float height = 0;
    for (const LrPieceInfo& piece : line.pieces) height = std::max(height, piece.rect.Height());
    const auto are_apart = [&](const LrPieceInfo& piece, const LrPieceInfo& next) {
      return std::max(next.rect.left - piece.rect.right, piece.rect.left - next.rect.right) >
             kLeastGap * height;
    };
    auto begin = line.pieces.begin(), gap = std::adjacent_find(begin, line.pieces.end(), are_apart);
    // Overprints are not assigned to single texts, so a line that has them cannot be divided.
    const bool is_whole = gap == line.pieces.end() || line.writing_mode > 2 || !line.overprints.empty();
    // Successive whole lines share a part, while a divided line begins a new one, as does the
    // whole line after it. The first line opens a part in either case, so parts.back() exists
    // below.
    if (!std::exchange(was_whole, is_whole) || !is_whole) parts.emplace_back().rect = paragraph.rect;
    if (is_whole) {
      parts.back().lines.push_back(std::move(line));
      continue;
    }
    for (; gap != line.pieces.end(); gap = std::adjacent_find(begin, line.pieces.end(), are_apart)) {
      // The copy keeps the writing mode and alignment of the line. Its formulas are cleared
      // because they stay with the last text, which would otherwise not be the only one to hold
      // them.
      LrLine& text = parts.back().lines.emplace_back(line);
      text.pieces.assign(begin, gap + 1);
      text.formulas.clear();
      // Opens the part for the text after the gap. What follows the last gap is added to it after
      // the loop.
      parts.emplace_back().rect = paragraph.rect;
      begin = gap + 1;
    }
    // Rules and grounds may reach further out than the texts, at both sides.
    const float before = line.pieces.front().rect.left - content.left;
    line.pieces.erase(line.pieces.begin(), begin);
    // The last text is at the right if its margin is less than a line height wider than that of
    // the first. With a height of 10 and a left margin of 50, a right margin of 55 passes and one
    // of 60 does not.
    if (line.writing_mode == 1 && content.right - line.pieces.back().rect.right < before + height) {
      line.alignment = pdf::BlockAlignment::Right;
      parts.back().is_at_right = true;
    }
    parts.back().lines.push_back(std::move(line));
  }
  return parts;
}

// Prices below each other look like the numbers of a list, but each belongs to a row of its own.
bool HoldsOnlyAmounts(const Element& list) {
  using enum base::MajorClass;
  const CJXQ_WideString text = layout::TextOf(list);
  const auto is = [](base::MajorClass wanted) {
    return [wanted](char16_t character) { return base::MajorClassOf(character) == wanted; };
  };
  // "12.50" and "3.00" pass, but "1. Apples" does not, because of its letters.
  return std::ranges::any_of(text, is(Number)) && std::ranges::none_of(text, is(Letter));
}

// `content` is the box of all that the page shows.
void ReadInto(const Element& element, const CJXQ_FloatRect& content, bool is_running, LrPage& page) {
  for (const Element* const child : Children(element)) {
    // Skips everything below the artifacts too, as there is no descent into them.
    if (child->Is(kArtifacts)) continue;
    if (child->Is(kTable)) {
      LrTable table = ReadTable(*child);
      if (!table.rows.empty()) page.tables.push_back(std::move(table));
    } else if (IsMergeSectionType(child)) {
      LrParagraph paragraph = ReadParagraph(*child);
      if (paragraph.lines.empty()) continue;
      if (paragraph.is_list && HoldsOnlyAmounts(*child)) {
        for (LrLine& line : paragraph.lines) {
          // Every amount becomes a paragraph of its own, which keeps the box of the whole list and
          // is not marked as a list.
          page.paragraphs.emplace_back().rect = paragraph.rect;
          page.paragraphs.back().lines.push_back(std::move(line));
        }
      } else if (is_running && !paragraph.is_list) {
        std::ranges::move(PartRunningTexts(std::move(paragraph), content),
                          std::back_inserter(page.paragraphs));
      } else {
        page.paragraphs.push_back(std::move(paragraph));
      }
    } else {
      const bool runs =
          layout::IsDecoratedAs(*child, {layout::Decoration::kHeader, layout::Decoration::kFooter});
      // Once inside a header or footer, all levels below count as running text. The content box is
      // passed on unchanged, since margins are measured against the whole page.
      ReadInto(*child, content, is_running || runs, page);
    }
  }
}

}  // namespace

// The type of the root is not looked at, only its children are read. Its box serves as the content
// box.
LrPage ReadLayoutStructure(const Element& root) {
  LrPage page;
  ReadInto(root, root.GetBBox().ToFloatRect(), /*is_running=*/false, page);
  return page;
}

}  // namespace editors
