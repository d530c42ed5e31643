/*
 * Packs geometry in its stored forms and checks what the readers make of the bytes: the same
 * stream again, large meshes taken out as flat arrays, or an error for what can't be stored, read
 * or held in memory. The mesh tests share one list of points and one of indices; the stream packed
 * from them is also what gets divided and cut short.
 */
import { getHeapStatistics } from "node:v8";
import { describe, expect, test } from "vitest";
import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { ElementGeometryBuilder } from "#common/stream/ElementGeometryBuilder.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { GeometryParams } from "#common/symbology/GeometryParams.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { createPolyface } from "./createPolyface.ts";
import { checkMemoryFor, divideGeometry, packGeometry, unpackGeometry } from "./geometryStream.ts";

test("a stream that would take more than the memory of its thread is refused", () => {
  const usual = packGeometry({ geom: [{ pointString: [[0, 0, 0]] }] });
  // A tenth of the heap is over the limit for any first byte, since the most generous divisor in
  // `checkMemoryFor` is 15. The first byte is copied so that both arrays count as the same form
  // and differ in size alone.
  const huge = new Uint8Array(getHeapStatistics().heap_size_limit / 10);
  huge[0] = usual?.[0] ?? 0;
  expect(() => checkMemoryFor(usual ?? huge)).not.toThrow();
  expect(() => checkMemoryFor(huge)).toThrow("there is memory for");
});

describe("meshes with long lists", () => {
  const count = 6000;
  const list = <T>(create: (i: number) => T) => Array.from({ length: count }, (_, i) => create(i));
  const point = list((i) => [i / 3, 1 - i, 1e-9 * i]);
  // Starts -1, 2, 3, 0, 5, 6, -7, 0: three one-based indices and a closing zero for each of 1500
  // triangles. The highest is 5999, so none points past the 6000 points.
  const pointIndex = list((i) => (i % 4 === 3 ? 0 : i % 3 ? i + 1 : -i - 1));

  // The sliced index list is equal to the other but not the same array, the colours exceed a
  // signed 32-bit integer, and one point is an object among arrays.
  test.each<[string, Readonly<Record<string, unknown>>]>([
    ["points alone", { point, pointIndex }],
    ["normals with the same indices", { point, pointIndex, normal: point, normalIndex: pointIndex.slice() }],
    [
      "other lists",
      { point, pointIndex, param: list((i) => [i, 0.5]), color: list((i) => 4e9 + i), tags: { tagA: 1 } },
    ],
    ["points of different forms", { point: point.with(-1, { x: 1 } as never), pointIndex }],
    ["a member that looks like a packed list", { point, pointIndex, other: { list: 0 } }],
  ])("come back as they were stored: %s", (_, indexedMesh) => {
    const geom = [{ appearance: { color: 1 } }, { indexedMesh }];
    expect(unpackGeometry(expectDefined(packGeometry({ geom }))).geom).toEqual(geom);
  });

  const packed = expectDefined(packGeometry({ geom: [{ indexedMesh: { point, pointIndex } }] }));
  const facets = {
    points: Float64Array.from(point.flat()),
    pointIndex: Int32Array.from(pointIndex),
    hasNormals: false,
  };

  test("are taken out of the stream without an object for each point", () => {
    // As doubles and 32-bit integers the mesh takes 168,000 bytes, so it lies between the two
    // minimum sizes. `largeMesh` is its index in `meshes`.
    expect(divideGeometry(packed, 1000)).toEqual({ stream: [{ largeMesh: 0 }], meshes: [facets] });
    expect(divideGeometry(packed, 1e6)).toBeUndefined();
  });

  test("are taken out of entries, with how they look", () => {
    const builder = new ElementGeometryBuilder();
    const params = new GeometryParams("0x5");
    params.lineColor = ColorDef.red;
    builder.appendGeometryParamsChange(params);
    builder.appendGeometryQuery(LineSegment3d.createXYZXYZ(0, 0, 0, 1, 2, 3));
    builder.appendGeometryQuery(expectDefined(createPolyface(facets)));
    const stored = packGeometry({ elementGeometryBuilderParams: { entryArray: builder.entries } });
    const { stream, meshes } = expectDefined(divideGeometry(expectDefined(stored), 1000));
    // The order matters: the appearance must stay ahead of the shapes it applies to, and the small
    // line stays in the stream.
    expect(stream).toMatchObject([{ appearance: { color: ColorDef.red.tbgr } }, { lineSegment: {} }, { largeMesh: 0 }]);
    expect([meshes[0].points, meshes[0].pointIndex]).toEqual([facets.points, facets.pointIndex]);
  });

  test.each<[string, object, string]>([
    [
      "a coordinate that is no number",
      { indexedMesh: { point: point.with(5, [0, Number.NaN, 0]), pointIndex } },
      "no number",
    ],
    ["a shape itself", LineSegment3d.createXYZXYZ(0, 0, 0, 1, 2, 3), "GeometryStreamBuilder"],
  ])("%s is refused", (_, entry, message) => {
    // `JSON.stringify` would write NaN as null without complaint, so packing has to refuse it
    // first.
    expect(() => packGeometry({ geom: [entry] as GeometryStreamProps })).toThrow(message);
  });

  // Each cut keeps the first byte, so the same reader is chosen as for the whole stream and has to
  // notice the missing end itself.
  test.each([20, 1000, packed.length - 8])("damaged bytes are named: cut after %i", (length) => {
    expect(() => unpackGeometry(packed.slice(0, length))).toThrow("damaged");
  });
});
