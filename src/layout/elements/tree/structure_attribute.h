#pragma once

// What steps note on structure elements for later steps and for the caller. A key knows the type of its
// value:
//
//   cell.SetAttr(attr::kRowColSpan, {.rows = {0, 1}, .columns = {2, 4}});
//   if (HasCode(*child, attr::kPlacement, Placement::kBackground)) ...

#include <array>
#include <memory>
#include <type_traits>
#include <vector>

#include "base/wide_string.h"
#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/elements/fwd.h"
#include "layout/elements/tree/kinds_and_codes.h"

namespace layout {

// ---- Values

// Finds nothing once its target has been retired.
class ElementRef {
 public:
  ElementRef(CJXQDFLR_StructureElement* target = nullptr) : target_(target) {}

  CJXQDFLR_StructureElement* Get() const;

 private:
  CJXQDFLR_StructureElement* target_;
};

// The rows and columns that a cell covers; either may be null.
struct CellSpan {
  CJXQDFLR_IntRange rows{}, columns{};
};

// Where in the document's legends a symbol is explained.
struct AltTextIndex {
  int entry = -1, item = -1, value = -1;
};

// A line of a printed table of contents.
struct TociInfo {
  CJXQ_WideString title;
  int page_number = -1;  // as printed
  CJXQ_WideString page_text;
  int flags = 0;
};

// An underline that was typed.
struct UnderlineValues {
  enum class Kind : uint8_t { kNone, kDots, kTildes };

  CJXQDFLR_RangeList extents;  // along the line
  Kind kind = Kind::kNone;
};

// What a block is to the columns around it.
enum ColumnBlockType : int {
  kColumnBlock = 1,  // a piece of columns that were found in one go
  kTableBlock = 3,   // may be a table without rules
  kHeaderBlock = 4,  // a head whose parts stand over columns, as those of a table do
};

// ---- Keys

template <class T>
struct AttrKey {
  Code code;
  int initial = 0;  // of a new integer; a new float is NaN, all else T{}
};

namespace attr {

// Returns what it is
inline constexpr AttrKey<Decoration> kDecoration{ToCode("dert")};
inline constexpr AttrKey<LRMode> kLRMode{ToCode("lrme")};
inline constexpr AttrKey<Placement> kPlacement{ToCode("pcmt")};
inline constexpr AttrKey<Argb> kColor{ToCode("colr")};
inline constexpr AttrKey<int> kRotation{ToCode("rtat")};  // in degrees
inline constexpr AttrKey<int> kWeakWatermark{ToCode("wkwk")};
inline constexpr AttrKey<int> kRepeatPage{ToCode("rptp")};
inline constexpr AttrKey<int> kSlideCount{ToCode("sldc")};

// Lines and spans
inline constexpr AttrKey<WritingMode> kWritingMode{ToCode("wmmd")};
inline constexpr AttrKey<RunDirection> kDirection{ToCode("drtn")};
inline constexpr AttrKey<LineAlignment> kLineAlignment{ToCode("lial")};
inline constexpr AttrKey<float> kLineHeight{ToCode("liht")};
inline constexpr AttrKey<CJXQDFLR_Rect> kBaseline{ToCode("blln")};
inline constexpr AttrKey<float> kBaselineShift{ToCode("blsf")};
inline constexpr AttrKey<Script> kScriptValue{ToCode("sptv")};
inline constexpr AttrKey<int> kDropCap{ToCode("dpcp")};
inline constexpr AttrKey<LeaderDots> kAltDot{ToCode("altd")};
inline constexpr AttrKey<AltTextIndex> kAltTextIndex{ToCode("alti")};
inline constexpr AttrKey<UnderlineValues> kUnderlineValues{ToCode("udlv")};
inline constexpr AttrKey<SplitLine> kSplitLine{ToCode("spln")};
inline constexpr AttrKey<ElementRef> kSplitLineRef{ToCode("splf")};

// Titles, contents and paragraphs that go on elsewhere
inline constexpr AttrKey<std::array<int, 2>> kTitleFlag{ToCode("tefg")};
inline constexpr AttrKey<int> kTitleLevel{ToCode("tell"), -1};
inline constexpr AttrKey<int> kTitleLevelOffset{ToCode("telo")};
inline constexpr AttrKey<TociInfo> kTociInfo{ToCode("toci")};
inline constexpr AttrKey<std::array<int, 3>> kCrossUKey{ToCode("cuky")};  // the parts share the first number

// Columns and tables
inline constexpr AttrKey<WritingMode> kColumnWritingMode{ToCode("cwmd")};
inline constexpr AttrKey<int> kColumnBlockType{ToCode("cbtp"), kColumnBlock};
inline constexpr AttrKey<int> kGenerateByTBPTable{ToCode("rttb")};
inline constexpr AttrKey<CellSpan> kRowColSpan{ToCode("rcsp")};
inline constexpr AttrKey<BlockAlignment> kBlockAlignment{ToCode("bali")};
inline constexpr AttrKey<PerSide<BorderStyle>> kBorderStyle{ToCode("bdsl")};
inline constexpr AttrKey<PerSide<float>> kBorderThickness{ToCode("bdtn")};
inline constexpr AttrKey<PerSide<Argb>> kBorderColor{ToCode("brdc")};
inline constexpr AttrKey<int> kRoundedCorner{ToCode("runc")};
inline constexpr AttrKey<float> kCornerRadius{ToCode("crrd")};
inline constexpr AttrKey<float> kTL2BR{ToCode("tlbr")};  // a cell's diagonals, from top left to bottom right
inline constexpr AttrKey<Argb> kTL2BRColor{ToCode("tlcl")};
inline constexpr AttrKey<float> kTR2BL{ToCode("trbl")};
inline constexpr AttrKey<Argb> kTR2BLColor{ToCode("trcl")};

// Backgrounds
inline constexpr AttrKey<Argb> kBackgroundColor{ToCode("bgcl")};
inline constexpr AttrKey<int> kBackgroundMark{ToCode("bgmk")};
inline constexpr AttrKey<ElementRef> kBackgroundRef{ToCode("bkgr")};
inline constexpr AttrKey<ElementRef> kForegroundRef{ToCode("foer")};

// Links, notes and pop-ups
inline constexpr AttrKey<std::vector<ElementRef>> kLinkElement{ToCode("LKET")};
inline constexpr AttrKey<std::vector<ElementRef>> kLinkElementRef{ToCode("LERF")};
inline constexpr AttrKey<int> kLinkWrap{ToCode("lkrp"), -1};
inline constexpr AttrKey<ElementRef> kFootNoteRef{ToCode("ftnf")};
inline constexpr AttrKey<std::vector<ElementRef>> kPopupElement{ToCode("puet")};
inline constexpr AttrKey<std::vector<ElementRef>> kPopupElementRef{ToCode("perf")};

// Fields drawn on the page
inline constexpr AttrKey<FormType> kFormType{ToCode("fmtp")};
inline constexpr AttrKey<PerSide<float>> kFormBBox{ToCode("fmbx")};  // in the page's user space
inline constexpr AttrKey<float> kFormLineHeight{ToCode("fmlh")};

// Readers by key get the two halves of kRowColSpan under these, each as its start and its length.
inline constexpr Code kRowSpan = ToCode("rwsp");
inline constexpr Code kColumnSpan = ToCode("clsp");

}  // namespace attr

// ---- Storage

struct AttrValues;

class CJXQDFLR_StructureAttr {
 public:
  explicit CJXQDFLR_StructureAttr(Code key) : key(key) {}
  virtual ~CJXQDFLR_StructureAttr() = default;

  virtual std::unique_ptr<CJXQDFLR_StructureAttr> Clone() const = 0;
  // See attribute_reader.h.
  virtual AttrValues Read(Code asked_key) const = 0;

  const Code key;
};

// Instantiated in attribute_reader.cpp, where a new type of value gets its line.
template <class T>
class TypedAttr final : public CJXQDFLR_StructureAttr {
 public:
  explicit TypedAttr(AttrKey<T> key);

  std::unique_ptr<CJXQDFLR_StructureAttr> Clone() const override;
  AttrValues Read(Code asked_key) const override;

  T value{};
};

// The attributes of a structure element, or those gathered for one that is still to be made. A reference to a
// value stays good until that attribute is removed or replaced.
class AttributeMap {
 public:
  template <class T>
  bool HasAttr(AttrKey<T> key) const {
    return FindAttr(key.code);
  }

  // Returns null when it is absent.
  template <class T>
  T* FindAttr(AttrKey<T> key) {
    auto* found = static_cast<TypedAttr<T>*>(FindAttr(key.code));
    return found ? &found->value : nullptr;
  }
  template <class T>
  const T* FindAttr(AttrKey<T> key) const {
    const auto* found = static_cast<const TypedAttr<T>*>(FindAttr(key.code));
    return found ? &found->value : nullptr;
  }

  // The fallback when it is absent, or is a number or colour that has not been set: kNoIndex, NaN, 0.
  template <class T>
  T GetAttr(AttrKey<T> key, std::type_identity_t<T> fallback = {}) const {
    const T* value = FindAttr(key);
    return value && IsSet(*value) ? *value : fallback;
  }

  template <class T>
  T& GetOrCreateAttr(AttrKey<T> key) {
    if (!HasAttr(key)) Store(std::make_unique<TypedAttr<T>>(key));
    return *FindAttr(key);
  }
  template <class T>
  void SetAttr(AttrKey<T> key, std::type_identity_t<T> value) {
    GetOrCreateAttr(key) = std::move(value);
  }
  template <class T>
  void RemoveAttr(AttrKey<T> key) {
    Remove(key.code);
  }

  // Returns attributes of all types, in the order of their keys.
  const std::vector<std::unique_ptr<CJXQDFLR_StructureAttr>>& attributes() const { return attributes_; }
  CJXQDFLR_StructureAttr* FindAttr(Code key) const;
  // Those of this map that the other lacks stay.
  void CopyAttrsFrom(const AttributeMap& other);
  AttributeMap DetachAllAttrs() { return std::move(*this); }

 private:
  static bool IsSet(int value) { return value != kNoIndex; }
  static bool IsSet(float value) { return !std::isnan(value); }
  static bool IsSet(Argb value) { return value != 0; }
  static bool IsSet(const auto&) { return true; }

  void Store(std::unique_ptr<CJXQDFLR_StructureAttr> attribute);
  void Remove(Code key);

  std::vector<std::unique_ptr<CJXQDFLR_StructureAttr>> attributes_;
};

template <class Enum>
requires std::is_enum_v<Enum>
bool HasCode(const AttributeMap& element, AttrKey<Enum> key, Enum code) {
  return element.GetAttr(key) == code;
}

}  // namespace layout
