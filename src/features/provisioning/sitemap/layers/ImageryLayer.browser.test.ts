/*
 * Runs an imagery layer on a real map in the browser and reads the drawn pixels back. The fake
 * source paints its tiles red and withholds fine ones in the west, so the map has to fall back on
 * coarser tiles there. The test waits for red in both halves, then for the credits, and at last
 * hides the layer and expects both to be gone.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { ExtendedMap } from "#features/provisioning/sitemap/model/ExtendedMap.ts";
import type { ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
import { makeLogoCard } from "#frontend/services/pageElements.ts";
import { ImageryLayer } from "./ImageryLayer.ts";

/** Red pictures, but none finer than level 3 in the west. */
const imagery: ImagerySource = {
  tileSize: 256,
  minimumZoomLevel: 0,
  maximumZoomLevel: 8,
  async loadTile(_row, column, level) {
    // Level 5 has 32 columns, so columns 0 to 15, the left half of a map centred on longitude 0,
    // have no picture.
    if (level > 3 && column < 2 ** (level - 1)) return undefined;
    const picture = new OffscreenCanvas(256, 256);
    const context = picture.getContext("2d") as OffscreenCanvasRenderingContext2D;
    context.fillStyle = "#f00";
    context.fillRect(0, 0, 256, 256);
    return picture.transferToImageBitmap();
  },
  async addAttributions(cards, _viewport, tiles = []) {
    cards.append(makeLogoCard({ heading: "Surveyors", notice: `Level ${tiles[0].level}\n` }));
  },
};

test("a map shows the pictures of 3D views, coarser ones where some are missing, and whose they are", async () => {
  const container = document.createElement("div");
  Object.assign(container.style, { width: "400px", height: "300px" });
  document.body.append(container);
  const ending = new AbortController();
  onTestFinished(() => {
    ending.abort();
    container.remove();
  });
  const style = { version: 8 as const, sources: {}, layers: [] };
  const { signal } = ending;
  const map = await ExtendedMap.create({ container, style, center: [0, 0], zoom: 5 }, signal);
  const failures: unknown[] = [];
  map.control.on("error", ({ error }) => failures.push(error));
  const layer = await ImageryLayer.create(map, "satellite", 1, imagery, signal);
  const readColors = async () => {
    // Listening starts before the repaint is asked for, so the frame can't be missed.
    const rendered = map.control.once("render");
    map.control.triggerRepaint();
    const [context] = await Promise.all([map.control.getCanvas().getContext("webgl2"), rendered]);
    if (!context) throw new Error("The map has no context");
    return [0.25, 0.75].map((x) => {
      const pixel = new Uint8Array(4);
      const { drawingBufferWidth: width, drawingBufferHeight: height } = context;
      // Rows count from the lower edge here. The pixel must be read right after the frame, as
      // WebGL may clear its buffer later.
      context.readPixels(width * x, height / 3, 1, 1, context.RGBA, context.UNSIGNED_BYTE, pixel);
      return pixel.join();
    });
  };
  await vi.waitUntil(async () => (await readColors()).every((color) => color === "255,0,0,255"), 20_000);
  const credits = container.querySelector<HTMLElement>(".mapls-credits");
  await vi.waitUntil(() => credits?.textContent === "Surveyors · Level 5", 20_000);
  layer.setVisible(false);
  expect([credits?.hidden, await readColors()]).toEqual([true, ["0,0,0,0", "0,0,0,0"]]);
  // Missing tiles must not turn up here: their status 404 tells the map that a tile is absent,
  // which is no error.
  expect(failures).toEqual([]);
});
