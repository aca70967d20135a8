#pragma once

#include <QPointF>
#include <QRectF>
#include <random>
#include <vector>

namespace lirka::proc::gui::layout
{
/// Points that repel each other, and attract those that edges join, move for a while, ever more slowly. They begin at
/// random places, but always at the same ones.
class ForceSimulation
{
public:
  struct Edge
  {
    size_t source, target;
  };

  ForceSimulation(size_t pointCount, const QRectF& area, double attractionFactor);
  /// Returns the places of all points.
  const std::vector<QPointF>& run(const std::vector<Edge>& edges);

private:
  QPointF findRandomPlace();
  void repelAll();
  void repelClose(size_t first, size_t second);
  /// Keeps forces finite.
  void keepOff(QPointF& place, const QPointF& other);
  void attract(const Edge& edge);
  void move(double longestWay);

  const QRectF mArea;
  const double mAttractionFactor;
  const double mAreaOfPoint;
  const double mTooClose; // the square of the distance
  std::minstd_rand mRandom;
  std::vector<QPointF> mPlaces;
  std::vector<QPointF> mForces;
};
}
