// Refuses imports that lead up: a folder builds on those below it, and on nothing that builds on it.
import { globSync, readFileSync } from "node:fs";

/**
 * @typedef {object} Area
 * @property {string} imports the other areas that it may import
 * @property {string} [floors] its folders from the ground up; those joined by "+" may import each other
 * @property {boolean} [typesFromAbove] whether its folders may import types from any floor
 */

/**
 * The areas of `src/`. A folder may have its place here before it has files. What lies at the top of an area, beside its
 * folders, may import all of them and be imported by all.
 * @type {Record<string, Area>}
 */
const areas = {
  core: { imports: "", floors: "database disposal errors time collections ids bytes events json logging" },
  localization: { imports: "core" },
  geometry: {
    imports: "core",
    floors:
      "foundation+matrices+planes numerics arrays polygons frames curves ellipsoid bspline+spirals intersections " +
      "constructions clip+topology mesh regions solids faceting serialization",
  },
  quantity: { imports: "core", floors: "units format parse" },
  pointcloud: { imports: "core geometry", floors: "base space crs points file view" },
  common: {
    imports: "core localization geometry quantity",
    floors:
      "errors symbology geo element stream text frustum render tile schedule display ipc query rpc presentation host",
  },
  schema: {
    imports: "core localization geometry quantity common",
    floors: "json xml+model+context reading view units standard locating localization formats",
  },
  native: {
    imports: "core geometry quantity pointcloud common schema",
    floors: "builtin sqlite+cloud schema changeset entosql threads fonts geometry query qvf tiles txn",
  },
  clients: { imports: "core common" },
  backend: {
    imports: "core localization geometry quantity pointcloud common schema native clients",
    floors: "state storage sqlite workspace db elements sync sample presentation apps host process api",
    typesFromAbove: true,
  },
  localServices: { imports: "core localization geometry pointcloud common schema native clients backend" },
  shell: { imports: "core common" },
  root: {
    imports: "core localization common clients shell",
    floors:
      "async files preferences localization logging telemetry developer network settings signin windows quit profiles " +
      "pages apps update ipc cli start",
  },
  frontend: {
    imports: "core localization geometry quantity pointcloud common schema",
    floors:
      "services quantity property connection render decorations tiles view viewport sheets tools select measure clip " +
      "geolocation markup maps webgl app",
  },
  ui: {
    imports: "core localization geometry quantity common schema frontend",
    floors: "kit property tree view stage dialogs layout bars popups framework",
  },
  features: {
    imports: "core localization geometry quantity pointcloud common schema clients frontend ui",
    floors: "presentation panels maps developer provisioning",
  },
  product: { imports: "core localization geometry quantity pointcloud common schema clients frontend ui features" },
};

/**
 * Folders with a ladder of their own, from the ground up.
 * @type {Record<string, string>}
 */
const inner = { "features/provisioning": "geo queries browser sitemap form projects" };

/**
 * Folders that get less than the floors below them: all that they may import besides themselves.
 * @type {Record<string, string>}
 */
const narrow = {
  "frontend/webgl": "core geometry common frontend/services frontend/render",
  "ui/kit": "core localization common",
};

const importPattern = /^(?:import|export)( type)?\b[^;"=]*?\bfrom "([^"]+)"|\bimport\("([^"]+)"\)/gm;

/** @type {Set<string>} */
const faults = new Set();
for (const path of globSync("src/*/**/*.{ts,tsx}", { exclude: ["src/testing/**"] })) {
  const [, area, folder] = path.split("/");
  if (!hasPlace(area, folder)) {
    faults.add(`src/${area}/${folder} has no place in scripts/checkLadder.js yet`);
    continue;
  }
  const text = readFileSync(path, "utf8");
  for (const { 1: type, 2: name, 3: lateName, index } of text.matchAll(importPattern)) {
    const fault = findFault(path, name ?? lateName, type !== undefined);
    if (fault) faults.add(`${path}:${text.slice(0, index).split("\n").length} imports ${name ?? lateName}: ${fault}`);
  }
}
if (faults.size > 0) {
  console.error([...faults].join("\n"));
  process.exitCode = 1;
}

/**
 * @param {string} area
 * @param {string} folder or a file at the top of the area
 */
function hasPlace(area, folder) {
  if (!(area in areas)) return false;
  return areas[area].floors === undefined || /\.|^testing$/.test(folder) || getFloor(area, folder) >= 0;
}

/**
 * Counts from the ground; -1 for what lies at the top of the area.
 * @param {string} area
 * @param {string} folder
 */
function getFloor(area, folder) {
  return (areas[area].floors ?? "").split(" ").findIndex((floor) => floor.split("+").includes(folder));
}

/**
 * Says why a file may not import another one; `undefined` when it may.
 * @param {string} path
 * @param {string} name as the import has it
 * @param {boolean} isType
 */
function findFault(path, name, isType) {
  if (name.startsWith("../")) return 'only neighbours have relative names, all others begin with "#"';
  // The texts in all languages belong to everybody.
  if (!name.startsWith("#") || name.startsWith("#locales/")) return undefined;
  const [, area, folder] = path.split("/");
  const [toArea, toFolder] = name.slice(1).split("/");
  const isTest = /\.(test|bench)\.tsx?$|\/testing\//.test(path);
  if (isTest && (toArea === area || toArea === "testing")) return undefined;

  const here = `${area}/${folder}`;
  if (here in narrow && !isTest) {
    const allowed = [here, ...narrow[here].split(" ")];
    if (allowed.includes(toArea) || allowed.includes(`${toArea}/${toFolder}`)) return undefined;
    return `${here} may import only ${narrow[here]}`;
  }
  const { imports, floors, typesFromAbove } = areas[area];
  if (toArea !== area)
    return imports.split(" ").includes(toArea) ? undefined : `${area} may import only ${imports || "itself"}`;
  const steps = inner[here]?.split(" ");
  if (steps && toFolder === folder) {
    const [from, to] = [path.split("/")[3], name.split("/")[2]].map((step) => steps.indexOf(step));
    return from < 0 || to <= from ? undefined : `from the ground up: ${steps.join(", ")}`;
  }
  const floor = getFloor(area, folder);
  if (floor < 0 || getFloor(area, toFolder) <= floor || (isType && typesFromAbove)) return undefined;
  return `${toFolder} stands above ${folder}; from the ground up: ${floors}`;
}
