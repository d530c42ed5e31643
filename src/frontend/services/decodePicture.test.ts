/*
 * Checks that a picture's size is read from its first bytes, and that `decodePicture` rejects by
 * that size before the browser decodes anything. The pictures are only beginnings, without
 * complete pixel data, so the expected message shows that the size check came first.
 */
import { expect, test } from "vitest";
import { decodePicture } from "./decodePicture.ts";
import { readPictureSize } from "./readPictureSize.ts";

/**
 * Highest byte first, as PNG and JPEG store sizes: 8192 gives 0, 0, 32, 0.
 */
const toBytes = (size: number) => [size >>> 24, (size >> 16) & 255, (size >> 8) & 255, size & 255];

const createPng = (width: number, height: number) =>
  Uint8Array.of(
    ...toBytes(0x89504e47),
    ...toBytes(0x0d0a1a0a),
    ...toBytes(13),
    ...toBytes(0x49484452),
    ...toBytes(width),
    ...toBytes(height),
  );

/** With a preview of 1 x 1 pixels, a table and bytes that belong to nothing before the frame. */
const createJpeg = (width: number, height: number) => {
  // A frame header of nine bytes inside a segment whose length, 11, also counts its own two bytes.
  // Searching for the marker without skipping segments would find 1 x 1.
  const preview = [0xff, 0xc0, 0, 11, 8, 0, 1, 0, 1];
  // Height precedes width, in two bytes each, so sides must stay below 65536. The additional 0xff
  // is padding before the marker.
  const frame = [0xff, 0xff, 0xc2, 0, 11, 8, ...toBytes(height).slice(2), ...toBytes(width).slice(2), 1, 1, 0x11, 0];
  return Uint8Array.of(0xff, 0xd8, 0xff, 0xe1, 0, 11, ...preview, 0xff, 0xc4, 0, 3, 0, 7, 7, ...frame);
};

test.each([
  ["PNG", createPng],
  ["JPEG", createJpeg],
])("a %s that would take gigabytes isn't decoded", async (_, create) => {
  expect(readPictureSize(create(8192, 4096))).toEqual({ width: 8192, height: 4096 });
  // 240,000,000 pixels exceed the default limit of 2 ** 27, or 134,217,728.
  await expect(decodePicture(create(16_000, 15_000))).rejects.toThrow("16000 x 15000 pixels is too large");
});

/** The beginnings of pictures of 300 x 200 pixels. */
test.each([
  ["GIF", "R0lGODdhLAHIAIEAAA=="],
  ["BMP", "Qk1WvwIAAAAAADYAAAAoAAAALAEAAMgAAAA="],
  ["WebP", "UklGRqwAAABXRUJQVlA4IKAAAABwEACdASosAcgA"],
  ["WebP without loss", "UklGRi4AAABXRUJQVlA4TCEAAAAvK8ExAA=="],
  ["WebP with transparency", "UklGRtgAAABXRUJQVlA4WAoAAAAQAAAAKwEAxwAA"],
  ["AVIF", "AAAAIGZ0eXBhdmlmAAAAFGlzcGUAAAAAAAABLAAAAMg="],
])("the size of a %s is known before it is decoded", (_, start) => {
  const bytes = Uint8Array.from(atob(start), (text) => text.charCodeAt(0));
  expect(readPictureSize(bytes)).toEqual({ width: 300, height: 200 });
});

test("a GIF whose frame is larger than its screen isn't decoded", async () => {
  // 16000 is 0x3e80, with the low byte first.
  const size = [0x80, 0x3e];
  const gif = [
    ...Buffer.from("GIF89a"),
    1,
    0,
    1,
    0,
    0,
    0,
    0,
    0x21,
    0xf9,
    4,
    0,
    0,
    0,
    0,
    0,
    0x2c,
    0,
    0,
    0,
    0,
    ...size,
    ...size,
  ];
  await expect(decodePicture(Uint8Array.from(gif))).rejects.toThrow("16000 x 16000 pixels is too large");
});
