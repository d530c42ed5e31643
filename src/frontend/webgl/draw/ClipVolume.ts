import type { ClipVectorLike, RenderClipVolume } from "#frontend/render/RenderClipVolume.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Camera } from "./Camera.ts";

interface Plane {
  readonly normal: XYAndZ;
  readonly distance: number;
}

/** A distance that nothing has, but that shaders can compute with. */
const endless = 1e30;
/** Keeps no point of any view. */
const keepNothing: Plane = { normal: { x: 0, y: 0, z: 1 }, distance: endless };

/** The planes of a clip vector: unions of convex sets of planes. A point is kept when each union keeps it. */
export class ClipVolume implements RenderClipVolume {
  readonly clipVector: ClipVectorLike;
  /** Rows of 4 numbers that the clip takes in a clip texture. */
  readonly numRows: number;
  private readonly unions: readonly (readonly (readonly Plane[])[])[];
  /** What `keepsWayTo` has found out last. */
  private wayTo: { readonly camera: Camera; readonly isKept: boolean } | undefined;

  private constructor(clipVector: ClipVectorLike, unions: readonly (readonly (readonly Plane[])[])[]) {
    this.clipVector = clipVector;
    this.unions = unions;
    // A row for each plane, one between two sets, and one after each union.
    this.numRows = unions.reduce((rows, union) => rows + union.reduce((sum, planes) => sum + planes.length + 1, 0), 0);
  }

  /** Returns `undefined` for a clip that cuts nothing. */
  static create(clip: ClipVectorLike): ClipVolume | undefined {
    if (!clip.isValid) return undefined;
    const unions = clip.clips.flatMap((primitive) => {
      const convexSets = primitive.fetchClipPlanesRef()?.convexSets;
      if (!convexSets) return [];
      // A union of no sets holds nothing. A set without planes holds everything.
      if (convexSets.length === 0) return [[[keepNothing]]];
      if (convexSets.some(({ planes }) => planes.length === 0)) return [];
      return [
        convexSets.map(({ planes }) =>
          planes.map((plane) => ({ normal: plane.inwardNormalRef, distance: plane.distance })),
        ),
      ];
    });
    return unions.length > 0 ? new ClipVolume(clip, unions) : undefined;
  }

  dispose(): void {}

  /** Writes the planes in eye coordinates. Returns where the next clip begins. */
  writeRows({ worldToEye }: Camera, rows: Float32Array, at: number): number {
    const normal = Vector3d.createZero();
    for (const union of this.unions) {
      union.forEach((planes, i) => {
        for (const plane of planes) {
          const { x, y, z } = plane.normal;
          worldToEye.matrix.multiplyXYZ(x, y, z, normal);
          rows[at++] = normal.x;
          rows[at++] = normal.y;
          rows[at++] = normal.z;
          // n·p ≥ d in the world is n'·p' ≥ d + n'·t in eye coordinates, as p' = R p + t.
          rows[at++] = plane.distance + normal.dotProduct(worldToEye.origin);
        }
        // The separators have no normal: 1 between the sets of a union, 0 after its last one.
        rows[at++] = 0;
        rows[at++] = 0;
        rows[at++] = 0;
        rows[at++] = i < union.length - 1 ? 1 : 0;
      });
    }
    return at;
  }

  /** Returns whether the clip cuts away nothing between the viewer and any point that it keeps. */
  keepsWayTo(camera: Camera): boolean {
    if (this.wayTo?.camera !== camera) this.wayTo = { camera, isKept: this.findWayTo(camera) };
    return this.wayTo.isKept;
  }

  private findWayTo(camera: Camera): boolean {
    const isOnKeptSide = findKeptSide(camera);
    return this.unions.every((union) => union.length === 1 && union[0].every(isOnKeptSide));
  }

  /** Returns whether the clip cuts away all these points and all between them. */
  areClipped(points: readonly XYAndZ[]): boolean {
    return this.unions.some((union) =>
      union.every((planes) =>
        planes.some(({ normal, distance }) =>
          points.every((point) => normal.x * point.x + normal.y * point.y + normal.z * point.z < distance),
        ),
      ),
    );
  }

  /** Returns whether the clip cuts away none of these points and nothing between them. */
  areKept(points: readonly XYAndZ[]): boolean {
    return this.unions.every((union) =>
      union.some((planes) =>
        planes.every(({ normal, distance }) =>
          points.every((point) => normal.x * point.x + normal.y * point.y + normal.z * point.z > distance),
        ),
      ),
    );
  }
}

/** Returns what tells whether the viewer is on the side of a plane that it keeps: then it cuts away nothing on the way to them. */
function findKeptSide({ isPerspective, worldToEye }: Camera): (plane: Plane) => boolean {
  const eye = isPerspective && worldToEye.inverse()?.origin;
  const toViewer = worldToEye.matrix.rowZ();
  return ({ normal, distance }) =>
    eye
      ? normal.x * eye.x + normal.y * eye.y + normal.z * eye.z >= distance
      : normal.x * toViewer.x + normal.y * toViewer.y + normal.z * toViewer.z > -1e-9;
}
