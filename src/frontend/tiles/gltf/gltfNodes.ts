import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import {
  type GltfDictionary,
  type GltfId,
  type GltfMesh,
  GltfMeshMode,
  type GltfMeshPrimitive,
  type GltfNode,
  getGltfObject,
} from "./gltfSchema.ts";

/** Visits nodes depth first, each before its children. Throws if a node is met twice. */
export function* traverseGltfNodes(
  ids: Iterable<GltfId>,
  nodes: GltfDictionary<GltfNode> | undefined,
  visited = new Set<GltfId>(),
): Iterable<GltfNode> {
  for (const id of ids) {
    if (visited.has(id)) throw new Error("Cycle detected while traversing glTF nodes");
    visited.add(id);
    const node = getGltfObject(nodes, id);
    if (!node) continue;
    yield node;
    if (node.children) yield* traverseGltfNodes(node.children, nodes, visited);
  }
}

/** Composes a transform that scales first, then rotates, then moves. What is missing does nothing. */
export function trsMatrix(
  translation: readonly number[] | undefined,
  rotation: readonly number[] | undefined,
  scale: readonly number[] | undefined,
): Transform {
  const matrix = rotation
    ? // The geometry library has the quaternions of the opposite rotations.
      Matrix3d.createFromQuaternion(Point4d.create(...rotation)).transpose()
    : Matrix3d.createIdentity();
  if (scale) matrix.scaleColumnsInPlace(scale[0], scale[1], scale[2]);
  const [x, y, z] = translation ?? [0, 0, 0];
  return Transform.createOriginAndMatrix(Point3d.create(x, y, z), matrix);
}

/** Returns the transform of a node within its parent; `undefined` if it has none. */
function getNodeTransform({ matrix: m, translation, rotation, scale }: GltfNode): Transform | undefined {
  if (m?.length === 16) {
    return Transform.createRowValues(
      ...[m[0], m[4], m[8], m[12]],
      ...[m[1], m[5], m[9], m[13]],
      m[2],
      m[6],
      m[10],
      m[14],
    );
  }
  return translation || rotation || scale ? trsMatrix(translation, rotation, scale) : undefined;
}

/** The transforms of the nodes from the root to the current one, each combined with those before it. */
export class TransformStack {
  private readonly stack: (Transform | undefined)[] = [];

  constructor(tileTransform?: Transform) {
    if (tileTransform) this.stack.push(tileTransform);
  }

  get isEmpty(): boolean {
    return this.stack.length === 0;
  }

  /** From the current node to the tile; `undefined` for the identity. */
  get transform(): Transform | undefined {
    return this.stack.at(-1);
  }

  push(node: GltfNode): void {
    const own = getNodeTransform(node);
    const top = this.transform;
    this.stack.push(top && own ? top.multiplyTransformTransform(own) : (top ?? own));
  }

  pop(): void {
    this.stack.pop();
  }
}

/** Returns the primitives of a mesh, merged as its groups say. Groups that break a rule are ignored, all of them. */
export function getMeshPrimitives(mesh: GltfMesh | undefined): readonly GltfMeshPrimitive[] {
  const primitives = mesh?.primitives ?? [];
  const groups = mesh?.extensions?.EXT_mesh_primitive_restart?.primitiveGroups;
  if (primitives.length === 0 || !groups) return primitives;
  const merged: (GltfMeshPrimitive | undefined)[] = [...primitives];
  for (const group of groups) {
    const first = merged[group.primitives[0]];
    if (!first || !restartableModes.has(first.mode)) return primitives;
    for (const index of group.primitives) {
      const primitive = merged[index];
      if (primitive?.indices === undefined || primitive.mode !== first.mode) return primitives;
      merged[index] = undefined;
    }
    merged[group.primitives[0]] = { ...first, indices: group.indices };
  }
  // A merged primitive named by a second group would have passed above.
  const named = groups.flatMap((group) => group.primitives);
  return new Set(named).size === named.length ? merged.filter((primitive) => primitive !== undefined) : primitives;
}

const restartableModes = new Set<number | undefined>([
  GltfMeshMode.TriangleFan,
  GltfMeshMode.TriangleStrip,
  GltfMeshMode.LineStrip,
  GltfMeshMode.LineLoop,
]);

/** Writes the transform of an instance: each row of the matrix followed by a coordinate of the origin. */
export function setTransform(
  transforms: Float32Array,
  index: number,
  { coffs }: Matrix3d,
  origin: { readonly x: number; readonly y: number; readonly z: number },
): void {
  const at = index * 12;
  transforms.set([coffs[0], coffs[1], coffs[2], origin.x], at);
  transforms.set([coffs[3], coffs[4], coffs[5], origin.y], at + 4);
  transforms.set([coffs[6], coffs[7], coffs[8], origin.z], at + 8);
}
