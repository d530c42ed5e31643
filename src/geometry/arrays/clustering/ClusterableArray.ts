import type { GrowableXYArray } from "#geometry/arrays/GrowableXYArray.ts";
import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { GrowableBlockedArray } from "./GrowableBlockedArray.ts";
import { PackedNumbersWithIndex, PackedPoint2dsWithIndex, PackedPointsWithIndex } from "./PackedPointsWithIndex.ts";
import { sortNearly } from "./sortNearly.ts";

/**
 * Finds out which of many points are the same within a tolerance. Each block holds a sort key at 0, then the coordinates
 * of a point, then any extra values that go with it.
 *
 * Clusters are given as one list of block indices in which `clusterTerminator` follows the last block of each cluster.
 */
export class ClusterableArray extends GrowableBlockedArray {
  static readonly clusterTerminator: number = 0xffffffff;
  /**
   * Each component of the direction along which blocks are sorted is this times the one before. No power of it is a
   * fraction, so that no two points of a regular grid come to lie at the same place.
   */
  private static readonly vectorFactor: number = Math.PI / 4;

  private readonly numCoordinatePerPoint: number;

  constructor(numCoordinatePerPoint: number, numExtraDataPerPoint: number, initialBlockCapacity?: number) {
    super(1 + numCoordinatePerPoint + numExtraDataPerPoint, initialBlockCapacity);
    this.numCoordinatePerPoint = numCoordinatePerPoint;
  }

  static isClusterTerminator(value: number): boolean {
    return value === ClusterableArray.clusterTerminator;
  }

  // Blocks

  /** Appends a block with these coordinates and extra values, in that order. */
  addDirect(x0: number, x1?: number, x2?: number, x3?: number, x4?: number): void {
    const i = this.newBlockIndex();
    const data = this._data;
    data[i + 1] = x0;
    if (x1 !== undefined) data[i + 2] = x1;
    if (x2 !== undefined) data[i + 3] = x2;
    if (x3 !== undefined) data[i + 4] = x3;
    if (x4 !== undefined) data[i + 5] = x4;
  }

  /** Appends a point of the plane with up to three extra values. */
  addPoint2d(xy: XAndY, a?: number, b?: number, c?: number): void {
    this.addDirect(xy.x, xy.y, a, b, c);
  }

  /** Appends a point with up to three extra values. */
  addPoint3d(xyz: XYAndZ, a?: number, b?: number, c?: number): void {
    this.addDirect(xyz.x, xyz.y, xyz.z, a, b);
    if (c !== undefined) this._data[this.blockIndexToDoubleIndex(this.numBlocks - 1) + 6] = c;
  }

  getExtraData(blockIndex: number, i: number): number {
    return this.getWithinBlock(blockIndex, 1 + this.numCoordinatePerPoint + i);
  }

  /** For debugging: returns of each block its index, sort key, coordinates and extra values. */
  toJSON(): unknown[] {
    const firstExtra = 1 + this.numCoordinatePerPoint;
    return Array.from({ length: this.numBlocks }, (_, index) => {
      const start = this.blockIndexToDoubleIndex(index);
      const block = [...this._data.subarray(start, start + this._blockSize)];
      return [index, block[0], block.slice(1, firstExtra), ...block.slice(firstExtra)];
    });
  }

  // Clusters

  /** Makes the sort key of every block its place along a direction that is not that of any axis. */
  setupPrimaryClusterSort(): void {
    const data = this._data;
    const end = this.blockIndexToDoubleIndex(this.numBlocks);
    for (let start = 0; start < end; start += this._blockSize) {
      let key = 0;
      for (let i = this.numCoordinatePerPoint; i > 0; i--) key = key * ClusterableArray.vectorFactor + data[start + i];
      data[start] = key;
    }
  }

  /**
   * Puts blocks together that are within the tolerance of the first one of their cluster. The first ones are all farther
   * from each other. A chain of close neighbours that is longer than the tolerance gives several clusters.
   */
  clusterIndicesLexical(clusterTolerance: number = Geometry.smallMetricDistance): Uint32Array {
    const terminator = ClusterableArray.clusterTerminator;
    const count = this.numBlocks;
    const endOfCoordinates = 1 + this.numCoordinatePerPoint;
    this.setupPrimaryClusterSort();
    const keys = new Float64Array(count);
    for (let i = 0; i < count; i++) keys[i] = this.getWithinBlock(i, 0);
    // Twice what the tolerance can make along the sort direction, since the keys of large coordinates are rounded.
    const toleranceReach = 2 * clusterTolerance * this.sortDirectionLength();
    const { order, precision } = sortNearly(keys, toleranceReach);
    const reach = toleranceReach + precision;

    const clusters = new Uint32Array(2 * count);
    let length = 0;
    for (let i = 0; i < count; i++) {
      const first = order[i];
      if (first === terminator) continue;
      clusters[length++] = first;
      const limit = keys[first] + reach;
      for (let j = i + 1; j < count; j++) {
        const other = order[j];
        if (other === terminator) continue;
        if (!(keys[other] <= limit)) break;
        if (!(this.distanceBetweenSubBlocks(first, other, 1, endOfCoordinates) <= clusterTolerance)) continue;
        clusters[length++] = other;
        order[j] = terminator;
      }
      clusters[length++] = terminator;
    }
    return clusters.slice(0, length);
  }

  private sortDirectionLength(): number {
    let squared = 0;
    for (let i = 0; i < this.numCoordinatePerPoint; i++) squared += ClusterableArray.vectorFactor ** (2 * i);
    return Math.sqrt(squared);
  }

  countClusters(clusteredBlocks: Uint32Array): number {
    let count = 0;
    for (const index of clusteredBlocks) if (ClusterableArray.isClusterTerminator(index)) count++;
    return count;
  }

  /** Sorts each cluster in place, by a coordinate or, counting on from there, by an extra value. */
  sortSubsetsBySingleKey(blockedIndices: Uint32Array, dataIndex: number): void {
    let start = 0;
    for (let end = 0; end < blockedIndices.length; end++) {
      if (!ClusterableArray.isClusterTerminator(blockedIndices[end])) continue;
      for (let p = start; p < end; p++) {
        let key = this.getWithinBlock(blockedIndices[p], 1 + dataIndex);
        for (let q = p + 1; q < end; q++) {
          const otherKey = this.getWithinBlock(blockedIndices[q], 1 + dataIndex);
          if (!(otherKey < key)) continue;
          const index = blockedIndices[p];
          blockedIndices[p] = blockedIndices[q];
          blockedIndices[q] = index;
          key = otherKey;
        }
      }
      start = end + 1;
    }
  }

  // Maps; what belongs to no cluster has `clusterTerminator` there

  /** Returns for each block the number of its cluster. */
  createIndexBlockToClusterIndex(clusteredBlocks: Uint32Array): Uint32Array {
    const map = this.createEmptyMap(this.numBlocks);
    let cluster = 0;
    for (const index of clusteredBlocks) {
      if (index < map.length) map[index] = cluster;
      else cluster++;
    }
    return map;
  }

  /** Returns for each block where in the list its cluster begins. */
  createIndexBlockToClusterStart(clusteredBlocks: Uint32Array): Uint32Array {
    const map = this.createEmptyMap(this.numBlocks);
    let start = 0;
    clusteredBlocks.forEach((index, i) => {
      if (index < map.length) map[index] = start;
      else start = i + 1;
    });
    return map;
  }

  /** Returns for each cluster where in the list it begins. */
  createIndexClusterToClusterStart(clusteredBlocks: Uint32Array): Uint32Array {
    const map = this.createEmptyMap(this.countClusters(clusteredBlocks));
    let start = 0;
    let cluster = 0;
    clusteredBlocks.forEach((index, i) => {
      if (ClusterableArray.isClusterTerminator(index)) start = i + 1;
      else if (i === start) map[cluster++] = start;
    });
    return map;
  }

  private createEmptyMap(length: number): Uint32Array {
    return new Uint32Array(length).fill(ClusterableArray.clusterTerminator);
  }

  // Values without repeats: each is kept if it is farther than the tolerance from all others that are kept

  static clusterNumberArray(
    data: readonly number[] | Float64Array,
    tolerance: number = Geometry.smallMetricDistance,
  ): PackedNumbersWithIndex {
    const blocks = new ClusterableArray(1, 0, data.length);
    for (let i = 0; i < data.length; i++) blocks.addDirect(data[i]);
    const result = new PackedNumbersWithIndex(data.length);
    packClusters(blocks.clusterIndicesLexical(tolerance), result.oldToNew, (i) => result.packedNumbers.push(data[i]));
    return result;
  }

  static clusterPoint3dArray(
    data: readonly Point3d[],
    tolerance: number = Geometry.smallMetricDistance,
  ): PackedPointsWithIndex {
    const blocks = new ClusterableArray(3, 0, data.length);
    for (const point of data) blocks.addDirect(point.x, point.y, point.z);
    const result = new PackedPointsWithIndex(data.length, 0);
    packClusters(blocks.clusterIndicesLexical(tolerance), result.oldToNew, (i) =>
      result.packedPoints.push(data[i].clone()),
    );
    return result;
  }

  static clusterGrowablePoint2dArray(
    source: GrowableXYArray,
    tolerance: number = Geometry.smallMetricDistance,
  ): PackedPoint2dsWithIndex {
    const blocks = new ClusterableArray(2, 0, source.length);
    const point = new Point2d();
    for (let i = 0; i < source.length; i++) {
      source.getPoint2dAtUncheckedPointIndex(i, point);
      blocks.addDirect(point.x, point.y);
    }
    const clusters = blocks.clusterIndicesLexical(tolerance);
    const result = new PackedPoint2dsWithIndex(source.length, blocks.countClusters(clusters));
    packClusters(clusters, result.oldToNew, (i) => result.growablePackedPoints.pushFromGrowableXYArray(source, i));
    return result;
  }

  static clusterGrowablePoint3dArray(
    source: GrowableXYZArray,
    tolerance: number = Geometry.smallMetricDistance,
  ): PackedPointsWithIndex {
    const blocks = new ClusterableArray(3, 0, source.length);
    const point = new Point3d();
    for (let i = 0; i < source.length; i++) {
      source.getPoint3dAtUncheckedPointIndex(i, point);
      blocks.addDirect(point.x, point.y, point.z);
    }
    const clusters = blocks.clusterIndicesLexical(tolerance);
    const result = new PackedPointsWithIndex(source.length, blocks.countClusters(clusters));
    packClusters(clusters, result.oldToNew, (i) => result.growablePackedPoints.pushFromGrowableXYZArray(source, i));
    return result;
  }
}

/** Appends the first block of each cluster, and maps all its blocks to that one. */
function packClusters(clusters: Uint32Array, oldToNew: Uint32Array, append: (index: number) => void): void {
  let cluster = 0;
  let isFirst = true;
  for (const index of clusters) {
    if (ClusterableArray.isClusterTerminator(index)) {
      cluster++;
      isFirst = true;
      continue;
    }
    if (isFirst) append(index);
    isFirst = false;
    oldToNew[index] = cluster;
  }
}
