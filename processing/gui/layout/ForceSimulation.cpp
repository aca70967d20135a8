/*
 * Starts from random places and runs about a hundred rounds. Each round clears the forces, sums
 * the repulsion of all pairs and the attraction along edges, and then moves every point by no more
 * than the current temperature. Points that nearly coincide are nudged while forces are summed,
 * with the same random numbers that gave the first places. Nothing is reset between calls, so a
 * second run() would go on from where the first ended.
 */
#include "processing/gui/layout/ForceSimulation.h"

#include <algorithm>
#include <cmath>

namespace lirka::proc::gui::layout
{
namespace
{
double squareOf(const QPointF& way) { return QPointF::dotProduct(way, way); }
}

// There must be at least one point, as the area is shared out among them. An area of 1000 by 480
// with 10 points gives 48000 for each, and points count as too close below about 0.11, a
// ten-thousandth of the diagonal.
ForceSimulation::ForceSimulation(size_t pointCount, const QRectF& area, double attractionFactor)
  : mArea(area),
    mAttractionFactor(attractionFactor),
    mAreaOfPoint(area.width() * area.height() / pointCount),
    mTooClose(squareOf(area.bottomRight() - area.topLeft()) * 1e-8),
    mPlaces(pointCount),
    mForces(pointCount)
{
  for (QPointF& place : mPlaces)
    place = findRandomPlace();
}

QPointF ForceSimulation::findRandomPlace()
{
  const auto draw = [this] { return double(mRandom() - mRandom.min()) / mRandom.max(); };
  // Two declarations fix which is drawn first; as arguments of one call, the order would be up to
  // the compiler.
  const double x = draw(), y = draw();
  return mArea.topLeft() + QPointF(x * mArea.width(), y * mArea.height());
}

const std::vector<QPointF>& ForceSimulation::run(const std::vector<Edge>& edges)
{
  for (double temperature = 10; temperature > 0; temperature -= .1)
  {
    std::fill(mForces.begin(), mForces.end(), QPointF());
    repelAll();
    for (const Edge& edge : edges)
      attract(edge);
    move(temperature);
  }
  return mPlaces;
}

/// Takes nearly all the time, as thousands of points have millions of pairs: each costs a single division.
void ForceSimulation::repelAll()
{
  for (size_t first = 0; first < mPlaces.size(); ++first)
    for (size_t second = first + 1; second < mPlaces.size(); ++second)
    {
      const QPointF way = mPlaces[second] - mPlaces[first];
      const double square = squareOf(way);
      if (square < mTooClose)
      {
        repelClose(first, second);
        continue;
      }
      // Its length is mAreaOfPoint divided by the distance, without a root: with 48000, points 100
      // apart push with 480.
      const QPointF force = way * (mAreaOfPoint / square);
      mForces[first] -= force;
      mForces[second] += force;
    }
}

void ForceSimulation::repelClose(size_t first, size_t second)
{
  for (const auto& [from, to] : {std::pair(first, second), std::pair(second, first)})
  {
    keepOff(mPlaces[from], mPlaces[to]);
    // Measured again for each direction, since keepOff() may just have moved a point. If both
    // still coincide, a small fixed push avoids a division by zero.
    const QPointF way = mPlaces[to] - mPlaces[from];
    mForces[to] += way.isNull() ? QPointF(.01, .01) : way * (mAreaOfPoint / squareOf(way));
  }
}

void ForceSimulation::keepOff(QPointF& place, const QPointF& other)
{
  // The nudge is a 200th of the way to a random place, so at most 5 across in an area 1000 wide.
  if (squareOf(place - other) < mTooClose)
    place += (findRandomPlace() - place) / 200;
}

void ForceSimulation::attract(const Edge& edge)
{
  constexpr double WISHED_DISTANCE = 100;
  QPointF& target = mPlaces[edge.target];
  keepOff(target, mPlaces[edge.source]);
  const QPointF way = target - mPlaces[edge.source];
  const double distance = std::sqrt(squareOf(way));
  // With factor 6 and 48000 for each point, ends 200 apart pull with about 274, and ends 300 apart
  // with four times that.
  const double strength = mAttractionFactor * std::pow(distance - WISHED_DISTANCE, 2) / std::sqrt(mAreaOfPoint);
  const QPointF force = way * (strength / distance);
  mForces[edge.source] += force;
  mForces[edge.target] -= force;
}

void ForceSimulation::move(double longestWay)
{
  for (size_t i = 0; i < mPlaces.size(); ++i)
  {
    const double strength = std::sqrt(squareOf(mForces[i]));
    // Only the length is cut, not the direction: at temperature 10, a force of (30, 40) moves its
    // point by (6, 8).
    const QPointF place =
      strength > longestWay ? mPlaces[i] + mForces[i] * (longestWay / strength) : mPlaces[i] + mForces[i];
    mPlaces[i] = {std::clamp(place.x(), mArea.left(), mArea.right()),
                  std::clamp(place.y(), mArea.top(), mArea.bottom())};
  }
}
}
