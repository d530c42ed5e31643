import { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import type { LoopData } from "#geometry/topology/loopsFromCoordinates.ts";

/** The points of a loop, or of several in arrays of any depth. */
export type LoopSet = LoopData | readonly LoopSet[];

/** All loops of a set. */
export function listLoops(loops: LoopSet): LoopData[] {
  return isLoop(loops) ? [loops] : loops.flatMap(listLoops);
}

function isLoop(loops: LoopSet): loops is LoopData {
  if (loops instanceof IndexedXYZCollection) return true;
  const [first] = loops;
  if (first === undefined) return false;
  return Array.isArray(first) ? typeof first[0] === "number" : !(first instanceof IndexedXYZCollection);
}
