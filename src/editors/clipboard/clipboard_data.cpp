#include "editors/clipboard/clipboard_data.h"

#include "base/utf8.h"
#include "base/wide_string.h"

namespace editors {
namespace {

// As applications register them.
constexpr char kHtmlFormat[] = "HTML Format", kRtfFormat[] = "Rich Text Format", kPictureFormat[] = "PNG";

}  // namespace

ClipboardData ReadClipboard(pdf::HostEntries& host) {
  ClipboardData data{.text = host.GetClipboardText(),
                     .html = CJXQ_WideString::FromUTF8(host.GetClipboardFormat(kHtmlFormat)),
                     .rtf = host.GetClipboardFormat(kRtfFormat),
                     .picture = host.GetClipboardFormat(kPictureFormat)};
  if (std::string sections = host.GetClipboardFormat(kSectionFormat); !sections.empty())
    data.formats.emplace(kSectionFormat, std::move(sections));
  return data;
}

bool WriteClipboard(pdf::HostEntries& host, const ClipboardData& data) {
  std::map<std::string, std::string> formats = data.formats;
  if (!data.html.empty()) formats[kHtmlFormat] = Utf16ToUtf8String(data.html);
  if (!data.rtf.empty()) formats[kRtfFormat] = data.rtf;
  if (!data.picture.empty()) formats[kPictureFormat] = data.picture;
  return host.SetClipboardData(data.text, formats);
}

}  // namespace editors
