/*
 * Decides line by line whether a line belongs to a table of contents, mostly by looking at its
 * neighbours. A page number is the strongest sign and is accepted at once outside form
 * instructions; links, leaders and labels need support from nearby entries, a contents title above
 * or a narrow column at the end. Scans stop at the edges of the current segment and after a few
 * lines, except the search for a title, which may go up to the start of the segment. The functions
 * keep no state between calls; RegionScan gathers its counts for a single scan.
 */
#include "layout/paragraph/contents/entry_lines.h"

#include <functional>

#include "layout/framework/characters/characters.h"
#include "layout/framework/recognize_context.h"
#include "layout/paragraph/lines/line_labels.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;
using Block = CJXQDFLR_TextBlockProcessorState;

// Doesn't check the index, so callers stay within the segment. An index from outside goes through
// StateGetItem, whose null result is tested.
const Line& At(const Block& block, int index) { return *block.lines[index]; }

// The first line from `first` on, step by step, that passes; -1 when the segment or `count` ends before.
template <class Test>
int FindNear(const Block& block, int first, int step, int count, Test test) {
  // std::invoke lets `test` be a lambda or a pointer to a flag of the line, such as
  // &Line::has_leader. A start outside the segment gives -1 at once.
  for (int i = first; count > 0 && block.segment_lines.ContainsValue(i); i += step, --count) {
    if (std::invoke(test, At(block, i))) return i;
  }
  return -1;
}

int FindContentsTitleAbove(const Block& block, int index) {
  return FindNear(block, index - 1, -1, index, &Line::is_contents_title);
}

// Both ends are left out, so it is true when the title stands directly above the line.
template <class Test>
bool AllBetween(const Block& block, int above, int below, Test test) {
  for (int i = above + 1; i < below; ++i) {
    if (!std::invoke(test, At(block, i))) return false;
  }
  return true;
}

// A link that goes on in the next line, further in or at the same place.
bool IsWrappedLink(const Line& line, const Line& next) {
  // With heights of 10 and 14 the mean is 12: the first line must end more than 24 before the edge
  // and the next start more than 18 further in, or both start within half a unit of each other.
  if (!next.has_full_underline || !next.is_link) return false;
  const float height = (line.line_height + next.line_height) / 2;
  return (line.end_indent > 2 * height && next.start_indent - line.start_indent > 1.5f * height) ||
         std::fabs(line.start_indent - next.start_indent) < 0.5f;
}

// ---- The surroundings of a line

// In a long document, contents stand in its first fifth.
bool IsLatePage(const Block& block) {
  // The fifth is rounded up and matters from 356 pages on: 500 pages give a limit of 100, while
  // 200 pages would give 40 and so use 71. Without a document the limit is 71 too.
  constexpr int kLongFrontMatter = 71;  // pages
  const CJXQPDF_Document* document = block.context->page.GetDocument();
  const int pages = document ? document->GetPageCount() : 0;
  return block.context->GetPageIndex() > std::max((pages + 4) / 5, kLongFrontMatter);
}

// Links and numbered lines, as they are found on the way up or down.
class RegionScan {
 public:
  explicit RegionScan(const Block& block) : block_(block), is_late_page_(IsLatePage(block)) {}

  // The order of visits matters: labels are noted only until the first leader, which clears the
  // note for good. Scans up and down can therefore judge the same lines differently.
  void Visit(const Line& line) {
    ++examined_;
    has_leader_ |= IsLeaderLine(block_, line);
    if (line.has_leader) {
      has_any_leader_ = true;
      label_before_leader_ = false;
    } else if (!has_any_leader_) {
      label_before_leader_ |= line.HasLabels();
    }
    const bool is_numbered = HasPageReference(line) || line.HasLabels();
    if (line.is_link && is_numbered) {
      const CJXQDFLR_RangeList& words = line.coarse_ranges;
      const int last = words.GapCount() - 1;
      // A leader or a label is enough; otherwise the last gap must be wide, as before a page
      // number, and must not be the only gap.
      has_entry_ |= line.has_leader || line.HasLabels() ||
                    (last > 0 && words.GapAt(last).Length() > 1.39f * line.line_height);
    }
    links_ += line.is_link;
    // A line counts once, by its number or label or else as a link. On late pages such a link must
    // cover the line, because links within running text are common there.
    entries_ +=
        is_numbered || (line.is_link && (is_late_page_ ? line.link_covers_line : !line.partial_link_line));
  }

  bool HasEntriesBelow() const {
    // A few linked lines with labels but no leader are more likely a list of links: four lines
    // that are all links and all entries are refused, while a fifth line lifts this limit.
    return (examined_ > 4 || links_ != entries_ || !label_before_leader_) && entries_ >= 3 &&
           (has_any_leader_ || has_entry_);
  }
  bool HasEntriesAbove() const { return entries_ >= 3 && (has_leader_ || has_entry_); }

 private:
  const Block& block_;
  const bool is_late_page_;
  int examined_ = 0, links_ = 0, entries_ = 0;
  bool has_leader_ = false, has_any_leader_ = false, has_entry_ = false, label_before_leader_ = false;
};

constexpr int kRegionReach = 7;  // lines

bool HasEntriesBelow(const Block& block, int index) {
  RegionScan scan(block);
  // The line itself is visited too, so up to eight lines count.
  for (int i = index; i <= index + kRegionReach && i < block.segment_lines.end; ++i) scan.Visit(At(block, i));
  return scan.HasEntriesBelow();
}

// Near the end of the segment, a line of quite another level parts the entries above from this line.
bool HasEntriesAbove(const Block& block, int index) {
  constexpr int kMaxLevels = 2, kNear = 4;
  RegionScan scan(block);
  int parted_at = index;
  const int rest = block.segment_lines.end - 1 - index;
  for (int i = index; i >= std::max(block.segment_lines.begin, index - kRegionReach); --i) {
    const Line& line = At(block, i);
    scan.Visit(line);
    const bool counts = line.is_link || HasPageReference(line) || line.HasLabels();
    // Only the first such line is kept, and it must be further away than the end of the segment is
    // below. With one line left below, that means two or more lines up.
    if (counts && parted_at == index && rest < index - i &&
        std::abs(line.indent_level - At(block, index).indent_level) > kMaxLevels) {
      parted_at = i;
    }
  }
  return scan.HasEntriesAbove() && index - parted_at < kNear;
}

// ---- Columns

// What the lines from one to another cover together, with the gaps between letters closed.
CJXQDFLR_RangeList ColumnsOf(const Block& block, int first, int last, float size) {
  constexpr float kLetterGap = 0.35f;  // type sizes
  CJXQDFLR_RangeList columns(At(block, first).ink_ranges.forward);
  for (int i = first; i <= last; ++i) columns.AddAll(At(block, i).ink_ranges);
  // At a type size of 10, gaps under 3.5 are closed, so words become solid and the gaps between
  // columns remain.
  columns.MergeCloserThan(kLetterGap * size);
  return columns;
}

}  // namespace

bool IsEntryLine(const Block& block, int index) {
  constexpr int kLongBlock = 20;  // lines
  const Line* line = block.StateGetItem(index);
  if (!line) return false;
  // Needs no neighbours, so it holds for lines outside the segment as well.
  if (HasPageReference(*line) && !block.is_form_instructions) return true;
  if (line->has_full_underline && line->is_link) {
    const Line* next = block.StateGetItem(index + 1);
    if (next && IsWrappedLink(*line, *next)) return true;
  }
  // Without a link, a leader, an underlined label or columns in the block, the neighbours aren't
  // asked, or any text beside an entry would become one.
  if (!line->is_link && !IsLeaderLine(block, *line) && !(line->has_full_underline && line->HasLabels()) &&
      block.columns.IsEmpty()) {
    return false;
  }
  if (!block.segment_lines.ContainsValue(index)) return false;

  // A block of 21 lines or more looks four lines each way, a shorter one three.
  const int reach = block.StateGetItemCount() > kLongBlock ? 4 : 3;
  const auto is_entry = [&](const Line& near) {
    return (HasPageReference(near) && !block.is_form_instructions) || (near.HasLabels() && near.is_link);
  };
  if (FindNear(block, index + 1, 1, reach, is_entry) >= 0 ||
      FindNear(block, index - 1, -1, reach, is_entry) >= 0)
    return true;
  // Only links may rely on a title, at any distance, and one line in between that is neither a
  // link nor an entry breaks the chain.
  const int title = line->is_link ? FindContentsTitleAbove(block, index) : -1;
  return title >= 0 && AllBetween(block, title, index,
                                  [](const Line& entry) { return entry.is_link || entry.is_contents_entry; });
}

bool IsLooseEntryLine(const Block& block, int index) {
  const Line* line = block.StateGetItem(index);
  if (!line) return false;
  if (HasPageReference(*line) && !block.is_form_instructions) return true;
  if (line->is_link || line->has_leader || !block.segment_lines.ContainsValue(index)) return false;
  // Support is needed on both sides within two lines, and an entry must have both leader and
  // number. Above, the contents title will do instead, so the first entry can pass.
  const auto is_entry = [&](const Line& near) { return IsLeaderLine(block, near) && HasPageReference(near); };
  const auto is_entry_or_title = [&](const Line& near) { return near.is_contents_title || is_entry(near); };
  return FindNear(block, index - 1, -1, 2, is_entry_or_title) >= 0 &&
         FindNear(block, index + 1, 1, 2, is_entry) >= 0;
}

bool IsContentsRegionLine(const Block& block, int index) {
  const Line* line = block.StateGetItem(index);
  if (!line) return false;
  if (IsLeaderLine(block, *line)) return true;
  // A leader has already passed by itself; a link or a number needs its surroundings, and these
  // are read only inside the segment.
  if (!(line->is_link || HasPageReference(*line)) || !block.segment_lines.ContainsValue(index)) return false;
  if (HasEntriesBelow(block, index) || HasEntriesAbove(block, index)) return true;
  const int title = FindContentsTitleAbove(block, index);
  return title >= 0 &&
         AllBetween(block, title, index, [](const Line& entry) { return entry.is_link || entry.has_leader; });
}

bool NarrowLastColumn(const CJXQDFLR_RangeList& columns, float size) {
  if (columns.Count() < 2) return false;
  const float last = columns.Back().Length();
  // The total includes the last column. With two columns and a last one of 40, the total must be
  // at least 92; with three columns, 120. At a type size of 10 the last column must also be
  // narrower than 85.
  const float least_share = columns.Count() == 2 ? 2.3f : static_cast<float>(columns.Count());
  return last < 8.5f * size && columns.TotalLength() >= last * least_share;
}

bool HasTrailingNumberColumn(const Block& block, int index) {
  constexpr int kReach = 3;  // lines
  const Line* line = block.StateGetItem(index);
  if (!line || line->has_leader) return false;
  const float size = line->font_size;
  // The line by itself is tried first. Only links may go on to borrow columns from their
  // neighbours.
  if (NarrowLastColumn(ColumnsOf(block, index, index, size), size)) return true;
  if (!line->is_link) return false;
  // A bullet and its text also form two columns, so such a line must not be judged together with
  // its neighbours.
  const bool is_bulleted = IsDotLeaderChar(line->FirstChar()) && line->HasLabels() &&
                           line->labels.front().code > label_code::kBullet && line->part_ranges.Count() == 2;
  if (is_bulleted || !block.segment_lines.ContainsValue(index)) return false;

  // Both ends are clamped to the segment because ColumnsOf reads every line between them without a
  // check.
  const int last = std::min(block.segment_lines.end - 1, index + kReach);
  const int first = std::max(block.segment_lines.begin, index - kReach);
  return FindNear(block, index + 1, 1, kReach, &Line::has_leader) >= 0 ||
         NarrowLastColumn(ColumnsOf(block, index, last, size), size) ||
         FindNear(block, index - 1, -1, kReach, &Line::has_leader) >= 0 ||
         NarrowLastColumn(ColumnsOf(block, first, index, size), size);
}

}  // namespace layout
