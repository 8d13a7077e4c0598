// Copies and compares whole trees of objects.

#include <algorithm>
#include <set>
#include <unordered_set>

#include "base/limits.h"
#include "base/work_limits.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"

using pdf::ObjectType;

namespace {

class Cloner {
 public:
  explicit Cloner(bool follow_references) : follow_references_(follow_references) {}

  pdf::ObjectPtr Clone(const CJXQPDF_Object& object) {
    const base::DepthGuard level(depth_, base::limits::kMaxCloneDepth);
    switch (object.GetType()) {
      case ObjectType::Boolean:
        return std::make_unique<CJXQPDF_Boolean>(object.AsBoolean()->GetValue());
      case ObjectType::Number:
        if (object.AsNumber()->IsInteger()) return std::make_unique<CJXQPDF_Number>(object.GetInteger());
        return std::make_unique<CJXQPDF_Number>(object.AsNumber()->GetExactReal());
      case ObjectType::String:
        return NewPdfString(object.GetConstString(), object.AsString()->IsHex());
      case ObjectType::Name:
        return NewPdfName(object.GetConstString());
      case ObjectType::Array:
        return CloneArray(*object.AsArray());
      case ObjectType::Dictionary:
        return CloneDictionary(*object.AsDictionary());
      case ObjectType::Stream:
        return NewPdfStream(CJXQPDF_StreamReader(object.AsStream(), {.raw = true}).DetachData(),
                            CloneDictionary(*object.GetDict()));
      case ObjectType::Reference:
        return CloneReference(*object.AsReference(), follow_references_ && level);
      case ObjectType::Null:
        break;
    }
    return NewPdfNull();
  }

  std::unique_ptr<CJXQPDF_Array> CloneArray(const CJXQPDF_Array& array) {
    auto copy = NewPdfArray();
    for (const pdf::ObjectPtr& element : array) copy->Add(Clone(*element));
    return copy;
  }

  std::unique_ptr<CJXQPDF_Dictionary> CloneDictionary(const CJXQPDF_Dictionary& dictionary) {
    auto copy = NewPdfDictionary();
    for (const auto& [key, value] : dictionary) copy->SetFor(key, Clone(*value));
    return copy;
  }

 private:
  pdf::ObjectPtr CloneReference(const CJXQPDF_Reference& reference, bool follow) {
    if (!follow || !followed_.insert(reference.GetRefObjNum()).second) {
      return NewPdfReference(reference.GetHolder(), reference.GetRefObjNum());
    }
    const CJXQPDF_Object* target = reference.GetDirect();
    return target ? Clone(*target) : nullptr;
  }

  const bool follow_references_;
  std::unordered_set<uint32_t> followed_;
  int depth_ = 0;
};

class Comparison {
 public:
  bool Equal(const CJXQPDF_Object* a, const CJXQPDF_Object* b) {
    if (!a || !b) return false;
    if (a == b) return true;
    const base::DepthGuard level(depth_, base::limits::kMaxCloneDepth);
    if (!level) return false;
    if (a->GetType() == b->GetType()) return EqualOfOneKind(*a, *b);
    if (!a->IsReference() && !b->IsReference()) return false;
    if (a->IsReferenceLoop() || b->IsReferenceLoop()) return false;

    // A pair met again is still being compared, or was equal: a difference ends everything.
    return !met_.emplace(a, b).second || Equal(a->GetDirect(), b->GetDirect());
  }

 private:
  bool EqualOfOneKind(const CJXQPDF_Object& a, const CJXQPDF_Object& b) {
    switch (a.GetType()) {
      case ObjectType::Boolean:
        return a.GetInteger() == b.GetInteger();
      case ObjectType::Number:
        return a.AsNumber()->IsInteger() == b.AsNumber()->IsInteger() && a.GetInteger() == b.GetInteger() &&
               a.GetNumber() == b.GetNumber();
      case ObjectType::String:
      case ObjectType::Name:
        return a.GetConstString() == b.GetConstString();
      case ObjectType::Array:
        return std::ranges::equal(*a.AsArray(), *b.AsArray(),
                                  [&](const auto& x, const auto& y) { return Equal(x.get(), y.get()); });
      case ObjectType::Dictionary:
        return EqualDictionaries(*a.AsDictionary(), *b.AsDictionary());
      case ObjectType::Stream:
        return EqualDictionaries(*a.GetDict(), *b.GetDict()) &&
               CJXQPDF_StreamReader(a.AsStream(), {.raw = true}).GetText() ==
                   CJXQPDF_StreamReader(b.AsStream(), {.raw = true}).GetText();
      case ObjectType::Reference:
        return a.AsReference()->GetRefObjNum() == b.AsReference()->GetRefObjNum();
      case ObjectType::Null:
        break;
    }
    return true;
  }

  bool EqualDictionaries(const CJXQPDF_Dictionary& a, const CJXQPDF_Dictionary& b) {
    return a.size() == b.size() && std::ranges::all_of(a, [&](const CJXQPDF_Dictionary::Entry& entry) {
             return Equal(entry.value.get(), b.GetObjectFor(entry.key));
           });
  }

  std::set<std::pair<const CJXQPDF_Object*, const CJXQPDF_Object*>> met_;
  int depth_ = 0;
};

}  // namespace

pdf::ObjectPtr CJXQPDF_Object::Clone(bool follow_references) const {
  return Cloner(follow_references).Clone(*this);
}

std::unique_ptr<CJXQPDF_Array> CJXQPDF_Array::CloneArray(bool follow_references) const {
  return Cloner(follow_references).CloneArray(*this);
}

std::unique_ptr<CJXQPDF_Dictionary> CJXQPDF_Dictionary::CloneDict(bool follow_references) const {
  return Cloner(follow_references).CloneDictionary(*this);
}

pdf::ObjectPtr CJXQPDF_Object::ReferenceOrClone(CJXQPDF_IndirectObjects* holder) const {
  return object_number_ != 0 ? NewPdfReference(holder, object_number_) : Clone();
}

bool CJXQPDF_Object::Equals(const CJXQPDF_Object* other) const { return Comparison().Equal(this, other); }
