/*
 * Fills an ImageDatabase from a folder. readDatabase chooses a reader by the type's name; each
 * reader derives classes and tags from file or folder names and enters the images through
 * addImage. Only scanDirectory goes on to the annotation file, which is read twice: once for the
 * form with one object per image, once for the form with several. Both passes find images by file
 * name, so the images must be entered first.
 */
#include "auxiliaries/ImageDatabase.h"
#include "auxiliaries/Log.h"

#include <boost/lexical_cast.hpp>
#include <fstream>
#include <iostream>

namespace lirka::aux
{
void ImageDatabase::readDatabase(const Path& path, const std::string& type)
{
  switch (Type::type().get(type).id())
  {
  case Type::ScanFolder: return scanDirectory(path);
  case Type::ETH80CroppedClose: return readETH80CroppedClose(path);
  case Type::COIL100: return readCOIL100(path);
  default: LIRKA_THROW(UnknownTypeException, "The database type \"" + type + "\" is not known.");
  }
}

// The image has no class id yet; readers set it through the returned pointer, which shares the
// image with mImages.
ImageDatabase::ImagePtr ImageDatabase::addImage(const Path& file, const std::string& tags)
{
  const ImagePtr image(new Image);
  image->setFileName(file);
  image->addTags(tags);
  mImages.push_back(image);
  return image;
}

// Takes files named "class.tags.extension" and skips others. With "cup.train.png" and
// "dog.test.png", only "cup" becomes a class here: the dog image is entered, but gets no class id
// unless the database already has a class "dog".
void ImageDatabase::scanDirectory(const Path& path)
{
  if (!path.isDirectory())
    return Singleton<Log>::getInstance()->error(
      "Database path \"" + path.toString() + "\" " + (path.exists() ? "is not a directory." : "does not exist."),
      "void __cdecl lirka::aux::ImageDatabase::scanDirectory(const class lirka::aux::Path &)");
  std::vector<std::pair<std::string, ImagePtr>> samples; // with the names of their classes
  for (const Path& file : path.listFiles())
  {
    std::vector<std::string> parts; // class, tags and extension
    split(file.getFileNameOnly(), ".", parts);
    if (parts.size() != 3 || !(isKnownImageExtension(parts[2]) || isKnownVideoExtension(parts[2])))
      continue;
    const ImagePtr image = addImage(file, parts[1]);
    if (image->hasTag("train"))
      getOrCreateClass(parts[0]);
    samples.emplace_back(parts[0], image);
  }
  // Only now, since "cup.test.png" comes before the "cup.train.png" that makes the class.
  for (const auto& [className, image] : samples)
    if (hasClass(className))
      image->setClassId(getClass(className));
  readAnnotations(path);
  readMultiAnnotations(path);
}

void ImageDatabase::readETH80CroppedClose(const Path& path)
{
  for (const Path& folder : path.listSubdirectories())
  {
    const std::string object = folder.getLast(); // such as "apple1"
    // "apple1" gives index 4 and so the class "apple", which "apple2" then shares. A name of
    // digits alone gives npos, and its folder is passed over.
    const size_t lastOfClass = object.find_last_not_of("0123456789");
    if (lastOfClass != std::string::npos)
      readETH80Object(folder, getOrCreateClass(object.substr(0, lastOfClass + 1)));
  }
}

void ImageDatabase::readETH80Object(const Path& folder, unsigned int classId)
{
  for (const Path& file : folder.listFiles())
  {
    const std::string name = file.getFileNameWithoutExtension(); // such as "apple1-066-180", which tells the view
    std::vector<std::string> parts;
    split(name, "-", parts);
    if (parts.size() != 3)
      continue;
    // "apple1-066-180" gives the tags "v066,h180".
    const ImagePtr image = addImage(file, "v" + parts[1] + ",h" + parts[2]);
    image->setClassId(classId);
    // Each image entered here gets this annotation, even if its map does not exist; mMapPath then
    // stays as constructed.
    const boost::shared_ptr<ETH80Annotation> annotation(new ETH80Annotation);
    const Path map = folder + Path("maps/" + name + "-map.png");
    if (map.exists())
      annotation->mMapPath = map;
    image->setAnnotation("eth80 annotation", annotation);
  }
}

namespace
{
/// The collection names its first objects by their numbers only: "obj12" is "obj12 (wood blocks)".
std::string describeObject(const std::string& object, unsigned int number)
{
  static const std::vector<std::string> descriptions = {"cold tablets", "onion",
                                                        "boat",         "tomato",
                                                        "gum",          "yellow-orange car",
                                                        "iced tea",     "yellow-green car",
                                                        "dental floss", "espresso cup",
                                                        "brown cup",    "wood blocks",
                                                        "moisturizer",  "lucky cat",
                                                        "yellow car",   "flower cup",
                                                        "cat figure",   "white cup",
                                                        "fire truck",   "alien head",
                                                        "wooden tool",  "deodorant",
                                                        "red car",      "vitamin tablets",
                                                        "pot",          "chicken flavor",
                                                        "green car",    "frog",
                                                        "cat food",     "vase"};
  // Number 12 gives index 11, "wood blocks". For 0 the unsigned subtraction wraps to the largest
  // value and fails the size test, as 31 does with index 30. The comparison leaves spellings such
  // as "obj012" as they are.
  const bool isDescribed = object == "obj" + std::to_string(number) && number - 1 < descriptions.size();
  return isDescribed ? object + " (" + descriptions[number - 1] + ")" : object;
}
}

void ImageDatabase::readCOIL100(const Path& path)
{
  for (const Path& file : path.listFiles())
  {
    std::vector<std::string> parts; // of "obj12__355": the object and its angle
    split(file.getFileNameWithoutExtension(), "__", parts);
    // Has to come before the number is read, since other files could run into the assertion or the
    // cast below.
    if (!isKnownImageExtension(file.getExtension()) || parts.size() != 2)
      continue;
    const size_t number_start = parts[0].find_first_of("0123456789");
    LIRKA_ASSERT(number_start != std::string::npos);
    // Everything from the first digit on must form a number, else lexical_cast throws.
    // "obj12__355" gives the number 12 and the tag "355".
    const unsigned int number = boost::lexical_cast<unsigned int>(parts[0].substr(number_start));
    addImage(file, parts[1])->setClassId(getOrCreateClass(describeObject(parts[0], number), number));
  }
}

// Annotation files

namespace
{
// One usable line of the annotation file. The right side may be empty: readAnnotations takes that
// as the start of a new sample.
struct Line
{
  std::string left; // of the colon
  std::string right;
};

/// The lines of the form "left:right", without blanks. Both ways of reading them look at the whole file.
std::vector<Line> readAnnotationLines(const Path& folder, const std::string& source)
{
  std::vector<Line> lines;
  std::ifstream file(folder.absolute().toString() + "/annotations");
  // Reading goes on with a closed file: the loop then finds no line and the result is empty.
  if (!file)
    Singleton<Log>::getInstance()->warning("Annotation file not found.", source);
  for (std::string text; std::getline(file, text);)
  {
    std::vector<std::string> parts;
    split(removeWhiteSpaces(replaceAll(text, "\t", "")), ":", parts);
    if (parts.size() == 2)
      lines.push_back({parts[0], parts[1]});
  }
  return lines;
}

// Guards setPose, which takes whatever is neither position nor orientation for a scale factor. A
// new key has to be added in both.
bool isPoseLine(const Line& line)
{
  return line.left == "position" || line.left == "orientation" || line.left == "scale-factor";
}

void setPosition(ImageDatabase::ObjectPoseAnnotation& pose, const std::string& right, const ImageDatabase::Image& image)
{
  LIRKA_ASSERT(right.size() > 3);
  std::vector<std::string> position_str;
  // Cuts off the first and last character, whatever they are: "(120,80)" becomes "120,80".
  split(right.substr(1, right.size() - 2), ",", position_str);
  LIRKA_ASSERT(position_str.size() == 2);
  // Moves the origin to the middle of the image: in one of 200 by 100, (120,80) becomes 20 and 30.
  pose.mX = fromString<int>(position_str[0]) - image.getWidth() * 0.5;
  pose.mY = fromString<int>(position_str[1]) - image.getHeight() * 0.5;
  pose.mHasPosition = true;
}

void setPose(ImageDatabase::ObjectPoseAnnotation& pose, const Line& line, const ImageDatabase::Image& image)
{
  if (line.left == "position")
    setPosition(pose, line.right, image);
  else if (line.left == "orientation")
  {
    pose.mOrientation = fromString<double>(line.right);
    pose.mHasOrientation = true;
  }
  else
  {
    pose.mScaleFactor = fromString<double>(line.right);
    pose.mHasScaleFactor = true;
  }
}

void warnOfUnusedLine(const Line& line)
{
  std::cout << "WARNING: UNUSED ANNOTATION LINE: \"" << line.left << "\"=>\"" << line.right << "\"" << std::endl;
}
}

// A line "file:" selects the sample, and the lines after it belong to it until the next such line.
// As long as no sample is selected, or the named image is unknown, lines are skipped without a
// warning.
void ImageDatabase::readAnnotations(const Path& path)
{
  ImagePtr sample;
  ObjectPoseAnnotationPtr pose;
  for (const Line& line :
       readAnnotationLines(path, "void lirka::aux::ImageDataBase::readAnnotations(const lirka::aux::Path&)"))
  {
    if (line.right.empty())
    {
      sample = findImageWithFilenameNoPath(line.left);
      // Each sample needs a new object, since the previous one still belongs to its image. It is
      // attached before it is filled; later lines reach the image through the shared pointer.
      pose.reset(new ObjectPoseAnnotation);
      if (sample)
        sample->setAnnotation(M_STANDARD_OBJECT_POSE_ANNOTATION_NAME, pose);
    }
    else if (sample && isPoseLine(line))
      setPose(*pose, line, *sample);
    else if (sample)
      warnOfUnusedLine(line);
  }
}

/// Reads the poses of several objects in one sample. Lines refer to the object that was added last.
class ImageDatabase::MultiObjectReader
{
public:
  explicit MultiObjectReader(const ImageDatabase& database) : mDatabase(database) {}

  // The order of the tests matters: a sample line is accepted at any time, an object line only
  // once a sample is known, and other lines only once that sample has an object. This keeps
  // mObjects from being used before selectSample has set it.
  void read(const Line& line)
  {
    if (line.right == M_STANDARD_MULTI_OBJECT_POSE_ANNOTATION_NAME)
      selectSample(line.left);
    else if (!mSample)
      return;
    else if (line.right == M_STANDARD_OBJECT_IMAGE_ANNOTATION_NAME)
      addObject(line.left, AnnotationPtr(new ObjectPoseAnnotation), false);
    else if (line.right == M_STANDARD_FRAME_OBJECT_ANNOTATION_NAME)
      addObject(line.left, AnnotationPtr(new FrameAnnotation), true);
    else if (mHasObject)
      readObject(line);
  }

private:
  void selectSample(const std::string& name)
  {
    // Cleared even if the image is not found, so that no line goes to an object of the sample
    // before.
    mHasObject = false;
    mSample = mDatabase.findImageWithFilenameNoPath(name);
    if (!mSample)
    {
      std::cout << "WARNING: image not found: " << name << std::endl;
      return;
    }
    mObjects.reset(new MultiObjectPoseAnnotation);
    mSample->setAnnotation(M_STANDARD_MULTI_OBJECT_POSE_ANNOTATION_NAME, mObjects);
  }

  // hasFrames must agree with the type of the annotation, since readObject decides by it how to
  // fetch the annotation again.
  void addObject(const std::string& name, AnnotationPtr annotation, bool hasFrames)
  {
    mObjects->addObject(mObjects->getNextObjectNumber(), name, annotation);
    mHasObject = true;
    mHasFrames = hasFrames;
  }

  void readObject(const Line& line)
  {
    // For objects with frames, this line has to come before the pose lines: "frame:5" creates the
    // annotation at frame 5 that they fill in.
    if (line.left == "frame")
    {
      mFrame = boost::lexical_cast<unsigned int>(line.right);
      frames()->setAnnotationAtFrame(mFrame, AnnotationPtr(new ObjectPoseAnnotation));
    }
    else if (isPoseLine(line))
      setPose(mHasFrames ? *frames()->getAnnotationAtFrame<ObjectPoseAnnotation>(mFrame)
                         : *mObjects->getLastAddedAnnotation<ObjectPoseAnnotation>(),
              line, *mSample);
    else if (line.left != "removed")
      warnOfUnusedLine(line);
    else if (fromString<bool>(line.right) && mHasFrames)
      frames()->setAnnotationAtFrame(mFrame, {});
  }

  boost::shared_ptr<FrameAnnotation> frames() const { return mObjects->getLastAddedAnnotation<FrameAnnotation>(); }

  // Held by reference, so the database must outlive the reader.
  const ImageDatabase& mDatabase;
  ImagePtr mSample;
  boost::shared_ptr<MultiObjectPoseAnnotation> mObjects; // of the sample
  bool mHasObject = false;
  bool mHasFrames = false;
  int mFrame = 0;
};

void ImageDatabase::readMultiAnnotations(const Path& path)
{
  MultiObjectReader reader(*this);
  for (const Line& line :
       readAnnotationLines(path, "void lirka::aux::ImageDataBase::readMultiAnnotations(const lirka::aux::Path&)"))
    reader.read(line);
}
}
