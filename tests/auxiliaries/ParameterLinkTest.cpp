/*
 * Checks links that keep two parameters equal, or tied by an equation, in both directions. A link
 * comes from the factory by type name, gets its two ends through setLinkedParameters(), which
 * copies from source to target at once, and from then on follows changes of either end. If an end
 * cannot hold a value, the other one takes over what it made of it. Changes made in another thread
 * arrive only when the thread of the link handles its events, which is why some tests call
 * processEvents().
 */
#include "auxiliaries/DirectParameterLink.h"
#include "auxiliaries/EquationParameterLink.h"

#include "auxiliaries/ChangeAnnouncement.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/NumericParameterHelper.h"
#include "auxiliaries/kernel/Gauss.h"
#include "tests/LogRecorder.h"

#include <QCoreApplication>
#include <boost/property_tree/ptree.hpp>
#include <cmath>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;

namespace
{
template<class P, class... Arguments> boost::intrusive_ptr<P> make(Arguments... arguments)
{
  // The parameters have no owner, so the returned pointer and those copied from it keep them
  // alive.
  return boost::intrusive_ptr<P>(new P(nullptr, arguments...));
}

ParameterLinkPtr makeLink(const std::string& type)
{
  const ParameterLinkPtr link =
    Singleton<FactoryManager<ParameterLinkPtr>>::getInstance()->allocate("lirka.aux." + type);
  link->postConstructor();
  return link;
}

ConfigurationNode equationTree(const std::string& equation)
{
  ConfigurationNode tree;
  tree.put("equation", equation);
  return tree;
}
}

TEST(ParameterLink, carriesValuesAndTheConstantFlagBothWays)
{
  const auto source = make<DoubleParameter>("source", 3.0);
  const auto target = make<DoubleParameter>("target", 0.0);
  ParameterLinkPtr link = makeLink("DirectParameterLink");
  link->setLinkedParameters(source, target);
  EXPECT_EQ(3, target->getValue());
  // Changes run against the direction of the link as well.
  target->setValue(7);
  EXPECT_EQ(7, source->getValue());
  source->setConstant(true);
  EXPECT_TRUE(target->isConstant());
  target->setConstant(false);
  EXPECT_FALSE(source->isConstant());
  EXPECT_TRUE(source->isLinked() && target->isLinked());

  // Destroying the link frees both ends; the target keeps the last value that it received.
  link.reset();
  source->setValue(1);
  EXPECT_EQ(7, target->getValue());
  EXPECT_FALSE(source->isLinked() || target->isLinked());
}

TEST(ParameterLink, letsAllHearOfAChangeThatAStepBehindItCannotFollow)
{
  const auto source = make<FileParameter>("source", FileParameter::READ);
  const auto target = make<FileParameter>("target", FileParameter::READ);
  const ParameterLinkPtr link = makeLink("DirectParameterLink");
  link->setLinkedParameters(source, target);
  QObject::connect(target.get(), &Parameter::valueChanged,
                   [] { ChangeAnnouncement::follow([] { throw std::runtime_error("unreadable"); }); });
  std::string shown;
  // The exception has to reach the caller of setValue(), but not before this handler has heard of
  // the new path. An exception that passed straight through could leave it uncalled.
  QObject::connect(source.get(), &Parameter::valueChanged, [&] { shown = source->getPath(true); });
  EXPECT_THROW(source->setValue("/bad.csv"), std::runtime_error);
  EXPECT_EQ("/bad.csv", shown) << "Users would take the former one for read.";
}

TEST(ParameterLink, endsWhereValuesDifferAfterEachPush)
{
  const auto number = make<DoubleParameter>("number", 1.5);
  const auto whole = make<IntParameter>("whole", 0);
  const ParameterLinkPtr link = makeLink("DirectParameterLink");
  link->setLinkedParameters(number, whole);
  // The whole number cuts 1.5 to 1, and the source takes this back, so both ends agree and the
  // pushing stops.
  EXPECT_EQ(1, whole->getValue());
  EXPECT_EQ(1.0, number->getValue());

  // File parameters announce every copy, and NaN differs from itself.
  const boost::intrusive_ptr<FileParameter> file(new FileParameter(nullptr, "file", FileParameter::READ, "/a"));
  const boost::intrusive_ptr<FileParameter> sameFile(new FileParameter(nullptr, "same", FileParameter::READ, "/b"));
  // The link is a temporary that is gone after this statement, but the value it copied stays.
  makeLink("DirectParameterLink")->setLinkedParameters(file, sameFile);
  EXPECT_EQ("/a", sameFile->getPath(false));
  const auto other = make<DoubleParameter>("other", 0.0);
  // The link moves on to a double here, because an int could not hold the NaN that follows.
  link->setLinkedParameters(number, other);
  number->setValue(NAN);
  EXPECT_TRUE(std::isnan(other->getValue()));
}

TEST(ParameterLink, leadsSeveralEndsToAValueThatAllTake)
{
  const auto source = make<DoubleParameter>("source", 5.0);
  const auto whole = make<UIntParameter>("whole", 0u);
  const auto limited = make<DoubleParameter>("limited", 5.0, 1.0);
  const ParameterLinkPtr first = makeLink("DirectParameterLink"), second = makeLink("DirectParameterLink");
  first->setLinkedParameters(source, whole);
  second->setLinkedParameters(source, limited);
  // Neither end can take 0.5: the whole number would cut it to 0, and the lower limit of the other
  // raises it to 1. The only outcome that suits all three is 1, whichever link is served first.
  source->setValue(0.5);
  EXPECT_EQ(1, source->getValue());
  EXPECT_EQ(1, limited->getValue());
  EXPECT_EQ(1u, whole->getValue());
}

TEST(ParameterLink, leavesItsFormerEndsAloneWhenItGetsOthers)
{
  const auto source = make<DoubleParameter>("source", 3.0);
  const auto target = make<DoubleParameter>("target", 0.0);
  const ParameterLinkPtr link = makeLink("DirectParameterLink");
  link->setLinkedParameters(source, target);
  const auto otherSource = make<DoubleParameter>("other source", 5.0);
  const auto otherTarget = make<DoubleParameter>("other target", 0.0);
  link->setLinkedParameters(otherSource, otherTarget);
  EXPECT_EQ(5, otherTarget->getValue());
  // Had the former target still been linked, it would have changed to 5.
  EXPECT_EQ(3, target->getValue());
  const auto text = make<StringParameter>("text", "a"), otherText = make<StringParameter>("other text", "b");
  // After the move the link may also join parameters of another type than before.
  EXPECT_NO_THROW(link->setLinkedParameters(text, otherText));
  EXPECT_EQ("a", otherText->getValue());
}

TEST(ParameterLink, sharesTheDimensionsThatBothEndsHave)
{
  const auto line = boost::make_shared<kernel::Gauss>(1, 1, 7), plane = boost::make_shared<kernel::Gauss>(2, 1, 5);
  const auto first = line->getParameterAs<DoubleVectorParameter>("sigmas");
  const auto second = plane->getParameterAs<DoubleVectorParameter>("sigmas");
  const ParameterLinkPtr link = makeLink("DirectParameterLink");
  link->setLinkedParameters(first, second);
  // The line has one entry, 7, and the plane has two, 5 and 5. Only the first is shared, so the
  // second 5 remains.
  EXPECT_EQ((std::vector<double>{7, 5}), second->getValue());
  second->setValue({3, 4});
  EXPECT_EQ(std::vector<double>{3}, first->getValue());
  // With a second dimension the line takes the missing entry, 4, from the plane.
  line->setDimensionality(2);
  EXPECT_EQ((std::vector<double>{3, 4}), first->getValue());
}

TEST(ParameterLink, keepsAllOfAListThatStepsWithFewerDimensionsFollow)
{
  const auto list = make<DoubleVectorParameter>("list", std::vector<double>{1, 2});
  const auto line = boost::make_shared<kernel::Gauss>(1, 1, 7), plane = boost::make_shared<kernel::Gauss>(2, 1, 5);
  const auto first = line->getParameterAs<DoubleVectorParameter>("sigmas");
  const auto second = plane->getParameterAs<DoubleVectorParameter>("sigmas");
  const ParameterLinkPtr toFirst = makeLink("DirectParameterLink"), toSecond = makeLink("DirectParameterLink");
  toFirst->setLinkedParameters(list, first);
  toSecond->setLinkedParameters(list, second);
  EXPECT_EQ((std::vector<double>{1, 2}), second->getValue());
  list->setValue({3, 4});
  // The one entry that the line took must not come back as the whole list, or the plane would lose
  // its second value.
  EXPECT_EQ(std::vector<double>{3}, first->getValue());
  EXPECT_EQ((std::vector<double>{3, 4}), second->getValue());
  // Sets entry 0 to 6. The list takes over this entry and keeps its 4.
  first->setValue(0, 6);
  EXPECT_EQ((std::vector<double>{6, 4}), list->getValue());
}

TEST(ParameterLink, forcesEntriesOfListsIntoTheLimitsOfTheOtherEnd)
{
  const auto list = make<DoubleVectorParameter>("list", std::vector<double>{1, 2});
  const auto kernel = boost::make_shared<kernel::Gauss>(2);
  const auto sigmas = kernel->getParameterAs<DoubleVectorParameter>("sigmas");
  const ParameterLinkPtr link = makeLink("DirectParameterLink");
  link->setLinkedParameters(list, sigmas);
  // The kernel raises -3 to its lower limit of 0.01 and the list takes this back, while entry 1
  // stays at 2.
  EXPECT_NO_THROW(list->setValue(0, -3)) << "No kernel has less than no places.";
  EXPECT_EQ((std::vector<double>{0.01, 2}), sigmas->getValue());
  EXPECT_EQ(sigmas->getValue(), list->getValue());
}

TEST(ParameterLink, countsAsLinkedUntilTheLastLinkHasGone)
{
  const auto source = make<DoubleParameter>("source", 3.0);
  std::vector<ParameterLinkPtr> links;
  for (int i = 0; i < 3; ++i)
  {
    links.push_back(makeLink("DirectParameterLink"));
    links.back()->setLinkedParameters(source, make<DoubleParameter>("target", 0.0));
  }
  links[1]->unsetSource();
  // Link 1 is already detached, so links 0 and 2 hold the source at first. The loop then destroys
  // 2, 1 and 0 in turn. Destroying link 1 must not count as a second release, or the source would
  // seem free while link 0 still holds it.
  for (; !links.empty(); links.pop_back())
    EXPECT_TRUE(source->isLinked()) << links.size();
  EXPECT_FALSE(source->isLinked());
}

TEST(ParameterLink, refusesParametersThatDoNotFit)
{
  const auto number = make<DoubleParameter>("number", 1.0);
  const auto text = make<StringParameter>("text", "a");
  for (const char* type : {"DirectParameterLink", "EquationParameterLink"})
  {
    const ParameterLinkPtr link = makeLink(type);
    try
    {
      link->setLinkedParameters(number, text);
      ADD_FAILURE() << type;
    }
    catch (const ParameterLinkingException& error)
    {
      EXPECT_EQ("Cannot link parameters number and text", error.getMessage());
    }
    // A refused pair leaves nothing half done: the link has no source and the text is not linked.
    EXPECT_FALSE(link->getSource() || text->isLinked());
  }
}

TEST(ParameterLink, followsOtherThreadsInItsOwn)
{
  const auto source = make<DoubleParameter>("source", 0.0);
  const auto target = make<DoubleParameter>("target", 0.0);
  const ParameterLinkPtr link = makeLink("DirectParameterLink");
  link->setLinkedParameters(source, target);
  std::thread([&] { source->setValue(2); }).join();
  // The other thread has only queued the change; it is carried on when this thread handles its
  // events.
  EXPECT_EQ(0, target->getValue());
  QCoreApplication::processEvents();
  EXPECT_EQ(2, target->getValue());
}

TEST(ParameterLink, waitsForThoseWhoReadTheOtherEnd)
{
  const auto source = make<StringParameter>("source", "old");
  const auto target = make<StringParameter>("target", "old");
  const ParameterLinkPtr link = makeLink("DirectParameterLink");
  link->setLinkedParameters(source, target);
  std::atomic<bool> isReading{false};
  std::thread reader([&] {
    const Parameter::ReadLocker locker(target.get());
    isReading = true;
    // A waiting writer keeps new readers out of a QReadWriteLock, even while this thread still
    // holds its own read lock. The loop therefore ends once setValue() below waits for the target,
    // and the value must still be the old one then.
    while (target->getValue() == "old" && target->getLock()->tryLockForRead()) // fails once the link waits
      target->getLock()->unlock();
    EXPECT_EQ("old", target->getValue());
  });
  // Without this wait the new value could be written before the reader holds its lock.
  while (!isReading)
    std::this_thread::yield();
  source->setValue("new", true);
  reader.join();
  EXPECT_EQ("new", target->getValue());

  // Such as a step that changes its own parameter while it computes.
  {
    // This thread holds the lock itself, so waiting for it inside setValue() would never end. The
    // value has to arrive by the time events are handled after the unlocking.
    const Parameter::WriteLocker locker(target.get());
    source->setValue("newer");
  }
  QCoreApplication::processEvents();
  EXPECT_EQ("newer", target->getValue());
}

TEST(ParameterLink, takesBackNoNewerValue)
{
  const auto source = make<DoubleParameter>("source", 0.0);
  const auto target = make<DoubleParameter>("target", 0.0, 0.0, 100.0);
  bool isFollowed = false;
  QObject::connect(target.get(), &Parameter::valueChanged, [&] {
    // Acts once per round, as the flag is cleared before the other thread sets the source and
    // causes further changes of the target. Joining puts the 5 in place while the link is still
    // busy with the earlier value.
    if (std::exchange(isFollowed, false))
      std::thread([&] { source->setValue(5); }).join();
  });
  const ParameterLinkPtr link = makeLink("EquationParameterLink");
  link->readConfiguration(equationTree("target = 2 * source + 1"));
  link->setLinkedParameters(source, target);
  // For 1 the target becomes 3. For 1000 it would be 2001, is limited to 100 and would send back
  // (100 - 1) / 2 = 49.5. In both rounds the 5 set meanwhile is newer and must win, with 2 * 5 + 1
  // = 11 at the target.
  for (const double given : {1.0, 1000.0}) // The target can hold the first one only.
  {
    isFollowed = true;
    source->setValue(given);
    QCoreApplication::processEvents();
    EXPECT_EQ(5, source->getValue());
    EXPECT_EQ(11, target->getValue());
  }
  source->setValue(1000);
  EXPECT_EQ(49.5, source->getValue());
}

TEST(EquationParameterLink, solvesItsEquationForEitherEnd)
{
  const auto source = make<DoubleParameter>("source", 3.0);
  const auto target = make<DoubleParameter>("target", 0.0);
  const ParameterLinkPtr link = makeLink("EquationParameterLink");
  link->setLinkedParameters(source, target);
  EXPECT_EQ(3, target->getValue());
  // Reading an equation applies it at once: 2 * 3 + 1 = 7. The other way, a target of 2 gives (2 -
  // 1) / 2 = 0.5.
  link->readConfiguration(equationTree("target = 2 * source + 1"));
  EXPECT_EQ(7, target->getValue());
  target->setValue(2);
  EXPECT_EQ(0.5, source->getValue());

  const auto equation = link->getParameterAs<StringParameter>("equation");
  for (const char* text : {"", "target = ", "target = (source"})
    EXPECT_THROW(equation->setValue(text), ValidationFailedException) << text;
  // The refused texts have left the former equation in force, so 7 leads back to 3.
  target->setValue(7);
  EXPECT_EQ(3, source->getValue());
  // An unknown name passes when the equation is set and is refused only when a value has to be
  // computed.
  equation->setValue("target = source + x");
  EXPECT_THROW(source->setValue(1), InvalidNameException);
}

TEST(EquationParameterLink, reachesWholeNumbersInSpiteOfRoundingErrors)
{
  const auto share = make<DoubleParameter>("share", 0.0);
  const auto percent = make<UIntParameter>("percent", 0u);
  const ParameterLinkPtr link = makeLink("EquationParameterLink");
  link->readConfiguration(equationTree("target = source * 100"));
  link->setLinkedParameters(share, percent);
  for (const unsigned int expected : {29, 57, 115}) // 0.29 * 100 is 28.999999999999996.
  {
    const double given = expected / 100.0;
    share->setValue(given);
    EXPECT_EQ(expected, percent->getValue());
    // Cutting 28.999999999999996 would give 28 and pull the source down to 0.28. The source must
    // also keep the exact number that it was given.
    EXPECT_EQ(given, share->getValue());
  }
}

TEST(EquationParameterLink, leavesAloneWhatTheEquationDoesNotDetermine)
{
  const auto source = make<DoubleParameter>("source", 3.0);
  const auto target = make<DoubleParameter>("target", 0.0);
  const ParameterLinkPtr link = makeLink("EquationParameterLink");
  link->readConfiguration(equationTree("target = 5"));
  const LogRecorder log;
  link->setLinkedParameters(source, target);
  EXPECT_EQ(5, target->getValue());
  // The equation does not contain the source, so no value for it follows from a new target. Both
  // changes leave it at 3, and they give one warning together, not one each.
  target->setValue(6);
  target->setValue(7);
  EXPECT_EQ(3, source->getValue());
  EXPECT_EQ(std::vector<std::string>{"The equation \"target = 5\" cannot be solved for \"source\". "
                                     "The linked parameter keeps its value."},
            log.warnings());
}

TEST(NumericParameterHelper, keepsWholeNumbersInTheirRange)
{
  const auto count = make<UIntParameter>("count", 5u);
  const auto whole = make<IntParameter>("whole", 5);
  const LogRecorder log;
  // The cases build on each other: NaN keeps the 5 from the start, and 2.9 is cut to 2. The third
  // value is 2 to the power of 32 plus 5, which would wrap to 5 and must become the largest number
  // of each type instead. The smallest int is written as a difference, since 2147483648 does not
  // fit into an int.
  const struct
  {
    double value;
    unsigned int count;
    int whole;
  } cases[] = {{NAN, 5, 5}, {2.9, 2, 2}, {4294967301.0, 4294967295, 2147483647}, {-1e300, 0, -2147483647 - 1}};
  for (const auto& expected : cases)
  {
    setValue(count, expected.value);
    setValue(whole, expected.value);
    EXPECT_EQ(expected.count, count->getValue());
    EXPECT_EQ(expected.whole, whole->getValue());
  }
  // Only the negative value for the unsigned parameter gives a warning; the other limits apply
  // silently.
  EXPECT_EQ(std::vector<std::string>{"Setting a value less than zero at unsigned int parameter \"count\". "
                                     "Value restricted to zero."},
            log.warnings());
}
