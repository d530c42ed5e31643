/*
 * Draws point clouds, terrain with pictures, and a ground that is classified, masked or draped,
 * and checks single pixels for their colour and feature. Each test sets up a scene, shows graphics
 * in it and looks at a few places that were chosen to lie within certain boxes or strips. The
 * scene keeps its plan, flags and graphics between steps, so later expectations of a test build on
 * earlier ones. At the end, the count that `disposeAndCount` returns has to be 0, for which tests
 * first dispose of the batches, terrain and textures that they hold themselves.
 */
import { describe, expect, test } from "vitest";
import { PlanarClipMaskSettings } from "#common/display/PlanarClipMaskSettings.ts";
import {
  type PointCloudDisplayProps,
  RealityModelDisplaySettings,
} from "#common/display/RealityModelDisplaySettings.ts";
import { SpatialClassifier, SpatialClassifierInsideDisplay } from "#common/display/SpatialClassifiers.ts";
import { ThematicDisplay, ThematicDisplayMode } from "#common/display/ThematicDisplay.ts";
import { Frustum } from "#common/frustum/Frustum.ts";
import { BatchType } from "#common/render/BatchType.ts";
import { Feature } from "#common/render/Feature.ts";
import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { QParams2d } from "#common/render/QPoint2d.ts";
import { QParams3d } from "#common/render/QPoint3d.ts";
import { RenderTextureType } from "#common/render/RenderTexture.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { GraphicBranch, type GraphicBranchOptions } from "#frontend/render/GraphicBranch.ts";
import { PixelGeometryType } from "#frontend/render/Pixel.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { readPntsContent } from "#frontend/tiles/gltf/readPntsContent.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { box, createBoxMesh, createScene, lime, shownColors, type TestBox } from "./testing/TestScene.ts";

const { red, green, blue, white } = shownColors;

/** In metres. Many tiles have their places from the earth's centre on. */
const earthRadius = 6_371_000.3;

/** Returns a tile of points: three numbers each, of which 65,536 represent `size` metres. */
function createPnts(points: Uint16Array, colors: Uint8Array, size: number): Uint8Array<ArrayBuffer> {
  // Both offsets count from the start of the binary part, where the colours follow the points.
  const table = {
    POINTS_LENGTH: points.length / 3,
    POSITION_QUANTIZED: { byteOffset: 0 },
    QUANTIZED_VOLUME_OFFSET: [0, 0, 0],
    QUANTIZED_VOLUME_SCALE: [size, size, size],
    RTC_CENTER: [earthRadius, 0, 0],
    RGB: { byteOffset: points.byteLength },
  };
  // JSON may end in spaces. The fixed length keeps the points behind it at an even offset, as
  // numbers of two bytes need.
  const json = new TextEncoder().encode(JSON.stringify(table).padEnd(256));
  const length = 28 + json.length + points.byteLength + colors.length;
  // Seven numbers of four bytes make the 28 above. The last two are zero, as there is no batch
  // table.
  const header = Uint32Array.of(0x73746e70, 1, length, json.length, points.byteLength + colors.length, 0, 0);
  // Takes the whole buffer of each part, so none of them may be a view of a piece of a larger one.
  return Uint8Array.from([header, json, points, colors].flatMap((part) => [...new Uint8Array(part.buffer)]));
}

test("draws measured points as large as their space, darker where others lie before them", () => {
  const scene = createScene();
  // A wall of points with a step in its middle: the left half lies further back.
  const points: number[] = [];
  // A step of 655 is about 0.1 of the 10 units, so 100 by 80 points cover 10 by 8 units. The depth
  // of 32768 is 5 units.
  for (let z = 0; z < 80; z++) for (let x = 0; x < 100; x++) points.push(x * 655, x < 50 ? 32768 : 0, z * 655);
  // The second of each three numbers is green.
  const colors = Uint8Array.from({ length: points.length }, (_, i) => (i % 3 === 1 ? 255 : 0));
  const { graphic: batch } = readPntsContent(createPnts(Uint16Array.from(points), colors, 10), {
    modelId: "0x21",
    system: scene.system,
    isLeaf: true,
    transformToRoot: Transform.createTranslationXYZ(0.05 - earthRadius, 0, 0.05),
  });
  if (!batch) throw new Error("There is no point cloud");
  // Shows the same batch in a new branch each time, so that nothing but the settings differs.
  const show = (settings?: PointCloudDisplayProps) => {
    const branch = new GraphicBranch();
    branch.realityModelDisplaySettings = RealityModelDisplaySettings.fromJSON({ pointCloud: settings });
    branch.add(batch);
    scene.show(scene.system.createGraphicBranch(branch, Transform.createIdentity()));
    // Column 48 is on the further half, two pixels from the step, and so within the radius of 3
    // used below. The others are far from it.
    return [20, 48, 80].map((x) => scene.getColor(x, 40));
  };
  expect(show()).toEqual([green, green, green]);
  expect(scene.getPixel(20, 40)).toMatchObject({ feature: { elementId: "0x21" }, type: PixelGeometryType.Surface });
  for (const edlMode of ["on", "full"] as const) {
    const [left, edge, right] = show({ edlMode, edlRadius: 3 });
    expect([left, right]).toEqual([green, green]);
    // Just the side that lies further back is darkened, by the nearer points beside it.
    expect(edge[1]).toBeLessThan(200);
  }
  // The flag stays on for both themes below.
  scene.changePlan({ viewFlags: scene.plan.viewFlags.with("thematicDisplay", true) });
  const showTheme = (displayMode: ThematicDisplayMode) => {
    scene.changePlan({ thematic: ThematicDisplay.fromJSON({ displayMode, axis: [0, 0, 1], range: [0, 4] }) });
    return show()[0];
  };
  expect(showTheme(ThematicDisplayMode.Height), "coloured by height").not.toEqual(green);
  expect(showTheme(ThematicDisplayMode.Slope), "points have no slope").toEqual(green);
  batch.dispose();
  expect(scene.disposeAndCount()).toBe(0);
});

/** Returns a piece of terrain that fills the view, and a texture of each colour. */
function createTerrain({ system }: ReturnType<typeof createScene>, colors: readonly (readonly number[])[]) {
  const full = 65535;
  // An upright rectangle at y = 0: the largest number stands for 10 in x and for 8 in z. Its
  // texture coordinates run from 0 to 1 along both.
  const realityMesh = system.createRealityMesh({
    positions: {
      points: Uint16Array.of(0, 0, 0, full, 0, 0, full, 0, full, 0, 0, full),
      params: QParams3d.fromRange({ low: { x: 0, y: 0, z: 0 }, high: { x: 10, y: 1, z: 8 } }),
    },
    uvs: {
      points: Uint16Array.of(0, 0, full, 0, full, full, 0, full),
      params: QParams2d.fromRange({ low: { x: 0, y: 0 }, high: { x: 1, y: 1 } }),
    },
    indices: Uint16Array.of(0, 1, 2, 0, 2, 3),
  });
  if (!realityMesh) throw new Error("The corners make no mesh");
  const textures = colors.map((color) =>
    system.createTexture({
      ownership: "external",
      type: RenderTextureType.TileSection,
      image: { source: { width: 1, height: 1, data: Uint8Array.from(color) } },
    }),
  );
  return { realityMesh, textures };
}

test("lays any number of pictures over a piece of terrain, in their order", () => {
  const scene = createScene();
  // From (0, 0, 240) to (208, 0, 32), so that each strip can be told from its neighbours.
  const colors = Array.from({ length: 14 }, (_, i) => [16 * i, 0, 240 - 16 * i, 255]);
  const { realityMesh, textures } = createTerrain(scene, colors);
  const features = new FeatureTable(15, "0x1");
  // From 0x21 to 0x2f. The first is the terrain itself, and picture `i` has the feature after it.
  const ids = Array.from({ length: 15 }, (_, i) => `0x${(33 + i).toString(16)}`);
  for (const id of ids) features.insert(new Feature(id));
  // Each leaves a strip of the one below it. The last one is seen through.
  const pictures = textures.map((texture, i) => ({
    texture,
    rectangle: { low: { x: i / 14, y: 0 }, high: { x: 1, y: 1 } },
    featureIndex: i + 1,
    transparency: i === 13 ? 0.5 : 0,
  }));
  const graphic = scene.system.createRealityMeshGraphic({
    realityMesh,
    baseColor: lime,
    features: PackedFeatureTable.pack(features),
    pictures,
  });
  if (!graphic) throw new Error("There is no terrain");
  scene.show(graphic);
  // The middle of each strip in a view 100 pixels wide: column 3 for the first, 96 for the last.
  const places = colors.map((_, i) => Math.floor(((i + 0.5) / 14) * 100));
  // Halfway between the last two colours, (192, 0, 48) and (208, 0, 32).
  const mixed = [200, 0, 40, 255];
  expect(places.map((x) => scene.getColor(x, 40))).toEqual([...colors.slice(0, 13), mixed]);
  expect(places.map((x) => scene.getPixel(x, 40).feature?.elementId)).toEqual(ids.slice(1));
  graphic.dispose();
  for (const resource of [realityMesh, ...textures]) resource.dispose();
  expect(scene.disposeAndCount()).toBe(0);
});

test("lays pictures over a piece of terrain, each a feature of its own", () => {
  const scene = createScene();
  const { realityMesh, textures } = createTerrain(scene, [blue, red]);
  const features = new FeatureTable(3, "0x1");
  for (const id of ["0x21", "0x22", "0x23"]) features.insert(new Feature(id));
  // The first reaches beyond the terrain on the left. The two overlap from 0.4 to 0.6.
  const [left, right] = [
    { low: { x: -1, y: 0 }, high: { x: 0.6, y: 1 } },
    { low: { x: 0.4, y: 0 }, high: { x: 1, y: 1 } },
  ];
  const bare = scene.system.createRealityMeshGraphic({ realityMesh, baseColor: lime });
  if (!bare) throw new Error("There is no terrain");
  scene.show(bare);
  expect(scene.getColor(20, 40), "before there are pictures").toEqual(green);
  // The mesh outlives this graphic: the next one is made from it.
  bare.dispose();
  const graphic = scene.system.createRealityMeshGraphic({
    realityMesh,
    baseColor: lime,
    features: PackedFeatureTable.pack(features),
    pictures: [
      { texture: textures[0], rectangle: left, featureIndex: 1 },
      {
        texture: textures[1],
        rectangle: right,
        clip: { low: { x: 0, y: 0 }, high: { x: 0.7, y: 1 } },
        featureIndex: 2,
        transparency: 0.5,
      },
    ],
  });
  if (!graphic) throw new Error("There is no terrain");
  scene.show(graphic);
  // At 0.2 there is the first picture alone, and at 0.5 the second one over it, half transparent.
  // At 0.9 the second is cut off by its clip, which ends at 0.7, and the terrain shows.
  const look = () => [20, 50, 90].map((x) => [scene.getColor(x, 40), scene.getPixel(x, 40).feature?.elementId]);
  expect(look()).toEqual([
    [blue, "0x22"],
    [[128, 0, 128, 255], "0x23"],
    [green, "0x21"],
  ]);
  // Themes take the place of pictures.
  const thematic = ThematicDisplay.fromJSON({ displayMode: 0, axis: [0, 0, 1], range: [0, 8] });
  scene.changePlan({ thematic, viewFlags: scene.plan.viewFlags.with("thematicDisplay", true) });
  // Near the top of the terrain, and so near the end of the range. The same column was blue
  // before.
  expect(scene.getColor(20, 3)[0]).toBeGreaterThan(230);
  graphic.dispose();
  for (const resource of [realityMesh, ...textures]) resource.dispose();
  expect(scene.disposeAndCount()).toBe(0);
});

describe("tells the parts of a ground apart", () => {
  /** A green ground of 10 by 8 units, seen from above, with a row of points to look at. */
  const createGround = () => {
    const scene = createScene();
    // Looks down along z. The range reaches from -5 to 20 to hold the elements below the ground as
    // well as those above it.
    scene.changePlan({ frustum: Frustum.fromRange({ low: { x: 0, y: 0, z: -5 }, high: { x: 10, y: 8, z: 20 } }) });
    const ground = scene.createBoxes([box("0x21", [0, 0, 0], [10, 8, 1], lime)]);
    const showGround = (options: GraphicBranchOptions, ...others: RenderGraphic[]) => {
      const branch = new GraphicBranch();
      branch.realityModelDisplaySettings = RealityModelDisplaySettings.defaults;
      branch.add(ground);
      scene.show(scene.system.createGraphicBranch(branch, Transform.createIdentity(), options), ...others);
    };
    // Ten pixels make a unit, so these are at x = 1.5, 4.5 and 7.5, where the tests below put
    // their boxes.
    const look = () =>
      [15, 45, 75].map((x) => [scene.getColor(x, 40), scene.getPixel(x, 40).feature?.elementId] as const);
    return { scene, showGround, look };
  };
  const { Dimmed, ElementColor } = SpatialClassifierInsideDisplay;
  // The ground's green at three fifths: 0.6 * 255 = 153.
  const dimmed = [0, 153, 0, 255];

  test("by elements above and below it, with holes below others", () => {
    const { scene, showGround, look } = createGround();
    const classifierOrDrape = scene.system.createPlanarClassifier();
    const classifier = new SpatialClassifier("0x1", "", { inside: ElementColor, outside: Dimmed });
    const graphics = [
      scene.createBoxes([box("0x31", [1, 1, 10], [2, 7, 11], ColorDef.white), box("0x32", [4, 1, -4], [5, 7, -3])]),
    ];
    // The first element lies above the ground and the second below it. Both have to colour it.
    classifierOrDrape.update({ graphics, classifier });
    showGround({ classifierOrDrape });
    // The red parts at the first two places. They are held against a limit, as the ground's
    // shading or mixing may keep them below 255.
    const [white90, red90] = [look()[0][0][0], look()[1][0][0]];
    expect([white90, red90].every((part) => part > 190)).toBe(true);
    expect(look().map(([, id]) => id)).toEqual(["0x31", "0x32", "0x21"]);
    expect(look()[2][0]).toEqual(dimmed);

    // Selecting an element of the classifier marks the ground below it, and nothing else.
    const before = look();
    scene.hilite("0x32");
    // Compares with the colours from before the selection: the second place alone may change.
    expect(look().map(([color], i) => String(color) === String(before[i][0]))).toEqual([true, false, true]);
    scene.hilite();
    expect(look()).toEqual(before);

    const mask = {
      graphics: [scene.createBoxes([box("0x41", [7, 1, 3], [8, 7, 4])])],
      settings: PlanarClipMaskSettings.fromJSON({ mode: 2 }),
    };
    // Without a classifier the ground keeps its own green, but still tells the elements'
    // identifiers. Under the mask is a hole, where the background shows and there is no feature.
    classifierOrDrape.update({ graphics, mask });
    expect(look()).toEqual([
      [green, "0x31"],
      [green, "0x32"],
      [white, undefined],
    ]);
    // Inverted, the mask keeps just what was a hole before.
    classifierOrDrape.update({ graphics: [], mask: { ...mask, settings: mask.settings.clone({ invert: true }) } });
    expect(look().map(([color]) => color)).toEqual([white, white, green]);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("by the colours of elements, not by those of their materials", () => {
    const { scene, showGround, look } = createGround();
    scene.changeFlags({ materials: true });
    const material = scene.system.createRenderMaterial({ diffuse: { color: ColorDef.blue } });
    // The box itself has a colour without blue, so any blue in the ground would come from the
    // material.
    const mesh = scene.system.createTriMesh({ ...createBoxMesh([box("0x31", [1, 1, 10], [2, 7, 11])]), material });
    if (!mesh) throw new Error("The box makes no mesh");
    const classifierOrDrape = scene.system.createPlanarClassifier();
    const classifier = new SpatialClassifier("0x1", "", { inside: ElementColor, outside: Dimmed });
    classifierOrDrape.update({ graphics: [scene.createBatch(mesh, ["0x31"])], classifier });
    showGround({ classifierOrDrape });
    // Red and blue of the first place.
    const [[[r, , b]]] = look();
    expect([r > 190, b]).toEqual([true, 0]);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("by several models that lie over each other in their order, not by their heights", () => {
    const { scene, showGround, look } = createGround();
    // Each layer is a classifier of its own, without settings for inside and outside, so the
    // ground around the elements isn't dimmed.
    const createLayer = (area: TestBox) => {
      const layer = scene.system.createPlanarClassifier();
      layer.update({ graphics: [scene.createBoxes([area])] });
      return layer;
    };
    const lower = createLayer(box("0x31", [1, 1, 10], [5, 7, 11], ColorDef.white));
    const upper = createLayer(box("0x32", [4, 1, 2], [6, 7, 3]));
    // The keys give the order, not the sequence of insertion: the upper layer comes first here. At
    // x = 4.5 both have an element, and the upper layer's wins although it is lower in space.
    showGround({
      secondaryClassifiers: new Map([
        [1, upper],
        [0, lower],
      ]),
    });
    expect(look().map(([, id]) => id)).toEqual(["0x31", "0x32", "0x21"]);
    expect(look()[2][0]).toEqual(green);
    // Emptying one layer gives its place back to the ground and leaves the other as it was. The
    // branch needn't be shown again.
    lower.update({ graphics: [] });
    expect(look().map(([, id]) => id)).toEqual(["0x21", "0x32", "0x21"]);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("by the bodies that it runs through", () => {
    const { scene, showGround, look } = createGround();
    const classifier = new SpatialClassifier("0x1", "", { inside: ElementColor, outside: Dimmed });
    // The first holds the ground's surface; the second lies above it, the third below.
    const bodies = scene.createBoxes(
      [
        box("0x31", [1, 1, -2], [2, 7, 4], ColorDef.white),
        box("0x32", [4, 1, 3], [5, 7, 4]),
        box("0x33", [7, 1, -3], [8, 7, -2]),
      ],
      undefined,
      true,
      BatchType.VolumeClassifier,
    );
    scene.volumeClassifier = { classifier, modelId: "0x1" };
    showGround({}, bodies);
    // The ground's upper side is at z = 1. The first body reaches from -2 to 4 and holds it; the
    // others start at 3 or end at -2, and their places count as outside.
    const [[inside, id], above, below] = look();
    expect([inside[0] > 190, id]).toEqual([true, "0x31"]);
    expect([above, below]).toEqual([
      [dimmed, "0x21"],
      [dimmed, "0x21"],
    ]);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("by a picture laid over it", () => {
    const { scene, showGround, look } = createGround();
    const drape = scene.system.createTextureDrape();
    drape.update({ graphics: [scene.createBoxes([box("0x31", [1, 1, 3], [5, 7, 4], ColorDef.blue)])] });
    showGround({ classifierOrDrape: drape });
    // Unlike a classifier, a drape changes the colour but not the feature: the blue places still
    // belong to the ground. The box ends at x = 5, so the third place stays green.
    expect(look()).toEqual([
      [blue, "0x21"],
      [blue, "0x21"],
      [green, "0x21"],
    ]);
    expect(scene.disposeAndCount()).toBe(0);
  });
});
