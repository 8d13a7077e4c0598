#include "layout/columnsplit/lines/heading_phrases.h"

#include <mutex>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/document_outline.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/fonts/font_name.h"

namespace layout::ColumnSplit {
namespace {

// The headings that may stand on the page, in lower case and without blanks.
std::vector<CJXQ_WideString> HeadingsOfPage(const ColumnContext& context) {
  std::vector<CJXQ_WideString> titles;
  CJXQDFLR_OutlineData* outline =
      context.job().options.memory ? context.job().options.memory->outline.get() : nullptr;
  if (!outline) return titles;
  const int page = context.job().GetPageIndex();
  const std::lock_guard lock(outline->mutex);
  for (const CJXQDFLR_OutlineEntry& entry : outline->entries) {
    // A bookmark may lead to the page before, where its section begins.
    const CJXQDFLR_DestInfo& to = entry.destination;
    if (!(to.from_contents ? to.MayBeOnPage(page) : to.page_index <= page)) continue;
    CJXQ_WideString title = entry.title;
    LowerCaseWithoutSpaces(title);  // printed contents keep theirs
    if (!title.IsEmpty()) titles.push_back(std::move(title));
  }
  return titles;
}

// The one heading that has something in common with a phrase; null when there are none or several.
const CJXQ_WideString* FindHeadingOf(const CJXQ_WideString& phrase,
                                     const std::vector<CJXQ_WideString>& titles) {
  const CJXQ_WideString* found = nullptr;
  if (phrase.IsEmpty()) return found;
  for (const CJXQ_WideString& title : titles) {
    if (phrase.Find(title) < 0 && title.Find(phrase) < 0) continue;
    if (found) return nullptr;
    found = &title;
  }
  return found;
}

bool MayHoldHeadings(const ColumnTextLine& line) {
  return line.items.size() >= 2 && line.extent.Length() <= 1.2f * line.font_size;
}

// Which of the line's phrases go on in the next one. Nothing when there is a phrase that is no heading.
std::optional<std::vector<int>> FindBrokenHeadings(const ColumnTextLine& line,
                                                   const CJXQDFLR_RangeList& phrases,
                                                   const std::vector<CJXQ_WideString>& titles) {
  std::vector<int> broken;
  CJXQ_WideString previous;
  const CJXQ_WideString* previous_title = nullptr;
  for (int i = 0; i < phrases.Count(); ++i) {
    CJXQ_WideString phrase = CollectLineItemsInSpan(line, phrases.At(i));
    LowerCaseWithoutSpaces(phrase);
    const CJXQ_WideString* title = FindHeadingOf(phrase, titles);
    if (!title) return std::nullopt;
    if (title == previous_title && title->Find(previous + phrase) >= 0) broken.push_back(i - 1);
    previous = std::move(phrase);
    previous_title = title;
  }
  return broken;
}

}  // namespace

void JoinHeadingPhrases(ColumnContext& context) {
  if (std::ranges::none_of(context.lines, MayHoldHeadings)) return;
  const std::vector<CJXQ_WideString> titles = HeadingsOfPage(context);
  if (titles.empty()) return;
  for (ColumnTextLine& line : context.lines) {
    if (!MayHoldHeadings(line)) continue;
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context, line);
    if (phrases.Count() < 2) continue;
    if (!context.job().budget.Spend(std::ssize(titles) * phrases.Count())) return;
    if (std::optional<std::vector<int>> broken = FindBrokenHeadings(line, phrases, titles)) {
      JoinLinePhrases(context, line, std::move(*broken));
      line.kinds.Set(LineKind::kOutlineHeaders, true);
    }
  }
}

}  // namespace layout::ColumnSplit
