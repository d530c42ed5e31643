// Packs the coordinate systems of the EPSG registry into the file that the backend reads. To bring it up to date:
//   apt-get install proj-bin && npm install --no-save epsg-index && node scripts/packCoordinateSystems.js
import { execFile } from "node:child_process";
import { writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { availableParallelism } from "node:os";
import { promisify } from "node:util";
import { brotliCompressSync, constants } from "node:zlib";

/** @type {Record<string, { code: string, kind: string, name: string, area?: string, proj4?: string, bbox?: number[] }>} */
const systems = createRequire(import.meta.url)("epsg-index/all.json");

const packedSystems = Object.values(systems).filter(
  ({ kind, proj4, bbox }) => /^CRS-(PROJCRS|GEOGCRS)$/.test(kind) && proj4 && bbox,
);
// One a line: code, name, definition, the latitudes and longitudes that it is made for (north, west, south, east), and how its
// datum lies to WGS84. The first of these shifts counts whose area holds the place, or else the last. Each has its area, its
// accuracy in metres if that is known, and the values of TOWGS84.
/** @type {string[]} */
const lines = [];
let next = 0;
await Promise.all(
  Array.from({ length: availableParallelism() }, async () => {
    while (next < packedSystems.length) {
      const index = next++;
      const { code, name, area, proj4 = "", bbox = [] } = packedSystems[index];
      const definition = proj4.replace(/ \+(no_defs|type=crs)/g, "").replace("+datum=NAD27", "+ellps=clrk66");
      // People combine American surveys of 1983 and later: they fit together only if none gets a shift of its own.
      const isUnshifted = name.startsWith("NAD83") && definition.includes("+towgs84=0,0,0,0,0,0,0");
      const { shifts, meridian } =
        isUnshifted || /\+(datum=|nadgrids=@)/.test(definition)
          ? { shifts: [], meridian: undefined }
          : await findDatumShifts(code, name, bbox, area);
      const packed = shifts
        .map(({ area, accuracy, values }) => [...area, accuracy < 999 ? accuracy : "", ...values].join())
        .join(";");
      const shape = shifts.length > 0 ? definition.replace(/ \+(towgs84|nadgrids)=("[^"]*"|\S+)/, "") : definition;
      // That of Tokyo has moved by ten seconds of arc, which the index doesn't know.
      const ownMeridian = meridian && !shape.includes("+pm=") ? ` +pm=${meridian}` : "";
      lines[index] = [code, name, shape + ownMeridian, bbox.join(), packed].join("\t");
    }
  }),
);
const packed = brotliCompressSync(lines.join("\n"), {
  params: { [constants.BROTLI_PARAM_QUALITY]: 11, [constants.BROTLI_PARAM_LGWIN]: 24 },
});
writeFileSync(new URL("../src/native/assets/coordinateSystems.br", import.meta.url), packed);
console.log(`${lines.length} systems, ${Math.ceil(packed.length / 1024)} KB`);

/** @typedef {{ area: number[], accuracy: number, values: number[] }} DatumShift */

/**
 * Returns the ways to WGS84 that PROJ knows without grids of corrections, those made for the place first. Those of the index
 * are missing for many systems, and in wrong units for others: the Dutch grid would be off by 170 m.
 * @param {string} code
 * @param {string} name
 * @param {number[]} bbox
 * @param {string} [areaName] such as "Canada - Quebec."
 */
async function findDatumShifts(code, name, [north, west, south, east], areaName = "") {
  // These have nothing but a grid. They are newer surveys from the same points as others, and lie within 20 m of them.
  const similar = { "RD/83": "EPSG:4314", "PD/83": "EPSG:4314", "NAD27(76)": "EPSG:4267", "NAD27(CGQ77)": "EPSG:4267" };
  const own = Object.entries(similar).find(([prefix]) => name.startsWith(prefix))?.[1];
  const area = ["--bbox", [west, south, east, north].join()];
  const options =
    "--spatial-test intersects --grid-check discard_missing --hide-ballpark -o PROJ,PROJJSON --single-line";
  let output = "";
  // Some systems of ESRI have numbers among those of EPSG.
  for (const id of own ? [own] : [`EPSG:${code}`, `ESRI:${code}`]) {
    const args = ["-s", id, "-t", "EPSG:4326", ...area, ...options.split(" ")];
    // It doesn't know the oldest ones.
    const { stdout } = await promisify(execFile)("projinfo", args).catch(() => ({ stdout: "" }));
    output ||= stdout;
  }
  /** @type {(DatumShift & { areaName: string })[]} */
  const all = [];
  for (const operation of output.split("Operation No.").slice(1)) {
    const values = readDatumShift(/^\+proj=.*/m.exec(operation)?.[0] ?? "");
    const { area: shiftArea = "", bbox } = JSON.parse(/^\{.*/m.exec(operation)?.[0] ?? "{}");
    // That of Kosovo leads 1.6 km away from all others.
    if (!values || !bbox || operation.includes("MGI 1901 to WGS 84 (14)")) continue;
    all.push({
      areaName: shiftArea,
      area: [bbox.north_latitude, bbox.west_longitude, bbox.south_latitude, bbox.east_longitude],
      accuracy: Number(/, ([\d.]+) m, /.exec(operation)?.[1] ?? Infinity),
      values: values.map((value) => Number(value.toFixed(6))),
    });
  }
  // The boxes around states and provinces overlap, but their names say which shift is meant.
  const state = /^(?:United States \(USA\)|USA|Canada) - ([A-Z][A-Za-z ]+[a-z])/.exec(areaName)?.[1] ?? "";
  const ofState = all.filter((shift) => shift.areaName.includes(state));
  const shifts = ofState.length > 0 ? ofState : all;
  // The first one is made for the largest part of the area.
  const rest = shifts.slice(0, 1).map((shift) => ({ ...shift, area: [north, west, south, east] }));
  // Of two whose areas hold a place, the one for the smaller area is rather meant for it, and so is the more accurate one.
  const rank = (/** @type {DatumShift} */ { accuracy, area: [n, w, s, e] }) =>
    Math.min(accuracy, 1000) * (n - s) * (e - w + (e < w ? 360 : 0));
  shifts.sort((a, b) => rank(a) - rank(b));
  const crossesDateLine = west > east;
  const last = shifts.findIndex(({ area: [n, w, s, e] }) => {
    return n >= north && s <= south && w <= west && e >= east && w > e === crossesDateLine;
  });
  const meridian = /\+pm=([\d.]+)/.exec(output)?.[1];
  const needed = last < 0 ? [...shifts, ...rest] : shifts.slice(0, last + 1);
  while (needed.at(-2)?.values.join() === needed.at(-1)?.values.join() && needed.length > 1) needed.splice(-2, 1);
  return { shifts: needed, meridian };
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
