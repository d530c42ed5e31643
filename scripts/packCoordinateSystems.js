// Packs the coordinate systems of the EPSG registry into the file that the backend reads. To bring it up to date:
//   npm install --no-save epsg-index && node scripts/packCoordinateSystems.js
import { writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { brotliCompressSync, constants } from "node:zlib";

/** @type {Record<string, { code: string, kind: string, name: string, proj4?: string, bbox?: number[] }>} */
const systems = createRequire(import.meta.url)("epsg-index/all.json");

// One a line: code, name, definition, and the latitudes and longitudes that it is made for: north, west, south, east.
const lines = Object.values(systems)
  .filter(({ kind, proj4, bbox }) => /^CRS-(PROJCRS|GEOGCRS)$/.test(kind) && proj4 && bbox)
  .map(({ code, name, proj4, bbox }) =>
    [code, name, proj4?.replace(" +no_defs", "").replace(" +type=crs", ""), bbox?.join()].join("\t"),
  );
const packed = brotliCompressSync(lines.join("\n"), {
  params: { [constants.BROTLI_PARAM_QUALITY]: 11, [constants.BROTLI_PARAM_LGWIN]: 24 },
});
writeFileSync(new URL("../src/native/assets/coordinateSystems.br", import.meta.url), packed);
console.log(`${lines.length} systems, ${Math.ceil(packed.length / 1024)} KB`);
