/*
 * Starts the command line runner as a child process and judges it from outside, by its output,
 * error messages, exit code and reaction to signals. The fixture writes architecture files into a
 * temporary folder, starts the program on them, gathers output until an expected text appears, and
 * finally collects the exit code. Output accumulates in one string, so tests that need fresh text
 * clear it first. Some tests also write the robot configuration in the home directory, which the
 * started program reads, or talk to a simulated serial device.
 */
#include "auxiliaries/Settings.h"
#include "auxiliaries/systemFunctions.h"
#include "tests/devices/RobotFiles.h"
#include "tests/devices/SerialDevice.h"
#include "tests/waitFor.h"

#include <QDir>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <csignal>
#include <gtest/gtest.h>
#include <regex>
#include <unistd.h>

using namespace lirka::aux;

namespace
{
// In milliseconds, and for a single wait, not for a whole test.
constexpr int TIME_LIMIT = 60000;

/// In a group of its own, since those that no shell watches, as in a container, cannot be paused.
class Runner : public QProcess
{
  // Qt calls this in the child between fork and exec. The kernel ignores SIGTSTP for a process
  // group that has no parent outside it in the same session; here the test is that parent.
  void setupChildProcess() override { setpgid(0, 0); }
};

/// The architecture runner as its users meet it: arguments, standard input and output, files and signals.
class processingCLTest : public ::testing::Test
{
protected:
  // The settings have to be saved, since the program under test is another process and cannot see
  // the singleton of this one.
  static void SetUpTestSuite()
  {
    const auto settings = Singleton<Settings>::getInstance();
    settings->addPluginSearchPath(getProgramDirectory() + "/../Lirka_Tests");
    settings->addPluginToLoad("speakingStep");
    settings->save();
  }

  // Returns the full path. The stream is a temporary, so the file is closed before the path gets
  // to the caller. A second call with the same name replaces the content.
  std::string put(const std::string& name, const std::string& text) const
  {
    const std::string file = directory.path().toStdString() + "/" + name;
    std::ofstream(file) << text;
    return file;
  }
  // One QProcess serves all runs of a test, so the previous program must have ended before the
  // next start.
  void start(const QStringList& arguments)
  {
    runner.start(QString::fromStdString(getProgramDirectory() + "/processingCL"), arguments);
    ASSERT_TRUE(runner.waitForStarted(TIME_LIMIT));
  }
  /// Adds to the output until it holds the text.
  bool says(const std::string& text)
  {
    do // What has come while something else was waited for is not announced again.
      output += runner.readAllStandardOutput().toStdString();
    while (output.find(text) == std::string::npos && runner.waitForReadyRead(TIME_LIMIT));
    // The loop also ends when the time limit is reached or the program has ended, hence the second
    // search. What was found stays in the output, so asking for the same text again succeeds at
    // once unless the output is cleared in between.
    return output.find(text) != std::string::npos;
  }
  // The channel closes after the pending text has been written, so the program reads the input and
  // then meets its end.
  int finish(const char* input)
  {
    runner.write(input);
    runner.closeWriteChannel();
    return finish();
  }
  // Death by a signal gives -1, so a test that expects 128 plus the signal number demands that the
  // program itself exits with that code. The output is added to, while the errors are replaced by
  // what has not been read yet.
  int finish()
  {
    EXPECT_TRUE(runner.waitForFinished(TIME_LIMIT));
    output += runner.readAllStandardOutput().toStdString();
    errors = runner.readAllStandardError().toStdString();
    return runner.exitStatus() == QProcess::NormalExit ? runner.exitCode() : -1;
  }

  QTemporaryDir directory;
  Runner runner;
  std::string output;
  std::string errors;
};

const char* const HELP = "Available commands:\n-------------------\n\n"
                         "startTriggers()    Starts all triggers of the architecture.\n"
                         "quit()             Exit application.\n";
std::string unrecognized(const std::string& word)
{
  return "Unrecognized command \"" + word + "\". Type \"help\" for a list of available commands.\n";
}
}

TEST_F(processingCLTest, obeysCommandsUntilItIsToldToQuitOrTheInputEnds)
{
  const std::string nothingToStart = "Cannot start triggers: no architecture loaded.\n";
  // Commands are separated by any white space, and a prompt precedes the reading of each. In the
  // first case the help after quit() gets no answer. In the second, two words on one line give two
  // complaints, and the last prompt is met by the end of the input. In the third, -r tries to
  // start the triggers before the first prompt appears.
  const std::vector<std::tuple<QStringList, const char*, std::string>> cases = {
    {{"-p"}, "help\nquit() help", ">" + std::string(HELP) + ">"},
    {{"--no-plugins"}, "Help quit", ">" + unrecognized("Help") + ">" + unrecognized("quit") + ">"},
    {{"-pr"},
     "startTriggers()\nstartTriggers",
     nothingToStart + ">" + nothingToStart + ">" + unrecognized("startTriggers") + ">"}};
  for (const auto& [arguments, input, expected] : cases)
  {
    output.clear();
    start(arguments);
    EXPECT_EQ(0, finish(input));
    EXPECT_EQ(expected, output);
  }
}

TEST_F(processingCLTest, saysWhatIsWrongWithOptionsAndFilesAndStartsNothing)
{
  const QString broken = QString::fromStdString(put("broken.json", "{ \"steps\": "));
  const QString unknown = QString::fromStdString(
    put("unknown.json", R"({ "steps": { "test.SpeakingStep": { "name": "a" }, "no.such.Step": { "name": "b" } } })"));
  // The first plug-in was put into the settings by SetUpTestSuite(), so the message must name the
  // second one alone.
  const QString needy = QString::fromStdString(
    put("needy.json", R"({ "meta": { "format": "1", "required plugins": ["speakingStep", "armSteps"] },
    "steps": { "arms.Hand": { "name": "a" } } })"));
  const QString experiment = QString::fromStdString(put("experiment.json", R"({ "repetitions": "3" })"));
  // The path counts only after -l: without the option, as in the third case, it is itself the
  // mistake.
  const std::vector<std::pair<QStringList, std::string>> cases = {
    {{"--nonsense"}, "--nonsense"},
    {{"-r", "-l"}, "expecting a value"},
    {{"-r", "some.json"}, "some.json"},
    {{"-r", "-l", "/no/file.json"}, "/no/file.json"},
    {{"-r", "-l", broken}, "broken.json"},
    {{"-r", "-l", unknown}, "no.such.Step"},
    {{"-r", "-l", experiment}, "experiment.json\" holds no architecture"},
    {{"-r", "-l", needy}, "The architecture needs plug-ins that are not loaded: armSteps.\n"}};
  for (const auto& [arguments, reason] : cases)
  {
    output.clear();
    start(arguments);
    // The command is offered to show that it is not obeyed: the program has to end with 1 before
    // it gets that far.
    EXPECT_EQ(1, finish("startTriggers()"));
    EXPECT_NE(std::string::npos, errors.find(reason)) << errors;
    // Without its first letter the word matches both "Triggers" and "triggers", and so the help,
    // the prompt's complaints and the command.
    EXPECT_EQ(std::string::npos, output.find("riggers")) << output;
    EXPECT_EQ(std::string::npos, output.find("stepped")) << output;
  }
}

TEST_F(processingCLTest, runsAnArchitectureAtThePaceThatItsFileSets)
{
  // In this mode the step length comes from the file and not from the clock, so two successive
  // steps report exactly the same time.
  const std::string file =
    put("steps.json", R"({ "meta": { "format": "1" }, "steps": { "test.SpeakingStep": { "name": "speaker" } },
    "loop mode": "fake deltaT", "simulation euler step": "0.0125 s" })");
  start({"-r", "-l", QString::fromStdString(file)});
  EXPECT_TRUE(says("stepped by 0.0125\nstepped by 0.0125\n")) << output;
  EXPECT_EQ(0u, output.find("Loading PLUGINS\n")) << output;
  EXPECT_NE(std::string::npos,
            output.find("\nLoading architecture \"" + file
                        + "\"\nThis may take a while, please be patient.\n\nLoading done, it took "));
  QElapsedTimer timer;
  timer.start();
  EXPECT_EQ(0, finish("quit()\n"));
  // finish() itself would wait for up to a minute; quitting has to be much quicker.
  EXPECT_LT(timer.elapsed(), 5000);
  EXPECT_NE(std::string::npos, output.find("stopped\n"));
}

TEST_F(processingCLTest, runsOlderArchitecturesInTheModeThatTheEditorTakesForTheirs)
{
  // These files have no format entry and use other names for the modes than the newer files in
  // this test program.
  for (const char* mode : {"Simulated", "RealTime"})
  {
    start({"-r", "-l",
           QString::fromStdString(put("steps.json", R"({ "steps": { "test.SpeakingStep": { "name": "speaker" } },
    "loop mode": ")" + std::string(mode) + "\" }"))});
    // Clearing the output after each round makes the next one wait for a further step.
    for (int i = 0; i < 3; ++i, output.clear())
      EXPECT_TRUE(says("stepped by")) << mode;
    EXPECT_EQ(0, finish("quit()"));
  }
}

TEST_F(processingCLTest, stopsTheArchitectureWhenItIsInterrupted)
{
  const std::string file =
    put("steps.json", R"({ "meta": { "format": "1" }, "steps": { "test.SpeakingStep": { "name": "speaker" } },
    "loop mode": "real deltaT" })");
  // The codes follow the shell's custom: 130 for SIGINT (2), 143 for SIGTERM (15) and 129 for
  // SIGHUP (1).
  for (const int signal : {SIGINT, SIGTERM, SIGHUP})
  {
    output.clear();
    start({"-r", "-l", QString::fromStdString(file)});
    // Waiting for both the prompt and a step makes sure that the signal meets a program that is
    // fully running.
    EXPECT_TRUE(says(">") && says("stepped by")) << output;
    kill(runner.processId(), signal);
    EXPECT_EQ(128 + signal, finish());
    EXPECT_NE(std::string::npos, output.find("stopped\n")) << output;
  }
  QProcess reader;
  // This must be set before the start. The output then goes to the other process and not to this
  // test, so just the exit code is left to check. After 20 lines the reader is gone, and the next
  // write raises SIGPIPE (13), which makes 141.
  runner.setStandardOutputProcess(&reader);
  start({"-r", "-l", QString::fromStdString(file)});
  reader.start("head", {"-n", "20"}); // Then the pipe to it is broken.
  EXPECT_EQ(128 + SIGPIPE, finish()) << errors;
  reader.waitForFinished(TIME_LIMIT);
}

TEST_F(processingCLTest, endsAlsoWhenAStepHangs)
{
  const std::string file = put("steps.json", R"({ "steps": { "test.HangingStep": { "name": "step" } } })");
  start({"-r", "-l", QString::fromStdString(file)});
  EXPECT_TRUE(says("hanging")) << output;
  // The input stays open, so it is the command that must end the program, not the end of the
  // input.
  runner.write("quit()\n");
  EXPECT_TRUE(runner.waitForFinished(TIME_LIMIT)) << "Its robots would go on, and nobody may be there to ask again.";
}

TEST_F(processingCLTest, stopsRobotsHoweverItEnds)
{
  // Plays the motor controller: it answers queries with two zero counts and acknowledges whatever
  // else it is sent. It keeps the commands, from which the test tells whether the wheels turn.
  const SerialDevice robot([](const std::string& command) { return command[0] == 'Q' ? "q,0,0\r\n" : "d\r\n"; });
  const robots::Files files;
  const std::string configuration =
    files
      .writeRobot("robot",
                  "{'component slots': {'drive': {'available components': {'x': {'lirka.dev.kteam.DriveSerial': "
                  "{'requires channel': 'line', 'number of pulses per revolution': 1000}}}}}, 'available channels': "
                  "{'line': {'lirka.dev.kteam.SerialChannel': {'device path': '"
                    + robot.getPath() + "'}}}}",
                  "{'drive': 'x'}")
      .toString();
  const QString folder = QDir::homePath() + "/.lirka";
  QDir().mkpath(folder);
  std::ofstream((folder + "/robots.json").toStdString())
    << R"({"robots": {"robot": {"name": "r", "automatic connect": "true", "configuration": ")" << configuration
    << "\"}}}";
  // Two constant speeds other than zero, sent again and again by a looping trigger, keep the
  // wheels turning until something stops them.
  const std::string file = put("drive.json", R"({ "steps": {
    "lirka.processing.ConstVector": { "name": "speed", "number of vector entries": "2", "entries": ["0.1", "0.1"] },
    "lirka.processing.steps.Component": { "name": "drive", "component": "r.drive" } },
    "triggers": { "lirka.processing.LoopedTrigger": { "name": "thread", "listeners": ["drive"] } },
    "connections": [ { "source": "speed.vector", "target": "drive.Wheel Speed" } ] })");
  // Looks backwards for the latest speed command and skips others, such as queries: after "D,5,5",
  // "D,0,0", "Q" the robot stands still. It also does so if no speed was ever sent.
  const auto standsStill = [&] {
    const std::vector<std::string> commands = robot.commands();
    for (auto command = commands.rbegin(); command != commands.rend(); ++command)
      if (command->front() == 'D')
        return *command == "D,0,0";
    return true;
  };
  // A crash, an impatient second interrupt while the first is being handled, and two plain
  // requests to end.
  for (const std::vector<int>& signals : {std::vector{SIGSEGV}, {SIGINT, SIGINT}, {SIGTERM}, {SIGQUIT}})
  {
    start({"-p", "-r", "-l", QString::fromStdString(file)});
    // The device keeps the commands of earlier runs, the last of which was a stop. The signal must
    // wait until this run has set the wheels in motion, or the check below would prove nothing.
    EXPECT_TRUE(waitFor([&] { return !standsStill(); }));
    for (const int signal : signals)
    {
      kill(runner.processId(), signal);
      std::this_thread::sleep_for(std::chrono::milliseconds(1)); // as nobody is faster
    }
    // The exit code differs from signal to signal and does not matter here.
    finish();
    EXPECT_TRUE(standsStill()) << signals.front();
  }
  start({"-p", "-r", "-l", QString::fromStdString(file)});
  const auto drives = [&] { return !standsStill(); };
  // In this Linux file the state follows the program's name in parentheses, and T means stopped by
  // a signal.
  const auto isPaused = [&] {
    QFile status("/proc/" + QString::number(runner.processId()) + "/stat");
    return status.open(QIODevice::ReadOnly) && status.readAll().contains(") T ");
  };
  // The second round sends the signal again while the first is probably still being handled, which
  // must neither skip the stopping of the robot nor keep the program from pausing.
  for (const int times : {1, 2}) // since the program does not stop at once
  {
    EXPECT_TRUE(waitFor(drives));
    for (int i = 0; i < times; ++i)
    {
      kill(runner.processId(), SIGTSTP); // Ctrl-Z
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // The speed is checked after the pause has begun, since a command sent just before it would
    // otherwise go unnoticed.
    EXPECT_TRUE(waitFor(isPaused));
    EXPECT_TRUE(standsStill()) << "Nobody can stop the robot while the process stands still.";
    // That the robot drives again is checked by the wait at the start of the next round, and after
    // the loop for the last one.
    kill(runner.processId(), SIGCONT); // "fg"
  }
  EXPECT_TRUE(waitFor(drives));
  EXPECT_EQ(0, finish("quit()"));
  // The home directory is shared, so programs started by later tests would try to connect this
  // robot, whose device is gone.
  QFile::remove(folder + "/robots.json");
}

TEST_F(processingCLTest, letsNoTimePassWhileItIsPaused)
{
  const std::string file =
    put("steps.json", R"({ "steps": { "test.SpeakingStep": { "name": "speaker" } }, "loop mode": "real deltaT" })");
  start({"-r", "-l", QString::fromStdString(file)});
  for (const int signal : {SIGTSTP, SIGSTOP}) // Nobody is told of the second.
  {
    EXPECT_TRUE(says("stepped by")) << output;
    kill(runner.processId(), signal);
    // If the pause counted, a step after it would report 1.7 s or a little more, which the pattern
    // below finds by its leading 1.
    std::this_thread::sleep_for(std::chrono::milliseconds(1700));
    kill(runner.processId(), SIGCONT);
    output.clear();
    for (int i = 0; i < 10; ++i)
      EXPECT_TRUE(says("stepped by") && says("\n"));
    // Digits and dots must reach to the end of the line, so the exponent in 1.5e-05 prevents a
    // match.
    const std::regex jump(R"(stepped by 1[.\d]*\n)"); // and not the 1.5e-05 of a hurried first step
    EXPECT_FALSE(std::regex_search(output, jump)) << "Fields and positions would jump." << output;
  }
  EXPECT_EQ(0, finish("quit()"));
}

TEST_F(processingCLTest, handlesEventsWhileItAwaitsCommands)
{
  const std::string file = put("steps.json", R"({ "steps": { "test.SpeakingStep": { "name": "speaker" } } })");
  start({"-r", "-l", QString::fromStdString(file)});
  EXPECT_TRUE(says("heard of by the event loop")) << output;
  runner.write("he");
  // Sends the first half of the command on its own, so the program has to keep it until the rest
  // of the line arrives.
  runner.waitForBytesWritten(TIME_LIMIT);
  runner.write("lp\n");
  EXPECT_TRUE(says(HELP)) << output;
  EXPECT_EQ(0, finish("quit()"));
}

TEST_F(processingCLTest, needsNoDisplay)
{
  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  // This variable could choose a platform that works without a display and so hide that the
  // program needs one.
  environment.remove("QT_QPA_PLATFORM");
  environment.insert("DISPLAY", "nowhere:0");
  runner.setProcessEnvironment(environment);
  start({"-p"});
  EXPECT_EQ(0, finish("quit()")) << errors;
}

TEST_F(processingCLTest, goesOnInTheBackgroundWhileItsUserTypesOtherCommands)
{
  const std::string file = put("steps.json", R"({ "steps": { "test.SpeakingStep": { "name": "speaker" } } })");
  // Started with -m, bash gives the job a process group of its own even though it is not
  // interactive. Reading from the terminal in the background would bring SIGTTIN, which stops the
  // process.
  const std::string job = "'" + getProgramDirectory() + "/processingCL' -r -l '" + file + "' &";
  // A terminal whose shell puts the program into the background, and another program into the foreground.
  runner.start("script", {"-qec", QString::fromStdString("bash -mc \"" + job + " sleep 60\""), "/dev/null"});
  EXPECT_TRUE(says("stepped by")) << output;
  // The text goes to the terminal, where the program must leave it alone.
  runner.write("ls\n");
  for (int step = 0; step < 50; ++step)
  {
    output.clear();
    // Ends the test at the first failure, as a stopped program would otherwise cost a minute in
    // each of the remaining rounds.
    ASSERT_TRUE(says("stepped by")) << "after " << step << " steps";
  }
  runner.kill(); // which closes the terminal
  runner.waitForFinished();
}

TEST_F(processingCLTest, keepsClosedStreamsFromWhatItOpens)
{
  const QString program = QString::fromStdString(getProgramDirectory() + "/processingCL");
  // The shell closes standard input and standard error before exec. A newly opened file gets the
  // lowest free descriptor, so the first one would become number 0 and be read as commands.
  runner.start("sh", {"-c", "exec \"$0\" -p <&- 2>&-", program});
  EXPECT_EQ(0, finish()); // It must not take the place of its input for commands.
  EXPECT_EQ(">", output);
}

TEST_F(processingCLTest, saysWhatItDoesNotKeep)
{
  // No data file is written beside this one, so the program has to name the one that it misses.
  // The second record belongs to no step of the architecture.
  const std::string file = put("learner.json", R"({ "steps": { "lirka.dynamics.Preshape": { "name": "memory" } },
    "ui view": { "Zoom": "1" }, "ui": [{ "type": "step", "step": "memory" }],
    "records": { "memory[OUTPUT].activation": "0.1 s", "renamed[OUTPUT].activation": "0.1 s" } })");
  start({"-p", "-l", QString::fromStdString(file)});
  EXPECT_EQ(0, finish("quit()"));
  EXPECT_NE(std::string::npos, output.find("This program records nothing.\n")) << output;
  EXPECT_NE(std::string::npos, output.find("What it learns now is gone when this program ends.\n")) << output;
  EXPECT_NE(std::string::npos, output.find("learner.json.data\"")) << output << "The editor has saved one.";
}

TEST_F(processingCLTest, goesOnWithWhatStepsHaveLearnedInTheEditor)
{
  // Nothing is connected to the input of the memory, so what the witness gets can only come from
  // the stored activation.
  const std::string file = put("trained.json", R"({ "meta": { "format": "1" },
    "steps": { "lirka.dynamics.Preshape": { "name": "memory", "dimensionality": "0" },
               "lirka.dynamics.LogTimeInterval": { "name": "witness", "log file": "none" } },
    "connections": [ { "source": "memory.activation", "target": "witness.first input" },
                     { "source": "memory.activation", "target": "witness.second input" } ] })");
  // The data file is found by its name, the architecture's path with ".data" added, and is sorted
  // by step, buffer kind and buffer name. The value 0.9 lies above the 0.5 that the witness needs.
  put("trained.json.data", R"({ "memory": { "OUTPUT": { "activation": "Mat,CV_32F,1,1\n0.9" } } })");
  start({"-p", "-r", "-l", QString::fromStdString(file)});
  EXPECT_TRUE(says("Logging begins")) << output; // which needs more than 0.5
  EXPECT_EQ(0, finish("quit()"));
}

TEST_F(processingCLTest, saysWhyStepsDoNotCompute)
{
  // Steps of the same class share a key, so the keys repeat and the names tell the steps apart.
  // Both the top level and the group have a "gain", which is why the messages must give the whole
  // path.
  const std::string file = put("idle.json", R"({ "meta": { "format": "1" },
    "steps": { "lirka.dynamics.NeuralField": { "name": "field", "sizes": ["30", "30"] },
               "lirka.dynamics.Preshape": { "name": "trace" },
               "lirka.processing.Projection": { "name": "unset", "dimension mapping": "" },
               "lirka.processing.sources.ConstMatrix": { "name": "matrix" },
               "lirka.processing.sources.TCPReader": { "name": "reader" },
               "lirka.processing.StaticGain": { "name": "gain" },
               "lirka.dynamics.NeuralField": { "name": "behind the reader" } },
    "groups": { "part": { "name": "part", "connectors": { "unused": "true" },
                          "steps": { "lirka.processing.StaticGain": { "name": "gain" },
                                     "lirka.dynamics.NeuralField": { "name": "behind the gap" } },
                          "connections": [ { "source": "unused.output", "target": "gain.input" },
                                           { "source": "gain.output", "target": "behind the gap.input" } ] } },
    "connections": [ { "source": "matrix.matrix", "target": "field.input" },
                     { "source": "matrix.matrix", "target": "unset.input" },
                     { "source": "reader.output", "target": "gain.input" },
                     { "source": "gain.output", "target": "behind the reader.input" } ] })");
  // Without -r nothing is started: the problems have to be found by loading alone.
  start({"-l", QString::fromStdString(file)});
  EXPECT_EQ(0, finish("quit()"));
  for (const char* problem :
       {"The input \"field.input\" refuses what is connected to it. Expected 32-bit floats of the size",
        "The input \"trace.input\" is not connected.\n",
        "The input \"part.gain.input\" gets nothing, since \"part.unused\" is not connected.\n",
        "The step \"unset\" does not compute. The projection, as you have set it up, does not work"})
    EXPECT_NE(std::string::npos, errors.find(problem)) << errors;
  // The reader has merely received nothing so far, which is no mistake in the architecture, and
  // neither is the waiting of the steps behind it.
  EXPECT_EQ(std::string::npos, errors.find("reader")) << errors;
  EXPECT_EQ(std::string::npos, errors.find("gap")) << errors << "What steps behind it lack is no fault of theirs.";
}

TEST_F(processingCLTest, saysWhichStepsRefuseWhatComesWhileTheyRun)
{
  // The noise does not have the 50 entries that the row expects, while the step behind the reader
  // just waits for data.
  const std::string file = put("late.json", R"({ "meta": { "format": "1" },
    "steps": { "lirka.processing.sources.Noise": { "name": "noise" },
               "lirka.dynamics.Preshape": { "name": "row", "dimensionality": "1", "sizes": ["50"] },
               "lirka.processing.sources.TCPReader": { "name": "reader", "port": "49873" },
               "lirka.dynamics.Preshape": { "name": "behind the reader", "dimensionality": "1", "sizes": ["50"] } },
    "connections": [ { "source": "noise.random", "target": "row.input" },
                     { "source": "reader.output", "target": "behind the reader.input" } ] })");
  start({"-p", "-r", "-l", QString::fromStdString(file)});
  std::string told;
  EXPECT_TRUE(waitFor([&] {
    // Lets the process deliver its output for up to 10 ms; the errors are then gathered by hand,
    // since says() looks at standard output alone.
    runner.waitForReadyRead(10);
    told += runner.readAllStandardError().toStdString();
    return told.find("The input \"row.input\" refuses what is connected to it.") != std::string::npos;
  }));
  EXPECT_EQ(0, finish("quit()"));
  // finish() keeps just the errors that were not read before, so both parts have to be searched.
  EXPECT_EQ(std::string::npos, (told + errors).find("reader")) << told;
}

TEST_F(processingCLTest, connectsTheRobotsThatItsUserLetsConnect)
{
  const std::string file = put("robot.json", R"({ "steps": {
    "lirka.processing.steps.Component": { "name": "base", "component": "youbot.base" } } })");
  QDir::home().mkpath(".lirka");
  // The file is written anew for each round and read by a newly started program.
  for (const std::string isAllowed : {"false", "true"})
  {
    std::ofstream(QDir::home().filePath(".lirka/robots.json").toStdString())
      << R"({"robots": {"robot": {"name": "youbot", "template name": "youbot",
             "loaded template configuration": "simulator", "automatic connect": ")"
      << isAllowed << "\"}}}";
    output.clear();
    start({"-p", "-r", "-l", QString::fromStdString(file)});
    EXPECT_EQ(0, finish("quit()"));
    // Both sides are truth values: the complaint must be missing if connecting is allowed, and
    // present if it is not.
    EXPECT_EQ(isAllowed == "true", output.find("base (simulator) is not connected, yet.") == std::string::npos)
      << output;
  }
}
