/*
 * Gives outline levels to the lines that bookmarks and entries of a printed table of contents lead
 * to. Page numbers are settled first, as that changes which entries belong to this page; those
 * entries are then gathered under the outline's lock and matched to lines one by one. Lines that
 * look like part of a running paragraph are passed over, and where several entries claim a line,
 * level and score decide.
 */
#include "layout/processors/navigation/outlines_processor.h"

#include <algorithm>
#include <cmath>

#include "layout/elements/element_access.h"
#include "layout/elements/text/line_parts.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/processors/navigation/printed_page_offset.h"

namespace layout {
namespace {

// Whether plain text goes on from a full line in the next one, close below.
bool GoesOn(const CJXQDFLR_StructureElement& line, const CJXQDFLR_StructureElement& next) {
  constexpr float kSameSize = 0.5f;  // points
  constexpr float kClose = 0.8f;     // of the line's height
  constexpr float kRagged = 0.12f;   // of the section's width
  constexpr int kBold = 600;
  const std::span<const LinePart> parts = LineParts(line), below = LineParts(next);
  // A bullet or an emphasised word may begin the line, and a formula end it.
  const auto is_like_below = [&](const LinePart& part) {
    return part.weight < kBold && part.font == below.front().font &&
           std::fabs(part.size - below.front().size) <= kSameSize;
  };
  // A line that ends in bold is not plain text, so it is not taken to go on.
  if (parts.empty() || below.empty() || parts.back().weight >= kBold ||
      std::ranges::none_of(parts, is_like_below)) {
    return false;
  }
  const ReadingFrame frame(line.GetOrientation());
  const CJXQDFLR_Rect box = BoxOf(line), section = BoxOf(*line.GetOwner());
  return frame.Inset(box, section, kLineEnd) < kRagged * frame.Along(section).Length() &&
         frame.GapAcross(box, BoxOf(next)) < kClose * frame.Across(box).Length();
}

// Whether a bookmark leads to a line of a paragraph. Of a heading in two lines the title has the words at the
// end of each, whatever signs differ.
bool IsOfParagraph(const CJXQDFLR_StructureElement& line, std::u16string_view title) {
  constexpr size_t kLastLetters = 6;
  if (!line.GetOwner()) return false;
  const StructureSpan lines = Children(*line.GetOwner());
  const auto place = std::ranges::find(lines, &line);
  if (place == lines.end()) return false;
  if (!(place + 1 != lines.end() && GoesOn(line, **(place + 1))) &&
      !(place != lines.begin() && GoesOn(**(place - 1), line))) {
    return false;
  }
  // Of a line with fewer than six letters the whole text is looked for. An empty text is found in
  // every title, so such a line is not taken for a paragraph.
  std::u16string text(TextOf(line));
  LowerCaseWithoutSpaces(text);
  return title.find(text.substr(text.size() - std::min(text.size(), kLastLetters))) == title.npos;
}

}  // namespace

Status CJXQDFLR_OutlinesProcessor::Run(IJXQDFLR_CallBack* callback) {
  const DocumentMemory* memory = context().options.memory;
  if (!context().result_root || !memory) return kFinished;
  return RunStages(state_->cursor,
                   {[&] { CorrectPrintedPages(context()); },
                    [&] {
                      CollectPageEntries();
                      // Without entries the lookup over the page's lines is not built.
                      return state_->page_outlines.empty() ? kSkipRest : kDone;
                    },
                    [&] { state_->targets.emplace(context()); },
                    [&] {
                      return ForEachItem(
                          state_->cursor, state_->page_outlines,
                          [&](const CJXQDFLR_OutlineEntry& entry) { AssignOutlineEntry(entry); });
                    }},
                   callback);
}

void CJXQDFLR_OutlinesProcessor::CollectPageEntries() {
  const auto outline = context().options.memory->outline;
  const int page = context().GetPageIndex();
  if (!outline || page < 0) return;
  const std::scoped_lock lock(outline->mutex);
  std::ranges::copy_if(outline->entries, std::back_inserter(state_->page_outlines),
                       [page](const auto& entry) { return entry.destination.MayBeOnPage(page); });
}

void CJXQDFLR_OutlinesProcessor::AssignOutlineEntry(const CJXQDFLR_OutlineEntry& entry) {
  if (entry.level <= 0) return;
  const TitleMatch match = state_->targets->Find(entry.destination, entry.title);
  for (CJXQDFLR_StructureElement* line : match.blocks) {
    if (IsOfParagraph(*line, entry.title)) continue;
    const int level = line->GetOutlineLevel();
    // The lower number wins: a line at level 2 can rise to 1, but not the other way round.
    if (level > 0 && entry.level > level) continue;  // a chapter may begin with its first section
    const auto known = state_->scores.find(line);
    // Of two entries with equal scores the later one still gets through.
    if (known != state_->scores.end() && known->second > match.score) continue;

    line->SetOutlineLevel(entry.level);
    // Links and titles pile up, while level and flag are those of the last entry that got here.
    line->AppendOutlineLink({static_cast<int>(entry.object_number), entry.name});
    line->AppendOutlineTitle(entry.title);
    line->marks.outline_flag = entry.destination.from_contents;
    if (entry.destination.from_contents) state_->scores[line] = match.score;
  }
}

}  // namespace layout
