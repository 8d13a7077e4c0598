#pragma once

// A field, draw, exclusion group or subform as its user sees it: values through their pictures, choices,
// states.

#include <optional>
#include <vector>

#include "xfa/model/node.h"

namespace xfa {

enum class ValueKind { kRaw, kDisplay, kEdit, kDataBinding };
enum class CheckState { kOn, kOff, kNeutral };

}  // namespace xfa

class CXFA_FieldData {
 public:
  explicit CXFA_FieldData(CXFA_Node& node) : node_(node) {}

  CXFA_Node& GetNode() const { return node_; }

  // The child of "ui" that says what kind of field it is; made for fields that have none.
  CXFA_Node* GetUiNode();
  std::optional<XfaElement> GetUiElement();  // kExclGroup for a group
  IJXQ_Locale* GetLocale();                  // may be null

  CJXQ_WideString GetRawValue() const;  // of a group, what the member that is on stands for
  CJXQ_WideString GetValue(xfa::ValueKind kind);
  // Returns nothing when neither the form nor the locale has one.
  std::optional<CJXQ_WideString> GetPictureFor(xfa::ValueKind kind);
  // Returns a text as the field would store it. Nothing when it does not fit its picture, or has more digits
  // than the field takes.
  std::optional<CJXQ_WideString> ReadValue(CJXQ_WideView value, xfa::ValueKind kind);
  // Returns false for a text that cannot be read; a number is then not stored.
  bool SetValue(CJXQ_WideView value, xfa::ValueKind kind);
  void StoreValue(CJXQ_WideView value, XfaWrite how);
  CJXQ_WideString ApplyBindPicture(CJXQ_WideView value);
  CJXQ_WideString RemoveBindPicture(CJXQ_WideView value);
  bool IsNull() const { return is_null_; }
  bool WasNull() const { return was_null_; }  // before the last SetValue
  void MarkNull(bool is_null) {               // for values that are written past SetValue
    was_null_ = is_null_;
    is_null_ = is_null;
  }
  void ForgetValues() { is_null_ = was_null_ = true; }  // as in a form that was never filled
  int GetRotation() const;                              // 0, 90, 180 or 270
  // Of decimal numbers: how many digits they may have before and after the point, -1 for any.
  std::optional<int> GetLeadDigits() const { return ReadDigits(XfaAttribute::kLeadDigits); }
  std::optional<int> GetFracDigits() const { return ReadDigits(XfaAttribute::kFracDigits); }

  // ---- Lists ----

  XfaEnum GetListOpenMode();
  bool IsListBoxMode();
  int CountListItems(bool saved);
  std::vector<CJXQ_WideString> GetListItems(bool saved);  // what is stored, or what is shown
  CJXQ_WideString SaveToDisplay(CJXQ_WideView value);
  CJXQ_WideString DisplayToSave(CJXQ_WideView text);
  std::vector<CJXQ_WideString> GetSelectedValues();
  std::vector<int> GetSelectedIndices();
  int CountSelected();
  bool IsItemSelected(int index);
  void SelectItem(int index, bool selected, XfaWrite how);
  void SelectIndices(const std::vector<int>& indices, XfaWrite how);
  void ClearSelection(XfaWrite how);
  void InsertListItem(CJXQ_WideView label, CJXQ_WideView value, int index, bool notify);
  void DeleteListItem(int index, XfaWrite how);  // negative: all

  // ---- Check boxes, radio buttons and their groups ----

  xfa::CheckState GetCheckIndex();
  void SetCheckIndex(xfa::CheckState state, bool notify);
  CXFA_Node* FindSelectedMember() const;
  CXFA_Node* SelectMemberByName(CJXQ_WideView name, bool notify);
  void SelectMemberByValue(CJXQ_WideView value, XfaWrite how);

 private:
  void ResolveUi();
  bool HasOwnPicture(xfa::ValueKind kind) const;  // else its locale's holds
  std::optional<CJXQ_WideString> ReadByPicture(CJXQ_WideView value, const CJXQ_WideString& picture,
                                               xfa::ValueKind kind);
  std::optional<CJXQ_WideString> FormatValue(CJXQ_WideView value, CJXQ_WideView picture, bool is_shown);
  std::optional<int> ReadDigits(XfaAttribute limit) const;
  std::optional<CJXQ_WideString> FitDigits(CJXQ_WideView value);
  bool IsPercentage();  // it shows 0.08 as "8%"; people then type the 8
  void StoreGroupValue(CXFA_Node& group, CJXQ_WideView value, XfaWrite how);

  CXFA_Node& node_;
  CXFA_Node* ui_ = nullptr;
  std::optional<XfaElement> ui_element_;
  IJXQ_Locale* locale_ = nullptr;
  bool ui_resolved_ = false;
  bool locale_resolved_ = false;
  bool is_null_ = true;
  bool was_null_ = true;
};
