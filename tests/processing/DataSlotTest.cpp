/*
 * Checks how slots hold data and what they announce when it changes. An input without a parent and
 * an output that belongs to a node are opened for direct calls, and their signals are noted as
 * short texts whose order is compared. Further tests cover collections, validity checks, slots
 * that outlive their connectable, and storage in a file. The last test checks how a plot entry is
 * copied and written.
 */
#include "tests/processing/TestConnectable.h"

#include "auxiliaries/Path.h"
#include "processing/DataConnection.h"
#include "processing/DataPath.h"
#include "processing/PlotData.h"
#include "processing/exceptions.h"

#include <QFile>
#include <boost/property_tree/ptree.hpp>
#include <fstream>
#include <gtest/gtest.h>

using namespace lirka;
using namespace lirka::proc;
using Events = std::vector<std::string>;

namespace
{
/// Opens what only connectables and connections do with a slot.
template<class Slot> class OpenSlot : public Slot
{
public:
  using Slot::clear;
  using Slot::removeData;
  using Slot::setData;
  using Slot::Slot;
};

class DataSlotTest : public testing::Test
{
protected:
  void observe(DataSlot& slot)
  {
    slot.connectToValidityChangedSignal([this] { events.push_back("validity"); });
    slot.connectToDataChangedSignal([this] { events.push_back("changed"); });
    slot.connectToDataSetSignal([this](const aux::DataPtr& data) { events.push_back("set " + nameOf(data)); });
    slot.connectToDataRemovedSignal([this](const aux::DataPtr& data) { events.push_back("removed " + nameOf(data)); });
  }
  std::string nameOf(const aux::DataPtr& data) const { return data == a ? "a" : data == b ? "b" : "other"; }

  Events eventsSince(const std::function<void()>& call)
  {
    events.clear();
    call();
    return events;
  }

  aux::MatDataPtr a = matrix(), b = matrix();
  Events events;
  // Declared before the output, whose initialiser takes this pointer; members are initialised in
  // the order of their declaration.
  boost::shared_ptr<TestConnectable> node{new TestConnectable("node")};
  boost::shared_ptr<OpenSlot<ExternalData>> input{new OpenSlot<ExternalData>(DataRole::INPUT, "in", nullptr, true)};
  boost::shared_ptr<OpenSlot<OwnedData>> output{
    new OpenSlot<OwnedData>(DataRole::OUTPUT, "out", node.get(), aux::LOCK_TYPE_WRITE, false)};
};
}

TEST_F(DataSlotTest, announcesEachExchangeOfAnInputsData)
{
  observe(*input);
  // Two validity events belong to each setData() of this input. The removal of other data comes
  // between them, while setting the same matrix again announces no removal.
  const Events set = {"validity", "validity", "set a", "changed"};
  EXPECT_EQ(eventsSince([&] { input->setData(a); }), set);
  EXPECT_EQ(eventsSince([&] { input->setData(a); }), set);
  EXPECT_EQ(eventsSince([&] { input->setData(b); }), (Events{"validity", "removed a", "validity", "set b", "changed"}));
  EXPECT_EQ(eventsSince([&] { input->removeData(b); }), (Events{"removed b", "changed"}));
  EXPECT_EQ(messageOf<DataNotFoundException>([&] { input->removeData(b); }),
            "The given data object could not be removed because it was not found in the slot \"in\".");
  EXPECT_EQ(eventsSince([&] { input->setValidity(DataSlot::VALIDITY_UNKNOWN); }), Events{"validity"});
}

TEST_F(DataSlotTest, announcesEachExchangeOfAnOutputsData)
{
  observe(*output);
  EXPECT_EQ(eventsSince([&] { output->setData(a); }), (Events{"set a", "changed"}));
  // Unlike an input, an output also announces the removal when the same matrix is set again, and
  // reports a change for both halves of the exchange.
  EXPECT_EQ(eventsSince([&] { output->setData(a); }), (Events{"removed a", "changed", "set a", "changed"}));
  EXPECT_EQ(a->getOwner(), node.get());
  EXPECT_EQ(eventsSince([&] { output->setData(b); }), (Events{"removed a", "changed", "set b", "changed"}));
  EXPECT_EQ(a->getOwner(), nullptr);

  testing::internal::CaptureStderr();
  // The output holds b here. The mismatch is written to the error stream without an exception, the
  // event names the matrix that was passed in, and the slot ends up empty.
  EXPECT_EQ(eventsSince([&] { output->removeData(a); }), (Events{"removed a", "changed"}));
  EXPECT_NE(testing::internal::GetCapturedStderr().find("this->mData == data"), std::string::npos);
  EXPECT_EQ(output->getData(), nullptr);
  EXPECT_EQ(eventsSince([&] { output->clear(); }), Events());
}

TEST_F(DataSlotTest, collectsDataInTheFirstFreePlace)
{
  input->setCollection(true);
  aux::MatDataPtr brief = matrix();
  input->setData(a);
  input->setData(brief);
  input->setData(a);
  // The slot does not keep its data alive: place 1 now gives null but still counts, until the next
  // matrix fills it.
  brief.reset();
  EXPECT_EQ(input->getDataCount(), 3u);
  EXPECT_EQ(input->getData(1), nullptr);
  input->setData(b);
  EXPECT_EQ(input->getData(1), b);
  EXPECT_EQ(input->getData(3), nullptr);
  // Takes out the first of two equal entries and closes the gap: a, b, a becomes b, a.
  input->removeData(a);
  EXPECT_EQ(input->getData(0), b);
  EXPECT_EQ(input->getData(1), a);

  input->setData(matrix()); // ends at once
  observe(*input);
  // Clears from the back, so a goes before b. The place of the ended matrix is dropped without an
  // event.
  EXPECT_EQ(eventsSince([&] { input->clear(); }), (Events{"removed a", "changed", "removed b", "changed"}));
  EXPECT_EQ(input->getDataCount(), 0u);
  EXPECT_EQ(messageOf<aux::FailedAssertionException>(
              [&] { ExternalData(DataRole::OUTPUT, "out", nullptr, true).setCollection(true); }),
            "Assertion failed: this->getRole() == lirka::proc::DataRole::INPUT");
}

TEST_F(DataSlotTest, asksTheCheckForAReason)
{
  EXPECT_EQ(messageOf<NoCheckException>([&] { input->checkValidityOf(a); }), "No check set for data slot \"in\".");
  input->setCheck([this](const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data, std::string& info) {
    if (data == a)
      return DataSlot::VALIDITY_VALID;
    info = "not for " + slot->getName();
    return DataSlot::VALIDITY_ERROR;
  });
  EXPECT_EQ(input->checkValidityOf(b), DataSlot::VALIDITY_ERROR);
  EXPECT_EQ(input->getValidityInfo(), "not for in");
  // A passing check also wipes the reason of the last failure. The slot's own validity stays
  // unknown, since checkValidityOf() just returns its result.
  EXPECT_EQ(input->checkValidityOf(a), DataSlot::VALIDITY_VALID);
  EXPECT_EQ(input->getValidityInfo(), "");
  EXPECT_EQ(input->getValidity(), DataSlot::VALIDITY_UNKNOWN);
}

TEST_F(DataSlotTest, keepsACheckThatRunsWhileItIsReplaced)
{
  const std::string reason = "a reason that is too long to lie inside the check itself";
  input->setCheck([this, reason](const ConstDataSlotPtr&, const aux::ConstDataPtr&, std::string& info) {
    // Replaces the check from inside itself. The slot has to keep the running closure until it
    // returns, or the captured reason would be destroyed before the next line copies it.
    input->setCheck(DataSlot::Check());
    info = reason;
    return DataSlot::VALIDITY_ERROR;
  });
  EXPECT_EQ(input->checkValidityOf(a), DataSlot::VALIDITY_ERROR);
  EXPECT_EQ(input->getValidityInfo(), reason);
  EXPECT_FALSE(input->hasValidityCheck());
}

TEST_F(DataSlotTest, outlivesItsConnectable)
{
  const OwnedDataPtr slot = node->declareOutput("result", a);
  EXPECT_EQ(slot->getParent(), "node");
  EXPECT_EQ(slot->getDataPath().toString(), "node[OUTPUT].result");
  EXPECT_TRUE(slot->isParent(node));
  output->setData(b);
  // Built with a raw pointer to the node, so it goes first.
  output.reset();
  node.reset();
  EXPECT_EQ(slot->getParentPtr(), nullptr);
  EXPECT_EQ(slot->getParent(), "");
  EXPECT_EQ(slot->getData(), a);
  EXPECT_EQ(a->getOwner(), nullptr);
}

TEST_F(DataSlotTest, storesItsDataInAFile)
{
  const aux::Path path("slot.csv");
  const auto write = [&] { output->writeDataToFile(path); };
  EXPECT_EQ(messageOf<aux::FailedAssertionException>(write), "Assertion failed: this->isSerializable()");
  output->setSerializable(true);
  EXPECT_EQ(messageOf<aux::FailedAssertionException>(write), "Assertion failed: this->getData()");
  // One third has no finite binary or decimal form, so the exact comparison below shows that the
  // text keeps the full precision of a float.
  a->setData((cv::Mat_<float>(1, 2) << 0.5f, 1.f / 3));
  output->setData(a);
  write();
  std::string header;
  std::ifstream("slot.csv") >> header;
  EXPECT_EQ(header, "Mat,CV_32F,1,2");

  const cv::Mat written = a->getData().clone();
  // Emptied to make sure that the values come from the file; they are read into the same data
  // object.
  a->setData(cv::Mat());
  output->readDataFromFile(path);
  EXPECT_EQ(output->getData(), a);
  EXPECT_EQ(cv::norm(a->getData(), written, cv::NORM_INF), 0);
  // The removal also prepares the next step, which reads a file that no longer exists.
  EXPECT_TRUE(QFile::remove("slot.csv"));

  const std::string failure = "Assertion failed: !stream.fail()";
  EXPECT_EQ(messageOf<aux::FailedAssertionException>([&] { output->readDataFromFile(path); }), failure);
  EXPECT_EQ(messageOf<aux::FailedAssertionException>([&] { output->writeDataToFile("/no/such/folder/x"); }), failure);
}

TEST(PlotData, copiesItsValuesOnly)
{
  const auto valuesOf = [](const PlotData& entry) {
    aux::ConfigurationNode tree;
    entry.writeConfiguration(tree);
    Events values;
    for (const auto& [key, value] : tree)
      values.push_back(key + "=" + value.data());
    return values;
  };
  const boost::shared_ptr<PlotData> entry(new PlotData(DataRole::BUFFER, "weights", true, "MatrixPlot"));
  const boost::shared_ptr<PlotData> copy(new PlotData(*entry));
  // Changed after the copy was made, so the copy must still say MatrixPlot.
  entry->setPlotDeclaration("LinePlot");
  EXPECT_EQ(valuesOf(*boost::make_shared<PlotData>()),
            (Events{"id=OUTPUT", "name=", "ignoreIfMissing=false", "plotDeclaration="}));
  EXPECT_EQ(valuesOf(*copy),
            (Events{"id=BUFFER", "name=weights", "ignoreIfMissing=true", "plotDeclaration=MatrixPlot"}));
  EXPECT_EQ(valuesOf(*entry).back(), "plotDeclaration=LinePlot");
}
