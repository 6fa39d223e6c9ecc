/*
 * Follows one DMA input expert through its life on a task: values are set, compile turns them into
 * task settings, operations and a terminal are collected, and release withdraws the settings.
 * Between compile and release the expert adds to the lists; before and after it must not.
 */
#include "kvpuqdx/dmaExperts.h"
#include <gmock/gmock.h>
#include "kvviq/hostTest.h"

using namespace nKVPUQDX100;
using nKVWAJ100::tControlOperation;
using testing::ElementsAre;

TEST(aDMAExpert, hasSettingsATerminalAndOperationsFromCompileToRelease) {
  nHostTest::tTaskObject task;
  tStatus2 status;
  std::unique_ptr<iDMADataTransferExpert> dma(tDMAExpertFactory::createInputExpert(status, 0));
  dma->initialize(&task, status);
  const u32 stream = dma->getStreamID(status);
  nKVVIQ200::tItemList<tControlOperation> operations;
  nKVVIQ200::tItemList<const nKVQYEL200::tTerminal*> terminals;
  u32 changed = 0;
  // Runs three times: after the failed compile, after the good ones and after release. Only the
  // second run may add, hence two operations and one terminal at the end.
  const auto collect = [&] {
    dma->addStartControlOperations(operations, status);
    dma->addUncommitControlOperations(operations, status);
    dma->addTerminals(terminals, changed, status);
  };

  dma->set(kDMASampleSize, 4, status);
  dma->compile(status);
  EXPECT_EQ(status.getCode(), kStatusMissing);  // no device
  status.clear();
  collect();
  dma->setDeviceGUID(nKVVUX100::tGUID(tJZGUID{1}), status);
  dma->compile(status);
  dma->set(kDMASampleSize, 8, status);
  dma->compile(status);
  collect();
  // The second good compile updates the entry of the first instead of adding another.
  ASSERT_EQ(task.getTaskSettings().size(), 1u);
  EXPECT_EQ(task.getTaskSettings()[0]->updateFlag, 1u);
  EXPECT_EQ(task.findSettings<tDMATransferSettings>()->get(kDMASampleSize), 8);

  dma->release(status);
  dma->release(status);
  collect();
  EXPECT_TRUE(task.getTaskSettings().empty());
  EXPECT_THAT(operations.items, ElementsAre(tControlOperation{stream, 2}, tControlOperation{stream, 4}));
  ASSERT_EQ(terminals.items.size(), 1u);
  EXPECT_EQ(terminals.items[0]->getPrimitiveID(), stream);
  EXPECT_EQ(terminals.items[0]->getRawDataWidth(), 8u);
  dma.reset();
  EXPECT_EQ(task.getUsedIDCount(), 0u);
  EXPECT_EQ(status.getCode(), 0);
}
