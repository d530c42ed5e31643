/*
 * Turns geometry objects of the library, or their JSON, into bodies. Points and meshes with
 * `auxData` take roads of their own; regions that lie in a plane are first moved to z = 0, with a
 * matrix that takes them back. The rest keeps its coordinates, and whatever isn't points or such a
 * mesh ends in `createStrokedBody`, which makes polylines of curves and facets of everything else,
 * anew for the tolerance asked for.
 */
import { endOfPolyline } from "#common/tile/VxtlDocumentProps.ts";
import { isAnyRegion } from "#geometry/clip/clipRegion.ts";
import { CoordinateXYZ } from "#geometry/curves/CoordinateXYZ.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { PolyfaceBuilder } from "#geometry/faceting/PolyfaceBuilder.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { joinLoops } from "#geometry/regions/joinLoops.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import { findAreaPlane } from "#native/geometry/findAreaPlane.ts";
import { findOutlines, hideSmoothEdges } from "#native/tiles/shapes/findOutlines.ts";
import { createShapeOfPolyface, simplifyShape } from "#native/tiles/shapes/meshShapes.ts";
import { identityMatrix, type LineShape, type Matrix3x4, type Shape, toMatrix3x4 } from "#native/tiles/shapes/Shape.ts";
import type { Body, Look } from "./Body.ts";
import { createPointBody, flatCurveFineness } from "./flatBodies.ts";
import { createShapeBody } from "./meshBodies.ts";
import { breadthOf, keepByTolerance } from "./simpleBodies.ts";

/** Reads any kind of geometry through the geometry library; `undefined` for what is none. */
export function readAnyGeometry(kind: string, value: unknown, look: Look): Body | undefined {
  const geometry = VarnixJson.Reader.parse({ [kind]: value });
  const pieces = Array.isArray(geometry) ? geometry : [geometry];
  // A list is accepted only if it holds exactly one piece; an empty list or one of several gives
  // `undefined`.
  return pieces.length === 1 && pieces[0] ? createGeometryBody(pieces[0], look) : undefined;
}

/** A body of any kind of geometry; `undefined` when it is empty. */
export function createGeometryBody(geometry: GeometryQuery, look: Look): Body | undefined {
  if (geometry instanceof PointString3d) return createPointBody(geometry.points, look);
  if (geometry instanceof CoordinateXYZ) return createPointBody([geometry.point], look);
  // This must come before the general road, which would facet the mesh again and simplify it.
  if (geometry instanceof IndexedPolyface && geometry.data.auxData) {
    const shape = createShapeOfPolyface(geometry);
    return shape && createShapeBody(shape, look);
  }
  if (geometry instanceof CurveCollection && geometry.isAnyRegion()) {
    // Patterns and gradients lie as the matrix says.
    const plane = findAreaPlane(geometry);
    // The inverse of the plane takes the region to z = 0, and `toMatrix3x4(plane)` below undoes
    // that. Without a plane the result isn't used, and the region goes on in its own coordinates.
    const flat = geometry.cloneTransformed(plane?.inverse() ?? Transform.createIdentity());
    if (plane && isAnyRegion(flat)) return createStrokedBody(joinLoops(flat), toMatrix3x4(plane), look);
  }
  return createStrokedBody(geometry, identityMatrix, look);
}

/** @param matrix from the coordinates of the geometry to the stream */
function createStrokedBody(geometry: GeometryQuery, matrix: Matrix3x4, look: Look): Body | undefined {
  const range = geometry.range();
  // Geometry without any extent in space, such as an empty collection, ends here, before its
  // lengths are taken.
  if (range.isNull) return undefined;
  // Single curves and collections that bound no area are drawn as lines; regions, solids and
  // meshes get facets.
  const isLine = geometry instanceof CurvePrimitive || (geometry instanceof CurveCollection && !geometry.isAnyRegion());
  // Regions are flat too, so they share the finer tolerance of lines: 0.04 becomes 0.01 for them
  // but stays 0.04 for a solid.
  const fineness = isLine || geometry instanceof CurveCollection ? flatCurveFineness : 1;
  return {
    look,
    matrix,
    breadth: breadthOf(range.xLength(), range.yLength(), range.zLength()),
    isCurved: true,
    getShape: keepByTolerance((tolerance) => {
      // Each call has options of its own, as `facetGeometry` changes those it is given.
      const options = new StrokeOptions();
      options.chordTol = tolerance / fineness;
      return isLine ? strokeCurves(geometry, options) : facetGeometry(geometry, options, options.chordTol);
    }),
    ...(geometry instanceof CurveCollection &&
      !isLine && {
        getOutline: keepByTolerance((tolerance) => {
          // Only regions get an outline. `addBody` takes its presence as the sign that a pattern
          // can fill the body.
          const options = new StrokeOptions();
          options.chordTol = tolerance / fineness;
          return strokeCurves(geometry, options);
        }),
      }),
  };
}

function facetGeometry(geometry: GeometryQuery, options: StrokeOptions, tolerance: number): Shape | undefined {
  // Has to be set before the builder is created from these options, so that the facets come with
  // normals.
  options.needNormals = true;
  const builder = PolyfaceBuilder.create(options);
  if (!builder.addGeometryQuery(geometry)) return undefined;
  const shape = createShapeOfPolyface(builder.claimPolyface());
  // Smooth edges are hidden before outlines are sought, and simplifying comes last, with the same
  // tolerance that the curves were stroked with.
  return shape && simplifyShape(findOutlines(hideSmoothEdges(shape)), tolerance);
}

function strokeCurves(geometry: GeometryQuery, options: StrokeOptions): LineShape {
  const points: number[] = [];
  const lines: number[] = [];
  const add = (curve: GeometryQuery) => {
    // Collections that aren't chains, such as regions with holes, are taken apart, so that each
    // loop becomes a polyline of its own. A chain stays whole: its children are stroked into one
    // line string.
    if (curve instanceof CurveCollection && !(curve instanceof CurveChain)) {
      for (const child of curve.children ?? []) add(child);
      return;
    }
    const strokes = LineString3d.create();
    if (curve instanceof CurvePrimitive) curve.emitStrokes(strokes, options);
    else if (curve instanceof CurveChain) for (const child of curve.children) child.emitStrokes(strokes, options);
    // Numbers run on through all polylines: after a first one with points 0 and 1, the next starts
    // at 2.
    for (const { x, y, z } of strokes.points) lines.push(points.push(x, y, z) / 3 - 1);
    // A curve without strokes must not leave a lone end mark.
    if (strokes.points.length > 0) lines.push(endOfPolyline);
  };
  add(geometry);
  return { points: Float64Array.from(points), lines: Uint32Array.from(lines), isPoints: false };
}
