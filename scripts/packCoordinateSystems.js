// Packs the coordinate systems of the EPSG registry into the file that the backend reads. To bring it up to date:
//   apt-get install proj-bin && npm install --no-save epsg-index && node scripts/packCoordinateSystems.js
import { execFile } from "node:child_process";
import { writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { availableParallelism } from "node:os";
import { promisify } from "node:util";
import { brotliCompressSync, constants } from "node:zlib";

/** @type {Record<string, { code: string, kind: string, name: string, proj4?: string, bbox?: number[] }>} */
const systems = createRequire(import.meta.url)("epsg-index/all.json");

const packedSystems = Object.values(systems).filter(
  ({ kind, proj4, bbox }) => /^CRS-(PROJCRS|GEOGCRS)$/.test(kind) && proj4 && bbox,
);
// One a line: code, name, definition, and the latitudes and longitudes that it is made for: north, west, south, east.
/** @type {string[]} */
const lines = [];
let next = 0;
await Promise.all(
  Array.from({ length: availableParallelism() }, async () => {
    while (next < packedSystems.length) {
      const index = next++;
      const { code, name, proj4 = "", bbox } = packedSystems[index];
      const definition = proj4.replace(" +no_defs", "").replace(" +type=crs", "");
      lines[index] = [code, name, await correctDatumShift(code, definition), bbox?.join()].join("\t");
    }
  }),
);
const packed = brotliCompressSync(lines.join("\n"), {
  params: { [constants.BROTLI_PARAM_QUALITY]: 11, [constants.BROTLI_PARAM_LGWIN]: 24 },
});
writeFileSync(new URL("../src/native/assets/coordinateSystems.br", import.meta.url), packed);
console.log(`${lines.length} systems, ${Math.ceil(packed.length / 1024)} KB`);

/**
 * Returns a definition with the way to WGS84 that PROJ takes without grids of corrections. That of the index is missing for
 * many systems, and in wrong units for others: the Dutch grid would be off by 170 m.
 * @param {string} code
 * @param {string} definition
 */
async function correctDatumShift(code, definition) {
  if (/\+(datum=|nadgrids=@)/.test(definition)) return definition;
  const id = `${Number(code) > 32767 ? "ESRI" : "EPSG"}:${code}`;
  const options = "--spatial-test intersects --grid-check discard_missing --hide-ballpark -o PROJ --single-line";
  // It doesn't know the oldest ones.
  const { stdout } = await promisify(execFile)("projinfo", ["-s", id, "-t", "EPSG:4326", ...options.split(" ")]).catch(
    () => ({ stdout: "" }),
  );
  // The best comes first.
  for (const operation of stdout.split("Operation No.").slice(1)) {
    const shift = readDatumShift(/^\+proj=.*/m.exec(operation)?.[0] ?? "");
    if (!shift) continue;
    const accuracy = Number(/, ([\d.]+) m, /.exec(operation)?.[1]);
    // Without their grids, some systems are too far off for a survey.
    if (definition.includes("+nadgrids=") && !(accuracy <= 5)) break;
    const values = shift.map((value) => Number(value.toFixed(6))).join();
    return `${definition.replace(/ \+(towgs84|nadgrids)=("[^"]*"|\S+)/, "")} +towgs84=${values}`;
  }
  return definition;
}

/**
 * Adds up the shifts in a pipeline: three lengths in metres, three rotations in seconds, and parts per million. Returns
 * `undefined` if there are others too.
 * @param {string} pipeline
 */
function readDatumShift(pipeline) {
  const total = [0, 0, 0, 0, 0, 0, 0];
  for (const step of pipeline.split("+step")) {
    const kind = /\+proj=(\S+)/.exec(step)?.[1] ?? "";
    if (/grid|geogoffset|deformation|affine/.test(kind)) return undefined;
    if (kind !== "helmert" && kind !== "molobadekas") continue;
    const read = (/** @type {string} */ name) => Number(new RegExp(`\\+${name}=(\\S+)`).exec(step)?.[1] ?? 0);
    const [x, y, z, s, px, py, pz] = ["x", "y", "z", "s", "px", "py", "pz"].map(read);
    const turn = step.includes("coordinate_frame") ? -1 : 1;
    const [rx, ry, rz] = ["rx", "ry", "rz"].map((name) => turn * read(name));
    // Some turn around a point near the place, not around the middle of the earth.
    const [ax, ay, az] = [rx, ry, rz].map((seconds) => (seconds * Math.PI) / 648_000);
    const shift = [
      x - s * 1e-6 * px - (ay * pz - az * py),
      y - s * 1e-6 * py - (az * px - ax * pz),
      z - s * 1e-6 * pz - (ax * py - ay * px),
      ...[rx, ry, rz, s],
    ];
    const sign = step.includes("+inv") ? -1 : 1;
    for (const [index, value] of shift.entries()) total[index] += sign * value;
  }
  return total;
}
