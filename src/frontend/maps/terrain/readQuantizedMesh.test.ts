import { expect, test } from "vitest";
import { readQuantizedMesh } from "./readQuantizedMesh.ts";

test("the vertices on a side come in its order, whatever the writer's is", () => {
  const header = new Array<number>(44).fill(0);
  // Three vertices on the west side, 20,000, 0 and 10,000 up: differences count twice, negative ones less 1.
  const vertices = [...[3, 0], ...[0, 0, 0], ...[40_000, 39_999, 20_000], ...[0, 0, 0]];
  const lists = [...[1, 0, 0, 0, 0], ...[3, 0, 0, 1, 2], ...[0, 0], ...[0, 0], ...[0, 0]];
  const { edges } = readQuantizedMesh(Uint16Array.from([...header, ...vertices, ...lists]).buffer);
  expect(Array.from(edges[0])).toEqual([1, 2, 0]);
});
