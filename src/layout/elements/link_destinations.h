#pragma once

// Where the links of a document lead.

#include <array>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>

#include "base/wide_string.h"
#include "layout/basics/ranges.h"
#include "layout/elements/fwd.h"
#include "pdf/core/navigation/destinations.h"

namespace layout {

struct CJXQDFLR_DestInfo {
  int page_index = -1;
  pdf::ZoomMode zoom_mode = pdf::ZoomMode::Unknown;
  std::array<float, 4> parameters{};  // as many as the mode takes; the rest are 0

  // Returns whether it is on a page, for certain or perhaps.
  bool MayBeOnPage(int index) const {
    return page_index == index || (possible_pages.begin <= index && index < possible_pages.end);
  }

  // ---- Where a line of a printed table of contents leads. Its page is worked out from the printed number.

  bool from_contents = false;
  int contents_page = -1;                    // on which the line is printed
  CJXQ_WideString title{}, number_text{};    // as printed
  bool is_roman = false;                     // the number
  CJXQDFLR_IntRange possible_pages{-1, -1};  // for a line without a number
  bool is_corrected = false;                 // its pages have been settled by what later pages show
};

// Tells destinations apart: by the number of their array, else by their name, else by the number of the
// action or link that holds them.
struct CJXQDFLR_DestKey {
  bool operator==(const CJXQDFLR_DestKey&) const = default;

  uint32_t object_number = 0;
  std::string name{};
};

// Numbers come before names.
struct DestKeyLess {
  bool operator()(const CJXQDFLR_DestKey& a, const CJXQDFLR_DestKey& b) const;
};

struct LinkDestination {
  CJXQDFLR_DestKey key;
  CJXQDFLR_DestInfo info;
};

// The destinations of a document's links, shared by the jobs of its pages.
class CJXQDFLR_DestStore {
 public:
  bool HasAllPagesOf(const CJXQPDF_Document& document) const;

  std::mutex mutex;  // for all below
  bool is_read = false;
  int only_page = -1;  // a page of the document here restricts the next reading to it
  std::set<int> collected_pages;
  std::map<CJXQDFLR_DestKey, CJXQDFLR_DestInfo, DestKeyLess> destinations;
};

CJXQDFLR_DestInfo ReadDestInfo(CJXQPDF_Document& document, const CJXQPDF_Array& destination);

// Reads the destination of an annotation or an outline item. A link into another file is read as if it led
// into this one.
std::optional<LinkDestination> ReadLinkDestination(CJXQPDF_Document& document,
                                                   const CJXQPDF_Dictionary& link);
// Returns where the annotation leads that the element stands for; an empty key when that is nowhere.
CJXQDFLR_DestKey GetLinkDestination(const CJXQDFLR_ContentElement& element);

// Reads the links of the next page from `page_cursor` on that the store lacks, or of its only page; a later
// link replaces an earlier one of the same key. False when no page is left. The caller holds the store's
// lock.
bool CollectAnnotDestinations(CJXQPDF_Document& document, CJXQDFLR_DestStore& store, int& page_cursor);

}  // namespace layout
