import type { SectionCutProps } from "#common/tile/SectionCutProps.ts";
import { endOfPolyline } from "#common/tile/VxtlDocumentProps.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { ClipPlaneContainment } from "#geometry/clip/PolygonClipper.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { ClippedPolyfaceBuilders } from "#geometry/mesh/ClippedPolyfaceBuilders.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceClip } from "#geometry/mesh/PolyfaceClip.ts";
import { changeShape } from "./changeShape.ts";
import { filterTriangles } from "./filterTriangles.ts";
import { placePoint } from "./meshShapes.ts";
import type { LineShape, Matrix3x4, Shape } from "./Shape.ts";

/** How far from the clip's planes the corners of closing faces may lie, in metres. */
const faceTolerance = 1e-4;

/** Cuts a model open: what lies outside of a clip isn't shown, and solids are closed where they are cut. */
export class SectionCut {
  /** Whether closing faces are wanted as features of their own. */
  readonly marksFaces: boolean;
  private readonly clip: ClipVector;

  /** @param json the text of `SectionCutProps`. Throws for what is none */
  constructor(json: string) {
    const props = JSON.parse(json) as SectionCutProps;
    this.marksFaces = "marksFaces" in props && props.marksFaces;
    this.clip = ClipVector.fromJSON("clip" in props ? props.clip : props);
  }

  /** Whether the cut leaves all of an element, nothing, or a part. */
  classify(range: Range3d): "inside" | "outside" | "cut" {
    const containment = this.clip.classifyPointContainment(range.corners());
    if (containment === ClipPlaneContainment.StronglyInside) return "inside";
    return containment === ClipPlaneContainment.StronglyOutside ? "outside" : "cut";
  }

  /** What is left of facets, in the tree's coordinates; `undefined` when nothing is. */
  cutShape(shape: Shape, matrix: Matrix3x4): Shape | undefined {
    return changeShape(shape, matrix, (polyface) => {
      let rest: IndexedPolyface | undefined = polyface;
      for (const primitive of this.clip.clips) {
        const planes = primitive.fetchClipPlanesRef();
        if (!planes || !rest) continue;
        const builders = ClippedPolyfaceBuilders.create(true, false, true);
        PolyfaceClip.clipPolyfaceInsideOutside(rest, planes, builders);
        rest = builders.claimPolyface(0);
      }
      return rest;
    });
  }

  /** Parts what `cutShape` returns into the faces that close it, which lie in planes of the clip, and the others. */
  separateFaces(shape: Shape): { readonly faces: Shape; readonly others: Shape } {
    const { points, normals, normalOfVertex, triangles } = shape;
    const planes = this.clip.clips.flatMap((primitive) =>
      (primitive.fetchClipPlanesRef()?.convexSets ?? []).flatMap((set) => set.planes),
    );
    const isFace = (start: number): boolean => {
      const normal = 3 * normalOfVertex[triangles[start]];
      return planes.some((plane) => {
        const { x, y, z } = plane.inwardNormalRef;
        const turn = x * normals[normal] + y * normals[normal + 1] + z * normals[normal + 2];
        if (Math.abs(turn) < 0.9999) return false;
        return triangles.subarray(start, start + 3).every((corner) => {
          const altitude = plane.altitudeXYZ(points[3 * corner], points[3 * corner + 1], points[3 * corner + 2]);
          return Math.abs(altitude) < faceTolerance;
        });
      });
    };
    return {
      faces: filterTriangles(shape, isFace),
      others: filterTriangles(shape, (start) => !isFace(start)),
    };
  }

  /** What is left of lines and points, in the tree's coordinates. */
  cutLines({ points, lines, isPoints }: LineShape, matrix: Matrix3x4): LineShape {
    const cutPoints: number[] = [];
    const cutLines: number[] = [];
    const add = ({ x, y, z }: Point3d) => cutLines.push(cutPoints.push(x, y, z) / 3 - 1);
    for (const [i, index] of lines.entries()) {
      if (index === endOfPolyline) continue;
      const start = placePoint(points, index, matrix);
      if (isPoints) {
        if (this.clip.isPointOnOrInside(start)) add(start);
        continue;
      }
      const next = lines[i + 1];
      if (next === undefined || next === endOfPolyline) continue;
      const end = placePoint(points, next, matrix);
      this.clip.announceClippedSegmentIntervals(0, 1, start, end, (from, to) => {
        add(start.interpolate(from, end));
        add(start.interpolate(to, end));
        cutLines.push(endOfPolyline);
      });
    }
    return { points: Float64Array.from(cutPoints), lines: Uint32Array.from(cutLines), isPoints };
  }
}
