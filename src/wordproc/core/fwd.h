// The classes of the document model point at each other in a ring. A class header includes this file in
// place of its neighbours, and another header only for a base class or a member held by value.
//
// Who owns what (an arrow is a std::unique_ptr or a container of them; every other pointer only looks):
//
//   TQXRTFDataCollectionBase -> TQXRTFDataBlock -> TParagraph -> its children, templates, TQXTextObj
//     (the document)         |    (text block)  -> TQXVirtPage
//                            -> TQXRTFDataCursor, TQXTextFinder, the undo stack, sections, TQXObject
//   whoever made it          -> TQXRTFProps -> style sheet, number styles, fonts, colours, TQXAttrCache
//                                 (may serve several documents, and outlives them)
#pragma once

namespace vexa {

// attributes/
class TQXAttrCache;
class TQXTextStyle;
struct TQXCharAttr;

// properties/
class TQXRTFNumberingStyle;
class TQXRTFNumberStyleCollection;
class TQXRTFProps;
class TQXRTFSectionProps;
class TQXRTFStyleCollection;
class TQXRTFStyleElement;
class TTextHeader;
struct JoiningLists;

// interfaces/
class TQXAbstractCharAttrInterface;
class TQXAbstractCharParAttrInterface;

// paragraph/ and tables/
class TCustomParagraphObj;
class TParagraph;
class TQuorileInplaceEditorAbstractBase;
class TQXParagraphList;
class TQXTableRowStyle;

// document/
class TQXRTFDataBlock;
class TQXRTFDataCollectionBase;
struct LineHabits;

// textobjects/
class TQXObject;
class TQXTextObj;
class TQXTextObjList;

// engine_link.h
class EngineLink;

// io/
struct InputHead;

// pages/
class TQXVirtPage;

// cursor/ and undo/
class TQXRTFDataCursor;
class TQXTextFinder;
class TQXUndoStack;

// io/
class TQuorileReaderWriter;
class TQXCustomTextReader;
class TQXCustomTextWriter;

}  // namespace vexa
