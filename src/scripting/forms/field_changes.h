#pragma once

// What scripts change of fields: at once, or later if they have asked for a delay.

#include <functional>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "base/wide_string.h"
#include "pdf/form/appearance/widget_color.h"
#include "pdf/form/model/fwd.h"
#include "pdf/sdk/fwd.h"

namespace scripting {

// In the order of CPWL_BorderStyle.
inline constexpr std::u16string_view kBorderStyles[] = {u"solid", u"dashed", u"beveled", u"inset",
                                                        u"underline"};

// Fields by their name, or all below it; and which control of each, or -1 for all.
struct FieldPlace {
  CJXQ_WideString name;
  int control = -1;
  bool operator==(const FieldPlace&) const = default;
};

struct DelayedFieldChange {
  FieldPlace place;
  std::function<void(CPDFSDK_FormFillDoc&, const FieldPlace&)> apply;
};

std::vector<CJXQPDF_FormField*> CollectFormFields(CPDFSDK_FormFillDoc& document, std::u16string_view name);

void ApplyBorderStyle(CPDFSDK_FormFillDoc& document, const FieldPlace& place, const CJXQ_WideString& name);
// The values of `display` are 0 visible, 1 hidden, 2 not printed, 3 only printed.
void ApplyDisplay(CPDFSDK_FormFillDoc& document, const FieldPlace& place, int display);
void ApplyHidden(CPDFSDK_FormFillDoc& document, const FieldPlace& place, bool hidden);
void ApplyPrint(CPDFSDK_FormFillDoc& document, const FieldPlace& place, bool printed);
void ApplyLineWidth(CPDFSDK_FormFillDoc& document, const FieldPlace& place, int width);
void ApplyRect(CPDFSDK_FormFillDoc& document, const FieldPlace& place, const CJXQ_FloatRect& rect);
void ApplyTextColor(CPDFSDK_FormFillDoc& document, const FieldPlace& place, const pdf::DeviceColor& color);

// These work on all controls. The first is only for fields of exactly this name.
void ApplyValue(CPDFSDK_FormFillDoc& document, const FieldPlace& place,
                const std::vector<CJXQ_WideString>& values);
void ApplyCurrentValueIndices(CPDFSDK_FormFillDoc& document, const FieldPlace& place,
                              const std::vector<int>& options);

}  // namespace scripting
