#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

#include "pdf/core/objects/object.h"
#include "pdf/page/fwd.h"

class CJXQPDF_Image;

namespace pdf {

// The first key of `entries` that leads to the object; empty if there is none.
std::string FindNameOf(const CJXQPDF_Dictionary* entries, const CJXQPDF_Object& object);

// The owner's resources, marked as changed; new ones if it has none.
CJXQPDF_Dictionary& ResourcesForChange(CJXQPDF_PageObjects& owner);
// The dictionary for one type of resource, such as "Font"; whatever else stands in its place goes.
CJXQPDF_Dictionary& EntriesForChange(CJXQPDF_Dictionary& resources, std::string_view type);
// A direct object stays with whoever holds it: the document gets a copy.
uint32_t NumberOfResource(CJXQPDF_Document& document, const CJXQPDF_Object& object);
// Enters the object in the owner's resources under a new name.
std::string RegisterResource(CJXQPDF_PageObjects& owner, const CJXQPDF_Object& object, std::string_view type);

// Gives the names by which one content stream calls its resources, for as long as that is being written.
class ResourceNames {
 public:
  enum class Mode : uint8_t {
    Register,  // a name from the owner's resources, where what is missing is entered
    Describe,  // for text that is only compared: equal names for the same thing, and nothing is changed
  };

  ResourceNames(CJXQPDF_PageObjects& owner, Mode mode) : owner_(owner), mode_(mode) {}

  // The object outlives this.
  const std::string& NameOf(const CJXQPDF_Object& object, std::string_view type);
  // Names an object that was just made up. Equal ones share a name.
  std::string NameOfValue(const CJXQPDF_Object& value, std::string_view type);
  // An inline image becomes an XObject.
  std::string NameOfImage(CJXQPDF_Image& image);

 private:
  struct Names {
    std::unordered_map<const CJXQPDF_Object*, std::string> by_object;
    std::unordered_map<std::string, std::string> by_text;  // filled when the first value is asked for
  };

  const CJXQPDF_Dictionary* Entries(std::string_view type) const;
  Names& NamesOfType(std::string_view type);
  void ResolveColorSpaceName(CJXQPDF_Dictionary& inline_image) const;

  CJXQPDF_PageObjects& owner_;
  const Mode mode_;
  std::unordered_map<std::string_view, Names> types_;  // the keys are literals
};

}  // namespace pdf
