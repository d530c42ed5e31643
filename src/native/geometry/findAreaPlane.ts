/*
 * Derives the frame of a region from its first loop alone, however deeply that is nested.
 */
import { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import { type AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { FrameBuilder } from "#geometry/frames/FrameBuilder.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

/** The plane of an area. Its outer loop runs counterclockwise there. */
export function findAreaPlane(region: CurveCollection): Transform | undefined {
  let outer: AnyCurve | undefined = region;
  // Stops at a chain, though it has children too: its first curve may be straight and span no
  // plane.
  while (outer instanceof CurveCollection && !(outer instanceof CurveChain)) outer = outer.getChild(0);
  return outer && FrameBuilder.createRightHandedFrame(undefined, outer);
}
