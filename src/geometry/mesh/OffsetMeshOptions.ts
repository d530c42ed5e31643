import { Angle } from "#geometry/foundation/Angle.ts";

/** How a mesh looks at its edges when its facets move outwards or inwards. All angles are between normals of facets. */
export class OffsetMeshOptions {
  /** Neighbours turned by no more than this count as one smooth surface. */
  smoothSingleAngleBetweenNormals: Angle;
  /** Edges that open by more than this get a chamfer; the facets of all others move on until they meet. */
  chamferAngleBetweenNormals: Angle;
  /** A vertex whose facets are all turned by no more than this from their average moves along that. */
  smoothAccumulatedAngleBetweenNormals: Angle;

  private constructor(smoothSingle: Angle, chamfer: Angle, smoothAccumulated: Angle) {
    this.smoothSingleAngleBetweenNormals = smoothSingle;
    this.chamferAngleBetweenNormals = chamfer;
    this.smoothAccumulatedAngleBetweenNormals = smoothAccumulated;
  }

  /** Unless the options say otherwise, the corners of a box stay corners. */
  static create(
    smoothSingleAngleBetweenNormals: Angle = Angle.createDegrees(5),
    chamferAngleBetweenNormals: Angle = Angle.createDegrees(90),
    smoothAccumulatedAngleBetweenNormals: Angle = Angle.createDegrees(5),
  ): OffsetMeshOptions {
    return new OffsetMeshOptions(
      smoothSingleAngleBetweenNormals,
      chamferAngleBetweenNormals,
      smoothAccumulatedAngleBetweenNormals,
    );
  }
}
