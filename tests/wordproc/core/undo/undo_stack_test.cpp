#include "wordproc/core/undo/undo_stack.h"

#include <gtest/gtest.h>

namespace vexa {
namespace {

// Numbers whose changes are recorded.
struct RecordedNumbers {
  RecordedNumbers() {
    stack.OnUndoIntegerAction = [this](TQXUndoStack&, UndoKey, TQXUndoObject*&, int id, int value) {
      Set(id, value);
    };
  }
  void Set(int id, int value) {
    stack.SaveInt(stack.WhileUndo(), {.source = this}, values[id], id);
    values[id] = value;
  }
  void SetAll(int value) {
    stack.StartUndoLevel();
    for (int id = 0; id < 3; ++id) Set(id, value);
    stack.EndUndoLevel();
  }
  using Values = std::array<int, 3>;
  TQXUndoStack stack;
  Values values{};
};

TEST(UndoStack, ALevelIsOneStepBothWays) {
  RecordedNumbers numbers;
  numbers.SetAll(1);
  numbers.Set(0, 2);
  numbers.Set(0, 3);
  EXPECT_EQ(numbers.stack.Count(), 3);
  for (const RecordedNumbers::Values& expected : {std::array{2, 1, 1}, {1, 1, 1}, {0, 0, 0}}) {
    numbers.stack.Undo();
    EXPECT_EQ(numbers.values, expected);
  }
  EXPECT_FALSE(numbers.stack.CanUndo());
  EXPECT_TRUE(numbers.stack.Redo());
  EXPECT_EQ(numbers.values, (std::array{1, 1, 1}));
  numbers.Set(0, 9);
  EXPECT_FALSE(numbers.stack.CanRedo());
}

TEST(UndoStack, ALimitDropsWholeStepsAndNeverTheRunningOne) {
  RecordedNumbers numbers;
  numbers.stack.SetMaxCount(1);
  numbers.SetAll(1);
  numbers.SetAll(2);
  EXPECT_FALSE(numbers.stack.Undo());
  EXPECT_EQ(numbers.values, (std::array{1, 1, 1}));
}

TEST(UndoStack, TheOldestStepsGoWhenLargeCopiesTakeTooMuchTogether) {
  TQXUndoStack stack;
  for (int step = 0; step < 5; ++step) {
    stack.StartUndoLevel();
    for (const int bytes : {0, 100'000'000}) {
      auto record = std::make_unique<TQXUndoObject>();
      record->bytes = bytes;
      stack.InternSave(false, std::move(record));
    }
    stack.EndUndoLevel();
  }
  EXPECT_EQ(stack.Count(), 2);
}

TEST(UndoStack, ContinuedChangesShareARecordUntilABreak) {
  TQXUndoStack stack;
  for (const int pos : {5, 6, 7}) stack.SaveTextInput(false, {}, pos, u'a');
  EXPECT_EQ(stack.RecentAction()->text, u"aaa");
  EXPECT_EQ(stack.RecentAction()->Description(), u"Input");
  stack.SaveInt(false, {}, 1, 7);
  stack.SaveInt(false, {}, 2, 7);
  EXPECT_EQ(stack.RecentAction()->value, 1);
  stack.NewUndoBreak();
  stack.SaveInt(false, {}, 3, 7);
  EXPECT_EQ(stack.Count(), 3);
}

TEST(UndoStack, GoesBackToACheckpoint) {
  RecordedNumbers numbers;
  EXPECT_EQ(numbers.stack.SaveCheckpoint(u"empty"), 0);
  EXPECT_FALSE(numbers.stack.CanUndo());
  numbers.SetAll(1);
  EXPECT_EQ(numbers.stack.SaveCheckpoint(u"ones"), 1);
  numbers.SetAll(2);
  numbers.SetAll(3);
  numbers.stack.UndoToCheckpoint(1);
  EXPECT_EQ(numbers.values, (std::array{1, 1, 1}));
  numbers.stack.SaveCheckpoint(u"on top");
  numbers.stack.Undo();
  EXPECT_EQ(numbers.values, (std::array{0, 0, 0}));
}

TEST(UndoStack, TakesBackOneSourceWithItsSnapshotsAndStreams) {
  TQXUndoStack stack;
  const int mine = 0, other = 0;
  std::string applied;
  stack.AddUndoLink(&mine).OnTakeSnapshot = [&](auto&, UndoKey, auto& record) {
    record->OnApply = [&](auto&, UndoKey, TQXUndoObject*&) { applied += "snapshot"; };
  };
  stack.OnUndoStreamAction = [&](auto&, UndoKey, TQXUndoObject*&, int, TMemoryStream& data) {
    applied += data.Bytes();
  };
  TMemoryStream bytes("bytes ");
  stack.LockSaving(&mine, true);
  EXPECT_EQ(stack.SaveStream(false, {.source = &mine}, &bytes, 1), nullptr);
  stack.UnlockSaving(&mine);
  stack.SaveInt(false, {.source = &other}, 1, 1);
  stack.SaveStream(false, {.source = &mine}, &bytes, 1);
  EXPECT_TRUE(stack.UndoSource(&mine));
  EXPECT_EQ(applied, "bytes snapshot");
  EXPECT_EQ(stack.Count(), 1);
}

}  // namespace
}  // namespace vexa
