/*
 * Serves two fixed records of reality data: one route describes a record, the other hands out a
 * signed address of the folder with its files. Both look the record up through the same helper, so
 * an unknown id ends as a 404 in either.
 */
import { sampleRealityData } from "#backend/sample/realityData.ts";
import { DefaultSupportedTypes } from "#common/display/RealityDataSourceKey.ts";
import { sampleDaxelId } from "./addSampleData.ts";
import { type Call, type Routes, ServiceError } from "./createRequestListener.ts";
import type { SignedAddresses } from "./SignedAddresses.ts";

/** What was measured around the sample building. The files are those of the made-up place. */
const records = [
  {
    id: sampleRealityData.scan.id,
    displayName: sampleRealityData.scan.name,
    type: DefaultSupportedTypes.TPC,
    rootDocument: "site.tpc",
    folder: "/maps/clouds",
  },
  {
    id: sampleRealityData.houses.id,
    displayName: sampleRealityData.houses.name,
    type: DefaultSupportedTypes.RealityMesh3dTiles,
    rootDocument: "tileset.json",
    folder: "/maps/tileset",
  },
];

/** Reality data of projects, and where their files are. */
export function createRealityDataRoutes(origin: string, signed: SignedAddresses): Routes {
  const find = ({ params }: Call) => {
    const record = records.find(({ id }) => id === params.id);
    if (record) return record;
    throw new ServiceError(404, "RealityDataNotFound", "There are no such reality data");
  };
  return {
    "GET /realitydata/{id}": (call) => {
      // Takes the folder out of the answer; clients learn it through the read access route,
      // together with a signature.
      const { folder: _, ...record } = find(call);
      return { realityData: { ...record, daxelId: sampleDaxelId } };
    },
    "GET /realitydata/{id}/readaccess": (call) => {
      const { folder } = find(call);
      // The signature stands in the query, so a client puts the name of a file, such as
      // `tileset.json`, before the question mark.
      return { _links: { containerUrl: { href: `${origin}${folder}?${signed.sign(folder, "r")}` } } };
    },
  };
}
