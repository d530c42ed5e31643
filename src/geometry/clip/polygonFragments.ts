import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { GrowableXYZArrayCache } from "#geometry/arrays/GrowableXYZArrayCache.ts";
import type { PolygonClipper } from "./PolygonClipper.ts";

/** What becomes of the fragments that a step of a clip sequence has made. */
export const ClipStepAction = {
  /** The fragments belong to the inside. */
  acceptIn: 1,
  /** The fragments belong to the outside. */
  acceptOut: 2,
  /** The next clipper splits them further. */
  passToNextStep: 3,
} as const;
export type ClipStepAction = (typeof ClipStepAction)[keyof typeof ClipStepAction];

/** Appends a fragment to a list. One with fewer points than the minimum goes back to the cache instead. */
export function captureOrDrop(
  fragment: GrowableXYZArray,
  minLength: number,
  destination: GrowableXYZArray[],
  arrayCache: GrowableXYZArrayCache,
): void {
  if (fragment.length >= minLength) destination.push(fragment);
  else arrayCache.dropToCache(fragment);
}

/** Moves all fragments to the list that the action names, or back to the cache when there is none. */
export function distributeFragments(
  action: ClipStepAction,
  fragments: GrowableXYZArray[],
  acceptedIn: GrowableXYZArray[] | undefined,
  acceptedOut: GrowableXYZArray[] | undefined,
  passToNextStep: GrowableXYZArray[] | undefined,
  arrayCache: GrowableXYZArrayCache,
): void {
  const destination =
    action === ClipStepAction.acceptIn
      ? acceptedIn
      : action === ClipStepAction.acceptOut
        ? acceptedOut
        : action === ClipStepAction.passToNextStep
          ? passToNextStep
          : undefined;
  if (!destination) {
    arrayCache.dropAllToCache(fragments);
    return;
  }
  for (const fragment of fragments) destination.push(fragment);
  fragments.length = 0;
}

/**
 * Splits a convex polygon by one clipper after the other.
 * @param inAction for what is inside a clipper
 * @param outAction for what is outside a clipper
 * @param finalAction for what was passed on by the last clipper
 */
export function doPolygonClipSequence(
  xyz: GrowableXYZArray,
  clippers: readonly PolygonClipper[],
  acceptedIn: GrowableXYZArray[] | undefined,
  acceptedOut: GrowableXYZArray[] | undefined,
  finalCandidates: GrowableXYZArray[] | undefined,
  inAction: ClipStepAction,
  outAction: ClipStepAction,
  finalAction: ClipStepAction,
  arrayCache: GrowableXYZArrayCache,
): void {
  let pending = [arrayCache.grabAndFill(xyz)];
  let next: GrowableXYZArray[] = [];
  const inside: GrowableXYZArray[] = [];
  const outside: GrowableXYZArray[] = [];
  for (const clipper of clippers) {
    for (const fragment of pending) {
      clipper.appendPolygonClip(fragment, inside, outside, arrayCache);
      distributeFragments(inAction, inside, acceptedIn, acceptedOut, next, arrayCache);
      distributeFragments(outAction, outside, acceptedIn, acceptedOut, next, arrayCache);
    }
    arrayCache.dropAllToCache(pending);
    [pending, next] = [next, pending];
  }
  distributeFragments(finalAction, pending, acceptedIn, acceptedOut, finalCandidates, arrayCache);
}

/** Splits a convex polygon into the parts inside an odd number of clippers, and the others. */
export function doPolygonClipParitySequence(
  xyz: GrowableXYZArray,
  clippers: readonly PolygonClipper[],
  acceptedIn: GrowableXYZArray[],
  acceptedOut: GrowableXYZArray[],
  arrayCache: GrowableXYZArrayCache,
): void {
  let odd: GrowableXYZArray[] = [];
  let even = [arrayCache.grabAndFill(xyz)];
  for (const clipper of clippers) {
    const nextOdd: GrowableXYZArray[] = [];
    const nextEven: GrowableXYZArray[] = [];
    for (const fragment of even) clipper.appendPolygonClip(fragment, nextOdd, nextEven, arrayCache);
    for (const fragment of odd) clipper.appendPolygonClip(fragment, nextEven, nextOdd, arrayCache);
    arrayCache.dropAllToCache(even);
    arrayCache.dropAllToCache(odd);
    [odd, even] = [nextOdd, nextEven];
  }
  acceptedIn.push(...odd);
  acceptedOut.push(...even);
}
