/*
 * Turns attribute values of many C++ types into one form, a list of variants under an AttrType,
 * and picks single values out of it. GetAttrInfo finds the stored attribute and calls its virtual
 * Read, which goes to the Describe overload chosen at compile time for the type of the value. The
 * getters for one value share ValueOr, which builds that whole list on each call and then copies
 * one slot out.
 */
#include "layout/elements/tree/attribute_reader.h"

namespace layout {
namespace {

using enum AttrType;
using Value = AttrValues::Value;

// An unset value still takes up its slot, as std::monostate, so the values after it keep their
// index.
template <class T>
Value Unless(bool unset, T value) {
  return unset ? Value() : Value(value);
}

// The sides come out as left, bottom, right, top, so index 3 is the top one.
template <class T, class Convert>
AttrValues DescribeSides(AttrType type, const PerSide<T>& sides, Convert convert) {
  return {type, {convert(sides.left), convert(sides.bottom), convert(sides.right), convert(sides.top)}};
}

// `kNone` becomes kNoCode and not an empty slot, so GetAttrEnum returns kNoCode for it and not the
// fallback.
template <class Enum>
requires std::is_enum_v<Enum> AttrValues Describe(Enum value) {
  return {kEnum, {value == Enum::kNone ? kNoCode : static_cast<Code>(value)}};
}
AttrValues Describe(int value) { return {kInt, {Unless(value == kNoIndex, value)}}; }
AttrValues Describe(float value) { return {kFloat, {Unless(std::isnan(value), value)}}; }
AttrValues Describe(Argb value) { return {kColor, {Unless(value == 0, value)}}; }
AttrValues Describe(const ElementRef& reference) { return {kElement, {reference.Get()}}; }
AttrValues Describe(const TociInfo& entry) { return Describe(entry.page_number); }
AttrValues Describe(const UnderlineValues&) { return {}; }
// A side that is NaN is passed on as a value, while a single NaN float reads as unset.
AttrValues Describe(const PerSide<float>& sides) {
  return DescribeSides(kFloatArray, sides, std::identity());
}
AttrValues Describe(const PerSide<Argb>& sides) { return DescribeSides(kColorArray, sides, std::identity()); }

AttrValues Describe(const PerSide<BorderStyle>& sides) {
  return DescribeSides(kEnumArray, sides, [](BorderStyle style) {
    return Unless(style == BorderStyle::kNone, static_cast<Code>(style));
  });
}

AttrValues Describe(const CJXQDFLR_Rect& rect) {
  return DescribeSides(kFloatArray, PerSide<float>{rect.left, rect.bottom, rect.right, rect.top},
                       [&](float edge) { return Unless(rect.IsEmpty(), edge); });
}

template <size_t kCount>
AttrValues Describe(const std::array<int, kCount>& numbers) {
  return {kIntArray, {numbers.begin(), numbers.end()}};
}

AttrValues Describe(const AltTextIndex& index) {
  // One negative part makes the whole index absent: {2, 0, -1} gives no values, {2, 0, 1} gives
  // three.
  if (index.entry < 0 || index.item < 0 || index.value < 0) return {};
  return Describe(std::array{index.entry, index.item, index.value});
}

AttrValues Describe(const std::vector<ElementRef>& references) {
  AttrValues described{kElementArray};
  // A retired target stays in the list as null, so positions match those of the stored vector.
  for (const ElementRef& reference : references) described.values.emplace_back(reference.Get());
  return described;
}

AttrValues DescribeSpan(const CellSpan& span, Code key) {
  // The key kRowColSpan itself gives nothing: a reader has to ask for one of the halves.
  if (key != attr::kRowSpan && key != attr::kColumnSpan) return {};
  const CJXQDFLR_IntRange range = key == attr::kRowSpan ? span.rows : span.columns;
  return range.IsEmpty() ? AttrValues{} : Describe(std::array{range.begin, range.Length()});
}

template <class T>
T ValueOr(const AttributeMap& element, Code key, int index, AttrType single, AttrType array, T fallback) {
  const AttrValues found = GetAttrInfo(element, key);
  // Codes and colours share uint32_t in the variant, so it is this check of the type that keeps a
  // colour from being returned as a code. Index 1 on a single value gives the fallback too.
  if ((found.type != single && found.type != array) || index < 0 || index >= std::ssize(found.values))
    return fallback;
  const T* value = std::get_if<T>(&found.values[index]);
  return value ? *value : fallback;
}

}  // namespace

AttrValues GetAttrInfo(const AttributeMap& element, Code key) {
  if (key == attr::kColumnBlockType.code || key == attr::kGenerateByTBPTable.code) return {};
  const bool is_span = key == attr::kRowSpan || key == attr::kColumnSpan;
  // Both halves lie in one CellSpan under kRowColSpan. Read still gets the key that was asked for,
  // to tell which half is meant.
  const CJXQDFLR_StructureAttr* attribute = element.FindAttr(is_span ? attr::kRowColSpan.code : key);
  return attribute ? attribute->Read(key) : AttrValues{};
}

Code GetAttrEnum(const AttributeMap& element, Code key, Code fallback, int index) {
  return ValueOr(element, key, index, kEnum, kEnumArray, fallback);
}

int GetAttrInt(const AttributeMap& element, Code key, int fallback, int index) {
  return ValueOr(element, key, index, kInt, kIntArray, fallback);
}

float GetAttrFloat(const AttributeMap& element, Code key, float fallback, int index) {
  return ValueOr(element, key, index, kFloat, kFloatArray, fallback);
}

Argb GetAttrColor(const AttributeMap& element, Code key, Argb fallback, int index) {
  return ValueOr(element, key, index, kColor, kColorArray, fallback);
}

CJXQDFLR_StructureElement* GetAttrElement(const AttributeMap& element, Code key, int index) {
  return ValueOr<CJXQDFLR_StructureElement*>(element, key, index, kElement, kElementArray, nullptr);
}

template <class T>
TypedAttr<T>::TypedAttr(AttrKey<T> key) : CJXQDFLR_StructureAttr(key.code) {
  if constexpr (std::is_same_v<T, int>) value = key.initial;
  // GetAttr takes NaN for unset, so an attribute that was created but not yet written still gives
  // the fallback.
  if constexpr (std::is_same_v<T, float>) value = kNaN;
}

template <class T>
std::unique_ptr<CJXQDFLR_StructureAttr> TypedAttr<T>::Clone() const {
  return std::make_unique<TypedAttr>(*this);
}

template <class T>
AttrValues TypedAttr<T>::Read([[maybe_unused]] Code asked_key) const {
  // CellSpan has no Describe overload, because its result depends on the key as well as on the
  // value.
  if constexpr (std::is_same_v<T, CellSpan>) {
    return DescribeSpan(value, asked_key);
  } else {
    return Describe(value);
  }
}

// The member functions are defined only in this source file, so others link against these
// instantiations. To compile here, a type needs a Describe overload or has to be an enum with a
// `kNone`.
template class TypedAttr<int>;
template class TypedAttr<float>;
template class TypedAttr<Argb>;
template class TypedAttr<std::array<int, 2>>;
template class TypedAttr<std::array<int, 3>>;
template class TypedAttr<PerSide<float>>;
template class TypedAttr<PerSide<Argb>>;
template class TypedAttr<PerSide<BorderStyle>>;
template class TypedAttr<CJXQDFLR_Rect>;
template class TypedAttr<ElementRef>;
template class TypedAttr<std::vector<ElementRef>>;
template class TypedAttr<AltTextIndex>;
template class TypedAttr<CellSpan>;
template class TypedAttr<TociInfo>;
template class TypedAttr<UnderlineValues>;
template class TypedAttr<BlockAlignment>;
template class TypedAttr<Decoration>;
template class TypedAttr<FormType>;
template class TypedAttr<LeaderDots>;
template class TypedAttr<LineAlignment>;
template class TypedAttr<LRMode>;
template class TypedAttr<Placement>;
template class TypedAttr<RunDirection>;
template class TypedAttr<Script>;
template class TypedAttr<SplitLine>;
template class TypedAttr<WritingMode>;

}  // namespace layout
