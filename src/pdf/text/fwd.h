/*
 * Lets headers name the text page classes without their definitions.
 */
#pragma once

class CJXQPDF_LinkExtract;
class CJXQPDF_TextPage;
class CJXQPDF_TextPageFind;
