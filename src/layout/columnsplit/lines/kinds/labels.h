#pragma once

// What stands in front of the items of a list: "A.", "(2)", "3.12", "第三章", "■".

#include <optional>
#include <span>
#include <string_view>

#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/lines/text_segment.h"

namespace layout::ColumnSplit {

// ---- Labels of options and list items

struct Label {
  CJXQ_WideString text;  // never empty
  bool has_delimiter = true;
};

// Reads the label at the start of a text. Each knows one shape, and looks at the first eight characters.
using LabelPattern = std::optional<Label>(std::u16string_view text);

LabelPattern ReadBracketedLetter;   // "(A) …", "A) …"
LabelPattern ReadMarkedLabel;       // "A. …", "(12) …", and "A …" without any mark
LabelPattern ReadClosedLabel;       // "12. …", "(A: …": all before the mark
LabelPattern ReadSubsectionNumber;  // "3.12 …" gives 12
LabelPattern ReadChapterNumber;     // "第三章 …"
LabelPattern ReadBullet;            // "■ …"

// The labels of all pieces; empty when one has none.
std::vector<TextSegment> ReadLabels(std::span<const LineItem> pieces, LabelPattern* pattern);

// Returns whether each label counts on from the one before: A, B, C or 九, 十, 十一. False for a single one.
bool AreLabelsConsecutive(std::span<const TextSegment> segments, Edition edition);

// Returns what begins an item of a list, with text behind it: "3" of "3. Boats" and "(3) Boats", "•" of "•
// Boats". "3.5" and "-5" are numbers.
std::optional<CJXQ_WideString> ReadItemLabel(std::u16string_view text);
// Returns whether an item with the second label may follow one with the first: equal bullets, or the next
// number.
bool DoItemLabelsFollow(const CJXQ_WideString& label, const CJXQ_WideString& next, Edition edition);

// ---- Numbers of list items, read from a stretch of a line

// "3.2", "(4)", "五、"; nothing when other text comes first. A bare number must be all that stands there.
std::optional<CJXQ_WideString> ExtractListMarker(const ColumnTextLine& line, const CJXQDFLR_FloatRange& span);
// The same, but no farther than to the first blank that is wider than a character.
std::optional<CJXQ_WideString> ExtractListMarkerBeforeGap(const ColumnTextLine& line,
                                                          const CJXQDFLR_FloatRange& span);
// Returns whether they are like "3.2" and "3.3", in either order.
bool MarkersFollow(std::u16string_view a, std::u16string_view b);

}  // namespace layout::ColumnSplit
