/*
 * Checks that two point clouds in the same system, one in the north and one in the south, are each
 * placed by the datum shift of their own region. Files are written in memory and served by a
 * stubbed fetch, and the stubbed lookup of coordinate systems answers by latitude. The places read
 * back have to match the degrees from which the files were made.
 */
import proj4 from "proj4";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { AppServices } from "#frontend/AppServices.ts";
import { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { startRealityModels } from "#frontend/maps/startRealityModels.ts";
import { writeTPC } from "#pointcloud/file/writeTPC.ts";
import { TPCFormatInterpreter } from "./TPCFormatInterpreter.ts";

beforeAll(() => AppServices.set({ mapLayerFormatRegistry: new MapLayerFormatRegistry() }));
afterAll(() => {
  AppServices.clear();
  vi.unstubAllGlobals();
  startRealityModels({});
});

const projection = "+proj=utm +zone=10 +ellps=clrk66";
const text = `PROJCS["a",GEOGCS["GCS_North_American_1927",DATUM["D",SPHEROID["Clarke",6378206.4,294.9786982]],
  PRIMEM["Greenwich",0],UNIT["Degree",0.0174532925199433]],PROJECTION["Transverse_Mercator"],
  PARAMETER["Central_Meridian",-123],PARAMETER["Scale_Factor",0.9996],PARAMETER["False_Easting",500000],UNIT["Meter",1]]`;

// The code needs a whole system looked up, the text only the datum beneath its own projection.
test.each(["EPSG:26710", text])("clouds in %.10s lie by the datum of their own region", async (crs) => {
  const shifts = { north: "+towgs84=-7,162,188", south: "+towgs84=-8,159,175" };
  startRealityModels({
    // Asked without a place, it takes latitude 0 and answers with the southern shift, so the
    // northern cloud comes out right only after a second question.
    findCoordinateSystem: async (system, { y } = { x: 0, y: 0 }) => ({
      name: "NAD27",
      proj4: `${system === 26710 ? projection : "+proj=longlat +ellps=clrk66"} ${y > 49 ? shifts.north : shifts.south}`,
      dependsOnPlace: true,
    }),
  });
  const open = async (latitude: number, shift: string) => {
    const [x, y] = proj4(`${projection} ${shift}`).forward([-122, latitude]);
    const file = writeTPC({ crs, positions: new Float64Array([x - 1, y - 1, 0, x + 1, y + 1, 0]), spacing: 1 });
    vi.stubGlobal("fetch", async (_: string, { method, headers }: RequestInit) => {
      // Both ends of a byte range are included, hence the 1 added to the end below.
      const [, from, to] = /bytes=(\d+)-(\d+)/.exec(new Headers(headers).get("range") ?? "") ?? [];
      if (method === "HEAD") return new Response(null, { headers: { "content-length": String(file.length) } });
      return new Response(file.slice(Number(from), Number(to) + 1), { status: 206 });
    });
    return TPCFormatInterpreter.getFileReaderFromBlobFileURL(`https://clouds.test/${latitude}`);
  };
  // Both files are open before either is asked for its place, so the second mustn't change the
  // shift of the first.
  const readers = [await open(55, shifts.north), await open(40, shifts.south)];
  const places = readers.map((reader) => TPCFormatInterpreter.getSpatialLocationAndExtents(reader).location);
  for (const [index, latitude] of [55, 40].entries()) {
    // The shifts differ by metres, while six digits allow only 0.0000005 degrees, some
    // centimetres.
    expect(places[index]?.longitude).toBeCloseTo(-122, 6);
    expect(places[index]?.latitude).toBeCloseTo(latitude, 6);
  }
});
