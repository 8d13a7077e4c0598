#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <variant>
#include <vector>

#include "base/wide_string.h"

// An element of a small XML document in UTF-8, such as metadata or settings. The reader forgives
// and validates nothing: damaged text gives a partial tree. Wherever a prefix is asked for, an
// empty one matches any.
class CJXQ_XMLElement {
 public:
  // Returns null when there is no element. Without `keep_spaces` text loses the white space
  // around it. `parsed_size` tells where the root element ended.
  static std::unique_ptr<CJXQ_XMLElement> Parse(std::string_view text, bool keep_spaces = false,
                                                size_t* parsed_size = nullptr);

  const CJXQ_XMLElement* GetParent() const { return parent_; }
  CJXQ_ByteString GetTagName(bool qualified = false) const;

  // The name may have a prefix, as in "xml:lang".
  std::optional<CJXQ_WideString> GetAttrValue(std::string_view qualified_name) const;
  std::optional<int> GetAttrInteger(std::string_view qualified_name) const;

  // Children are elements and stretches of text, in their order.
  int CountChildren() const { return static_cast<int>(children_.size()); }
  const CJXQ_XMLElement* GetElement(int index) const;  // null for text
  CJXQ_WideString GetContent(int index) const;         // empty for an element

  int CountElements(std::string_view prefix, std::string_view tag) const;
  const CJXQ_XMLElement* GetElementByTag(std::string_view prefix, std::string_view tag, int nth = 0) const;
  void RemoveChildren() { children_.clear(); }

 private:
  friend class CJXQ_XMLParser;

  struct Attribute {
    CJXQ_ByteString prefix, name;
    CJXQ_WideString value;
  };
  using Child = std::variant<std::unique_ptr<CJXQ_XMLElement>, CJXQ_WideString>;

  bool Matches(std::string_view prefix, std::string_view tag) const;

  const CJXQ_XMLElement* parent_ = nullptr;
  CJXQ_ByteString prefix_, tag_;
  std::vector<Attribute> attributes_;
  std::vector<Child> children_;
};

namespace base {

struct QualifiedName {
  std::string_view prefix, local;
};

}  // namespace base

// Splits a name at its first colon. Without one the prefix is empty.
base::QualifiedName SplitQualifiedName(std::string_view name);
