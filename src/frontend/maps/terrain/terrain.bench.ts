/// <reference path="../../../testing/quantized-mesh-decoder.d.ts" />
import { createRequire } from "node:module";
import { afterAll, beforeAll, test } from "vitest";
import { MapServer } from "#testing/MapServer.ts";
import { readQuantizedMesh } from "./readQuantizedMesh.ts";

// Benchmarks run without the test runner's loader, and Node imports this package as an object that holds the function.
const { default: decode } = createRequire(import.meta.url)(
  "@here/quantized-mesh-decoder",
) as typeof import("@here/quantized-mesh-decoder");

let server: MapServer;
let tile: ArrayBuffer;

beforeAll(async () => {
  server = await MapServer.start();
  const headers = { authorization: "Bearer terrain-token" };
  tile = await (await fetch(`${server.origin}/maps/terrain/tiles/14/17438/12573.terrain`, { headers })).arrayBuffer();
});
afterAll(() => server[Symbol.dispose]());

// Ours reads in place, so both get a copy each time. The goal is to be as fast as the peer.
test("read a tile of terrain", async ({ bench }) => {
  await bench("ours", () => {
    readQuantizedMesh(tile.slice());
  }).run();
  await bench("peer: @here/quantized-mesh-decoder", () => {
    decode(tile.slice());
  }).run();
});
