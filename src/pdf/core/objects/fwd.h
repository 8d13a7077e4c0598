/*
 * Declares the object classes by name, so that headers which only pass pointers or references need
 * no full definitions.
 */
#pragma once

class CJXQPDF_Array;
class CJXQPDF_Boolean;
class CJXQPDF_Dictionary;
class CJXQPDF_Document;
class CJXQPDF_IndirectObjects;
class CJXQPDF_Name;
class CJXQPDF_Null;
class CJXQPDF_Number;
class CJXQPDF_Object;
class CJXQPDF_Reference;
class CJXQPDF_Stream;
class CJXQPDF_StreamReader;
class CJXQPDF_String;
class CJXQPDF_TokenScanner;
class IJXQPDF_DocParser;
struct CJXQPDF_ParseContext;
