/*
 * Looks up a document's properties as text, in XMP first and then in the Info dictionary, and
 * turns dates into numbers. The date helpers eat the text from the front, so they must be called
 * in the order of the fields.
 */
#include "layout/framework/metadata.h"

#include <algorithm>

#include "base/ascii.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"

namespace layout {
namespace {

void SkipTo(std::u16string_view& text, std::u16string_view characters) {
  // Without a match the position is npos, and the minimum empties the text, so later numbers come
  // out as 0.
  text.remove_prefix(std::min(text.find_first_of(characters), text.size()));
}

int TakeNumber(std::u16string_view& text, int most_digits) {
  SkipTo(text, u"0123456789");
  int number = 0;
  for (; most_digits > 0 && !text.empty() && base::IsAsciiDigit(text.front()); --most_digits) {
    number = number * 10 + (text.front() - '0');
    text.remove_prefix(1);
  }
  return number;
}

// Whatever stands between the numbers is skipped, so "D:20240131" and "2024-01-31" read alike.
JXQDFLR_MetadataDate ParseDate(std::u16string_view text) {
  JXQDFLR_MetadataDate date;
  date.year = TakeNumber(text, 4);
  for (int* field : {&date.month, &date.day, &date.hour, &date.minute, &date.second}) {
    *field = TakeNumber(text, 2);
  }
  // A plus is skipped like any separator. A minus is kept, and signs the hours alone: -08:30 gives
  // -8 and 30.
  SkipTo(text, u"-0123456789");
  const int sign = text.starts_with('-') ? -1 : 1;
  date.zone_hours = sign * TakeNumber(text, 2);
  date.zone_minutes = TakeNumber(text, 2);
  return date;
}

}  // namespace

CJXQDFLR_Metadata::CJXQDFLR_Metadata(const CJXQPDF_Document* document) : document_(document) {
  if (document) xmp_.LoadDoc(*document);
}

std::optional<CJXQ_WideString> CJXQDFLR_Metadata::GetInfoText(std::string_view key) const {
  if (!document_) return std::nullopt;
  // An empty XMP value does not hide the one in Info.
  if (std::optional<CJXQ_WideString> text = xmp_.GetString(key); text && !text->empty()) return text;
  const CJXQPDF_Dictionary* info = document_->GetInfo();
  CJXQ_WideString text = info ? info->GetUnicodeTextFor(key) : CJXQ_WideString();
  return text.empty() ? std::nullopt : std::optional(std::move(text));
}

std::optional<JXQDFLR_MetadataDate> CJXQDFLR_Metadata::GetDate(std::string_view key) const {
  const std::optional<CJXQ_WideString> text = GetInfoText(key);
  // Text without digits still gives a date, all zeros.
  return text ? std::optional(ParseDate(*text)) : std::nullopt;
}

}  // namespace layout
