/*
 * Runs neural fields step by step through StepTester and compares their buffers, outputs, slots
 * and states with values worked out by hand or by a direct implementation of the field equation.
 * Most tests start from quietField, since noise would blur exact comparisons, then connect inputs,
 * advance the time and read copies of the buffers. Others change shapes, kernels and time scales,
 * or read stored configurations, and check that the field refuses bad values or recovers from
 * them. The rest deals with locks, signals, recording and the icon, where the order of calls and
 * the thread matter.
 */
#include "dynamics/fields/NeuralField.h"

#include "auxiliaries/Recorder.h"
#include "auxiliaries/math/functions.h"
#include "dynamics/gui/NeuralFieldView.h"
#include "processing/DataPath.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/OwnedData.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"
#include "tests/processing/StepTester.h"

#include <QImage>
#include <QPainter>
#include <QReadLocker>
#include <opencv2/core.hpp>
#include <thread>

namespace lirka::dyn
{
namespace
{
using test::StepTester;

/// A field without noise, whose sigmoid is so steep that its output is the sign of the activation.
StepTester quietField(const std::string& dimensionality)
{
  StepTester field("lirka.dynamics.NeuralField");
  field.set("input noise gain", "0").set("dimensionality", dimensionality);
  return field;
}

cv::Mat buffer(StepTester& field, const std::string& name)
{
  // The clone keeps its values when the field goes on computing, so tests can hold a state from
  // before a step against the one after it.
  return boost::dynamic_pointer_cast<const aux::MatData>(field->getBuffer(name))->getData().clone();
}

/// Lateral interaction with zeros around the field, straight from its definition.
cv::Mat convolveDirectly(const cv::Mat& field, const cv::Mat& kernel)
{
  // The kernel is centered at its element rows / 2 and is not mirrored, which makes no difference
  // for symmetric kernels. With 5 kernel rows and r = 0, i = 0 and 1 lead to rows -2 and -1, which
  // are skipped and so count as zeros.
  cv::Mat result = cv::Mat::zeros(field.size(), CV_32F);
  for (int r = 0; r < field.rows; ++r)
    for (int c = 0; c < field.cols; ++c)
      for (int i = 0; i < kernel.rows; ++i)
        for (int j = 0; j < kernel.cols; ++j)
        {
          const int row = r + i - kernel.rows / 2;
          const int column = c + j - kernel.cols / 2;
          if (row >= 0 && row < field.rows && column >= 0 && column < field.cols)
            result.at<float>(r, c) += kernel.at<float>(i, j) * field.at<float>(row, column);
        }
  return result;
}

// Yields 0.5 at 0 and approaches 0 and 1 on either side. At the resting level of -5 it is 0.5 * (1
// - 500 / 501), about 0.001, so even a resting field has a small output.
float absSigmoid(float x) { return 0.5f * (1 + 100 * x / (1 + 100 * std::abs(x))); }
}

TEST(NeuralField, followsItsEquation)
{
  StepTester field = quietField("2");
  const cv::Mat input = aux::math::gaussMatrix(2, {50, 50}, 10, {3, 3}, {20, 30}, false);
  // Both matrices go to the same input, which adds them up. The single element counts for all
  // places, hence the plain 0.5 in the equation below.
  field.input("input", input).input("input", cv::Mat(1, 1, CV_32F, cv::Scalar(0.5)));
  const cv::Mat kernel = buffer(field, "lateral kernel");
  // An empty kernel would turn the lateral interaction into zeros, and the comparison would say
  // nothing about it.
  ASSERT_FALSE(kernel.empty());
  cv::Mat u(50, 50, CV_32F, cv::Scalar(-5));
  for (int step = 0; step < 60; ++step)
  {
    // The output belongs to the activation before this step. That is why it is taken before u
    // changes, yet compared with what the field shows after advance().
    cv::Mat output = u.clone();
    output.forEach<float>([](float& x, const int*) { x = absSigmoid(x); });
    // The factor 0.2 is the step of 0.02 s divided by a time scale of 0.1 s. In the first step, -u
    // - 5 is 0, and the 2500 outputs of about 0.001 sum up to 2.5, so that global inhibition takes
    // away 0.025 everywhere.
    u += 0.2 * (-u - 5 + convolveDirectly(output, kernel) - 0.01 * cv::sum(output)[0] + input + 0.5);
    field.advance(0.02);
    ASSERT_TRUE(test::equalMatrices(output, field.output("sigmoided activation"), 1e-3)) << "step " << step;
  }
  // The tolerance is wider than for the output because deviations of 60 steps add up in the
  // activation.
  EXPECT_TRUE(test::equalMatrices(u, buffer(field, "activation"), 1e-2));
  EXPECT_GT(cv::countNonZero(u > 0), 10) << "the input should have formed a peak";
}

TEST(NeuralField, hasTheShapeOfItsParameters)
{
  struct Case
  {
    const char* dimensionality;
    std::vector<int> shape;
  };
  // A field without dimensions is a single element, and one with one dimension is a column.
  for (const Case& expected : {Case{"0", {1, 1}}, Case{"1", {50, 1}}, Case{"2", {50, 50}}, Case{"3", {50, 50, 50}}})
  {
    StepTester field = quietField(expected.dimensionality);
    field.advance(0.01);
    EXPECT_EQ(field->getState(), proc::Triggerable::STATE_CLEAR) << field->getStateAnnotation();
    // One step has already been computed, so the activation may be slightly off its resting level.
    // By the equation above, the 125000 outputs of the cube inhibit it by about 1.25, of which a
    // step of 0.01 s applies a tenth: 0.125, apart from lateral interaction.
    const cv::Mat resting(expected.shape, CV_32F, cv::Scalar(-5));
    EXPECT_TRUE(test::equalMatrices(resting, buffer(field, "activation"), 0.2));
    field.input("input", resting);
    EXPECT_EQ(field->getInputValidity("input"), proc::DataSlot::VALIDITY_VALID);
  }
}

TEST(NeuralField, keepsItsShapeWhenTheNewOneIsTooLarge)
{
  StepTester field = quietField("2");
  // A plane has the dimensions 0 and 1, so there is no size with the index 5.
  EXPECT_THROW(field.as<NeuralField>()->setSize(5, 1), aux::FailedAssertionException);
  // One long side is accepted, with 5000 * 50 elements. Only the second one, which would make it
  // 25 million, is refused, and it must leave the shape reached so far.
  field.as<NeuralField>()->setSize(0, 5000);
  EXPECT_THROW(field.as<NeuralField>()->setSize(1, 5000), aux::RangeException);
  EXPECT_EQ(buffer(field, "activation").size(), cv::Size(50, 5000));
  // The step shows that the buffers still fit each other after the exception, not just that the
  // activation kept its size.
  field.input("input", buffer(field, "activation")).advance(0.01);
  EXPECT_EQ(field->getState(), proc::Triggerable::STATE_CLEAR) << field->getStateAnnotation();
}

TEST(NeuralField, canBeANodeForATime)
{
  StepTester field = quietField("3");
  const auto sizes = field->getParameterAs<aux::UIntVectorParameter>("sizes");
  sizes->setValue({20, 30, 40});
  // The sizes stay in the parameter while the field is a node and uses none of them. They have to
  // survive, as the last expectation finds 20, 30 and 40 again and a default of 50 for the fourth
  // dimension.
  field.set("noise correlation kernel.amplitude", "1").set("dimensionality", "0");
  aux::ConfigurationNode stored;
  field->writeConfiguration(stored);
  StepTester read("lirka.dynamics.NeuralField");
  read->readConfiguration(stored);
  read.advance(0.01);
  EXPECT_EQ(read->getState(), proc::Triggerable::STATE_CLEAR) << read->getStateAnnotation();
  field.set("dimensionality", "4");
  EXPECT_EQ(sizes->getValue(), (std::vector<unsigned int>{20, 30, 40, 50}));
}

TEST(NeuralField, survivesStoredValuesOutsideTheirLimits)
{
  StepTester field = quietField("1");
  aux::ConfigurationNode stored;
  field->writeConfiguration(stored);
  // Reading brings both values to the nearest usable one instead of failing: the dimensionality
  // becomes 4 and the first size 1, while the added dimensions get 50 each.
  stored.put("dimensionality", 4000000000);
  stored.get_child("sizes").front().second.data() = "0";
  field->readConfiguration(stored);
  EXPECT_TRUE(test::equalMatrices(cv::Mat({1, 50, 50, 50}, CV_32F, cv::Scalar(-5)), buffer(field, "activation")));

  StepTester node = quietField("0");
  // A time scale of 0 cannot be divided by. The step has to report this before it touches the
  // activation, which is therefore compared exactly.
  node.set("time scale", "0").advance(0.01);
  EXPECT_EQ(node->getState(), proc::Triggerable::STATE_FAULT);
  EXPECT_EQ(buffer(node, "activation").at<float>(0), -5);
}

TEST(NeuralField, acceptsWhatFitsItsShape)
{
  struct Case
  {
    const char* dimensionality;
    cv::Mat input;
    bool fits;
  };
  const auto matrix = [](int rows, int columns, int type = CV_32F) { return cv::Mat::zeros(rows, columns, type); };
  // A vector may come as a row or a column, and a single element fits a larger field because it
  // counts for all places. Beyond that, sizes have to match exactly, and elements have to be
  // single floats: neither doubles nor three channels are converted.
  const Case cases[] = {{"1", matrix(50, 1), true},   {"1", matrix(1, 50), true},
                        {"1", matrix(50, 2), false},  {"1", matrix(49, 1), false},
                        {"0", matrix(2, 1), false},   {"2", matrix(1, 1), true},
                        {"2", matrix(50, 49), false}, {"2", matrix(50, 50, CV_64F), false},
                        {"2", cv::Mat(), false},      {"2", matrix(50, 50, CV_32FC3), false}};
  for (const Case& tried : cases)
  {
    StepTester field = quietField(tried.dimensionality);
    field.input("input", tried.input);
    EXPECT_EQ(field->getInputValidity("input") == proc::DataSlot::VALIDITY_VALID, tried.fits)
      << tried.dimensionality << " dimensions, " << tried.input.size() << " of type " << tried.input.type();
    // The explanation has to be there exactly when the input is refused, so a valid input must not
    // carry a leftover text either.
    EXPECT_EQ(field->getInputSlot("input")->getValidityInfo().empty(), tried.fits) << "Users want to know why.";
  }
}

TEST(NeuralField, takesVectorsWhenItIsAPlaneOfOneRowOrColumn)
{
  for (const std::vector<unsigned int>& sizes : {std::vector<unsigned int>{1, 30}, {30, 1}})
  {
    StepTester field = quietField("2");
    field->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue(sizes);
    cv::Mat input = field.output("sigmoided activation"); // as of another such field
    // A single index works for a row as well as for a column, so both shapes can share the code.
    input.at<float>(20) = 4;
    // The input arrives once as it is and once transposed, which gives 4 + 4 = 8 at place 20. A
    // step of 0.1 s is as long as the time scale and applies the whole change at once: -5 + 8 = 3.
    field.input("input", input).input("input", input.t()).advance(0.1);
    EXPECT_EQ(field->getState(), proc::Triggerable::STATE_CLEAR) << field->getStateAnnotation();
    EXPECT_NEAR(buffer(field, "activation").at<float>(20), 3, 0.2);
  }
}

TEST(NeuralField, needsNothingFromConnectorsThatNobodyUses)
{
  const auto connector = boost::make_shared<proc::sources::GroupSource>();
  StepTester field = quietField("1");
  // The group source has nothing to pass on here. The field must treat it as absent and still
  // compute with the other input, which lifts it from -5 to about 4.
  field->setInput("input", connector->getOutputSlot("output")->getData());
  field.input("input", cv::Mat(1, 1, CV_32F, cv::Scalar(9))).advance(0.1);
  EXPECT_EQ(field->getState(), proc::Triggerable::STATE_CLEAR) << field->getStateAnnotation();
  EXPECT_GT(buffer(field, "activation").at<float>(0), 0);

  const auto output = boost::make_shared<proc::sinks::GroupSink>(); // whose group is to deliver something
  // The empty data of a sink, in contrast, is an error at an input, as it stands for something
  // that has yet to be delivered.
  field->setInput("input", output->getEmptyData());
  EXPECT_EQ(proc::DataSlot::VALIDITY_ERROR, field->getInputValidity("input"));
}

TEST(NeuralField, goesOnAfterAnInputWasResizedWhileItRan)
{
  StepTester field = quietField("1");
  // The test keeps the data object itself, so that it can replace the matrix behind the field's
  // back.
  const auto input = boost::make_shared<aux::MatData>(cv::Mat(50, 1, CV_32F, cv::Scalar(1)));
  field->setInput("input", input);
  field.advance(0.01);
  const float before = buffer(field, "activation").at<float>(0);
  // The field checked the size when the input was connected, so the step has to check it again. It
  // must skip the computation entirely, which is why the activation is compared exactly
  // afterwards.
  input->setData(cv::Mat(30, 1, CV_32F, cv::Scalar(1))); // and not yet announced
  field.advance(0.01);
  EXPECT_EQ(before, buffer(field, "activation").at<float>(0));
  // With the old size back, the activation rises again without a new connection: from about -4.9
  // by 0.1 * (4.9 - 5 + 1) to about -4.81.
  input->setData(cv::Mat(50, 1, CV_32F, cv::Scalar(1)));
  field.advance(0.01);
  EXPECT_LT(before, buffer(field, "activation").at<float>(0));
}

TEST(NeuralField, goesOnOnceItsKernelIsSmallEnough)
{
  StepTester field = quietField("3");
  // The third dimension shrinks to 9 while the lateral kernel keeps its extent, which is then too
  // large for it.
  field.as<NeuralField>()->setSize(2, 9);
  EXPECT_EQ(proc::Triggerable::STATE_FAULT, field.advance(0.02)->getState());
  // Narrowing the kernel in that same dimension has to be enough; the fault must not outlast its
  // cause or call for a reset.
  field->getParameterAs<aux::DoubleVectorParameter>("lateral kernels[0].sigmas")->setValue(2, 0.5);
  EXPECT_NE(proc::Triggerable::STATE_FAULT, field.advance(0.02)->getState());
}

TEST(NeuralField, calmsDownOnceUsersHaveCorrectedATimeScaleThatWasTooShort)
{
  StepTester field = quietField("1");
  // A step of 20 ms is 20 times as long as this time scale. A plain Euler step would multiply the
  // distance from rest by 1 - 20 = -19, so it would overshoot further each time.
  field.set("time scale", "1");
  for (int i = 0; i < 100; ++i)
    field.advance(0.02);
  field.set("time scale", "100");
  // With a factor of 0.2 per step, the distance shrinks to 0.8 of itself each time, by 1000 steps
  // to about 1e-97. That brings back any finite float, but not an infinity or NaN, so the
  // activation has to stay finite in the first phase.
  for (int i = 0; i < 1000; ++i)
    field.advance(0.02);
  EXPECT_NEAR(-5, buffer(field, "activation").at<float>(25), 0.1);
}

TEST(NeuralField, showsItsActivationAsOutputOnDemand)
{
  StepTester field = quietField("1");
  const auto activation = field->getBuffer("activation");
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  // The recorder finds data by its path, which contains the role of the slot. It has to follow
  // when the activation changes from buffer to output.
  recorder->registerData(activation, unit::Time::from_value(0.5),
                         field->getBufferSlot("activation")->getDataPath().toString());
  // This second field has the same path, and its change of role must not take the registration
  // away from the first one.
  quietField("1").as<NeuralField>()->setActivationIsOutput(true); // of the same name, as one that comes from a file
  proc::DataSlotPtr former = field->getBufferSlot("activation");  // which windows know for a while longer
  // The repeated true checks that setting what is already set keeps the slot and its registration.
  for (const bool isOutput : {true, true, false})
  {
    field.as<NeuralField>()->setActivationIsOutput(isOutput);
    const unsigned int role = isOutput ? proc::DataRole::OUTPUT : proc::DataRole::BUFFER;
    // Replaced after the change, so that the previous slot is still alive while the field makes
    // the new one.
    former = field->getSlot(role, "activation");
    ASSERT_TRUE(field->hasSlot(role, "activation"));
    // The sum of both roles minus the current one is the other role: the activation must have
    // exactly one of the two slots.
    EXPECT_FALSE(field->hasSlot(proc::DataRole::OUTPUT + proc::DataRole::BUFFER - role, "activation"));
    // The slot changes, but the data object stays the same, or whoever holds it would watch a
    // matrix that is no longer updated.
    EXPECT_EQ(field->getData(role, "activation"), activation);
    const std::string path = field->getSlot(role, "activation")->getDataPath().toString();
    ASSERT_TRUE(recorder->isRegistered(activation)) << "Users would miss it only after the recording.";
    EXPECT_EQ(0.5, recorder->getRecordIntervalTime(path).value());
    field.advance(0.01);
    EXPECT_EQ(field->getState(), proc::Triggerable::STATE_CLEAR) << field->getStateAnnotation();
  }
}

TEST(NeuralField, showsNothingOfTheLastRunAfterAReset)
{
  StepTester field = quietField("1");
  // Never advanced, it shows how each buffer looks at the start. The comparison needs fields
  // without noise.
  StepTester fresh = quietField("1");
  field.input("input", aux::math::gaussMatrix(1, {50}, 10, {3}, {20}, false));
  for (int i = 0; i < 20; ++i)
    field.advance(0.02);
  field->callReset();
  for (const char* name :
       {"activation", "input sum", "lateral interaction", "location of maximum", "current delta time"})
    EXPECT_TRUE(test::equalMatrices(buffer(fresh, name), buffer(field, name))) << name;
}

TEST(NeuralField, canBeResetWhileAStepReadsItsActivationAndOutput)
{
  // Steps lock by address. So the best field to try is one whose activation lies behind its output, which depends on
  // what memory is free.
  std::vector<StepTester> fields;
  const auto outputLock = [&] { return &fields.back()->getOutput("sigmoided activation")->getLock(); };
  const auto activationLock = [&] { return &fields.back()->getBuffer("activation")->getLock(); };
  do
  {
    std::vector<std::unique_ptr<aux::MatData>> gaps(20);
    for (auto& gap : gaps)
      gap = std::make_unique<aux::MatData>();
    for (auto& gap : gaps)
      gap.reset();
    fields.push_back(quietField("0"));
  } while (activationLock() < outputLock() && fields.size() < 100);

  std::atomic<bool> isDone{false};
  // Works on the last field, as do the lambdas above, so the vector must not grow from here on.
  std::thread resetting([&] {
    for (int i = 0; i < 1000; ++i)
      fields.back()->callReset();
    isDone = true;
  });
  bool wasReadable = true;
  // Reads in ascending order of address. If a reset locked the output before an activation with a
  // higher address, or the other way round, each thread could hold what the other waits for.
  const auto [first, second] = std::minmax({activationLock(), outputLock()});
  while (!isDone && wasReadable)
  {
    // Released at the end of each round, so that the resetting thread gets its turn. The time
    // limit of 5 s turns a deadlock into a failure: the loop ends, the lock is freed and join()
    // can return.
    const QReadLocker locker(first);
    wasReadable = second->tryLockForRead(5000);
    if (wasReadable)
      second->unlock();
  }
  resetting.join();
  EXPECT_TRUE(wasReadable) << "the field and the step wait for each other";
}

TEST(NeuralField, tellsWhenItsOutputBecomesActive)
{
  StepTester field = quietField("0");
  std::vector<bool> told;
  // Without a receiver object, Qt calls the lambda directly in the thread that emits, thus in the
  // middle of advance() or callReset(). The immediate attempt to lock fails if the field still
  // holds its write lock at that moment.
  QObject::connect(field.as<proc::Step>().get(), &proc::Step::outPutValueChanged, [&](bool isActive) {
    told.push_back(isActive);
    QReadWriteLock& lock = field->getBuffer("activation")->getLock();
    ASSERT_TRUE(lock.tryLockForRead()) << "who hears it should be able to read the field";
    lock.unlock();
  });
  field.input("input", cv::Mat(1, 1, CV_32F, cv::Scalar(12)));
  for (int i = 0; i < 20; ++i)
    field.advance(0.02);
  // Twenty steps with an input of 12 against a resting level of -5 yield one message, since the
  // signal tells of changes and not of steps.
  EXPECT_EQ(told, std::vector<bool>{true});
  field->callReset();
  EXPECT_EQ(told, (std::vector<bool>{true, false})) << "Its output is 0 from now on, also while nothing computes.";
  // Without input, the field stays at rest, so there is no change and no third message.
  field.disconnect("input").advance(0.02);
  EXPECT_EQ(2, told.size());
}

TEST(NeuralField, isShownAtRestOnceItsIconDoesNotFollowIt)
{
  StepTester field = quietField("0");
  field.input("input", cv::Mat(1, 1, CV_32F, cv::Scalar(12)));
  for (int i = 0; i < 20; ++i)
    field.advance(0.02);
  EXPECT_TRUE(field.as<NeuralField>()->isActive());
  // The input of 12 is still connected, so it is the parameter that makes the element appear
  // inactive.
  field.set("update stepIcon according to output", "false").advance(0.02);
  EXPECT_FALSE(field.as<NeuralField>()->isActive());
}

TEST(NeuralField, hasTheIconOfAnActiveOneAlsoWhenEarlierNewsArrivesLate)
{
  StepTester field = quietField("0");
  gui::NeuralFieldView view;
  view.setConnectable(field.as<proc::Connectable>());
  view.setBounds(0, 0, 64);
  const auto picture = [&] {
    QImage image(64, 64, QImage::Format_ARGB32);
    // A new QImage has undefined pixels, which would make two pictures differ by chance.
    image.fill(Qt::white);
    QPainter painter(&image);
    view.paint(&painter, nullptr, nullptr);
    return image;
  };
  const QImage resting = picture();
  field.input("input", cv::Mat(1, 1, CV_32F, cv::Scalar(12)));
  for (int i = 0; i < 20; ++i)
    field.advance(0.02);
  const QImage active = picture();
  EXPECT_NE(resting, active);
  // The signal says false while the field is active. The view has to ask the field for its state
  // rather than believe the argument, or the icon would stay wrong until the next change.
  Q_EMIT field.as<proc::Step>()->outPutValueChanged(false); // as from a reset on another thread
  EXPECT_EQ(active, picture());
}

TEST(NeuralField, readsTheKernelsAndTheSigmoidOfOldFiles)
{
  StepTester field = quietField("1");
  aux::ConfigurationNode node;
  field->writeConfiguration(node);
  // Brings the node into the old form: a count and numbered kernels instead of the list, and a
  // sigmoid without a type. The count says 2 but there is one kernel node, and the expectation
  // below is a single kernel.
  node.erase("lateral kernels");
  node.put("numberOfKernels", 2);
  node.put_child("lateralKernel1", {}).put("amplitude", 3);
  aux::ConfigurationNode& sigmoid = node.get_child("sigmoid");
  sigmoid.erase("type");
  sigmoid.put("beta", 7);
  field->readConfiguration(node);
  // Writing the configuration again shows the result in the present form, independent of the names
  // used in old files.
  aux::ConfigurationNode written;
  field->writeConfiguration(written);
  ASSERT_EQ(written.get_child("lateral kernels").size(), 1u);
  EXPECT_EQ(written.get_child("lateral kernels").front().second.get<double>("amplitude"), 3);
  EXPECT_EQ(written.get<double>("sigmoid.beta"), 7);
  // The kernel is normalized so that its elements sum up to the amplitude, which makes the sum a
  // test of the buffer and not just of the parameter.
  const double amplitude = cv::sum(buffer(field, "lateral kernel"))[0];
  EXPECT_NEAR(amplitude, 3, 1e-3) << "the convolution should use the kernel that was read";
  node.put("numberOfKernels", -1); // would be four billion
  EXPECT_THROW(field->readConfiguration(node), aux::ConversionFailedException);
}

TEST(NeuralField, survivesTheWayThroughXML)
{
  const auto create = [] {
    const auto group = boost::make_shared<proc::Group>();
    group->postConstructor();
    return group;
  };
  const auto source = create();
  source->create("lirka.dynamics.NeuralField", "field");
  const auto field = source->getElementAs<NeuralField>(proc::GroupPath("field"));
  field->setDimensionality(1);
  field->setSize(0, 70);
  field->setRestingLevel(-3);
  aux::ConfigurationNode node;
  source->writeConfigurationXML(node);
  const auto target = create();
  target->readConfigurationXML(node);
  const auto read = target->getElementAs<NeuralField>(proc::GroupPath("field"));
  ASSERT_TRUE(read);
  EXPECT_EQ(read->getRestingLevel(), -3);
  // OpenCV gives the width first: one column with 70 rows.
  EXPECT_EQ(read->getFieldActivation()->getData().size(), cv::Size(1, 70));
}

TEST(NeuralField, saysWhatKeepsItFromBeingExported)
{
  StepTester field = quietField("2");
  std::string reason;
  EXPECT_TRUE(field->isXMLExportable(reason)) << reason;
  // The reason is filled in by the call, so the test checks the text as well as the refusal.
  field.as<NeuralField>()->getParameter("sigmoid.threshold")->readFromNode(aux::ConfigurationNode("0.5"));
  EXPECT_FALSE(field->isXMLExportable(reason));
  EXPECT_EQ(reason, "The XML export only supports 0 as the threshold for sigmoids.");
}
}
