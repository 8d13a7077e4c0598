/*
 * Decides whether a line is isolated by size, a heading over indented text, a row of outline
 * headings or a list of names. All but the size test go through AskOnce, under a kind in the
 * line's `kinds`. The outline test compares the line's phrases with the titles kept in the
 * context, and on success it also joins phrases that belong to one title. It therefore changes the
 * line, and phrases read before and after it may differ.
 */
#include "layout/columnsplit/lines/line_tests.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/kinds/list_lines.h"
#include "layout/elements/document_outline.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/fonts/font_name.h"

namespace layout::ColumnSplit {
namespace {

// The headings that may stand on the page, in lower case and without blanks.
struct HeadingsOfPage {
  // Without a document memory or an outline the list stays empty, and IsOutlineHeaderLine then
  // answers no. The titles are copied under the lock, so later comparisons need none.
  explicit HeadingsOfPage(ColumnContext& context) {
    CJXQDFLR_OutlineData* outline =
        context.job().options.memory ? context.job().options.memory->outline.get() : nullptr;
    if (!outline) return;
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
  }

  std::vector<CJXQ_WideString> titles;
};

// The one heading that has something in common with a phrase; null when there are none or several.
const CJXQ_WideString* FindHeadingOf(const CJXQ_WideString& phrase,
                                     const std::vector<CJXQ_WideString>& titles) {
  // Either text may contain the other, so a heading broken into phrases is still found. With the
  // titles "results" and "resultsanddiscussion", the phrase "results" fits both and gives null; so
  // does a title listed twice. The pointer leads into `titles` and lives no longer than its
  // elements.
  const CJXQ_WideString* found = nullptr;
  if (phrase.IsEmpty()) return found;
  for (const CJXQ_WideString& title : titles) {
    if (phrase.Find(title) < 0 && title.Find(phrase) < 0) continue;
    if (found) return nullptr;
    found = &title;
  }
  return found;
}

bool StartsWithSurname(const ColumnTextLine* line, const CJXQDFLR_FloatRange& span) {
  const CJXQ_WideString text = line ? CollectLineItemsInSpan(*line, span) : CJXQ_WideString();
  return !text.IsEmpty() && IsCommonSurnameChar(text.front());
}

}  // namespace

bool IsFontSizeIsolatedLine(ColumnContext& context, const ColumnTextLine& line) {
  const auto differs_from = [&](const ColumnTextLine* other) {
    return !other || std::fabs(line.font_size - other->font_size) > 2;
  };
  return differs_from(NeighbourLine(context, line, Neighbour::kBefore)) &&
         differs_from(NeighbourLine(context, line, Neighbour::kAfter));
}

// The heading must be at least 1.5 larger than the next line and stand at least its own size, or
// 9, above it. Without a next line the answer is no.
bool IsListHeadingOverIndentedLine(ColumnContext& context, ColumnTextLine& line) {
  return AskOnce(line.kinds, LineKind::kHeadingOverIndent, [&] {
    if (!IsListLine(context, line) || line.has_several_labels) return false;
    const ColumnTextLine* next = NeighbourLine(context, line, Neighbour::kAfter);
    const float size = line.font_size;
    if (!next || size - next->font_size < 1.5f ||
        FloatRangeGapBetween(line.extent, next->extent).Length() < std::max(size, 9.0f)) {
      return false;
    }
    const float indent = std::fabs(line.cross_extent.lo - next->cross_extent.lo);
    return indent >= std::max(0.75f * size, 8.0f) && indent <= std::min(4 * size, 42.0f);
  });
}

bool IsOutlineHeaderLine(ColumnContext& context, ColumnTextLine& line) {
  return AskOnce(line.kinds, LineKind::kOutlineHeaders, [&] {
    // A line clearly higher than its text is refused: at size 10 the limit is 12.
    if (line.extent.Length() > 1.2f * line.font_size) return false;
    const std::vector<CJXQ_WideString>& titles = context.Keep<HeadingsOfPage>().titles;
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context, line);
    // The work is paid for in advance, one unit for each pair of title and phrase: 40 titles and 3
    // phrases cost 120. If the budget refuses, the answer is no.
    if (titles.empty() || phrases.Count() < 2 ||
        !context.job().budget.Spend(std::ssize(titles) * phrases.Count())) {
      return false;
    }

    std::vector<int> joined;
    CJXQ_WideString previous;
    const CJXQ_WideString* previous_title = nullptr;
    for (int i = 0; i < phrases.Count(); ++i) {
      CJXQ_WideString phrase = CollectLineItemsInSpan(line, phrases.At(i));
      LowerCaseWithoutSpaces(phrase);
      const CJXQ_WideString* title = FindHeadingOf(phrase, titles);
      // A single phrase without exactly one heading rules out the whole line, and nothing has been
      // joined by then.
      if (!title) return false;
      // For "annual", "report" and "outlook" with the titles "annualreport" and "outlook", the
      // second phrase continues the first, so gap 0 is noted; the third has another title.
      // `previous` holds only the last phrase, so in a title of three parts the last check looks
      // for the second and third together.
      if (title == previous_title && title->Find(previous + phrase) >= 0) joined.push_back(i - 1);
      previous = std::move(phrase);
      previous_title = title;
    }
    // Joining waits until the loop is over, because the noted gaps are numbered by the phrases as
    // they were.
    JoinLinePhrases(context, line, std::move(joined));
    return true;
  });
}

bool IsSurnameLine(ColumnContext& context, ColumnTextLine& line) {
  return AskOnce(line.kinds, LineKind::kNames, [&] {
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context, line);
    int names = 0, single_chars = 0, long_texts = 0, longest = 0;
    for (const CJXQDFLR_FloatRange& phrase : phrases) {
      const CJXQ_WideString text = CollectLineItemsInSpan(line, phrase);
      // A phrase without text is skipped here but still counts in `count`, which raises the number
      // of names needed.
      if (text.IsEmpty()) continue;
      const int length = text.GetLength();
      names += IsCommonSurnameChar(text.front());
      single_chars += length == 1;
      long_texts += length > 5;
      longest = std::max(longest, length);
    }
    const int count = phrases.Count();
    if (names == 0 || (context.edition() == Edition::Full && long_texts >= std::ceil(0.5f * count)))
      return false;
    // Five phrases with one single character need 4 names, 0.67 * 4 + 0.5 = 3.18 rounded up; five
    // single characters need only 3.
    const float needed = std::ceil(0.67f * (count - single_chars) + 0.5f * single_chars);
    if (names < std::max(needed, 1.0f)) return false;
    if (count > 1) return true;
    return longest <= 4 &&
           (StartsWithSurname(NeighbourLine(context, line, Neighbour::kBefore), line.cross_extent) ||
            StartsWithSurname(NeighbourLine(context, line, Neighbour::kAfter), line.cross_extent));
  });
}

}  // namespace layout::ColumnSplit
