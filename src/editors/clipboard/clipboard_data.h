#pragma once

// What a clipboard holds, in all formats at once. It is read once for each paste.

#include <map>
#include <string>

#include "pdf/interaction/host_entries.h"

struct ClipboardData {
  std::u16string text = {};
  std::u16string html = {};  // with the header that tells where the fragment begins, or without
  std::string rtf = {};
  std::string picture = {};                         // PNG
  std::map<std::string, std::string> formats = {};  // of our own, by name

  bool IsEmpty() const { return *this == ClipboardData{}; }
  bool operator==(const ClipboardData&) const = default;
};

namespace editors {

// The format in which sections of a document travel.
inline constexpr char kSectionFormat[] = "JXQDF_Annot";

ClipboardData ReadClipboard(pdf::HostEntries& host);
// False if the host has taken nothing.
bool WriteClipboard(pdf::HostEntries& host, const ClipboardData& data);

}  // namespace editors
