import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { AxisIndex, Geometry } from "#geometry/foundation/Geometry.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { setDoubleAreaNormal } from "./areaNormal.ts";
import { type PolygonPoints, packPolygon } from "./packPolygon.ts";

/**
 * Sums up (u + v) n · (u x v) over the edges of a polygon, with u and v the vectors from its first vertex to the ends
 * of the edge: six times the first moments of its area about that vertex.
 */
export function setFirstMoments(points: GrowableXYZArray, unitNormal: Vector3d, result: Point3d): Point3d {
  const data = points.float64Data;
  const end = points.float64Length;
  // The product is that of the vectors' shadows, cast along the normal on the coordinate plane that it is steepest to.
  const c = steepestAxis(unitNormal);
  const a = (c + 1) % 3;
  const b = (c + 2) % 3;
  const slopeA = unitNormal.at(a) / unitNormal.at(c);
  const slopeB = unitNormal.at(b) / unitNormal.at(c);
  const originA = data[a];
  const originB = data[b];
  const originC = data[c];
  let sumA = 0;
  let sumB = 0;
  let sumC = 0;
  let uA = 0;
  let uB = 0;
  let uC = 0;
  let uShadowA = 0;
  let uShadowB = 0;
  let productBefore = 0;
  for (let i = 3; i < end; i += 3) {
    const vA = data[i + a] - originA;
    const vB = data[i + b] - originB;
    const vC = data[i + c] - originC;
    const vShadowA = vA - slopeA * vC;
    const vShadowB = vB - slopeB * vC;
    const product = uShadowA * vShadowB - uShadowB * vShadowA;
    const weight = productBefore + product;
    sumA += weight * uA;
    sumB += weight * uB;
    sumC += weight * uC;
    uA = vA;
    uB = vB;
    uC = vC;
    uShadowA = vShadowA;
    uShadowB = vShadowB;
    productBefore = product;
  }
  const scale = unitNormal.at(c);
  result.setAt(a, scale * (sumA + productBefore * uA));
  result.setAt(b, scale * (sumB + productBefore * uB));
  result.setAt(c, scale * (sumC + productBefore * uC));
  return result;
}

/** The axis of the largest coordinate, regardless of its sign. */
function steepestAxis({ x, y, z }: XYAndZ): AxisIndex {
  const size = Geometry.maxAbsXYZ(x, y, z);
  return Math.abs(z) === size ? AxisIndex.Z : Math.abs(y) === size ? AxisIndex.Y : AxisIndex.X;
}

/** Adds the integral of u uᵀ over the polygon's area, with u = (point - origin, 1). */
export function addSecondMomentAreaProducts(points: PolygonPoints, origin: XYAndZ, products: Matrix4d): void {
  const packed = packPolygon(points);
  const unitNormal = setDoubleAreaNormal(packed, normal);
  const doubleArea = unitNormal.magnitude();
  if (!(doubleArea > 0)) return;
  unitNormal.scaleInPlace(1 / doubleArea);
  setVectorTo(packed, 0, origin, a);
  setVectorTo(packed, 1, origin, b);
  for (let i = 2; i < packed.length; i++) {
    setVectorTo(packed, i, origin, c);
    cross.set(0, 0, 0);
    cross.addCrossProductToTargetsInPlace(a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z);
    // Twice the area of the triangle, which has 3 · 4 parts
    const scale = cross.dotProduct(unitNormal) / 24;
    addCornerProducts(products, 3, scale);
    b.set(c.x, c.y, c.z, 1);
  }
}

/**
 * Adds the integral of u uᵀ over the volume of the cone from the origin to the polygon, with u = (point - origin, 1).
 * It counts negative when the polygon goes counterclockwise as seen from the origin, so the facets of a closed mesh
 * give its volume, wherever the origin is.
 */
export function addSecondMomentVolumeProducts(points: PolygonPoints, origin: XYAndZ, products: Matrix4d): void {
  const packed = packPolygon(points);
  if (packed.length < 3) return;
  setVectorTo(packed, 0, origin, a);
  setVectorTo(packed, 1, origin, b);
  for (let i = 2; i < packed.length; i++) {
    setVectorTo(packed, i, origin, c);
    // Six times the volume of the tetrahedron, which has 4 · 5 parts; its fourth corner is the origin.
    const scale = Vector3d.create(a.x, a.y, a.z, cross).tripleProduct(b, c) / 120;
    addCornerProducts(products, 4, scale);
    products.addScaledOuterProductInPlace(apex, apex, scale);
    b.set(c.x, c.y, c.z, 1);
  }
}

function setVectorTo(points: GrowableXYZArray, index: number, origin: XYAndZ, result: Point4d): void {
  const data = points.float64Data;
  const i = 3 * index;
  result.set(data[i] - origin.x, data[i + 1] - origin.y, data[i + 2] - origin.z, 1);
}

/** Adds the products of a, b and c, and those of the sum of all corners; a fourth corner is the origin. */
function addCornerProducts(products: Matrix4d, cornerCount: number, scale: number): void {
  products.addScaledOuterProductInPlace(a, a, scale);
  products.addScaledOuterProductInPlace(b, b, scale);
  products.addScaledOuterProductInPlace(c, c, scale);
  sum.set(a.x + b.x + c.x, a.y + b.y + c.y, a.z + b.z + c.z, cornerCount);
  products.addScaledOuterProductInPlace(sum, sum, scale);
}

const apex = new Point4d(0, 0, 0, 1);

// Scratch space: each call overwrites these.
const a = new Point4d();
const b = new Point4d();
const c = new Point4d();
const sum = new Point4d();
const cross = new Vector3d();
const normal = new Vector3d();
