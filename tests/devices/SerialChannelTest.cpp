/*
 * Runs a SerialChannel against a pseudo-terminal whose answers each test scripts with a function
 * that is called on the device's thread. A Line puts path, delimiter and time limit into one
 * configuration node, has its channel read it and opens the channel, so a test can begin with its
 * first command. The device is declared before its Line, which needs its path, and so it also
 * outlives the channel.
 */
#include "devices/SerialChannel.h"

#include "devices/exceptions.h"
#include "tests/LogRecorder.h"
#include "tests/devices/SerialDevice.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka;

namespace
{
struct Line
{
  // The default is four characters, backslash r backslash n, as a configuration spells them; the
  // device works with the two control characters.
  explicit Line(const SerialDevice& device, const std::string& delimiter = "\\r\\n")
  {
    node.put("device path", device.getPath());
    node.put("escaped command delimiter", delimiter);
    setTimeout("20 s"); // for busy machines
    channel.open();
  }

  void setTimeout(const std::string& time)
  {
    node.put("time out", time);
    channel.readConfiguration(node);
  }

  // The short limit keeps an expected failure from taking 20 s. The long one is restored because
  // later commands do need their answer.
  void expectNoAnswerTo(const std::string& command)
  {
    setTimeout("0.05 s");
    EXPECT_THROW(channel.writeAndReadLocked(command), dev::TimeoutException);
    setTimeout("20 s");
  }

  aux::ConfigurationNode node;
  dev::SerialChannel channel;
};
}

TEST(SerialChannel, framesCommandsAndAnswers)
{
  // Configured text, then what the device looks for. Backslash t stays two characters on both
  // sides and does not become a tab.
  const std::pair<const char*, const char*> delimiters[]{
    {"\\r\\n", "\r\n"}, {"\\n", "\n"}, {"\\t", "\\t"}, {"END", "END"}};
  for (const auto& [escaped, delimiter] : delimiters)
  {
    // Captured by reference, so it has to outlive the device's thread.
    const std::string end = delimiter;
    const SerialDevice device([&](const std::string& command) { return "to " + command + end; }, end);
    Line line(device, escaped);
    EXPECT_EQ(line.channel.writeAndReadLocked("D,0,0"), "to D,0,0");
    EXPECT_EQ(line.channel.getCommandDelimiter(), escaped);
  }
}

TEST(SerialChannel, givesEachCommandItsOwnAnswer)
{
  SerialDevice device([](const std::string& command) -> std::string {
    if (command == "silent")
      return "";
    return command == "half" ? "hal" : command == "twice" ? "twice\r\ntwice\r\n" : command + "\r\n";
  });
  Line line(device);
  EXPECT_EQ(line.channel.writeAndReadLocked("twice"), "twice");
  // A second "twice" still lies in the line and must be dropped. The same goes for "hal" below: if
  // it were kept, the next answer would read "halb".
  EXPECT_EQ(line.channel.writeAndReadLocked("a"), "a");
  line.expectNoAnswerTo("half");
  EXPECT_EQ(line.channel.writeAndReadLocked("b"), "b");
  line.expectNoAnswerTo("silent");
  device.send("late\r\n");
  EXPECT_EQ(line.channel.writeAndReadLocked("c"), "c");
}

TEST(SerialChannel, keepsStepWithADeviceThatAnswersAllAtOnce) // as one that was out of reach for a while
{
  std::string answers;
  SerialDevice device([&](const std::string& command) {
    answers += command + "\r\n";
    return command == "back" ? answers : "";
  });
  Line line(device);
  line.expectNoAnswerTo("a");
  line.expectNoAnswerTo("b");
  // The device now sends a, b and back in one go, and the channel has to pass over the two overdue
  // answers.
  EXPECT_EQ(line.channel.writeAndReadLocked("back"), "back");
}

TEST(SerialChannel, findsTheAnswersBehindALineThatNobodyAskedFor)
{
  SerialDevice device([](const std::string& command) { return command == "a" ? "battery low\r\n" : "a\r\nb\r\n"; });
  Line line(device);
  EXPECT_EQ(line.channel.writeAndReadLocked("a", "a"), "battery low");
  // The "a" that was overdue arrives first and is skipped.
  EXPECT_EQ(line.channel.writeAndReadLocked("b", "b"), "b");
}

TEST(SerialChannel, readsWhatCameInItsOrder)
{
  SerialDevice device([](const std::string&) { return "c\r\n"; });
  Line line(device);
  device.send("a\r\nb\r\n");
  // An empty command still ends in a delimiter, so the device answers "c". Unlike
  // writeAndReadLocked(), write() leaves a and b in the line to be read.
  line.channel.write("");
  for (const char* answer : {"a", "b", "c"})
    EXPECT_EQ(line.channel.read(), answer);
}

TEST(SerialChannel, surfacesADeviceThatIsGone)
{
  const LogRecorder log;
  SerialDevice device([](const std::string&) { return ""; });
  Line line(device);
  device.disappear();
  EXPECT_THROW(line.channel.read(), dev::SerialCommunicationException);
  EXPECT_THROW(line.channel.writeAndReadLocked("D"), dev::SerialChannel::WriteException);
  line.channel.open();
  EXPECT_FALSE(line.channel.isOpen());
  // One error each from read(), writeAndReadLocked() and open(), which logs its failure and does
  // not throw.
  EXPECT_EQ(log.errors().size(), 3u);
  EXPECT_THROW(line.channel.write("D"), aux::FailedAssertionException);
}

TEST(SerialChannel, sharesItsDeviceWithNobody)
{
  const LogRecorder log;
  const SerialDevice device([](const std::string& command) { return command + "\r\n"; });
  Line line(device), other(device); // as of a second editor
  EXPECT_FALSE(other.channel.isOpen());
  EXPECT_EQ(log.errors().front(), "Error opening serial port: Device or resource busy");
  EXPECT_EQ(line.channel.writeAndReadLocked("D"), "D");
  line.channel.close();
  other.channel.open();
  EXPECT_EQ(other.channel.writeAndReadLocked("D"), "D");
}

TEST(SerialChannel, doesNotWaitForeverForADeviceThatTakesNothing)
{
  SerialDevice device([](const std::string& command) { return command + "\r\n"; });
  Line line(device);
  device.setDeaf(true);
  line.setTimeout("0.05 s");
  // A deaf device empties nothing, so a million bytes overfill the line and the write can end only
  // by its time limit.
  EXPECT_THROW(line.channel.write(std::string(1000000, 'x')), dev::SerialChannel::WriteException);
  device.setDeaf(false);
}

TEST(SerialChannel, keepsItsParametersWhileItIsOpen)
{
  const SerialDevice device([](const std::string& command) { return command + "\r\n"; });
  Line line(device);
  line.channel.open(); // once more
  EXPECT_EQ(line.channel.writeAndReadLocked("D"), "D");
  EXPECT_TRUE(line.channel.getParameter("device path")->isConstant());
  line.channel.close();
  EXPECT_FALSE(line.channel.getParameter("device path")->isConstant());
}
