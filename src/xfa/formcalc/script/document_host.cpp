/*
 * Answers the questions of running FormCalc from a form document. Objects and nested scripts go
 * through the document's script context, locales through its locale manager, and messages and web
 * requests through the application provider. Each is fetched anew at every call, so nothing here
 * goes stale when the document changes. Where the script context or the application is absent, the
 * answer is the same empty, null or false one that FormCalcHost gives by default. The document
 * must have a form notify before messages or web requests are asked for.
 */
#include "xfa/formcalc/script/document_host.h"

#include "pdf/sdk/xfa_providers.h"
#include "xfa/locale/locale.h"

namespace xfa {
namespace {

// 16 MiB, or 16,777,216 bytes; a larger download counts as failed.
constexpr int64_t kMaxDownloadedBytes = 16 << 20;

pdf::WebRequest RequestOf(const FormCalcHost::Upload& upload) {
  return {.url = upload.url,
          .data = upload.data,
          .content_type = upload.content_type,
          .encoding = upload.encoding,
          .header = upload.header};
}

}  // namespace

CXFA_Object* DocumentFormCalcHost::GetCurrentThis() {
  IXFA_ScriptContext* const scripts = document_.GetScriptContext();
  return scripts ? scripts->GetCurrentThis() : nullptr;
}

SomResult DocumentFormCalcHost::ResolveSom(CXFA_Object* reference, CJXQ_WideView expression, unsigned style) {
  IXFA_ScriptContext* const scripts = document_.GetScriptContext();
  return scripts ? scripts->ResolveSomExpression(reference, expression, style) : SomResult();
}

CJXQ_WideString DocumentFormCalcHost::GetSomName(CXFA_Object& object) {
  const CXFA_Node* const node = object.AsNode();
  const CJXQ_WideString name = node ? node->GetName() : CJXQ_WideString();
  // An object without a name, or one that is no node, goes by its element instead, as in
  // "#subform".
  if (name.empty()) return u"#" + CJXQ_WideString(object.GetElementName());
  std::u16string escaped;
  // A dot in a name would be read as a step in the expression that ResolveDot builds, so "a.b"
  // becomes "a\.b".
  for (const char16_t c : name) escaped.append(c == '.' ? u"\\" : u"") += c;
  return CJXQ_WideString(std::move(escaped));
}

IJXQ_LocaleMgr* DocumentFormCalcHost::GetLocaleMgr() { return document_.GetLocaleMgr(); }

IJXQ_Locale* DocumentFormCalcHost::GetCurrentLocale() {
  CXFA_Object* const object = GetCurrentThis();
  const CXFA_Node* const node = object ? object->AsNode() : nullptr;
  IJXQ_LocaleMgr* const locales = GetLocaleMgr();
  const std::optional<CJXQ_WideString> name = node ? node->FindLocaleName() : std::nullopt;
  // A script outside a node, or a node for which no locale name is found, has no locale of its
  // own; the caller gets null, not the default.
  if (!name || !locales) return nullptr;
  // "ambient" is no locale to look up but a word for the default one.
  return *name == u"ambient" ? locales->DefaultLocale() : locales->FindLocale(*name);
}

Value DocumentFormCalcHost::RunFormCalc(CJXQ_WideView script) {
  IXFA_ScriptContext* const scripts = document_.GetScriptContext();
  // Only the value is passed on from the script's result.
  return scripts ? scripts->RunScript(ScriptType::kFormCalc, script, nullptr).value : Value();
}

std::string_view DocumentFormCalcHost::LoadMessage(int id) {
  IXFA_AppProvider* const application = document_.GetFormNotify()->GetAppProvider();
  return application ? application->LoadString(id) : std::string_view();
}

std::optional<CJXQ_ByteString> DocumentFormCalcHost::Download(CJXQ_WideView url) {
  IXFA_AppProvider* const application = document_.GetFormNotify()->GetAppProvider();
  const std::shared_ptr<IJXQ_FileRead> file = application ? application->DownloadURL(url) : nullptr;
  // The size is checked before memory is reserved: a negative one would become huge in the cast to
  // size_t, and the limit bounds the allocation.
  if (!file || file->GetSize() < 0 || file->GetSize() > kMaxDownloadedBytes) return std::nullopt;
  CJXQ_ByteString content(std::string(static_cast<size_t>(file->GetSize()), '\0'));
  // A failed read discards the buffer, so a caller does not get partly filled content.
  if (!file->ReadBlockAt({reinterpret_cast<uint8_t*>(content.data()), content.size()}, 0))
    return std::nullopt;
  return content;
}

std::optional<CJXQ_WideString> DocumentFormCalcHost::Post(const Upload& upload) {
  IXFA_AppProvider* const application = document_.GetFormNotify()->GetAppProvider();
  std::optional<std::u16string> answer =
      application ? application->PostRequestURL(RequestOf(upload)) : std::nullopt;
  // Keeps a missing answer apart from an empty one: only the former is nullopt.
  return answer ? std::optional(CJXQ_WideString(*std::move(answer))) : std::nullopt;
}

bool DocumentFormCalcHost::Put(const Upload& upload) {
  IXFA_AppProvider* const application = document_.GetFormNotify()->GetAppProvider();
  return application && application->PutRequestURL(RequestOf(upload));
}

}  // namespace xfa
