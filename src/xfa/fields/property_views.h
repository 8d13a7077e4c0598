#pragma once

// Small groups of properties that stand in elements of their own. A view over no node returns the
// defaults.

#include <optional>

#include "xfa/model/node.h"
#include "xfa/script/script_context.h"

namespace xfa {

using Color = uint32_t;  // 0xAARRGGBB
inline constexpr Color kBlack = 0xFF000000;

// "255,0,0". Reading ends at the first thing that is no number.
Color ParseColor(CJXQ_WideView text);

// Returns 0 to 3, clockwise or not as "rotate" has it.
int QuarterTurns(const CXFA_Node& node);

// Returns whether a node fills room on its page, seen or not.
bool TakesSpace(const CXFA_Node& node);

struct OccurLimits {
  int min = 1, max = 1, initial = 1;  // a negative maximum allows any number
};

}  // namespace xfa

class CXFA_ValidateData {
 public:
  explicit CXFA_ValidateData(CXFA_Node* node) : node_(node) {}

  XfaEnum GetFormatTest() const { return Read(XfaAttribute::kFormatTest); }
  XfaEnum GetNullTest() const { return Read(XfaAttribute::kNullTest); }
  XfaEnum GetScriptTest() const { return Read(XfaAttribute::kScriptTest); }
  void SetNullTest(CJXQ_WideView name);  // "disabled" for an unknown one
  // The test is "formatTest", "nullTest" or "scriptTest". A message without a name is for all.
  std::optional<CJXQ_WideString> GetTestMessage(CJXQ_WideView test) const;
  void SetTestMessage(CJXQ_WideView test, CJXQ_WideView text);
  CJXQ_WideString GetValidatePicture() const;

 private:
  XfaEnum Read(XfaAttribute attribute) const;

  CXFA_Node* node_;
};

class CXFA_ScriptData {
 public:
  explicit CXFA_ScriptData(CXFA_Node* node) : node_(node) {}

  CJXQ_WideString GetContentType() const;  // such as "application/x-javascript"; empty for the usual one
  void SetContentType(CJXQ_WideView type);
  xfa::ScriptType GetScriptKind() const;
  XfaEnum GetRunAt() const;
  CJXQ_WideString GetScriptText() const { return node_ ? node_->GetContentText() : CJXQ_WideString(); }

 private:
  CXFA_Node* node_;
};

class CXFA_OccurData {
 public:
  explicit CXFA_OccurData(CXFA_Node* node) : node_(node) {}

  int GetOccurMin() const;
  int GetOccurMax() const;  // negative: any number
  xfa::OccurLimits GetOccurLimits() const;
  void SetOccurMax(int max);
  void SetOccurMin(int min);

 private:
  CXFA_Node* node_;
};

class CXFA_StrokeData {
 public:
  explicit CXFA_StrokeData(CXFA_Node* node) : node_(node) {}

  xfa::Color GetStrokeColor() const;
  void SetStrokeColor(xfa::Color color, bool notify = false);
  XfaMeasurement GetThickness() const;
  void SetThickness(XfaMeasurement thickness, bool notify = false);

 private:
  CXFA_Node* node_;
};

class CXFA_FillData {
 public:
  explicit CXFA_FillData(CXFA_Node* node) : node_(node) {}

  xfa::Color GetFillColor(bool is_text) const;  // without one, text is black and a ground white
  void SetFillColor(xfa::Color color, bool notify = false);

 private:
  CXFA_Node* node_;
};

class CXFA_FontData {
 public:
  explicit CXFA_FontData(CXFA_Node* node) : node_(node) {}
  void SetFontColor(xfa::Color color, bool notify = false);

 private:
  CXFA_Node* node_;
};

class CXFA_SubmitData {
 public:
  explicit CXFA_SubmitData(CXFA_Node& node) : node_(node) {}

  XfaEnum GetSubmitFormat() const { return node_.GetEnumOrUnknown(XfaAttribute::kFormat); }
  CJXQ_WideString GetSubmitTarget() const { return node_.GetTextOrEmpty(XfaAttribute::kTarget); }
  CJXQ_WideString GetSubmitXdpContent() const { return node_.GetTextOrEmpty(XfaAttribute::kXdpContent); }
  bool GetSubmitEmbedPdf() const { return node_.ReadBooleanValue(XfaAttribute::kEmbedPDF).value_or(false); }

 private:
  CXFA_Node& node_;
};

// Where a picture comes from.
class CXFA_ImageData {
 public:
  // The image in the value of a field, or one that stands elsewhere.
  CXFA_ImageData(CXFA_Node& node, bool is_field_value) : node_(node), is_field_value_(is_field_value) {}
  static std::optional<CXFA_ImageData> GetImageOfValue(const CXFA_Node& value);

  CJXQ_WideString GetImageHref() const;
  void SetImageHref(CJXQ_WideView href);

 private:
  CXFA_Node& node_;
  bool is_field_value_;
};

// The fill colour of a border or box.
xfa::Color GetBoxFillColor(const CXFA_Node* box);
