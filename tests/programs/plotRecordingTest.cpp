/*
 * Runs the plotting script as a separate process on folders filled with small made-up recordings,
 * and checks which recording it picks and what it draws. A test first writes sample files with
 * chosen modification times, then calls the script, and then searches its standard error for the
 * path of the page or reads the page itself. The order of the file times decides which recording
 * counts as the newest.
 */
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace
{
/// What the tool says of a folder where no browser can be found. 300 MB have to do.
std::string show(const QString& folder)
{
  QProcess tool;
  QProcessEnvironment environment;
  environment.insert("PATH", "");
  tool.setProcessEnvironment(environment);
  // The paths are passed as $0 and $1 rather than pasted into the command, so spaces in them do no
  // harm. The limit is inherited through exec. As PATH is empty, both programs need their full
  // paths.
  tool.start("/bin/sh", {"-c", "ulimit -v 300000; exec /usr/bin/python3 \"$0\" \"$1\"",
                         QString(getenv("LIRKA_SOURCE_DIR")) + "/tools/plot_recording.py", folder});
  EXPECT_TRUE(tool.waitForFinished());
  return tool.readAllStandardError().toStdString();
}

void put(const QString& folder, const QDateTime& time, const QByteArray& samples = "0 s,1\n",
         const QString& name = "x.csv")
{
  QDir().mkpath(folder);
  QFile file(folder + "/" + name);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write("Mat,CV_32F,1,1\n" + samples);
  // Data still in the buffer would be written on closing and give the file a new modification
  // time.
  file.flush();
  file.setFileTime(time, QFileDevice::FileModificationTime);
}

QByteArray readPage(const QTemporaryDir& folder)
{
  QFile page(folder.path() + "/model/recording_1/plots.html");
  EXPECT_TRUE(page.open(QIODevice::ReadOnly));
  return page.readAll();
}
}

TEST(PlotRecording, choosesTheNewestRecordingThoughThereAreSnapshots)
{
  const QTemporaryDir folder;
  EXPECT_EQ(0u, show(folder.path() + "/missing").find("There is no recording in "));
  const QDateTime time = QDateTime::currentDateTime();
  put(folder.path() + "/model/recording_1", time.addSecs(-3));
  put(folder.path() + "/model/experiment/Trial_0", time.addSecs(-2));
  // The snapshot is the newest of the three, so going by time alone would pick it.
  put(folder.path() + "/model/Snapshots/snapshot_1", time.addSecs(-1));
  const std::string answer = show(folder.path());
  EXPECT_NE(std::string::npos, answer.find("/model/experiment/Trial_0/plots.html")) << answer;
}

TEST(PlotRecording, showsNoOlderOneInPlaceOfOneThatItCannotRead)
{
  const QTemporaryDir folder;
  const QDateTime time = QDateTime::currentDateTime();
  put(folder.path() + "/model/recording_1", time.addSecs(-2));
  put(folder.path() + "/model/recording_2", time.addSecs(-1), "0 s,\1\2\3\4\n", "x.data");
  const std::string answer = show(folder.path());
  EXPECT_NE(std::string::npos, answer.find("/model/recording_2, cannot be shown")) << answer;
}

TEST(PlotRecording, findsWhatIsInTheFolderOfAnArchitectureOrOfARecording)
{
  const QTemporaryDir folder;
  put(folder.path() + "/model/recording_1", QDateTime::currentDateTime());
  // This table is newer than the recording and lies beside it, but it must not be taken for one.
  QFile table(folder.path() + "/model/results.csv");
  ASSERT_TRUE(table.open(QIODevice::WriteOnly));
  table.write("amplitude,latency\n");
  table.close();
  for (const char* inner : {"/model", "/model/recording_1"})
  {
    const std::string answer = show(folder.path() + inner);
    EXPECT_NE(std::string::npos, answer.find("/model/recording_1/plots.html")) << answer;
  }
}

TEST(PlotRecording, doesNotKeepWholeFilms)
{
  const QTemporaryDir folder;
  // 40 samples of 200000 values are 8 million numbers. As Python floats in lists, at about 32
  // bytes each, they would take some 256 MB and leave the interpreter hardly any room below the
  // limit.
  const QByteArray picture = "0 s" + QByteArray(",10").repeated(200000) + "\n";
  put(folder.path() + "/model/recording_1", QDateTime::currentDateTime(), picture.repeated(40));
  const std::string answer = show(folder.path());
  EXPECT_NE(std::string::npos, answer.find("/model/recording_1/plots.html")) << answer;
}

TEST(PlotRecording, drawsOnAfterAResetHasSetTheClockBack)
{
  const QTemporaryDir folder;
  put(folder.path() + "/model/recording_1", QDateTime::currentDateTime(), "73 s,1\n74 s,2\n0.5 s,3\n2 s,4\n");
  show(folder.path());
  const QByteArray text = readPage(folder);
  // The axis goes on from where it was: 73 and 74 become 0 and 1, then 0.5 and 2 are added to that
  // 1 and give 1.5 and 3.
  EXPECT_TRUE(text.contains("[0, 1.0, 1.5, 3.0]")) << text.toStdString();
  EXPECT_TRUE(text.contains("73.0 s to 74.0 s, then 0.5 s to 2.0 s")) << text.toStdString();
}

TEST(PlotRecording, leavesOutNoPeaks)
{
  const QByteArray still = "0 s" + QByteArray(",0").repeated(2999), sample = "0 s,0\n";
  // The peak is entry 1000 of one sample with 3000 values, then sample 1501 of 3002 with one value
  // each. Drawing just one value out of several could miss it in either direction.
  for (const QByteArray& samples :
       {QByteArray(still).insert(3 + 2 * 1000, ",7") + "\n", sample.repeated(1501) + "0 s,7\n" + sample.repeated(1500)})
  {
    const QTemporaryDir folder;
    put(folder.path() + "/model/recording_1", QDateTime::currentDateTime(), samples);
    show(folder.path());
    EXPECT_EQ(2, readPage(folder).count("7.0")) << "in the picture, and as the highest value";
  }
}
