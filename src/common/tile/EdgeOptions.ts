import { compareBooleans, compareStrings } from "#core/collections/compare.ts";

/** Which edges the graphics of a tile bring along. */
export interface EdgeOptions {
  /** "compact" and "indexed" edges are drawn from one table for all edges, "non-indexed" ones from a list each. */
  readonly type: "non-indexed" | "indexed" | "compact";
  /** Whether edges are found in meshes that say nothing about them, with hidden ones between smooth facets. */
  readonly smooth: boolean;
}

/** False sorts before any record. */
export function compareEdgeOptions(a: EdgeOptions | boolean, b: EdgeOptions | boolean): number {
  if (typeof a === "boolean") return typeof b === "boolean" ? compareBooleans(a, b) : a ? 1 : -1;
  if (typeof b === "boolean") return 1;
  return compareStrings(a.type, b.type) || compareBooleans(a.smooth, b.smooth);
}

const tokens = new Map<string, EdgeOptions | false>([
  ["0", false],
  ["2", { type: "indexed", smooth: false }],
  ["3", { type: "non-indexed", smooth: true }],
  ["4", { type: "indexed", smooth: true }],
  ["5", { type: "compact", smooth: false }],
  ["6", { type: "compact", smooth: true }],
]);

/** What a tree id without an edge token means. */
const plainEdges: EdgeOptions = { type: "non-indexed", smooth: false };

/** The token that says in a tree id which edges its tiles have. Throws for an unknown type. */
export function edgeOptionsToString(options: EdgeOptions | false | undefined): string {
  const wanted = options ?? false;
  if (compareEdgeOptions(wanted, plainEdges) === 0) return "";
  for (const [digit, known] of tokens) if (compareEdgeOptions(known, wanted) === 0) return `E:${digit}_`;
  throw new Error("Invalid tree Id");
}

/** The options behind the digit of an edge token; false for no edges. Throws for an unknown digit. */
export function edgeOptionsFromFlag(digit: string): EdgeOptions | false {
  const options = tokens.get(digit);
  if (options === undefined) throw new Error("Invalid tree Id");
  return options;
}

/** The edges that a tree id asks for; false for none. */
export function edgeOptionsFromTreeId(treeId: string): EdgeOptions | false {
  const digit = /(?:^|[-_])E:(.)/.exec(treeId)?.[1];
  return digit === undefined ? plainEdges : edgeOptionsFromFlag(digit);
}
