/** The view is looked at in squares of so many pixels a side, at one pixel of each. */
const cellSize = 4;
/** That is another pixel in each frame: after so many frames, all have been looked at. */
const numPlaces = cellSize * cellSize;
/** With more triangles, sifting takes longer than it saves. */
const maxTriangles = 4000;
/** What is behind by less than this part of its distance may lie in the same plane. */
const planeSlack = 1e-3;
/** Triangles that another one hides are drawn if so much of them may lie in its plane: it isn't known which of them is seen. */
const minInPlane = 1 / 16;
/** For each triangle the number of its corners in front of the viewer, up to four of these, and how its depth changes. */
const stride = 12;

/**
 * Finds out which triangles stand behind others. Where software draws, it works out the colours of hidden pixels too, and in a
 * street, most pixels of walls are hidden. Strips of a wall that are narrower than a few pixels may be missed for some frames:
 * this is for views that move.
 */
export class WallSieve {
  /** For each mesh the frames that its triangles were last seen in. Meshes are known by their corners. */
  private readonly lastFrames = new WeakMap<Float32Array, Int32Array>();
  /** Those of this frame's meshes, whose triangles are numbered one after the other. */
  private readonly sifted: Int32Array[] = [];
  private readonly triangles = new Float64Array(stride * maxTriangles);
  private numTriangles = 0;
  private numColumns = 0;
  private numRows = 0;
  /** How near the nearest triangle is in each cell. */
  private depths = new Float32Array();
  private frame = 0;
  /** Which place of each cell is looked at, in parts of the cell. */
  private placeX = 0;
  private placeY = 0;

  /** Begins a frame. Its size is in pixels. */
  begin(width: number, height: number): void {
    this.numColumns = Math.ceil(width / cellSize);
    this.numRows = Math.ceil(height / cellSize);
    const numCells = this.numColumns * this.numRows;
    if (this.depths.length !== numCells) this.depths = new Float32Array(numCells);
    this.depths.fill(-1);
    this.sifted.length = 0;
    this.numTriangles = 0;
    this.frame++;
    // Neighbours don't follow each other.
    const place = (7 * this.frame) % numPlaces;
    this.placeX = ((place % cellSize) + 0.5) / cellSize;
    this.placeY = (Math.floor(place / cellSize) + 0.5) / cellSize;
  }

  /**
   * Adds a mesh that nothing is seen through.
   * @param corners nine numbers for each triangle
   * @param toClip from the mesh to clip space, column after column. Near things have greater depths.
   */
  add(corners: Float32Array, toClip: Float32Array): void {
    let frames = this.lastFrames.get(corners);
    if (!frames) {
      frames = new Int32Array(corners.length / 9).fill(-numPlaces);
      this.lastFrames.set(corners, frames);
    }
    this.sifted.push(frames);
    const first = this.numTriangles;
    this.numTriangles += frames.length;
    if (this.numTriangles > maxTriangles) return;
    for (let i = 0; i < frames.length; i++) {
      this.addTriangle(corners, 9 * i, toClip, stride * (first + i));
      this.scan(stride * (first + i), false);
    }
  }

  /** Ends a frame, after which `findSeen` tells what was seen in it. Returns false if there was too much to sift. */
  finish(): boolean {
    if (this.numTriangles > maxTriangles) return false;
    let at = 0;
    for (const frames of this.sifted)
      for (let i = 0; i < frames.length; i++, at += stride) if (this.scan(at, true)) frames[i] = this.frame;
    return true;
  }

  /** Returns which indices of a mesh to draw: pairs of a first one and the one after the last. */
  findSeen(corners: Float32Array): number[] {
    const stretches: number[] = [];
    const frames = this.lastFrames.get(corners) ?? [];
    for (let i = 0; i < frames.length; i++) {
      if (frames[i] <= this.frame - numPlaces) continue;
      if (stretches.at(-1) === 3 * i) stretches[stretches.length - 1] += 3;
      else stretches.push(3 * i, 3 * i + 3);
    }
    return stretches;
  }

  /** Finds out where the triangle at `at` is in the view, and writes that to `to`: no corners if it is beside it. */
  private addTriangle(corners: Float32Array, at: number, m: Float32Array, to: number): void {
    const { triangles, numColumns, numRows } = this;
    triangles[to] = 0;
    const ax = m[0] * corners[at] + m[4] * corners[at + 1] + m[8] * corners[at + 2] + m[12];
    const ay = m[1] * corners[at] + m[5] * corners[at + 1] + m[9] * corners[at + 2] + m[13];
    const az = m[2] * corners[at] + m[6] * corners[at + 1] + m[10] * corners[at + 2] + m[14];
    const aw = m[3] * corners[at] + m[7] * corners[at + 1] + m[11] * corners[at + 2] + m[15];
    const bx = m[0] * corners[at + 3] + m[4] * corners[at + 4] + m[8] * corners[at + 5] + m[12];
    const by = m[1] * corners[at + 3] + m[5] * corners[at + 4] + m[9] * corners[at + 5] + m[13];
    const bz = m[2] * corners[at + 3] + m[6] * corners[at + 4] + m[10] * corners[at + 5] + m[14];
    const bw = m[3] * corners[at + 3] + m[7] * corners[at + 4] + m[11] * corners[at + 5] + m[15];
    const cx = m[0] * corners[at + 6] + m[4] * corners[at + 7] + m[8] * corners[at + 8] + m[12];
    const cy = m[1] * corners[at + 6] + m[5] * corners[at + 7] + m[9] * corners[at + 8] + m[13];
    const cz = m[2] * corners[at + 6] + m[6] * corners[at + 7] + m[10] * corners[at + 8] + m[14];
    const cw = m[3] * corners[at + 6] + m[7] * corners[at + 7] + m[11] * corners[at + 8] + m[15];
    const isBeside =
      (ax > aw && bx > bw && cx > cw) ||
      (ax < -aw && bx < -bw && cx < -cw) ||
      (ay > aw && by > bw && cy > cw) ||
      (ay < -aw && by < -bw && cy < -cw);
    if (isBeside) return;
    // The depth is a plane over the view: z = p x + q y + r w at each corner.
    const u = by * cw - cy * bw;
    const v = cy * aw - ay * cw;
    const w = ay * bw - by * aw;
    const determinant = ax * u + bx * v + cx * w;
    if (determinant === 0) return;
    const p = (az * u + bz * v + cz * w) / determinant;
    const q = (az * (cx * bw - bx * cw) + bz * (ax * cw - cx * aw) + cz * (bx * aw - ax * bw)) / determinant;
    const r = (az * (bx * cy - cx * by) + bz * (cx * ay - ax * cy) + cz * (ax * by - bx * ay)) / determinant;
    const perColumn = (2 * p) / numColumns;
    const perRow = (2 * q) / numRows;
    triangles[to + 9] = r - p - q + perColumn * this.placeX + perRow * this.placeY;
    triangles[to + 10] = perColumn;
    triangles[to + 11] = perRow;
    this.addSide(to, ax, ay, az, aw, bx, by, bz, bw);
    this.addSide(to, bx, by, bz, bw, cx, cy, cz, cw);
    this.addSide(to, cx, cy, cz, cw, ax, ay, az, aw);
  }

  /** Adds the part of a side that is in front of the viewer, without the corner at its end. */
  private addSide(
    to: number,
    ax: number,
    ay: number,
    az: number,
    aw: number,
    bx: number,
    by: number,
    bz: number,
    bw: number,
  ): void {
    const a = aw - az;
    const b = bw - bz;
    if (a >= 0) this.addCorner(to, ax / aw, ay / aw);
    if (a >= 0 === b >= 0) return;
    const part = a / (a - b);
    const w = aw + part * (bw - aw);
    this.addCorner(to, (ax + part * (bx - ax)) / w, (ay + part * (by - ay)) / w);
  }

  private addCorner(to: number, x: number, y: number): void {
    const { triangles } = this;
    const corner = to + 1 + 2 * triangles[to]++;
    triangles[corner] = ((x + 1) / 2) * this.numColumns - this.placeX;
    triangles[corner + 1] = ((y + 1) / 2) * this.numRows - this.placeY;
  }

  /**
   * Goes through the cells whose place lies within a triangle. Either adds its depths or, once all are there, returns whether it
   * has to be drawn. So have triangles that are too small to have such a cell.
   */
  private scan(at: number, isComplete: boolean): boolean {
    const { triangles, depths, numColumns, numRows } = this;
    if (triangles[at] === 0) return false;
    const first = at + 1;
    const end = first + 2 * triangles[at];
    const perColumn = triangles[at + 10];
    let low = Infinity;
    let high = -Infinity;
    for (let i = first + 1; i < end; i += 2) {
      if (triangles[i] < low) low = triangles[i];
      if (triangles[i] > high) high = triangles[i];
    }
    const lastRow = Math.min(Math.floor(high), numRows - 1);
    let numCells = 0;
    let numInPlane = 0;
    for (let row = Math.max(Math.ceil(low), 0); row <= lastRow; row++) {
      let left = Infinity;
      let right = -Infinity;
      for (let i = first, j = end - 2; i < end; j = i, i += 2) {
        const from = triangles[j + 1];
        const to = triangles[i + 1];
        if (from < row === to < row) continue;
        const x = triangles[j] + ((row - from) / (to - from)) * (triangles[i] - triangles[j]);
        if (x < left) left = x;
        if (x > right) right = x;
      }
      const column = Math.max(Math.ceil(left), 0);
      const lastCell = row * numColumns + Math.min(Math.floor(right), numColumns - 1);
      let cell = row * numColumns + column;
      let depth = triangles[at + 9] + triangles[at + 11] * row + perColumn * column;
      if (!isComplete) {
        for (; cell <= lastCell; cell++, depth += perColumn) if (depth > depths[cell]) depths[cell] = depth;
        continue;
      }
      if (cell <= lastCell) numCells += lastCell - cell + 1;
      for (; cell <= lastCell; cell++, depth += perColumn) {
        if (Math.fround(depth) >= depths[cell]) return true;
        if (depth > depths[cell] * (1 - planeSlack)) numInPlane++;
      }
    }
    return numInPlane >= minInPlane * numCells;
  }
}
