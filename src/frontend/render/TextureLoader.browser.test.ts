/*
 * Checks with a real browser canvas and a stubbed connection how picture reads are batched, and
 * how pictures loaded ahead reach the textures that want them.
 */
import { expect, test } from "vitest";
import { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import { Id64, type Id64Arg } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderSystem } from "./RenderSystem.ts";
import { loadImagesAhead, loadTexture, loadTextureImage } from "./TextureLoader.ts";

// Forty ids fill batches of 16, 16 and 8, so 3 calls. When an answer may hold one element, those 3
// fail and each id is read alone: 3 + 40 = 43.
test.each([
  ["together", Number.POSITIVE_INFINITY, 3],
  ["one by one where an answer would be too large", 1, 43],
])("pictures that are wanted at once are read %s", async (_, maxAnswer, expectedCalls) => {
  const canvas = document.createElement("canvas");
  const data = canvas.toDataURL("image/png").split(",")[1];
  let calls = 0;
  const getProps = async (ids: Id64Arg) => {
    calls++;
    const given = [...Id64.iterable(ids)];
    if (given.length > maxAnswer) throw new Error("The answer is too large");
    // Not in the order of the ids, and without one.
    return given.reverse().flatMap((id) => (id === "0x5" ? [] : { id, data, format: ImageSourceFormat.Png }));
  };
  // Only `getProps` is stubbed, as the loader calls nothing else of the connection.
  const varnix = { elements: { getProps } } as unknown as VarnixConnection;
  const ids = Array.from({ length: 40 }, (_id, i) => `0x${(i + 1).toString(16)}`);
  const images = await Promise.all(ids.map((id) => loadTextureImage(id, varnix)));
  expect(ids.filter((_id, i) => !images[i])).toEqual(["0x5"]);
  expect(calls).toBe(expectedCalls);
});

test("a texture takes the picture that was loaded ahead of it, and hears why that failed", async () => {
  const text = atob(document.createElement("canvas").toDataURL("image/png").split(",")[1]);
  const data = Uint8Array.from(text, (character) => character.charCodeAt(0));
  // This connection has no `elements`, so a read would throw a different error: both results must
  // come from the pictures loaded ahead.
  const varnix = {} as VarnixConnection;
  const system = { findTexture: () => undefined, createTexture: () => "made" } as unknown as RenderSystem;
  const format = ImageSourceFormat.Png;
  // The second picture is three zero bytes, which can't be decoded as PNG.
  const pictures = [data, new Uint8Array(3)];
  loadImagesAhead(
    pictures.map((picture, i) => ({ id: `0x${i + 1}`, format, data: picture })),
    varnix,
  );
  expect(await loadTexture(system, "0x1", varnix)).toBe("made");
  await expect(loadTexture(system, "0x2", varnix)).rejects.toThrow("Failed to create image");
});
