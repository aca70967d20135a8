/*
 * Turns a list of timed phonemes into a table with one entry per millisecond and plays it on one
 * output per phoneme. While the input exceeds the threshold, each step advances a clock and looks
 * up the phoneme of that moment. A change of the file or the delimiter reads the list again and
 * rewinds the clock. The number of outputs may follow from the file, so reloading and resizing
 * call each other until they agree.
 */
#include "dynamics/steps/CSVToPhoneme.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"

#include <QFileInfo>
#include <charconv>

namespace lirka::dyn::steps
{
namespace
{
const char* const INPUT = "input";

struct Interval
{
  int phoneme;
  int first; // in milliseconds, as the last one, which belongs to the interval
  int last;
};

/// Ignores what follows the number. The conversion's name is part of the error's text.
template<class Number> Number numberIn(const QString& field, const std::string& conversion)
{
  const std::string text = field.trimmed().toStdString();
  const char* const end = text.data() + text.size();
  // from_chars takes no leading plus, so it is skipped here. "+5" gives 5, while "+-5" keeps its
  // plus and is rejected.
  const bool hasPlus = text.size() > 1 && text[0] == '+' && text[1] != '-';
  Number number = 0;
  const std::errc error = std::from_chars(text.data() + hasPlus, end, number).ec;
  if (error == std::errc::result_out_of_range)
    LIRKA_THROW(aux::ParseException, conversion + " argument out of range: \"" + text + "\"");
  if (error != std::errc())
    LIRKA_THROW(aux::ParseException, "invalid " + conversion + " argument: \"" + text
                                       + "\" is no number. Lists of phonemes have no header.");
  return number;
}

/// Where the delimiter is no comma, spreadsheets may have written 0,1.
int millisecondsIn(QString field)
{
  constexpr float LONGEST = 1 << 24; // Later a step of a millisecond would be lost in the rounding of the clock.
  const float milliseconds = numberIn<float>(field.replace(',', '.'), "stof") * 1000;
  // Written as a negation, the test also catches NaN, which from_chars accepts as a number. It
  // also keeps the cast below within the range of int.
  if (!(std::abs(milliseconds) < LONGEST))
    LIRKA_THROW(aux::RangeException, "A phoneme cannot be played at " + field.toStdString()
                                       + " s: a sequence lasts up to " + aux::toString(LONGEST / 1000) + " s.");
  return static_cast<int>(milliseconds);
}

QString readText(const QString& path)
{
  QFile file(path);
  if (!file.open(QFile::ReadOnly))
    LIRKA_THROW(aux::ParseException, "Error while reading from CSV file: " + file.errorString().toStdString());
  // A line end of two characters becomes two newlines here, and the first replacement below makes
  // them one. The second is what removes an empty line: a\r\n\r\nb turns into four newlines, then
  // two, then one.
  QString text = QString::fromUtf8(file.readAll()).trimmed().replace('\r', '\n');
  return text.replace("\n\n", "\n").replace("\n\n", "\n"); // One empty line between two others is allowed.
}

std::vector<Interval> readIntervals(const QString& path, const QString& delimiter)
{
  std::vector<Interval> intervals;
  for (const QString& line : readText(path).split('\n'))
  {
    const QStringList fields = line.split(delimiter);
    // The label in the second field is not used, but it counts, so a label that contains the
    // delimiter is refused. An empty file gives one line with one field and fails here too.
    if (fields.size() != 4)
      LIRKA_THROW(aux::ParseException, "The delimiter is not correct or and can't be used. Please look at your file "
                                       "again and choose the correct ");
    intervals.push_back({numberIn<int>(fields[0], "stoi"), millisecondsIn(fields[2]), millisecondsIn(fields[3])});
  }
  return intervals;
}

std::vector<int> lookupTableOf(const std::vector<Interval>& intervals)
{
  // At least one line was read, or readIntervals would have thrown, so back() is valid. The last
  // line alone sets the length: an end at 0.25 s gives 251 entries.
  const int size = std::max(intervals.back().last + 1, 0);
  std::vector<int> table(size, 0);
  for (const auto& [phoneme, first, last] : intervals)
  {
    // An interval that ends before it begins is skipped before its bounds are checked.
    if (first > last)
      continue;
    if (first < 0 || last >= size)
      LIRKA_THROW(aux::ParseException,
                  "invalid vector subscript: No phoneme may begin before 0 s, or end after that of the last line.");
    // Later lines overwrite earlier ones. If phoneme 1 lasts from 0 to 0.1 s and phoneme 2 from
    // 0.1 to 0.2 s, entry 100 belongs to phoneme 2.
    std::fill(table.begin() + first, table.begin() + last + 1, phoneme);
  }
  return table;
}
}

CSVToPhoneme::CSVToPhoneme()
  : mCSVFilePath(new aux::FileParameter(this, "csv file path", aux::FileParameter::READ)),
    mStartingThreshold(new aux::DoubleParameter(this, "starting threshold", 0.5)),
    mDimensionality(new aux::UIntParameter(this, "dimensionality", 1, 1, 255)),
    mDelimiter(new aux::StringParameter(this, "delimiter", ","))
{
  declareInput(INPUT, false);
  // There are no outputs yet, so this call creates the first one.
  vectorDimensionChanged();
  onChangeOf({mDimensionality}, &CSVToPhoneme::vectorDimensionChanged);
  onChangeOf({mCSVFilePath, mDelimiter}, &CSVToPhoneme::reloadLookupTable);
  declareSizing({mDimensionality});
}

void CSVToPhoneme::eulerStep(const unit::Time& time)
{
  // Below the threshold, or without an input, the clock stops and the outputs keep their values.
  // Playing resumes at the same place.
  if (!(getNumberInput(INPUT) > mStartingThreshold->getValue()))
    return;
  mElapsedTime = static_cast<float>(mElapsedTime + time.value() / 0.001);
  // After the end of the table, or with an empty one, the phoneme is 0 and all outputs fall
  // silent.
  const bool isPlaying = mElapsedTime >= 0 && mElapsedTime < static_cast<float>(mLookupTable.size());
  const int phoneme = isPlaying ? mLookupTable[static_cast<size_t>(mElapsedTime)] : 0;
  // Outputs count from 0 and phonemes from 1, so phoneme 2 sets the output at index 1. A number
  // beyond the last output sets none.
  for (size_t i = 0; i < mOutputs.size(); ++i)
    proc::writable(*mOutputs[i]).setTo(static_cast<int>(i) + 1 == phoneme ? 1 : 0);
}

void CSVToPhoneme::reset()
{
  mElapsedTime = 0;
  for (const aux::MatDataPtr& output : mOutputs)
    proc::writable(*output).setTo(0);
}

void CSVToPhoneme::inputConnectionChanged(const std::string& name)
{
  const aux::ConstDataPtr input = getInput(name);
  changeData([&] {
    // Another source, or none, starts the sequence from the beginning.
    if (input != mInput) // It may only have another size.
      reset();
    mInput = input;
  });
}

void CSVToPhoneme::onStart()
{
  setFormatConstant(true);
  const std::string path = mCSVFilePath->getPath(true);
  if (!QFileInfo::exists(QString::fromStdString(path))) // as in an architecture that came without it
    logWarning("Nothing is played: there is no file \"" + path + "\".", "lirka::dyn::steps::CSVToPhoneme::onStart()");
}

void CSVToPhoneme::setFormatConstant(bool isConstant)
{
  mDelimiter->setConstant(isConstant);
  mDimensionality->setConstant(isConstant);
}

void CSVToPhoneme::vectorDimensionChanged()
{
  // Without this return, a notification that changes nothing would read the file again and rewind
  // the clock.
  if (mDimensionality->getValue() == mOutputs.size())
    return;
  resizeOutputs(mOutputs, mDimensionality->getValue(), [](size_t i) { return "phoneme " + std::to_string(i + 1); });
  reloadLookupTable();
}

void CSVToPhoneme::reloadLookupTable()
{
  startPlaying({}); // Nothing is played from a file that cannot be read.
  const QString path = QString::fromStdString(mCSVFilePath->getPath(true));
  if (!QFileInfo(path).isFile())
    return;
  // The whole file is parsed before any data is changed, so an error leaves the empty table from
  // above in place.
  const std::vector<int> table = lookupTableOf(readIntervals(path, QString::fromStdString(mDelimiter->getValue())));
  startPlaying(table);
  // A dimensionality of 1 lets the file decide. If its highest phoneme is 5, the new value brings
  // about five outputs and a second reload, which stops here because the value is no longer 1.
  if (mDimensionality->getValue() == 1 && !table.empty())
    mDimensionality->setValue(std::max(*std::max_element(table.begin(), table.end()), 1), true);
}

void CSVToPhoneme::startPlaying(std::vector<int> lookupTable)
{
  // Table and clock change together, so that no step looks up an old time in a new table.
  changeData([&] {
    mLookupTable.swap(lookupTable);
    reset();
  });
}

namespace
{
[[maybe_unused]] const bool declared = proc::declareElement<CSVToPhoneme>(
  {"lirka.dynamics.CSVToPhoneme", "Sources", ":/steps/CSVToPhoneme.svg", "CSV To Phoneme Step"});
}
}
