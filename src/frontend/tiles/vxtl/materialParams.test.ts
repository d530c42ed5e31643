/*
 * Checks how `toMaterialParams` maps a pattern and a normal map, with both, either or none of
 * their textures at hand.
 */
import { expect, test } from "vitest";
import type { RenderTexture } from "#common/render/RenderTexture.ts";
import { toMaterialParams } from "./materialParams.ts";

test("pictures lie on surfaces as their material says, also when only one of them could be loaded", () => {
  const texture = { type: 0 } as RenderTexture;
  const material = {
    Map: {
      Pattern: { TextureId: "0x1", size: [2, 4], constantLod: { repetitions: 3, offset: [1] } },
      Normal: { TextureId: "0x2", size: [1], greenUp: true },
    },
  };
  const read = (...ids: string[]) => toMaterialParams(material, new Map(ids.map((id) => [id, texture]))).textureMapping;
  const { params, normalMapParams } = read("0x1", "0x2") ?? {};
  // The offset has no second number, so y is 0. The clamp distances aren't in the material and
  // come from the defaults.
  expect(params?.constantLodParams).toEqual({
    repetitions: 3,
    offset: { x: 1, y: 0 },
    minDistClamp: 1,
    maxDistClamp: 2 ** 32,
  });
  // At no angle and a width of 2, the first coefficient is 1 / 2 = 0.5.
  expect([params?.textureMatrix.toTransform().matrix.coffs[0], normalMapParams?.greenUp]).toEqual([0.5, true]);
  expect(read("0x1")?.normalMapParams).toBeUndefined();
  expect(read("0x2")).toMatchObject({ texture: undefined, params: { useConstantLod: false } });
  expect(read()).toBeUndefined();
});
