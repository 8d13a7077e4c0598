/*
 * Lines of a printed table of contents become links, and bookmarks where the contents tell the
 * headings of the document; numbers in headers and footers are collected besides. The work runs in
 * stages that share state_: first the lines of the page are gathered, then linked one at a time,
 * which fills the record of levels. The page numbers are read next, as they depend on that record,
 * and last it is moved into the document memory. The following page compares its indents with it,
 * to find its level in a chapter that goes on.
 */
#include "layout/processors/contents/toc_outlines_processor.h"

#include <mutex>

#include "base/ascii.h"
#include "layout/elements/document_outline.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/notes/link_names.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr float kFirstPages = 0.2f;  // of the document

const TociInfo* InfoOf(const Element* line) { return line ? line->FindAttr(attr::kTociInfo) : nullptr; }
// Printed numbers count from 1 and page indexes from 0, so 5 gives 4. A number of 0 stays at the
// first page.
int PageOf(const TociInfo& info) { return std::max(info.page_number - 1, 0); }

// "12", in digits of any width.
std::optional<int> NumberIn(std::u16string_view text) {
  int value = 0;
  for (const char16_t c : text) {
    const char32_t digit = FullwidthDigitToAscii(c);
    if (!base::IsAsciiDigit(digit)) return std::nullopt;
    value = AppendDigit(value, static_cast<int>(digit - '0'));
  }
  // An empty text is no number, though the loop finds nothing wrong with it.
  return text.empty() ? std::nullopt : std::optional(value);
}

// Cuts at the first two leader dots in a row, or at three equal quotation marks, which can stand
// for a leader too. A single dot stays, as in "1.2 Use".
CJXQ_WideString TrimTitleAtLeader(const CJXQ_WideString& text) {
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i], next = CharAt(text, i + 1);
    const bool is_row_of_quotes = base::InRange(c, U'‘', U'‟') && next == c && CharAt(text, i + 2) == c;
    if (is_row_of_quotes || (IsDotLeaderChar(c) && IsDotLeaderChar(next)))
      return text.Left(static_cast<int>(i));
  }
  return text;
}

// Whether the contents on a page tell the headings of the document. A few rows of a form that end with their
// own numbers look like contents too, but these numbers are mostly higher than that of the last page. So are
// all numbers in the contents of a late chapter that was saved by itself, which has more entries.
bool TellHeadings(const Element& page, int page_count) {
  constexpr size_t kFewEntries = 3;
  const StructureList items = CollectDescendants(page, StructureType::kContentsItem);
  // Four entries are enough by themselves. With fewer, one number within the document decides:
  // three entries for pages 20, 35 and 50 tell nothing in a document of 6 pages.
  return items.size() > kFewEntries || std::ranges::any_of(items, [&](const Element* item) {
           return std::ranges::any_of(Children(*item), [&](const Element* line) {
             const TociInfo* info = InfoOf(line);
             return info && info->page_number <= page_count;
           });
         });
}

// Counts the contents elements above, so an entry directly in the outermost one has depth 1.
int GetContentsDepth(const Element& element) {
  int depth = 0;
  for (const Element* owner = element.GetOwner(); owner; owner = owner->GetOwner())
    depth += owner->Is(StructureType::kContents);
  return depth;
}

// The climb goes on to the root, and the last contents element met is the outermost.
const Element* OutermostContents(const Element& element) {
  const Element* outermost = nullptr;
  for (const Element* owner = element.GetOwner(); owner; owner = owner->GetOwner()) {
    if (owner->Is(StructureType::kContents)) outermost = owner;
  }
  return outermost;
}

struct LinePlace {
  float start, height;
};
// Measured in the direction of the text: for plain horizontal lines, start is the left edge and
// height the vertical extent.
LinePlace PlaceOf(const Element& element) {
  const BlockOrientation orientation = element.GetOrientation().WithDefaults();
  const CJXQDFLR_Rect box = BoxOf(element);
  return {box.Edge(orientation.MapEdge(kLineStart)), orientation.GetBlockRange(box).Length()};
}

}  // namespace

Status CJXQDFLR_TOCOutlinesProcessor::Run(IJXQDFLR_CallBack* callback) {
  // What follows reads the memory without asking again, though single stores in it may still be
  // missing.
  if (!context().result_root || !context().options.memory) return kFinished;
  return RunStages(state_->cursor,
                   {[&] {
                      // Without lines the linking stage has nothing to do, but the page numbers
                      // are collected all the same.
                      if (!MayHoldContents()) return;
                      const StructureSpan lines = PageLines(context());
                      state_->lines.assign(lines.begin(), lines.end());
                      state_->tells_headings = TellHeadings(*context().result_root, PageCount());
                    },
                    [&] { return LinkContentsLines(); }, [&] { CollectPageNumberTexts(); },
                    [&] { StoreContentsPageRecord(); }},
                   callback);
}

int CJXQDFLR_TOCOutlinesProcessor::PageCount() const {
  const CJXQPDF_Document* document = context().page.GetDocument();
  return document ? document->GetPageCount() : 0;
}

// Contents are expected near the front. Page indexes up to 1 pass in documents of 2 or 3 pages, up
// to 2 in those of 4 to 10, and up to a fifth of the count in longer ones, such as 4 of 20.
bool CJXQDFLR_TOCOutlinesProcessor::MayHoldContents() const {
  constexpr int kVeryShort = 4, kShort = 11;
  const DocumentMemory& memory = *context().options.memory;
  const int count = PageCount();
  if (!memory.link_targets || !memory.outline || count <= 1) return false;
  // One page of a very short document, and two of a short one, whatever their share.
  const float pages = static_cast<float>(count);
  const float share = count < kVeryShort ? 1 / pages + kEpsilon
                      : count < kShort   ? 2 / pages + kEpsilon
                                         : kFirstPages;
  // Without the small addition to the share, rounding could shut out the page that lies right on
  // the limit.
  return static_cast<float>(context().GetPageIndex()) <= pages * share;
}

// Handles one line for each call, and the cursor remembers the next, so that the work can be
// interrupted between lines.
StageResult CJXQDFLR_TOCOutlinesProcessor::LinkContentsLines() {
  size_t& next = state_->cursor.item;
  if (next < state_->lines.size()) LinkContentsLine(static_cast<int>(next++));
  return next < state_->lines.size() ? kMore : kDone;
}

void CJXQDFLR_TOCOutlinesProcessor::LinkContentsLine(int index) {
  Element& line = *state_->lines[index];
  Element* item = line.GetOwner();
  if (!item || !item->Is(StructureType::kContentsItem)) return;

  const int page = context().GetPageIndex();
  // Starts as a link without a known page. An entry fills in its page, and a line without one gets
  // a range of possible pages instead.
  CJXQDFLR_DestInfo target{.page_index = -1,
                           .zoom_mode = pdf::ZoomMode::Fit,
                           .from_contents = true,
                           .contents_page = page,
                           .possible_pages = {0, 0}};
  std::string name;
  // The name holds the line that carries the number, not the current one, so all lines of a joined
  // entry arrive at the same name.
  if (const std::optional<ContentsEntry> entry = MatchContentsEntry(index)) {
    target.page_index = entry->page;
    target.title = entry->title;
    target.number_text = entry->number_text;
    target.is_roman = entry->is_roman;
    name = LinkName("TOCI", {page, entry->line, entry->page});
  } else {
    target.title = GetStructureElementText(line);
    target.possible_pages = PossiblePages(index);
    name = LinkName("TOCI", {page, index, target.possible_pages.begin, target.possible_pages.end});
  }
  // The links are attached before the check for a known name, because every line of an entry needs
  // them, also those that add no bookmark.
  line.AppendContentsLink({.name = name});
  line.AppendContentsOutlineLink({.name = name});
  // The lines of one entry share its name, and make one bookmark.
  if (!RememberLink(context(), name, target)) return;

  const int offset = GetLevelOffset(line), level = GetContentsDepth(line) + offset;
  const LinePlace place = PlaceOf(line);
  state_->record.AddLevelEntry(level, place.start, place.height, BoxOf(line));
  // A level set before is kept, so where an item holds several entries, the first one decides.
  int& title_level = item->GetOrCreateAttr(attr::kTitleLevel);
  if (title_level < 0) title_level = level;
  if (!item->HasAttr(attr::kTitleLevelOffset)) item->SetAttr(attr::kTitleLevelOffset, offset);

  CJXQDFLR_OutlineData& outline = *context().options.memory->outline;
  const std::scoped_lock lock(outline.mutex);
  // Once the outline is frozen, contents on later pages add to it even if they would not tell
  // headings by themselves. The title step takes its bookmarks from the same outline, so both use
  // the lock.
  if (!outline.is_frozen && !state_->tells_headings) return;
  outline.is_frozen = true;
  outline.entries.push_back({.level = level,
                             .title = target.title,
                             .destination = target,
                             .name = name,
                             .start = place.start,
                             .height = place.height});
}

// ---- What an entry says

std::optional<ContentsEntry> CJXQDFLR_TOCOutlinesProcessor::MatchContentsEntry(int index) {
  const Element& line = *state_->lines[index];
  // An item is read once, when its first line comes up. Its other lines find the result in the
  // state.
  if (state_->item != line.GetOwner()) ReadItem(*line.GetOwner());
  const TociInfo* info = InfoOf(&line);
  // If the item is read line by line, the stored entry is empty, so a line without info returns
  // nothing and ends up with a range of possible pages.
  if (!state_->reads_line_by_line || !info) return state_->entry;
  return ContentsEntry{info->title, info->page_text, PageOf(*info), false, index};
}

// Decides whether the lines of an item make one entry or one each. An empty entry after this means
// that no number was found for the item as a whole.
void CJXQDFLR_TOCOutlinesProcessor::ReadItem(const Element& item) {
  constexpr float kShorter = 0.75f;
  state_->item = &item;
  state_->entry.reset();
  state_->reads_line_by_line = false;
  const StructureList lines = CollectDescendants(item, StructureType::kLine);
  // Gives the position among the lines of the page, or -1 for a line that is not there.
  const auto place_of = [&](const Element* line) {
    const auto found = std::ranges::find(state_->lines, line);
    return found == state_->lines.end() ? -1 : static_cast<int>(found - state_->lines.begin());
  };
  const TociInfo* last_info = lines.empty() ? nullptr : InfoOf(lines.back());
  if (lines.size() < 2) {
    if (last_info)
      state_->entry = {last_info->title, last_info->page_text, PageOf(*last_info), last_info->flags != 0,
                       place_of(lines[0])};
    return;
  }

  // The lines before the last fill the entry's width, and the last ends with the number.
  const auto length_of = [](const Element* line) {
    return line->GetOrientation().WithDefaults().SelectAxisPair(BoxOf(*line)).Length();
  };
  // If the last line is 200 points long, one of 120 before it falls below 150. It did not need to
  // break there, so the lines are taken as separate entries.
  const float least = kShorter * length_of(lines.back());
  // The text is only needed where the last line has no info. It may then be a bare number that
  // belongs to the lines above.
  const CJXQ_WideString last_text = last_info ? CJXQ_WideString() : GetStructureElementText(*lines.back());
  const std::optional<int> number = last_info ? std::nullopt : NumberIn(last_text);
  state_->reads_line_by_line = last_info
                                   ? std::any_of(lines.begin(), lines.end() - 1,
                                                 [&](const Element* line) { return length_of(line) < least; })
                                   : !number;
  if (state_->reads_line_by_line) return;

  ContentsEntry entry;
  const Element* numbered = nullptr;
  for (const Element* line : lines) {
    const TociInfo* info = InfoOf(line);
    entry.title += info ? info->title : GetStructureElementText(*line);
    // All lines add to the title, but only the first one with info gives the number and the page.
    if (!info || numbered) continue;
    numbered = line;
    entry.number_text = info->page_text;
    entry.page = PageOf(*info);
  }
  // Getting here means that the last line has no info, and such items were only let through if it
  // is a number. So number has a value.
  if (!numbered) {
    numbered = lines.back();
    entry.number_text = last_text;
    entry.page = std::max(*number - 1, 0);
    // The number was joined to the title like any other line. Cutting at the leader takes it off
    // together with the dots.
    entry.title = TrimTitleAtLeader(entry.title);
  }
  entry.line = place_of(numbered);
  // A line unknown to the page could not name the link, so the entry stays empty.
  if (entry.line >= 0) state_->entry = std::move(entry);
}

// A line without a number leads to somewhere between its neighbours.
CJXQDFLR_IntRange CJXQDFLR_TOCOutlinesProcessor::PossiblePages(int index) const {
  constexpr int kMost = 10, kFew = 5;
  const auto info_at = [&](int i) {
    return i >= 0 && i < std::ssize(state_->lines) ? InfoOf(state_->lines[i]) : nullptr;
  };
  const TociInfo *previous = info_at(index - 1), *next = info_at(index + 1);
  // Begins at an index and ends at a printed number, which is the index behind that page. Between
  // entries for 9 and 12 this gives 8 to 12. A missing neighbour is replaced by the start or the
  // end of the document.
  CJXQDFLR_IntRange pages{previous ? PageOf(*previous) : 0,
                          next ? std::max(next->page_number, 1) : PageCount()};
  // A range with both ends known is kept at any width. One that is open on a side is cut if it
  // spans more than 10 pages: after an entry for page 30 of 100 it becomes 29 to 34, and before
  // one for page 40, 35 to 40.
  if (pages.end - pages.begin <= kMost || (previous && next)) return pages;
  if (previous) return {pages.begin, pages.begin + kFew};
  // With no neighbour to go by, a long document gives an empty range.
  return next ? CJXQDFLR_IntRange{pages.end - kFew, pages.end} : CJXQDFLR_IntRange{0, 0};
}

// ---- Levels

// A table of contents that goes on from the last page may do so in the middle of a chapter.
int CJXQDFLR_TOCOutlinesProcessor::GetLevelOffset(const Element& line) const {
  constexpr float kSameStart = 0.2f, kNearStart = 2, kFootOfPage = 0.2f, kSameHeight = 0.3f;
  // The record must come from the page right before this one. It is replaced only after all lines
  // are linked, so it still describes that page here.
  const CJXQDFLR_TocPageRecord* before = context().options.memory->contents.get();
  if (!before || before->page_index < 0 || before->levels.empty() ||
      context().GetPageIndex() != before->page_index + 1) {
    return 0;
  }
  const Element* contents = OutermostContents(line);
  if (!contents) return 0;
  const LinePlace whole = PlaceOf(*contents), place = PlaceOf(line);
  const float first_start = before->levels.begin()->second.start;
  // Contents that start at the same indent as before begin with a top level again, and need no
  // offset. The limit is 2 points, or less for contents under 10 points high.
  if (std::fabs(first_start - whole.start) < std::min(kSameStart * whole.height, kNearStart)) return 0;
  // The earlier contents must have run down to the lowest fifth of their page, or these are not
  // their continuation. On a page 600 points high that is the part below 120.
  CJXQDFLR_Rect foot = before->page_box;
  foot.top = foot.bottom + kFootOfPage * foot.Height();
  if (!foot.Contains(before->last_box)) return 0;

  const auto nearest = std::ranges::min_element(
      before->levels, {}, [&](const auto& level) { return std::fabs(level.second.start - place.start); });
  // The closest level still has to fit: its start less than a line height away, and its height
  // within 30 percent, so 7 to 13 points for a line of 10.
  if (std::fabs(nearest->second.start - place.start) >= place.height ||
      std::fabs(nearest->second.height - place.height) > kSameHeight * place.height) {
    return 0;
  }
  // If the indent belongs to level 2 and the line has depth 1, the offset is 1. It is never
  // negative, so a line cannot rise above its own nesting.
  return std::max(nearest->first - GetContentsDepth(line), 0);
}

// A page without contents leaves the stored record as it is. Its page index then keeps later pages
// from taking it for that of their predecessor.
void CJXQDFLR_TOCOutlinesProcessor::StoreContentsPageRecord() {
  const auto& kept = context().options.memory->contents;
  if (state_->record.levels.empty() || !kept) return;
  state_->record.page_index = context().GetPageIndex();
  state_->record.page_box = context().GetPageRect();
  *kept = std::move(state_->record);
}

// ---- Page numbers in headers and footers

void CJXQDFLR_TOCOutlinesProcessor::CollectPageNumberTexts() {
  const auto& numbers = context().options.memory->page_numbers;
  const int page = context().GetPageIndex();
  if (!numbers) return;
  // The record tells whether this page has linked entries, so this must run before the record is
  // moved away.
  const bool is_contents =
      !state_->record.levels.empty() && static_cast<float>(PageCount()) * kFirstPages >= page;
  // Fixed before the loop, so that on the first page with a number both footer and header can be
  // stored, although the footer already sets first_page.
  const bool is_first = numbers->first_page < 0;
  if (is_contents) {
    // Its own numbers say nothing of the pages behind it.
    numbers->texts.clear();
    numbers->has_repeats = false;
    // The first page goes on even if it holds contents, since its footer and header texts are
    // kept. They are just not added to the collected numbers.
    if (!is_first) return;
  }

  const Element *footer = nullptr, *header = nullptr;
  for (const Element* band : CollectDescendants(*context().result_root, StructureType::kDecoration)) {
    if (HasCode(*band, attr::kDecoration, Decoration::kFooter)) footer = band;
    if (HasCode(*band, attr::kDecoration, Decoration::kHeader)) header = band;
    if (footer && header) break;
  }
  for (const Element* band : {footer, header}) {
    const StructureList lines = band ? CollectDescendants(*band, StructureType::kLine) : StructureList();
    // Only a band of a single line counts, as more text would hide which part is the number.
    if (lines.size() != 1) continue;
    const CJXQ_WideString text = GetStructureElementText(*lines[0]);
    // Digits, Roman numerals and leader characters pass, so "-4-" and "XII" do, but "Page 6" does
    // not.
    const auto may_number = [](char32_t c) {
      return GetCharClass(c) == base::CharClass::Digit || RomanNumeralDigitValue(c) || IsLeaderChar(c);
    };
    if (!AllCharsMatch(text, may_number)) continue;
    if (!is_contents) {
      const CJXQ_ByteString narrow = CJXQ_ByteString::FromUnicode(text);
      // A number seen before is not stored twice. The flag alone tells that the numbers of the
      // document repeat.
      if (std::ranges::find(numbers->texts, narrow) != numbers->texts.end()) {
        numbers->has_repeats = true;
        continue;
      }
      numbers->texts.push_back(narrow);
    }
    if (!is_first) continue;
    numbers->first_page = page;
    (band == footer ? numbers->first_footer : numbers->first_header) = text;
  }
}

}  // namespace layout
