#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "base/wide_string.h"
#include "pdf/core/objects/xmp_metadata.h"

namespace layout {

// What a date leaves out is 0.
struct JXQDFLR_MetadataDate {
  int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
  int zone_hours = 0;  // negative west of Greenwich
  int zone_minutes = 0;

  bool operator==(const JXQDFLR_MetadataDate&) const = default;
};

// What a document says about itself: in its XMP metadata, or else in its Info dictionary.
class CJXQDFLR_Metadata {
 public:
  // The document must outlive it. Without one, nothing is known.
  explicit CJXQDFLR_Metadata(const CJXQPDF_Document* document);

  bool HasDocument() const { return document_ != nullptr; }
  const CJXQPDF_Document* GetDocument() const { return document_; }

  std::optional<CJXQ_WideString> GetTitle() const { return GetInfoText("Title"); }
  std::optional<CJXQ_WideString> GetAuthor() const { return GetInfoText("Author"); }
  std::optional<CJXQ_WideString> GetSubject() const { return GetInfoText("Subject"); }
  std::optional<CJXQ_WideString> GetKeywords() const { return GetInfoText("Keywords"); }
  std::optional<CJXQ_WideString> GetCreator() const { return GetInfoText("Creator"); }
  std::optional<CJXQ_WideString> GetProducer() const { return GetInfoText("Producer"); }
  std::optional<JXQDFLR_MetadataDate> GetCreationDate() const { return GetDate("CreationDate"); }
  std::optional<JXQDFLR_MetadataDate> GetModDate() const { return GetDate("ModDate"); }

 private:
  std::optional<CJXQ_WideString> GetInfoText(std::string_view key) const;
  std::optional<JXQDFLR_MetadataDate> GetDate(std::string_view key) const;

  const CJXQPDF_Document* document_;
  CJXQPDF_Metadata xmp_;
};

using IJXQDFLR_Metadata = CJXQDFLR_Metadata;

// Returns null without a document.
inline std::unique_ptr<CJXQDFLR_Metadata> CreateMetadata(const CJXQPDF_Document* document) {
  return document ? std::make_unique<CJXQDFLR_Metadata>(document) : nullptr;
}

}  // namespace layout
