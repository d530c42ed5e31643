// Packs the coordinate systems of the EPSG registry into the file that the backend reads. To bring it up to date:
//   apt-get install proj-bin && npm install --no-save epsg-index && node scripts/packCoordinateSystems.js
import { execFile } from "node:child_process";
import { writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { availableParallelism } from "node:os";
import { promisify } from "node:util";
import { brotliCompressSync, constants } from "node:zlib";

/** @type {Record<string, { code: string, kind: string, name: string, area?: string, wkt?: string, proj4?: string, bbox?: number[] }>} */
const systems = createRequire(import.meta.url)("epsg-index/all.json");

const packedSystems = Object.values(systems).filter(
  ({ kind, proj4, bbox }) => /^CRS-(PROJCRS|GEOGCRS)$/.test(kind) && proj4 && bbox,
);
/** The latitudes and longitudes of states and provinces in North America, or of their parts. */
/** @type {Map<string, number[][]>} */
const stateAreas = new Map();
for (const { name, area = "", bbox } of packedSystems) {
  const state = /^(?:United States \(USA\)|Canada) - ([A-Z][A-Za-z ]+[a-z])(?: - |\.|$)/.exec(area)?.[1];
  if (state && bbox && name.startsWith("NAD27 / ")) stateAreas.set(state, [...(stateAreas.get(state) ?? []), bbox]);
}
/** @type {Map<string, ReturnType<typeof findDatumShifts>>} */
const shiftsOfDatums = new Map();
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
      const { code, name, wkt = "", proj4 = "", bbox = [] } = packedSystems[index];
      const definition = proj4.replace(/ \+(no_defs|type=crs)/g, "").replace("+datum=NAD27", "+ellps=clrk66");
      // People combine American surveys of 1983 and later: they fit together only if none gets a shift of its own.
      const isUnshifted = name.startsWith("NAD83") && definition.includes("+towgs84=0,0,0,0,0,0,0");
      const { shifts, meridian } =
        isUnshifted || /\+(datum=|nadgrids=@)/.test(definition)
          ? { shifts: [], meridian: undefined }
          : await getDatumShifts(findDatum(code, name, wkt), bbox);
      const packed = shifts
        .map(({ area, accuracy, values }) => [...area, accuracy < 999 ? accuracy : "", ...values].join())
        .join(";");
      const shape = shifts.length > 0 ? definition.replace(/ \+(towgs84|nadgrids)=("[^"]*"|\S+)/, "") : definition;
      // The Tokyo system has moved by ten seconds of arc, which the index doesn't know.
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
 * Returns the code of the system of longitude and latitude that a system is based on.
 * @param {string} code
 * @param {string} name
 * @param {string} text
 */
function findDatum(code, name, text) {
  // These have nothing but a grid. They are newer surveys from the same points as others, and lie within 20 m of them.
  const similar = { "RD/83": "4314", "PD/83": "4314", "NAD27(76)": "4267", "NAD27(CGQ77)": "4267" };
  const own = Object.entries(similar).find(([prefix]) => name.startsWith(prefix))?.[1];
  return own ?? /AUTHORITY\["EPSG","(\d+)"\]\],PROJECTION/.exec(text)?.[1] ?? code;
}

/**
 * Returns the shifts of a datum for the area of a system. Surveys of one place in several systems of a datum fit together only
 * if all have the same.
 * @param {string} datum
 * @param {number[]} bbox
 */
async function getDatumShifts(datum, bbox) {
  const known = shiftsOfDatums.get(datum) ?? findDatumShifts(datum, systems[datum]?.bbox ?? bbox);
  shiftsOfDatums.set(datum, known);
  const { shifts, meridian } = await known;
  const [north, west, south, east] = bbox;
  const width = getWidth(west, east);
  const near = shifts.filter(({ area: [n, w, s, e] }) => {
    return n > south && s < north && (getWidth(west, w) < width || getWidth(w, west) < getWidth(w, e));
  });
  const last = near.findIndex(({ area: [n, w, s, e] }) => {
    return n >= north && s <= south && getWidth(w, west) + width <= getWidth(w, e);
  });
  const needed = last < 0 ? near : near.slice(0, last + 1);
  const rest = needed.at(-1);
  if (rest && rest === shifts.at(-1))
    needed.splice(-1, 1, { ...rest, accuracy: getAccuracyOfRest(rest, near, shifts) });
  const isRepeated = () => {
    const [a, b] = needed.slice(-2);
    return b && a.accuracy === b.accuracy && a.values.join() === b.values.join();
  };
  while (isRepeated()) needed.splice(-2, 1);
  return { shifts: needed, meridian };
}

/**
 * Returns how exact a shift is outside of the region that it was made for, in metres: as far as it is from the shifts of other
 * regions, those near the system if there are any.
 * @param {DatumShift} rest
 * @param {DatumShift[]} near
 * @param {DatumShift[]} all
 */
function getAccuracyOfRest(rest, near, all) {
  const isOther = (/** @type {DatumShift} */ { values }) => values.join() !== rest.values.join();
  const others = near.some(isOther) ? near : all;
  return Math.max(rest.accuracy, ...others.map((other) => Math.round(getDistance(rest, other))));
}

/**
 * Returns how far two shifts lead apart in the middle of the second one's area, in metres along the ground.
 * @param {DatumShift} a
 * @param {DatumShift} b
 */
function getDistance(a, b) {
  const [north, west, south, east] = b.area;
  const latitude = ((north + south) * Math.PI) / 360;
  const longitude = ((west + getWidth(west, east) / 2) * Math.PI) / 180;
  const up = [Math.cos(latitude) * Math.cos(longitude), Math.cos(latitude) * Math.sin(longitude), Math.sin(latitude)];
  const [x, y, z] = up.map((value) => value * 6_371_000);
  const [dx, dy, dz, ...turns] = a.values.map((value, index) => value - b.values[index]);
  const [rx, ry, rz] = turns.map((seconds) => (seconds * Math.PI) / 648_000);
  const gap = [dx + ry * z - rz * y, dy + rz * x - rx * z, dz + rx * y - ry * x];
  return Math.sqrt(Math.max(0, Math.hypot(...gap) ** 2 - gap.reduce((sum, value, i) => sum + value * up[i], 0) ** 2));
}

/**
 * Returns how far it is eastwards from one longitude to another, in degrees.
 * @param {number} west
 * @param {number} east
 */
function getWidth(west, east) {
  return east - west + (east < west ? 360 : 0);
}

/**
 * Returns the ways to WGS84 that PROJ knows without grids of corrections, those made for the smallest areas first. Those of the
 * index are missing for many systems, and in wrong units for others: the Dutch grid would be off by 170 m.
 * @param {string} code
 * @param {number[]} bbox
 */
async function findDatumShifts(code, [north, west, south, east]) {
  const area = ["--bbox", [west, south, east, north].join()];
  const options =
    "--spatial-test intersects --grid-check discard_missing --hide-ballpark -o PROJ,PROJJSON --single-line";
  let output = "";
  // Some systems of ESRI have numbers among those of EPSG.
  for (const id of [`EPSG:${code}`, `ESRI:${code}`]) {
    if (output) break;
    const args = ["-s", id, "-t", "EPSG:4326", ...area, ...options.split(" ")];
    // It doesn't know the oldest ones.
    const { stdout } = await promisify(execFile)("projinfo", args).catch(() => ({ stdout: "" }));
    output = stdout;
  }
  /** @type {(DatumShift & { rank: number })[]} */
  const shifts = [];
  for (const operation of output.split("Operation No.").slice(1)) {
    const values = readDatumShift(/^\+proj=.*/m.exec(operation)?.[0] ?? "");
    const { area: areaName = "", bbox } = JSON.parse(/^\{.*/m.exec(operation)?.[0] ?? "{}");
    // The operation for Kosovo leads 1.6 km away from all others.
    if (!values || !bbox || operation.includes("MGI 1901 to WGS 84 (14)")) continue;
    const whole = [bbox.north_latitude, bbox.west_longitude, bbox.south_latitude, bbox.east_longitude];
    // The box around many states holds others, too. That of the sea and its islands holds a part of the mainland.
    const isOfStates = code === "4267" && !/offshore|Aleutian/.test(areaName);
    const parts = isOfStates ? [...stateAreas].filter(([state]) => areaName.includes(state)) : [];
    const accuracy = Number(/, ([\d.]+) m, /.exec(operation)?.[1] ?? Infinity);
    for (const area of [whole, ...parts.flatMap(([, areas]) => areas)])
      shifts.push({
        area,
        accuracy,
        values: values.map((value) => Number(value.toFixed(6))),
        // If the areas of two operations hold a place, the one for the smaller area is meant for it more closely, and
        // so is the more accurate one.
        rank: Math.min(accuracy, 999) * getSize(area) * Math.sqrt(getSize(whole)),
      });
  }
  // The first one is made for the largest part of the area.
  const rest = shifts.slice(0, 1).map((shift) => ({ ...shift, area: [north, west, south, east] }));
  shifts.sort((a, b) => a.rank - b.rank);
  const areas = new Set();
  const needed = shifts.filter(({ area }) => !areas.has(area.join()) && areas.add(area.join()));
  const meridian = /\+pm=([\d.]+)/.exec(output)?.[1];
  return { shifts: [...needed, ...rest], meridian };
}

/** @param {number[]} area */
function getSize([north, west, south, east]) {
  return (north - south) * getWidth(west, east);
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
