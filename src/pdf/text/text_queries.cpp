// Single characters, and the text of ranges.

#include <algorithm>
#include <span>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"
#include "pdf/text/text_page.h"

using pdf::CharRange;

// Gives null outside the records, so callers may ask for the neighbour before the first or behind
// the last without a check of their own.
const PageCharRecord* CJXQPDF_TextPage::RecordAt(int index) const {
  return index >= 0 && index < CountRecords() ? &chars_.records[index] : nullptr;
}

// With ten records, start 8 and count 5 give {8, 2}. A start below 0 moves to 0 without shortening
// the count, and a negative count other than kToTheEnd becomes 0.
CharRange CJXQPDF_TextPage::Clamped(int start, int count) const {
  start = std::clamp(start, 0, CountRecords());
  const int rest = CountRecords() - start;
  return {start, count == pdf::kToTheEnd ? rest : std::clamp(count, 0, rest)};
}

// Several records may belong to one glyph, and a range must not take only some of them. If records
// 4 to 6 are one glyph, start 5 and count 1 grow first to {4, 2}, then to {4, 3}.
CharRange CJXQPDF_TextPage::WidenedToGlyphs(int start, int count) const {
  CharRange range = Clamped(start, count);
  const auto cuts_a_glyph = [this](int index) {
    const PageCharRecord *before = RecordAt(index - 1), *after = RecordAt(index);
    return before && after && before->flag == pdf::CharFlag::Piece && before->IsSameGlyph(*after);
  };
  // An empty range has to stay empty: inside a glyph the loops below would widen it to the whole
  // glyph. They stop at the first and last record because RecordAt gives null beyond them.
  if (range.count == 0) return range;
  while (cuts_a_glyph(range.start)) range = {range.start - 1, range.count + 1};
  while (cuts_a_glyph(range.End())) ++range.count;
  return range;
}

int CJXQPDF_TextPage::GetCharCount() const {
  return options_.text_only ? chars_.text.GetLength() : CountRecords();
}

int CJXQPDF_TextPage::TextPosToCharIndex(int position) const {
  return position >= 0 && position < std::ssize(chars_.record_of_text) ? chars_.record_of_text[position]
                                                                       : pdf::kNoIndex;
}

int CJXQPDF_TextPage::CharIndexToTextPos(int index) const {
  const PageCharRecord* record = RecordAt(index);
  return record ? record->text_index : pdf::kNoIndex;
}

std::optional<PageCharInfo> CJXQPDF_TextPage::DescribeChar(int index) const {
  const PageCharRecord* record = RecordAt(index);
  if (!record) return std::nullopt;
  return PageCharInfo{.unicode = record->unicode,
                      .code = static_cast<uint16_t>(record->code),
                      .flag = record->flag,
                      .font_size = record->text_object ? record->text_object->GetFontSize() : 0,
                      .origin = record->origin,
                      .box = record->box,
                      .text_object = record->text_object,
                      .matrix = record->matrix};
}

std::optional<pdf::CharGlyph> CJXQPDF_TextPage::GetCharGlyph(int index) const {
  const PageCharRecord* record = RecordAt(index);
  if (!record || !record->text_object) return std::nullopt;
  const CJXQPDF_Font& font = *record->text_object->GetFont();
  const int glyph =
      record->code == pdf::kNoCharCode ? pdf::kNoGlyph : font.GlyphForCharCode(record->code).index;
  // For a CID font the character is asked of the font's face by the glyph. Otherwise, or without a
  // glyph, it is the record's own.
  const bool asks_face = font.AsCIDFont() && glyph != pdf::kNoGlyph;
  return pdf::CharGlyph{asks_face ? static_cast<char16_t>(font.GetFirstFaceCode(glyph)) : record->unicode,
                        glyph};
}

bool CJXQPDF_TextPage::IsSameLine(int index, int other_index) const {
  const PageCharRecord *a = RecordAt(index), *b = RecordAt(other_index);
  return a && b && a->text_object && box_table_.OnSameLine(a->text_object, b->text_object);
}

CJXQ_WideString CJXQPDF_TextPage::GetRangeText(int start, int count) const {
  if (count == pdf::kToTheEnd) return chars_.text.MidFrom(std::max(start, 0));
  const CharRange range = WidenedToGlyphs(start, count);
  // A record may have no place in the text, so both ends are found by binary search, which needs
  // record_of_text to ascend. With {0, 1, 3, 4} and records 2 to 3, the bounds are positions 2 and
  // 3, and one unit is returned.
  const auto first = std::ranges::lower_bound(chars_.record_of_text, range.start);
  const auto end = std::ranges::lower_bound(chars_.record_of_text, range.End());
  return chars_.text.substr(first - chars_.record_of_text.begin(), end - first);
}

CJXQ_WideString CJXQPDF_TextPage::GetRangeUnicode(int start, int count) const {
  if (count == pdf::kToTheEnd) return GetRangeText(start, count);
  const CharRange range = WidenedToGlyphs(start, count);
  CJXQ_WideString text;
  for (int i = range.start; i < range.End(); ++i) text += chars_.records[i].unicode;
  return text;
}

std::vector<pdf::ObjectText> CJXQPDF_TextPage::GetTextRunsWithRects(int start, int count) const {
  const CharRange range = WidenedToGlyphs(start, count);
  std::vector<pdf::ObjectText> runs;
  const CJXQPDF_TextObject* object = nullptr;
  for (const PageCharRecord& record : std::span(chars_.records).subspan(range.start, range.count)) {
    // A record without a text object joins the run at hand and adds no box. Objects A, A, none, B
    // give two runs, the first with three characters. An object that comes back after another
    // starts a new run.
    if (runs.empty() || (object && record.text_object && record.text_object != object)) runs.emplace_back();
    runs.back().text += record.unicode;
    if (!record.text_object) continue;
    object = record.text_object;
    runs.back().rect.UnionNonEmpty(record.box);
  }
  return runs;
}

std::vector<CJXQ_WideString> CJXQPDF_TextPage::GetTextRuns(int start, int count) const {
  std::vector<CJXQ_WideString> texts;
  for (pdf::ObjectText& run : GetTextRunsWithRects(start, count)) texts.push_back(std::move(run.text));
  return texts;
}
