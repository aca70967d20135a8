/*
 * Gives a shape the size of a block and draws it by passing its present length, width and height
 * to drawBlock(). The type enters the visualization factory during static initialization.
 */
#include "auxiliaries/gl/Block.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/ObjectVisualizationFactory.h"
#include "auxiliaries/gl/drawingFunctions.h"

namespace lirka::aux::gl
{
// Starts as a small grey block with a new frame of its own.
Block::Block()
  : Shape(boost::make_shared<LocalCoordinateFrame>(), "generic Block", .5, .5, .5),
    HasLength(.01),
    HasWidth(.01),
    HasHeight(.01)
{}

Block::Block(const LocalCoordinateFramePtr& frame, double length, double width, double height, double red, double green,
             double blue)
  : Shape(frame, "Block", red, green, blue),
    HasLength(length),
    HasWidth(width),
    HasHeight(height)
{}

void Block::drawSolid() const { drawBlock(length(), width(), height(), isDrawnAsWireFrame()); }

namespace
{
[[maybe_unused]] const bool registered =
  Singleton<ObjectVisualizationFactory>::getInstance()->registerType<boost::shared_ptr<Block>>();
}
}
