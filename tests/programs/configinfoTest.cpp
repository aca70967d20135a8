/*
 * Runs configinfo with a needless argument and checks the layout of its report: a rule of 34
 * equals signs at both ends and two of hyphens between.
 */
#include "auxiliaries/systemFunctions.h"

#include <QProcess>
#include <QStringList>
#include <gtest/gtest.h>

TEST(configinfoTest, printsTheConfigurationInSections)
{
  QProcess program;
  program.start(QString::fromStdString(lirka::aux::getProgramDirectory() + "/configinfo"), QStringList("ignored"));
  ASSERT_TRUE(program.waitForFinished(60000));
  EXPECT_EQ(0, program.exitCode());
  const QStringList lines = QString(program.readAllStandardOutput()).split('\n');
  const QString rule(34, '=');
  EXPECT_EQ(rule, lines.front());
  EXPECT_TRUE(lines[1].startsWith("This is lirka version "));
  EXPECT_EQ(2, lines.count(QString(34, '-')));
  // The final line break leaves an empty text after the last rule.
  EXPECT_EQ((QStringList{rule, ""}), lines.mid(lines.size() - 2));
}
