/*
 * Cuts the texts in the leaf sections below a region into one element per word, and later joins
 * them again. SplitTextElements goes down the section tree and records for each section what it
 * cut. RestoreTextElements reads the cut from the context's split result, leaves the texts it runs
 * through in words and undoes the rest from the records. So the result must be settled between the
 * two calls.
 */
#include "layout/columnsplit/cuts/word_pieces.h"

#include <algorithm>
#include <deque>
#include <unordered_map>
#include <unordered_set>

#include "layout/columnsplit/context/column_context.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/input/text_element_walker.h"

namespace layout::ColumnSplit {
namespace {

// Where the words of each text begin, but for the first. Regions cut the same texts again and again.
class WordStarts {
 public:
  const std::vector<int>& Of(CJXQDFLR_TextElement& text, PageDirection direction) {
    // The key is an address, and a text keeps it when it is cut or made whole, so the entry also
    // has to match the text's present range and direction.
    Known& known = of_[&text];
    if (known.range != text.GetCharIntRange() || known.direction != direction) {
      known = {text.GetCharIntRange(), direction, Find(text, direction)};
    }
    return known.starts;
  }

 private:
  struct Known {
    CJXQDFLR_IntRange range;
    PageDirection direction = PageDirection::kNone;
    std::vector<int> starts;
  };

  // A word that shows nothing belongs to the one before it.
  static std::vector<int> Find(CJXQDFLR_TextElement& text, PageDirection direction) {
    std::vector<int> starts;
    for (const CJXQDFLR_TextWalkItem& item :
         CreateTextElementWalker(ElementList{&text}, direction).WalkToEnd()) {
      // A word at the very start of the text is left out, since a cut there would leave nothing in
      // the first part.
      if (item.kind == WalkItemKind::kCharRun && item.range.begin > text.GetCharIntRange().begin &&
          item.range.HasLength() && !text.GetRangeBBox(item.range).IsInvalid()) {
        starts.push_back(item.range.begin);
      }
    }
    std::ranges::sort(starts);
    return starts;
  }

  // Only looked up, never walked.
  std::unordered_map<const CJXQDFLR_TextElement*, Known> of_;
};

}  // namespace

void CJXQDFLR_TextEleSplitor::SplitTextElements() {
  std::deque<CJXQDFLR_StructureElement*> sections{&context_.region};
  for (; !sections.empty(); sections.pop_front()) {
    CJXQDFLR_StructureElement& section = *sections.front();
    if (section.IsLeaf()) {
      SplitSection(section);
    } else {
      const StructureSpan children = Children(section);
      sections.insert(sections.end(), children.begin(), children.end());
    }
  }
}

void CJXQDFLR_TextEleSplitor::SplitSection(CJXQDFLR_StructureElement& section) {
  ElementList content(Content(section).begin(), Content(section).end());
  if (content.empty()) return;
  auto& word_starts = section.GetRecognizeContext().PerJob<WordStarts>();
  TextSplitRecord record{&section, {}};
  const PageDirection direction =
      IsContextHorizontal(context_) ? PageDirection::kRight : PageDirection::kDown;
  // New words go into the copy, so this loop runs over the section's own list, which is replaced
  // in one step at the end.
  for (CJXQDFLR_ContentElement* element : Content(section)) {
    CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text || text->GetCharCount() < 2 || !layout::BoxOf(*text).HasArea()) continue;
    const std::vector<int>& words = word_starts.Of(*text, direction);
    if (words.empty()) continue;
    SplitText split{text, {}};
    // Goes from the back, so that each start still lies in what is left of the text. With words at
    // 0, 4 and 9, the first cut takes 9 and on, the next 4 to 9. The last word thus comes first in
    // `others`.
    for (auto start = words.rbegin(); start != words.rend(); ++start) {
      split.others.push_back(&text->SplitOffTail(*start));
    }
    content.insert(content.end(), split.others.begin(), split.others.end());
    record.texts.push_back(std::move(split));
  }
  SortInPaintingOrder(content);
  if (std::ranges::equal(content, Content(section))) return;  // mostly the texts are words already
  StoreChildren(section, std::move(content));
  // Sorting alone may have changed the content. Then there is nothing to join, and no record is
  // needed.
  if (!record.texts.empty()) records_.push_back(std::move(record));
}

void CJXQDFLR_TextEleSplitor::RestoreTextElements() {
  // Boxes are measured before the first change, which makes all of them stale.
  if (const std::optional<ColumnCut>& cut = context_.split_result.cut) {
    for (TextSplitRecord& record : records_) {
      // A text that leaves the record here stays in words.
      std::erase_if(record.texts,
                    [&](const SplitText& split) { return cut->Cuts(context_, *split.text, split.others); });
    }
  }

  for (const TextSplitRecord& record : records_) {
    std::unordered_set<const CJXQDFLR_ContentElement*> joined;
    for (const SplitText& split : record.texts) joined.insert(split.others.begin(), split.others.end());
    ElementList content(Content(*record.section).begin(), Content(*record.section).end());
    std::erase_if(content, [&](CJXQDFLR_ContentElement* word) { return joined.contains(word); });
    StoreChildren(*record.section, std::move(content));

    for (const SplitText& split : record.texts) {
      // The front of `others` was cut off first, so its end is the end of the whole text. It has
      // to be read before the words are retired.
      const CJXQDFLR_ContentElement& last = *split.others.front();
      split.text->SetCharRange({split.text->GetCharIntRange().begin, last.GetCharIntRange().end});
      for (CJXQDFLR_ContentElement* word : split.others) Retire(*word);
    }
  }
  records_.clear();
}

}  // namespace layout::ColumnSplit
