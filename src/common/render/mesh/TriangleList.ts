/** A triangle of a mesh by the indices of its vertices. Edge i goes from corner i to the next one. */
export class Triangle {
  readonly indices: Uint32Array = new Uint32Array(3);
  readonly visible: [boolean, boolean, boolean] = [true, true, true];
  singleSided: boolean;

  constructor(singleSided = true) {
    this.singleSided = singleSided;
  }

  /** Whether two corners are the same vertex. */
  get isDegenerate(): boolean {
    const [a, b, c] = this.indices;
    return a === b || a === c || b === c;
  }

  setIndices(a: number, b: number, c: number): void {
    this.indices[0] = a;
    this.indices[1] = b;
    this.indices[2] = c;
  }

  setEdgeVisibility(a: boolean, b: boolean, c: boolean): void {
    this.visible[0] = a;
    this.visible[1] = b;
    this.visible[2] = c;
  }

  isEdgeVisible(index: number): boolean {
    return this.visible[index];
  }
}

/** The triangles of a mesh. */
export class TriangleList {
  /** Three for each triangle. */
  readonly indices: number[] = [];
  /** For each triangle 1 if it is single-sided, plus 2, 4 and 8 for its visible edges. */
  readonly flags: number[] = [];

  get length(): number {
    return this.flags.length;
  }

  get isEmpty(): boolean {
    return this.flags.length === 0;
  }

  addTriangle({ indices, visible, singleSided }: Triangle): void {
    this.indices.push(indices[0], indices[1], indices[2]);
    this.flags.push((singleSided ? 1 : 0) | (visible[0] ? 2 : 0) | (visible[1] ? 4 : 0) | (visible[2] ? 8 : 0));
  }

  /** Adds triangles of three indices each, all with the same flags. */
  addFromTypedArray(indices: ArrayLike<number>, flags = 0): void {
    for (let i = 0; i + 2 < indices.length; i += 3) {
      this.indices.push(indices[i], indices[i + 1], indices[i + 2]);
      this.flags.push(flags);
    }
  }

  /** Fills `result` with a triangle; leaves it as it is if there is none of this index. */
  getTriangle(index: number, result: Triangle = new Triangle()): Triangle {
    if (!(index >= 0 && index < this.length)) return result;
    const at = index * 3;
    const flags = this.flags[index];
    result.setIndices(this.indices[at], this.indices[at + 1], this.indices[at + 2]);
    result.setEdgeVisibility((flags & 2) !== 0, (flags & 4) !== 0, (flags & 8) !== 0);
    result.singleSided = (flags & 1) !== 0;
    return result;
  }
}
