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
struct GapRange;
struct RoomBeside;
struct TextOnPage;
}  // namespace editors
