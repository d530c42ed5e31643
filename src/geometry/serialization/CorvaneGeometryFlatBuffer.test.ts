/*
 * Turns sample geometry into bytes and back, and compares the result with what went in. The
 * samples feed both the round trips and the damage tests, which cut and overwrite copies of their
 * bytes. Hand-built buffers add nesting and shared references that the samples don't aim at. The
 * last test covers the comparison helper on its own, since the round trips rely on its verdict and
 * its error path.
 */
import { Builder } from "flatbuffers";
import { describe, expect, test } from "vitest";
import { BezierCurve3dH } from "#geometry/bspline/BezierCurve3dH.ts";
import { BSplineCurve3dBase } from "#geometry/bspline/BSplineCurve3dBase.ts";
import { CoordinateXYZ } from "#geometry/curves/CoordinateXYZ.ts";
import { BagOfCurves } from "#geometry/curves/chains/BagOfCurves.ts";
import type { Loop } from "#geometry/curves/chains/Loop.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { createSampleGeometry } from "#geometry/testing/sampleGeometry.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { CGFBAccessors } from "./CGFBAccessors.ts";
import { CorvaneGeometryFlatBuffer } from "./CorvaneGeometryFlatBuffer.ts";
import { DeepCompare } from "./DeepCompare.ts";
import { VarnixJson } from "./VarnixJson.ts";

/**
 * Taking the functions out of their object works because neither uses `this`.
 */
const { geometryToBytes, bytesToGeometry } = CorvaneGeometryFlatBuffer;
// Single coordinates have no form as bytes.
const samples = createSampleGeometry().filter(([, geometry]) => !(geometry instanceof CoordinateXYZ));

test.each(samples)("%s comes back as it was", (_, geometry) => {
  const bytes = geometryToBytes(geometry, true) as Uint8Array;
  expect(new TextDecoder().decode(bytes.subarray(0, 8))).toBe("cg0001fb");
  const back = bytesToGeometry(bytes, true) as GeometryQuery;
  expect(back.constructor).toBe(geometry.constructor);
  expect(geometry.isAlmostEqual(back)).toBe(true);
  if (geometry instanceof BSplineCurve3dBase) {
    expect((back as BSplineCurve3dBase).getWrappable()).toBe(geometry.getWrappable());
  }
  const comparison = new DeepCompare(1e-13);
  const isSame = comparison.compare(VarnixJson.Writer.toVarnixJson(geometry), VarnixJson.Writer.toVarnixJson(back));
  // The tracker becomes the failure message: what differs, both values, and the path from the
  // innermost name outwards.
  expect(isSame, comparison.errorTracker.join()).toBe(true);
});

test("bytes may be part of a larger buffer that isn't copied when it is sliced", () => {
  class Slices extends Uint8Array {
    /**
     * Stands in for Node's `Buffer`, whose slices share memory. A reader that took `.buffer` of
     * such a slice would get the whole file and read doubles from its byte 0.
     */
    override slice(start?: number, end?: number): Uint8Array<ArrayBuffer> {
      return this.subarray(start, end) as Uint8Array<ArrayBuffer>;
    }
  }
  const points = PointString3d.create(Point3d.create(1, 2, 3));
  const bytes = geometryToBytes(points, true) as Uint8Array;
  const file = new Slices(bytes.length + 16);
  file.set(bytes, 16);
  // `subarray` of a subclass gives that subclass again, so the reader really meets the overridden
  // `slice`, at byte offset 16.
  const back = bytesToGeometry(file.subarray(16), true) as GeometryQuery;
  expect(back.isAlmostEqual(points)).toBe(true);
});

test("lists leave out what can't be written", () => {
  const points = PointString3d.create(Point3d.create(1, 2, 3));
  const coordinate = CoordinateXYZ.create(Point3d.create(1, 2, 3));
  const list = bytesToGeometry(geometryToBytes([points, coordinate]) as Uint8Array) as GeometryQuery[];
  expect(list).toHaveLength(1);
  expect(list[0].isAlmostEqual(points)).toBe(true);
  expect(geometryToBytes([])).toBeUndefined();
  expect(geometryToBytes(coordinate)).toBeUndefined();
});

test("loops stay inner, and Bezier curves keep their points", () => {
  const inner = samples.find(([name]) => name === "inner loop")?.[1] as Loop;
  expect((bytesToGeometry(geometryToBytes(inner) as Uint8Array) as Loop).isInner).toBe(true);
  const bezier = BezierCurve3dH.create([0, 1, 2].map((x) => Point3d.create(x, x * x))) as BezierCurve3dH;
  const back = bytesToGeometry(geometryToBytes(bezier) as Uint8Array) as BSplineCurve3dBase;
  // The poles are (0, 0), (1, 1) and (2, 4), so at 0.3 x is 0.42 + 0.18 = 0.6 and y is 0.42 + 0.36
  // = 0.78.
  expect(back.fractionToPoint(0.3).distance(bezier.fractionToPoint(0.3))).toBeLessThan(1e-15);
});

describe("damaged bytes", () => {
  test("without the signature are no geometry", () => {
    const bytes = geometryToBytes(samples[0][1], true) as Uint8Array;
    expect(bytesToGeometry(bytes.subarray(0, 7), true)).toBeUndefined();
    // Must follow the check of the 7 bytes, which are a view of the same memory: that one has to
    // fail by length alone.
    bytes[0]++;
    expect(bytesToGeometry(bytes, true)).toBeUndefined();
    expect(() => bytesToGeometry(new Uint8Array(0))).toThrow("at byte 0 of 0");
  });

  /** Bags in bags, each of which holds the next one this many times. */
  function nestBags(depth: number, copies: number): Uint8Array {
    const { VariantGeometry, CurveVector, VariantGeometryUnion } = CGFBAccessors;
    const builder = new Builder();
    // Empty at first, so the innermost bag has no curves. The bags are built from the inside out.
    let members: number[] = [];
    for (let i = 0; i < depth; i++) {
      // The vector has to be finished before the table starts, because a FlatBuffers builder can't
      // nest them.
      builder.startVector(4, members.length, 4);
      for (const member of members) builder.addOffset(member);
      const curves = builder.endVector();
      builder.startObject(2);
      builder.addFieldOffset(CurveVector.curves, curves, 0);
      const bag = builder.endObject();
      builder.startObject(3);
      builder.addFieldInt8(VariantGeometry.geometryType, VariantGeometryUnion.tagCurveVector, 0);
      builder.addFieldOffset(VariantGeometry.geometry, bag, 0);
      // `endObject` runs once, so the copies are offsets to one table. The buffer grows by a
      // little per level while the paths through it multiply.
      members = new Array(copies).fill(builder.endObject());
    }
    builder.finish(members[0]);
    return builder.asUint8Array();
  }

  test("neither nest without end nor multiply", () => {
    expect(bytesToGeometry(nestBags(20_000, 1))).toBeInstanceOf(BagOfCurves);
    // With two references per level the innermost of 24 bags would be read 2^23 times, about 8.4
    // million. The budget of bytes to read, as large as the buffer, runs out long before.
    expect(() => bytesToGeometry(nestBags(24, 2))).toThrow("it refers to data that was read before");
  });

  test("give some geometry, none, or an error that says where, but never more than that", () => {
    // A fixed seed keeps a failure repeatable.
    const random = seededRandom(5);
    const all = geometryToBytes(samples.map(([, geometry]) => geometry)) as Uint8Array;
    const sources = [all, ...samples.map(([, geometry]) => geometryToBytes(geometry) as Uint8Array)];
    let failures = 0;
    for (let i = 0; i < 3000; i++) {
      const source = sources[i % sources.length];
      // Every third round also cuts the bytes off. `slice` copies, so the damage doesn't pile up
      // in the sources.
      const bytes = source.slice(0, i % 3 === 0 ? random.integer(0, source.length) : undefined);
      for (let k = 0; k < 3 && bytes.length > 0; k++)
        bytes[random.integer(0, bytes.length - 1)] = random.integer(0, 255);
      try {
        bytesToGeometry(bytes);
      } catch (error) {
        failures++;
        // Errors of the runtime, such as a `RangeError` from a view, lack this prefix and fail the
        // test.
        expect((error as Error).message).toMatch(/^Damaged geometry: /);
      }
    }
    // Keeps the loop from passing merely because the damage went unnoticed.
    expect(failures).toBeGreaterThan(100);
  });
});

test("comparisons tell where two values differ", () => {
  const comparison = new DeepCompare();
  // The difference of 1e-13 is below 1e-12 * (1 + 1 + 1), about 3e-12. The tolerance given here
  // also holds for the calls after it.
  expect(comparison.compare({ a: [1, { b: 1 }] }, { a: [1, { b: 1 + 1e-13 }] }, 1e-12)).toBe(true);
  expect(comparison.compare({ a: [1, { b: 1 }] }, { a: [1, { b: 1.001 }] })).toBe(false);
  // The message names the outermost member, "a", as the last entry of the path.
  expect(comparison.errorTracker).toEqual(["In a property: Mismatched values", 1, 1.001, "b", 1, "a"]);
  // Counts start anew with each comparison and follow the first value only, hence 1 and not 2.
  expect(comparison.propertyCounts).toEqual({ a: 1, b: 1 });
  expect(comparison.typeCounts.numbers).toBe(2);
  expect(comparison.compare({ a: 1 }, { b: 1 })).toBe(false);
  expect(comparison.compare([1, 2], [1])).toBe(false);
  expect(comparison.compare("1", 1)).toBe(false);
});
