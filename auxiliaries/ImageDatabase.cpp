/*
 * Holds labelled samples and answers queries about their tags, classes and annotations. Classes
 * live in two maps, from name to id and back, which createClass() fills together so that they
 * mirror each other. A sample's class is itself an annotation under a standard name, so
 * getClassId() and getImagesWithClass() go through the annotation lookup and share its exceptions.
 * Queries filter mImages and return sets of shared pointers, so a change to a sample that was
 * found shows in the database too. Pictures are read from their files by the first getImage() and
 * then kept in the sample.
 */
#include "auxiliaries/ImageDatabase.h"

#include "auxiliaries/contains.h"

#include <algorithm>
#include <opencv2/imgcodecs.hpp>
#include <opencv2/videoio.hpp>
#include <ostream>

namespace lirka::aux
{
const std::vector<std::string> ImageDatabase::M_STANDARD_KNOWN_IMAGE_FILE_EXTENSIONS = {"png", "ppm"};
const std::vector<std::string> ImageDatabase::M_STANDARD_KNOWN_VIDEO_FILE_EXTENSIONS = {"avi", "mpeg", "mp4", "flv",
                                                                                        "ogg", "vob",  "mpg"};

namespace
{
// Tags to store and tags to search for both pass through here, so one rule cuts up both.
std::vector<std::string> splitAtCommas(const std::string& text)
{
  std::vector<std::string> parts;
  split(text, ",", parts);
  return parts;
}
}

void ImageDatabase::Type::construct(EnumBase& table)
{
  table.def(Enum(ScanFolder, "ScanFolder"));
  table.def(Enum(ETH80CroppedClose, "ETH80CroppedClose"));
  table.def(Enum(COIL100, "COIL100"));
}

bool ImageDatabase::isKnownImageExtension(const std::string& extension)
{
  return contains(M_STANDARD_KNOWN_IMAGE_FILE_EXTENSIONS, extension);
}

bool ImageDatabase::isKnownVideoExtension(const std::string& extension)
{
  return contains(M_STANDARD_KNOWN_VIDEO_FILE_EXTENSIONS, extension);
}

// Annotations

namespace
{
using Pose = ImageDatabase::ObjectPoseAnnotation;

/// The pose at a fraction of the way from one to the other, turning the short way round.
ImageDatabase::ObjectPoseAnnotationPtr interpolate(const Pose& from, const Pose& to, double fraction)
{
  // From 170 to -170 degrees the plain difference is -340, which becomes 20. Half-way the pose is
  // then at 180 rather than at 0.
  double turn = to.mOrientation - from.mOrientation;
  while (turn > 180)
    turn -= 360;
  while (turn < -180)
    turn += 360;
  const ImageDatabase::ObjectPoseAnnotationPtr pose(new Pose);
  pose->mX = from.mX + (to.mX - from.mX) * fraction;
  pose->mY = from.mY + (to.mY - from.mY) * fraction;
  pose->mOrientation = from.mOrientation + turn * fraction;
  while (pose->mOrientation > 180)
    pose->mOrientation -= 360;
  pose->mScaleFactor = from.mScaleFactor + (to.mScaleFactor - from.mScaleFactor) * fraction;
  pose->mHasPosition = pose->mHasOrientation = pose->mHasScaleFactor = true;
  return pose;
}
}

ImageDatabase::AnnotationPtr ImageDatabase::FrameAnnotation::getAnnotationAtFrame(int frame) const
{
  // The first entry at or after the frame. An exact hit is returned as it was stored, whatever its
  // kind, and even when it is empty.
  const auto next = mFrames.lower_bound(frame);
  if (next != mFrames.end() && next->first == frame)
    return next->second;
  // Nothing is known before the first entry, so the result is null there.
  if (next == mFrames.begin())
    return {};
  const auto previous = std::prev(next);
  const auto from = boost::dynamic_pointer_cast<Pose>(previous->second);
  const auto to = next == mFrames.end() ? nullptr : boost::dynamic_pointer_cast<Pose>(next->second);
  // Without a later pose to move towards, the previous one holds. If the previous entry is empty
  // or no pose, the result is null, so annotations of other kinds are found at their own frame
  // only.
  if (!from || !to)
    return from;
  // With poses at frames 10 and 20, frame 15 gives 0.5. The divisor is at least 2 here, since the
  // frame lies strictly between the two keys. The cast keeps the division from being one of
  // integers.
  return interpolate(*from, *to, double(frame - previous->first) / (next->first - previous->first));
}

// Numbers should rise, as getNextObjectNumber() gives them, because getLastAddedAnnotation() takes
// the object with the highest number, whatever the order of the calls.
void ImageDatabase::MultiObjectPoseAnnotation::addObject(int number, const std::string& name, AnnotationPtr annotation)
{
  mObjects.emplace(number, std::make_pair(name, annotation));
}

// Samples

void ImageDatabase::Image::addTags(const std::string& text)
{
  // Adds to the tags that are there already; the set drops repeated ones.
  const std::vector<std::string> tags = splitAtCommas(text);
  mTags.insert(tags.begin(), tags.end());
}

ImageDatabase::AnnotationPtr ImageDatabase::Image::getAnnotation(const std::string& name) const
{
  const auto found = mAnnotations.find(name);
  // A null that was stored under the name is returned as it is; the overload with a type throws
  // for it.
  if (found != mAnnotations.end())
    return found->second;
  std::vector<std::string> known;
  for (const auto& annotation : mAnnotations)
    known.push_back("\"" + annotation.first + "\"");
  LIRKA_THROW(NotFoundException, "Could not find an annotation with the id \"" + name + "\" in image "
                                   + mFileName.toString()
                                   + ". Known annotations are: " + (known.empty() ? "none" : join(known, ", ")));
}

// Changes an existing annotation in place, so whoever holds a pointer to it sees the new id.
// Throws NotFoundException when an annotation of another kind has the standard name.
void ImageDatabase::Image::setClassId(unsigned int id)
{
  if (mAnnotations.count(M_STANDARD_CLASS_ID_ANNOTATION_NAME) == 0)
    setAnnotation(M_STANDARD_CLASS_ID_ANNOTATION_NAME, AnnotationPtr(new ClassIdAnnotation));
  getAnnotation<ClassIdAnnotation>(M_STANDARD_CLASS_ID_ANNOTATION_NAME)->mClassId = id;
}

unsigned int ImageDatabase::Image::getClassId() const
{
  return getAnnotation<ClassIdAnnotation>(M_STANDARD_CLASS_ID_ANNOTATION_NAME)->mClassId;
}

// The result shares its pixels with the kept picture, as copies of a cv::Mat do. Callers that want
// to draw into it must clone it first.
cv::Mat ImageDatabase::Image::getImage() const
{
  if (!mImage.empty())
    return mImage;
  const std::string file = mFileName.absolute().toString();
  mImage = cv::imread(file, cv::IMREAD_COLOR);
  // imread() gives an empty picture for what it cannot decode, such as a video, so the first frame
  // is tried next. If that fails too, mImage stays empty and the next call reads the file again.
  if (mImage.empty())
  {
    cv::VideoCapture video(file);
    video.set(cv::CAP_PROP_POS_FRAMES, 0);
    video.read(mImage);
  }
  return mImage;
}

// Classes

unsigned int ImageDatabase::createClass(const std::string& name)
{
  if (hasClass(name))
    LIRKA_THROW(DuplicateNameException, "The class name \"" + name + " already exists.");
  // One above the highest id, not the first gap: after 0 and 7 comes 8.
  const unsigned int id = mClassNames.empty() ? 0 : mClassNames.rbegin()->first + 1;
  createClass(name, id);
  return id;
}

// Does nothing when either the name or the id is taken. The name is checked first and mClassIds is
// written only after emplace() has succeeded, so neither map gets an entry that the other lacks.
void ImageDatabase::createClass(const std::string& name, unsigned int id)
{
  if (!hasClass(name) && mClassNames.emplace(id, name).second)
    mClassIds[name] = id;
}

unsigned int ImageDatabase::getOrCreateClass(const std::string& name)
{
  return hasClass(name) ? getClass(name) : createClass(name);
}

// A known name keeps its id, whatever id is asked for. If 3 is asked for a new name but belongs to
// another class, and 7 is the highest id, the new class gets 8.
unsigned int ImageDatabase::getOrCreateClass(const std::string& name, unsigned int id)
{
  createClass(name, id);
  return getOrCreateClass(name);
}

const std::string& ImageDatabase::getClass(unsigned int id) const
{
  const auto found = mClassNames.find(id);
  if (found == mClassNames.end())
    LIRKA_THROW(UnknownTypeException, "The class id \"" + std::to_string(id) + "\" is not known.");
  return found->second;
}

unsigned int ImageDatabase::getClass(const std::string& name) const
{
  const auto found = mClassIds.find(name);
  if (found == mClassIds.end())
    LIRKA_THROW(UnknownNameException, "The class name \"" + name + " is not known.");
  return found->second;
}

std::set<std::string> ImageDatabase::listClasses() const
{
  std::set<std::string> names;
  for (const auto& entry : mClassIds)
    names.insert(entry.first);
  return names;
}

std::set<unsigned int> ImageDatabase::listIds() const
{
  std::set<unsigned int> ids;
  for (const auto& entry : mClassNames)
    ids.insert(entry.first);
  return ids;
}

std::set<std::string> ImageDatabase::listTags() const
{
  std::set<std::string> tags;
  for (const ImagePtr& image : mImages)
    tags.insert(image->getTags().begin(), image->getTags().end());
  return tags;
}

// Queries

namespace
{
// The set is ordered by pointer, not by the order in mImages, so callers that need a certain order
// must sort the result themselves.
template<class Condition>
ImageDatabase::Images imagesThat(const std::vector<ImageDatabase::ImagePtr>& images, const Condition& condition)
{
  ImageDatabase::Images result;
  std::copy_if(images.begin(), images.end(), std::inserter(result, result.end()), condition);
  return result;
}
}

ImageDatabase::Images ImageDatabase::getImagesWithTag(const std::string& tag) const
{
  return imagesThat(mImages, [&](const ImagePtr& image) { return image->hasTag(tag); });
}

// An empty list of tags is met by every sample.
ImageDatabase::Images ImageDatabase::getImagesWithAllTags(const std::vector<std::string>& tags) const
{
  return imagesThat(mImages, [&](const ImagePtr& image) {
    return std::all_of(tags.begin(), tags.end(), [&](const std::string& tag) { return image->hasTag(tag); });
  });
}

// An empty list of tags is met by no sample, unlike with getImagesWithAllTags().
ImageDatabase::Images ImageDatabase::getImagesWithAnyTags(const std::vector<std::string>& tags) const
{
  return imagesThat(mImages, [&](const ImagePtr& image) {
    return std::any_of(tags.begin(), tags.end(), [&](const std::string& tag) { return image->hasTag(tag); });
  });
}

ImageDatabase::Images ImageDatabase::getImagesWithAllTags(const std::string& tags) const
{
  return getImagesWithAllTags(splitAtCommas(tags));
}

ImageDatabase::Images ImageDatabase::getImagesWithAnyTags(const std::string& tags) const
{
  return getImagesWithAnyTags(splitAtCommas(tags));
}

ImageDatabase::Images ImageDatabase::getImagesWithClass(unsigned int id) const
{
  return imagesThat(mImages, [&](const ImagePtr& image) { return image->getClassId() == id; });
}

// Takes a single tag, or a list with its mode in front. For "any(red, small)" the bracket is at 3
// and the size is 15, so 10 characters from position 4 on are the list, which becomes "red,small".
ImageDatabase::Images ImageDatabase::getImagesByTagStr(const std::string& tagStr) const
{
  const size_t open = tagStr.find('(');
  if (open == std::string::npos)
    return getImagesWithTag(tagStr);
  // The length taken below counts on the closing bracket being the last character.
  LIRKA_ASSERT(tagStr.at(tagStr.size() - 1) == ')');
  const std::string mode = tagStr.substr(0, open);
  const std::string tags = removeWhiteSpaces(tagStr.substr(open + 1, tagStr.size() - open - 2));
  if (mode == "any")
    return getImagesWithAnyTags(tags);
  if (mode == "all")
    return getImagesWithAllTags(tags);
  LIRKA_THROW(InvalidValueException, "Tag selection mode \"" + mode + "\" is not known.");
}

ImageDatabase::ImagePtr ImageDatabase::findImageByFilename(const Path& path) const
{
  for (const ImagePtr& image : mImages)
    if (image->getFileName() == path)
      return image;
  LIRKA_THROW(NotFoundException, "An image with the filename \"" + path.toString() + "\" could not be found.");
}

// Compares names without folder and extension, and gives null rather than throwing when nothing
// fits. Of several samples with the same name, the first in mImages is returned.
ImageDatabase::ImagePtr ImageDatabase::findImageWithFilenameNoPath(const std::string& name) const
{
  for (const ImagePtr& image : mImages)
  {
    std::string itsName, extension;
    splitLast(image->getFileName().getFileNameOnly(), ".", itsName, extension);
    if (itsName == name && (isKnownImageExtension(extension) || isKnownVideoExtension(extension)))
      return image;
  }
  return {};
}

void ImageDatabase::writeSummary(std::ostream& stream) const
{
  // Kept for the whole summary, since each call of listTags() goes through all samples.
  const std::set<std::string> tags = listTags();
  stream << "Read database with " << getImageCount() << " images, " << getClassCount() << " classes and " << tags.size()
         << " tags.\n\n";
  if (!mClassIds.empty())
  {
    stream << "The classes are:\n";
    // Sorted by name, as the map is, so the ids need not ascend.
    for (const auto& [name, id] : mClassIds)
      stream << " - " << name << " (id = " << id << ")\n";
    stream << "\n";
  }
  if (!tags.empty())
  {
    stream << "The tags are:\n";
    for (const std::string& tag : tags)
      stream << " - " << tag << "\n";
    stream << "\n";
  }
}
}
