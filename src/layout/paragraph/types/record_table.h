#pragma once

// The best record for each range of lines of a block. Most ranges have none.

#include <algorithm>
#include <vector>

#include "layout/paragraph/paragraph_record.h"

namespace layout {

class RecordTable {
 public:
  explicit RecordTable(int line_count = 0) : by_first_line_(line_count) {}

  int LineCount() const { return static_cast<int>(by_first_line_.size()); }

  // Returns null when there is none for exactly these lines.
  CJXQDFLR_TBPRecord* Find(CJXQDFLR_IntRange lines) const {
    if (lines.begin < 0 || lines.begin >= LineCount()) return nullptr;
    const std::vector<Entry>& entries = by_first_line_[lines.begin];
    const auto found = std::ranges::lower_bound(entries, lines.end, {}, &Entry::end);
    return found != entries.end() && found->end == lines.end ? found->record.Get() : nullptr;
  }

  // Null removes the record. The lines must lie in the block.
  void Set(CJXQDFLR_IntRange lines, RecordRef record) {
    if (record) most_lines_ = std::max(most_lines_, lines.Length());
    std::vector<Entry>& entries = by_first_line_[lines.begin];
    const auto found = std::ranges::lower_bound(entries, lines.end, {}, &Entry::end);
    const bool is_there = found != entries.end() && found->end == lines.end;
    if (is_there && record) {
      found->record = std::move(record);
    } else if (is_there) {
      entries.erase(found);
    } else if (record) {
      entries.insert(found, {lines.end, std::move(record)});
    }
  }

  // Calls `visit(end, record)` for all records from a line on, the shortest first.
  template <class Visit>
  void ForEachFrom(int first_line, Visit visit) const {
    for (const Entry& entry : by_first_line_[first_line]) visit(entry.end, *entry.record);
  }

  // ---- The record that passes a test and starts at a line, or ends before one; null when there is none.

  template <class Test>
  CJXQDFLR_TBPRecord* ShortestFrom(int first_line, Test test) const {
    if (first_line < 0 || first_line >= LineCount()) return nullptr;
    const std::vector<Entry>& entries = by_first_line_[first_line];
    const auto found = std::ranges::find_if(entries, [&](const Entry& entry) { return test(*entry.record); });
    return found == entries.end() ? nullptr : found->record.Get();
  }
  template <class Test>
  CJXQDFLR_TBPRecord* LongestFrom(int first_line, Test test) const {
    if (first_line < 0 || first_line >= LineCount()) return nullptr;
    const std::vector<Entry>& entries = by_first_line_[first_line];
    for (size_t i = entries.size(); i > 0; --i) {
      if (test(*entries[i - 1].record)) return entries[i - 1].record.Get();
    }
    return nullptr;
  }
  template <class Test>
  CJXQDFLR_TBPRecord* LongestUpTo(int end, Test test) const {
    for (int first = std::max(end - most_lines_, 0); first < end; ++first) {
      CJXQDFLR_TBPRecord* record = Find({first, end});
      if (record && test(*record)) return record;
    }
    return nullptr;
  }

 private:
  struct Entry {
    int end;  // behind the last line
    RecordRef record;
  };

  std::vector<std::vector<Entry>> by_first_line_;
  int most_lines_ = 0;  // of any record
};

}  // namespace layout
