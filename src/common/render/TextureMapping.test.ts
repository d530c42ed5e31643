/*
 * Checks which texture coordinates a facet gets in each mapping mode, and how mappings are
 * ordered. A single triangle stands in for a mesh visitor, and each test replaces only the members
 * that it is about.
 */
import { describe, expect, test } from "vitest";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import {
  type TexturedFacet,
  TextureMapping,
  TextureMappingMode,
  TextureMappingParams,
  Trans2x3,
} from "./TextureMapping.ts";

/**
 * The triangle lies in the plane x = 5, so seen from above its last two corners coincide.
 */
const corners = [Point3d.create(5, 0, 1), Point3d.create(5, 2, 1), Point3d.create(5, 2, 4)];

/** A triangle in a wall, with parameters as far as they are given. */
function createFacet(options: Partial<TexturedFacet> = {}): TexturedFacet {
  return {
    numEdgesThisFacet: 3,
    point: { getPoint3dAtUncheckedPointIndex: (i) => corners[i].clone() },
    getParam: (i) => ({ x: i, y: 10 }),
    ...options,
  };
}

const toPairs = (points: readonly { x: number; y: number }[] | undefined): number[][] | undefined =>
  points?.map(({ x, y }) => [x, y]);

describe("TextureMappingParams", () => {
  // Each source of parameters yields its own x values, so the result shows which one was used.
  const distances = { tryGetDistanceParameter: (i: number) => ({ x: i * 100, y: 0 }) };
  const fractions = { tryGetNormalizedParameter: (i: number) => ({ x: i / 2, y: 0 }) };

  test.each<[string, boolean, Partial<TexturedFacet>, number[]]>([
    ["distances", false, { ...distances, ...fractions }, [0, 100, 200]],
    ["fractions for relative units", true, { ...distances, ...fractions }, [0, 0.5, 1]],
    ["fractions without distances", false, { ...fractions, tryGetDistanceParameter: () => undefined }, [0, 0.5, 1]],
    ["plain parameters of a mesh without faces", false, {}, [0, 1, 2]],
  ])("takes %s", (_, isRelative, options, expected) => {
    // The mode stays `Parametric` and the matrix the identity, so x arrives unchanged.
    const params = new TextureMappingParams({ worldMapping: !isRelative });
    expect(params.computeUVParams(createFacet(options))?.map(({ x }) => x)).toEqual(expected);
  });

  test("says so when a mesh has no parameters", () => {
    const facet = createFacet({ getParam: () => undefined });
    expect(() => new TextureMappingParams().computeUVParams(facet)).toThrow("needs parameters");
  });

  test("drapes from above, and keeps pictures on walls upright and to scale", () => {
    // Swaps the axes: u is taken from y and v from x.
    const textureMat2x3 = new Trans2x3(0, 1, 0, 1, 0, 0);
    const drape = new TextureMappingParams({ mapMode: TextureMappingMode.ElevationDrape, textureMat2x3 });
    // Moves the first corner to (15, 20, 31), which the swap turns into [20, 15]. The other two
    // differ only in z and share [22, 15].
    const up = Transform.createTranslation(Vector3d.create(10, 20, 30));
    expect(toPairs(drape.computeUVParams(createFacet(), up))).toEqual([
      [20, 15],
      [22, 15],
      [22, 15],
    ]);
    // The normal is (6, 0, 0), which makes u the y axis and v the z axis: the corners keep their y
    // and z as coordinates.
    const planar = new TextureMappingParams({ mapMode: TextureMappingMode.Planar });
    expect(toPairs(planar.computeUVParams(createFacet()))).toEqual([
      [0, 1],
      [2, 1],
      [2, 4],
    ]);
  });

  test("weight decides the order first", () => {
    // The mode alone would put `half` last, as `Planar` is 2 and `Parametric` 0, but the lower
    // weight is compared before it.
    const half = new TextureMappingParams({ textureWeight: 0.5, mapMode: TextureMappingMode.Planar });
    expect(half.compare(new TextureMappingParams())).toBeLessThan(0);
    expect(
      new TextureMappingParams({ constantLodProps: { offset: { x: 1, y: 0 } } }).compare(new TextureMappingParams()),
    ).toBeGreaterThan(0);
    // Two separate objects, so the shortcut for identical ones doesn't apply and all members are
    // compared.
    expect(new TextureMapping(undefined).compare(new TextureMapping(undefined))).toBe(0);
  });
});
