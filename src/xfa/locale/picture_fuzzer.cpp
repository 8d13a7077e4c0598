// Shows and reads any text with any picture: the first line, in all locales that a picture may name.

#include "xfa/locale/canonical_value.h"
#include "xfa/locale/locale_manager.h"

// Results are dropped, since a run looks for crashes and not for wrong answers. The locale manager
// is built anew for each input, so that its state does not carry over.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const CJXQ_WideString input = CJXQ_WideString::FromUTF8({reinterpret_cast<const char*>(data), size});
  const size_t end = std::min(input.find(u'\n'), input.size());
  const CJXQ_WideView picture = CJXQ_WideView(input).substr(0, end);
  // Without a line break `end` is the size; the clamp then keeps the start in range and the text
  // is empty.
  const CJXQ_WideView text = CJXQ_WideView(input).substr(std::min(end + 1, input.size()));
  CXFA_LocaleMgr locales;
  for (const XfaValueType type : {XfaValueType::kText, XfaValueType::kFloat, XfaValueType::kDate,
                                  XfaValueType::kTime, XfaValueType::kDateTime}) {
    CXFA_CanonicalValue(type, text, locales).FormatForDisplay(picture);
    const CXFA_CanonicalValue typed(type, text, picture, nullptr, locales);
    typed.FormatByClause(picture);
    typed.MatchesClause(text, picture);
    typed.ToNumber();
    typed.ToDate();
    typed.ToTime();
  }
  return 0;
}
