/*
 * Sends two red pixels through the canvas, JPEG and image helpers in a browser, then reads colours
 * back from the result.
 */
import { expect, test } from "vitest";
import { ImageBuffer, ImageBufferFormat } from "#common/symbology/ImageBuffer.ts";
import {
  canvasToResizedCanvasWithBars,
  getCompressedJpegFromCanvas,
  imageBufferToCanvas,
  imageElementFromUrl,
} from "./images.ts";

test("pixels become a canvas, a larger one with bars, a JPEG and an image again", async () => {
  const buffer = ImageBuffer.create(new Uint8Array([255, 0, 0, 255, 0, 0]), ImageBufferFormat.Rgb, 2);
  const canvas = canvasToResizedCanvasWithBars(
    imageBufferToCanvas(buffer) ?? expect.fail(),
    { x: 40, y: 20 },
    { x: 0, y: 20 },
    "#0000ff",
  );
  const image = await imageElementFromUrl(getCompressedJpegFromCanvas(canvas) ?? "");
  expect([image.width, image.height]).toEqual([40, 40]);
  const context = document.createElement("canvas").getContext("2d");
  context?.drawImage(image, 0, 0);
  // JPEG changes colours slightly, so each channel counts only as high or low.
  const colorAt = (y: number) => Array.from(context?.getImageData(20, y, 1, 1).data ?? [], (part) => part > 128);
  // The 20 pixels of bars are split into 10 above and 10 below: red fills rows 10 to 29, between
  // blue ones.
  expect([colorAt(4), colorAt(20), colorAt(36)]).toEqual([
    [false, false, true, true],
    [true, false, false, true],
    [false, false, true, true],
  ]);
  // Each character counts as two bytes, so the data URL would need fewer than 50 characters.
  expect(getCompressedJpegFromCanvas(canvas, 100)).toBeUndefined();
  await expect(imageElementFromUrl("data:image/png;base64,AAAA")).rejects.toThrow("Failed to create image from url");
});
