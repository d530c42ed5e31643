/*
 * Tests the running map services over HTTP, as a client would use them. One instance is started
 * for all tests and disposed of after them. Terrain tiles are decoded by a separate library and
 * compared with the function for the ground's height; features are fetched page by page until the
 * service reports no more.
 */
import decode from "@here/quantized-mesh-decoder";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { ServicesUnderTest } from "#localServices/testing/ServicesUnderTest.ts";
import { getTerrainTileArea } from "./createTerrainRoutes.ts";
import { groundHeight } from "./madeUpPlace.ts";

let services: ServicesUnderTest;
beforeAll(async () => {
  services = await ServicesUnderTest.start();
});
// The arrow function matters: services is still unset when this line runs.
afterAll(() => services[Symbol.dispose]());

describe("terrain", () => {
  test("tiles have the heights of the ground, read by another reader", async () => {
    const endpoint = await fetch(`${services.origin}/maps/terrain/v1/assets/1/endpoint?access_token=key`);
    const { url, accessToken } = (await endpoint.json()) as Record<"url" | "accessToken", string>;
    // The accept header asks for the normals that the last expectation counts.
    const headers = {
      authorization: `Bearer ${accessToken}`,
      accept: "application/vnd.quantized-mesh;extensions=octvertexnormals",
    };
    for (const [level, column, row] of [
      [9, 544, 392],
      [14, 17438, 12573],
    ]) {
      // The address from the endpoint is joined without a slash, so it has to end with one.
      const answer = await fetch(`${url}${level}/${column}/${row}.terrain`, { headers });
      expect(answer.status).toBe(200);
      const { header, vertexData, triangleIndices, extensions } = decode(await answer.arrayBuffer());
      const area = getTerrainTileArea(level, column, row);
      // The decoder returns three runs of equal length: all longitudes, then all latitudes, then
      // all heights.
      const count = vertexData.length / 3;
      let worst = 0;
      for (let i = 0; i < count; i++) {
        // Values from 0 to 32767 span the tile from west to east; the other two span south to
        // north and lowest to highest.
        const longitude = area.west + (vertexData[i] / 32767) * (area.east - area.west);
        const latitude = area.south + (vertexData[count + i] / 32767) * (area.north - area.south);
        const height = header.minHeight + (vertexData[2 * count + i] / 32767) * (header.maxHeight - header.minHeight);
        worst = Math.max(worst, Math.abs(height - groundHeight(longitude, latitude)));
      }
      expect(worst).toBeLessThan(1);
      // The highest index must be that of the last vertex, so none points beyond the data.
      expect(triangleIndices.reduce((a, b) => Math.max(a, b))).toBe(count - 1);
      expect(extensions.vertexNormals).toHaveLength(count * 2);
    }
  });
});

test("features come in pages, of which the last one says that there are no more", async () => {
  const sizes: number[] = [];
  // The cap of 100 pages ends the loop even if the service keeps promising more.
  for (let hasMore = true, offset = 0; hasMore && sizes.length < 100; offset += sizes.at(-1) ?? 0) {
    const query = `f=json&where=1%3D1&outSR=3857&resultOffset=${offset}`;
    // Layer 3 is that of the stakes. Without a count in the query, the offsets run 0, 250 and so
    // on up to 1500.
    const answer = await fetch(`${services.origin}/maps/arcgis/rest/services/Marks/FeatureServer/3/query?${query}`);
    const page = (await answer.json()) as { readonly features: unknown[]; readonly exceededTransferLimit?: boolean };
    sizes.push(page.features.length);
    hasMore = page.exceededTransferLimit === true;
  }
  expect([sizes.length > 1, sizes.includes(0), sizes.reduce((a, b) => a + b)]).toEqual([true, false, 1600]);
});
