// Get, Post and Put. They only hand on what a script asks; the application asks its user.

#include "xfa/formcalc/functions/groups.h"
#include "xfa/script/web_address.h"

namespace {

using xfa::IsWebAddress;
using xfa::Value;

// Turns script arguments into requests to the host, once IsWebAddress has accepted the address. A
// failed Get yields an empty value, whereas a failed Post or Put throws this message.
constexpr int kMessageNotPermitted = 73;

xfa::FormCalcHost::Upload ReadUpload(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  // Arguments left out become empty text, so Post and Put can share this reader.
  const auto text = [&](size_t index) {
    return index < arguments.size() ? runtime.ToText(arguments[index]) : CJXQ_WideString();
  };
  return {.url = text(0), .data = text(1), .content_type = text(2), .encoding = text(3), .header = text(4)};
}

Value Get(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const CJXQ_WideString url = runtime.ToText(arguments[0]);
  if (!IsWebAddress(url)) return {};
  const std::optional<CJXQ_ByteString> content = runtime.GetHost().Download(url);
  // The reply is taken as UTF-8.
  return content ? Value(CJXQ_WideString::FromUTF8(*content)) : Value();
}

Value Post(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  const xfa::FormCalcHost::Upload upload = ReadUpload(runtime, arguments);
  // A refused address and a refusal by the host both end as nullopt, and so in the same error.
  const auto answer = IsWebAddress(upload.url) ? runtime.GetHost().Post(upload) : std::nullopt;
  if (!answer) ThrowScriptError(kMessageNotPermitted);
  return *answer;
}

Value Put(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  xfa::FormCalcHost::Upload upload = ReadUpload(runtime, arguments);
  // ReadUpload stored it as the content type; this moves it to the encoding and leaves the content
  // type empty.
  upload.encoding = std::exchange(upload.content_type, {});  // the third argument here
  if (!IsWebAddress(upload.url) || !runtime.GetHost().Put(upload)) ThrowScriptError(kMessageNotPermitted);
  return u"";
}

constexpr xfa::FormCalcFunction kRequests[] = {
    xfa::CallWith<Get>(u"Get", 1, 1),
    xfa::CallWith<Post>(u"Post", 2, 5),
    xfa::CallWith<Put>(u"Put", 2, 3),
};

}  // namespace

std::span<const xfa::FormCalcFunction> xfa::GetRequestFunctions() { return kRequests; }
