/*
 * Keeps the characters and kernings of a text object as one list of entries, edited at a cursor
 * and written back as a whole by Apply. Load fills the list and remembers the object; both
 * deletions call Apply themselves.
 */
#include "editors/page_objects/composite_text.h"

#include <algorithm>

#include "pdf/page/text_object.h"

void CPDFSDK_CompositeText::Load(CJXQPDF_TextObject& text) {
  text_ = &text;
  entries_.clear();
  for (const pdf::TextItem& item : text.GetItems()) {
    entries_.push_back(item.IsKerning() ? Entry{.is_character = false, .kerning = item.position}
                                        : Entry{.code = item.code});
  }
}

void CPDFSDK_CompositeText::InsertAt(std::uint32_t code) {
  // The cursor does not advance: inserting A and then B at the same cursor yields B, A.
  const int place = std::clamp(cursor, 0, Count());
  entries_.insert(entries_.begin() + place,
                  code == pdf::kKerningCode ? Entry{.is_character = false} : Entry{.code = code});
}

int CPDFSDK_CompositeText::DeleteAtCursor() {
  if (cursor < 0 || cursor >= Count()) return 0;
  int removed = 0;
  const auto remove = [&](int index) {
    entries_.erase(entries_.begin() + index);
    ++removed;
  };
  // On a kerning, the character before it goes as well: in A, kerning, B with the cursor at 1, B
  // remains and the cursor ends at -1.
  if (HasKerningAt(cursor)) {
    remove(cursor--);
  } else if (HasKerningAt(cursor + 1)) {
    remove(cursor + 1);
  }
  if (cursor >= 0 && cursor < Count()) remove(cursor--);
  // Apply has no place for a kerning ahead of the first character.
  if (HasKerningAt(0)) remove(0);
  Apply();
  return removed;
}

bool CPDFSDK_CompositeText::DeleteCount(int count) {
  if (cursor < 0 || count <= 0 || count > Count() - cursor) return false;
  // A single deletion on a kerning takes the following character along, unless that is the last
  // entry.
  if (count == 1 && HasKerningAt(cursor) && cursor + 2 < Count()) count = 2;
  if (HasKerningAt(cursor + count)) ++count;
  entries_.erase(entries_.begin() + cursor, entries_.begin() + cursor + count);
  if (HasKerningAt(0)) entries_.erase(entries_.begin());
  Apply();
  return true;
}

void CPDFSDK_CompositeText::Apply() {
  if (!text_) return;
  std::vector<std::uint32_t> codes;
  std::vector<float> kernings;
  for (const Entry& entry : entries_) {
    if (!codes.empty()) kernings.push_back(entry.kerning);  // kernings[i - 1] belongs to codes[i]
    codes.push_back(entry.is_character ? entry.code : pdf::kKerningCode);
  }
  text_->SetCharCodes(codes, kernings);
}
