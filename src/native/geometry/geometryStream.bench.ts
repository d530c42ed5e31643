/*
 * Times a round trip of a hundred entries of 20,000 bytes, about 2 MB, beside plain copies of the
 * same bytes: one of each entry, as packing makes, and one of the whole stream for unpacking.
 */
import { test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { packGeometry, unpackGeometry } from "./geometryStream.ts";

const entryArray = Array.from({ length: 100 }, () => ({ opcode: 1, data: new Uint8Array(20_000) }));
const packed = expectDefined(packGeometry({ elementGeometryBuilderParams: { entryArray } }));

test("store entries of geometry, and read them back", async ({ bench }) => {
  await bench("ours", () => {
    packGeometry({ elementGeometryBuilderParams: { entryArray } });
    unpackGeometry(packed);
  }).run();
  await bench("peer: copy their bytes twice", () => {
    for (const { data } of entryArray) data.slice();
    packed.slice();
  }).run();
});
