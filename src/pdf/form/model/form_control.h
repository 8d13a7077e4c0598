#pragma once

// A widget of a form field, as its appearance needs to know it.

#include <array>
#include <cstdint>
#include <memory>
#include <string_view>

#include "base/byte_string.h"
#include "base/geometry.h"
#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/form/model/default_appearance.h"
#include "pdf/form/model/fwd.h"

class CJXQPDF_Font;

// What a button does while it is pressed.
enum class HighlightingMode { None, Invert, Outline, Push, Toggle };

enum class ScaleWhen { Always, WhenBigger, WhenSmaller, Never };

// How an icon fits its button: the "IF" dictionary, or null.
class CJXQPDF_IconFitDict {
 public:
  explicit CJXQPDF_IconFitDict(const CJXQPDF_Dictionary* dictionary = nullptr) : dictionary_(dictionary) {}

  explicit operator bool() const { return dictionary_; }
  bool IconFitGetFittingBounds() const;     // over the border, too
  CJXQ_PointF IconFitGetAlignment() const;  // how much of the free room lies to the left and below
  ScaleWhen IconFitGetScaleWhen() const;
  bool IconFitIsProportional() const;

 private:
  const CJXQPDF_Dictionary* dictionary_;
};

// The colours, captions and icons of a widget: the "MK" dictionary, or null.
class CJXQPDF_WidgetCharacteristics {
 public:
  explicit CJXQPDF_WidgetCharacteristics(CJXQPDF_Dictionary* dictionary) : dictionary_(dictionary) {}

  bool Has(std::string_view key) const;
  CJXQ_WideString WidgetCharacteristicsGetCaption(std::string_view key) const;
  CJXQPDF_Stream* GetIcon(std::string_view key) const;
  CJXQPDF_IconFitDict GetIconFit() const;
  int WidgetCharacteristicsGetRotation() const;
  int GetTextPosition() const;
  pdf::DeviceColor GetColor(std::string_view key) const;
  uint32_t WidgetCharacteristicsGetColor(std::string_view key) const;  // ARGB; 0 without a colour

 private:
  CJXQPDF_Dictionary* dictionary_;
};

class CJXQPDF_FormControl {
 public:
  CJXQPDF_FormControl(CJXQPDF_FormField& field, CJXQPDF_Dictionary& widget)
      : field_(field), widget_(widget) {}

  CJXQPDF_FormField& GetField() const { return field_; }
  CJXQPDF_Dictionary& GetWidget() const { return widget_; }

  // ---- Check boxes and radio buttons ----

  // The name under which the checked appearance is stored; empty if there is none.
  CJXQ_ByteString FormControlGetOnState() const;
  // The name under which one is to be stored.
  CJXQ_ByteString FormControlGetOnStateName() const;
  CJXQ_WideString FormControlGetExportValue() const;
  // The name of the state that shows; "Off" if none is told.
  std::string_view GetPresentState() const;
  bool FormControlIsChecked() const;
  bool FormControlIsDefaultChecked() const;
  // Checks this control alone. True if that changed it.
  bool FormControlSetChecked(bool checked);

  // ---- Text ----

  int FormControlGetAlignment() const;  // 0 left, 1 centre, 2 right
  CJXQPDF_DAString FormControlGetDefaultAppearance() const;
  // Changes it in memory only, until it is set to the empty text.
  void FormControlSetDefaultAppearance(std::string_view text) { default_appearance_ = text; }
  std::shared_ptr<CJXQPDF_Font> FormControlGetDefaultFont() const;

  // ---- Looks ----

  HighlightingMode FormControlGetHighlightingMode() const;
  CJXQPDF_WidgetCharacteristics GetCharacteristics() const;
  void FormControlSetIcon(std::string_view key, const CJXQPDF_Stream& icon);

 private:
  CJXQPDF_FormField& field_;
  CJXQPDF_Dictionary& widget_;
  CJXQ_ByteString default_appearance_;
};
