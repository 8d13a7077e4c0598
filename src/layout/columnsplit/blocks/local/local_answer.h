#pragma once

// What is there at one place of a block: the bars of a bar code, a formula, text that reads on across a gap?
// Gap filters ask such questions again and again for neighbouring places, so a block remembers which ranges
// were judged, and how.

#include <algorithm>
#include <optional>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/basics/range_queries.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

enum class LocalQuestion : uint8_t {
  kBarCode,
  kIconBesideText,
  kTextReadsOn,
  kFormula,
  kHighlight,
  kSharedBaselines,
  kInlineFigure,
  kFiguresRunOn,
};

// A test may judge more than it was asked about, such as a whole formula. An answer with a null range is not
// kept.
struct LocalAnswer {
  CJXQDFLR_FloatRange tested;
  bool found = false;
};

struct Highlight {
  CJXQDFLR_Rect box;
  Argb color;
};

class LocalAnswers {
 public:
  // Holds for any range inside one that was judged. Ranges that merely touch answer nothing for each other.
  std::optional<bool> Find(LocalQuestion question, const CJXQDFLR_FloatRange& range) const {
    std::optional<bool> answer;
    for (const Entry& entry : entries_) {
      if (entry.question != question || !entry.answer.tested.Contains(range)) continue;
      if (entry.answer.found) return true;
      answer = false;
    }
    return answer;
  }
  void Keep(LocalQuestion question, const LocalAnswer& answer) {
    if (answer.tested.IsValid()) entries_.push_back({question, answer});
  }

  // Joins the answers for two blocks that become one. Bars and icons stay what they are; all else may look
  // different now.
  void Unite(const LocalAnswers& other) {
    entries_.insert(entries_.end(), other.entries_.begin(), other.entries_.end());
    std::erase_if(entries_, [](const Entry& entry) {
      return entry.question != LocalQuestion::kBarCode && entry.question != LocalQuestion::kIconBesideText;
    });
    icons.AddAll(other.icons);
    highlights.clear();
  }

  // ---- What was found on the way, across the block's axis

  CJXQDFLR_RangeList icons;
  std::vector<Highlight> highlights;

  // Joins it with all that it meets.
  void AddHighlight(Highlight added) {
    const auto meets = [&](const Highlight& other) {
      return other.box.HasArea() && other.box.Intersects(added.box);
    };
    for (auto found = std::ranges::find_if(highlights, meets); found != highlights.end();
         found = std::ranges::find_if(highlights, meets)) {
      added.box.Union(found->box);
      added.color |= found->color;
      highlights.erase(found);
    }
    highlights.push_back(added);
  }

 private:
  struct Entry {
    LocalQuestion question;
    LocalAnswer answer;
  };

  template <class Block, class Test>
  friend bool AskAt(Block& block, LocalQuestion question, const CJXQDFLR_FloatRange& range, Test test);

  std::vector<Entry> entries_;
  uint8_t in_progress_ = 0;  // a bit for each question
};

// Runs `test(range)`, which gives a LocalAnswer, unless the block has the answer. It has nothing to say about
// what lies beside it. A question asked in a circle answers no.
template <class Block, class Test>
bool AskAt(Block& block, LocalQuestion question, const CJXQDFLR_FloatRange& range, Test test) {
  if (!RangesOverlap(block.cross_extent, range, Touching::DoesNotCount)) return false;
  if (const std::optional<bool> known = block.local_answers.Find(question, range)) return *known;
  const auto bit = static_cast<uint8_t>(1 << static_cast<int>(question));
  if (block.local_answers.in_progress_ & bit) return false;
  block.local_answers.in_progress_ |= bit;
  const LocalAnswer answer = test(range);
  block.local_answers.in_progress_ &= ~bit;
  block.local_answers.Keep(question, answer);
  return answer.found;
}

}  // namespace layout::ColumnSplit
