/*
 * Holds what differs between the instances of one geometry: transforms, and optionally feature ids
 * and symbology overrides, as buffers that advance once per instance. `create` checks the input
 * and splits it by handedness, so one call returns one or two objects, which all have to be drawn.
 * The constructor describes the buffers as attributes for the shaders. The transforms also stay in
 * memory, since `unionRange` needs them.
 */
import type { IDisposable } from "#core/disposal/dispose.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { InstancedGraphicParams } from "#frontend/render/RenderSystem.ts";
import { findAttribute } from "#frontend/webgl/gl/attributes.ts";
import { type BufferAttribute, GpuBuffer } from "#frontend/webgl/gl/buffers.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";

/** Where a geometry is drawn again and again, and as which feature. */
export class InstanceBuffers implements IDisposable {
  readonly numInstances: number;
  /** The transforms are relative to this point. */
  readonly center: XYAndZ;
  readonly hasFeatures: boolean;
  readonly hasOverrides: boolean;
  /** Whether the transforms turn left into right: all do, or none. */
  readonly areMirrored: boolean;
  readonly attributes: readonly BufferAttribute[];
  private readonly transforms: Float32Array;
  private readonly buffers: GpuBuffer[];

  /** Makes the buffers of all instances: those that are mirrored have their own, as they show the other side of triangles. */
  static create(context: GlContext, params: InstancedGraphicParams): InstanceBuffers[] {
    const { count, transforms } = params;
    // Each transform has 12 numbers, three rows of four. The negated test also refuses a count of
    // NaN.
    if (!(count > 0) || transforms.length < count * 12) {
      throw new RangeError(
        `${count} instances need ${count * 12} numbers for their transforms, not ${transforms.length}`,
      );
    }
    const groups: [upright: number[], mirrored: number[]] = [[], []];
    for (let i = 0; i < count; i++) groups[isMirrored(transforms, i) ? 1 : 0].push(i);
    // If all instances are of one kind, the parameters are used as they are and nothing is
    // regrouped.
    const isUniform = groups.some((group) => group.length === 0);
    // Five instances of which two are mirrored become a part of three and a part of two, the
    // upright ones first. Within a part they keep their order.
    const parts = isUniform ? [params] : groups.map((group) => takeInstances(params, group));
    return parts.map((part) => new InstanceBuffers(context, part));
  }

  private constructor(context: GlContext, params: InstancedGraphicParams) {
    const { gl } = context;
    const { count, transforms, featureIds, symbologyOverrides } = params;
    this.numInstances = count;
    this.center = params.transformCenter;
    this.transforms = transforms;
    // The first instance speaks for all, which holds because `create` has grouped them.
    this.areMirrored = isMirrored(transforms, 0);
    this.hasFeatures = featureIds !== undefined;
    this.hasOverrides = symbologyOverrides !== undefined;
    const isInstanced = true;
    // The buffer gets a copy, while `transforms` remains the caller's array: changing that later
    // would make ranges differ from what is drawn.
    const rows = new GpuBuffer(context, new Float32Array(transforms));
    this.buffers = [rows];
    const firstRow = findAttribute("a_instanceMatrixRow0");
    // The three rows must have consecutive attribute locations. A row is 16 bytes, so the last one
    // begins at byte 32 of the 48 that an instance takes.
    const attributes: BufferAttribute[] = [0, 1, 2].map((row) => ({
      buffer: rows,
      location: firstRow + row,
      components: 4,
      type: gl.FLOAT,
      stride: 48,
      offset: row * 16,
      isInstanced,
    }));
    if (featureIds) {
      const words = new Uint32Array(count);
      for (let i = 0; i < count; i++) {
        // Ids come as three bytes, the lowest first: 1, 2, 0 gives 1 + 2 * 256 = 513.
        words[i] = featureIds[i * 3] | (featureIds[i * 3 + 1] << 8) | (featureIds[i * 3 + 2] << 16);
      }
      const buffer = new GpuBuffer(context, words);
      this.buffers.push(buffer);
      const type = gl.UNSIGNED_INT;
      const location = findAttribute("a_featureId");
      attributes.push({ buffer, location, components: 1, type, isInteger: true, stride: 4, offset: 0, isInstanced });
    }
    if (symbologyOverrides) {
      const buffer = new GpuBuffer(context, new Uint8Array(symbologyOverrides));
      this.buffers.push(buffer);
      // An instance has eight bytes in one buffer, which two attributes share: the first four are
      // the overrides, the last four the colour.
      const shared = { buffer, components: 4, type: gl.UNSIGNED_BYTE, isInteger: true, stride: 8, isInstanced };
      attributes.push(
        { ...shared, location: findAttribute("a_instanceOverrides"), offset: 0 },
        { ...shared, location: findAttribute("a_instanceRgba"), offset: 4 },
      );
    }
    this.attributes = attributes;
  }

  /** Extends the range by all instances of something with the range `single`. */
  unionRange(single: Range3d, range: Range3d): void {
    // An empty range has no corners to transform, so `range` stays as it was.
    if (single.isNull) return;
    const t = this.transforms;
    const { x, y, z } = this.center;
    const instance = Range3d.createNull();
    // The fourth number of each row is the translation. It is relative to the center, which is
    // added again: 2.5 with a center of 1000 places the instance at 1002.5.
    for (let i = 0; i < this.numInstances * 12; i += 12) {
      const transform = Transform.createRowValues(
        t[i],
        t[i + 1],
        t[i + 2],
        t[i + 3] + x,
        t[i + 4],
        t[i + 5],
        t[i + 6],
        t[i + 7] + y,
        t[i + 8],
        t[i + 9],
        t[i + 10],
        t[i + 11] + z,
      );
      range.extendRange(transform.multiplyRange(single, instance));
    }
  }

  collectStatistics(statistics: RenderMemoryStatistics): void {
    for (const buffer of this.buffers) statistics.addBuffer("instances", buffer.bytesUsed);
  }

  dispose(): void {
    for (const buffer of this.buffers) buffer.dispose();
  }
}

/**
 * Takes the sign of the determinant of the 3 x 3 part and ignores the translation. Flipping one
 * axis gives -1, which is mirrored; flipping two gives 1, which isn't. A determinant of zero
 * counts as upright.
 */
function isMirrored(rows: Float32Array, instance: number): boolean {
  const i = instance * 12;
  const determinant =
    rows[i] * (rows[i + 5] * rows[i + 10] - rows[i + 6] * rows[i + 9]) -
    rows[i + 1] * (rows[i + 4] * rows[i + 10] - rows[i + 6] * rows[i + 8]) +
    rows[i + 2] * (rows[i + 4] * rows[i + 9] - rows[i + 5] * rows[i + 8]);
  return determinant < 0;
}

/**
 * Copies the chosen instances into arrays of their own. Optional arrays that are absent stay
 * `undefined`, so both parts agree on what they have.
 */
function takeInstances(params: InstancedGraphicParams, indices: readonly number[]): InstancedGraphicParams {
  const { transformCenter, transforms, featureIds, symbologyOverrides } = params;
  const take = <T extends Float32Array | Uint8Array>(from: T, result: T, size: number): T => {
    indices.forEach((index, at) => {
      // `size` is how many numbers an instance takes: for ids, instance 4 is read from bytes 12 to
      // 14, and as the second one chosen it is written to bytes 3 to 5.
      result.set(from.subarray(index * size, (index + 1) * size), at * size);
    });
    return result;
  };
  const count = indices.length;
  return {
    count,
    transformCenter,
    transforms: take(transforms, new Float32Array(count * 12), 12),
    featureIds: featureIds && take(featureIds, new Uint8Array(count * 3), 3),
    symbologyOverrides: symbologyOverrides && take(symbologyOverrides, new Uint8Array(count * 8), 8),
  };
}
