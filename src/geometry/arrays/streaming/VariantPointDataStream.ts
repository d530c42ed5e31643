import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import type { PointStreamXYZHandlerBase } from "./PointStreamXYZHandlerBase.ts";

/** Walks points of any nesting. */
export const VariantPointDataStream = {
  /**
   * Hands all points to the handler, in order. Every array is a chain, and so is every packed run; a point that doesn't
   * lie among other points makes a chain of its own.
   */
  streamXYZ(data: MultiLineStringDataVariant, handler: PointStreamXYZHandlerBase): void {
    const isLeaf = !isList(data) || data.every(isPoint);
    handler.startChain(data, isLeaf);
    if (isLeaf) streamPoints(data, handler);
    else for (const item of data) VariantPointDataStream.streamXYZ(item, handler);
    handler.endChain(data, isLeaf);
  },
};

function streamPoints(data: MultiLineStringDataVariant, handler: PointStreamXYZHandlerBase): void {
  const points = "getXAtUncheckedPointIndex" in data ? data : GrowableXYZArray.create(data);
  for (let i = 0; i < points.length; i++) {
    handler.handleXYZ(
      points.getXAtUncheckedPointIndex(i),
      points.getYAtUncheckedPointIndex(i),
      points.getZAtUncheckedPointIndex(i),
    );
  }
}

/** Whether this is an array of points or of further arrays, not of numbers. */
function isList(data: MultiLineStringDataVariant): data is readonly MultiLineStringDataVariant[] {
  return Array.isArray(data) && typeof data[0] !== "number";
}

function isPoint(data: MultiLineStringDataVariant): boolean {
  return "x" in data || (Array.isArray(data) && typeof data[0] === "number");
}
