/*
 * Plays lists of phonemes from CSV files and checks which output is active after each step of 10
 * ms. The helper writes a text to a temporary file, hands its path to the step, and turns the
 * outputs over time into a string with one digit per step, 0 standing for silence. Most
 * expectations are such strings, so a wrong start, end or pause shows up as a shifted digit. Other
 * tests cover the number of outputs, the messages for bad files and the warning about a missing
 * one.
 */
#include "processing/DataRole.h"
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"

#include <QTemporaryDir>
#include <fstream>

using namespace lirka;

namespace
{
struct CSVToPhoneme : test::StepTester
{
  CSVToPhoneme() : StepTester("lirka.dynamics.CSVToPhoneme")
  {
    input("input", cv::Mat(1, 1, CV_32F, cv::Scalar(0.51)));
  }

  void read(const std::string& text)
  {
    // The temporary stream closes the file at the end of its statement, so the text is complete
    // before the path is set. A second call reuses the same path, and tests rely on the new text
    // being read nevertheless.
    const std::string path = directory.filePath("phonemes.csv").toStdString();
    std::ofstream(path) << text;
    set("csv file path", path);
  }
  /// How long each phoneme is played, in steps of 10 ms.
  std::string play(int steps)
  {
    std::string played;
    for (int step = 0; step < steps; ++step)
    {
      advance(0.01);
      // Two phonemes active at once would give two digits, such as 12 for 1 and 2, and so make the
      // string too long to match.
      int active = 0;
      for (int phoneme = 1; has(phoneme); ++phoneme)
        if (output("phoneme " + std::to_string(phoneme)).at<float>(0) == 1)
          active = active * 10 + phoneme;
      played += std::to_string(active);
    }
    return played;
  }
  bool has(int phoneme) const { return (*this)->hasSlot(proc::DataRole::OUTPUT, "phoneme " + std::to_string(phoneme)); }

  // Deletes the file together with this object, so a path taken from it is of use only while the
  // object lives.
  QTemporaryDir directory;
};
const std::string twoPhonemes = "1,a,0.0,0.1\n2,b,0.1,0.25";
}

TEST(CSVToPhoneme, playsWhatTheFileSays)
{
  // Time advances before the outputs are read, so the first digit stands for 0.01 s. Both ends of
  // a phoneme belong to it, and a later line wins over an earlier one: at 0.1 s both phonemes of
  // the first row are due and 2 is played, hence nine ones and sixteen twos up to 0.25 s. In the
  // last row 1 interrupts 2 at 0.03 and 0.04 s, the index -1 silences 0.05 s, and 2 returns at
  // 0.06 s.
  const struct
  {
    std::string text;
    std::string played;
  } rows[] = {{twoPhonemes, "1111111112222222222222222000"},
              {"\r\n1,a,0.0,0.1\r\n\r\n2,b,0.1,0.25\r\n", "1111111112222222222222222000"},
              {"2,a,0.01,0.07\n1,b,0.03,0.04\n-1,,0.05,0.05\n+2 of 2, , 0.08s ,0.09", "2211022220"}};
  for (const auto& row : rows)
  {
    CSVToPhoneme phonemes;
    phonemes.read(row.text);
    EXPECT_EQ(row.played, phonemes.play(static_cast<int>(row.played.size()))) << row.text;
  }
}

TEST(CSVToPhoneme, pausesWhileItsInputIsLow)
{
  CSVToPhoneme phonemes;
  phonemes.read(twoPhonemes);
  EXPECT_EQ("11111111122", phonemes.play(11));
  // The input of 0.51 is now too low, so time stands still while phoneme 2 stays active. Two of
  // its sixteen steps have passed by then, which leaves fourteen after the pause.
  phonemes.set("starting threshold", "0.6");
  EXPECT_EQ("2222222222222222222222", phonemes.play(22));
  phonemes.set("starting threshold", "0.5");
  EXPECT_EQ("222222222222220", phonemes.play(15));
  phonemes->callReset();
  EXPECT_EQ("1111111112", phonemes.play(10));
  phonemes.disconnect("input").input("input", cv::Mat::ones(1, 1, CV_8U));
  EXPECT_EQ("1111111112", phonemes.play(10)) << "another input starts anew";
  phonemes->callReset();
  EXPECT_EQ(0, phonemes.output("phoneme 2").at<float>(0)) << "which would go on while the input is low";
}

TEST(CSVToPhoneme, hasAnOutputForEachPhoneme)
{
  CSVToPhoneme phonemes;
  phonemes.set("dimensionality", "4");
  phonemes.read(twoPhonemes);
  EXPECT_TRUE(phonemes.has(4));
  phonemes.set("dimensionality", "2");
  EXPECT_EQ("11111111122", phonemes.play(11));
  EXPECT_FALSE(phonemes.has(3));
  // Two outputs are expected although the setting is 1.
  phonemes.set("dimensionality", "1"); // which means as many as the file has
  EXPECT_TRUE(phonemes.has(2));
}

TEST(CSVToPhoneme, readsDecimalCommasBetweenOtherDelimiters)
{
  CSVToPhoneme phonemes;
  phonemes.set("delimiter", ";");
  phonemes.read("1;a;0,0;0,1\n2;b;0,1;0,25"); // as spreadsheets write it in many countries
  EXPECT_EQ("1111111112222222222222222000", phonemes.play(28));
}

TEST(CSVToPhoneme, keepsItsOutputsWhenTheFileHasBecomeBad)
{
  CSVToPhoneme phonemes;
  phonemes.read(twoPhonemes);
  aux::ConfigurationNode configuration;
  phonemes->writeConfiguration(configuration);
  // The stored configuration still names this path, but the semicolons do not fit the delimiter
  // stored with it.
  std::ofstream(phonemes.directory.filePath("phonemes.csv").toStdString()) << "1;a;0;0,1\n2;b;0,1;0,25";
  CSVToPhoneme loaded;
  EXPECT_THROW(loaded->readConfiguration(configuration), aux::ParseException);
  EXPECT_TRUE(loaded.has(2)) << "without it, the lines from there would be lost";
}

TEST(CSVToPhoneme, playsNothingFromABadFile)
{
  // In the row with two phonemes the first ends at 0.5 s, after the 0.3 s of the last line; in the
  // next row a phoneme begins at -1 s.
  const std::string misplaced = ": No phoneme may begin before 0 s, or end after that of the last line.";
  const struct
  {
    std::string text;
    std::string error;
  } rows[] = {{"1;a;0;1",
               "The delimiter is not correct or and can't be used. Please look at your file again and choose "
               "the correct "},
              {"index,label,start,end\n" + twoPhonemes,
               "invalid stoi argument: \"index\" is no number. Lists of phonemes have no header."},
              {"1,a,start,1", "invalid stof argument: \"start\" is no number. Lists of phonemes have no header."},
              {"99999999999,a,0,1", "stoi argument out of range: \"99999999999\""},
              {"1,a,0,0.5\n2,b,0.1,0.3", "invalid vector subscript" + misplaced},
              {"1,a,-1,0.5", "invalid vector subscript" + misplaced},
              {"1,a,0,1e30", "A phoneme cannot be played at 1e30 s: a sequence lasts up to 16777.2 s."},
              {"1,a,nan,1", "A phoneme cannot be played at nan s: a sequence lasts up to 16777.2 s."}};
  for (const auto& row : rows)
  {
    CSVToPhoneme phonemes;
    // A good file comes first, so that the silence expected below also proves that its phonemes
    // are gone after the failure.
    phonemes.read(twoPhonemes);
    try
    {
      phonemes.read(row.text);
      ADD_FAILURE() << "accepted: " << row.text;
    }
    catch (const aux::ExceptionBase& error) // Users would be told of a bug in Lirka otherwise.
    {
      EXPECT_EQ(row.error, error.getMessage());
    }
    EXPECT_EQ("000", phonemes.play(3)) << row.text;
  }
}

TEST(CSVToPhoneme, tellsThatItsFileIsMissing)
{
  const LogRecorder log;
  CSVToPhoneme phonemes;
  const auto start = [&] {
    phonemes->callOnStart();
    phonemes->callOnStop();
  };
  start(); // No file is chosen yet.
  phonemes.read(twoPhonemes);
  start();
  EXPECT_TRUE(log.warnings().empty());
  phonemes.set("csv file path", "/no/such/phonemes.csv");
  start();
  EXPECT_EQ(std::vector<std::string>{"Nothing is played: there is no file \"/no/such/phonemes.csv\"."}, log.warnings());
}
