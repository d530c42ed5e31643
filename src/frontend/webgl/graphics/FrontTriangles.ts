import { facingError, facingVectors } from "#common/render/table/facings.ts";
import type { TriangleCells } from "#common/render/table/sortTriangles.ts";
import { isOutOfView } from "./findVisibleTriangles.ts";

/** What is sent of a mesh; reused by all. */
let narrow = new Uint16Array();
let wide = new Uint32Array();

/**
 * The triangles of closed bodies. Where software draws, it takes long to pass over those that turn their backs: so each frame
 * sends the others alone.
 */
export class FrontTriangles {
  /** The corners of all triangles, three each. */
  readonly indices: Uint16Array | Uint32Array;
  private readonly cells: Required<TriangleCells>;
  /** Whether the buffer has only some of them. */
  private isPartial = false;

  constructor(indices: Uint16Array | Uint32Array, cells: Required<TriangleCells>) {
    this.indices = indices;
    this.cells = cells;
  }

  /**
   * Fills the index buffer that is bound with the triangles that a view may show, and returns the number of their indices.
   * @param toClip from the mesh to clip space, column after column
   */
  sendSeen(gl: WebGL2RenderingContext, toClip: Float32Array): number {
    const { length } = this.indices;
    const isWide = this.indices instanceof Uint32Array;
    if (isWide && wide.length < length) wide = new Uint32Array(length);
    if (!isWide && narrow.length < length) narrow = new Uint16Array(length);
    const seen = isWide ? wide : narrow;
    const count = takeFronts(this.cells, this.indices, toClip, seen);
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, seen, gl.STREAM_DRAW, 0, count);
    this.isPartial = true;
    return count;
  }

  /** Fills the index buffer that is bound with all triangles, unless it has them. */
  sendAll(gl: WebGL2RenderingContext): void {
    if (this.isPartial) gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, this.indices, gl.STATIC_DRAW);
    this.isPartial = false;
  }
}

/**
 * Copies the triangles that may show their fronts in a view, and few others.
 * @param result has room for all indices
 * @returns how many indices were copied
 */
export function takeFronts(
  { starts, boxes, facings }: Required<TriangleCells>,
  indices: Uint16Array | Uint32Array,
  toClip: Float32Array,
  result: Uint16Array | Uint32Array,
): number {
  const [eyeX, eyeY, eyeZ, eyeW] = findEye(toClip);
  let to = 0;
  for (let cell = 0; cell + 1 < starts.length; cell++) {
    const end = starts[cell + 1];
    const box = 6 * cell;
    if (starts[cell] === end || isOutOfView(boxes, box, toClip)) continue;
    // From the middle of the cell towards the eye.
    const x = eyeX + (eyeW * (boxes[box] + boxes[box + 3])) / 2;
    const y = eyeY + (eyeW * (boxes[box + 1] + boxes[box + 4])) / 2;
    const z = eyeZ + (eyeW * (boxes[box + 2] + boxes[box + 5])) / 2;
    const width = boxes[box + 3] - boxes[box];
    const depth = boxes[box + 4] - boxes[box + 1];
    const height = boxes[box + 5] - boxes[box + 2];
    // How much the same may differ elsewhere in the cell.
    const reach = (Math.abs(eyeW) * Math.sqrt(width * width + depth * depth + height * height)) / 2;
    const least = -reach - facingError * Math.sqrt(x * x + y * y + z * z);
    for (let i = starts[cell], from = 3 * i; i < end; i++, from += 3) {
      const facing = 3 * facings[i];
      result[to] = indices[from];
      result[to + 1] = indices[from + 1];
      result[to + 2] = indices[from + 2];
      if (x * facingVectors[facing] + y * facingVectors[facing + 1] + z * facingVectors[facing + 2] > least) to += 3;
    }
  }
  return to;
}

/**
 * Returns the point that isn't projected anywhere, in homogeneous coordinates: a triangle with the normal n at p shows its
 * front if n · (eye.xyz + eye.w p) > 0, in perspective and in parallel views.
 */
function findEye(m: Float32Array): readonly [x: number, y: number, z: number, w: number] {
  const minor = (a: number, b: number, c: number) =>
    m[a] * (m[b + 1] * m[c + 3] - m[c + 1] * m[b + 3]) -
    m[b] * (m[a + 1] * m[c + 3] - m[c + 1] * m[a + 3]) +
    m[c] * (m[a + 1] * m[b + 3] - m[b + 1] * m[a + 3]);
  return [minor(4, 8, 12), -minor(0, 8, 12), minor(0, 4, 12), minor(0, 4, 8)];
}
