import { inflateSync } from "node:zlib";
import { expect, test } from "vitest";
import { getIcoNativeImage } from "./ico.ts";
import { parseIcns } from "./parseIcns.ts";

test("the entries of an ICNS file are read by their lengths, until one makes no sense", () => {
  const entry = (osType: string, length: number, size: number) => {
    const bytes = Buffer.alloc(8 + size);
    bytes.write(osType, "latin1");
    bytes.writeUInt32BE(length, 4);
    return bytes;
  };
  const icns = Buffer.concat([entry("icns", 0, 0), entry("ic07", 16, 8), entry("ic08", 24, 16), entry("ic09", 0, 8)]);
  const read = (osTypes?: string[]) => parseIcns(icns, osTypes).map(({ osType, buffer }) => [osType, buffer.length]);
  expect(read()).toEqual([
    ["ic07", 8],
    ["ic08", 16],
  ]);
  expect(read(["ic08"])).toEqual([["ic08", 16]]);
  expect(() => parseIcns(Buffer.from("not an icon"))).toThrow("The file is not a valid ICNS file");
});

test("an old image in an ICO file becomes a PNG file, with its top row first", () => {
  const header = Buffer.alloc(40);
  header.writeUInt32LE(40, 0);
  header.writeUInt16LE(32, 14);
  // Two rows of one pixel, the bottom one first: blue, green, red, alpha.
  const image = Buffer.concat([header, Buffer.from([1, 2, 3, 255, 4, 5, 6, 255])]);
  const directory = Buffer.alloc(22);
  directory.writeUInt16LE(1, 4);
  directory.set([1, 2], 6);
  directory.writeUInt32LE(image.length, 14);
  directory.writeUInt32LE(22, 18);
  const png = getIcoNativeImage(Buffer.concat([directory, image]));
  const start = (png?.indexOf("IDAT") ?? 0) + 4;
  const rows = inflateSync(png?.subarray(start) ?? "");
  expect([...rows]).toEqual([0, 6, 5, 4, 255, 0, 3, 2, 1, 255]);
});
