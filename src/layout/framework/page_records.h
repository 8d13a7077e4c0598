#pragma once

// What is remembered of a page after its job has ended, so that later pages can be compared with it.

#include <array>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "base/byte_string.h"
#include "base/wide_string.h"
#include "layout/basics/geometry.h"
#include "layout/elements/element_kind.h"
#include "layout/elements/fwd.h"
#include "layout/elements/tree/kinds_and_codes.h"

class CJXQ_DIBitmap;

namespace layout {

// An element of a header, a footer or a watermark.
struct JXQDFLR_CrossPageBox {
  CJXQDFLR_Rect box;
  ElementKind kind = ElementKind::kNone;
  std::optional<std::array<uint8_t, 20>> picture =
      {};  // of a watermark's image: what it shows, see PictureDigest
};

// A line of a header or footer.
struct JXQDFLR_CrossPageText {
  // Appends the other's text. A part with more than 70 % of the characters sets size and weight; without one,
  // the larger values hold.
  void Merge(const JXQDFLR_CrossPageText& other);

  CJXQDFLR_Rect box;
  CJXQ_WideString text;
  float size = 0;  // of the largest font
  int weight = 0;  // the mean font weight
};

// The last line of a paragraph that may go on on the next page.
struct JXQDFLR_CrossPageParagraph {
  int key = -1;  // shared by the parts of one paragraph
  CJXQDFLR_Rect box;
  CJXQ_WideString text;  // of the whole paragraph
  StructureType type = StructureType::kParagraph;
  // How the line ends.
  float font_size = 0;
  int weight = 0;
  float indent = 0;
  float ragged = 0;  // how far lines above it end before the column does
  Argb color = 0;
};

// A table that may go on on the next page.
struct CJXQ_TableAttribute {
  int key = -1;  // shared by the parts of one table
  CJXQ_WideString title;
  std::vector<std::vector<float>>
      bound_rows;  // for each row, where its first cell starts and every cell ends
  std::vector<std::vector<CJXQ_WideString>> text_rows;
};

// A watermark, a header or a footer.
struct RepeatedContent {
  bool is_recognised = false;  // else the items are mere candidates
  std::vector<JXQDFLR_CrossPageBox> items;
  std::vector<JXQDFLR_CrossPageText> lines;
};

struct JXQDFLR_CrossPageRecord {
  void Clear() { *this = {}; }

  int page_index = -1;
  bool has_contents = false;  // a table of contents, or a part of one
  CJXQDFLR_Rect page_box;
  int watermark_angle = 0;
  RepeatedContent watermark, header, footer;
  std::vector<JXQDFLR_CrossPageParagraph> paragraphs;
  std::vector<CJXQ_TableAttribute> tables;
};

struct JXQDFLR_CrossPageHistory {
  JXQDFLR_CrossPageRecord* FindPage(int page_index);

  std::shared_ptr<CJXQ_DIBitmap>
      watermark_thumbnail;                      // the watermarks of the recorded pages, over each other
  int watermark_grey = 0;                       // the luminance of its mean ink colour
  std::deque<JXQDFLR_CrossPageRecord> records;  // the oldest first
};

// ---- Page numbers: what headers and footers of a single line say, on the pages so far

struct CJXQDFLR_PageNumberTexts {
  std::vector<CJXQ_ByteString> texts;  // since the last page of the printed table of contents
  bool has_repeats = false;            // so they number no pages
  int first_page = -1;                 // the first page that had one
  CJXQ_WideString first_footer, first_header;
};

// ---- Printed tables of contents, which may go on on the next page

struct CJXQDFLR_TocLevelStat {
  int count = 0;
  float start = 0, height = 0;  // of its lines, on average
};

struct CJXQDFLR_TocPageRecord {
  void AddLevelEntry(int level, float start, float height, const CJXQDFLR_Rect& box);

  int page_index = -1;
  CJXQDFLR_Rect page_box;
  std::map<int, CJXQDFLR_TocLevelStat> levels;
  CJXQDFLR_Rect last_box;  // of the last entry
};

// ---- Legends: what the drawn symbols of a line stand for

struct JXQDFLR_AltTextItem {
  CJXQ_WideString symbol, meaning;
};

struct JXQDFLR_AltTextLine {
  void Clear() { *this = {}; }

  CJXQ_WideString name;
  CJXQDFLR_Rect box;
  std::vector<JXQDFLR_AltTextItem> items;
};

struct JXQDFLR_AltTextPage {
  void Clear() { *this = {}; }
  int FindLine(std::u16string_view name) const;  // -1 when there is none

  int page_index = -1;
  std::vector<JXQDFLR_AltTextLine> lines;
};

struct JXQDFLR_AltTextStore {
  int FindPage(int page_index) const;  // -1 when there is none

  std::vector<JXQDFLR_AltTextPage> pages;
};

}  // namespace layout
