import { ObliqueMercator } from "./ObliqueMercator.ts";
import { ObliqueStereographic } from "./ObliqueStereographic.ts";
import type { OperationMethod } from "./OperationMethod.ts";
import { Proj4Projection } from "./Proj4Projection.ts";

/** The parameters of well-known text, with their codes for our own methods and their names for `proj4`. */
const parameters: Readonly<
  Record<string, { readonly proj4: string; readonly kind: "angle" | "length" | "scale"; readonly codes: number[] }>
> = {
  latitudeoforigin: { proj4: "lat_0", kind: "angle", codes: [8801, 8811] },
  latitudeofcenter: { proj4: "lat_0", kind: "angle", codes: [8801, 8811] },
  centralmeridian: { proj4: "lon_0", kind: "angle", codes: [8802, 8812] },
  longitudeofcenter: { proj4: "lon_0", kind: "angle", codes: [8802, 8812] },
  longitudeoforigin: { proj4: "lon_0", kind: "angle", codes: [8802, 8812] },
  standardparallel1: { proj4: "lat_1", kind: "angle", codes: [] },
  standardparallel2: { proj4: "lat_2", kind: "angle", codes: [] },
  azimuth: { proj4: "alpha", kind: "angle", codes: [8813] },
  rectifiedgridangle: { proj4: "gamma", kind: "angle", codes: [8814] },
  xyplanerotation: { proj4: "gamma", kind: "angle", codes: [8814] },
  scalefactor: { proj4: "k_0", kind: "scale", codes: [8805, 8815] },
  falseeasting: { proj4: "x_0", kind: "length", codes: [8806, 8816] },
  falsenorthing: { proj4: "y_0", kind: "length", codes: [8807, 8817] },
};

/** These say nothing but what is in the name of the projection. */
const needlessParameters = new Set(["pseudostandardparallel1", "xscale", "yscale", "auxiliaryspheretype"]);

/** The projections that `proj4` computes, by their names in well-known text. */
const projections: Readonly<Record<string, string>> = {
  transversemercator: "tmerc",
  transversemercatorsouthorientated: "tmerc +axis=wsu",
  gausskruger: "tmerc",
  mercator: "merc",
  mercator1sp: "merc",
  mercator2sp: "merc",
  lambertconformalconic: "lcc",
  lambertconformalconic1sp: "lcc",
  lambertconformalconic2sp: "lcc",
  albersconicequalarea: "aea",
  albers: "aea",
  lambertazimuthalequalarea: "laea",
  stereographic: "stere",
  cassinisoldner: "cass",
  cassini: "cass",
  krovak: "krovak",
  azimuthalequidistant: "aeqd",
  equidistantconic: "eqdc",
  polyconic: "poly",
  cylindricalequalarea: "cea",
  newzealandmapgrid: "nzmg",
  equalearth: "eqearth",
  hotineobliquemercator: "omerc +no_uoff",
  hotineobliquemercatorazimuthnaturalorigin: "omerc +no_uoff",
  rectifiedskeworthomorphicnaturalorigin: "omerc +no_uoff",
  swissobliquecylindrical: "somerc",
};

const obliqueMercators = new Set([
  "hotineobliquemercatorazimuthcenter",
  "rectifiedskeworthomorphiccenter",
  "obliquemercator",
]);
const polarStereographics = new Set(["polarstereographic", "stereographicnorthpole", "stereographicsouthpole"]);

/** Letter case, underscores and blanks don't count. */
const normalize = (name: string) => name.toLowerCase().replace(/[\s_-]/g, "");

export interface ProjectionParameter {
  readonly name: string;
  readonly value: number;
}

/**
 * Finds how a projection is computed.
 * @param toRadians and `toMetres` convert from the units of the text
 * @param countsFromNorth whether the first coordinate leads to the south, and the second one to the west
 */
export function createProjectionMethod(
  projectionName: string,
  given: readonly ProjectionParameter[],
  toRadians: (value: number) => number,
  toMetres: (value: number) => number,
  countsFromNorth = given.some(({ name, value }) => normalize(name) === "xscale" && value === 1),
): OperationMethod {
  const needed = given.filter((parameter) => !needlessParameters.has(normalize(parameter.name)));
  const found = needed.map(({ name, value }) => {
    const known = parameters[normalize(name)];
    if (!known) throw new Error(`Unknown parameter "${name}" of projection "${projectionName}"`);
    const standard = known.kind === "angle" ? toRadians(value) : known.kind === "length" ? toMetres(value) : value;
    return { ...known, standard };
  });
  const byCode = found.flatMap(({ codes, standard: value }) => codes.map((code) => ({ code, value })));
  const name = normalize(projectionName);
  if (name === "obliquestereographic" || name === "doublestereographic") {
    return new ObliqueStereographic(ObliqueStereographic.CODE, "Oblique Stereographic", byCode);
  }
  if (obliqueMercators.has(name)) {
    const azimuth = byCode.find(({ code }) => code === 8813)?.value ?? 0;
    // Texts without the angle of the grid mean that of the initial line.
    const hasGridAngle = byCode.some(({ code }) => code === 8814);
    const all = hasGridAngle ? byCode : [...byCode, { code: 8814, value: azimuth }];
    return new ObliqueMercator(ObliqueMercator.CODE, "Oblique Mercator", all);
  }
  // A map of the web treats the earth as a ball.
  if (name === "mercatorauxiliarysphere") return new Proj4Projection(projectionName, "EPSG:3857", "EPSG:4326");
  const isPolar = polarStereographics.has(name);
  const projection = isPolar ? "stere" : projections[name];
  if (!projection) throw new Error(`Unknown projection "${projectionName}"`);
  const texts = found.map(({ proj4, kind, standard }) => {
    const text = String(kind === "angle" ? (standard * 180) / Math.PI : standard);
    // The latitude is that of the true scale: the origin is the pole.
    if (isPolar && kind === "angle" && proj4.startsWith("lat"))
      return `+lat_0=${Math.sign(standard) * 90} +lat_ts=${text}`;
    return `+${renameParameter(projection, proj4)}=${text}`;
  });
  if (countsFromNorth) texts.push("+axis=swu");
  return new Proj4Projection(projectionName, [`+proj=${projection}`, ...texts].join(" "));
}

/** Some projections have other names for the same. */
function renameParameter(projection: string, name: string): string {
  if (["merc", "cea"].includes(projection) && name === "lat_1") return "lat_ts";
  if (projection.startsWith("omerc") && name === "lon_0") return "lonc";
  return name;
}
