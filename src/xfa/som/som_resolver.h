#pragma once

#include <vector>

#include "xfa/fwd.h"

struct XfaScriptAttributeInfo;

namespace xfa {

// Where a name is looked for, and what may come of it.
enum SomStyle : unsigned {
  kSomChildren = 0x1,
  kSomByClass = 0x2,     // by element, not by name
  kSomAttributes = 0x4,  // a property that scripts see
  kSomProperties = 0x8,
  kSomSiblings = 0x20,
  kSomParent = 0x40,    // and further up
  kSomAnyChild = 0x80,  // at any depth
  kSomKeepAll = 0x100,  // no index is implied
  kSomCreateNode = 0x400,
  kSomBindNew = 0x800,
  kSomBind = 0x1000,
  // How scripts look up a name.
  kSomFromScript = kSomChildren | kSomAttributes | kSomProperties | kSomSiblings | kSomParent
};

}  // namespace xfa

struct SomResult {
  enum class Type {
    kObjects,
    kAttribute,     // of the single object
    kCreatedOne,    // below the objects
    kCreatedAll,    // for "[*]"
    kCreatedInAll,  // below each of a "[*]"
    kExisting       // everything that was to be made was there
  };

  std::vector<CXFA_Object*> objects;
  Type type = Type::kObjects;
  const XfaScriptAttributeInfo* attribute = nullptr;
};
