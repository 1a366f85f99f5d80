// Maps points: logical units to device units, and one device to another.
#pragma once

#include <cmath>

#include "platform/runtime/types.h"

namespace vexa {

// How ModifyWorldTransform joins a transform with the one that is set. Metafiles hold these numbers.
enum WorldChange : uint32_t {
  kResetWorld = 1,
  kBeforeWhatIsSet = 2,
  kAfterWhatIsSet = 3,
  kInPlaceOfWhatIsSet = 4
};

struct PointF {
  double x = 0;
  double y = 0;
  bool operator==(const PointF&) const = default;
};

struct RectF {
  double left = 0, top = 0, right = 0, bottom = 0;
};

// x' = x * m11 + y * m21 + dx, y' = x * m12 + y * m22 + dy: the order of TQXXFORM, in double precision.
struct Matrix {
  double m11 = 1, m12 = 0, m21 = 0, m22 = 1, dx = 0, dy = 0;

  static Matrix From(const TQXXFORM& form) {
    return {form.eM11, form.eM12, form.eM21, form.eM22, form.eDx, form.eDy};
  }
  static Matrix Translation(double x, double y) { return {1, 0, 0, 1, x, y}; }
  static Matrix Scale(double x, double y) { return {x, 0, 0, y, 0, 0}; }
  TQXXFORM ToXForm() const {
    return {static_cast<float>(m11), static_cast<float>(m12), static_cast<float>(m21),
            static_cast<float>(m22), static_cast<float>(dx),  static_cast<float>(dy)};
  }

  PointF Map(double x, double y) const { return {x * m11 + y * m21 + dx, x * m12 + y * m22 + dy}; }
  PointF Map(PointF p) const { return Map(p.x, p.y); }
  // Without the translation: for lengths and directions.
  PointF MapVector(double x, double y) const { return {x * m11 + y * m21, x * m12 + y * m22}; }

  // This one first, then the other.
  Matrix Then(const Matrix& next) const {
    return {m11 * next.m11 + m12 * next.m21,         m11 * next.m12 + m12 * next.m22,
            m21 * next.m11 + m22 * next.m21,         m21 * next.m12 + m22 * next.m22,
            dx * next.m11 + dy * next.m21 + next.dx, dx * next.m12 + dy * next.m22 + next.dy};
  }

  double Determinant() const { return m11 * m22 - m12 * m21; }
  bool Finite() const {
    return std::isfinite(m11) && std::isfinite(m12) && std::isfinite(m21) && std::isfinite(m22) &&
           std::isfinite(dx) && std::isfinite(dy);
  }
  bool Invertible() const { return Finite() && std::abs(Determinant()) > 1e-12; }
  // The identity when there is no inverse.
  Matrix Inverse() const {
    if (!Invertible()) return {};
    double d = Determinant();
    Matrix result{m22 / d, -m12 / d, -m21 / d, m11 / d, 0, 0};
    PointF origin = result.MapVector(dx, dy);
    result.dx = -origin.x;
    result.dy = -origin.y;
    return result;
  }

  // Rectangles stay rectangles.
  bool AxisAligned() const { return (m12 == 0 && m21 == 0) || (m11 == 0 && m22 == 0); }
  // The mean length of one unit.
  double MeanScale() const { return std::sqrt(std::abs(Determinant())); }
  bool operator==(const Matrix&) const = default;
};

}  // namespace vexa
