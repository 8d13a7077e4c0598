#pragma once

#include "layout/framework/characters/script_checks.h"
#include "layout/textrun/line_edit.h"

namespace layout {

enum class ShapedScript : uint8_t { kThai, kTibetan, kDevanagari, kMyanmar };

// What tells the text of one script from other text, and the passes that put it in order. Each pass goes over
// the runs that the one before it has left.
struct CJXQDFLR_ShapeText {
  using Element = CJXQDFLR_StructureElement;

  // ---- Text. A ring behind a letter may be a misread mark of the script.

  bool IsNeutralChar(char32_t c) const {
    return IsRingChar(c) && !(c == '0' && script == ShapedScript::kMyanmar);
  }
  bool IsNeutralCharElement(const CJXQDFLR_ContentElement& element) const;
  bool IsNeutralCharRun(const Element& run) const;
  void NormalizeText(CJXQ_WideString& text) const;

  // ---- Passes

  // script_runs.cpp
  void SplitRunsByScript(LineEdit& line) const;
  void JoinAdjacentScriptRuns(LineEdit& line) const;
  // overlapping_script_runs.cpp
  void MergeOverlappingRuns(LineEdit& line) const;
  // clusters.cpp
  void ReorderMarks(LineEdit& line) const;
  void RegroupClusters(LineEdit& line) const;

  ShapedScript script;
  bool (*IsScriptRun)(const Element& run);
  bool (*IsScriptElement)(const CJXQDFLR_ContentElement& element);
  bool (*IsScriptChar)(char32_t c);
  Editions editions = kBothEditions;
};

}  // namespace layout
