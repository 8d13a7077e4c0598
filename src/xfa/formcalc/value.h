#pragma once

// What scripts work with, without any script engine: a value of FormCalc, and what members of XFA objects
// take and return.

#include <concepts>
#include <variant>
#include <vector>

#include "base/wide_string.h"

class CXFA_Object;

namespace xfa {

// What a reference such as "Row[*].Price" gives. With a property it stands for that property of each object,
// without one for the objects and their default values.
struct ObjectList {
  std::vector<CXFA_Object*> objects = {};
  CJXQ_WideString property = {};
  // The function Ref makes such lists: a variable then keeps the object itself. Without objects it refers to
  // nothing.
  bool is_reference = false;

  bool operator==(const ObjectList&) const = default;
};

class Value {
 public:
  Value() = default;  // undefined
  Value(std::nullptr_t) : value_(Null()) {}
  Value(std::same_as<bool> auto value) : value_(value) {}
  Value(int value) : value_(double(value)) {}
  Value(double value) : value_(value) {}
  Value(CJXQ_WideString text) : value_(std::move(text)) {}
  Value(CJXQ_WideView text) : value_(CJXQ_WideString(text)) {}
  Value(const char16_t* text) : value_(CJXQ_WideString(text)) {}
  Value(CXFA_Object* object) : value_(Null()) {  // null stays null
    if (object) value_ = object;
  }
  Value(ObjectList list) : value_(std::move(list)) {}

  bool operator==(const Value&) const = default;

  bool IsUndefined() const { return Is<Undefined>(); }
  bool IsNull() const { return Is<Null>(); }
  bool IsBoolean() const { return Is<bool>(); }
  bool IsNumber() const { return Is<double>(); }
  bool IsText() const { return Is<CJXQ_WideString>(); }
  bool IsObject() const { return Is<CXFA_Object*>(); }
  bool IsList() const { return Is<ObjectList>(); }

  // Returns null if the value is of another kind.
  const bool* AsBoolean() const { return std::get_if<bool>(&value_); }
  const double* AsNumber() const { return std::get_if<double>(&value_); }
  const CJXQ_WideString* AsText() const { return std::get_if<CJXQ_WideString>(&value_); }
  const ObjectList* AsList() const { return std::get_if<ObjectList>(&value_); }
  CXFA_Object* AsObject() const {
    CXFA_Object* const* object = std::get_if<CXFA_Object*>(&value_);
    return object ? *object : nullptr;
  }

 private:
  struct Undefined {
    bool operator==(const Undefined&) const = default;
  };
  struct Null {
    bool operator==(const Null&) const = default;
  };
  template <class T>
  bool Is() const {
    return std::holds_alternative<T>(value_);
  }

  std::variant<Undefined, Null, bool, double, CJXQ_WideString, CXFA_Object*, ObjectList> value_;
};

}  // namespace xfa
