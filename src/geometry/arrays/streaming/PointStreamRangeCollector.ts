import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { PointStreamXYZHandlerBase } from "./PointStreamXYZHandlerBase.ts";

/** Collects the range of all points, transformed first if asked. */
export class PointStreamRangeCollector extends PointStreamXYZHandlerBase {
  private _range: Range3d | undefined;
  private readonly _transform: Transform | undefined;

  /** @param range is extended, with what it holds */
  constructor(transform?: Transform, range?: Range3d) {
    super();
    this._transform = transform;
    this._range = range;
  }

  override handleXYZ(x: number, y: number, z: number): void {
    this._range ??= Range3d.createNull();
    if (this._transform) this._range.extendTransformedXYZ(this._transform, x, y, z);
    else this._range.extendXYZ(x, y, z);
  }

  /** Hands the range over and forgets it. */
  claimResult(): Range3d {
    const range = this._range ?? Range3d.createNull();
    this._range = undefined;
    return range;
  }
}
