/*
 * Reads and changes values through the common object type, sets up streams and makes new objects.
 * Most readers follow references to the end before they look at the type, and give zero, empty or
 * null where the type does not fit. Following a reference asks its holder, which may load the
 * target from the file. Whatever gives a stream its data ends in AdoptDictionary, which sets
 * "Length" to match.
 */
#include "pdf/core/objects/object.h"

#include <atomic>
#include <charconv>
#include <climits>
#include <cmath>

#include "base/limits.h"
#include "base/number_text.h"
#include "base/streams.h"
#include "pdf/core/objects/indirect_objects.h"
#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/core/objects/stream_reader.h"

namespace {

// Where a chain of references ends; null if it breaks off or runs in a circle.
const CJXQPDF_Object* FollowReferences(const CJXQPDF_Object* object) {
  for (int step = 0; object && object->IsReference(); ++step) {
    // A chain of exactly the limit is still followed; one more reference gives null. A circle is
    // not recognized as such, but runs into the same limit.
    if (step == base::limits::kMaxReferenceChain) return nullptr;
    object = object->GetDirect();
  }
  return object;
}

int TruncateReal(float value) {
  constexpr float kBeyondInt = 2147483648.0f;
  // Converting a float outside the range of int is undefined in C++. NaN fails the comparison as
  // well and gives INT_MIN. Within the range the fraction is cut off: -3.9 gives -3.
  return std::fabs(value) < kBeyondInt ? static_cast<int>(value) : INT_MIN;
}

// Returns what the text says more exactly than `rounded` does; `rounded` if the text is not a plain number.
double ReadExactReal(std::string_view text, float rounded) {
  double exact = 0;
  const char* const end = text.data() + text.size();
  const auto [read_to, error] = std::from_chars(text.data(), end, exact, std::chars_format::fixed);
  // For "0.1" the double nearest to the text rounds to the same float and is kept, as it is closer
  // than that float. "1.5x" is not read to its end, so the rounded value stands.
  const bool is_same = error == std::errc() && read_to == end && static_cast<float>(exact) == rounded;
  return is_same ? exact : rounded;
}

}  // namespace

CJXQPDF_Object* CJXQPDF_Object::GetDirect() const {
  // Takes a single step: the result may be another reference, and is null if there is no holder or
  // the target cannot be had. Anything but a reference gives itself.
  const CJXQPDF_Reference* reference = AsReference();
  if (!reference) return const_cast<CJXQPDF_Object*>(this);
  CJXQPDF_IndirectObjects* holder = reference->GetHolder();
  return holder ? holder->GetIndirectObject(reference->GetRefObjNum()) : nullptr;
}

bool CJXQPDF_Object::IsReferenceLoop() const {
  const CJXQPDF_Object* slow = this;
  const CJXQPDF_Object* fast = this;
  while (true) {
    // One pointer takes two steps while the other takes one. In a circle the fast one must catch
    // up with the slow one; a chain that ends brings it to null or a plain object first. The slow
    // one only treads where the fast one has been, so it cannot be null.
    for (int step = 0; step < 2; ++step) {
      fast = fast->GetDirect();
      if (!fast || !fast->IsReference()) return false;
    }
    slow = slow->GetDirect();
    if (slow == fast) return true;
  }
}

CJXQ_ByteString CJXQPDF_Object::GetString() const {
  const CJXQPDF_Object* value = FollowReferences(this);
  if (!value) return {};
  if (const CJXQPDF_Boolean* boolean = value->AsBoolean()) return boolean->GetValue() ? "true" : "false";
  if (const CJXQPDF_Number* number = value->AsNumber()) {
    // A real is narrowed to float before it is written, so extra digits kept by SetString do not
    // show here.
    return number->is_integer_ ? IntToText(number->integer_)
                               : FloatToChars(static_cast<float>(number->real_));
  }
  return CJXQ_ByteString(value->GetConstString());
}

// The view points into the object that holds the bytes, so it must not outlive that object or a
// change of its text. Numbers and booleans give an empty view, unlike in GetString.
std::string_view CJXQPDF_Object::GetConstString() const {
  const CJXQPDF_Object* value = FollowReferences(this);
  if (const auto* name = pdf::As<CJXQPDF_Name>(value)) return name->bytes_;
  if (const auto* string = pdf::As<CJXQPDF_String>(value)) return string->bytes_;
  return {};
}

float CJXQPDF_Object::GetNumber() const {
  const auto* number = pdf::As<CJXQPDF_Number>(FollowReferences(this));
  if (!number) return 0;
  // Integers beyond 24 bits may be rounded: 16777217 gives 16777216. GetInteger returns them
  // exactly, since it does not go through float.
  return static_cast<float>(number->is_integer_ ? number->integer_ : number->real_);
}

int CJXQPDF_Object::GetInteger() const {
  const CJXQPDF_Object* value = FollowReferences(this);
  if (const auto* number = pdf::As<CJXQPDF_Number>(value)) {
    return number->is_integer_ ? number->integer_ : TruncateReal(static_cast<float>(number->real_));
  }
  const auto* boolean = pdf::As<CJXQPDF_Boolean>(value);
  // True counts as 1; false, and any type but number and boolean, as 0.
  return boolean && boolean->GetValue();
}

CJXQPDF_Dictionary* CJXQPDF_Object::GetDict() const {
  const CJXQPDF_Object* value = FollowReferences(this);
  // A stream answers with its own dictionary, so callers need not tell the two apart.
  if (const auto* stream = pdf::As<CJXQPDF_Stream>(value)) return stream->GetDict();
  return pdf::As<CJXQPDF_Dictionary>(value);
}

CJXQ_WideString CJXQPDF_Object::GetUnicodeText(std::optional<int> code_page) const {
  if (IsStream()) return DecodePdfTextString(CJXQPDF_StreamReader(AsStream()).GetText(), code_page);
  // References are not followed here, unlike in the other readers: one gives empty text, so the
  // caller must resolve it first.
  return IsReference() ? CJXQ_WideString() : DecodePdfTextString(GetConstString(), code_page);
}

// The object keeps its type and reads the text accordingly. A number may turn from integer to real
// or back, a boolean becomes false for all but "true", and types not named here stay unchanged.
void CJXQPDF_Object::SetString(std::string_view text) {
  if (CJXQPDF_Number* number = AsNumber()) {
    const base::ParsedNumber parsed = ParseNumber(text);
    parsed.is_integer ? number->SetInteger(parsed.integer)
                      : number->SetNumber(ReadExactReal(text, parsed.real));
  } else if (CJXQPDF_Boolean* boolean = AsBoolean()) {
    boolean->SetValue(text == "true");
  } else if (CJXQPDF_String* string = AsString()) {
    string->bytes_ = text;
  } else if (CJXQPDF_Name* name = AsName()) {
    name->bytes_ = text;
  }
}

CJXQPDF_String::CJXQPDF_String(std::u16string_view text)
    : CJXQPDF_Object(kType), bytes_(EncodePdfTextString(text)) {}

CJXQPDF_Stream::CJXQPDF_Stream(base::Bytes data, std::unique_ptr<CJXQPDF_Dictionary> dictionary)
    : CJXQPDF_Object(kType), data_(std::move(data)) {
  AdoptDictionary(std::move(dictionary));
}

CJXQPDF_Stream::CJXQPDF_Stream(FileRange range, std::unique_ptr<CJXQPDF_Dictionary> dictionary)
    : CJXQPDF_Object(kType), range_(std::move(range)) {
  AdoptDictionary(std::move(dictionary));
}

// The data must be in place before AdoptDictionary measures it. Without a dictionary the stream
// keeps the one it has.
void CJXQPDF_Stream::InitStream(base::Bytes data, std::unique_ptr<CJXQPDF_Dictionary> dictionary) {
  data_ = std::move(data);
  range_ = {};
  AdoptDictionary(std::move(dictionary));
}

void CJXQPDF_Stream::InitStreamFromFile(std::shared_ptr<IJXQ_FileRead> file,
                                        std::unique_ptr<CJXQPDF_Dictionary> dictionary) {
  // The size has to be asked for before the file pointer is moved away below.
  const size_t size = file ? file->GetSize() : 0;
  data_ = base::Bytes();
  range_ = {.file = std::move(file), .size = size};
  AdoptDictionary(std::move(dictionary));
}

void CJXQPDF_Stream::SetData(base::Bytes data, bool keep_filters) {
  // Comes first because it also makes sure that there is a dictionary to remove entries from.
  InitStream(std::move(data));
  // Filters are kept for data that is already encoded as they say. With plain data they would have
  // readers decode what was never encoded.
  if (keep_filters) return;
  dictionary_->RemoveFor("Filter");
  dictionary_->RemoveFor("DecodeParms");
}

void CJXQPDF_Stream::AdoptDictionary(std::unique_ptr<CJXQPDF_Dictionary> dictionary) {
  if (dictionary) dictionary_ = std::move(dictionary);
  if (!dictionary_) dictionary_ = NewPdfDictionary();

  // "Length" is an int, so a larger size is capped at INT_MAX.
  const int length = static_cast<int>(std::min<size_t>(GetRawSize(), INT_MAX));
  // The entry is taken without following references. A "Length" that refers to another object is
  // therefore replaced by a direct number, and that object is left alone.
  if (auto* stated = pdf::As<CJXQPDF_Number>(dictionary_->GetObjectFor("Length"))) {
    stated->SetInteger(length);
  } else {
    dictionary_->SetIntegerFor("Length", length);
  }
}

std::unique_ptr<CJXQPDF_Array> NewPdfArray() { return std::make_unique<CJXQPDF_Array>(); }
std::unique_ptr<CJXQPDF_Dictionary> NewPdfDictionary() { return std::make_unique<CJXQPDF_Dictionary>(); }
std::unique_ptr<CJXQPDF_Name> NewPdfName(std::string_view name) {
  return std::make_unique<CJXQPDF_Name>(name);
}
std::unique_ptr<CJXQPDF_Null> NewPdfNull() { return std::make_unique<CJXQPDF_Null>(); }

// The target need not exist yet, since the holder is asked for it only when the reference is
// followed.
std::unique_ptr<CJXQPDF_Reference> NewPdfReference(CJXQPDF_IndirectObjects* holder, uint32_t number) {
  return std::make_unique<CJXQPDF_Reference>(holder, number);
}

std::unique_ptr<CJXQPDF_String> NewPdfString(std::string_view bytes, bool is_hex) {
  return std::make_unique<CJXQPDF_String>(bytes, is_hex);
}

std::unique_ptr<CJXQPDF_String> NewPdfStringFromText(std::u16string_view text) {
  return std::make_unique<CJXQPDF_String>(text);
}

std::unique_ptr<CJXQPDF_Stream> NewPdfStream(base::Bytes data,
                                             std::unique_ptr<CJXQPDF_Dictionary> dictionary) {
  return std::make_unique<CJXQPDF_Stream>(std::move(data), std::move(dictionary));
}

CJXQ_ByteString MakeUniqueResourceName(const CJXQPDF_Dictionary& dictionary, std::string_view prefix) {
  // Shared by all dictionaries and threads; being atomic, it gives no two calls the same number
  // until it wraps around. The loop is still needed for names that the dictionary already has.
  static std::atomic<uint32_t> next_number = 1;
  const char letter = prefix.empty() || prefix[0] == '\0' ? 'R' : prefix[0];
  while (true) {
    // The prefix "Font" and the number 7 give "JXQF7". The name is not reserved: the caller has to
    // add the entry.
    std::string name = std::string("JXQ") + letter + std::to_string(next_number++);
    if (!dictionary.KeyExist(name)) return name;
  }
}
