// `color`: colours by their names, as arrays.

#include <array>
#include <cmath>

#include "scripting/forms/classes.h"
#include "scripting/forms/color_arrays.h"

using scripting::Arguments;

namespace {

// Holds the twelve named colours for scripts, which may read them and also assign new ones. An
// assignment changes this instance only; the initial values below return with a new one.
class CJS_Color final : public CJS_EmbedObj {
 public:
  using CJS_EmbedObj::CJS_EmbedObj;

  // The member pointer is a template argument, so one body serves all names and each instantiation
  // is tied to its colour at compile time.
  template <pdf::DeviceColor CJS_Color::*kColor>
  CJS_ScriptValue Get() {
    return scripting::WidgetColorToArray(this->*kColor);
  }
  template <pdf::DeviceColor CJS_Color::*kColor>
  void Set(const CJS_ScriptValue& value) {
    // A value that is no array is an error, but an array with an unknown colour space is silently
    // ignored: after `color.red = ["XYZ", 1]` red is what it was.
    if (!value.IsArrayObject()) throw scripting::ScriptError();
    scripting::ArrayToWidgetColor(value, this->*kColor);
  }

  pdf::DeviceColor transparent = {};
  pdf::DeviceColor black = pdf::GrayColor(0), white = pdf::GrayColor(1);
  pdf::DeviceColor red = pdf::RgbColor(1, 0, 0), green = pdf::RgbColor(0, 1, 0),
                   blue = pdf::RgbColor(0, 0, 1);
  // Kept as CMYK and not converted, so `color.cyan` reads as ["CMYK", 1, 0, 0, 0].
  pdf::DeviceColor cyan = {DAColorType::Cmyk, {1, 0, 0, 0}}, magenta = {DAColorType::Cmyk, {0, 1, 0, 0}},
                   yellow = {DAColorType::Cmyk, {0, 0, 1, 0}};
  // Gray runs from 0 for black to 1 for white, so the darker shade has the smaller number.
  pdf::DeviceColor dark_gray = pdf::GrayColor(0.25f), gray = pdf::GrayColor(0.5f),
                   light_gray = pdf::GrayColor(0.75f);
};

// An array that names no known space does not throw; the result is then the default colour.
pdf::DeviceColor ColorOfArray(const CJS_ScriptValue& array) {
  if (!array.IsArrayObject()) throw scripting::ScriptError();
  pdf::DeviceColor color;
  scripting::ArrayToWidgetColor(array, color);
  return color;
}

CJS_ScriptValue ConvertColor(CJS_Runtime&, const Arguments& arguments) {
  const pdf::DeviceColor color = ColorOfArray(arguments[0]);
  if (arguments.size() < 2) throw scripting::ScriptError();
  const CJXQ_WideString space = arguments[1].ToWideString();
  // The comparison is exact, so "rgb" in lower case, "T" and any unknown name all select None.
  const DAColorType type = space == u"G"      ? DAColorType::Gray
                           : space == u"RGB"  ? DAColorType::Rgb
                           : space == u"CMYK" ? DAColorType::Cmyk
                                              : DAColorType::None;
  return scripting::WidgetColorToArray(ConvertColorType(color, type));
}

int AreColorsEqual(CJS_Runtime&, const Arguments& arguments) {
  constexpr float kSame = 0.0001f;
  // The first colour is converted to the kind of the second, and the comparison happens there.
  // Between different kinds the order of the arguments can therefore matter.
  const pdf::DeviceColor b = ColorOfArray(arguments[1]),
                         a = ConvertColorType(ColorOfArray(arguments[0]), b.type);
  for (size_t i = 0; i < a.components.size(); ++i) {
    // Written as a negated "less than" so that NaN, for which every comparison is false, counts as
    // different. 0.5 and 0.50005 are equal, 0.5 and 0.501 are not. The loop covers the whole
    // array, including slots that the kind does not use.
    if (!(std::abs(a.components[i] - b.components[i]) < kSame)) return 0;
  }
  return 1;
}

// Pairs the getter and setter of one colour under its script name; being constexpr, it can fill
// the constant table below.
template <pdf::DeviceColor CJS_Color::*kColor>
constexpr scripting::ClassMember NamedColor(const char* name) {
  return scripting::Property<&CJS_Color::Get<kColor>, &CJS_Color::Set<kColor>>(name);
}

constexpr scripting::ClassMember kColorMembers[] = {
    NamedColor<&CJS_Color::black>("black"),       NamedColor<&CJS_Color::blue>("blue"),
    NamedColor<&CJS_Color::cyan>("cyan"),         NamedColor<&CJS_Color::dark_gray>("dkGray"),
    NamedColor<&CJS_Color::gray>("gray"),         NamedColor<&CJS_Color::green>("green"),
    NamedColor<&CJS_Color::light_gray>("ltGray"), NamedColor<&CJS_Color::magenta>("magenta"),
    NamedColor<&CJS_Color::red>("red"),           NamedColor<&CJS_Color::transparent>("transparent"),
    NamedColor<&CJS_Color::white>("white"),       NamedColor<&CJS_Color::yellow>("yellow"),
    scripting::Method<&ConvertColor>("convert"),  scripting::Method<&AreColorsEqual>("equal"),
};

}  // namespace

const scripting::NativeClass scripting::kColorClass = {
    .name = "color", .members = kColorMembers, .create = scripting::Create<CJS_Color>};
