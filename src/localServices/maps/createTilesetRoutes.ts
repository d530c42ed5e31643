import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisIndex } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { type PublicCall, type Routes, ServiceError } from "#localServices/createRequestListener.ts";
import { buildingToEcef } from "./scanBuilding.ts";
import { sendBytes } from "./sendBytes.ts";
import { type House, writeB3dm, writePnts } from "./writeB3dm.ts";

/** The houses around the building, in metres from its corner. */
export const neighbours: readonly House[] = [
  { low: [-45, 30, 0], high: [-30, 42, 9], color: [0.8, 0.62, 0.5], properties: { name: "Bakery", year: 1924 } },
  { low: [-26, 30, 0], high: [-12, 42, 11], color: [0.86, 0.8, 0.66], properties: { name: "School", year: 1958 } },
  { low: [58, 25, 0], high: [72, 45, 7], color: [0.7, 0.76, 0.8], properties: { name: "Garage", year: 1987 } },
];

/** The annex touches the east wall of the building. It has a tileset of its own, which lies elsewhere and is turned. */
const annex = { low: [37.75, 0, 0], high: [45.75, 12, 4] } as const;
const annexHalves: readonly House[] = [
  { low: [0, 0, 0], high: [6, 8, 4], color: [0.62, 0.7, 0.6], properties: { name: "Annex south", year: 2019 } },
  { low: [6, 0, 0], high: [12, 8, 4], color: [0.55, 0.66, 0.7], properties: { name: "Annex north", year: 2021 } },
];

const toColumns = ({ matrix, origin }: Transform) => [
  ...[matrix.columnX(), matrix.columnY(), matrix.columnZ()].flatMap(({ x, y, z }) => [x, y, z, 0]),
  ...[origin.x, origin.y, origin.z, 1],
];
const quarterTurn = Matrix3d.createRotationAroundAxisIndex(AxisIndex.Z, Angle.createDegrees(90));
/** Turned by a quarter, the annex's length leads to the north. The two movements belong to two documents. */
const outer = Transform.createOriginAndMatrix(Point3d.create(annex.high[0] + 100, annex.low[1], 0), quarterTurn);
const inner = Transform.createTranslationXYZ(0, 100, 0);

function createBox(houses: readonly Pick<House, "low" | "high">[]) {
  const low = [0, 1, 2].map((axis) => Math.min(...houses.map((house) => house.low[axis])));
  const half = [0, 1, 2].map((axis) => (Math.max(...houses.map((house) => house.high[axis])) - low[axis]) / 2);
  const [x, y, z] = half;
  return { box: [...low.map((value, axis) => value + half[axis]), x, 0, 0, 0, y, 0, 0, 0, z] };
}

/** In front of the houses. */
const hedge = { low: [-45, 27, 0], high: [-12, 28.2, 1.4] } as const;
const hedgePoints = Array.from({ length: 6000 }, (_, i): [number, number, number] => {
  const { low, high } = hedge;
  // Evenly over the box.
  const [x, y, z] = [0.8191725134, 0.6710436067, 0.5497004779].map((step) => (i * step) % 1);
  return [low[0] + x * (high[0] - low[0]), low[1] + y * (high[1] - low[1]), z * high[2]];
});

/** Documents, and files made when somebody first asks for them. */
const files: Readonly<Record<string, object | (() => Buffer)>> = {
  "tileset.json": {
    asset: { version: "1.0" },
    geometricError: 100,
    root: {
      boundingVolume: createBox([...neighbours, annex, hedge]),
      geometricError: 50,
      refine: "ADD",
      transform: toColumns(buildingToEcef),
      children: [
        { boundingVolume: createBox(neighbours), geometricError: 0, content: { uri: "houses.b3dm" } },
        {
          boundingVolume: createBox([hedge]),
          geometricError: 0,
          content: { uri: "hedge.pnts" },
        },
        {
          // In the coordinates that the transform leads from.
          boundingVolume: createBox([{ low: [0, 100, 0], high: [12, 108, 4] }]),
          geometricError: 10,
          transform: toColumns(outer),
          content: { uri: "annex/tileset.json" },
        },
      ],
    },
  },
  "annex/tileset.json": {
    asset: { version: "1.0" },
    geometricError: 10,
    root: {
      boundingVolume: createBox(annexHalves),
      geometricError: 0,
      transform: toColumns(inner),
      content: { uri: "annex.b3dm" },
    },
  },
  "houses.b3dm": () => writeB3dm(neighbours),
  "annex/annex.b3dm": () => writeB3dm(annexHalves),
  "hedge.pnts": () => writePnts(hedgePoints, [70, 104, 52]),
};

const send = ({ response, url }: PublicCall) => {
  const name = url.pathname.replace("/maps/tileset/", "");
  const file = Object.hasOwn(files, name) ? files[name] : undefined;
  if (!file) throw new ServiceError(404, "NoTile", "The tileset has no such file");
  if (typeof file !== "function") return file;
  return sendBytes(response, "application/octet-stream", file());
};

/** The houses around the building as 3D tiles. They also serve as the buildings of the whole earth. */
export function createTilesetRoutes(origin: string): Routes<PublicCall> {
  return {
    "GET /maps/terrain/v1/assets/OSMBuildings/endpoint": ({ query }) => {
      if (!query.get("access_token")) throw new ServiceError(401, "InvalidCredentials", "A key is needed");
      return { type: "3DTILES", url: `${origin}/maps/tileset/tileset.json`, accessToken: "buildings-token" };
    },
    "GET /maps/tileset/{file}": send,
    "GET /maps/tileset/{folder}/{file}": send,
  };
}
