/*
 * Names the classes and structs of the section editor, so that headers can point or refer to them
 * without including their definitions.
 */
#pragma once

class CJXQPDF_PageSectionEdit;
class CJXQPDF_PageSectionEditCtrl;
class CJXQPDF_SectionTextConverter;
class IJXQPDF_SectionEditObserver;
class SectionClipboard;
class SectionEditCtrlHolder;
struct CJXQPDF_FreeTextProps;
struct CJXQPDF_SectionFontNotice;
struct SectionObjectsItem;

namespace editors {
class AnnotationsOnText;
struct DrawnTable;
struct GapRange;
struct Neighbour;
struct PushedDown;
struct RoomBeside;
struct Surroundings;
struct TextOnPage;
struct TextsAround;
}  // namespace editors
