import type { IndexedPoints } from "./Range3d.ts";
import type { XAndY } from "./XYZProps.ts";

/**
 * Points as callers happen to hold them: a single one, numbers [x, y] or [x, y, z], an indexed collection, a packed
 * run of x, y, z, and arrays of all these in any nesting. A missing z is 0.
 */
export type MultiLineStringDataVariant =
  XAndY | readonly number[] | IndexedPoints | Float64Array | readonly MultiLineStringDataVariant[];
