/*
 * Checks reading from and building typed arrays, above all where they share memory with a larger
 * buffer.
 */
import { expect, test } from "vitest";
import { ByteStream } from "./ByteStream.ts";
import { Uint32ArrayBuilder } from "./TypedArrayBuilder.ts";

test("reads little-endian numbers from the middle of a buffer, and notices the end", () => {
  // The view begins at the second byte of its buffer; a reader that ignored the offset would
  // return 99 first.
  const bytes = new Uint8Array([99, 1, 0x78, 0x56, 0x34, 0x12, 7, 8, 99]).subarray(1, 8);
  const stream = ByteStream.fromUint8Array(bytes);
  expect([stream.readUint8(), stream.readUint32(), stream.remainingLength]).toEqual([1, 0x12345678, 2]);
  expect([...stream.nextBytes(2)]).toEqual([7, 8]);
  expect([stream.isAtTheEnd, stream.isPastTheEnd]).toEqual([true, false]);
  // Back to 6 of 7 bytes, so four more end at 10, past the end, without an error.
  stream.advance(-1);
  stream.readUint32();
  expect([stream.curPos, stream.isPastTheEnd]).toEqual([10, true]);
});

test("a builder grows and shows its storage as bytes", () => {
  // A factor of 1 adds no spare room: the capacity goes from 1 to the least of 16, then up by one
  // with each element.
  const builder = new Uint32ArrayBuilder({ initialCapacity: 1, growthFactor: 1 });
  for (let i = 0; i < 40; i++) builder.push(i);
  builder.append(new Uint32Array([0x01020304]));
  const elements = builder.toTypedArray();
  expect([...elements]).toEqual([...Array(40).keys(), 0x01020304]);
  expect(builder.toUint8Array().buffer).toBe(elements.buffer);
  expect([...builder.toUint8Array().subarray(-4)]).toEqual([4, 3, 2, 1]);
  expect(builder.toUint8Array(true)).toHaveLength(4 * builder.capacity);
});
