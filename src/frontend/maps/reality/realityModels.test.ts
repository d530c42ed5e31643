/*
 * Runs reality models from address to tile content without a network. Each test serves its files
 * through a stubbed fetch that writes down the requests, opens a source or a tree on them, and
 * compares ranges, addresses or reports with what the files say. The tests share one blank
 * connection and one set of app services, so stubs, clock and the list of requests are put back
 * after each of them. Small tables at the end of the file and in its middle check the functions
 * that work on addresses alone.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { RealityDataFormat, RealityDataProvider } from "#common/display/RealityDataSourceKey.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { startRealityModels } from "#frontend/maps/startRealityModels.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { TestRenderSystem } from "#frontend/tiles/testing/TestRenderSystem.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import { assembleUrl } from "./expandSubTree.ts";
import { isValidSASToken } from "./isValidSASToken.ts";
import { OrreryIonAssetProvider } from "./OrreryIonAssetProvider.ts";
import type { RealityDataAccess } from "./RealityDataAccess.ts";
import { RealityDataSource } from "./RealityDataSource.ts";
import type { RealityModelTile } from "./RealityModelTile.ts";
import { RealityModelTileTree } from "./RealityModelTileTree.ts";

const { Pellora, TilesetUrl } = RealityDataProvider;
const { ThreeDTile } = RealityDataFormat;
let varnix: BlankConnection;
let requests: { readonly url: string; readonly headers: unknown }[] = [];

beforeAll(() => {
  const mapLayerFormatRegistry = new MapLayerFormatRegistry();
  // Stands in for asking people whether a server may be used. One origin is refused, so that a
  // test can show that no request goes there.
  mapLayerFormatRegistry.servers.confirm = async (origin) => origin !== "https://refused.test";
  AppServices.set({ tileAdmin: new TileAdmin(), renderSystem: new TestRenderSystem(), mapLayerFormatRegistry });
  varnix = BlankConnection.create({ name: "test" });
  startRealityModels({});
});
// Needed after each test: the list would otherwise carry over into the next comparison, and the
// fake clock of the signature test would go on standing still.
afterEach(() => {
  requests = [];
  vi.unstubAllGlobals();
  vi.useRealTimers();
});
afterAll(async () => {
  await varnix.close();
  AppServices.tileAdmin.onShutDown();
  // Comes last, because the line above still takes the tile admin from the services.
  AppServices.clear();
});

/**
 * Files are found by path alone, so host and query play no part in the answer and are checked
 * through the list of requests instead. Bytes go out as they are, other values as JSON, and an
 * unknown path gets 404.
 */
function serve(files: Readonly<Record<string, unknown>>): void {
  vi.stubGlobal("fetch", async (url: string, init?: RequestInit) => {
    // Written down before the file is looked up, so requests that end in 404 count too.
    requests.push({ url, headers: Object.fromEntries(new Headers(init?.headers)) });
    const file = files[new URL(url).pathname];
    if (file instanceof Uint8Array) return new Response(Uint8Array.from(file));
    return file ? Response.json(file) : new Response(null, { status: 404 });
  });
}

/**
 * A cube with its middle at x, reaching 1 to each side.
 */
const box = (x: number) => ({ box: [x, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1] });
/**
 * The matrix is written column by column, so the shift stands in the last four numbers.
 */
const moveBy = (x: number) => [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, 0, 0, 1];

test("a nested tileset keeps the transforms of both documents; its files belong to its folder", async () => {
  const inner = { boundingVolume: box(1), transform: moveBy(10), content: { uri: "../a.b3dm" } };
  const far = { boundingVolume: box(0), content: { uri: "https://else.test/b.b3dm" } };
  const refused = { boundingVolume: box(0), content: { uri: "https://refused.test/c.b3dm" } };
  // The root of the nested document keeps the shift by 10 and loses its content. Its first child
  // has the content and no shift, so that child can be in the right place only if the shift is
  // handed down.
  const nested = { ...inner, content: undefined, children: [{ ...inner, transform: undefined }, far, refused] };
  const root = {
    boundingVolume: { sphere: [0, 0, 0, 2000] },
    refine: "ADD",
    children: [{ boundingVolume: box(11), transform: moveBy(100), content: { uri: "sub/x/tileset.json" } }],
  };
  serve({ "/t/tileset.json": { root }, "/t/sub/x/tileset.json": { root: nested } });
  const key = { provider: TilesetUrl, format: ThreeDTile, id: "https://own.test/t/tileset.json?sig=secret" };
  const tree = await RealityModelTileTree.createRealityModelTileTree(key, varnix, "0x1", undefined);
  if (!tree) throw new Error("There is no tree");
  // Children are loaded level by level; the nested document is fetched on the way, and its leaves
  // appear with the third call.
  const [outer] = (await tree.loader.loadChildren(tree.rootTile as RealityModelTile)) as RealityModelTile[];
  const [middle] = (await tree.loader.loadChildren(outer)) as RealityModelTile[];
  const leaves = (await tree.loader.loadChildren(middle)) as RealityModelTile[];
  // The box lies at 1, the nested root moves it by 10 and the outer tile by 100, which makes 111.
  // Losing either transform would give 101 or 11.
  expect(leaves[0].range.center.x).toBe(111);
  // "../a.b3dm" is meant from the folder "sub/x/", so it becomes "sub/a.b3dm" as seen from the
  // outermost document. Full addresses stay as they are.
  expect(leaves.map(({ contentUrl }) => contentUrl)).toEqual([
    "sub/a.b3dm",
    "https://else.test/b.b3dm",
    "https://refused.test/c.b3dm",
  ]);
  // None of these contents is served, so the requests fail. Only the addresses that were asked for
  // matter here.
  for (const leaf of leaves) await tree.loader.requestTileContent(leaf).catch(() => {});
  // Nobody has allowed the last one.
  expect(requests.map(({ url }) => url)).toEqual([
    "https://own.test/t/tileset.json?sig=secret",
    "https://own.test/t/sub/x/tileset.json?sig=secret",
    "https://own.test/t/sub/a.b3dm?sig=secret",
    "https://else.test/b.b3dm",
  ]);
  tree.dispose();
});

test("a composite shows copies of a model that lies in a file of its own", async () => {
  const encode = (text: string) => new TextEncoder().encode(text);
  // Puts the numbers as 32-bit words in front of the parts and copies everything byte by byte, so
  // parts of any length can follow each other.
  const join = (words: number[], ...parts: Uint8Array[]) =>
    Uint8Array.from([new Uint8Array(Uint32Array.from(words).buffer), ...parts].flatMap((part) => [...part]));
  const table = encode(JSON.stringify({ INSTANCES_LENGTH: 2, POSITION: { byteOffset: 0 } }));
  // Two places with three floats each, 24 bytes in all; the second copy stands 50 further along x.
  const places = new Uint8Array(Float32Array.of(0, 0, 0, 50, 0, 0).buffer);
  // The spaces at the end are a part of the stored address, yet the request expected below has
  // none of them.
  const address = encode("../tree.gltf  ");
  // The eight words at the front take 32 bytes; the length counts them along with the three parts.
  const length = 32 + table.length + places.length + address.length;
  const copies = join([0x6d643369, 1, length, table.length, places.length, 0, 0, 0], table, places, address);
  // The composite puts four words, thus 16 bytes, before the copies. Each address counts from the
  // file that names it: "../tree.gltf" from "wood/", and "tree.bin" from the model.
  serve({
    "/t/tileset.json": { root: { boundingVolume: box(0), content: { uri: "wood/trees.cmpt" } } },
    "/t/wood/trees.cmpt": join([0x74706d63, 1, 16 + length, 1], copies),
    "/t/tree.gltf": {
      asset: { version: "2.0" },
      nodes: [{ mesh: 0 }],
      meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
      accessors: [{ bufferView: 0, componentType: 5126, count: 3, type: "VEC3" }],
      bufferViews: [{ buffer: 0, byteLength: 36 }],
      buffers: [{ uri: "tree.bin", byteLength: 36 }],
    },
    "/t/tree.bin": new Uint8Array(Float32Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0).buffer),
  });
  const key = { provider: TilesetUrl, format: ThreeDTile, id: "https://own.test/t/tileset.json?sig=secret" };
  const tree = await RealityModelTileTree.createRealityModelTileTree(key, varnix, "0x1", undefined);
  if (!tree) throw new Error("There is no tree");
  const tile = tree.rootTile as RealityModelTile;
  const data = await tree.loader.requestTileContent(tile);
  const { contentRange } = await tree.loader.loadTileContent(tile, data ?? "", AppServices.renderSystem);
  // The triangle is 1 wide and its second copy begins at 50, so both together reach 51. A single
  // copy would give 1.
  expect(contentRange?.xLength()).toBeCloseTo(51, 3);
  // The first two requests are the tileset and the composite. Those of the model and its buffer
  // carry the signature as well.
  expect(requests.slice(2).map(({ url }) => url)).toEqual([
    "https://own.test/t/tree.gltf?sig=secret",
    "https://own.test/t/tree.bin?sig=secret",
  ]);
  tree.dispose();
});

test("a model is reported whose tiles need an unknown extension", async () => {
  // Of the two extensions that the model requires, the error must name just the one that can't be
  // read.
  serve({
    "/t/tileset.json": { root: { boundingVolume: box(0), content: { uri: "a.gltf" } } },
    "/t/a.gltf": {
      asset: { version: "2.0" },
      extensionsRequired: ["KHR_mesh_quantization", "EXT_other_compression"],
      nodes: [{ mesh: 0 }],
      meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
      accessors: [{ bufferView: 0, componentType: 5122, count: 3, type: "VEC3" }],
      bufferViews: [{ buffer: 0, byteLength: 24 }],
      buffers: [{ byteLength: 24 }],
    },
  });
  const key = { provider: TilesetUrl, format: ThreeDTile, id: "https://own.test/t/tileset.json" };
  const tree = await RealityModelTileTree.createRealityModelTileTree(key, varnix, "0x1", undefined);
  if (!tree) throw new Error("There is no tree");
  const reported: string[] = [];
  // The listener is removed when the test's scope ends, even if an expectation fails before that;
  // the connection is shared with the other tests.
  using _ = { [Symbol.dispose]: varnix.tiles.onIncompleteRealityModel.addListener((id) => reported.push(id)) };
  const tile = tree.rootTile as RealityModelTile;
  const data = await tree.loader.requestTileContent(tile);
  // Not awaited here, since the rejection itself is what the next line expects.
  const content = tree.loader.loadTileContent(tile, data ?? "", AppServices.renderSystem);
  await expect(content).rejects.toThrow("unknown extensions: EXT_other_compression");
  // Reported once, under the model id with which the tree was made.
  expect(reported).toEqual(["0x1"]);
  tree.dispose();
});

test.each([
  ["several contents in a tile", { contents: [{ uri: "a.b3dm" }] }, true],
  ["tiles that follow a rule", { content: { uri: "{level}/{x}.glb" }, implicitTiling: {} }, true],
  ["plain tiles", { content: { uri: "a.b3dm" } }, false],
])("a tileset with %s says whether all of it can be shown", async (_, tile, expected) => {
  // The same tiles are reached in two ways: directly as the root document "c.json", and through
  // "b.json", which a tile of "tileset.json" names.
  const inner = { boundingVolume: box(0), children: [{ boundingVolume: box(0), ...tile }] };
  serve({
    "/t/tileset.json": {
      root: { boundingVolume: box(0), children: [{ boundingVolume: box(0), content: { uri: "b.json" } }] },
    },
    "/t/b.json": { root: inner },
    "/t/c.json": { root: inner },
  });
  const load = async (name: string) => {
    const key = { provider: TilesetUrl, format: ThreeDTile, id: `https://own.test/t/${name}.json` };
    const tree = await RealityModelTileTree.createRealityModelTileTree(key, varnix, "0x1", undefined);
    if (!tree) throw new Error("There is no tree");
    return tree;
  };
  const direct = await load("c");
  // Known as soon as the tree is there, before children are loaded.
  expect(direct.loader.hasUnknownTiles).toBe(expected);
  const [child] = (await direct.loader.loadChildren(direct.rootTile as RealityModelTile)) as RealityModelTile[];
  // An address with placeholders in braces must not be taken for that of a file, so such a tile
  // has no content at all.
  expect(child.contentUrl).toBe(expected ? undefined : "a.b3dm");
  const nested = await load("tileset");
  // The outer document has only plain tiles. The answer can change once the nested one has been
  // read, so it isn't final when the tree has just been made.
  expect(nested.loader.hasUnknownTiles).toBe(false);
  const [outer] = (await nested.loader.loadChildren(nested.rootTile as RealityModelTile)) as RealityModelTile[];
  await nested.loader.loadChildren(outer);
  expect(nested.loader.hasUnknownTiles).toBe(expected);
  direct.dispose();
  nested.dispose();
});

test.each([
  ["a/b/", "x.b3dm", "a/b/x.b3dm"],
  ["a/b/c/", "../x.b3dm", "a/b/x.b3dm"],
  ["a/b/", "/x.b3dm", "x.b3dm"],
  ["a/b/tileset.json", "x.b3dm", "a/b/x.b3dm"],
  ["a/", "./x.b3dm", "a/x.b3dm"],
  ["a/b/c/", "../../x.b3dm", "a/x.b3dm"],
])("%s with %s", (prefix, url, expected) => {
  // With "a/b/c/" and "../x.b3dm", the folders a, b and c lose their last one, which leaves
  // "a/b/x.b3dm". A file name at the end of the prefix is dropped, and a slash at the start of the
  // address leads back to the outermost folder.
  expect(assembleUrl(prefix, url)).toBe(expected);
});

test("data of the cloud get another signature once the first one has run out", async () => {
  // Expiry is compared with the current time, so the clock has to be in the test's hands.
  vi.useFakeTimers({ now: Date.UTC(2030, 0, 1) });
  let signatures = 0;
  const access: RealityDataAccess = {
    getRealityDataUrl: async (daxelId, id) => `https://api.test/${daxelId}/${id}`,
    getRealityData: async (_token, _daxelId, id) => ({
      id,
      rootDocument: "a/root.json",
      // Each call hands out an address that is good for one hour, with a number that counts the
      // calls. The number in a request thus tells which address it used.
      getBlobUrl: async (_, path) => {
        const end = new Date(Date.now() + 3_600_000).toISOString();
        return new URL(`https://blobs.test/${path}?se=${end}&sig=${++signatures}`);
      },
    }),
  };
  startRealityModels({ access, getAccessToken: async () => "token" });
  serve({ "/a/root.json": { root: {} }, "/a/b.json": {} });
  const source = await RealityDataSource.fromKey({ provider: Pellora, format: ThreeDTile, id: "7" }, "project");
  expect(await source?.getServiceUrl()).toBe("https://api.test/project/7");
  await source?.getRootDocument();
  await source?.getTileJson("b.json");
  // 3,700 seconds pass, 100 more than the address is good for.
  vi.advanceTimersByTime(3_700_000);
  await source?.getTileJson("b.json");
  // The root document and the first tile file share one signature; the same file asked for again
  // after the hour brings the second.
  expect(requests.map(({ url }) => new URL(url).searchParams.get("sig"))).toEqual(["1", "1", "2"]);
  startRealityModels({});
  // Without access to the cloud, a key of this provider leads to no source.
  expect(await RealityDataSource.fromKey({ provider: Pellora, format: ThreeDTile, id: "7" })).toBeUndefined();
});

test("a view makes room for reality data that come later and reach far beyond the project", async () => {
  // The last three numbers are the upright half axis, so the box reaches from -500 to 500, far
  // above a view set up with sizes of 5 and 10.
  serve({ "/high/tileset.json": { root: { boundingVolume: { box: [0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 500] } } } });
  const view = SpatialViewState.createBlank(varnix, { x: -5, y: -5, z: -5 }, { x: 10, y: 10, z: 10 });
  const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 100, 100) });
  // Drawn once before the model is attached, so the view has already settled on the depth of the
  // small project.
  viewport.renderFrame();
  const id = "https://own.test/high/tileset.json";
  const rdSourceKey = { provider: TilesetUrl, format: ThreeDTile, id };
  view.displayStyle.attachRealityModel({ tilesetUrl: id, rdSourceKey });
  viewport.renderFrame();
  // The tree has to be there before the next frame, as the extent of the model isn't known
  // earlier.
  await view.displayStyle.contextRealityModelStates[0].treeRef?.treeOwner.loadTree();
  viewport.renderFrame();
  // Depth in this space runs from 0 to 1, so the top of the model must come out below 1 to lie
  // within the view.
  expect(viewport.worldToNpc({ x: 0, y: 0, z: 500 }).z).toBeLessThan(1);
  viewport.dispose();
});

test.each([
  ["https://blobs.test/x?se=2020-01-01T00:00:00Z", false],
  ["?se=2999-01-01T00:00:00Z", true],
  ["sig=1", false],
  ["https://blobs.test/x?se=soon", false],
])("whether %s is still good", (address, expected) => {
  // An address with no expiry, or with one that is no date, gives NaN, and every comparison with
  // NaN is false. A query alone works with or without its question mark.
  expect(isValidSASToken(address)).toBe(expected);
});

test.each([
  ["$OrreryIonAsset=123:key", { id: 123, key: "key" }],
  ["$OrreryIonAsset=123", undefined],
  ["$OrreryIonAsset=1:2:3", undefined],
  ["$OrreryIonAsset=x1:key", undefined],
])("the asset in %s", (url, expected) => {
  // Exactly a number and a key are expected, divided by one colon. No key, a third part or letters
  // in the number give undefined, and the number comes back as a number, not as text.
  expect(OrreryIonAssetProvider.parseOrreryUrl(url)).toEqual(expected);
});
