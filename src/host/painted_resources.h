#pragma once

// Tells which pictures, patterns and other resources belong into a saved file. Who deletes a picture still
// has it in the resources, where undoing finds it, but must not hand it on with the file.

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "pdf/core/objects/fwd.h"

namespace host {

// Postpones what edited content may have shown until some content names it: other pages and forms may show it
// too. All else is passed over.
class PaintedResources {
 public:
  explicit PaintedResources(CJXQPDF_Document& document);

  // Must be called for each live dictionary or stream, before its entries.
  void Visit(const CJXQPDF_Object& object);
  bool Postpone(const CJXQPDF_Dictionary& dictionary, const CJXQPDF_Object& value);
  // Returns the postponed references that content visited so far names, each once. To be called when nothing
  // else is left to visit, and again after visiting what these lead to.
  std::vector<const CJXQPDF_Object*> TakeNamed();

 private:
  using Names = std::set<std::string, std::less<>>;
  struct Content {
    const CJXQPDF_Stream* stream;
    const CJXQPDF_Dictionary* resources;
    bool may_borrow;  // as forms do: what the own resources lack is taken from those of the users
    bool is_read = false;
    std::optional<Names> names = {};  // none if the content can't be decoded, and may name anything
  };

  void AddContent(const CJXQPDF_Object* streams, const CJXQPDF_Dictionary* resources, bool may_borrow);
  static bool Uses(Content& content, const CJXQPDF_Dictionary& list, std::string_view name);

  const std::unordered_set<uint32_t>& replaced_;
  std::unordered_set<const CJXQPDF_Dictionary*> lists_;       // the values of "XObject" and "Shading"
  std::unordered_set<const CJXQPDF_Dictionary*> open_lists_;  // those with postponed entries
  std::map<uint32_t, const CJXQPDF_Object*> postponed_;       // references, by the number of their target
  std::vector<Content> contents_;
};

}  // namespace host
