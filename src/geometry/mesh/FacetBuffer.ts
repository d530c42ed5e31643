/** The corners of facets that are about to get into a mesh, in arrays that are used again and again. */
export class FacetBuffer {
  facetCount = 0;
  cornerCount = 0;
  /** For each facet, the place after its last corner. */
  facetEnds: Int32Array = new Int32Array(256);
  pointIndex: Int32Array = new Int32Array(1024);
  normalIndex: Int32Array = new Int32Array(1024);
  paramIndex: Int32Array = new Int32Array(1024);
  edgeVisible: Uint8Array = new Uint8Array(1024);

  clear(): void {
    this.facetCount = 0;
    this.cornerCount = 0;
  }

  /** Adds a corner to the facet that `endFacet` will end. Indices that the mesh has no use for don't matter. */
  addCorner(point: number, isEdgeVisible: boolean, normal: number = 0, param: number = 0): void {
    const corner = this.cornerCount;
    if (corner === this.pointIndex.length) this.growCorners();
    this.pointIndex[corner] = point;
    this.normalIndex[corner] = normal;
    this.paramIndex[corner] = param;
    this.edgeVisible[corner] = isEdgeVisible ? 1 : 0;
    this.cornerCount = corner + 1;
  }

  endFacet(): void {
    if (this.facetCount === this.facetEnds.length) this.facetEnds = grow(this.facetEnds);
    this.facetEnds[this.facetCount++] = this.cornerCount;
  }

  private growCorners(): void {
    this.pointIndex = grow(this.pointIndex);
    this.normalIndex = grow(this.normalIndex);
    this.paramIndex = grow(this.paramIndex);
    const edgeVisible = new Uint8Array(2 * this.edgeVisible.length);
    edgeVisible.set(this.edgeVisible);
    this.edgeVisible = edgeVisible;
  }
}

function grow(numbers: Int32Array): Int32Array {
  const larger = new Int32Array(2 * numbers.length);
  larger.set(numbers);
  return larger;
}
