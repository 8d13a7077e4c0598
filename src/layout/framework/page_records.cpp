/*
 * Keeps running records that carry text styles, contents levels and alternative text from page to
 * page. Searches return the first match, or else null or -1.
 */
#include "layout/framework/page_records.h"

namespace layout {
namespace {

template <class Item, class Test>
int IndexWhere(const std::vector<Item>& items, Test test) {
  const auto found = std::ranges::find_if(items, test);
  return found == items.end() ? -1 : static_cast<int>(found - items.begin());
}

}  // namespace

void JXQDFLR_CrossPageText::Merge(const JXQDFLR_CrossPageText& other) {
  constexpr double kMostOfTheText = 0.7;
  // Lengths 2 and 8 give a limit of 7, so the 8 characters set size and weight. With 6 and 4
  // neither side passes it, and the larger values win.
  const auto most = static_cast<size_t>(base::RoundToInt((text.size() + other.text.size()) * kMostOfTheText));
  if (other.text.size() > most) {
    size = other.size;
    weight = other.weight;
  } else if (text.size() <= most) {
    size = std::max(size, other.size);
    weight = std::max(weight, other.weight);
  }
  box.Union(other.box);
  // Must come last, since the lengths above are those before joining.
  text += other.text;
}

JXQDFLR_CrossPageRecord* JXQDFLR_CrossPageHistory::FindPage(int page_index) {
  const auto found = std::ranges::find(records, page_index, &JXQDFLR_CrossPageRecord::page_index);
  return found == records.end() ? nullptr : &*found;
}

void CJXQDFLR_TocPageRecord::AddLevelEntry(int level, float start, float height, const CJXQDFLR_Rect& box) {
  CJXQDFLR_TocLevelStat& stat = levels[level];
  // Running means: after two entries of mean height 11, a third of 17 gives (2 * 11 + 17) / 3 =
  // 13.
  const float known = static_cast<float>(stat.count++), all = known + 1;
  stat.start = (known * stat.start + start) / all;
  stat.height = (known * stat.height + height) / all;
  last_box = box;
}

int JXQDFLR_AltTextPage::FindLine(std::u16string_view name) const {
  return IndexWhere(lines, [&](const JXQDFLR_AltTextLine& line) { return line.name == name; });
}

int JXQDFLR_AltTextStore::FindPage(int page_index) const {
  return IndexWhere(pages, [&](const JXQDFLR_AltTextPage& page) { return page.page_index == page_index; });
}

}  // namespace layout
