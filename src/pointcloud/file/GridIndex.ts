/** The place of a block or a tile among those of its level. */
export class GridIndex {
  x: number;
  y: number;
  z: number;

  constructor(x = 0, y = 0, z = 0) {
    this.x = x;
    this.y = y;
    this.z = z;
  }

  /** Writes the place of what encloses this in the next, coarser level, whose cells are twice as large. */
  getNextLevelIndex(result: GridIndex): void {
    result.x = Math.floor(this.x / 2);
    result.y = Math.floor(this.y / 2);
    result.z = Math.floor(this.z / 2);
  }

  same({ x, y, z }: GridIndex): boolean {
    return this.x === x && this.y === y && this.z === z;
  }

  toString(): string {
    return `${this.x}/${this.y}/${this.z}`;
  }
}

/** Cubes of one size, from a corner of the cloud on. */
export interface Grid {
  /** How long the sides of a cube are. */
  readonly cellSize: number;
  /** How many cubes there are along each axis. */
  readonly size: GridIndex;
}
