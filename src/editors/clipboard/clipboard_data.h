#pragma once

// The content of a clipboard in all formats. It is read once for each paste.

#include <map>
#include <string>

#include "pdf/interaction/host_entries.h"

struct ClipboardData {
  std::u16string text = {};
  std::u16string html = {};  // with or without the clipboard's header
  std::string rtf = {};
  std::string picture = {};                         // PNG
  std::map<std::string, std::string> formats = {};  // formats of this application, by name

  bool IsEmpty() const { return *this == ClipboardData{}; }
  bool operator==(const ClipboardData&) const = default;
};

namespace editors {

// The name of the format for sections.
inline constexpr char kSectionFormat[] = "JXQDF_Annot";
// The JPEG file of a copied photo, many times smaller than the PNG that all programs take.
inline constexpr char kPhotoFormat[] = "JXQDF_Photo";

ClipboardData ReadClipboard(pdf::HostEntries& host);
// Returns false if the host did not accept the data.
bool WriteClipboard(pdf::HostEntries& host, const ClipboardData& data);

}  // namespace editors
