/*
 * Fills a temporary folder with small files, lets an image database read them and compares the
 * images, classes, tags and poses it finds. The base fixture writes files and wraps the lookups;
 * the derived one starts from six fixed files and goes through the command line parser to test
 * which images are chosen for training and testing. Files have to be put before a read, since the
 * database is filled from what is on disk at that moment. Within a test, a later read of other
 * files adds to the images already held.
 */
#include "auxiliaries/ImageDatabase.h"

#include "auxiliaries/CommandLineParser.h"
#include "tests/LogRecorder.h"

#include <QTemporaryDir>
#include <boost/filesystem/operations.hpp>
#include <gtest/gtest.h>
#include <opencv2/imgcodecs.hpp>

using namespace lirka::aux;
using Texts = std::vector<std::string>;
using Names = std::set<std::string>;

namespace
{
class ImageDatabaseTest : public ::testing::Test
{
protected:
  // Writes the same text to each file and replaces what was there, so a test can change the
  // annotations between two reads. The default leaves pictures without pixels, which is enough
  // where only their names matter.
  void put(const Texts& files, const std::string& text = "") const
  {
    for (const std::string& file : files)
    {
      // An ofstream does not create directories, so "apple10/maps/..." needs its parents first.
      // For a plain name the parent is the temporary folder itself and nothing happens.
      boost::filesystem::create_directories(boost::filesystem::path(folder + file).parent_path());
      // The unnamed stream is closed at the end of the statement, so the text is on disk before a
      // read follows.
      std::ofstream(folder + file) << text;
    }
  }
  void read(const std::string& type) { database.readDatabase(folder, type); }

  static std::string nameOf(const ImageDatabase::ImagePtr& image) { return image->getFileName().getLast(); }
  // The set drops the order, so tests compare contents only. Two images with the same last path
  // part would count once.
  static Names namesOf(const ImageDatabase::Images& images)
  {
    Names names;
    for (const auto& image : images)
      names.insert(nameOf(image));
    return names;
  }
  // Goes from the full path to the image, its class number and the class name. An image without a
  // class ends in a NotFoundException, as "bowl.test.png" shows below.
  std::string classOf(const std::string& file) const
  {
    return database.getClass(database.findImageByFilename(folder + file)->getClassId());
  }

  QTemporaryDir directory;
  // Must stay below the directory, because members are initialised in the order of their
  // declaration. The slash at the end lets tests append a file name directly.
  std::string folder = directory.path().toStdString() + "/";
  ImageDatabase database;
  LogRecorder log;
};

// The names give three classes with two images each, and exactly one image of each class is tagged
// "train". The counts in the tests below rest on this.
class ImageSelectionTest : public ImageDatabaseTest
{
protected:
  ImageSelectionTest()
  {
    put({"cup.test.png", "cup.train,red.png", "dog.test.png", "dog.train.png", "my car.train.png", "my car.extra.png"});
  }

  CommandLineParser parse(const Texts& options)
  {
    CommandLineParser parser;
    ImageDatabase::addCommandLineOptions(parser);
    // These are bare pointers into folder and options, so both must stay unchanged until parse()
    // has returned. The first entry takes the place of the program name, as in argv.
    std::vector<const char*> arguments = {"test", "--database-path", folder.c_str()};
    for (const std::string& option : options)
      arguments.push_back(option.c_str());
    parser.parse(arguments.size(), arguments.data(), false);
    // Only the first call in a test reads the folder. Later calls just parse, so the images are
    // not read again.
    if (database.getImageCount() == 0)
      database.readDatabase(parser);
    return parser;
  }
};
}

TEST_F(ImageDatabaseTest, scansAFolderForSamplesAndGivesTestImagesTheClassesOfTrainingImages)
{
  // Four of the eight names are taken. A name needs three parts divided by dots, which rules out
  // "a.b.c.png" and "notes", and neither "jpg" nor "PNG" in capitals is accepted as an ending.
  put({"cup.test.png", "cup.train,red.png", "bowl.test.png", "ant.train.avi", "a.b.c.png", "cup.train.jpg",
       "cup.train.PNG", "notes"});
  read("ScanFolder");
  EXPECT_EQ((Names{"cup.test.png", "cup.train,red.png", "bowl.test.png", "ant.train.avi"}),
            namesOf(database.getImages()));
  // A test image gets its class from a training image with the same first part. There is one for
  // cup but none for bowl, which stays without a class.
  EXPECT_EQ("cup", classOf("cup.test.png"));
  EXPECT_THROW(classOf("bowl.test.png"), NotFoundException);
  EXPECT_EQ((Names{"cup.train,red.png"}), namesOf(database.getImagesWithAllTags("train,red")));
  // The round brackets make two equal strings: this single read without an annotation file warns
  // twice.
  EXPECT_EQ(Texts(2, "Annotation file not found."), log.warnings());
  std::ostringstream summary;
  database.writeSummary(summary);
  // Bowl counts among the 4 images but adds no class. Classes and tags are listed by name, and ant
  // gets number 0 although cup was put first.
  EXPECT_EQ("Read database with 4 images, 2 classes and 3 tags.\n\n"
            "The classes are:\n - ant (id = 0)\n - cup (id = 1)\n\n"
            "The tags are:\n - red\n - test\n - train\n\n",
            summary.str());

  // A missing folder is only logged and throws nothing, while an unknown type name throws.
  database.readDatabase(folder + "missing", "ScanFolder");
  EXPECT_EQ(Texts{"Database path \"" + folder + "missing\" does not exist."}, log.errors());
  EXPECT_THROW(read("Unknown"), UnknownTypeException);
}

TEST_F(ImageDatabaseTest, readsTheObjectCollections)
{
  // The class is the folder name without its closing digits, so apple10 and apple2 are both
  // "apple". The map, the text file and the folder 123 add no image.
  put({"apple10/apple10-066-180.png", "apple10/maps/apple10-066-180-map.png", "apple2/apple2-000-000.png",
       "apple2/notes.txt", "123/123-0-0.png"});
  read("ETH80CroppedClose");
  EXPECT_EQ((Names{"apple"}), database.listClasses());
  EXPECT_EQ(2u, database.getImageCount());
  // The second and third part of "apple10-066-180" become the tags "v066" and "h180".
  const auto apple = *database.getImagesWithTag("v066").begin();
  EXPECT_TRUE(apple->hasTag("h180"));
  EXPECT_EQ("apple10-066-180-map.png",
            apple->getAnnotation<ImageDatabase::ETH80Annotation>("eth80 annotation")->mMapPath.getLast());

  // The object number serves as the class number, so obj12 is class 12. The two new pictures join
  // the two apples, which makes four; the text file is passed over.
  put({"obj12__355.png", "obj31__0.ppm", "obj31__5.txt"});
  read("COIL100");
  EXPECT_EQ("obj12 (wood blocks)", database.getClass(12u));
  EXPECT_EQ("obj31", classOf("obj31__0.ppm"));
  EXPECT_EQ(4u, database.getImageCount());
}

TEST_F(ImageDatabaseTest, givesEachObjectAClassOfItsOwnWhenNumbersAreTaken)
{
  put({"cup.train.png"});
  read("ScanFolder"); // "cup" gets the class 0
  // The number 0 that obj0 asks for belongs to cup already. Both names must still be found
  // afterwards, so obj0 has to get another number.
  put({"obj0__1.png", "obj7__2.png"});
  read("COIL100");
  EXPECT_EQ("obj0", classOf("obj0__1.png"));
  EXPECT_EQ("cup", classOf("cup.train.png"));
}

TEST_F(ImageDatabaseTest, readsPosesRelativeToTheCentreOfThePicture)
{
  // A real picture is needed here, because positions are measured from its centre. It is 100 wide
  // and 60 high, so the centre is (50, 30) and (120, 80) becomes (70, 50).
  cv::imwrite(folder + "cup.train.png", cv::Mat::zeros(60, 100, CV_8UC3));
  // One orientation stands before the first heading and one under a sample that does not exist.
  // Neither may reach cup.train, which mHasOrientation checks below. Both kinds of line ending
  // occur.
  put({"annotations"}, "orientation: 45\nmissing.train:\norientation: 1\ncup.train:\r\nposition: (120, 80)\r\n"
                       "scale-factor: 0.5\ncolour: red\n");
  ::testing::internal::CaptureStdout();
  read("ScanFolder");
  EXPECT_EQ("WARNING: UNUSED ANNOTATION LINE: \"colour\"=>\"red\"\n", ::testing::internal::GetCapturedStdout());
  const auto pose = database.findImageByFilename(folder + "cup.train.png")
                      ->getAnnotation<ImageDatabase::ObjectPoseAnnotation>("object pose");
  EXPECT_EQ(70, pose->mX);
  EXPECT_EQ(50, pose->mY);
  EXPECT_EQ(0.5, pose->mScaleFactor);
  EXPECT_FALSE(pose->mHasOrientation);

  // A position takes exactly two numbers, so one and three are both refused. Each round overwrites
  // the annotations.
  for (const char* line : {"position:(1)", "position:(1,2,3)"})
  {
    put({"annotations"}, "cup.train:\n" + std::string(line));
    EXPECT_THROW(read("ScanFolder"), FailedAssertionException) << line;
  }
}

TEST_F(ImageDatabaseTest, followsSeveralObjectsOverTheFramesOfASample)
{
  cv::imwrite(folder + "scene.train.png", cv::Mat::zeros(20, 20, CV_8UC3));
  // The raw string keeps the indentation, so blanks before a key must be tolerated. A "frame" line
  // applies to the lines after it, up to the next one.
  put({"annotations"}, R"(scene.train:multi_object_pose
    ball:frame_object
    frame:10
    orientation:170
    position:(10,10)
    frame:20
    orientation:-170
    position:(20,10)
    frame:30
    removed:1
    box:object
    position:(15,10))");
  read("ScanFolder");
  const auto& objects = database.findImageByFilename(folder + "scene.train.png")
                          ->getAnnotation<ImageDatabase::MultiObjectPoseAnnotation>("multi_object_pose")
                          ->getObjects();
  ASSERT_EQ(2u, objects.size());
  EXPECT_EQ("box", objects.at(1).first);
  EXPECT_EQ(5, boost::dynamic_pointer_cast<ImageDatabase::ObjectPoseAnnotation>(objects.at(1).second)->mX);

  const auto ball = boost::dynamic_pointer_cast<ImageDatabase::FrameAnnotation>(objects.at(0).second);
  const auto poseAt = [&](int frame) { return ball->getAnnotationAtFrame<ImageDatabase::ObjectPoseAnnotation>(frame); };
  // Poses between two frames are interpolated the short way round. From 170 to -170 is 20 degrees
  // in 10 frames, so frame 12 gives 170 + 2 * 2 = 174 and frame 15 gives 180. The centre is (10,
  // 10), so mX runs from 0 to 10 and is 5 halfway.
  EXPECT_EQ(174, poseAt(12)->mOrientation);
  EXPECT_EQ(180, poseAt(15)->mOrientation);
  EXPECT_EQ(5, poseAt(15)->mX);
  // The last pose stays until the ball is removed.
  EXPECT_EQ(-170, poseAt(25)->mOrientation);
  // The ball does not exist before its first frame, nor from the frame of its removal on.
  for (const int frame : {9, 30, 31})
    EXPECT_THROW(poseAt(frame), NotFoundException) << frame;
}

TEST_F(ImageSelectionTest, choosesTrainingAndTestImagesByTheOptions)
{
  // Without options the images tagged "train" are used for training and the rest for testing.
  const Names training = {"cup.train,red.png", "dog.train.png", "my car.train.png"};
  const Names others = {"cup.test.png", "dog.test.png", "my car.extra.png"};
  struct
  {
    // In "any_of" the last name lacks its closing quote and is not chosen. In the list of testing
    // classes, blanks around a name and the empty entry are ignored.
    Texts options;
    Names training;
    // May overlap with the training images: "by_class" returns all images of the classes. Without
    // a list of testing classes it takes those left by the restriction, here cup.
    Names test;
  } cases[] = {
    {{}, training, others},
    {{"--sample-training-tags", "any(red, extra)", "--sample-testing-selection-mode", "by_tag"},
     {"cup.train,red.png", "my car.extra.png"},
     {"cup.test.png", "dog.test.png"}},
    {{"--sample-training-tags", "all(train,red)", "--restrict-sample-selection", "first 0"}, {}, {}},
    {{"--restrict-sample-selection", "first 1"}, {"cup.train,red.png"}, {"cup.test.png"}},
    {{"--restrict-sample-selection", "any_of 'dog' 'my car' 'cup"},
     {"dog.train.png", "my car.train.png"},
     {"dog.test.png", "my car.extra.png"}},
    {{"--sample-testing-selection-mode", "by_class", "--sample-testing-classes", "my car, , dog "},
     training,
     {"dog.test.png", "dog.train.png", "my car.train.png", "my car.extra.png"}},
    {{"--sample-testing-selection-mode", "by_class", "--restrict-sample-selection", "first 1"},
     {"cup.train,red.png"},
     {"cup.train,red.png", "cup.test.png"}},
  };
  for (const auto& [options, expectedTraining, expectedTest] : cases)
  {
    const CommandLineParser parser = parse(options);
    EXPECT_EQ(expectedTraining, namesOf(database.getTrainingImages(parser))) << join(options, " ");
    EXPECT_EQ(expectedTest, namesOf(database.getTestImages(parser))) << join(options, " ");
  }
}

TEST_F(ImageSelectionTest, drawsTheSameRandomClassesForTheSameSeed)
{
  const auto choose = [&](const std::string& instruction) {
    return namesOf(database.getTrainingImages(parse({"--restrict-sample-selection", instruction})));
  };
  std::set<Names> choices;
  for (int seed = 0; seed < 20; ++seed)
  {
    const std::string text = std::to_string(seed);
    const Names chosen = choose("random 1 seed " + text);
    EXPECT_EQ(1u, chosen.size());
    // Of several seeds the last one counts, so 99 changes nothing.
    EXPECT_EQ(chosen, choose("random 1 seed 99 seed " + text));
    choices.insert(chosen);
  }
  // Each class has one training image, so three different choices mean that each class was drawn
  // at least once.
  EXPECT_EQ(3u, choices.size());
}

TEST_F(ImageSelectionTest, refusesInstructionsThatItCannotFollow)
{
  // "first" lacks its number and the last instruction its seed; "random 3" is asked of a folder
  // with exactly three classes.
  for (const char* instruction : {"first", "random 3", "random 1 seed"})
    EXPECT_THROW(database.getTrainingImages(parse({"--restrict-sample-selection", instruction})),
                 FailedAssertionException)
      << instruction;
  // Names that are not known, be it the instruction or the class, give a different exception from
  // a malformed instruction.
  for (const char* instruction : {"", "last 1", "any_of 'horse'"})
    EXPECT_THROW(database.getTrainingImages(parse({"--restrict-sample-selection", instruction})), UnknownNameException)
      << instruction;
  EXPECT_THROW(database.getTestImages(parse({"--sample-testing-selection-mode", "some"})), FailedAssertionException);
  EXPECT_THROW(database.getTrainingImages(parse({"--sample-training-tags", "any(a"})), FailedAssertionException);
  EXPECT_THROW(database.getTrainingImages(parse({"--sample-training-tags", "some(a)"})), InvalidValueException);
}

TEST_F(ImageSelectionTest, ordersImagesForPresentation)
{
  // Called only to fill the database; the returned parser is not needed.
  parse({});
  Texts classes;
  for (const auto& image : ImageDatabase::orderTrainingImagesByClassId(database.getImages()))
    classes.push_back(database.getClass(image->getClassId()));
  EXPECT_EQ((Texts{"cup", "cup", "dog", "dog", "my car", "my car"}), classes);

  std::srand(1);
  std::set<std::string> first;
  for (int i = 0; i < 200; ++i)
  {
    const auto shuffled = ImageDatabase::shuffle(database.getImages());
    // Images ignores the shuffled order, so equality means that no image is missing and none is
    // foreign.
    EXPECT_EQ(database.getImages(), ImageDatabase::Images(shuffled.begin(), shuffled.end()));
    first.insert(nameOf(shuffled.front()));
  }
  // Each image must have come first at least once. With even chances, one given image would miss
  // all 200 rounds with a probability of (5/6)^200, about 10^-16.
  EXPECT_EQ(6u, first.size());
}
