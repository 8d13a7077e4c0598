/*
 * Corrects the pages that a printed table of contents was taken to mean, using what the current
 * page shows. Under the locks of both stores, pointers to the pending destinations are gathered;
 * three rules then compare them with the page's running heads and titles, and a shift that is
 * found moves them together and marks them as corrected. Each call looks at one page, so an
 * undecided entry stays pending for another. The functions at the end compare printed numbers in
 * their various forms and recognise a page of contents by its leaders.
 */
#include "layout/processors/navigation/printed_page_offset.h"

#include <algorithm>
#include <mutex>
#include <optional>

#include "base/ascii.h"
#include "base/text/unicode_classes.h"
#include "layout/elements/document_outline.h"
#include "layout/elements/element_access.h"
#include "layout/elements/page_labels.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/framework/verdicts.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

namespace layout {
namespace {

using Text = std::u16string;

Text PlainTextOf(const CJXQDFLR_StructureElement& line) {
  Text text = GetStructureElementText(line);
  LowerCaseWithoutSpaces(text);
  return text;
}

// What a line of the table of contents says, and the page that it was taken to mean.
struct PrintedEntry {
  Text label, title;
  int page;
  bool is_roman;
};

// Added to page indexes, so it is negative where the targets move towards the front of the file.
struct PageShift {
  int pages;
  bool only_roman = false;  // the front matter has a numbering of its own
};

// What is known of the printed table of contents while one page is looked at.
struct PrintedContents {
  // Keeps pointers into both stores, so the caller must hold their locks for as long as this
  // lives. Either store may be null, but `options.memory` may not.
  PrintedContents(CJXQDFLR_RecognizeContext& context, CJXQDFLR_DestStore* links,
                  CJXQDFLR_OutlineData* outline)
      : context(context), page(context.GetPageIndex()), numbers(context.options.memory->page_numbers.get()) {
    if (links) {
      for (auto& [key, destination] : links->destinations) {
        if (IsPending(destination)) link_targets.push_back(&destination);
      }
    }
    if (outline) {
      for (CJXQDFLR_OutlineEntry& entry : outline->entries) {
        if (IsPending(entry.destination)) outline_targets.push_back(&entry.destination);
      }
    }
    // Only bookmarks count here; links are left out even when there are no bookmarks, and then
    // both numbers stay -1.
    for (const CJXQDFLR_DestInfo* target : outline_targets) {
      if (!HasPages(*target)) continue;
      last_page = std::max(last_page, target->contents_page);
      if (first_target < 0 || target->page_index < first_target) first_target = target->page_index;
    }
  }

  static bool IsPending(const CJXQDFLR_DestInfo& destination) {
    return destination.from_contents && !destination.is_corrected;
  }
  static bool HasPages(const CJXQDFLR_DestInfo& target) {
    return target.contents_page >= 0 && target.page_index >= 0;
  }

  bool GoesOnHere() {
    if (!goes_on_here_) goes_on_here_ = IsContentsLikePage(PageLines(context));
    return *goes_on_here_;
  }
  // The first target follows the contents at once, as it should, or nothing can be said.
  bool LooksRight() const {
    // With the contents ending on page 1, a first target on page 2 looks right and one on page 4
    // does not. Contents that end on page 0 accept any later page.
    return first_target < 0 || (last_page == 0 && first_target > 0) || first_target == last_page + 1;
  }

  // Of the bookmarks made from it; where none passes, of its links.
  template <class Test>
  std::vector<PrintedEntry> EntriesWhere(Test test) const {
    std::vector<PrintedEntry> entries;
    for (const auto* targets : {&outline_targets, &link_targets}) {
      for (const CJXQDFLR_DestInfo* target : *targets) {
        if (!test(*target)) continue;
        // The title takes the form that PlainTextOf gives a line, so the two can be compared for
        // equality. The label keeps its case, which TextMatchesLabel allows for.
        Text title = target->title, label = target->number_text;
        LowerCaseWithoutSpaces(title);
        RemoveSpaces(label);
        entries.push_back({std::move(label), std::move(title), target->page_index, target->is_roman});
      }
      if (!entries.empty()) break;
    }
    return entries;
  }

  void Move(const PageShift& shift) {
    for (const auto* targets : {&link_targets, &outline_targets}) {
      for (CJXQDFLR_DestInfo* target : *targets) {
        // Arabic entries stay pending, so that another page can still settle them.
        if (shift.only_roman && !target->is_roman) continue;
        if (target->page_index >= 0) target->page_index += shift.pages;
        if (target->possible_pages.HasLength()) {
          target->possible_pages.begin += shift.pages;
          target->possible_pages.end += shift.pages;
        }
        // Set even where there was no page to move; the target is then no longer pending and is
        // not gathered again.
        target->is_corrected = true;
      }
    }
  }

  CJXQDFLR_RecognizeContext& context;
  const int page;  // the one that is looked at
  const CJXQDFLR_PageNumberTexts* const numbers;
  std::vector<CJXQDFLR_DestInfo*> link_targets, outline_targets;
  int last_page = -1;     // of the table of contents
  int first_target = -1;  // of its entries

 private:
  std::optional<bool> goes_on_here_;
};

template <class Entries, class Member>
size_t LongestText(const Entries& entries, Member text) {
  size_t longest = 0;
  for (const PrintedEntry& entry : entries) longest = std::max(longest, (entry.*text).size());
  return longest;
}

// ---- Header and footer

// A page number between two running titles. Null unless the line has just three parts.
CJXQDFLR_Rect MiddlePart(const CJXQDFLR_StructureElement& band, const CJXQDFLR_Rect& page) {
  constexpr float kHighestLine = 15, kFullWidth = 0.9f, kPartGap = 8,
                  kMargin = 1;  // points; the second is a share
  constexpr float kMiddle = 0.2f;
  const CJXQDFLR_Rect box = BoxOf(band);
  // On a page 600 points wide the band must be wider than 540 and lower than 15 points.
  if (!(box.Height() < kHighestLine) || !(box.Width() > kFullWidth * page.Width())) return {};
  CJXQDFLR_RangeList parts = ProjectBoxes(GetContentElementsDeep(band), Axis::X);
  parts.MergeCloserThan(kPartGap);
  const CJXQDFLR_FloatRange middle = parts.At(1), centre = box.Horizontal().Subrange(0.5f + kMiddle / 2);
  if (parts.Count() != 3 || !middle.HasLength() || !centre.Contains(middle)) return {};
  return {middle.lo - kMargin, middle.hi + kMargin, box.bottom, box.top};
}

struct RunningHeads {
  explicit RunningHeads(const CJXQDFLR_RecognizeContext& context) : page(BoxOf(*context.result_root)) {
    // Until both kinds are found, a later footer replaces an earlier one, and likewise a later
    // header.
    for (const CJXQDFLR_StructureElement* band :
         CollectDescendants(*context.result_root, StructureType::kDecoration)) {
      if (HasCode(*band, attr::kDecoration, Decoration::kFooter)) footer = band;
      if (HasCode(*band, attr::kDecoration, Decoration::kHeader)) header = band;
      if (footer && header) break;
    }
  }

  // Of each that is a single line, the footer first.
  std::vector<Text> Texts(bool only_middle) const {
    std::vector<Text> texts;
    for (const CJXQDFLR_StructureElement* band : {footer, header}) {
      if (!band) continue;
      const StructureList lines = CollectDescendants(*band, StructureType::kLine);
      if (lines.size() != 1) continue;
      // Where no middle part is found the box is empty, as in a call without `only_middle`, and
      // both read the line alike.
      texts.push_back(
          GetStructureElementText(*lines[0], only_middle ? MiddlePart(*band, page) : CJXQDFLR_Rect{}));
      RemoveSpaces(texts.back());
    }
    return texts;
  }

  CJXQDFLR_Rect page;
  const CJXQDFLR_StructureElement *footer = nullptr, *header = nullptr;
};

// What stands on several pages alike numbers none of them.
bool IsKnownFromOtherPages(const PrintedContents& contents, const std::vector<Text>& texts) {
  // One known text is enough to make the callers drop both.
  return contents.numbers && std::ranges::any_of(texts, [&](const Text& text) {
           return std::ranges::find(contents.numbers->texts, CJXQ_ByteString::FromUnicode(text)) !=
                  contents.numbers->texts.end();
         });
}

// "3/10"
bool IsPageOfPages(std::u16string_view text, int page, int count) {
  const std::string expected = std::to_string(page) + "/" + std::to_string(count);
  return std::ranges::equal(text, expected);
}

// ---- Titles

// Whether a line of the page, or the text with which it begins, is one of the titles. `matches` gets the
// texts.
template <class Matches>
auto FindTitle(CJXQDFLR_RecognizeContext& context, size_t longest, Matches matches)
    -> decltype(matches(Text(), true)) {
  Text beginning;
  for (const CJXQDFLR_StructureElement* line : PageLines(context)) {
    if (line->IsLeaf() || HasAncestorOfType(*line, StructureType::kDecoration)) continue;
    const Text text = PlainTextOf(*line);
    // A title may be broken over several lines, so whole lines are joined until they reach the
    // length of the longest title: 12 and 8 letters make up a title of 20.
    if (beginning.size() < longest) beginning += text;
    if (const auto found = matches(text, true)) return found;
  }
  // Tried last, so a single line that is a title wins over the joined beginning.
  return matches(beginning, false);
}

// ---- The three ways in which a page tells

// Its printed number is found among those of the table of contents.
std::optional<PageShift> CorrectByRunningNumbers(PrintedContents& contents) {
  const int page = contents.page, after_contents = page - contents.last_page;
  // Right after the contents, a page that is itself full of leaders is taken for more of the
  // contents, not for the text that they list.
  if (contents.LooksRight() || (after_contents == 1 && contents.GoesOnHere())) return {};

  // Roman numbers that come later than the Arabic ones number another part.
  const auto first_roman = std::ranges::find_if(
      contents.outline_targets,
      [](const CJXQDFLR_DestInfo* target) { return PrintedContents::HasPages(*target) && target->is_roman; });
  // True for an entry iii on page 2 followed by an entry 1 on page 0. Without a Roman entry the
  // range is empty, so `*first_roman` is not read.
  const bool starts_anew =
      std::any_of(first_roman, contents.outline_targets.end(), [&](const CJXQDFLR_DestInfo* target) {
        return PrintedContents::HasPages(*target) && !target->is_roman &&
               target->page_index < (*first_roman)->page_index;
      });

  // An entry put on this very page can yield a shift of 0, which moves nothing but still marks the
  // targets as corrected.
  const std::vector<PrintedEntry> entries = contents.EntriesWhere([&](const CJXQDFLR_DestInfo& target) {
    return PrintedContents::HasPages(target) &&
           (target.page_index < page || (target.page_index == page && (starts_anew || after_contents >= 2)));
  });
  if (LongestText(entries, &PrintedEntry::label) == 0) return {};
  if (contents.numbers && contents.numbers->has_repeats) return {};

  const std::vector<Text> texts = RunningHeads(contents.context).Texts(true);
  if (IsKnownFromOtherPages(contents, texts)) return {};
  const int count = contents.context.page.GetDocument()->GetPageCount();
  for (const Text& text : texts) {
    for (const PrintedEntry& entry : entries) {
      // Of 12 pages with the contents ending on page 1, the entry on page 2 fits "3/12" and, with
      // the pages up to the end of the contents left out of the count, "3/10".
      if (TextMatchesLabel(text, entry.label) || IsPageOfPages(text, entry.page + 1, count) ||
          IsPageOfPages(text, entry.page + 1, count - contents.last_page - 1)) {
        // If this is page 4 and shows the label of an entry on page 1, the shift is 3.
        return PageShift{page - entry.page, starts_anew && entry.is_roman};
      }
    }
  }
  return {};
}

// It begins with a title of the table of contents, and follows it.
std::optional<PageShift> CorrectByTitles(PrintedContents& contents) {
  // Unlike `contents.last_page` this takes in the links too, so contents known by links alone can
  // be used.
  int last_page = -1;
  for (const auto* targets : {&contents.link_targets, &contents.outline_targets}) {
    for (const CJXQDFLR_DestInfo* target : *targets) last_page = std::max(last_page, target->contents_page);
  }
  const int page = contents.page, after_contents = page - last_page;
  // Contents that end on page 0 are not handled here.
  if (last_page < 1 || after_contents < 1 || (after_contents == 1 && contents.GoesOnHere())) return {};
  if (after_contents > 1) {
    // As long as no page has had a number, the text may begin a little later.
    constexpr int kLatest = 3;
    // With the contents ending on page 1, pages 3 and 4 are still tried, but only if they have a
    // header or footer.
    if (after_contents > kLatest || !contents.numbers || !contents.numbers->texts.empty()) return {};
    const RunningHeads heads(contents.context);
    if (!heads.footer && !heads.header) return {};
  }

  // Entries beyond this page are left out, so this rule does not move anything towards the front.
  std::vector<PrintedEntry> entries = contents.EntriesWhere([page](const CJXQDFLR_DestInfo& target) {
    return 0 <= target.page_index && target.page_index <= page;
  });
  std::ranges::stable_sort(entries, {}, &PrintedEntry::page);
  const size_t longest = LongestText(entries, &PrintedEntry::title);
  if (longest == 0) return {};
  return FindTitle(
      contents.context, longest, [&](const Text& text, bool is_line) -> std::optional<PageShift> {
        const auto has_text = [&](const PrintedEntry& entry) { return entry.title == text; };
        // An empty text would equal the title of an entry that has none.
        if (text.empty()) return {};
        // Of a title that comes again and again, the last one before this page is meant.
        const auto last = std::find_if(entries.rbegin(), entries.rend(), has_text);
        if (last == entries.rend()) return {};
        // With "notes" on pages 3 and 7 and this page being 9, a line gives 9 - 7 = 2, but the
        // joined beginning gives 9 - 3 = 6.
        return PageShift{page - (is_line ? last->page : std::ranges::find_if(entries, has_text)->page)};
      });
}

// Its number and a title agree that the file begins in the middle of the book: the targets move forward.
std::optional<PageShift> CorrectByPageNumberHint(PrintedContents& contents) {
  const int page = contents.page;
  if (contents.LooksRight() || page != contents.last_page + 1 || contents.GoesOnHere()) return {};

  std::vector<PrintedEntry> entries = contents.EntriesWhere([page](const CJXQDFLR_DestInfo& target) {
    return PrintedContents::HasPages(target) && target.page_index >= page;
  });
  if (LongestText(entries, &PrintedEntry::label) == 0) return {};
  // The label check has made sure that there is an entry. With the first one on page 11 and this
  // page being 2, `ahead` is 9.
  const int first = std::ranges::min_element(entries, {}, &PrintedEntry::page)->page, ahead = first - page;
  if (ahead == 0) return {};
  KeepIf(entries, [first](const PrintedEntry& entry) { return entry.page == first; });

  // One target that would land before page 0 stops the whole move. One that has neither a page nor
  // possible pages does not matter.
  const auto stays_in_file = [ahead](const CJXQDFLR_DestInfo* target) {
    return target->page_index >= 0
               ? target->page_index >= ahead
               : !target->possible_pages.HasLength() || target->possible_pages.begin >= ahead;
  };
  if (!std::ranges::all_of(contents.link_targets, stays_in_file) ||
      !std::ranges::all_of(contents.outline_targets, stays_in_file)) {
    return {};
  }

  if (!contents.numbers || contents.numbers->has_repeats) return {};
  // An unusable number is -1 here and cannot equal `ahead`, which is above 0.
  const std::array<int, 2> offsets = PageNumberHintOffsets(*contents.numbers);
  if (std::ranges::find(offsets, ahead) == offsets.end()) return {};
  const std::vector<Text> texts = RunningHeads(contents.context).Texts(false);
  if (IsKnownFromOtherPages(contents, texts)) return {};
  const int count = contents.context.page.GetDocument()->GetPageCount();
  const bool has_number = std::ranges::any_of(texts, [&](const Text& text) {
    return IsPageOfPages(text, page + 1, count) ||
           std::ranges::any_of(
               entries, [&](const PrintedEntry& entry) { return TextMatchesLabel(text, entry.label); });
  });
  if (!has_number) return {};

  // The number alone is not enough; an entry of that first page must also have its title here.
  const bool has_title =
      FindTitle(contents.context, LongestText(entries, &PrintedEntry::title), [&](const Text& text, bool) {
        return !text.empty() && std::ranges::find(entries, text, &PrintedEntry::title) != entries.end();
      });
  return has_title ? std::optional(PageShift{-ahead}) : std::nullopt;
}

// The rules take the contents as not const, since they share the remembered answer of GoesOnHere.
constexpr Rule<std::optional<PageShift>(PrintedContents&)> kWaysToTell[] = {
    {"the page's number stands in the contents", CorrectByRunningNumbers},
    {"the page begins with a title of the contents", CorrectByTitles},
    {"the file begins in the middle of the book", CorrectByPageNumberHint},
};

}  // namespace

void CorrectPrintedPages(CJXQDFLR_RecognizeContext& context) {
  const DocumentMemory* memory = context.options.memory;
  if (!memory || !context.result_root || context.GetPageIndex() < 1) return;
  if (memory->page_labels) {
    // Released before the other two locks are taken.
    const std::scoped_lock lock(memory->page_labels->mutex);
    if (memory->page_labels->has_custom_labels) return;
  }

  // One after the other, and always in this order.
  std::unique_lock<std::mutex> links_lock, outline_lock;
  if (memory->link_targets) links_lock = std::unique_lock(memory->link_targets->mutex);
  if (memory->outline) outline_lock = std::unique_lock(memory->outline->mutex);
  PrintedContents contents(context, memory->link_targets.get(), memory->outline.get());
  if (contents.link_targets.empty() && contents.outline_targets.empty()) return;
  if (const auto shift = FirstAnswer(context, kWaysToTell, contents)) contents.Move(*shift);
}

bool IsContentsLikePage(StructureSpan page_lines) {
  constexpr int kFewestLines = 4, kManyInARow = 5, kFewestDots = 5;
  constexpr float kMaxLines = 0.75f;
  const auto has_leader = [](const Text& text) {
    int dots = 0;
    for (const char16_t c : text) {
      // Counts dots, not characters: two signs of three dots make 6 and are enough. Spaces are
      // gone by now, so spread leaders form one run too.
      const int more = c == u'\u2025' ? 2 : c == u'\u2026' || c == u'\u2505' ? 3 : c == u'\u2509' ? 4 : 1;
      dots = IsDotLeaderChar(c) ? dots + more : 0;
      if (dots >= kFewestDots) return true;
    }
    return false;
  };

  int lines = 0, leaders = 0, in_a_row = 0, most_in_a_row = 0;
  for (const CJXQDFLR_StructureElement* line : page_lines) {
    if (HasAncestorOfType(*line, StructureType::kDecoration) ||
        HasAncestorOfType(*line, StructureType::kTable)) {
      continue;
    }
    const bool is_leader = has_leader(PlainTextOf(*line));
    ++lines;
    leaders += is_leader;
    in_a_row = is_leader ? in_a_row + 1 : 0;
    most_in_a_row = std::max(most_in_a_row, in_a_row);
  }
  // Three leaders in four lines are enough, and so are five in a row on a page with much other
  // text.
  return lines >= kFewestLines && (leaders >= kMaxLines * lines || most_in_a_row >= kManyInARow);
}

// Takes "-12-" as "12". Gives an empty run for "1-2", whose second digit does not follow the first
// at once, and for a mix of digits and letters such as "2v".
PageNumberRun ExtractPageNumberRun(std::u16string_view text) {
  PageNumberRun run;
  size_t end = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (IsLeaderChar(text[i])) continue;
    const bool is_decimal = IsUnicodeDigit(text[i]);
    const bool goes_on = run.text.empty() || (i == end && is_decimal == run.is_decimal);
    if (!goes_on || (!is_decimal && !RomanNumeralDigitValue(text[i]))) return {};
    run.text += text[i];
    run.is_decimal = is_decimal;
    end = i + 1;
  }
  return run;
}

bool EqualsIgnoringDigitWidth(std::u16string_view a, std::u16string_view b) {
  return !a.empty() && std::ranges::equal(a, b, [](char16_t x, char16_t y) {
    return x == y ||
           (IsUnicodeDigit(x) && IsUnicodeDigit(y) && FullwidthDigitToAscii(x) == FullwidthDigitToAscii(y));
  });
}

bool PageNumberPartEquals(std::u16string_view text, std::u16string_view number) {
  // Without the first check an empty label would match a text that holds no number, as both would
  // be empty.
  return !number.empty() && ExtractPageNumberRun(text).text == number;
}

bool TextMatchesLabel(std::u16string_view text, std::u16string_view label) {
  if (text == label || EqualsIgnoringDigitWidth(text, label) || PageNumberPartEquals(text, label))
    return true;
  const auto same_letter = [](char16_t a, char16_t b) {
    return base::ToAsciiLower(a) == base::ToAsciiLower(b);
  };
  if (std::ranges::equal(text, label, same_letter)) return true;
  const std::optional<int> value = ParseRomanNumeral(text);
  // Without the test of `value`, two texts that are not Roman numbers would both be empty and
  // count as equal.
  return value && value == ParseRomanNumeral(label);
}

std::array<int, 2> PageNumberHintOffsets(const CJXQDFLR_PageNumberTexts& hint) {
  const auto offset_of = [&](std::u16string_view text) {
    const PageNumberRun run = ExtractPageNumberRun(text);
    int number = run.is_decimal ? 0 : ParseRomanNumeral(run.text).value_or(0);
    if (run.is_decimal) {
      for (const char16_t c : run.text) {
        const char32_t digit = FullwidthDigitToAscii(c);
        if (!base::IsAsciiDigit(digit)) return -1;
        number = AppendDigit(number, static_cast<int>(digit - '0'));
      }
    }
    // A 12 printed on page 2 gives 12 - 1 - 2 = 9 pages missing before the file. A text without a
    // number counts as 0 and so gives -1.
    const int offset = number - 1 - hint.first_page;
    return hint.first_page >= 0 && offset > 0 ? offset : -1;
  };
  return {offset_of(hint.first_footer), offset_of(hint.first_header)};
}

}  // namespace layout
