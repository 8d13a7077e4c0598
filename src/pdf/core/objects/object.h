#pragma once

// The values of a PDF file: booleans, numbers, strings, names, arrays, dictionaries, streams, null and
// references.
//
// A direct object (number 0) belongs to the container that holds it, a numbered one to the document's
// table; containers hold references to those. Readers never fail: what is missing, of another kind, or a
// reference that leads nowhere gives null, 0, the empty text or the caller's default.
//
// Objects form a graph, so `const` is shallow: a const container hands out its elements for change.

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/byte_string.h"
#include "base/bytes.h"
#include "base/geometry.h"
#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"

class IJXQ_FileRead;

namespace pdf {

enum class ObjectType : uint8_t {
  Boolean = 1,
  Number,
  String,
  Name,
  Array,
  Dictionary,
  Stream,
  Null,
  Reference,
};

using ObjectPtr = std::unique_ptr<CJXQPDF_Object>;

}  // namespace pdf

class CJXQPDF_Object {
 public:
  CJXQPDF_Object(const CJXQPDF_Object&) = delete;
  CJXQPDF_Object& operator=(const CJXQPDF_Object&) = delete;
  virtual ~CJXQPDF_Object() = default;

  pdf::ObjectType GetType() const { return type_; }
  uint32_t GetObjNum() const { return object_number_; }  // 0 for a direct object
  uint16_t GetGenNum() const { return generation_; }
  void SetGenNum(uint16_t generation) { generation_ = generation; }

  // Editors mark what they change.
  void MarkChanged() { changed_ = true; }
  bool IsChanged() const { return changed_; }

  // The kind of this very object: no reference is followed.
  bool IsArray() const { return type_ == pdf::ObjectType::Array; }
  bool IsBoolean() const { return type_ == pdf::ObjectType::Boolean; }
  bool IsDictionary() const { return type_ == pdf::ObjectType::Dictionary; }
  bool IsName() const { return type_ == pdf::ObjectType::Name; }
  bool IsNull() const { return type_ == pdf::ObjectType::Null; }
  bool IsNumber() const { return type_ == pdf::ObjectType::Number; }
  bool IsReference() const { return type_ == pdf::ObjectType::Reference; }
  bool IsStream() const { return type_ == pdf::ObjectType::Stream; }
  bool IsString() const { return type_ == pdf::ObjectType::String; }
  inline CJXQPDF_Array* AsArray() const;
  inline CJXQPDF_Boolean* AsBoolean() const;
  inline CJXQPDF_Dictionary* AsDictionary() const;
  inline CJXQPDF_Name* AsName() const;
  inline CJXQPDF_Number* AsNumber() const;
  inline CJXQPDF_Reference* AsReference() const;
  inline CJXQPDF_Stream* AsStream() const;
  inline CJXQPDF_String* AsString() const;

  // Returns what a reference names (null if nothing); any other object itself.
  CJXQPDF_Object* GetDirect() const;
  bool IsReferenceLoop() const;

  // These follow references.
  CJXQ_ByteString GetString() const;        // also the text of a boolean or number
  std::string_view GetConstString() const;  // strings and names only
  float GetNumber() const;
  int GetInteger() const;               // reals are truncated; a boolean is 0 or 1
  CJXQPDF_Dictionary* GetDict() const;  // also a stream's

  // A string, name or stream read as a text string, see DecodePdfTextString. Follows no reference.
  CJXQ_WideString GetUnicodeText(std::optional<int> code_page = std::nullopt) const;

  // Gives a boolean, number, string or name the value that `text` spells.
  void SetString(std::string_view text);

  // A direct copy. With `follow_references` each numbered object is copied in where it is first met, and
  // what does not resolve is left out; the result is null if this object is such a reference.
  pdf::ObjectPtr Clone(bool follow_references = false) const;
  // Returns what to put into a container to have this value there: a reference if it is numbered, else a
  // copy.
  pdf::ObjectPtr ReferenceOrClone(CJXQPDF_IndirectObjects* holder) const;
  bool Equals(const CJXQPDF_Object* other) const;

 protected:
  explicit CJXQPDF_Object(pdf::ObjectType type) : type_(type) {}

 private:
  friend class CJXQPDF_IndirectObjects;

  uint32_t object_number_ = 0;
  uint16_t generation_ = 0;
  const pdf::ObjectType type_;
  bool changed_ = false;
};

class CJXQPDF_Null final : public CJXQPDF_Object {
 public:
  static constexpr pdf::ObjectType kType = pdf::ObjectType::Null;
  CJXQPDF_Null() : CJXQPDF_Object(kType) {}
};

class CJXQPDF_Boolean final : public CJXQPDF_Object {
 public:
  static constexpr pdf::ObjectType kType = pdf::ObjectType::Boolean;
  explicit CJXQPDF_Boolean(bool value) : CJXQPDF_Object(kType), value_(value) {}

  bool GetValue() const { return value_; }
  void SetValue(bool value) { value_ = value; }

 private:
  bool value_;
};

class CJXQPDF_Number final : public CJXQPDF_Object {
 public:
  static constexpr pdf::ObjectType kType = pdf::ObjectType::Number;
  explicit CJXQPDF_Number(int value) : CJXQPDF_Object(kType) { SetInteger(value); }
  explicit CJXQPDF_Number(double value = 0) : CJXQPDF_Object(kType) { SetNumber(value); }
  explicit CJXQPDF_Number(std::string_view text) : CJXQPDF_Object(kType) { SetString(text); }

  bool IsInteger() const { return is_integer_; }
  // Returns a real as the file states it. All else works with the float next to it.
  double GetExactReal() const { return real_; }
  void SetInteger(int value) {
    is_integer_ = true;
    integer_ = value;
  }
  void SetNumber(double value) {
    is_integer_ = false;
    real_ = value;
  }

 private:
  friend class CJXQPDF_Object;

  bool is_integer_ = true;
  union {
    int integer_ = 0;
    double real_;
  };
};

class CJXQPDF_String final : public CJXQPDF_Object {
 public:
  static constexpr pdf::ObjectType kType = pdf::ObjectType::String;
  explicit CJXQPDF_String(std::string_view bytes, bool is_hex = false)
      : CJXQPDF_Object(kType), bytes_(bytes), is_hex_(is_hex) {}
  explicit CJXQPDF_String(std::u16string_view text);  // encoded as a text string

  bool IsHex() const { return is_hex_; }  // how it is written

 private:
  friend class CJXQPDF_Object;

  std::string bytes_;
  bool is_hex_ = false;
};

class CJXQPDF_Name final : public CJXQPDF_Object {
 public:
  static constexpr pdf::ObjectType kType = pdf::ObjectType::Name;
  // Takes a name without its slash, with escapes decoded.
  explicit CJXQPDF_Name(std::string_view bytes) : CJXQPDF_Object(kType), bytes_(bytes) {}

 private:
  friend class CJXQPDF_Object;

  std::string bytes_;
};

class CJXQPDF_Reference final : public CJXQPDF_Object {
 public:
  static constexpr pdf::ObjectType kType = pdf::ObjectType::Reference;
  CJXQPDF_Reference(CJXQPDF_IndirectObjects* holder, uint32_t number)
      : CJXQPDF_Object(kType), holder_(holder), number_(number) {}

  CJXQPDF_IndirectObjects* GetHolder() const { return holder_; }
  uint32_t GetRefObjNum() const { return number_; }

 private:
  CJXQPDF_IndirectObjects* holder_;
  uint32_t number_;
};

// `for (const pdf::ObjectPtr& element : array)` gives the raw elements, which are never null.
class CJXQPDF_Array final : public CJXQPDF_Object {
 public:
  static constexpr pdf::ObjectType kType = pdf::ObjectType::Array;
  CJXQPDF_Array() : CJXQPDF_Object(kType) {}

  size_t size() const { return elements_.size(); }
  bool empty() const { return elements_.empty(); }
  auto begin() const { return elements_.begin(); }
  auto end() const { return elements_.end(); }

  // The only reader that follows no reference.
  CJXQPDF_Object* GetObjectAt(size_t index) const {
    return index < size() ? elements_[index].get() : nullptr;
  }
  CJXQPDF_Object* GetDirectObjectAt(size_t index) const;
  CJXQPDF_Array* GetArrayAt(size_t index) const;
  CJXQPDF_Dictionary* GetDictAt(size_t index) const;        // also a stream's
  CJXQPDF_Dictionary* GetDictObjectAt(size_t index) const;  // not a stream's
  CJXQPDF_Stream* GetStreamAt(size_t index) const;
  int GetIntegerAt(size_t index) const;
  float GetNumberAt(size_t index) const;
  CJXQ_ByteString GetStringAt(size_t index) const;
  std::string_view GetConstStringAt(size_t index) const;

  CJXQ_Matrix GetMatrix() const;   // of exactly six elements, else the identity
  CJXQ_FloatRect GetRect() const;  // of exactly four, not normalised; else all zeros
  bool Contains(const CJXQPDF_Object* object, bool resolve) const;

  // The writers ignore a null object. Add returns what it stored.
  template <class T>
  T* Add(std::unique_ptr<T> object) {
    T* const added = object.get();
    if (added) elements_.push_back(std::move(object));
    return added;
  }
  void AddInteger(int value);
  void AddNumber(float value);
  void AddName(std::string_view name);
  void AddReference(CJXQPDF_IndirectObjects* holder, uint32_t number);
  void InsertAt(size_t index, pdf::ObjectPtr object);  // past the end: appends
  void SetAt(size_t index, pdf::ObjectPtr object);     // past the end: nothing
  void RemoveAt(size_t index);
  // Hands the element to the caller and leaves a null object in its place; null past the end.
  pdf::ObjectPtr TakeAt(size_t index);
  void Clear() { elements_.clear(); }

  std::unique_ptr<CJXQPDF_Array> CloneArray(bool follow_references = false) const;

 private:
  std::vector<pdf::ObjectPtr> elements_;
};

// `for (const auto& [key, value] : dictionary)` gives the raw values, which are never null, in the order in
// which their keys were first set.
class CJXQPDF_Dictionary final : public CJXQPDF_Object {
 public:
  static constexpr pdf::ObjectType kType = pdf::ObjectType::Dictionary;
  struct Entry {
    std::string key;
    pdf::ObjectPtr value;
  };

  CJXQPDF_Dictionary();
  ~CJXQPDF_Dictionary() override;

  size_t size() const { return entries_.size(); }
  bool empty() const { return entries_.empty(); }
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }

  bool KeyExist(std::string_view key) const { return GetObjectFor(key) != nullptr; }
  CJXQPDF_Object* GetObjectFor(std::string_view key) const;  // follows no reference
  CJXQPDF_Object* GetDirectObjectFor(std::string_view key) const;
  CJXQPDF_Array* GetArrayFor(std::string_view key) const;
  CJXQPDF_Dictionary* GetDictFor(std::string_view key) const;        // also a stream's
  CJXQPDF_Dictionary* GetDictObjectFor(std::string_view key) const;  // not a stream's
  CJXQPDF_Stream* GetStreamFor(std::string_view key) const;
  int GetIntegerFor(std::string_view key) const { return GetIntegerForOr(key, 0); }
  float GetNumberFor(std::string_view key) const { return GetNumberForOr(key, 0); }
  CJXQ_ByteString GetStringFor(std::string_view key) const { return GetStringForOr(key, {}); }
  std::string_view GetConstStringFor(std::string_view key) const { return GetConstStringForOr(key, {}); }
  CJXQ_WideString GetUnicodeTextFor(std::string_view key, std::optional<int> code_page = std::nullopt) const;
  CJXQ_FloatRect GetRectFor(std::string_view key) const;
  CJXQ_Matrix GetMatrixFor(std::string_view key) const;

  // The fallback is for a missing key; a value of another kind gives 0 or the empty text.
  int GetIntegerForOr(std::string_view key, int fallback) const;
  float GetNumberForOr(std::string_view key, float fallback) const;
  CJXQ_ByteString GetStringForOr(std::string_view key, std::string_view fallback) const;
  std::string_view GetConstStringForOr(std::string_view key, std::string_view fallback) const;
  // The fallback is for all but a direct boolean.
  bool GetBooleanForOr(std::string_view key, bool fallback) const;

  // Returns what it stored; null removes the key. The value that was there lives on for the next thousand
  // replacements, since callers may still be reading it.
  template <class T>
  T* SetFor(std::string_view key, std::unique_ptr<T> object) {
    T* const stored = object.get();
    Store(key, std::move(object));
    return stored;
  }
  void SetBooleanFor(std::string_view key, bool value);
  void SetIntegerFor(std::string_view key, int value);
  void SetNumberFor(std::string_view key, float value);
  void SetNameFor(std::string_view key, std::string_view name);
  void SetStringFor(std::string_view key, std::string_view bytes);
  void SetUnicodeTextFor(std::string_view key, std::u16string_view text);
  void SetReferenceFor(std::string_view key, CJXQPDF_IndirectObjects* holder, uint32_t number);
  void SetRectFor(std::string_view key, const CJXQ_FloatRect& rect);
  void SetMatrixFor(std::string_view key, const CJXQ_Matrix& matrix);
  // Hands the value to the caller: if ignored, it goes at once.
  pdf::ObjectPtr RemoveFor(std::string_view key);
  void ReplaceKey(std::string_view old_key, std::string_view new_key);

  // Returns null when a value of another kind is in the way. With a holder, a new container gets a number.
  CJXQPDF_Array* GetOrCreateArrayFor(std::string_view key, CJXQPDF_IndirectObjects* holder = nullptr);
  CJXQPDF_Dictionary* GetOrCreateDictFor(std::string_view key, CJXQPDF_IndirectObjects* holder = nullptr);

  std::unique_ptr<CJXQPDF_Dictionary> CloneDict(bool follow_references = false) const;

 private:
  struct Extras;  // what few dictionaries need: an index of their keys, retired values

  size_t Find(std::string_view key) const;  // size() if missing
  void Store(std::string_view key, pdf::ObjectPtr object);
  void Retire(pdf::ObjectPtr object);
  Extras& GetExtras();

  std::vector<Entry> entries_;
  std::unique_ptr<Extras> extras_;
};

// A dictionary and raw (still filtered) data, in memory or left in a file. Read it with a
// CJXQPDF_StreamReader. GetDict() is never null.
class CJXQPDF_Stream final : public CJXQPDF_Object {
 public:
  static constexpr pdf::ObjectType kType = pdf::ObjectType::Stream;
  struct FileRange {
    std::shared_ptr<IJXQ_FileRead> file;
    int64_t offset = 0;
    size_t size = 0;
  };

  // Whatever gives a stream its data also sets "Length".
  explicit CJXQPDF_Stream(base::Bytes data = {}, std::unique_ptr<CJXQPDF_Dictionary> dictionary = nullptr);
  CJXQPDF_Stream(FileRange range, std::unique_ptr<CJXQPDF_Dictionary> dictionary);

  CJXQPDF_Dictionary* GetDict() const { return dictionary_.get(); }
  size_t GetRawSize() const { return IsMemoryBased() ? data_.size() : range_.size; }
  bool IsMemoryBased() const { return !range_.file; }

  // A null dictionary keeps the present one.
  void InitStream(base::Bytes data, std::unique_ptr<CJXQPDF_Dictionary> dictionary = nullptr);
  void InitStreamFromFile(std::shared_ptr<IJXQ_FileRead> file,
                          std::unique_ptr<CJXQPDF_Dictionary> dictionary = nullptr);
  // Unless the new data are filtered as the old were, "Filter" and "DecodeParms" go.
  void SetData(base::Bytes data, bool keep_filters = false);

 private:
  friend class CJXQPDF_StreamReader;

  void AdoptDictionary(std::unique_ptr<CJXQPDF_Dictionary> dictionary);

  std::unique_ptr<CJXQPDF_Dictionary> dictionary_;
  base::Bytes data_;
  FileRange range_;
};

namespace pdf {

// `object` as a T; null if it is null or of another kind. Follows no reference.
template <class T>
T* As(const CJXQPDF_Object* object) {
  if (!object || object->GetType() != T::kType) return nullptr;
  return static_cast<T*>(const_cast<CJXQPDF_Object*>(object));
}

}  // namespace pdf

inline CJXQPDF_Array* ToArray(const CJXQPDF_Object* object) { return pdf::As<CJXQPDF_Array>(object); }

CJXQPDF_Array* CJXQPDF_Object::AsArray() const { return pdf::As<CJXQPDF_Array>(this); }
CJXQPDF_Boolean* CJXQPDF_Object::AsBoolean() const { return pdf::As<CJXQPDF_Boolean>(this); }
CJXQPDF_Dictionary* CJXQPDF_Object::AsDictionary() const { return pdf::As<CJXQPDF_Dictionary>(this); }
CJXQPDF_Name* CJXQPDF_Object::AsName() const { return pdf::As<CJXQPDF_Name>(this); }
CJXQPDF_Number* CJXQPDF_Object::AsNumber() const { return pdf::As<CJXQPDF_Number>(this); }
CJXQPDF_Reference* CJXQPDF_Object::AsReference() const { return pdf::As<CJXQPDF_Reference>(this); }
CJXQPDF_Stream* CJXQPDF_Object::AsStream() const { return pdf::As<CJXQPDF_Stream>(this); }
CJXQPDF_String* CJXQPDF_Object::AsString() const { return pdf::As<CJXQPDF_String>(this); }

std::unique_ptr<CJXQPDF_Array> NewPdfArray();
std::unique_ptr<CJXQPDF_Dictionary> NewPdfDictionary();
std::unique_ptr<CJXQPDF_Name> NewPdfName(std::string_view name);
std::unique_ptr<CJXQPDF_Null> NewPdfNull();
std::unique_ptr<CJXQPDF_Reference> NewPdfReference(CJXQPDF_IndirectObjects* holder, uint32_t number);
std::unique_ptr<CJXQPDF_String> NewPdfString(std::string_view bytes, bool is_hex = false);
std::unique_ptr<CJXQPDF_String> NewPdfStringFromText(std::u16string_view text);
std::unique_ptr<CJXQPDF_Stream> NewPdfStream(base::Bytes data = {},
                                             std::unique_ptr<CJXQPDF_Dictionary> dictionary = nullptr);

// A key that `dictionary` lacks: "JXQ", the first letter of `prefix`, and a number never given before.
CJXQ_ByteString MakeUniqueResourceName(const CJXQPDF_Dictionary& dictionary, std::string_view prefix);
