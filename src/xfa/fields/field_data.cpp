/*
 * Translates a field's value between the plain form that is stored, the text that people see or
 * type, and the text for bound data. GetValue goes outwards: it finds the picture for the wanted
 * kind and formats by it. SetValue goes inwards: ReadValue turns text into a plain value by
 * picture or locale and limits its digits, and StoreValue writes that value together with its
 * bound form. The ui node and the locale are looked up on first use and then kept, so code that
 * reads ui_element_ directly relies on an earlier GetUiNode or GetUiElement.
 */
#include "xfa/fields/field_data.h"

#include <algorithm>

#include "xfa/fields/field_numbers.h"
#include "xfa/fields/field_ui.h"
#include "xfa/fields/property_views.h"
#include "xfa/locale/canonical_value.h"
#include "xfa/locale/decimal.h"
#include "xfa/model/document.h"

namespace {

constexpr XfaWrite kByUser{.notify = true, .sync_data = true};

CXFA_Node* PictureBelow(const CXFA_Node& node, XfaElement parent) {
  const CXFA_Node* const holder = node.FindChildByElement(parent);
  return holder ? holder->FindChildByElement(XfaElement::kPicture) : nullptr;
}

// Calculations answer whatever their last statement was.
bool LooksLikeNumber(CJXQ_WideView text) {
  // Looks at the characters, not at their order: "1e5" and "-3.0" pass, "1,5" fails for its comma
  // and "e-" for lack of a digit.
  return text.find_first_not_of(u"0123456789+-.eE ") == text.npos &&
         text.find_first_of(u"0123456789") != text.npos;
}

XfaValueType ValueTypeOf(const CXFA_Node& node, IJXQ_LocaleMgr& locales) {
  // The cast is there because CreateFieldValue takes a node that may be changed, while only the
  // type is wanted here.
  return CreateFieldValue(const_cast<CXFA_Node&>(node), locales).GetType();
}

// Many leave out the 0 of "03.04.2025" and "07:30".
CJXQ_WideString WithShortNumbers(CJXQ_WideView picture) {
  CJXQ_WideString result;
  for (size_t i = 0, run = 0; i < picture.size(); i += run) {
    // Length of the run of equal characters that starts at i. At the end of the picture nothing
    // else is found, so the size takes the place of npos.
    run = std::min(picture.find_first_not_of(picture[i], i), picture.size()) - i;
    // Only runs of exactly two are shortened: "DD.MM.YYYY" becomes "D.M.YYYY", while the three
    // letters of "MMM" stay.
    const bool is_number = run == 2 && CJXQ_WideView(u"DMHhKk").find(picture[i]) != picture.npos;
    result.append(picture.substr(i, is_number ? 1 : run));
  }
  return result;
}

// Many write out the year where the form has two digits of it, or the other way round. Two digits in front
// may as well be a day.
CJXQ_WideString WithOtherYear(CJXQ_WideString picture) {
  const size_t year = picture.find(u"YY");
  if (year == picture.npos) return picture;
  const bool is_long = CJXQ_WideView(picture).substr(year).starts_with(u"YYYY");
  // "DD.MM.YYYY" becomes "DD.MM.YY" and "YY/MM/DD" becomes "YYYY/MM/DD", but "YYYY-MM-DD" stays,
  // because a day or month follows the year.
  if (is_long && picture.find_first_of(u"DM", year) != picture.npos) return picture;
  return picture.replace(year, is_long ? 4 : 2, is_long ? u"YY" : u"YYYY");
}

// "1.5" as "1,5" in German.
CJXQ_WideString WithLocalPoint(CJXQ_WideString number, const IJXQ_Locale& locale) {
  const size_t point = number.find(u'.');
  const std::optional<CJXQ_WideString> symbol = locale.GetNumberSymbol(xfa::NumberSymbol::kDecimal);
  return point != number.npos && symbol ? number.replace(point, 1, *symbol) : number;
}

CJXQ_WideString PatternOfLocale(const IJXQ_Locale& locale, XfaValueType type, xfa::DateTimeStyle style) {
  const CJXQ_WideString date = locale.GetDatePattern(style).value_or(CJXQ_WideString());
  const CJXQ_WideString time = locale.GetTimePattern(style).value_or(CJXQ_WideString());
  if (type == XfaValueType::kDate) return date;
  if (type == XfaValueType::kTime) return time;
  // Other types get an empty pattern, which GetValue and ReadValue treat like no picture. That is
  // how numbers reach their own handling by locale.
  return type == XfaValueType::kDateTime ? date + u"T" + time : CJXQ_WideString();
}

}  // namespace

void CXFA_FieldData::ResolveUi() {
  // The flag is set before the search, so a field without a ui is not searched again either.
  if (std::exchange(ui_resolved_, true)) return;
  const xfa::FieldUi ui = ResolveFieldUi(node_);
  ui_ = ui.node;
  // A group counts as a group, whatever its ui contains.
  ui_element_ = node_.Is(XfaElement::kExclGroup) ? XfaElement::kExclGroup : ui.content_type;
}

CXFA_Node* CXFA_FieldData::GetUiNode() {
  ResolveUi();
  return ui_;
}

std::optional<XfaElement> CXFA_FieldData::GetUiElement() {
  ResolveUi();
  return ui_element_;
}

IJXQ_Locale* CXFA_FieldData::GetLocale() {
  // A locale that was not found is remembered as well, so callers have to expect null each time.
  if (std::exchange(locale_resolved_, true)) return locale_;
  IJXQ_LocaleMgr* const locales = node_.GetDocument().GetLocaleMgr();
  const std::optional<CJXQ_WideString> name = node_.FindLocaleName();
  if (locales && name) locale_ = *name == u"ambient" ? locales->DefaultLocale() : locales->FindLocale(*name);
  return locale_;
}

std::optional<CJXQ_WideString> CXFA_FieldData::GetPictureFor(xfa::ValueKind kind) {
  if (kind == xfa::ValueKind::kRaw) return std::nullopt;
  if (kind == xfa::ValueKind::kDataBinding) {
    // Without a "bind" node there is no picture at all, with one that lacks a picture it is empty.
    // Callers here treat both alike.
    if (!node_.FindChildByElement(XfaElement::kBind)) return std::nullopt;
    CXFA_Node* const picture = PictureBelow(node_, XfaElement::kBind);
    return picture ? picture->GetContentText() : CJXQ_WideString();
  }
  const bool is_display = kind == xfa::ValueKind::kDisplay;
  // HasOwnPicture has made sure that the picture exists, so it can be used without a test. Data
  // bindings, for which it just says true, have returned before.
  if (HasOwnPicture(kind))
    return PictureBelow(node_, is_display ? XfaElement::kFormat : XfaElement::kUi)->GetContentText();
  const IJXQ_Locale* const locale = GetLocale();
  if (!locale) return std::nullopt;
  // Without its own picture a field shows the medium style of its locale and is edited in the
  // short one.
  return PatternOfLocale(*locale, ValueTypeOf(node_, *node_.GetDocument().GetLocaleMgr()),
                         is_display ? xfa::DateTimeStyle::kMedium : xfa::DateTimeStyle::kShort);
}

bool CXFA_FieldData::HasOwnPicture(xfa::ValueKind kind) const {
  if (kind == xfa::ValueKind::kDataBinding) return true;
  const bool is_display = kind == xfa::ValueKind::kDisplay;
  CXFA_Node* const picture = PictureBelow(node_, is_display ? XfaElement::kFormat : XfaElement::kUi);
  return picture && !picture->GetContentText().empty();
}

// Nothing when the picture cannot hold the value. For display, numbers that are too long for it come without
// it.
std::optional<CJXQ_WideString> CXFA_FieldData::FormatValue(CJXQ_WideView value, CJXQ_WideView picture,
                                                           bool is_shown) {
  IJXQ_Locale* const locale = GetLocale();
  if (!locale) return std::nullopt;
  IJXQ_LocaleMgr& locales = *node_.GetDocument().GetLocaleMgr();
  const XfaValueType type = ValueTypeOf(node_, locales);
  const bool is_number =
      type == XfaValueType::kInteger || type == XfaValueType::kDecimal || type == XfaValueType::kFloat;
  // A text of spaces alone becomes empty: nothing is found, and the size limits what is cut off.
  if (is_number) value.remove_prefix(std::min(value.find_first_not_of(u' '), value.size()));
  // A date field may hold a moment, of which it shows its part.
  if (type == XfaValueType::kDate || type == XfaValueType::kTime) {
    // From "2025-04-03T07:30:00" a date field formats only "2025-04-03". If the picture does not
    // take the part, the whole value is tried below.
    if (const std::optional<xfa::DateAndTime> parts = xfa::SplitDateTime(value)) {
      const CJXQ_WideString& part = type == XfaValueType::kDate ? parts->date : parts->time;
      if (auto shown = CXFA_CanonicalValue(type, part, locales).FormatByClause(picture, locale)) return shown;
    }
  }
  const CXFA_CanonicalValue canonical(type, value, locales);
  return is_shown ? canonical.FormatForDisplay(picture, locale) : canonical.FormatByClause(picture, locale);
}

CJXQ_WideString CXFA_FieldData::GetValue(xfa::ValueKind kind) {
  CJXQ_WideString value = GetRawValue();
  const bool is_shown = kind == xfa::ValueKind::kDisplay || kind == xfa::ValueKind::kEdit;
  if (is_shown) value = SaveToDisplay(value);
  std::optional<CJXQ_WideString> picture = GetPictureFor(kind);
  // This call also resolves ui_element_, which the branches below read. It must stay in front of
  // them.
  if (!GetUiNode()) return value;

  if (ui_element_ == XfaElement::kChoiceList && kind == xfa::ValueKind::kDisplay) {
    const std::vector<int> selected = GetSelectedIndices();
    if (!selected.empty()) {
      const std::vector<CJXQ_WideString> labels = GetListItems(false);
      // Only the first selected item is shown. An index past the labels falls through to the
      // picture.
      if (selected[0] < static_cast<int>(labels.size())) return labels[selected[0]];
    }
  } else if (ui_element_ == XfaElement::kNumericEdit && kind == xfa::ValueKind::kDisplay &&
             (!picture || picture->empty()) && GetLocale()) {
    return xfa::GroupNumber(xfa::NormalizeNumber(value, GetFracDigits()), *GetLocale());
  } else if (ui_element_ == XfaElement::kNumericEdit && kind == xfa::ValueKind::kEdit &&
             (!picture || picture->empty()) && GetLocale()) {
    // For editing only the decimal point changes: "1234.5" becomes "1234,5" in German, without
    // grouping. What is no number is left as it is.
    return LooksLikeNumber(value) ? WithLocalPoint(value, *GetLocale()) : value;
  }
  if (!picture || picture->empty()) return value;
  // An empty value is formatted only if the picture says what to show for it, in a "null{" clause.
  if (value.empty() && picture->find(u"null{") == picture->npos) return value;
  // A value that the picture cannot hold is shown without it rather than lost.
  return FormatValue(value, *picture, /*is_shown=*/true).value_or(value);
}

std::optional<int> CXFA_FieldData::ReadDigits(XfaAttribute limit) const {
  const CXFA_Node* const holder = node_.FindChildByElement(XfaElement::kValue);
  const CXFA_Node* const decimal = holder ? holder->FindChildByElement(XfaElement::kDecimal) : nullptr;
  // Only a field whose value is a "decimal" node has limits. FitDigits passes -1 for a missing
  // one.
  return decimal ? decimal->ReadIntegerValue(limit) : std::nullopt;
}

bool CXFA_FieldData::IsPercentage() {
  if (GetUiElement() != XfaElement::kNumericEdit || !GetLocale()) return false;
  const CJXQ_FormatString format(*node_.GetDocument().GetLocaleMgr(), GetLocale());
  const auto shows_percent = [&](xfa::ValueKind kind) {
    return std::ranges::any_of(CJXQ_FormatString::SplitPattern(GetPictureFor(kind).value_or(u"")),
                               [&](CJXQ_WideView part) { return format.ShowsPercent(part); });
  };
  using enum xfa::ValueKind;
  // An edit picture of its own must show a percentage too. Otherwise the display picture decides,
  // since people type what they see.
  return shows_percent(kDisplay) && (!HasOwnPicture(kEdit) || shows_percent(kEdit));
}

// Nothing when there are too many digits before the point. Those behind it are counted as people see them.
std::optional<CJXQ_WideString> CXFA_FieldData::FitDigits(CJXQ_WideView value) {
  // Zero is kept whatever the limits are.
  if (value == u"0") return CJXQ_WideString(value);
  int fraction_digits = GetFracDigits().value_or(-1);
  // A percentage is stored as a fraction: with 1 digit allowed, 1 + 2 = 3 are kept, so 12.5% can
  // stand as 0.125.
  if (fraction_digits >= 0 && IsPercentage()) fraction_digits += 2;
  return xfa::LimitDigits(value, GetLeadDigits().value_or(-1), fraction_digits);
}

// Expects what ReadValue has seen to: a locale and a resolved ui_element_. The picture is tried as
// it stands first, and looser readings come only after it has failed.
std::optional<CJXQ_WideString> CXFA_FieldData::ReadByPicture(CJXQ_WideView value,
                                                             const CJXQ_WideString& picture,
                                                             xfa::ValueKind kind) {
  IJXQ_LocaleMgr& locales = *node_.GetDocument().GetLocaleMgr();
  const auto read = [&](CJXQ_WideView text, CJXQ_WideView clause) -> std::optional<CJXQ_WideString> {
    const CXFA_CanonicalValue typed(ValueTypeOf(node_, locales), text, clause, GetLocale(), locales);
    // Whoever leaves out the year does not mean 1900.
    const bool lacks_year = clause.find(u'Y') != clause.npos && typed.GetValue().starts_with(u"1900-") &&
                            text.find(u"1900") == text.npos;
    return typed.IsValid() && !lacks_year ? std::optional(typed.GetValue()) : std::nullopt;
  };
  if (auto stored = read(value, picture)) return stored;
  // Data must fit its picture exactly. The variants below are for what people type.
  if (kind == xfa::ValueKind::kDataBinding) return std::nullopt;
  if (ui_element_ == XfaElement::kDateTimeEdit || !HasOwnPicture(kind)) {
    const CJXQ_WideString other_year = WithOtherYear(picture);
    // For "DD.MM.YYYY" these are "DD.MM.YY", "D.M.YYYY" and "D.M.YY", and the first that reads the
    // text wins.
    for (const CJXQ_WideString& clause :
         {other_year, WithShortNumbers(picture), WithShortNumbers(other_year)}) {
      if (auto stored = read(value, clause)) return stored;
    }
  }
  if (ui_element_ != XfaElement::kNumericEdit) return std::nullopt;
  // "-100" may lack the money sign or the brackets of the picture, which then holds for the digits alone.
  const std::optional<CJXQ_WideString> number = xfa::ReadLocalNumber(value, *GetLocale());
  if (!number) return std::nullopt;
  // Cuts off one character if there is a minus, otherwise none. For "-100" the picture must read
  // "100" as exactly "100", and then "-100" is returned with its sign. If the picture makes
  // another number of the digits, the text is refused.
  const CJXQ_WideString digits = number->MidFrom(number->starts_with(u'-'));
  return read(WithLocalPoint(digits, *GetLocale()), picture) == digits ? number : std::nullopt;
}

std::optional<CJXQ_WideString> CXFA_FieldData::ReadValue(CJXQ_WideView value, xfa::ValueKind kind) {
  // Empty is a valid reading, no value at all means that the text cannot be read. SetValue depends
  // on the difference.
  if (value.empty()) return CJXQ_WideString();
  const std::optional<CJXQ_WideString> picture = GetPictureFor(kind);
  const bool is_number = GetUiElement() == XfaElement::kNumericEdit;
  const bool is_local = kind == xfa::ValueKind::kEdit || kind == xfa::ValueKind::kDisplay;
  // Comes before the picture. A text that cannot be read as a percentage still gets its chance
  // there.
  if (is_local && IsPercentage()) {
    if (const auto number = xfa::ReadPercentage(value, *GetLocale())) return FitDigits(*number);
  }
  std::optional<CJXQ_WideString> read = CJXQ_WideString(value);
  if (picture && !picture->empty() && GetLocale()) {
    read = ReadByPicture(value, *picture, kind);
    // Has to return here, because an empty text has no digit and would be refused as a number
    // below.
    if (read && read->empty()) return read;  // what the picture shows for no value
  } else if (is_number && is_local && GetLocale()) {
    const std::optional<CJXQ_WideString> number = xfa::ReadLocalNumber(value, *GetLocale());
    // A plain number is kept as it is even if the locale cannot read it. Anything else the locale
    // cannot read is refused.
    if (number || !xfa::IsPlainNumber(value)) read = number;
  }
  if (!is_number || !read) return read;
  return LooksLikeNumber(*read) ? FitDigits(*read) : std::nullopt;
}

bool CXFA_FieldData::SetValue(CJXQ_WideView value, xfa::ValueKind kind) {
  if (!value.empty()) {
    MarkNull(false);
  } else if (!GetRawValue().empty()) {
    is_null_ = false;  // it may have come with the form's data
  }
  if (node_.Is(XfaElement::kExclGroup)) {
    SelectMemberByValue(value, kByUser);
    return true;
  }
  // A filled-in value for a field without a ui is not stored, yet it counts as accepted.
  if (!value.empty() && !GetUiNode()) return true;
  const std::optional<CJXQ_WideString> read = ReadValue(value, kind);
  // A number field keeps its old value when the text cannot be read. Other fields store the text
  // as typed, and the caller still gets false.
  if (read || ui_element_ != XfaElement::kNumericEdit)
    StoreValue(read.value_or(CJXQ_WideString(value)), kByUser);
  return read.has_value();
}

void CXFA_FieldData::StoreValue(CJXQ_WideView value, XfaWrite how) {
  CJXQ_WideString data = node_.IsContainer() ? ApplyBindPicture(value) : CJXQ_WideString(value);
  // What a person has entered is not rounded, unless it would be read as another number.
  const bool loses_digits = GetUiElement() == XfaElement::kNumericEdit && LooksLikeNumber(value) &&
                            CJXQ_DecimalNumber(RemoveBindPicture(data)).CompareTo(CJXQ_DecimalNumber(value));
  // The plain value replaces the rounded text only if the picture reads it back unchanged. Where
  // the picture takes the point for grouping, "1.239" would come back as "1239", so the rounded
  // text stays.
  if (loses_digits && RemoveBindPicture(value) == value) data = value;
  node_.WriteContent(value, data, how);
}

CJXQ_WideString CXFA_FieldData::ApplyBindPicture(CJXQ_WideView value) {
  const CXFA_Node* const holder = node_.FindChildByElement(XfaElement::kValue);
  CXFA_Node* const picture = PictureBelow(node_, XfaElement::kBind);
  // A field whose value node has no content yet passes the value on without the picture.
  if (value.empty() || !picture || !holder || !holder->GetFirstChild()) return CJXQ_WideString(value);
  const CJXQ_WideString clause = picture->GetContentText();
  if (clause.empty()) return CJXQ_WideString(value);
  // Formats strictly, not as for display. If the picture cannot hold the value, the data gets it
  // plain.
  return FormatValue(value, clause, /*is_shown=*/false).value_or(CJXQ_WideString(value));
}

CJXQ_WideString CXFA_FieldData::RemoveBindPicture(CJXQ_WideView value) {
  CXFA_Node* const picture = PictureBelow(node_, XfaElement::kBind);
  const CJXQ_WideString clause = picture ? picture->GetContentText() : CJXQ_WideString();
  if (value.empty() || clause.empty() || !GetLocale()) return CJXQ_WideString(value);
  IJXQ_LocaleMgr& locales = *node_.GetDocument().GetLocaleMgr();
  const CXFA_CanonicalValue read(ValueTypeOf(node_, locales), value, clause, GetLocale(), locales);
  // A text that does not fit the picture is returned unchanged, as is one without a picture, so
  // StoreValue sees no difference in either case.
  return read.IsValid() ? read.GetValue() : CJXQ_WideString(value);
}

// In degrees, from whole quarter turns: 1 gives 90 and 3 give 270.
int CXFA_FieldData::GetRotation() const { return xfa::QuarterTurns(node_) * 90; }
