// A document that loads and saves the form in which tests print text, "a|[[b|c]]|<x>d</x>", and an engine
// that notes its messages. On reading, "{" starts a header, "!" throws and "?" gives up.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "support/documents.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/io/reader.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {

class OutlineReader : public TQXCustomTextReader {
 public:
  using TQXCustomTextReader::TQXCustomTextReader;

  TQXRTFDataBlock* Parse(TStream& stream) override {
    TQXRTFDataBlock* loaded = TQXCustomTextReader::Parse(stream);
    TParagraph* par = loaded->FirstPar();
    for (int c; (c = ReadChar()) >= 0;) {
      if (c == '!') throw Error("damaged");
      if (c == '?') return nullptr;
      if (c == '{') {
        if (!SelectDestination(qxIsHeader)) break;
        RTFDataCollection().Header()->SetLeftMargin(1);
        par = workRTFData_->FirstPar();
      } else {
        par = Read(par, static_cast<char16_t>(c));
      }
    }
    return loaded;
  }

 private:
  TParagraph* Read(TParagraph* par, char16_t c) {
    const auto classified = [](TParagraph* added) {
      const TParagraph* parent = added->ParentPar();
      if (parent && parent->ParagraphType() == qxIsTable) added->SetParagraphType(qxIsTableRow);
      if (parent && parent->ParagraphType() == qxIsTableRow) added->Include(paprIsTable);
      return added;
    };
    switch (c) {
      case '|': return classified(par->SetNextPar(TParagraph::Create(par->RTFData())));
      case ']': return par->ParentPar();
      case '[':
        if (par->IsEmpty() && !par->IsTable() && !par->Has(paprIsTable)) par->SetParagraphType(qxIsTable);
        return classified(par->AppendChild());
      case '<': ReadObject(*par, ReadStringUntil(u'>')); return par;
      case '^': par->ASet(attr::IndentLeft, 700); return par;
      default: par->AppendRun({&c, 1}, 0); return par;
    }
  }

  // Pairs are bookmarks. Single objects are conditions, with what follows a blank as their source.
  static void ReadObject(TParagraph& par, std::u16string name) {
    if (name.ends_with(u'/')) {
      name.pop_back();
      TQXTextObj* condition = par.AppendNewObject(qxobjCondition, 0);
      condition->SetName(name.substr(0, name.find(u' ')));
      condition->SetSource(name.substr(name.find(u' ') + 1));
      return;
    }
    const bool closing = name.starts_with(u'/');
    TQXTextObj* half =
        par.AppendNewObject(qxobjBookmark, closing ? ObjectHalf::Closing : ObjectHalf::Opening, 0);
    half->SetName(name.substr(closing));
    half->SetTag(0);
  }
};

class OutlineWriter : public TQXCustomTextWriter {
 public:
  using TQXCustomTextWriter::TQXCustomTextWriter;

  // Of a range only its positions.
  bool WriteText(TStream& out, TQXRTFDataBlock& block, QXWriteRange range) override {
    const std::string text = range.startPar
                                 ? std::to_string(block.GetPosition(range.startPar, range.startPos)) + "-" +
                                       std::to_string(block.GetPosition(range.endPar, range.endPos))
                                 : PrintBlock(block);
    return out.Write(text.data(), std::ssize(text)) == std::ssize(text);
  }
};

class NotingEngine : public EngineLink {
 public:
  explicit NotingEngine(TQXRTFDataCollectionBase& document) : document_(document) {
    document.SetRTFEngine(this, true);
  }
  ~NotingEngine() override { document_.SetRTFEngine(this, false); }
  void BroadcastMsg(TQXRTFDataCollectionBase*, EngineMessage code, EngineParam) override {
    heard_.push_back(static_cast<int>(code));
    if (OnMessage) OnMessage(code);
  }
  TQXRTFDataCollectionBase* RTFData() override { return &document_; }
  TQXRTFDataBlock* DisplayedText() override { return nullptr; }
  TQXRTFDataBlock* Body() override { return document_.Body(); }
  bool LoadFromStream(TStream& source, bool insert, std::u16string_view format) override {
    return document_.LoadFromStream(source, format, insert);
  }
  bool SaveToStream(TStream& stream, std::u16string_view format) override {
    return document_.SaveToStream(stream, format);
  }
  std::vector<int> Heard() { return std::exchange(heard_, {}); }

  std::function<void(EngineMessage)> OnMessage;

 private:
  TQXRTFDataCollectionBase& document_;
  std::vector<int> heard_;
};

class OutlineDocument : public testing::Test {
 protected:
  static constexpr std::string_view kNames[] = {"QUORILE", "ANSI"};
  static inline const TQXReaderClass kReader{"OutlineReader", CreateReaderOf<OutlineReader>, kNames};
  static inline const TQXWriterClass kWriter{"OutlineWriter", CreateWriterOf<OutlineWriter>, kNames};

  OutlineDocument() {
    formats.RegisterReader({&kReader});
    formats.RegisterWriter({&kWriter});
    document.SetRTFProps(&props);
  }
  void TearDown() override { EXPECT_EQ(CheckDocument(document), ""); }

  // In place of the text, with the cursor at a position of it.
  TQXRTFDataBlock& Given(std::string_view text, int position = 0) {
    EXPECT_TRUE(document.SetANSIString(text, u"AUTO"));
    document.SelectBody();
    document.Cursor()->SetPlace(document.Body()->SetPosition(position));
    return *document.Body();
  }
  bool Insert(std::string_view text, LoadRequest request = {}) {
    TMemoryStream stream(text);
    request.insertText = true;
    return document.LoadFromStream(stream, request);
  }
  std::string Text() { return PrintBody(document); }

  TQuorileBasicEnviroment formats;
  TQXRTFProps props{nullptr, &formats};
  TQXRTFDataCollectionBase document;
};

}  // namespace vexa
