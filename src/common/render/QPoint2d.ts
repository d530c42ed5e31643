import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import type { LowAndHighXY, XAndY } from "#geometry/foundation/XYZProps.ts";
import { Quantization } from "./Quantization.ts";

/** How points in a rectangle, such as texture coordinates, become whole numbers and back; see `Quantization`. */
export class QParams2d {
  readonly origin: Point2d;
  readonly scale: Point2d;

  private constructor(origin: Point2d, scale: Point2d) {
    this.origin = origin;
    this.scale = scale;
  }

  /** A null range gives parameters that turn every point into the origin. */
  static fromRange(range: LowAndHighXY): QParams2d {
    if (Range2d.isNull(range)) return new QParams2d(new Point2d(), new Point2d());
    const { low, high } = range;
    const scale = new Point2d(Quantization.computeScale(high.x - low.x), Quantization.computeScale(high.y - low.y));
    return new QParams2d(new Point2d(low.x, low.y), scale);
  }

  static fromOriginAndScale(origin: XAndY, scale: XAndY): QParams2d {
    return new QParams2d(new Point2d(origin.x, origin.y), new Point2d(scale.x, scale.y));
  }

  unquantize(x: number, y: number): Point2d {
    const { origin, scale } = this;
    return new Point2d(Quantization.unquantize(x, origin.x, scale.x), Quantization.unquantize(y, origin.y, scale.y));
  }
}

/** A 2D point in quantized coordinates. */
export class QPoint2d {
  x = 0;
  y = 0;

  static create(point: XAndY, params: QParams2d, result?: QPoint2d): QPoint2d {
    const quantized = result ?? new QPoint2d();
    quantized.x = Quantization.quantize(point.x, params.origin.x, params.scale.x);
    quantized.y = Quantization.quantize(point.y, params.origin.y, params.scale.y);
    return quantized;
  }

  unquantize(params: QParams2d): Point2d {
    return params.unquantize(this.x, this.y);
  }
}
