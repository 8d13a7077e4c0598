/*
 * Forward declarations that let a header mention the page object types by pointer or reference
 * without including their definitions.
 */
#pragma once

class CJXQPDF_Form;
class CJXQPDF_FormObject;
class CJXQPDF_ImageObject;
class CJXQPDF_Page;
class CJXQPDF_PageObject;
class CJXQPDF_PageObjects;
class CJXQPDF_Path;
class CJXQPDF_PathObject;
class CJXQPDF_ShadingObject;
class CJXQPDF_TextObject;
struct CJXQPDF_ContentParseOptions;
struct CJXQPDF_GraphicStates;
