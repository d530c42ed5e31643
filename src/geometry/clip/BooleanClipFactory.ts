import {
  type BooleanClipChild,
  type BooleanClipNode,
  BooleanClipNodeIntersection,
  BooleanClipNodeParity,
  BooleanClipNodeUnion,
} from "./BooleanClipNode.ts";
import { ClipPlane } from "./ClipPlane.ts";
import { ClipPrimitive } from "./ClipPrimitive.ts";
import { readProperty } from "./ClipProps.ts";
import { ClipVector } from "./ClipVector.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";
import { UnionOfConvexClipPlaneSets } from "./UnionOfConvexClipPlaneSets.ts";

/** Keyed by their names in JSON. */
const nodes = new Map<string, () => BooleanClipNode>([
  ["OR", () => new BooleanClipNodeUnion(true)],
  ["NOR", () => new BooleanClipNodeUnion(false)],
  ["XOR", () => new BooleanClipNodeParity(true)],
  ["NXOR", () => new BooleanClipNodeParity(false)],
  ["AND", () => new BooleanClipNodeIntersection(true)],
  ["NAND", () => new BooleanClipNodeIntersection(false)],
]);

/** Makes clippers of every kind from their JSON. */
export const BooleanClipFactory = {
  /** `undefined` for anything that isn't a clipper, and for a node with a child that is none. */
  parseToClipper(source: unknown): BooleanClipChild | undefined {
    if (Array.isArray(source)) return parseArray(source);
    if (isPlane(source)) return ClipPlane.fromJSON(source);
    if (isPrimitive(source)) return ClipPrimitive.fromJSON(source);
    const [name, ...others] = typeof source === "object" && source !== null ? Object.keys(source) : [];
    const createNode = others.length === 0 ? nodes.get(name) : undefined;
    const children = createNode && BooleanClipFactory.parseToClipperArray(readProperty(source, name));
    if (!children) return undefined;
    const node = createNode();
    for (const child of children) node.captureChild(child);
    return node;
  },

  /** The clippers of a list, or that of a single value. `undefined` for an empty list and when any can't be read. */
  parseToClipperArray(source: unknown): BooleanClipChild[] | undefined {
    const clippers = (Array.isArray(source) ? source : [source]).map(BooleanClipFactory.parseToClipper);
    const readable = clippers.filter((clipper) => clipper !== undefined);
    return readable.length > 0 && readable.length === clippers.length ? readable : undefined;
  },
};

/** Reads a convex set, a union or a clip vector: its members tell them apart. */
function parseArray(members: readonly unknown[]): BooleanClipChild | undefined {
  if (members.length === 0) return undefined;
  if (members.every(isPlane)) return ConvexClipPlaneSet.fromJSON(members);
  if (members.every((member) => Array.isArray(member) && member.every(isPlane))) {
    return UnionOfConvexClipPlaneSets.fromJSON(members);
  }
  const vector = members.every(isPrimitive) ? ClipVector.fromJSON(members) : undefined;
  return vector?.clips.length === members.length ? vector : undefined;
}

function isPlane(json: unknown): boolean {
  return Boolean(readProperty(json, "normal")) && Number.isFinite(readProperty(json, "dist"));
}

function isPrimitive(json: unknown): boolean {
  return Boolean(readProperty(json, "shape") ?? readProperty(json, "planes"));
}
