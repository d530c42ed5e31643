import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { PointStreamXYZHandlerBase } from "./PointStreamXYZHandlerBase.ts";

/** Collects the range of all points, transformed first if asked. */
export class PointStreamRangeCollector extends PointStreamXYZHandlerBase {
  private range: Range3d | undefined;
  private readonly transform: Transform | undefined;

  /** @param range is extended, with what it holds */
  constructor(transform?: Transform, range?: Range3d) {
    super();
    this.transform = transform;
    this.range = range;
  }

  override handleXYZ(x: number, y: number, z: number): void {
    this.range ??= Range3d.createNull();
    if (this.transform) this.range.extendTransformedXYZ(this.transform, x, y, z);
    else this.range.extendXYZ(x, y, z);
  }

  /** Hands the range over and forgets it. */
  claimResult(): Range3d {
    const range = this.range ?? Range3d.createNull();
    this.range = undefined;
    return range;
  }
}
