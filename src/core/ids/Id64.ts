import { CompactIdSet } from "./CompactIdSet.ts";
import {
  fromLocalAndBriefcaseIds,
  fromString,
  fromUint32Pair,
  getLowerUint32,
  getUpperUint32,
  type Id64String,
  invalidId64,
  isId64,
  isTransientId,
  isValidId64,
} from "./id64Text.ts";
import { Uint32Map } from "./Uint32Map.ts";
import { Uint32Set } from "./Uint32Set.ts";

export type { Id64String } from "./id64Text.ts";
export type Id64Set = Set<Id64String>;
export type Id64Array = Id64String[];

/** One id, or several: what functions take that work on "these ids". */
export type Id64Arg = Id64String | ReadonlySet<Id64String> | readonly Id64String[];

/** The two unsigned 32-bit words of an id. */
export interface Uint32Pair {
  readonly lower: number;
  readonly upper: number;
}

/**
 * The ids of everything that a model stores. An id is a 64-bit number, a 24-bit briefcase id above a 40-bit local id,
 * and travels as text: "0x1c", or "0" for no thing at all. What can't be read as an id becomes "0"; nothing here throws.
 */
export const Id64 = {
  invalid: invalidId64,
  isId64,
  isValidId64,
  isValid: (id: Id64String | undefined): boolean => typeof id === "string" && isValidId64(id),
  isInvalid: (id: Id64String): boolean => id === invalidId64,
  /** For a well-formed id; `isTransientId64` is for any text. */
  isTransient: isTransientId,
  isTransientId64: (text: string): boolean => isTransientId(text) && isId64(text),

  fromString,
  fromJSON: fromString,
  fromLocalAndBriefcaseIds,
  fromUint32Pair,
  fromUint32PairObject: (pair: Uint32Pair): Id64String => fromUint32Pair(pair.lower, pair.upper),
  isValidUint32Pair: (lower: number, upper: number): boolean => (lower | (upper & 0xff)) !== 0,

  getLocalId: (id: Id64String): number => getLowerUint32(id) + (getUpperUint32(id) & 0xff) * 2 ** 32,
  getLowerUint32,
  getUpperUint32,
  getUint32Pair: (id: Id64String): Uint32Pair => ({ lower: getLowerUint32(id), upper: getUpperUint32(id) }),

  toIdSet,
  iterable: (ids: Id64Arg): Iterable<Id64String> => (typeof ids === "string" ? [ids] : ids),
  sizeOf,
  has,

  Uint32Set,
  Uint32Map,
} as const;

/** The ids as a set: a set that is given comes back itself, unless a copy is wanted. */
function toIdSet(ids: Id64Arg, makeCopy = false): Id64Set {
  if (ids instanceof Set) return makeCopy ? CompactIdSet.copy(ids) : ids;
  if (typeof ids === "string") return new Set([ids]);
  return new Set(Array.isArray(ids) ? ids.filter((id) => typeof id === "string") : []);
}

function sizeOf(ids: Id64Arg): number {
  if (typeof ids === "string") return 1;
  return "size" in ids ? ids.size : ids.length;
}

function has(ids: Id64Arg, id: Id64String): boolean {
  if (typeof ids === "string") return ids === id;
  return "size" in ids ? ids.has(id) : ids.includes(id);
}
