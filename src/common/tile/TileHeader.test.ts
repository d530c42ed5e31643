/*
 * Feeds small hand-built byte streams to the header classes and to `consumeNextChunk`, checking
 * both what is read and how data that ends early is reported.
 */
import { describe, expect, test } from "vitest";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import { consumeNextChunk } from "./consumeNextChunk.ts";
import { CompositeTileHeader, I3dmHeader, TileFormat, TileHeader } from "./TileHeader.ts";

/**
 * The words come first in the bytes, the text after them, despite the order of the parameters.
 */
const streamOf = (text: string, ...words: number[]) => {
  const bytes = new TextEncoder().encode(text);
  const data = new Uint8Array(4 * words.length + bytes.length);
  data.set(new Uint8Array(Uint32Array.from(words).buffer));
  data.set(bytes, 4 * words.length);
  return ByteStream.fromUint8Array(data);
};

describe("headers of tiles", () => {
  test.each([
    ["b3dm", TileFormat.B3dm],
    ["glTF", TileFormat.Gltf],
    ["VXTL", TileFormat.Varnix],
    ["nope", TileFormat.Unknown],
  ])("%s", (magic, format) => {
    // Each character is one byte in UTF-8, so the last four read as a little-endian 1.
    expect(new TileHeader(streamOf(`${magic}\x01\0\0\0`))).toMatchObject({ format, version: 1 });
  });

  test("a composite that ends within its header is invalid", () => {
    // Four words are exactly 16 bytes: reaching the end isn't yet passing it.
    expect(new CompositeTileHeader(streamOf("", TileFormat.Cmpt, 1, 16, 0))).toMatchObject({
      isValid: true,
      tilePosition: 16,
    });
    expect(new CompositeTileHeader(streamOf("", TileFormat.Cmpt, 1, 12)).isValid).toBe(false);
  });

  test("an i3dm header leaves the stream where its glTF begins", () => {
    // The eight words fill 32 bytes; 2 + 2 + 7 + 2 more put "glTF" at 45, and its four bytes end
    // at 49.
    const stream = streamOf('{}..{"a":1}!!glTF', TileFormat.I3dm, 1, 49, 2, 2, 7, 2, 1);
    const header = new I3dmHeader(stream);
    expect(header).toMatchObject({
      isValid: true,
      featureTableJsonPosition: 32,
      batchTableJson: { a: 1 },
      gltfVersion: 1,
    });
    expect(stream.readUint32()).toBe(TileFormat.Gltf);
    // The feature table claims four bytes, but two are left.
    expect(new I3dmHeader(streamOf("{}", TileFormat.I3dm, 1, 49, 2, 2, 0, 0, 1)).isValid).toBe(false);
  });

  test("chunks follow each other until one is cut short", () => {
    // The second chunk claims eight bytes and has four.
    const stream = streamOf("", 4, 7, 1234, 8, 9, 5678);
    expect(consumeNextChunk(stream)).toEqual({ offset: 8, length: 4, type: 7 });
    expect(consumeNextChunk(stream)).toBe(false);
    expect(consumeNextChunk(streamOf("", 4))).toBeUndefined();
  });
});
