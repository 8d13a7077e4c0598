/*
 * Forward declarations, so that headers can name these types without including their definitions.
 */
#pragma once

class CJXQPDF_Annot;
class CJXQPDF_AnnotList;

namespace pdf {
class AppearanceMaker;
}  // namespace pdf
