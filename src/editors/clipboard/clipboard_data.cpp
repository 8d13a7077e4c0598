/*
 * Moves clipboard contents between the host and a ClipboardData, one format at a time. Reading
 * completes HTML fragments to pages and gathers the editors' own formats in a map; writing merges
 * the common formats into a copy of that map and hands everything over in one call.
 */
#include "editors/clipboard/clipboard_data.h"

#include "base/utf8.h"
#include "base/wide_string.h"
#include "editors/clipboard/html_envelope.h"

namespace editors {
namespace {

// The names under which applications register the formats.
constexpr char kHtmlFormat[] = "HTML Format", kRtfFormat[] = "Rich Text Format", kPictureFormat[] = "PNG";

// Some applications put only the copied elements there.
std::u16string WholePage(std::string_view utf8) {
  std::u16string html = CJXQ_WideString::FromUTF8(utf8);
  // Empty HTML counts as a page, so it stays empty instead of becoming a bare envelope that
  // WriteClipboard would then write.
  const bool is_page = html.empty() || html.find(u"<html") != html.npos || html.find(u"<HTML") != html.npos;
  return is_page ? html : CopyHtmlToClipboardFormat(u"<head></head>", html);
}

}  // namespace

ClipboardData ReadClipboard(pdf::HostEntries& host) {
  ClipboardData data{.text = host.GetClipboardText(),
                     .html = WholePage(host.GetClipboardFormat(kHtmlFormat)),
                     .rtf = host.GetClipboardFormat(kRtfFormat),
                     .picture = host.GetClipboardFormat(kPictureFormat)};
  for (const char* const name : {kSectionFormat, kPhotoFormat}) {
    // Formats that come back empty are left out of the map.
    if (std::string own = host.GetClipboardFormat(name); !own.empty())
      data.formats.emplace(name, std::move(own));
  }
  return data;
}

bool WriteClipboard(pdf::HostEntries& host, const ClipboardData& data) {
  std::map<std::string, std::string> formats = data.formats;
  // A field that is set replaces an entry of the same name in data.formats; an empty one leaves it
  // alone.
  if (!data.html.empty()) formats[kHtmlFormat] = Utf16ToUtf8String(data.html);
  if (!data.rtf.empty()) formats[kRtfFormat] = data.rtf;
  if (!data.picture.empty()) formats[kPictureFormat] = data.picture;
  return host.SetClipboardData(data.text, formats);
}

}  // namespace editors
