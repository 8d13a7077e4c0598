#include "pdf/sdk/xfa_export.h"

#include <algorithm>
#include <array>

#include "base/markup.h"
#include "base/utf8.h"
#include "base/wide_string.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/sdk/form_environment.h"
#include "pdf/sdk/xfa_document.h"

using pdf::XfaSubmission;

namespace {

constexpr std::string_view kDeclaration = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n";

// Packets that a form may leave out when it is sent.
constexpr std::array<std::string_view, 7> kOptionalPackets = {"config",  "template", "localeSet", "datasets",
                                                              "xmpmeta", "xfdf",     "form"};

// Calls `visit` with the name and the text of each packet. Those that the form changes come from the form.
template <class Visit>
bool VisitPackets(const CJXQPDF_Document& document, const IXFA_Doc& form, Visit visit) {
  const CJXQPDF_Dictionary* const root = document.GetRoot();
  const CJXQPDF_Dictionary* const fields = root ? root->GetDictFor("AcroForm") : nullptr;
  const CJXQPDF_Array* const packets = fields ? fields->GetArrayFor("XFA") : nullptr;
  for (size_t i = 0; packets && i + 1 < packets->size(); i += 2) {
    const std::string name(packets->GetStringAt(i));
    const CJXQPDF_Stream* const stream = packets->GetStreamAt(i + 1);
    if (!stream) continue;
    const bool is_live = name == "form" || name == "datasets";
    const std::optional<std::string> live = is_live ? form.SavePacket(name) : std::nullopt;
    visit(name, live ? *live : std::string(CJXQPDF_StreamReader(stream).GetText()), i + 3 >= packets->size());
  }
  return packets;
}

bool Write(pdf::FormHost& host, std::u16string_view path, std::string_view text) {
  std::optional<HostFileHandler> file = host.CreateFile(path);
  if (!file) return false;
  CPDFSDK_FileStream stream(std::move(*file));
  return stream.WriteBlock(base::AsBytes(text)) && stream.Flush();
}

std::u16string_view Trimmed(std::u16string_view text) {
  constexpr std::u16string_view kBlanks = u" \t\r\n";
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

bool StartsWith(std::u16string_view text, std::u16string_view prefix) {
  return CJXQ_WideString(text.substr(0, prefix.size())).EqualsNoCase(prefix);
}

// Line breaks would add headers to a mail.
std::u16string PercentDecoded(std::u16string_view text) {
  const std::string bytes(CJXQ_WideString(text).UTF8Encode());
  std::string decoded;
  for (size_t i = 0; i < bytes.size(); ++i) {
    const auto digit = [&](size_t at) {
      return at < bytes.size() ? std::string_view("0123456789ABCDEFabcdef").find(bytes[at])
                               : std::string::npos;
    };
    char byte = bytes[i];
    if (byte == '%' && digit(i + 1) != std::string::npos && digit(i + 2) != std::string::npos) {
      const auto value = [&](size_t at) { return digit(at) > 15 ? digit(at) - 6 : digit(at); };
      byte = static_cast<char>(value(i + 1) * 16 + value(i + 2));
      i += 2;
    }
    decoded += byte == '\r' || byte == '\n' ? ' ' : byte;
  }
  return CJXQ_WideString::FromUTF8(decoded);
}

}  // namespace

std::optional<pdf::MailRequest> pdf::MailToInfo(std::u16string_view url) {
  constexpr std::u16string_view kScheme = u"mailto:";
  url = Trimmed(url);
  if (!StartsWith(url, kScheme)) return std::nullopt;
  url.remove_prefix(kScheme.size());
  const size_t question = std::min(url.find(u'?'), url.size());
  if (question == url.size() && url.find(u'@') == url.npos) return std::nullopt;
  MailRequest mail;
  mail.to = PercentDecoded(Trimmed(url.substr(0, question)));
  url.remove_prefix(std::min(question + 1, url.size()));
  const struct {
    std::u16string_view name;
    std::u16string& value;
    std::u16string_view between;
  } parts[] = {{u"cc=", mail.cc, u";"},
               {u"bcc=", mail.bcc, u";"},
               {u"subject=", mail.subject, u""},
               {u"body=", mail.message, u""}};
  while (!url.empty()) {
    const size_t end = std::min(url.find(u'&'), url.size());
    const std::u16string_view part = Trimmed(url.substr(0, end));
    url.remove_prefix(std::min(end + 1, url.size()));
    for (const auto& [name, value, between] : parts) {
      if (!StartsWith(part, name)) continue;
      value.append(value.empty() ? u"" : between).append(PercentDecoded(part.substr(name.size())));
      break;
    }
  }
  for (std::u16string* const receivers : {&mail.to, &mail.cc, &mail.bcc})
    std::ranges::replace(*receivers, u',', u';');
  return mail;
}

// ---- Files ----

bool CPDFXFA_Document::ExportFormData(std::u16string_view path, bool as_xdp) {
  const auto environment = environment_.lock();
  if (!environment || !form_ || !view_) return false;
  pdf::FormHost& host = environment->GetHost();
  std::u16string chosen(path);
  if (chosen.empty()) {
    const std::vector<std::u16string> files =
        host.ChooseFiles({.title = {}, .filter = as_xdp ? u"XDP|*.xdp" : u"XML|*.xml", .opens = false});
    if (files.empty()) return false;
    chosen = files[0];
  }
  std::string text;
  if (as_xdp) {
    const bool has_packets =
        VisitPackets(document_, *form_, [&](const std::string&, const std::string& packet, bool is_last) {
          if (is_last) {
            text.append("\n<pdf href=\"").append(EscapeMarkup(CJXQ_WideString(chosen).UTF8Encode()));
            text.append("\" xmlns=\"http://ns.adobe.com/xdp/pdf/\"/>");
          }
          text += packet;
        });
    if (!has_packets) return false;
  } else {
    text.append(kDeclaration).append(form_->SavePacket("data").value_or(""));
  }
  return Write(host, chosen, text);
}

// ---- Submission ----

std::optional<std::string> CPDFXFA_Document::ExportSubmitFile(const XfaSubmission& submission) const {
  if (submission.format == XfaSubmission::Format::Other) return std::nullopt;
  if (submission.format == XfaSubmission::Format::Xml)
    return std::string(kDeclaration) + form_->SavePacket("data").value_or("");
  const std::string wanted =
      " " + std::string(CJXQ_WideString(Trimmed(submission.packets)).UTF8Encode()) + " ";
  const auto names = [&](std::string_view name) {
    return wanted.find(" " + std::string(name) + " ") != wanted.npos;
  };
  const bool wants_all = std::ranges::none_of(kOptionalPackets, names);
  std::string text;
  const bool has_packets =
      VisitPackets(document_, *form_, [&](const std::string& name, const std::string& packet, bool) {
        const bool is_optional = std::ranges::count(kOptionalPackets, std::string_view(name)) > 0;
        if (!is_optional || wants_all || names(name)) text += packet;
      });
  return has_packets ? std::optional(std::move(text)) : std::nullopt;
}

bool CPDFXFA_Document::CheckBeforeSubmit(pdf::FormHost& host) const {
  if (!view_->RunDocumentEvent(pdf::XfaDocumentEvent::PreSubmit)) return false;
  if (!view_->HasEmptyRequiredField()) return true;
  host.Alert(
      u"At least one required field was empty. Please fill in the required fields\r\n(highlighted) before "
      u"continuing.",
      u"", pdf::MessageButtons::Ok, pdf::MessageIcon::Warning);
  return false;
}

bool CPDFXFA_Document::SubmitXFAData(const XfaSubmission& submission) {
  const auto environment = environment_.lock();
  if (!environment || !form_ || !view_) return false;
  pdf::FormHost& host = environment->GetHost();
  if (!CheckBeforeSubmit(host)) return false;
  const bool is_sent = SubmitData(submission, host);
  view_->RunDocumentEvent(pdf::XfaDocumentEvent::PostSubmit);
  return is_sent;
}

bool CPDFXFA_Document::SubmitData(const XfaSubmission& submission, pdf::FormHost& host) const {
  if (submission.target.empty()) {
    host.Alert(u"Submit cancelled.", u"", pdf::MessageButtons::Ok, pdf::MessageIcon::Status);
    return false;
  }
  const std::optional<std::string> file = ExportSubmitFile(submission);
  if (!file) return false;
  if (StartsWith(Trimmed(submission.target), u"mailto:")) {
    std::optional<pdf::MailRequest> mail = pdf::MailToInfo(submission.target);
    if (!mail || !host.Permits(pdf::OutsideAccess::Mail, mail->to)) return false;
    mail->data = *file;
    host.SendMail(*mail);
    return true;
  }
  if (!host.Permits(pdf::OutsideAccess::Upload, submission.target)) return false;
  host.SubmitForm(base::AsBytes(*file), submission.target);
  return true;
}
