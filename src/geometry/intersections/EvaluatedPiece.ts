import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { CurvePiece, type PlaceXY } from "./CurvePiece.ts";
import type { ViewXY } from "./ViewXY.ts";

/** A whole curve of which nothing is known but how to evaluate it, such as a transition spiral. It is never extended. */
export class EvaluatedPiece extends CurvePiece {
  readonly speed: number;
  private readonly view: ViewXY;
  /** A copy that starts at the origin, so that it keeps its digits far from the origin of the model. */
  private readonly moved: CurvePrimitive;
  /** The image of the start of the curve. */
  private readonly start = new Float64Array(3);

  constructor(curve: CurvePrimitive, chain: CurveChainWithDistanceIndex | undefined, view: ViewXY) {
    super(curve, chain, 0, 1);
    this.view = view;
    const { x: startX, y: startY, z: startZ } = curve.startPoint();
    const moved = curve.cloneTransformed(Transform.createTranslationXYZ(-startX, -startY, -startZ));
    this.moved = moved ?? curve;
    view.project(moved ? startX : 0, moved ? startY : 0, moved ? startZ : 0, 1, this.start, 0);
    const { points, count, error } = this.getStrokes();
    let speed = 0;
    let lowX = points[1];
    let highX = lowX;
    let lowY = points[2];
    let highY = lowY;
    for (let i = 3; i < 3 * count; i += 3) {
      const x = points[i + 1];
      const y = points[i + 2];
      speed += Math.hypot(x - points[i - 2], y - points[i - 1]);
      lowX = Math.min(lowX, x);
      highX = Math.max(highX, x);
      lowY = Math.min(lowY, y);
      highY = Math.max(highY, y);
    }
    this.speed = speed;
    this.setBox(lowX - error, lowY - error, highX + error, highY + error);
  }

  evaluate(parameter: number, result: PlaceXY): PlaceXY {
    // A search that has left the curve ends here: far beyond its ends a spiral takes long to evaluate.
    if (!(parameter > -1 && parameter < 2)) {
      result.x = result.y = result.dx = result.dy = Number.NaN;
      return result;
    }
    const { origin, direction } = this.moved.fractionToPointAndDerivative(parameter, ray);
    this.view.project(origin.x, origin.y, origin.z, 0, image, 0);
    this.view.project(direction.x, direction.y, direction.z, 0, image, 3);
    const weight = this.start[2] + image[2];
    result.x = (this.start[0] + image[0]) / weight;
    result.y = (this.start[1] + image[1]) / weight;
    result.dx = (image[3] - result.x * image[5]) / weight;
    result.dy = (image[4] - result.y * image[5]) / weight;
    return result;
  }
}

// Scratch space: each call overwrites these.
const ray = Ray3d.createZero();
const image = new Float64Array(6);
