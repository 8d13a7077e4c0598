#pragma once

// Decides which optional content ("layers") of a document shows.

#include <cstdint>
#include <mutex>
#include <string_view>
#include <unordered_map>

#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"

enum class OCUsage : std::uint8_t { View = 0, Design = 1, Print = 2, Export = 3 };

// The name under which a file speaks of a usage.
std::string_view UsageEventName(OCUsage usage);

class IJXQPDF_OCContext {
 public:
  virtual ~IJXQPDF_OCContext() = default;

  // Judges a group or a membership dictionary. What has none (null) is visible.
  virtual bool IsGroupVisible(const CJXQPDF_Dictionary* group) = 0;

  // Judges all "OC" marks of an object. What has none, and null, is visible.
  bool IsObjectVisible(const CJXQPDF_PageObject* object);
  // Records the answer in the object's visible flag too, by which editors know what can be clicked on.
  bool UpdateObjectVisibility(CJXQPDF_PageObject* object);
};

// Judges by the document's "OCProperties". A group keeps its first answer; threads may share a context.
class CJXQPDF_OCContext final : public IJXQPDF_OCContext {
 public:
  explicit CJXQPDF_OCContext(CJXQPDF_Document& document, OCUsage usage = OCUsage::View)
      : document_(document), usage_(usage) {}

  bool IsGroupVisible(const CJXQPDF_Dictionary* group) override;

 private:
  bool GetCachedGroupState(const CJXQPDF_Dictionary& group);
  bool ComputeGroupState(const CJXQPDF_Dictionary& group) const;
  bool ConfigurationState(std::string_view event, const CJXQPDF_Dictionary& group) const;
  bool EvaluateMembership(const CJXQPDF_Dictionary& membership);
  bool EvaluateVisibilityExpression(const CJXQPDF_Array& expression, int depth);
  bool EvaluateOperator(const CJXQPDF_Array& expression, int depth);
  bool EvaluateOperand(const CJXQPDF_Object& operand, int depth);

  CJXQPDF_Document& document_;
  const OCUsage usage_;
  std::mutex mutex_;
  std::unordered_map<const CJXQPDF_Dictionary*, bool> group_states_;
  std::unordered_map<const CJXQPDF_Array*, bool> expression_states_;
};
