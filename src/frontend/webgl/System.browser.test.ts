/*
 * Checks by single pixels what the renderer draws, picks and frees. A test fills a scene of 100 by
 * 80 pixels, sets the view through plan, flags and lookFromFront, and then reads colours with
 * getColor and elements with getPixel. Seen from the front, x becomes column 10x, z becomes row 80
 * - 10z, and y leads away from the viewer. Settings last until they are changed, so the order of
 * steps within a test matters. Scenes held with `using` are disposed of even when an expectation
 * fails; disposeAndCount also checks that nothing is left.
 */
import { describe, expect, test, vi } from "vitest";
import { AmbientOcclusionSettings } from "#common/display/AmbientOcclusionSettings.ts";
import { AnalysisStyle } from "#common/display/AnalysisStyle.ts";
import { AtmosphereSettings } from "#common/display/Atmosphere.ts";
import { ContourDisplay } from "#common/display/ContourDisplay.ts";
import { LightSettings, type SolarLightProps } from "#common/display/LightSettings.ts";
import { SkyGradient } from "#common/display/SkyBox.ts";
import { ThematicDisplay, type ThematicDisplayProps } from "#common/display/ThematicDisplay.ts";
import type { GeometryStreamProps, ImageGraphicProps } from "#common/element/GeometryStreamProps.ts";
import { Frustum } from "#common/frustum/Frustum.ts";
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { Feature } from "#common/render/Feature.ts";
import { FeatureAppearance, type FeatureAppearanceProps } from "#common/render/FeatureAppearance.ts";
import { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { FillFlags } from "#common/render/FillFlags.ts";
import { MonochromeMode } from "#common/render/MonochromeMode.ts";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { type RenderTexture, RenderTextureType } from "#common/render/RenderTexture.ts";
import { TextureMapping, TextureMappingParams } from "#common/render/TextureMapping.ts";
import { createMeshParams, type MeshArgs } from "#common/render/table/createMeshParams.ts";
import { createPolylineParams } from "#common/render/table/createPolylineParams.ts";
import { toBreadthCode } from "#common/render/table/EdgeParams.ts";
import { tessellatePolylines } from "#common/render/table/tessellatePolylines.ts";
import { RenderMode } from "#common/render/ViewFlags.ts";
import { GeometryStreamFlags } from "#common/stream/GeometryStreamFlags.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { GradientMode, GradientSymb } from "#common/symbology/Gradient.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import {
  ThematicGradientColorScheme,
  ThematicGradientTransparencyMode,
} from "#common/symbology/ThematicGradientSettings.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { GraphicAssembler } from "#frontend/render/builder/GraphicAssembler.ts";
import { InstancePropsBuilder } from "#frontend/render/builder/InstancePropsBuilder.ts";
import { ParticleCollectionBuilder } from "#frontend/render/builder/ParticleCollectionBuilder.ts";
import { RenderInstancesParamsBuilder } from "#frontend/render/builder/RenderInstancesParamsBuilder.ts";
import { PrimitiveVisibility } from "#frontend/render/DebugControls.ts";
import { Decorations } from "#frontend/render/Decorations.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import { type GpuTimerResult, PerformanceMetrics } from "#frontend/render/PerformanceMetrics.ts";
import { type PixelBuffer, type PixelData, PixelGeometryType, PixelSelector } from "#frontend/render/Pixel.ts";
import type { ClipVectorLike, RenderClipVolume } from "#frontend/render/RenderClipVolume.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { InstancedGraphicParams } from "#frontend/render/RenderSystem.ts";
import { Scene } from "#frontend/render/Scene.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { decodeVxtlGraphics } from "#frontend/tiles/vxtl/decodeVxtlGraphics.ts";
import { toMaterialParams } from "#frontend/tiles/vxtl/materialParams.ts";
import { parseVxtlDocument } from "#frontend/tiles/vxtl/parseVxtlDocument.ts";
import { PolyfaceBuilder } from "#geometry/faceting/PolyfaceBuilder.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { AuxChannel, AuxChannelData, AuxChannelDataType } from "#geometry/mesh/AuxChannel.ts";
import { PolyfaceAuxData } from "#geometry/mesh/PolyfaceAuxData.ts";
import { Box } from "#geometry/solids/Box.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { makeTestTile } from "#testing/makeTestTile.ts";
import { rehearseFrame } from "./rehearseFrame.ts";
import type { System } from "./System.ts";
import {
  box,
  createBoxMesh,
  createScene,
  lime,
  shownColors,
  type TestBox,
  TestScene,
  viewHigh,
  viewLow,
} from "./testing/TestScene.ts";

/**
 * Colours as getColor returns them: red, green, blue and alpha from 0 to 255. Boxes in lime come
 * out as the green of these. Arrays are compared by identity in JavaScript, so tests that compare
 * single colours outside of expect turn them into strings first.
 */
const { red, green, blue, white } = shownColors;

/** How many numbers of two pictures differ. */
function countDifferences(a: Uint8Array, b: Uint8Array): number {
  // Begins with the difference in length, so that a result of 0 means that both pictures are
  // equally long and equal throughout. It counts numbers and not pixels: a pixel that turns from
  // red to blue counts twice, for its red and its blue part.
  return a.reduce((count, value, i) => count + (value === b[i] ? 0 : 1), Math.abs(a.length - b.length));
}

/** The pixels of the whole target. */
function getImage(scene: TestScene): Uint8Array {
  // A frame has to be drawn before the picture is read, as changes to the scene or the plan show
  // only then. The result has four bytes per pixel, row by row from the top, so a row of the usual
  // target takes 400 bytes. Where no picture can be read, it is empty.
  scene.target.drawFrame();
  return scene.target.readImage()?.data ?? new Uint8Array();
}

function createBlueLine(scene: TestScene, points: Point3d[], gapCode = 0): RenderGraphic {
  const colors = new ColorIndex();
  colors.initUniform(ColorDef.blue);
  const features = new FeatureIndex();
  features.type = FeatureIndexType.Uniform;
  // The feature itself is number 0, and the code for the gap goes into the five bits above bit 26.
  // A code of 2 gives 268,435,456. Multiplying keeps the number positive for codes of 16 and more,
  // where a shift to the left would turn it negative.
  features.featureID = gapCode * 2 ** 27;
  const args = { points, polylines: [[0, 1]], colors, features, width: 1, linePixels: LinePixels.Solid };
  const params = createPolylineParams(args, scene.system.maxTextureSize);
  const line = params && scene.system.createPolyline(params);
  if (!line) throw new Error("The points make no line");
  return line;
}

/** Keeps what lies to the left of `x` in one of its sets, or to the right of `otherX` in the other. */
function createClip(x: number, otherX?: number): ClipVectorLike {
  // A plane keeps the points whose product with its inward normal is at least its distance. With a
  // normal of -1 and a distance of -x that is -p >= -x, so p <= x. What lies in one of the convex
  // sets is kept, so createClip(3, 7) leaves a hole from 3 to 7.
  const keepLeft = { planes: [{ inwardNormalRef: { x: -1, y: 0, z: 0 }, distance: -x }] };
  const keepRight = { planes: [{ inwardNormalRef: { x: 1, y: 0, z: 0 }, distance: otherX ?? 0 }] };
  const convexSets = otherX === undefined ? [keepLeft] : [keepLeft, keepRight];
  return { isValid: true, clips: [{ fetchClipPlanesRef: () => ({ convexSets }) }] };
}

/** Cuts away what lies before `y`. */
function createFrontClip(y: number): ClipVectorLike {
  // The normal points away from the viewer, so that points with a y of at least the distance stay.
  // Bodies that reach across it lose their front and can be looked into.
  const planes = [{ inwardNormalRef: { x: 0, y: 1, z: 0 }, distance: y }];
  return { isValid: true, clips: [{ fetchClipPlanesRef: () => ({ convexSets: [{ planes }] }) }] };
}

describe("System", () => {
  // Variants are otherwise compiled as drawing needs them, so one that a test never draws could be
  // broken unnoticed. Compiling them in one go takes long on a slow machine, hence the timeout of
  // two minutes.
  test("compiles every variant of every program", { timeout: 120_000 }, () => {
    using scene = new TestScene();
    expect(scene.system.compileAllShaders()).toBe(true);
  });

  // Two ways to the same state, and the test below expects the same of both: single pieces of idle
  // work that are asked for until there are none left, or one promise that is awaited before
  // anything is drawn.
  const waysToPrepare: [string, (system: System) => void | Promise<void>][] = [
    [
      "while the page is idle",
      (system) => {
        // The loop has no body because the call does the work: it returns something true as long
        // as there may be more to do. The last call, which finds nothing left, ends it.
        while (system.doIdleWork());
      },
    ],
    ["before there is a view", (system) => system.prepare(Promise.resolve())],
  ];
  test.each(waysToPrepare)("has all that common views need compiled %s", { timeout: 60_000 }, async (_, prepare) => {
    using scene = createScene();
    // The system has to forget the target before it prepares, or it would get ready with a view at
    // hand, which is not what either of the two cases is about.
    scene.system.forgetTarget(scene.target);
    await prepare(scene.system);
    const { gl } = scene.system.context;
    const sources: string[] = [];
    // The method is bound before it is replaced; otherwise the replacement would call itself
    // without end. It is put in place after the preparation, so that the list holds only what the
    // drawing below still had to compile.
    const compile = gl.shaderSource.bind(gl);
    gl.shaderSource = (shader, source) => {
      sources.push(source);
      compile(shader, source);
    };
    // The view needs lit surfaces, edges, a hilited element and both kinds of reading: getColor
    // draws the picture, getPixel draws what is picked. Two boxes with different colours and ids
    // make the mesh carry a colour and a feature per vertex instead of one for the whole.
    scene.changeFlags({ lighting: true, visibleEdges: true });
    scene.show(scene.createBoxes([box("0x21", [1, 0, 1], [4, 9, 4]), box("0x22", [6, 0, 1], [9, 9, 4], lime)]));
    scene.hilite("0x21");
    scene.getColor(20, 60);
    scene.getPixel(20, 60);
    // Only sources with this define are counted. Of each one the defines with values other than 0
    // are listed, so that a failure names the variant that wasn't ready instead of printing whole
    // shaders. A source without such defines still makes the list longer than the expected empty
    // one.
    const own = sources.filter((source) => source.includes("#define OUTPUT"));
    expect(own.map((source) => source.match(/#define \w+ [1-9]\d*/g)?.join(" "))).toEqual([]);
  });

  test("reads each vertex attribute in one format, as software compiles programs again for others", () => {
    using scene = createScene();
    const { gl } = scene.system.context;
    // Attributes with fractions and those with integers are set through different calls of WebGL,
    // so both are watched. In either call the first argument is the location, the second the
    // number of components and the third their type.
    const [floats, integers] = [vi.spyOn(gl, "vertexAttribPointer"), vi.spyOn(gl, "vertexAttribIPointer")];
    const line = scene.createBatch(createBlueLine(scene, [Point3d.create(0, 0, 0), Point3d.create(9, 0, 9)]), ["0x23"]);
    // Four meshes, quantized and not, with one box and with two. A single box has one colour and
    // one feature, two boxes have several, so the meshes differ in what they store per vertex.
    // Together with the line they cover the layouts that could disagree about a location.
    const boxes = [true, false].flatMap((isQuantized) =>
      [1, 2].map((count) => {
        const own = [box("0x21", [1, 0, 1], [4, 9, 4]), box("0x22", [6, 0, 1], [9, 9, 4], lime)].slice(0, count);
        return scene.createBoxes(own, undefined, isQuantized);
      }),
    );
    scene.show(line, ...boxes);
    scene.target.drawFrame();
    const formats = Map.groupBy([...floats.mock.calls, ...integers.mock.calls], ([location]) => location);
    // For each location the pairs of size and type are put into a set; more than one entry means
    // that two graphics feed it differently. The number of locations is checked too, since the
    // list would also be empty if the spies had seen no calls at all.
    const various = [...formats].filter(([, calls]) => new Set(calls.map((call) => `${call[1]} ${call[2]}`)).size > 1);
    expect(formats.size).toBeGreaterThan(3);
    expect(various).toEqual([]);
  });

  test("times the steps of frames, on both sides", async () => {
    using scene = createScene();
    scene.show(scene.createBoxes([box("0x21", [0, 0, 0], [10, 1, 8])]));
    const metrics = new PerformanceMetrics(true, true);
    scene.target.performanceMetrics = metrics;
    const results: GpuTimerResult[] = [];
    scene.system.debugControl.onFrameTimed.addListener((result) => void results.push(result));
    // Times of the graphics card arrive some frames after the one they belong to. Frames are
    // therefore drawn until the listener has received a result, not just once, and the test gives
    // up after 20 seconds.
    await vi.waitUntil(
      () => {
        scene.target.drawFrame(5);
        return results.length > 0;
      },
      { timeout: 20_000, interval: 20 },
    );
    const steps = ["Background", "Surfaces", "Lines"];
    expect(results[0].children?.map(({ label }) => label)).toEqual(steps);
    expect([...metrics.frameTimings.keys()]).toEqual(["Scene Time", ...steps, "Total"]);
    // The 5 given to drawFrame is the time spent on the scene before the frame. It has an entry of
    // its own, the first one, and counts in the total, which therefore has to be larger than 5.
    expect(metrics.frameTimings.get("Total")).toBeGreaterThan(5);
    // The sum is kept while frames come in rather than added up on demand, so it is compared with
    // the single times. Adding fractions in another order may change the last digits, hence nine
    // digits.
    expect(metrics.spfSum).toBeCloseTo(
      metrics.spfTimes.reduce((sum, seconds) => sum + seconds),
      9,
    );
  });

  // The number is the size of the front of the view as a fraction of its back: 1 gives parallel
  // rays, and 0.25 a camera. Distances have to come out the same for both, although a camera's
  // depths aren't linear on the graphics card.
  test.each([
    ["parallel", 1],
    ["camera", 0.25],
  ])("finds three boxes behind each other 1,000 km from the origin: %s", (_, fraction) => {
    const scene = createScene();
    const origin = { x: 1e6, y: -1e6, z: 0 };
    // The boxes begin at x = 0, 2 and 4 and at y = 0, 5 and 10, so each one hides a part of the
    // next and leaves a strip of itself free on its left.
    const boxes = [1, 2, 3].map((i) => box(`0x2${i}`, [i * 2 - 2, i * 5 - 5, 0], [10, i * 5 - 4, 8]));
    // Single precision has steps of 0.0625 at a million, far too coarse for the five digits that
    // are expected below. The points are therefore given relative to the origin, and the same
    // origin is added to the view.
    scene.show(scene.createBoxes(boxes, origin));
    const move = ({ x, y, z }: typeof viewLow) => ({ x: x + origin.x, y: y + origin.y, z: z + origin.z });
    scene.lookFromFront(move(viewLow), move(viewHigh), fraction);
    scene.showPlainColors();
    // The middle of the view; in parallel views also the parts that stick out.
    const first = scene.getPixel(50, 40);
    expect(first).toMatchObject({ feature: { elementId: "0x21" }, modelId: "0x1", type: PixelGeometryType.Surface });
    // Its front lies 1 unit behind the front of the view, which is 20 units deep.
    expect(first.distanceFraction).toBeCloseTo(0.95, 5);
    // An element in the list is left out, so that the pixel shows what lies behind it. The second
    // box begins at y = 5, which is 6 units behind the front of the view at y = -1, so its
    // fraction is 14 / 20 = 0.7.
    const second = scene.getPixel(50, 40, false, ["0x21"]);
    expect(second.feature?.elementId).toBe("0x22");
    expect(second.distanceFraction).toBeCloseTo(0.7, 5);
    expect(scene.getPixel(50, 40, false, ["0x21", "0x22"]).feature?.elementId).toBe("0x23");
    // With the three of them left out nothing is hit. Then the fraction is 0, the value of the
    // back of the view, and the result isn't undefined.
    expect(scene.getPixel(50, 40, false, ["0x21", "0x22", "0x23"]).distanceFraction).toBe(0);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("reads what is asked for of the pixels of a map and of what stands on it", () => {
    using scene = createScene();
    const shown = new Scene();
    // The box in the background stands nearer to the viewer than the one in the foreground. It
    // still shows only where the other one isn't: the foreground goes over the background whatever
    // their depths are.
    shown.background.push(scene.createBoxes([box("0x21", [0, 0, 0], [10, 1, 8])]));
    shown.foreground.push(scene.createBoxes([box("0x22", [5, 5, 0], [10, 6, 8], lime)]));
    scene.target.changeScene(shown);
    expect([20, 80].map((x) => scene.getColor(x, 40))).toEqual([red, green]);
    const read = (selector: PixelSelector) => {
      const pixels: (PixelData | undefined)[] = [];
      const rect = { left: 0, top: 0, right: 100, bottom: 80 };
      // The receiver is called before readPixels returns, so the list is full when it is mapped.
      // With nothing selected it gets no buffer, and two undefined values are pushed, one for each
      // of the two columns.
      const receiver = (buffer?: PixelBuffer) => void pixels.push(...[20, 80].map((x) => buffer?.getPixel(x, 40)));
      scene.target.readPixels({ rect, selector, receiver });
      return pixels.map((pixel) => pixel && [pixel.feature?.elementId, pixel.distanceFraction > 0, pixel.type]);
    };
    const { Surface, Unknown } = PixelGeometryType;
    expect(read(PixelSelector.All)).toEqual([
      ["0x21", true, Surface],
      ["0x22", true, Surface],
    ]);
    // What wasn't asked for has neutral values instead of failing: a fraction of 0 and an unknown
    // type without geometry, no feature without features. The index 1 takes the second pixel, the
    // one of the model in the foreground.
    expect(read(PixelSelector.Feature)[1]).toEqual(["0x22", false, Unknown]);
    expect(read(PixelSelector.GeometryAndDistance)[1]).toEqual([undefined, true, Surface]);
    expect(read(PixelSelector.None)).toEqual([undefined, undefined]);
  });

  test("draws closed bodies alike before and after it has got ready for them", async () => {
    using scene = createScene();
    scene.changeFlags({ lighting: true });
    const { system } = scene;
    const isPrepared = system.prepare(Promise.resolve());
    // The preparation is started but not awaited, so that the first picture can be drawn in the
    // state between. Waiting for the flag makes sure that this state is reached; without it both
    // pictures might come from the finished one, and the comparison would prove nothing.
    await vi.waitUntil(() => system.techniques.drawsBodiesAsOpen, { interval: 5, timeout: 60_000 });
    scene.show(scene.createBoxes([box("0x21", [2, 2, 2], [6, 4, 6])]));
    const first = getImage(scene);
    await isPrepared;
    expect(system.techniques.drawsBodiesAsOpen).toBe(false);
    // The box is made anew, so that nothing which was chosen for the first one while the flag was
    // set can carry over. The new one is drawn in the finished state and has to give the same
    // numbers.
    scene.show(scene.createBoxes([box("0x21", [2, 2, 2], [6, 4, 6])]));
    expect(countDifferences(getImage(scene), first)).toBe(0);
  });

  test("gets ready in vain when the graphics card is lost, before the page hears of it", async () => {
    const scene = createScene();
    const { gl } = scene.system.context;
    // The status is refused at once, but the context is lost only in a later task, and the event
    // that tells the page comes later still. In between the preparation sees an unusable context
    // that nobody has reported as lost. It has to end without throwing.
    const refuse = vi.spyOn(gl, "checkFramebufferStatus").mockImplementation(() => {
      setTimeout(() => gl.getExtension("WEBGL_lose_context")?.loseContext());
      return gl.FRAMEBUFFER_UNSUPPORTED;
    });
    await scene.system.prepare(Promise.resolve());
    // Makes sure that the preparation got as far as the refused call. If it had ended earlier, the
    // test would pass without having met the loss.
    expect(refuse).toHaveBeenCalled();
  });

  test.each([
    ["body", ColorDef.red],
    ["glass", ColorDef.from(255, 0, 0, 100)],
  ])("draws the same %s merged, unquantized and as an instance", (_, color) => {
    const scene = createScene();
    scene.changeFlags({ lighting: true, visibleEdges: true });
    const body = box("0x21", [2, 2, 2], [6, 4, 6], color);
    scene.show(scene.createBoxes([body]));
    const merged = getImage(scene);
    scene.show(scene.createBoxes([body], undefined, false));
    expect(countDifferences(getImage(scene), merged)).toBe(0);

    // A box at the origin that the instance moves into place. The transform has three rows of four
    // numbers, whose last ones are the translation 1, 2, 2; the centre adds 1 in x. Together they
    // move the box from 0..4, 0..2, 0..4 to 2..6, 2..4, 2..6, where the merged one lies.
    const unit = createMeshParams(createBoxMesh([box("", [0, 0, 0], [4, 2, 4], color)]), scene.system.maxTextureSize);
    const mesh =
      unit &&
      scene.system.createMesh(unit, {
        count: 1,
        transforms: Float32Array.of(1, 0, 0, 1, 0, 1, 0, 2, 0, 0, 1, 2),
        transformCenter: { x: 1, y: 0, z: 0 },
        featureIds: Uint8Array.of(1, 0, 0),
      });
    if (!mesh) throw new Error("The instance makes no mesh");
    scene.show(scene.createBatch(mesh, ["0x20", "0x21"]));
    expect(countDifferences(getImage(scene), merged)).toBe(0);
    expect(scene.getPixel(40, 40).feature?.elementId).toBe("0x21");
    const { debugControl } = scene.target;
    // The scene now holds nothing but the instance. Showing only instances must change nothing,
    // and showing only the others must leave the white background. The setting goes back to all
    // before the next check.
    debugControl.primitiveVisibility = PrimitiveVisibility.Instanced;
    expect(countDifferences(getImage(scene), merged)).toBe(0);
    debugControl.primitiveVisibility = PrimitiveVisibility.Uninstanced;
    expect(scene.getColor(40, 40)).toEqual(white);
    debugControl.primitiveVisibility = PrimitiveVisibility.All;
    // Draws into the picture what is otherwise drawn for picking. Its colours stand for data, so
    // the test only asks that the pixel on the body differs from the background and the one beside
    // it doesn't.
    debugControl.drawForReadPixels = true;
    expect([scene.getColor(40, 40), scene.getColor(90, 10)].map((color) => String(color) === String(white))).toEqual([
      false,
      true,
    ]);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("draws and picks each of more features and colours than 32 bits can number", () => {
    using scene = createScene();
    const count = 2 ** 16;
    const { points, normals, vertIndices } = createBoxMesh([box("0x21", [1, 0, 1], [9, 9, 7])], false);
    // 65,536 points in one place that no triangle uses. They stand before the box in the table and
    // push its vertices, features and colours up to where 16 bits no longer suffice or only just
    // do.
    const hidden = new Array<Point3d>(count).fill(Point3d.create(1, 0, 1));
    const numVertices = count + points.length;
    const last = count + 1;
    const features = new FeatureIndex();
    features.type = FeatureIndexType.NonUniform;
    // A point has its own number as its feature up to 65,537, and the points after that share this
    // last one. The colours are handed out in the same way and end at 65,535.
    features.featureIDs = Uint32Array.from({ length: numVertices }, (_, i) => Math.min(i, last));
    const colors = new ColorIndex();
    const all = Uint32Array.from({ length: count }, (_, i) => 0x230000 + i);
    const indices = Array.from({ length: numVertices }, (_, i) => Math.min(i, count - 1));
    colors.initNonUniform(all, indices, false);
    const args = {
      points: [...hidden, ...(points as readonly Point3d[])],
      normals: [...new Uint16Array(count), ...Array.from(normals ?? [])],
      vertIndices: Array.from(vertIndices, (index) => count + index),
      features,
      colors,
    };
    const params = createMeshParams(args, scene.system.maxTextureSize);
    const mesh = params && scene.system.createMesh(params);
    if (!mesh) throw new Error("The points make no mesh");
    // Ids begin at 0x1, so the feature with index i has the id i + 1. The list needs an entry for
    // the last index as well, hence its length of last + 1.
    const ids = Array.from({ length: last + 1 }, (_, i) => `0x${(i + 1).toString(16)}`);
    scene.show(scene.createBatch(mesh, ids));
    expect(scene.getColor(50, 40)).toEqual([255, 255, 0x2f, 255]);
    expect(scene.getPixel(50, 40).feature?.elementId).toBe(ids[last]);
  });

  test("draws copies of a template, each as a feature and in a colour of its own", () => {
    const scene = createScene();
    const params = createMeshParams(createBoxMesh([box("", [0, 0, 0], [2, 1, 4])]), scene.system.maxTextureSize);
    const geometry = params && scene.system.createMeshGeometry(params);
    if (!geometry) throw new Error("The box makes no mesh");
    const template = scene.system.createGraphicTemplate({ nodes: [{ geometry: [geometry] }] });
    const builder = new RenderInstancesParamsBuilder("0x1");
    // A builder without instances refuses to finish. It can still be used afterwards, as the next
    // lines show.
    expect(() => builder.finish()).toThrow("No instances defined");
    // The template is 2 wide and 4 high, so copies at 1, 4 and 7 have their middles at 2, 5 and 8,
    // which are the columns 20, 50 and 80. They stand from z = 2 to 6, around row 40.
    const place = (x: number) => Transform.createTranslationXYZ(x, 0, 2);
    builder.add({ transform: place(1), feature: new Feature("0x21", "0x10") });
    builder.add({ transform: place(4), feature: new Feature("0x22", "0x10"), symbology: { color: ColorDef.blue } });
    // Neither feature nor symbology: the copy keeps the red of the template and is found as the
    // element "0", the id that stands for none.
    builder.add({ transform: place(7) });
    const graphic = scene.system.createGraphicFromTemplate({ template, instances: builder.finish() });
    if (!graphic) throw new Error("The template makes no graphic");
    scene.show(graphic);
    const look = () => [20, 50, 80].map((x) => [scene.getColor(x, 40), scene.getPixel(x, 40).feature?.elementId]);
    expect(look()).toEqual([
      [red, "0x21"],
      [blue, "0x22"],
      [red, "0"],
    ]);
    // The graphic comes straight from the system and not through the scene's own methods, so the
    // test disposes of it before the scene counts what is left.
    graphic.dispose();
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("shows particles as pictures that face the viewer, each as transparent as it is", () => {
    const scene = createScene();
    // One pixel wide and four high, with the upper two in red and the lower two in blue. This
    // shows whether a particle stands upright. As the owner of an external texture, the test has
    // to dispose of it itself.
    const source = { width: 1, height: 4, data: Uint8Array.from([red, red, blue, blue].flat()) };
    const texture = scene.system.createTexture({ ownership: "external", image: { source, transparency: 0 } });
    const viewport = { target: scene.target, rotation: scene.plan.frustum.getRotation() ?? Matrix3d.createIdentity() };
    const builder = new ParticleCollectionBuilder({ viewport, texture, size: 2, pickableId: "0x31" });
    // Without particles there is no graphic and no error, while a size of 0 is refused at once
    // when the particle is added. Neither attempt leaves anything behind in the builder.
    expect(builder.finish()).toBeUndefined();
    expect(() => builder.addParticle({ x: 0, y: 0, z: 0, size: 0 })).toThrow("size greater than zero");
    builder.addParticle({ x: 2, y: 0, z: 4 });
    builder.addParticle({ x: 5, y: 0, z: 4, transparency: 128 });
    // A size of its own replaces the 2 of the builder: 1 wide and 4 high, so this particle reaches
    // from z = 2 to 6. The others end at 5. That is why the pixel in row 25, at z = 5.45, belongs
    // to a particle in column 80 only.
    builder.addParticle({ x: 8, y: 0, z: 4, size: { x: 1, y: 4 }, transparency: 64 });
    const graphic = builder.finish();
    if (!graphic) throw new Error("The particles make no graphic");
    scene.show(graphic);
    const rows = [36, 43].map((y) => [20, 50, 80].map((x) => scene.getColor(x, y)));
    // Red above blue, over white: the less transparent, the less of the white is seen.
    expect([rows[0][0], rows[1][0]]).toEqual([red, blue]);
    // Half transparent red leaves 128 of the white in the green part, and so does blue in the red
    // part. Divided by 8 and rounded, 128 becomes 16, which allows for small differences in
    // blending. The third particle, with a transparency of 64, leaves about 64.
    expect([rows[0][1][1], rows[1][1][0]].map((part) => Math.round(part / 8))).toEqual([16, 16]);
    expect(rows[0][2][1]).toBeCloseTo(64, -1);
    expect([scene.getPixel(80, 25), scene.getPixel(50, 25)].map(({ feature }) => feature?.elementId)).toEqual([
      "0x31",
      undefined,
    ]);
    graphic.dispose();
    texture.dispose();
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("turns a sign that always faces the viewer about its origin", async () => {
    using scene = createScene();
    const corners = [
      [0, 0],
      [4, 0],
      [4, 2],
      [0, 2],
      [0, 0],
    ];
    const sign = { loop: [{ lineString: corners.map(([x, y]) => [x, y, 0]) }] };
    // The angles would tilt and turn the sign if it stood in the model as others do. As it always
    // faces the viewer they must have no effect; only the origin 5, 5, 3 counts.
    const placement = {
      origin: [5, 5, 3],
      angles: { yaw: 30, pitch: 20 },
      bbox: { low: [0, 0, 0], high: [4, 2, 0] },
    };
    const geom = [{ header: { flags: GeometryStreamFlags.ViewIndependent } }, sign] as unknown as GeometryStreamProps;
    const { bytes } = makeTestTile([{ id: "0x20", category: "0x10", placement, geom }]);
    const document = await parseVxtlDocument({ data: bytes, maxVertexTableSize: 2048, loadEdges: true });
    // The parser returns a number as its status when it can't read the data. The number goes into
    // the message, so that a failure here isn't taken for a fault of the drawing.
    if (typeof document === "number") throw new Error(`status ${document}`);
    const model = { system: scene.system, varnix: BlankConnection.create({ name: "signs" }), modelId: "0x1" };
    const graphic = expectDefined(await decodeVxtlGraphics({ ...model, document }));
    scene.lookFromFront(viewLow, viewHigh);
    // The decoded points are relative to the centre that the document names, so the batch has to
    // be moved there.
    scene.show(scene.createBatch(graphic, ["0x20"], document.rtcCenter));
    // It stands on the pixel 50, 50, with 10 pixels a metre.
    const seen = [
      [52, 48],
      [88, 32],
      [48, 48],
      [52, 52],
      [92, 32],
      [88, 28],
    ].map(([x, y]) => scene.getPixel(x, y).feature?.elementId);
    expect(seen).toEqual(["0x20", "0x20", undefined, undefined, undefined, undefined]);
  });

  test("mixes glass the same in any order, and sees what lies behind it", () => {
    const colors: number[][] = [];
    // The second case turns the order of the panes round, the third draws with four samples per
    // pixel. The first is what the others are compared with, so it has to stay at the front.
    for (const [isReversed, samples] of [
      [false, 1],
      [true, 1],
      [false, 4],
    ] as const) {
      using scene = createScene(samples);
      const panes = [
        box("0x21", [0, 1, 0], [10, 1.1, 8], ColorDef.from(255, 0, 0, 128)),
        box("0x22", [0, 3, 0], [10, 3.1, 8], ColorDef.from(0, 255, 0, 128)),
      ].map((pane) => scene.createBoxes([pane]));
      // The wall fills the left half only. Column 20 therefore sees two panes and the wall, column
      // 80 two panes and the white background.
      const wall = scene.createBoxes([box("0x23", [0, 5, 0], [5, 6, 8], ColorDef.blue)]);
      scene.show(...(isReversed ? panes.toReversed() : panes), wall);
      colors.push(scene.getColor(20, 40), scene.getColor(80, 40));
      // Where most things are faded, near and far ones count alike.
      scene.changePlan({ isFadeOutActive: true });
      const [r, g] = scene.getColor(80, 40);
      expect(r - g).toBeCloseTo(0, -1);
      // Without transparency in the view the panes are drawn as if they were opaque, and the
      // nearest one, which is red, hides the rest.
      scene.changeFlags({ transparency: false });
      expect(scene.getColor(20, 40)).toEqual(red);
    }
    const [beforeWall, beforeWhite] = colors;
    // The list holds two colours per case. Comparing it with the first two repeated demands equal
    // numbers, not merely similar ones, for either order and either number of samples.
    expect(colors).toEqual([1, 2, 3].flatMap(() => [beforeWall, beforeWhite]));
    // Two half transparent panes, whose backs don't count, let a quarter of the wall through; the nearer pane prevails.
    expect(beforeWhite[0]).toBeGreaterThan(beforeWhite[1]);
    // The panes have no blue of their own, so what is left of it comes from behind: 255 * 0.5 *
    // 0.5 is about 64. The wall and the white background have the same blue part, so both give
    // this value.
    expect(beforeWhite[2]).toBeCloseTo(64, -1);
    expect(beforeWall[2]).toBeCloseTo(64, -1);
  });

  test("shows always the same one of two models where their surfaces lie in one plane", () => {
    using scene = createScene();
    // Both boxes fill the same space, and only the first is quantized. Rounding may move its
    // surface by a tiny amount, so plain depths could decide one way in one place and the other
    // way in the next.
    const [first, second] = (["0x1", "0x2"] as const).map((modelId, i) =>
      scene.createBoxes(
        [box(`0x2${i}`, [1, 2, 1], [9, 3, 7], i === 0 ? ColorDef.red : ColorDef.blue)],
        undefined,
        i === 0,
        undefined,
        modelId,
      ),
    );
    const shown = [
      [first, second],
      [second, first],
    ].map((order) => {
      // Whichever is shown first, the model 0x1 has to win, in the picture as well as in what is
      // picked. If the order decided, the picture would change as tiles arrive.
      scene.show(...order);
      return [scene.getColor(50, 40), scene.getPixel(50, 40).feature?.elementId];
    });
    expect(shown).toEqual([
      [red, "0x20"],
      [red, "0x20"],
    ]);
  });

  // Both orders within the mesh are tried, because with equal depths the first or the last
  // triangle would win by its place alone.
  test.each([false, true])(
    "shows the element with the lower rank where two of a tile lie in one plane, last: %s",
    (isLast) => {
      using scene = createScene();
      const road = { part: box("0x20", [1, 2, 1], [9, 3, 7], ColorDef.red), rank: 20 };
      const sign = { part: box("0x21", [3, 2, 3], [7, 3, 5], ColorDef.blue), rank: 4 };
      scene.show(createRankedBoxes(scene, isLast ? [road, sign] : [sign, road]));
      // The fronts of both boxes lie at y = 2. The parallel view and the camera compute depths
      // differently, and the lower rank, 4 against 20, has to decide in both.
      for (const fraction of [1, 0.3]) {
        scene.lookFromFront(viewLow, viewHigh, fraction);
        expect([scene.getColor(50, 40), scene.getPixel(50, 40).feature?.elementId]).toEqual([blue, "0x21"]);
      }
    },
  );

  test("shows a rug on a floor that the eye stands above", () => {
    using scene = createScene();
    // The rug is only 0.01 higher than the floor, less than a depth can tell apart from afar. The
    // ranks are as far apart as five bits allow.
    const floor = { part: box("0x20", [-500, -3, 0], [500, 500, 1], ColorDef.red), rank: 31 };
    const rug = { part: box("0x21", [3, 3, 0], [7, 15, 1.01], ColorDef.blue), rank: 0 };
    scene.show(createRankedBoxes(scene, [floor, rug]));
    scene.lookFromFront({ x: 3, y: 0, z: 0 }, { x: 7, y: 20, z: 4 }, 0.1);
    // The eye stands 1 above the floor and 2.2 before the front of the view. Row 75 looks down by
    // 0.08 per unit, which meets the floor 12.5 units from the eye, at about y = 10. That is
    // within the rug, which reaches from 3 to 15.
    expect([scene.getColor(50, 75), scene.getPixel(50, 75).feature?.elementId]).toEqual([blue, "0x21"]);
  });

  test("shows markings in the plane of a large floor that is seen at a flat angle", () => {
    using scene = createScene();
    const floor = { part: box("0x20", [-300, -290, 0], [310, 310, 1], ColorDef.red), rank: 28 };
    const marking = { part: box("0x21", [1, 1, 0], [9, 19, 1], ColorDef.blue), rank: 17 };
    scene.show(createRankedBoxes(scene, [floor, marking]));
    const distance = 14;
    // The heights are those of the eye above the floor, as the middle of the view lies at height +
    // 1 and the floor at 1. The lower the eye, the flatter the angle.
    const seen = [0.4, 1.2].map((height) => {
      scene.lookFromFront({ x: 3, y: 0, z: height - 1 }, { x: 7, y: 20, z: height + 3 }, 0.1);
      // Finds the row that shows the floor at 14 units from the eye. The back of the view is 4
      // high at a distance of 22.2, so half of it, 40 rows, spans a slope of 1 / 11.1. A height of
      // 0.4 gives row 52, and one of 1.2 gives row 78.
      return scene.getColor(50, Math.floor(40 + (height / distance) * 11.1 * 40));
    });
    expect(seen).toEqual([blue, blue]);
  });

  // The steeper the plane is to the view, the more depth changes within one pixel, up to 80° where
  // the slabs are seen almost from the side. A fixed small offset would suffice at 15° and fail
  // here.
  test.each([15, 35, 55, 75, 80])(
    "shows always the same one of two slabs in one plane, which slants by %d°",
    (angle) => {
      using scene = createScene();
      const lower = { part: box("0x20", [1.1, 2, 1], [7.1, 3, 5.3], ColorDef.red), rank: 21 };
      const upper = { part: box("0x21", [3.3, 2, 2.2], [9.2, 3, 7], ColorDef.blue), rank: 20 };
      const branch = new GraphicBranch(true);
      branch.add(createRankedBoxes(scene, [lower, upper]));
      const turn = Matrix3d.createRotationAroundAxisIndex(2, Angle.createDegrees(angle));
      // The turn goes about the upright line through 5, 2, 4, a point of the common front plane,
      // so the slabs stay in the picture at any of these angles.
      const transform = Transform.createFixedPointAndMatrix(Point3d.create(5, 2, 4), turn);
      const placed = scene.system.createGraphicBranch(branch, transform);
      scene.show(placed);
      // These points lie where the two fronts overlap, from 3.3 to 7.1 in x and from 2.2 to 5.3 in
      // z. The upper slab has the lower rank, by 1 only, so blue is expected at all nine.
      for (const x of [3.8, 5, 6.6])
        for (const z of [2.6, 3.7, 4.9]) {
          // The point is turned as the slabs are and then turned into a pixel: 10 pixels a unit,
          // with rows counted from the top. Its place before the turn is compared along with the
          // colour, so that a failure tells which one it was.
          const seen = transform.multiplyXYZ(x, 2, z);
          const [column, row] = [Math.floor(10 * seen.x), Math.floor(80 - 10 * seen.z)];
          const { feature } = scene.getPixel(column, row);
          expect([x, z, scene.getColor(column, row), feature?.elementId]).toEqual([x, z, blue, "0x21"]);
        }
    },
  );

  test("shows the last of a drawing's areas on top, whatever part is seen, and above what has less priority", () => {
    using scene = createScene();
    scene.changePlan({ is3d: false });
    // Depths are priorities, of which there are 32768 upwards and downwards.
    const create = (size: number, priority: number, color: ColorDef) => {
      // A square around 50, 50. With a size of 60 it reaches from 20 to 80. One step of priority
      // is 1 / 32768 of depth, so squares of neighbouring priorities are almost in one plane.
      const [low, high, z] = [50 - size / 2, 50 + size / 2, priority / 32768];
      const colors = new ColorIndex();
      colors.initUniform(color);
      const params = createMeshParams(
        {
          points: [
            Point3d.create(low, low, z),
            Point3d.create(high, low, z),
            Point3d.create(low, high, z),
            Point3d.create(high, high, z),
          ],
          normals: [0, 1, 2, 3].map(() => OctEncodedNormal.encodeXYZ(0, 0, 1)),
          vertIndices: [0, 1, 2, 2, 1, 3],
          colors,
          features: new FeatureIndex(),
          isPlanar: true,
        },
        2048,
      );
      const mesh = params && scene.system.createMesh(params);
      if (!mesh) throw new Error("The square makes no mesh");
      return scene.createBatch(mesh, ["0x20"]);
    };
    const line = scene.createBatch(createBlueLine(scene, [Point3d.create(0, 50), Point3d.create(100, 50)]), ["0x21"]);
    // The green square comes first but has the higher priority, so it stays above the rest. Red
    // and blue have the same priority, and the later one covers the earlier. The line has priority
    // 0 as well and crosses the middle, where green has to hide it.
    scene.show(create(20, 1, lime), create(90, 0, ColorDef.red), create(60, 0, ColorDef.blue), line);
    // A fixed seed makes the 30 views the same in each run, so that a failure can be repeated. The
    // view's number is compared with the colours to name the one that failed.
    const random = seededRandom(7);
    for (let view = 0; view < 30; view++) {
      const [x, y, width] = [random.between(20, 30), random.between(20, 30), random.between(40, 60)];
      const frustum = new Frustum();
      frustum.points.forEach((point, corner) => {
        // The bits of the corner's number choose its sides: bit 0 the right, bit 1 the upper and
        // bit 2 the front. The height is 0.8 of the width, as that of the picture is.
        point.set(x + (corner & 1 ? width : 0), y + (corner & 2 ? 0.8 * width : 0), corner & 4 ? 1 : -1);
      });
      scene.changePlan({ frustum });
      const toPixel = (at: number, low: number) => Math.floor(((at - low) * 100) / width);
      // Looks at points on the diagonal, and turns the row round because rows count from the top.
      // 35 and 39 lie in blue only, 50 in green. The ranges of the random numbers keep them in
      // view: the lowest upper border is 20 + 0.8 * 40 = 52.
      const colorAt = (at: number) => scene.getColor(toPixel(at, x), 79 - toPixel(at, y));
      expect([view, colorAt(35), colorAt(39), colorAt(50)]).toEqual([view, blue, blue, green]);
    }
  });

  test("shows a lawn on level ground that lies closely below it, from above", () => {
    using scene = createScene();
    const ground = { part: box("0x20", [1, 1, 0], [9, 7, 1], ColorDef.red), rank: 28 };
    // The lawn is 2 mm higher than the ground but has the higher rank, and lower ranks win within
    // one plane. So the heights must decide here, however small their difference is.
    const lawn = { part: box("0x21", [3, 3, 0], [7, 5, 1.002], ColorDef.blue), rank: 31 };
    const branch = new GraphicBranch(true);
    branch.add(createRankedBoxes(scene, [ground, lawn]));
    // Turns the upper sides towards the viewer, who looks along y: what pointed up along z then
    // points to the front. The level ground is thus seen straight from above.
    const turn = Matrix3d.createRotationAroundAxisIndex(0, Angle.createDegrees(90));
    const transform = Transform.createFixedPointAndMatrix(Point3d.create(0, 0, 0), turn);
    scene.show(scene.system.createGraphicBranch(branch, transform));
    expect([scene.getColor(50, 40), scene.getPixel(50, 40).feature?.elementId]).toEqual([blue, "0x21"]);
  });

  test("draws glass in two tiles as in one", () => {
    const images: Uint8Array[] = [];
    const glass = ColorDef.from(0, 0, 255, 100);
    for (const isSplit of [false, true]) {
      using scene = createScene();
      scene.lookFromFront(viewLow, viewHigh, 0.3);
      // Either one pane from 1 to 9, or the same pane cut at 5.5 into two boxes with the same id.
      // Both have to give the same picture to the last number.
      const parts = isSplit
        ? [box("0x21", [1, 1, 1], [5.5, 8, 7], glass), box("0x21", [5.5, 1, 1], [9, 8, 7], glass)]
        : [box("0x21", [1, 1, 1], [9, 8, 7], glass)];
      const tiles = parts.map((part, i) => {
        const mesh = createBoxMesh([part]);
        // Tiles have no faces where they meet: the first has none on the right, the second none on the left.
        const first = isSplit ? (i === 0 ? 6 : 0) : -6;
        const vertIndices = Array.from(mesh.vertIndices).filter((_, at) => at < first || at >= first + 6);
        // Without one of its sides a half is no longer a closed body and has to say so. A renderer
        // that took it for closed could rely on a side that isn't there.
        const params = createMeshParams({ ...mesh, vertIndices, isClosed: false }, scene.system.maxTextureSize);
        const graphic = params && scene.system.createMesh(params);
        if (!graphic) throw new Error("The box makes no mesh");
        return scene.createBatch(graphic, [part.id]);
      });
      scene.show(...tiles);
      images.push(getImage(scene));
    }
    expect(countDifferences(images[0], images[1])).toBe(0);
  });

  test("draws the layers of a plan by their priority, in whatever order they come", () => {
    const scene = createScene();
    // From above; three areas over each other, of which the lowest has the highest priority.
    scene.changePlan({ frustum: Frustum.fromRange({ low: { x: 0, y: 0, z: -5 }, high: { x: 10, y: 8, z: 5 } }) });
    const layers = [
      ["0x11", box("0x21", [0, 0, 0], [4, 8, 0.0001], ColorDef.red), 30],
      ["0x12", box("0x22", [0, 0, 0], [7, 8, 0.0002], lime), 20],
      ["0x13", box("0x23", [0, 0, 0], [10, 8, 0.0003], ColorDef.blue), 10],
    ] as const;
    const graphics = layers.map(([layerId, area, priority]) => {
      // The id of the layer is used as that of a sub-category, since this is where the overrides
      // keep priorities. The target has to be given the overrides after they have changed; this
      // happens once after the loop.
      scene.overrides.setSubCategoryPriority(layerId, priority);
      return scene.system.createGraphicLayer(scene.createBoxes([area]), layerId);
    });
    scene.target.overrideFeatureSymbology(scene.overrides);
    const look = () => [20, 55, 85].map((x) => [scene.getColor(x, 40), scene.getPixel(x, 40).feature?.elementId]);
    for (const shown of [graphics, graphics.toReversed()]) {
      scene.show(...shown);
      expect(look()).toEqual([
        [red, "0x21"],
        [green, "0x22"],
        [blue, "0x23"],
      ]);
    }
    // The layers keep this order over all other models.
    const overlay = new Scene();
    overlay.overlay.push(...graphics);
    scene.target.changeScene(overlay);
    expect(look().map(([, id]) => id)).toEqual(["0x21", "0x22", "0x23"]);
    // With 40 the blue layer passes the 30 of the red one. The graphics aren't made again: only
    // the overrides are handed over anew, and the order has to follow.
    scene.overrides.setSubCategoryPriority("0x13", 40);
    scene.target.overrideFeatureSymbology(scene.overrides);
    expect(look().map(([, id]) => id)).toEqual(["0x23", "0x23", "0x23"]);
    expect(scene.disposeAndCount()).toBe(0);
  });

  describe("draws the features of one batch as they are wanted", () => {
    // Five boxes, 1.6 wide, around x = 1, 3, 5, 7 and 9. Their middles lie in the columns 10, 30,
    // 50, 70 and 90, with a narrow gap between neighbours, so that a pixel belongs to one box.
    const boxes = [1, 3, 5, 7, 9].map((x, i) => box(`0x2${i + 1}`, [x - 0.8, 0, 2], [x + 0.8, 1, 6]));
    /** Colours and elements at the middle of each box. */
    const look = (scene: TestScene, excludeNonLocatable = false) =>
      boxes.map((_, i) => [
        scene.getColor(10 + i * 20, 40),
        scene.getPixel(10 + i * 20, 40, excludeNonLocatable).feature?.elementId,
      ]);

    // Each of the first four boxes gets another kind of override, and the fifth gets none. It
    // shows that the overrides of one feature don't spill over to the others of the same batch.
    test("hidden, recoloured, transparent, not locatable", () => {
      const scene = createScene();
      scene.show(scene.createBoxes(boxes));
      const all = look(scene);
      expect(all).toEqual(boxes.map(({ id }) => [red, id]));
      scene.overrides.setNeverDrawn("0x21");
      const appearances = {
        "0x22": { rgb: { r: 0, g: 255, b: 0 } },
        "0x23": { transparency: 0.5 },
        "0x24": { nonLocatable: true },
      };
      for (const [elementId, props] of Object.entries(appearances)) {
        scene.overrides.override({ elementId, appearance: FeatureAppearance.fromJSON(props) });
      }
      scene.target.overrideFeatureSymbology(scene.overrides);
      // With true, elements that can't be located are passed over when picking. The fourth box is
      // therefore still drawn in red but found by nobody. The hidden one is neither drawn nor
      // found.
      const [hidden, recolored, transparent, nonLocatable, untouched] = look(scene, true);
      const found = [...scene.target.getSceneFeatures(false)].map(({ elementId }) => elementId);
      expect(found).toEqual(["0x22", "0x23", "0x25"]);
      expect([hidden, recolored, nonLocatable, untouched]).toEqual([
        [white, undefined],
        [green, "0x22"],
        [red, undefined],
        [red, "0x25"],
      ]);
      expect(transparent[1]).toBe("0x23");
      // Half transparent red over white leaves half of the white in the green part, about 128. It
      // is compared loosely, as the transparency is stored in few steps.
      expect((transparent[0] as number[])[1]).toBeCloseTo(128, -1);
      // Also where the view draws glass as if it were opaque, unless the appearance leaves that to the view.
      scene.changeFlags({ transparency: false });
      expect(look(scene)[2]).toEqual(transparent);
      const appearance = FeatureAppearance.fromJSON({ transparency: 0.5, viewDependentTransparency: true });
      // The element already has an appearance, so the new one has to replace it. With its
      // transparency left to the view, which shows none at present, the box becomes plain red.
      scene.overrides.override({ elementId: "0x23", appearance, onConflict: "replace" });
      scene.target.overrideFeatureSymbology(scene.overrides);
      expect(look(scene)[2]).toEqual([red, "0x23"]);
      expect(scene.disposeAndCount()).toBe(0);
    });

    test("hidden in one of two places where it is drawn", () => {
      const scene = createScene();
      // One graphic that both branches draw. The overrides of a branch therefore can't be stored
      // with the graphic alone, or the second place would change the first.
      const body = scene.createBoxes([box("0x21", [0, 0, 2], [2, 1, 6]), box("0x22", [2, 0, 2], [4, 1, 6])]);
      const places = ["0x21", "0x22"].map((hidden, i) => {
        const branch = new GraphicBranch();
        branch.add(body);
        const overrides = new FeatureOverrides();
        overrides.ignoreSubCategory = true;
        overrides.setNeverDrawn(hidden);
        branch.symbologyOverrides = overrides;
        // The second place is 5 to the right. There the boxes lie at 5..7 and 7..9, so the columns
        // 10 and 30 show the first place, 60 and 80 the second. Each place leaves out another one
        // of the two.
        return scene.system.createGraphicBranch(branch, Transform.createTranslationXYZ(i * 5, 0, 0));
      });
      scene.show(...places);
      const shown = [10, 30, 60, 80].map((x) => [scene.getColor(x, 40), scene.getPixel(x, 40).feature?.elementId]);
      expect(shown).toEqual([
        [white, undefined],
        [red, "0x22"],
        [red, "0x21"],
        [white, undefined],
      ]);
      expect(scene.disposeAndCount()).toBe(0);
    });

    // Compares with the plain picture box by box: only the second, which is hilited, and the
    // fourth, which is flashed, may differ.
    test("hilited and flashed, without drawing the scene again", () => {
      using scene = createScene();
      scene.show(scene.createBoxes(boxes));
      const all = look(scene);
      scene.hilite("0x22");
      scene.target.setFlashed("0x24", 1);
      const changed = look(scene);
      expect(changed.map(([color], i) => String(color) !== String(all[i][0]))).toEqual([
        false,
        true,
        false,
        true,
        false,
      ]);
      expect((changed[1][0] as number[])[2]).toBeGreaterThan(150);
      // An intensity above 1 looks the same as 1. Undoing both must bring back exactly the first
      // colours, so nothing of the effects may stay in what is kept of the scene.
      scene.target.setFlashed("0x24", 3);
      expect(look(scene)).toEqual(changed);
      scene.hilite();
      scene.target.setFlashed("0", 0);
      expect(look(scene)).toEqual(all);
    });
  });

  test.each([1, 4])("flashes what is seen of an element, none of what others hide, with %s samples", (samples) => {
    using scene = createScene(samples);
    scene.show(
      scene.createBoxes([
        box("0x21", [0, 10, 0], [5, 10.1, 8], ColorDef.black),
        box("0x22", [0, 10.3, 0], [5, 10.4, 8], ColorDef.black),
        box("0x23", [5, 0, 0], [10, 18, 1], ColorDef.black),
      ]),
    );
    // The eye is so close to the front that depths are tiny, and the floor lies nearly level with it.
    scene.lookFromFront({ ...viewLow, z: -2.8 }, { ...viewHigh, z: 5.2 }, 1e-6);
    const rows = Array.from({ length: 80 }, (_, y) => y);
    // Takes a column without the flash and again with it, and returns the rows that changed.
    // Clearing the flash first makes the calls independent of each other.
    const findFlashed = (id: string, x: number) => {
      scene.target.setFlashed("0", 0);
      const before = rows.map((y) => String(scene.getColor(x, y)));
      scene.target.setFlashed(id, 1);
      return rows.filter((y) => String(scene.getColor(x, y)) !== before[y]);
    };
    expect(findFlashed("0x22", 30)).toEqual([]);
    // The rows where the floor is picked are the rows where it is seen. The flash has to change
    // exactly these, neither fewer because of coarse depths nor more. The minimum of ten rows
    // keeps the comparison from being one of empty lists.
    const floor = rows.filter((y) => scene.getPixel(70, y).feature?.elementId === "0x23");
    expect(floor.length).toBeGreaterThan(10);
    expect(findFlashed("0x23", 70)).toEqual(floor);
  });

  test("outlines a hilited element on whatever hides it, also on what is flashed or emphasized", () => {
    using scene = createScene();
    scene.show(scene.createBoxes([box("0x21", [0, 0, 0], [10, 1, 10]), box("0x22", [3, 5, 3], [6, 6, 6])]));
    // Returns the rows of column 45 that change when the rear box is hilited. The front box covers
    // the whole picture, so any change is an outline drawn on what hides the element. A flash is
    // in both pictures and cancels out.
    const findOutline = () => {
      scene.hilite();
      const rows = Array.from({ length: 80 }, (_, y) => y);
      const before = rows.map((y) => String(scene.getColor(45, y)));
      scene.hilite("0x22");
      return rows.filter((y) => String(scene.getColor(45, y)) !== before[y]);
    };
    const outline = findOutline();
    expect(outline.length).toBeGreaterThan(0);
    scene.target.setFlashed("0x21", 1);
    expect(findOutline()).toEqual(outline);
  });

  test("frees what only frames need after a pause, and goes on hiliting and picking", () => {
    // Only the timers are replaced, so that the pause after the last frame can be skipped. They
    // are put back in any case, since later tests would otherwise wait for timers that never fire.
    // The scene lives within the block and is gone before that.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    try {
      using scene = createScene(4);
      scene.show(scene.createBoxes([box("0x21", [1, 0, 1], [4, 9, 4]), box("0x22", [6, 0, 1], [9, 9, 4], lime)]));
      // One pixel on either box and one between them, with and without the hilite, and a pick.
      // Together they need what is freed in the pause, so the same call after it shows that the
      // parts are made again as they were.
      const look = () => {
        scene.hilite("0x21");
        const colors = [scene.getColor(20, 60), scene.getColor(70, 60), scene.getColor(50, 60)];
        scene.hilite();
        return { colors, plain: scene.getColor(20, 60), picked: scene.getPixel(70, 60).feature?.elementId };
      };
      const countBytes = () => {
        const statistics = new RenderMemoryStatistics();
        scene.target.collectStatistics(statistics);
        return statistics.consumers.textureAttachments.totalBytes;
      };
      const before = look();
      expect(before).toMatchObject({ plain: shownColors.red, picked: "0x22" });
      vi.runAllTimers();
      // The scene with its depths, and what was picked.
      expect(countBytes()).toBe(100 * 80 * (4 + 4 + 8));
      // The pick comes before the next frame. It has to be answered from what was kept or drawn
      // for it alone, not thanks to a frame that brought the freed parts back.
      expect(scene.getPixel(20, 60).feature?.elementId).toBe("0x21");
      expect(look()).toEqual(before);
    } finally {
      vi.useRealTimers();
    }
  });

  test.each(["HiddenLine", "Wireframe"] as const)("shows what is always filled, such as texts, in %s views", (mode) => {
    using scene = createScene();
    const params = createMeshParams(createBoxMesh([box("0x21", [2, 0, 2], [8, 1, 6])]), 2048);
    // Copies of the parameters with another flag, as the helpers of the scene make boxes without
    // it. The plain box has the same shape, so the flag is the only difference that matters.
    const surface = params && { ...params.surface, fillFlags: FillFlags.Always };
    const mesh = surface && scene.system.createMesh({ ...params, surface });
    if (!mesh) throw new Error("The box makes no mesh");
    const plain = scene.createBoxes([box("0x22", [2, 0, 2], [8, 1, 6])]);
    // With fills turned off neither of these modes fills surfaces in their own colour. Column 50
    // and row 40 lie in the middle of the front, away from the edges, so red there means a fill
    // and white none.
    scene.changeFlags({ renderMode: RenderMode[mode], visibleEdges: true, fill: false });
    const look = (graphic: RenderGraphic) => {
      scene.show(graphic);
      return scene.getColor(50, 40);
    };
    expect([look(scene.createBatch(mesh, ["0x21"])), look(plain)]).toEqual([red, white]);
  });

  test("lets what is behind translucent fills shine through, also of those that lie behind all else", () => {
    using scene = createScene();
    const color = ColorDef.red.withTransparency(128);
    const params = createMeshParams(createBoxMesh([box("0x21", [2, 0, 2], [8, 1, 6], color)]), 2048);
    // Blanking puts the fill behind everything else, the other flag makes it appear in any mode. A
    // translucent fill must still be blended instead of covering the white.
    const surface = params && { ...params.surface, fillFlags: FillFlags.Always | FillFlags.Blanking };
    const mesh = surface && scene.system.createMesh({ ...params, surface });
    if (!mesh) throw new Error("The box makes no mesh");
    scene.show(scene.createBatch(mesh, ["0x21"]));
    // Half of the red over white gives about 255, 127, 127, 255. Divided by 64 and rounded that is
    // 4, 2, 2, 4, so differences of a few steps in the blending don't matter.
    expect(scene.getColor(50, 40).map((part) => Math.round(part / 64))).toEqual([4, 2, 2, 4]);
  });

  test("draws the edges of little bodies only where surfaces have no colours", () => {
    using scene = createScene();
    // The box is 0.2 high, two pixels, with its edges near the rows 38 and 40. It is white on
    // white, so blue pixels can come from its edges only.
    const params = createMeshParams(createBoxMesh([box("0x21", [2, 0, 4], [8, 1, 4.2], ColorDef.white)]), 2048);
    const edges = params?.edges && { ...params.edges, color: ColorDef.blue, bodies: "little" as const };
    const mesh = params && scene.system.createMesh({ ...params, edges });
    if (!mesh) throw new Error("The box makes no mesh");
    scene.show(scene.createBatch(mesh, ["0x21"]));
    const hasEdges = (renderMode: RenderMode) => {
      scene.changeFlags({ renderMode, visibleEdges: true });
      return [36, 37, 38, 39, 40, 41].some((y) => String(scene.getColor(50, y)) === String(blue));
    };
    const { Wireframe, HiddenLine, SolidFill, SmoothShade } = RenderMode;
    // The first two modes draw surfaces without their own colours, and there the edges are all
    // that tells of the body. In the other two they would only cover the little that is seen of
    // its colours.
    expect([Wireframe, HiddenLine, SolidFill, SmoothShade].map(hasEdges)).toEqual([true, true, false, false]);
  });

  test("lets edges fade on coloured surfaces of bodies that look small", () => {
    using scene = createScene();
    /** @param scale how much larger the body is than it is drawn, as on sheets */
    const look = (breadth: number, renderMode: RenderMode, scale = 1) => {
      const [low, high] = [
        [2 * scale, 0, 2 * scale],
        [8 * scale, scale, 6 * scale],
      ] as const;
      const params = createMeshParams(createBoxMesh([box("0x21", low, high, ColorDef.white)]), 2048);
      const table = params?.edges?.indexed;
      if (!table) throw new Error("The box has no edges");
      // The breadth of the body is packed into one byte. It is given in the body's own units, so
      // that of an enlarged one is multiplied by the scale as well.
      const code = toBreadthCode(breadth * scale);
      for (let at = 0; at < 6 * table.numSegments; at += 6) {
        // Each segment takes six bytes. The lower half of the code goes into the upper four bits
        // of the third byte, the upper half into those of the sixth. A code of 0xa7 adds 0x70 and
        // 0xa0. The bits are added with "or", so that what the bytes hold stays.
        table.data[at + 2] |= (code & 15) << 4;
        table.data[at + 5] |= code & 0xf0;
      }
      const edges = {
        ...params.edges,
        segments: undefined,
        color: ColorDef.black,
        indexed: { ...table, hasBreadths: true },
      };
      const branch = new GraphicBranch(true);
      branch.add(scene.createBatch(expectDefined(scene.system.createMesh({ ...params, edges })), ["0x21"]));
      // Shrinks the enlarged body back to the size of the others. On the screen it is the same, so
      // its edges have to fade by what is seen and not by the breadth that is stored.
      const toSheet = Transform.createScaleAboutPoint(Point3d.createZero(), 1 / scale);
      scene.show(scene.system.createGraphicBranch(branch, toSheet));
      scene.changeFlags({ renderMode, visibleEdges: true });
      // The darkest red part of the rows around the upper edge at z = 6, which is between the rows
      // 19 and 20. A full black edge gives 0, one that has faded away the 255 of the white body.
      return Math.min(...[18, 19, 20, 21, 22].map((y) => scene.getColor(50, y)[0]));
    };
    // The view has 10 pixels a metre.
    const { HiddenLine, SolidFill } = RenderMode;
    // At this scale the breadths are 40, 9 and 3 pixels. The first keeps its edges, the last loses
    // them, and the middle one shows them at about half strength. Where surfaces have no colours
    // even the smallest keeps them.
    const [large, middle, small, onSheet, hiddenLine] = [
      look(4, SolidFill),
      look(0.9, SolidFill),
      look(0.3, SolidFill),
      look(0.3, SolidFill, 50),
      look(0.3, HiddenLine),
    ];
    expect([large, small, onSheet, hiddenLine]).toEqual([0, 255, 255, 0]);
    expect(Math.abs(middle - 128)).toBeLessThan(20);
  });

  test("draws the net of a ground only where no surfaces are seen", () => {
    using scene = createScene();
    const params = createMeshParams(createBoxMesh([box("0x21", [2, 0, 2], [8, 1, 6], ColorDef.white)]), 2048);
    // The segments that were the edges of the box are given as its net instead, and no edges are
    // left besides. What is seen in blue is therefore the net.
    const edges = params?.edges && {
      weight: 1,
      linePixels: LinePixels.Solid,
      color: ColorDef.blue,
      net: params.edges.indexed,
    };
    const mesh = params && scene.system.createMesh({ ...params, edges });
    if (!mesh) throw new Error("The box makes no mesh");
    scene.show(scene.createBatch(mesh, ["0x21"]));
    const hasEdges = (renderMode: RenderMode) => {
      scene.changeFlags({ renderMode, visibleEdges: true });
      return [18, 19, 20, 21, 22].some((y) => String(scene.getColor(50, y)) === String(blue));
    };
    const { Wireframe, HiddenLine, SolidFill, SmoothShade } = RenderMode;
    expect([Wireframe, HiddenLine, SolidFill, SmoothShade].map(hasEdges)).toEqual([true, false, false, false]);
  });

  test("lets edges fade where they would cover all, wide ones alone on a side not", () => {
    using scene = createScene();
    const count = 30;
    const bars = Array.from({ length: count }, (_, i) => {
      // Thirty bars between z = 1 and 4, one per 0.1 and so one per row of pixels, half as high as
      // that. Drawn at full strength, their edges would make this part of the picture entirely
      // black.
      const z = 1 + (3 * i) / count;
      return box("0x21", [5, 0, z], [9, 1, z + 1.5 / count], ColorDef.white);
    });
    scene.show(scene.createBoxes([...bars, box("0x22", [1, 0, 1], [4, 1, 7], ColorDef.white)]));
    const measure = (width: number) => {
      const visible = { color: ColorDef.black, width };
      // Visible and hidden edges get the same style, so that the measured darkness doesn't depend
      // on which of them an edge counts as.
      scene.changePlan({ hline: { visible, hidden: visible, transThreshold: 1 } });
      scene.changeFlags({ renderMode: RenderMode.HiddenLine, visibleEdges: true });
      const red = (x: number, y: number) => scene.getColor(x, y)[0];
      const rows = Array.from({ length: 20 }, (_, i) => red(70, 45 + i));
      // Returns two values: the darker of the columns on both sides of x = 1, where the other box
      // has a single upright edge, and the mean red part of 20 rows amid the bars.
      return [Math.min(red(10, 40), red(9, 40)), rows.reduce((sum, value) => sum + value, 0) / rows.length];
    };
    const [single, crowd] = measure(1);
    expect(single).toBe(0);
    expect(crowd).toBeGreaterThan(110);
    // Edges 5 pixels wide cover more, but the side of the large box has room for them. A rule that
    // went by the width alone would fade this one too.
    expect(measure(5)[0]).toBe(0);
  });

  test("hides what lies closely below a slope in views of edges", () => {
    using scene = createScene(4);
    scene.lookFromFront(viewLow, viewHigh, 0.25);
    scene.changeFlags({ renderMode: RenderMode.HiddenLine });
    const ground = scene.createBoxes([box("0x21", [0, 0, 0], [10, 18, 2])]);
    const countPixels = (top: number) => {
      // A bar of 4 by 0.01 by 0.01 units at y = 12. Only its edges can be seen, as the body itself
      // is thinner than a pixel. It lies either 0.02 above the ground, whose upper side is at 2,
      // or 0.01 below it.
      const bar = createMeshParams(createBoxMesh([box("0x22", [3, 12, top - 0.01], [7, 12.01, top])]), 2048);
      const edges = bar?.edges && { ...bar.edges, color: ColorDef.blue, bodies: "thin" as const };
      const mesh = bar && scene.system.createMesh({ ...bar, edges });
      if (!mesh) throw new Error("The bar makes no mesh");
      scene.show(ground, scene.createBatch(mesh, ["0x22"]));
      const image = getImage(scene);
      // Picks the blue byte of each pixel and compares it with the green one before it. With four
      // samples the line is mixed with what is around it, so pure blue can't be expected.
      return image.filter((blue, i) => i % 4 === 2 && blue > image[i - 1] + 60).length;
    };
    // At this distance a unit is some 13.5 pixels, so the bar is about 54 pixels long. More than
    // 36 shows that most of it is drawn. Below the ground not one pixel may remain.
    expect(countPixels(2.02)).toBeGreaterThan(36);
    expect(countPixels(1.99)).toBe(0);
  });

  test.each([1, 4])("draws edges before a steep thin plate, none behind it, with %d samples", (samples) => {
    using scene = createScene(samples);
    scene.changeFlags({ visibleEdges: true });
    // Seen at 65° the depth of the plate changes by more than two units per unit across. Within
    // one pixel that is far more than its thickness of 0.02.
    const turn = Matrix3d.createRotationAroundAxisIndex(2, Angle.createDegrees(65));
    const transform = Transform.createFixedPointAndMatrix(Point3d.create(5, 4, 0), turn);
    const measureBlue = (low: TestBox["low"], high: TestBox["high"]) => {
      const params = createMeshParams(createBoxMesh([box("0x22", low, high)]), 2048);
      const edges = params?.edges && { ...params.edges, color: ColorDef.blue };
      const mesh = params && scene.system.createMesh({ ...params, edges });
      if (!mesh) throw new Error("The box makes no mesh");
      const branch = new GraphicBranch(true);
      // The plate is much longer than the picture is wide and reaches beyond its top and bottom,
      // so that no edge of its own comes near the places that are measured.
      branch.add(scene.createBoxes([box("0x21", [-5, 4, -2], [15, 4.02, 10])]));
      branch.add(scene.createBatch(mesh, ["0x22"]));
      scene.show(scene.system.createGraphicBranch(branch, transform));
      const widths = Array.from({ length: 60 }, (_, i) => {
        // Follows the upright edge at x = 3.03 in 60 steps from z = 1 to 6.9. The blue parts of
        // three neighbouring columns are added up, which gives the seen width of the line in
        // pixels wherever it falls between them.
        const seen = transform.multiplyXYZ(low[0], 4, 1 + 0.1 * i);
        const [column, row] = [Math.floor(10 * seen.x), Math.floor(80 - 10 * seen.z)];
        return [-1, 0, 1].reduce((sum, near) => sum + scene.getColor(column + near, row)[2] / 255, 0);
      });
      return [Math.min(...widths), Math.max(...widths)];
    };
    // The first box begins 1 mm before the plate, so its edge must be there in each of the rows,
    // at the thinnest place too. The second one begins at the rear of the plate, and not even its
    // strongest place may show.
    expect(measureBlue([3.03, 3.999, 0.5], [7, 4, 7.5])[0]).toBeGreaterThan(0.7);
    expect(measureBlue([3.03, 4.02, 0.5], [7, 5, 7.5])[1]).toBe(0);
  });

  test("shows nothing of the lower edges of a box that stands in the ground, however near they are", () => {
    using scene = createScene(4);
    scene.changeFlags({ visibleEdges: true });
    const tilt = Matrix3d.createRotationAroundAxisIndex(0, Angle.createDegrees(20));
    const turn = Matrix3d.createRotationAroundAxisIndex(2, Angle.createDegrees(35));
    // The turn about the upright axis comes first and the tilt second, so the viewer looks down on
    // the ground at 20° and sees two sides of the box.
    const transform = Transform.createFixedPointAndMatrix(Point3d.create(5, 5, 3), tilt.multiplyMatrixMatrix(turn));
    const drawBox = (bottom: number) => {
      const params = createMeshParams(createBoxMesh([box("0x22", [2, 3, bottom], [8, 7, 4])]), 2048);
      const mesh = params && scene.system.createMesh(params);
      if (!mesh) throw new Error("The box makes no mesh");
      const branch = new GraphicBranch(true);
      branch.add(scene.createBoxes([box("0x21", [-2, -2, 0], [12, 12, 2])]));
      branch.add(scene.createBatch(mesh, ["0x22"]));
      scene.show(scene.system.createGraphicBranch(branch, transform));
      return getImage(scene);
    };
    // The lower edges lie only 0.05 under the ground in the one picture and 1 in the other. If
    // anything of the near ones shone through, the pictures would differ. The visible part of the
    // box is the same in both.
    const near = drawBox(1.95);
    expect(drawBox(1).filter((value, i) => value !== near[i])).toHaveLength(0);
  });

  test("draws edges where they belong, hidden ones only when asked for", () => {
    using scene = createScene();
    const boxes = [
      box("0x21", [2, 0, 2], [8, 1, 6], ColorDef.white),
      box("0x22", [4, 5, 3], [6, 6, 5], ColorDef.white),
    ];
    scene.show(scene.createBoxes(boxes));
    // Visible edges are blue and hidden ones green, so the colour tells which kind a pixel shows.
    // The threshold of 1 makes even glass count as something that hides.
    const hline = {
      visible: { color: ColorDef.blue, width: 3 },
      hidden: { color: lime, pattern: LinePixels.Solid, width: 1 },
      transThreshold: 1,
    };
    scene.changePlan({ hline });
    scene.changeFlags({ renderMode: RenderMode.HiddenLine, visibleEdges: true });
    const rows = (x: number) => [18, 19, 20, 21, 22].map((y) => scene.getColor(x, y));
    // The upper edge lies between rows 19 and 20, and is 3 pixels wide.
    expect(rows(50).filter((color) => String(color) === String(blue))).toHaveLength(3);
    // The middle of the upper edge of the smaller box, which stands behind the larger one at z =
    // 5. It must not show through. A pick on the edge itself gives the element together with the
    // type of an edge.
    expect(scene.getColor(50, 30)).toEqual(white);
    expect(scene.getPixel(50, 20)).toMatchObject({ type: PixelGeometryType.Edge, feature: { elementId: "0x21" } });
    // Also when the view is very deep, because something lies far away.
    scene.lookFromFront(viewLow, { ...viewHigh, y: 1e5 });
    expect([29, 30].map((y) => scene.getColor(50, y))).toEqual([white, white]);
    expect(rows(50).filter((color) => String(color) === String(blue))).toHaveLength(3);
    scene.lookFromFront(viewLow, viewHigh);
    scene.changeFlags({ hiddenEdges: true });
    expect([29, 30].map((y) => scene.getColor(50, y)).map(String)).toContain(String(green));
    // Glass doesn't hide what is behind it, unless it is less transparent than the style says.
    const glass = box("0x23", [0, -0.5, 0], [10, -0.4, 8], ColorDef.from(0, 0, 0, 128));
    // The glass covers the whole picture and has a transparency of 128 / 255, about 0.5. Under the
    // threshold of 1 it counts as opaque and is what is picked. Under one of 0.4 it lets the pick
    // through to the larger box behind it.
    scene.show(scene.createBoxes(boxes), scene.createBoxes([glass]));
    expect(scene.getPixel(50, 36).feature?.elementId).toBe("0x23");
    scene.changePlan({ hline: { ...hline, transThreshold: 0.4 } });
    expect(scene.getPixel(50, 36).feature?.elementId).toBe("0x21");
  });

  test("draws the whole outline of a body whose sides are steep there", () => {
    using scene = createScene();
    const mesh = createBoxMesh([box("0x21", [-1, -1, 0], [1, 1, 8], ColorDef.white)], false);
    const corners = mesh.points as Point3d[];
    // The two ends of the upright edge at x = 1, y = 1. They are looked up before the points are
    // moved, while their coordinates are still plain numbers to compare with.
    const outline = [0, 8].map((z) => corners.findIndex((p) => p.x === 1 && p.y === 1 && p.z === z));
    // On its edge, three times as deep as it is broad, and leaning.
    const points = corners.map(({ x, y, z }) => Point3d.create(5 + 0.75 * (x + y) + 0.1 * z, 5 + 2.5 * (y - x), z));
    const [front, back] = [-0.2, 0.2].map((y) => OctEncodedNormal.encodeXYZ(0.67, y, -0.067));
    // The outline carries the normals of both sides that meet there, packed into one number of 32
    // bits, the front one in the lower half. The shift by zero makes it unsigned. One side faces
    // the viewer and the other doesn't, which is what makes the edge an outline.
    const edges = { segments: [], silhouettes: outline, normalPairs: [(front | (back << 16)) >>> 0], width: 1 };
    const params = createMeshParams({ ...mesh, points, edges }, scene.system.maxTextureSize);
    const graphic = params && scene.system.createMesh(params);
    if (!graphic) throw new Error("The body makes no mesh");
    scene.show(scene.createBatch(graphic, ["0x21"]));
    scene.changePlan({ hline: { visible: { color: ColorDef.blue, width: 1 }, hidden: {}, transThreshold: 1 } });
    scene.changeFlags({ renderMode: RenderMode.HiddenLine, visibleEdges: true });
    const isOutlined = (y: number) =>
      Array.from({ length: 100 }, (_, x) => String(scene.getColor(x, y))).includes(String(blue));
    // Looks through whole rows, since the outline leans, and names the rows without blue. Near the
    // outline the sides are so steep that a coarse comparison of depths would let them swallow
    // parts of it.
    expect(Array.from({ length: 70 }, (_, i) => i + 5).filter((y) => !isOutlined(y))).toEqual([]);
  });

  test("draws the lines among the edges of a mesh as all its edges", () => {
    const scene = createScene();
    // The mesh is taken without its own edges, so that a blue pixel can only come from the lines
    // that are added below.
    const { edges: _, ...mesh } = createBoxMesh([box("0x21", [2, 0, 2], [8, 1, 6], ColorDef.white)], false);
    const params = createMeshParams(mesh, scene.system.maxTextureSize);
    // Along the upper edge of the front.
    const findVertex = (x: number) =>
      Array.from(mesh.points as Point3d[]).findIndex((p) => p.x === x && p.y === 0 && p.z === 6);
    // The line joins two vertices of the mesh by their indices, without points of its own. The
    // corner at the front is looked up in the unquantized points, where its coordinates are exact.
    const line = tessellatePolylines([[findVertex(2), findVertex(8)]], 1);
    const edges = { weight: 1, linePixels: LinePixels.Solid, polylines: line && [line] };
    const graphic = params && scene.system.createMesh({ ...params, edges });
    if (!graphic) throw new Error("The box makes no mesh");
    scene.show(scene.createBatch(graphic, ["0x21"]));
    const hline = { visible: { color: ColorDef.blue, width: 3 }, hidden: {}, transThreshold: 1 };
    scene.changePlan({ hline });
    const countBlue = () =>
      [17, 18, 19, 20, 21, 22].filter((y) => String(scene.getColor(50, y)) === String(blue)).length;
    // The lines are there, but edges aren't shown yet. Once they are, the line follows the style
    // of edges, 3 pixels wide, and not its own weight of 1.
    expect(countBlue()).toBe(0);
    scene.changeFlags({ visibleEdges: true });
    expect(countBlue()).toBe(3);
    expect(scene.getPixel(50, 20).type).toBe(PixelGeometryType.Edge);
    const statistics = new RenderMemoryStatistics();
    graphic.collectStatistics(statistics);
    // One buffer for the lines and one table of vertices: the lines use the table of the mesh and
    // don't bring a second one.
    expect(statistics.buffers.byType.polylineEdges.count).toBe(1);
    expect(statistics.consumers.vertexTables.count).toBe(1);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("draws lines as wide as they are, near and far, with dashes around corners", () => {
    using scene = createScene();
    const colors = new ColorIndex();
    colors.initUniform(ColorDef.blue);
    const features = new FeatureIndex();
    features.type = FeatureIndexType.Uniform;
    const createPolyline = (
      points: Point3d[],
      polyline: number[],
      linePixels: LinePixels,
      width = 5,
      instances?: InstancedGraphicParams,
    ) => {
      const args = { points, polylines: [polyline], colors, features, width, linePixels };
      const params = createPolylineParams(args, scene.system.maxTextureSize);
      const line = params && scene.system.createPolyline(params, instances);
      if (!line) throw new Error("The points make no line");
      return scene.createBatch(line, ["0x21"]);
    };
    // The heights end in .05 so that a line lies in the middle of a row: z = 6.05 is 19.5 rows
    // from the top. A line of 5 pixels then covers the rows 17 to 21 whole, and no pixel is only
    // half covered.
    const createLine = (z: number, y: number, linePixels: LinePixels = LinePixels.Solid) =>
      createPolyline([Point3d.create(1, y, z), Point3d.create(9, y, z)], [0, 1], linePixels);
    scene.show(createLine(6.05, 0), createLine(4.05, 15), createLine(2.05, 0, LinePixels.Code2));
    // Counts the pixels without red among 16 in a row or a column. The background is white, so
    // these are the pixels of the line.
    const countBlue = (at: (i: number) => [number, number]) =>
      Array.from({ length: 16 }, (_, i) => scene.getColor(...at(i))).filter((color) => color[0] === 0).length;
    expect(countBlue((i) => [50, 12 + i])).toBe(5);
    // This line lies 15 units further back than the first. Widths are in pixels, so it has to be
    // as wide as the near one.
    expect(countBlue((i) => [50, 32 + i])).toBe(5);
    // Five pixels of each eight.
    expect(countBlue((i) => [40 + i, 59])).toBe(10);

    // A copy can have other lines.
    const copies = new InstancePropsBuilder();
    // The instance sets its own weight and pattern. The line itself is solid and 5 wide, so 10 of
    // 16 pixels show that the pattern of the copy is used.
    copies.add({ transform: Transform.createIdentity(), symbology: { weight: 3, linePixels: LinePixels.Code2 } });
    const ends = [Point3d.create(1, 0, 4.05), Point3d.create(9, 0, 4.05)];
    scene.show(createPolyline(ends, [0, 1], LinePixels.Solid, 5, copies.finish()));
    expect(countBlue((i) => [40 + i, 39])).toBe(10);

    // A closed line has the same dashes on its last side as on the others.
    const corners = [
      [1, 1],
      [7, 1],
      [7, 7],
      [1, 7],
    ].map(([x, z]) => Point3d.create(x + 0.05, 0, z + 0.05));
    // The last index repeats the first, which closes the line. Its left side runs down to the
    // beginning, and there the pattern has to go on as on the lower side.
    scene.show(createPolyline(corners, [0, 1, 2, 3, 0], LinePixels.Code2, 3));
    const [bottom, left] = [countBlue((i) => [30 + i, 69]), countBlue((i) => [10, 30 + i])];
    expect([bottom, left]).toEqual([10, 10]);

    // Away from a camera: its dashes are even on the screen, and its points are found where they are.
    const away = (linePixels: LinePixels) =>
      createPolyline([Point3d.create(5.9, 0, 4.05), Point3d.create(5.9, 18, 4.05)], [0, 1], linePixels);
    scene.lookFromFront(viewLow, viewHigh, 0.25);
    scene.show(away(LinePixels.Code2));
    // The line runs towards the middle of the view from column 81 to column 59. A dash of fixed
    // length in space would shrink along the way, while here 16 columns hold 10 blue ones as
    // before.
    expect(countBlue((i) => [62 + i, 39])).toBe(10);
    scene.show(away(LinePixels.Solid));
    // This one lies 8.8 of 20 units behind the front of the view.
    expect(scene.getPixel(65, 39).distanceFraction).toBeCloseTo(0.56, 1);
  });

  test("draws thin lines and edges that end behind the eye", () => {
    using scene = createScene();
    const colors = new ColorIndex();
    colors.initUniform(ColorDef.blue);
    const features = new FeatureIndex();
    features.type = FeatureIndexType.Uniform;
    // With a fraction of 0.25 and a depth of 20 the eye is at y = -7.67, so the line begins well
    // behind it. Such a point has no place on the screen; the line has to be cut before it is made
    // wider, or it would go the wrong way.
    const points = [Point3d.create(5.5, -20, 4.01), Point3d.create(5.5, 18, 4.01)];
    const args = { points, polylines: [[0, 1]], colors, features, width: 1, linePixels: LinePixels.Solid };
    const params = createPolylineParams(args, scene.system.maxTextureSize);
    const line = params && scene.system.createPolyline(params);
    if (!line) throw new Error("The points make no line");
    scene.lookFromFront(viewLow, viewHigh, 0.25);
    scene.changeFlags({ renderMode: RenderMode.Wireframe });
    const isDrawn = (graphic: RenderGraphic) => {
      scene.show(graphic);
      return [58, 62, 66, 69].map((x) => scene.getPixel(x, 39).feature?.elementId === "0x21");
    };
    expect(isDrawn(scene.createBatch(line, ["0x21"]))).toEqual([true, true, true, true]);
    // One of its edges lies where the line was.
    expect(isDrawn(scene.createBoxes([box("0x21", [1, -20, 1], [5.5, 18, 4.01])]))).toEqual([true, true, true, true]);
  });

  test("keeps the dashes of a line in their places, however deep a camera's view is", () => {
    using scene = createScene();
    const colors = new ColorIndex();
    colors.initUniform(ColorDef.blue);
    const points = [Point3d.create(-90, 9, 4.05), Point3d.create(90, 9, 4.05)];
    const linePixels = LinePixels.Code2;
    const args = { points, polylines: [[0, 1]], colors, features: new FeatureIndex(), width: 3, linePixels };
    const params = createPolylineParams(args, scene.system.maxTextureSize);
    // The distances along the line are given, from 0 to 180, so that the pattern can be placed by
    // them. The line reaches far beyond the picture on both sides.
    const line = params && scene.system.createPolyline({ ...params, cumulativeDistances: Float32Array.of(0, 180) });
    if (!line) throw new Error("The points make no line");
    scene.show(scene.createBatch(line, ["0x21"]));
    // Bytes of row 39 alone, 100 pixels of four. The check that it has more than one value makes
    // sure that there are dashes to compare.
    const getRow = () => getImage(scene).slice(400 * 39, 400 * 40);
    scene.lookFromFront(viewLow, viewHigh, 0.25);
    const row = getRow();
    expect(new Set(row).size).toBeGreaterThan(1);
    // The same eye, and twice the depth.
    scene.lookFromFront({ x: -3.75, y: -1, z: -3 }, { x: 13.75, y: 39, z: 11 }, 1 / 7);
    expect(getRow()).toEqual(row);
  });

  test("draws dashes as long in drawings that are smaller on a sheet", () => {
    using scene = createScene();
    const getRow = (scale: number) => {
      const colors = new ColorIndex();
      colors.initUniform(ColorDef.blue);
      const points = [1.05, 9.05].map((x) => Point3d.create(x * scale, 0, 4.05 * scale));
      const linePixels = LinePixels.Code2;
      const args = { points, polylines: [[0, 1]], colors, features: new FeatureIndex(), width: 3, linePixels };
      const params = createPolylineParams(args, scene.system.maxTextureSize);
      // The length is given in the units of the drawing, so the large one has 400 where the other
      // has 8. The branch shrinks it back to the same 80 pixels, and the dashes have to be
      // measured after that.
      const distances = Float32Array.of(0, 8 * scale);
      const line = params && scene.system.createPolyline({ ...params, cumulativeDistances: distances });
      if (!line) throw new Error("The points make no line");
      const branch = new GraphicBranch(true);
      branch.add(scene.createBatch(line, ["0x21"]));
      const toSheet = Transform.createScaleAboutPoint(Point3d.createZero(), 1 / scale);
      scene.show(scene.system.createGraphicBranch(branch, toSheet));
      return getImage(scene).slice(400 * 39, 400 * 40);
    };
    const row = getRow(1);
    expect(new Set(row).size).toBeGreaterThan(1);
    expect(getRow(50)).toEqual(row);
  });

  test.each([
    ["few vertices", 2],
    ["more vertices than 16 bits can count", 70_000],
  ])("draws a line among %s, also once the page has forgotten what it sent", (_, numVertices) => {
    using scene = createScene();
    const colors = new ColorIndex();
    colors.initUniform(ColorDef.blue);
    const points = new Array<Point3d>(numVertices).fill(Point3d.create(1, 0, 4.05));
    points[numVertices - 1] = Point3d.create(9, 0, 4.05);
    // Only the last two points are joined. With 70,000 vertices their indices are 69,998 and
    // 69,999, above the 65,535 that 16 bits can hold, and all points before them lie where the
    // line begins.
    const polylines = [[numVertices - 2, numVertices - 1]];
    const args = { points, polylines, colors, features: new FeatureIndex(), width: 3, linePixels: LinePixels.Solid };
    const params = createPolylineParams(args, scene.system.maxTextureSize);
    const line = params && scene.system.createPolyline({ ...params, isReloaded: true });
    if (!line) throw new Error("The points make no line");
    // The timers have to be replaced before the line is first drawn, so that one which is set
    // while drawing can be run at once further down.
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    try {
      scene.show(scene.createBatch(line, ["0x21"]));
      expect(scene.getColor(50, 39)).toEqual([0, 0, 255, 255]);
      vi.runAllTimers();
      // Changing a flag leads to another frame after the timers have run. The line must then be
      // drawn from what the graphics card has, and a pixel below it must not be blue.
      scene.changeFlags({ weights: true });
      expect(scene.getColor(50, 39)).toEqual([0, 0, 255, 255]);
      expect(scene.getColor(50, 50)).not.toEqual([0, 0, 255, 255]);
    } finally {
      vi.useRealTimers();
    }
  });

  test("draws the whole of a line that lies on a slanted surface, and nothing of one just below it", () => {
    using scene = createScene();
    const ground = scene.createBoxes([box("0x21", [0, 0, 0], [10, 18, 2])]);
    scene.lookFromFront(viewLow, viewHigh, 0.25);
    const countColumns = (z: number) => {
      // The line crosses the ground at a slant, from y = 9 to 15, so its depth changes along the
      // way as does that of the surface below it.
      const line = createBlueLine(scene, [Point3d.create(3, 9, z), Point3d.create(7, 15, z)]);
      scene.show(ground, scene.createBatch(line, ["0x22"]));
      const image = getImage(scene);
      const [seen, picked] = [new Set<number>(), new Set<number>()];
      // Pure blue means that the line is there: the ground is red and the background white. The
      // index of the pixel is kept, so that the set can be compared with what is picked.
      for (let i = 0; i < image.length; i += 4) if (image[i + 2] === 255 && image[i] === 0) seen.add(i / 4);
      const receiver = (pixels?: PixelBuffer) => {
        // Asks for each pixel of the picture, with its column as the remainder by 100 and its row
        // as the quotient. The line has to be picked exactly where it is seen, or a click on it
        // would find the ground.
        for (let at = 0; at < image.length / 4; at++)
          if (pixels?.getPixel(at % 100, Math.floor(at / 100)).feature?.elementId === "0x22") picked.add(at);
      };
      const rect = { left: 0, top: 0, right: 100, bottom: image.length / 400 };
      scene.target.readPixels({ rect, selector: PixelSelector.Feature, receiver });
      expect(picked).toEqual(seen);
      return new Set(seen.values().map((at) => at % 100)).size;
    };
    // At 2.5 the line hovers above the ground and nothing can hide it, so this is how many columns
    // it takes. On the surface it may lose two of them, at its ends.
    const whole = countColumns(2.5);
    expect(whole).toBeGreaterThan(30);
    expect(countColumns(2)).toBeGreaterThanOrEqual(whole - 2);
    // A third of a pixel.
    expect(countColumns(1.975)).toBe(0);
  });

  test("draws the whole of a line that lies on a slanted surface where edges are smoothed", () => {
    using scene = createScene(4);
    const ground = scene.createBoxes([box("0x21", [0, 0, 0], [10, 18, 2])]);
    scene.lookFromFront(viewLow, viewHigh, 0.25);
    const countColumns = (start: number, end: number, z: number) => {
      const line = createBlueLine(scene, [Point3d.create(3, start, z), Point3d.create(7, end, z)]);
      scene.show(ground, scene.createBatch(line, ["0x22"]));
      const image = getImage(scene);
      const columns = new Set<number>();
      // With four samples the line is mixed with the red ground, so a part of blue suffices.
      // Neither of the two has any green, which tells them from the white background.
      for (let i = 0; i < image.length; i += 4) if (image[i + 1] === 0 && image[i + 2] > 60) columns.add((i / 4) % 100);
      return columns.size;
    };
    // The line rises, stays level or falls across the picture, since the way in which it crosses
    // the rows decides which samples it hits.
    for (const [start, end] of [
      [9, 15],
      [12, 12],
      [15, 9],
    ])
      expect(countColumns(start, end, 2)).toBeGreaterThanOrEqual(countColumns(start, end, 2.5) - 2);
  });

  test.each([1, 4])("shows glass that lies closely above the ground, drawn %d times", (samples) => {
    using scene = createScene(samples);
    scene.lookFromFront(viewLow, viewHigh, 0.25);
    // The glass hovers 3 mm above the ground and has the same outline. From afar that is less than
    // depths can tell apart, and the ground would swallow parts of it.
    const glass = box("0x22", [0, 0, 2], [10, 18, 2.003], ColorDef.from(0, 0, 255, 128));
    scene.show(scene.createBoxes([box("0x21", [0, 0, 0], [10, 18, 2])]), scene.createBoxes([glass]));
    const colors = [64, 66, 68, 70, 72].map((y) => scene.getColor(50, y));
    // Both red from the ground and blue from the glass must be in each of the five pixels. The
    // colours are given as the message, so that a failure shows which rows are wrong.
    expect(
      colors.every(([r, , b]) => r > 60 && b > 60),
      String(colors),
    ).toBe(true);
  });

  test("lets lines fade that lie densely on a surface, but not before the background", () => {
    using scene = createScene();
    scene.lookFromFront(viewLow, viewHigh, 0.25);
    const ground = scene.createBoxes([box("0x21", [0, 0, 0], [10, 18, 2])]);
    const getBlue = (gapCode: number, ...shown: RenderGraphic[]) => {
      const line = createBlueLine(scene, [Point3d.create(1, 6, 2.1), Point3d.create(9, 6, 2.1)], gapCode);
      scene.show(...shown, scene.createBatch(line, ["0x22"]));
      const image = getImage(scene);
      let most = 0;
      // The strongest blue among the pixels without green. The white background has green and is
      // thus left out, though its blue part is 255 as well.
      for (let at = 0; at < image.length; at += 4) if (image[at + 1] === 0) most = Math.max(most, image[at + 2]);
      return most;
    };
    expect(getBlue(0, ground)).toBe(255);
    // Two centimetres from each other.
    const faded = getBlue(2, ground);
    expect(faded).toBeGreaterThan(0);
    expect(faded).toBeLessThan(50);
    // Alone before the background the same line with the same code stays at full strength. Nothing
    // is lost there if lines run together, while on a surface they would hide its colour.
    expect(getBlue(2)).toBe(255);
  });

  test("draws glass behind a line, not over it", () => {
    using scene = createScene(1);
    const pane = scene.createBoxes([box("0x21", [0, 3, 0], [10, 3.1, 8], ColorDef.from(255, 0, 0, 128))]);
    const countBlue = (y: number) => {
      scene.show(
        pane,
        scene.createBatch(createBlueLine(scene, [Point3d.create(1, y, 4.02), Point3d.create(9, y, 4.02)]), ["0x22"]),
      );
      const image = getImage(scene);
      let count = 0;
      // Only pure blue counts. Where the red pane lies over the line, it adds red and takes some
      // of the blue. The line is 80 pixels long, so more than 70 means that it is in front almost
      // throughout.
      for (let i = 0; i < image.length; i += 4) if (image[i + 2] === 255 && image[i] === 0) count++;
      return count;
    };
    expect(countBlue(1)).toBeGreaterThan(70);
    expect(countBlue(5)).toBe(0);
  });

  test("shows the insides of many bodies once a clip opens them, though only their fronts were drawn before", () => {
    using scene = createScene();
    const bodies = Array.from({ length: 100 }, (_, i) => {
      // A grid of ten by ten bodies without gaps, which fills the picture. Column 55 and row 44
      // lie in the middle of one of them, so that its rear and not a side is looked at once it is
      // open.
      const [x, z] = [i % 10, 0.8 * Math.floor(i / 10)];
      return box("0x21", [x, 1, z], [x + 1, 9, z + 0.8]);
    });
    scene.show(scene.createBoxes(bodies));
    expect(scene.getColor(55, 44)).toEqual(red);
    // Takes away the front half of all bodies. If the choice to draw fronts only were kept, the
    // picture would now have holes, because what remains to be seen are the insides of the rear
    // sides.
    const planes = [{ inwardNormalRef: { x: 0, y: 1, z: 0 }, distance: 5 }];
    const clips = [{ fetchClipPlanesRef: () => ({ convexSets: [{ planes }] }) }];
    scene.changePlan({ clip: { isValid: true, clips } });
    expect(scene.getColor(55, 44)).toEqual(red);
  });

  test("leaves glass as clear as it is where a clip doesn't reach it", () => {
    using scene = createScene();
    scene.show(scene.createBoxes([box("0x21", [1, 1, 1], [9, 9, 7], ColorDef.from(255, 0, 0, 128))]));
    const plain = scene.getColor(50, 40);
    expect(plain).not.toEqual(white);
    // The clip keeps what is left of 9.5, and the body ends at 9, so nothing of it is cut. Its
    // glass must not be treated as opened, which would show its rear side too and make it darker.
    scene.changePlan({ clip: createClip(9.5) });
    expect(scene.getColor(50, 40)).toEqual(plain);
    // A colour for what is inside the clip changes the body although it isn't cut, so here the
    // clip has to be applied to it after all.
    scene.changePlan({ clipStyle: { insideColor: { r: 0, g: 0, b: 255 } } });
    expect(scene.getColor(50, 40)).not.toEqual(plain);
  });

  test("shows the insides of a body that is cut in one tile through the next one, too", () => {
    using scene = createScene();
    const tiles = [box("0x21", [1, 1, 1], [9, 5, 7]), box("0x21", [1, 5, 1], [9, 9, 7])].map((part, i) => {
      const mesh = createBoxMesh([part]);
      // Tiles have no faces where they meet: the first has none at the rear, the second none at the front.
      const first = i === 0 ? 18 : 12;
      const vertIndices = Array.from(mesh.vertIndices).filter((_, at) => at < first || at >= first + 6);
      const params = createMeshParams({ ...mesh, vertIndices, edges: undefined }, scene.system.maxTextureSize);
      const graphic = params && scene.system.createMesh(params);
      if (!graphic) throw new Error("The box makes no mesh");
      return scene.createBatch(graphic, [part.id]);
    });
    scene.show(...tiles);
    // The cut at y = 3 goes through the first tile only. The viewer looks through it into the
    // second, which the clip doesn't touch but which is open at the front. What is seen is the
    // inside of its rear side.
    scene.changePlan({ clip: createFrontClip(3) });
    expect(scene.getColor(50, 40)).toEqual(red);
  });

  test("leaves whole glass as clear as it is beside glass that a clip opens", () => {
    using scene = createScene();
    const glass = ColorDef.from(255, 0, 0, 128);
    // Both bodies are in one mesh. The clip at 3 opens the first, which begins at 1, and leaves
    // the second, which begins at 5. So whether a body is open has to be found out for each by
    // itself.
    const bodies = [box("0x21", [1, 1, 1], [4, 9, 7], glass), box("0x22", [6, 5, 1], [9, 9, 7], glass)];
    scene.show(scene.createBoxes(bodies));
    const plain = scene.getColor(75, 40);
    for (const fraction of [1, 0.5]) {
      scene.lookFromFront(viewLow, viewHigh, fraction);
      // The clip is removed before the colour of the whole body is taken, since the last round has
      // left one behind. A camera may give another shade than the parallel view, so each gets its
      // own comparison.
      scene.changePlan({ clip: undefined });
      const whole = scene.getColor(75, 40);
      scene.changePlan({ clip: createFrontClip(3) });
      expect(scene.getColor(75, 40)).toEqual(whole);
      // Of the other one, only the rear is left.
      expect(scene.getColor(25, 40)).not.toEqual(white);
    }
    expect(plain).not.toEqual(white);
  });

  test.each([
    ["one box", [[5, 12]]],
    [
      "joined boxes",
      [
        [5, 9],
        [9, 12],
      ],
    ],
    [
      "boxes apart from each other",
      [
        [3, 7],
        [10, 14],
      ],
    ],
  ])("shows each piece of glass that a clip leaves, whichever sides of the others it takes away: %s", (_, boxes) => {
    using scene = createScene();
    const random = seededRandom(5);
    // Two planes make a slab: y >= front and -y >= -rear, so y <= rear. Slabs of one shape are
    // joined; those from 5 to 9 and from 9 to 12 leave the same as the single one from 5 to 12.
    const convexSets = boxes.map(([front, rear]) => ({
      planes: [
        { inwardNormalRef: { x: 0, y: 1, z: 0 }, distance: front },
        { inwardNormalRef: { x: 0, y: -1, z: 0 }, distance: -rear },
      ],
    }));
    scene.changePlan({ clip: { isValid: true, clips: [{ fetchClipPlanesRef: () => ({ convexSets }) }] } });
    for (let i = 0; i < 20; i++) {
      // Three pieces of red glass behind each other, with random fronts and rears. Some lie within
      // a slab, some reach through it and some miss it, so that a piece may keep both sides, one
      // of them or none.
      const bodies = Array.from({ length: 3 }, () => {
        const start = random.between(0, 17);
        return scene.createBoxes([
          box("0x21", [1, start, 1], [9, random.between(start, 18), 7], ColorDef.from(255, 0, 0, 128)),
        ]);
      });
      const look = (shown: readonly RenderGraphic[]) => {
        scene.show(...shown);
        return scene.getColor(50, 40);
      };
      const all = look(bodies);
      // Red glass before white takes away green. A piece that takes some when it is alone must
      // also take some when it is added to the others. Pieces that are cut away wholly leave 255
      // and are skipped.
      for (const body of bodies) {
        const [, greenOfIt] = look([body]);
        const [, greenOfOthers] = look(bodies.filter((other) => other !== body));
        if (greenOfIt < 255) expect(all[1], `trial ${i}`).toBeLessThan(greenOfOthers);
      }
    }
  });

  test("lights mirrored bodies as others, and draws no more of them", () => {
    using scene = createScene();
    scene.changeFlags({ lighting: true });
    // A rotation with exact decimals: its rows have length 1 and are perpendicular to each other.
    // It shows three sides of the box, so differences in their light would be noticed.
    const turn = Matrix3d.createRowValues(0.36, 0.48, -0.8, -0.8, 0.6, 0, 0.48, 0.64, 0.6);
    const mirror = Matrix3d.createScale(-1, 1, 1);
    for (const color of [ColorDef.red, ColorDef.from(255, 0, 0, 128)]) {
      const draw = (part: TestBox, matrix: Matrix3d) => {
        const branch = new GraphicBranch(true);
        branch.add(scene.createBoxes([part]));
        const transform = Transform.createOriginAndMatrix(Point3d.create(5, 6, 4), matrix);
        scene.show(scene.system.createGraphicBranch(branch, transform));
        return getImage(scene);
      };
      // The first box reaches from -3 to 4 in x, the second from -4 to 3, which the mirror turns
      // into -3 to 4. So both are the same body, but the triangles of the second run the other way
      // round and must not be taken for rear sides.
      const plain = draw(box("0x21", [-3, -2, -3], [4, 4, 2], color), turn);
      const mirrored = draw(box("0x21", [-4, -2, -3], [3, 4, 2], color), turn.multiplyMatrixMatrix(mirror));
      expect(countDifferences(plain, mirrored)).toBe(0);
    }
  });

  test("draws copies that are stretched, slanted or mirrored as bodies made in that shape", () => {
    using scene = createScene();
    scene.changeFlags({ lighting: true });
    const random = seededRandom(7);
    const createMesh = (args: MeshArgs, instances?: InstancedGraphicParams) => {
      const params = createMeshParams({ ...args, edges: undefined }, scene.system.maxTextureSize);
      return expectDefined(params && scene.system.createMesh(params, instances));
    };
    const createMatrix = (isMirrored: boolean) => {
      const axis = { x: random.between(-1, 1), y: random.between(-1, 1), z: 1 };
      const turn = expectDefined(Matrix3d.createRotationAroundVector(axis, Angle.createRadians(random.between(0, 6))));
      const [x, y, z] = [0, 0, 0].map(() => random.between(0.4, 1.4));
      // A stretch between two turns isn't along the axes of the body, so right angles are lost.
      // Normals can't simply be turned with such a matrix, which is what this test is about. A
      // negative factor adds a mirror.
      return turn.multiplyMatrixMatrix(Matrix3d.createScale(isMirrored ? -x : x, y, z)).multiplyMatrixMatrix(turn);
    };
    for (let trial = 0; trial < 8; trial++) {
      const color = trial % 2 === 0 ? ColorDef.red : ColorDef.from(255, 0, 0, 128);
      const body = createBoxMesh([box("", [-1, -1, -1], [1, 1, 1], color)], false);
      // The outer placement is mirrored in trials 2, 3, 6 and 7, and the second copy in all of
      // them. Together they give bodies that are mirrored once, twice or not at all, in opaque red
      // and in glass by turns.
      const outer = Transform.createOriginAndMatrix(Point3d.create(5, 9, 4), createMatrix(trial % 4 > 1));
      const places = [-2, 2].map((x) => Transform.createOriginAndMatrix(Point3d.create(x, 0, 0), createMatrix(x > 0)));
      const made = places.map((place, i) => {
        const whole = outer.multiplyTransformTransform(place);
        const points = whole.multiplyPoint3dArray(body.points as Point3d[]);
        const isMirrored = whole.matrix.determinant() < 0;
        // The determinant of the whole placement tells whether it mirrors. If so, the triangles
        // would run the wrong way round, and reading the indices backwards turns each of them.
        const vertIndices = isMirrored ? Array.from(body.vertIndices).reverse() : Array.from(body.vertIndices);
        const normals = new Array<number>(points.length);
        vertIndices.forEach((vertex, at) => {
          // Finds the triangle that an index belongs to: position 7 lies in the one that begins at
          // 7 - 1 = 6. The normal is taken from its moved corners, so it doesn't rely on the
          // calculation for instances that is being tested.
          const [a, b, c] = [0, 1, 2].map((corner) => points[vertIndices[at - (at % 3) + corner]]);
          const { x, y, z } = expectDefined(a.crossProductToPoints(b, c).normalize());
          normals[vertex] = OctEncodedNormal.encodeXYZ(x, y, z);
        });
        return scene.createBatch(createMesh({ ...body, points, vertIndices, normals }), [`0x2${i}`]);
      });
      scene.show(...made);
      const expected = getImage(scene);
      const findElements = () => [10, 25, 40, 55, 70, 85].map((x) => scene.getPixel(x, 40).feature?.elementId);
      const expectedElements = findElements();
      const transforms = Float32Array.from(
        places.flatMap(({ matrix, origin }) =>
          [0, 1, 2].flatMap((row) => [...[0, 1, 2].map((column) => matrix.at(row, column)), origin.at(row)]),
        ),
      );
      // Three bytes per copy, the lowest first: the first copy is feature 0, the second feature 1.
      // That gives the ids which the separately made bodies have.
      const featureIds = Uint8Array.of(0, 0, 0, 1, 0, 0);
      const copies = createMesh(body, { count: 2, transforms, transformCenter: { x: 0, y: 0, z: 0 }, featureIds });
      const branch = new GraphicBranch(true);
      branch.add(scene.createBatch(copies, ["0x20", "0x21"]));
      scene.show(scene.system.createGraphicBranch(branch, outer));
      // Normals are rounded, so a shade may differ a little; a few pixels may at the borders.
      const numOthers = getImage(scene).filter((value, i) => Math.abs(value - expected[i]) > 8).length;
      expect(numOthers, `trial ${trial}`).toBeLessThan(40);
      expect(findElements(), `trial ${trial}`).toEqual(expectedElements);
    }
  });

  test("draws each copy of a body of many triangles", () => {
    using scene = createScene();
    // A hundred flat boxes on top of each other, 0.05 high, which make a tower of 5 with 1,200
    // triangles. The same mesh is drawn twice, at x = 1 and at x = 6, so the columns 20 and 70 hit
    // a copy and 50 the gap.
    const boxes = Array.from({ length: 100 }, (_, i) => box("", [0, 0, i / 20], [2, 1, (i + 1) / 20]));
    const params = createMeshParams({ ...createBoxMesh(boxes), edges: undefined }, scene.system.maxTextureSize);
    const copies = {
      count: 2,
      transforms: Float32Array.of(1, 0, 0, 1, 0, 1, 0, 0, 0, 0, 1, 1, 1, 0, 0, 6, 0, 1, 0, 0, 0, 0, 1, 1),
    };
    const mesh = params && scene.system.createMesh(params, { ...copies, transformCenter: { x: 0, y: 0, z: 0 } });
    scene.show(scene.createBatch(expectDefined(mesh), ["0x21"]));
    expect([20, 50, 70].map((x) => scene.getColor(x, 40))).toEqual([red, white, red]);
  });

  test("draws and picks what is moved within its batch where it is seen", () => {
    using scene = createScene();
    const mesh = createMeshParams(createBoxMesh([box("", [0, 0, 0], [1, 1, 8])]), scene.system.maxTextureSize);
    const graphic = mesh && scene.system.createMesh(mesh);
    if (!graphic) throw new Error("The box makes no mesh");
    const branch = new GraphicBranch(true);
    branch.add(graphic);
    // The branch lies within the batch and moves the box from 0..1 to 5..6. If the batch went by
    // where the mesh was made, what is drawn, clipped or picked would be looked for at the wrong
    // place.
    const moved = scene.system.createGraphicBranch(branch, Transform.createTranslationXYZ(5, 0, 0));
    scene.show(scene.createBatch(moved, ["0x21"]));
    scene.changePlan({ clip: createClip(8) });
    expect([scene.getColor(55, 40), scene.getPixel(55, 40).feature?.elementId]).toEqual([red, "0x21"]);
  });

  test("cuts with the view's clip and a branch's, and finds what lies behind the hole", () => {
    const scene = createScene();
    const front = scene.createBoxes([box("0x21", [0, 0, 0], [10, 1, 8])]);
    const back = scene.createBoxes([box("0x22", [0, 5, 0], [10, 6, 8], lime)]);
    const branch = new GraphicBranch();
    branch.add(front);
    // The branch's own clip leaves 0 to 3 and 7 to 10 of the front box. The box behind isn't in
    // the branch and stays whole, so it fills the hole and is what is picked there.
    const clipVolume = scene.system.createClipVolume(createClip(3, 7));
    scene.show(scene.system.createGraphicBranch(branch, Transform.createIdentity(), { clipVolume }), back);
    const look = () => [10, 50, 90].map((x) => [scene.getColor(x, 40), scene.getPixel(x, 40).feature?.elementId]);
    expect(look()).toEqual([
      [red, "0x21"],
      [green, "0x22"],
      [red, "0x21"],
    ]);
    // The view's clip keeps what is left of 8 and works together with that of the branch. At x = 9
    // both boxes are now gone, though the branch alone would keep the front one.
    scene.changePlan({ clip: createClip(8) });
    expect(look()).toEqual([
      [red, "0x21"],
      [green, "0x22"],
      [white, undefined],
    ]);
    const statistics = new RenderMemoryStatistics();
    scene.target.collectStatistics(statistics);
    expect(statistics.consumers.clipVolumes.totalBytes).toBeGreaterThan(0);
    // With a colour for what is outside, the clip paints instead of cutting. The front box is seen
    // again at x = 9, in blue, and can be picked.
    scene.changePlan({ clipStyle: { outsideColor: { r: 0, g: 0, b: 255 } } });
    expect(look()[2]).toEqual([blue, "0x21"]);
    // Another view of the same graphics has clip colours of its own.
    const other = scene.system.createOffscreenTarget(new ViewRect(0, 0, 100, 80));
    const otherScene = new Scene();
    // The same graphic is shown in a second target with another colour. The index below is that of
    // column 90 in row 40. After this target is gone the first one must still be blue, so neither
    // its drawing nor its end may touch what belongs to the other.
    otherScene.foreground.push(front);
    other.changeScene(otherScene);
    other.changeRenderPlan({ ...scene.plan, clipStyle: { outsideColor: { r: 0, g: 255, b: 0 } } });
    other.drawFrame();
    expect(Array.from(other.readImage()?.data.subarray((40 * 100 + 90) * 4, (40 * 100 + 90) * 4 + 4) ?? [])).toEqual(
      green,
    );
    other.dispose();
    expect(look()[2]).toEqual([blue, "0x21"]);
    scene.changeFlags({ clipVolume: false });
    expect(look()[2]).toEqual([red, "0x21"]);
    // What lies wholly outside isn't even drawn.
    scene.changeFlags({ clipVolume: true });
    // Keeps only what is left of -1, where nothing is. The empty style takes away the colour for
    // outside, as otherwise the boxes would be painted and not cut.
    scene.changePlan({ clip: createClip(-1), clipStyle: {} });
    const draw = vi.spyOn(scene.system.context.gl, "drawElements");
    expect(look().map(([color]) => color)).toEqual([white, white, white]);
    expect(draw).not.toHaveBeenCalled();
    draw.mockRestore();
    // A clip whose shape has vanished keeps nothing.
    scene.changeFlags({ clipVolume: true });
    const clips = [{ fetchClipPlanesRef: () => ({ convexSets: [] }) }];
    scene.changePlan({ clip: { isValid: true, clips }, clipStyle: {} });
    expect(look().map(([color]) => color)).toEqual([white, white, white]);
    // A set without planes keeps everything, whatever the others of its shape do.
    const [shape] = createClip(-1).clips;
    // A point stays if it lies in one of the sets. The empty list above has none that could keep a
    // point, while a set without planes has no condition that a point could fail.
    const convexSets = [...(shape.fetchClipPlanesRef()?.convexSets ?? []), { planes: [] }];
    scene.changePlan({ clip: { isValid: true, clips: [{ fetchClipPlanesRef: () => ({ convexSets }) }] } });
    expect(look()[2]).toEqual([red, "0x21"]);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("cuts with the clip of a view on a sheet what isn't cut already", () => {
    using scene = createScene();
    // The flag says whether the clip of the view applies to a branch, and the innermost branch
    // decides for its own content. This is how something that was cut already is kept from being
    // cut again.
    const createBranch = (graphic: RenderGraphic, clipVolume: boolean, viewClip?: RenderClipVolume) => {
      const branch = new GraphicBranch(true);
      branch.add(graphic);
      branch.setViewFlagOverrides({ clipVolume });
      return scene.system.createGraphicBranch(branch, Transform.createIdentity(), { viewClip });
    };
    const cut = createBranch(scene.createBoxes([box("0x22", [0, 5, 0], [10, 6, 8], lime)]), false);
    const both = new GraphicBranch(true);
    both.entries.push(scene.createBoxes([box("0x21", [0, 0, 0], [10, 1, 8])]), cut);
    const view = scene.system.createGraphicBranch(both, Transform.createIdentity());
    const viewClip = scene.system.createClipVolume(createClip(3, 7));
    scene.show(createBranch(view, true, viewClip));
    // The red box is cut from 3 to 7 by the clip of the outermost branch. The green one behind it
    // has the flag turned off and shows through the hole, whole.
    expect([10, 50, 90].map((x) => scene.getColor(x, 40))).toEqual([red, green, red]);
  });

  test("lights a view on a sheet as that view is lit, from wherever it looks", () => {
    using scene = createScene();
    scene.changeFlags({ renderMode: RenderMode.SmoothShade, lighting: true });
    // The light falls straight down in the space of the drawing. The branch brings its lights
    // along, and their direction has to follow the drawing and not the sheet.
    const lights = LightSettings.fromJSON({ solar: { direction: [0, 0, -1], alwaysEnabled: true } });
    const getBrightness = (degrees: number) => {
      const branch = new GraphicBranch(true);
      branch.add(scene.createBoxes([box("0x21", [20, -20, -20], [80, 20, 20], ColorDef.white)]));
      const turn = Matrix3d.createRotationAroundVector({ x: 1, y: 0, z: 0 }, Angle.createDegrees(degrees));
      // Turned by 90 degrees about x, the upper side faces the viewer, by -90 the lower one. The
      // matrix is then scaled to a tenth, so that the box of 60 by 40 fits into the picture.
      const toSheet = Transform.createOriginAndMatrix(Point3d.create(0, 5, 4), turn?.scaleColumns(0.1, 0.1, 0.1));
      scene.show(scene.system.createGraphicBranch(branch, toSheet, { lights }));
      return scene.getColor(50, 40)[0];
    };
    const [top, underside] = [getBrightness(90), getBrightness(-90)];
    expect(top - underside).toBeGreaterThan(40);
  });

  test("keeps nothing of what tools drew before, nor of a view that is closed", () => {
    using scene = createScene();
    const body = scene.createBoxes([box("0x21", [0, 0, 0], [10, 1, 8])]);
    scene.show(body);
    scene.changePlan({ clip: createClip(5) });
    // Draws first, as what a frame needs is made while it is drawn, and then returns two figures
    // that would grow if something old were kept: the bytes of the clips and the number of feature
    // overrides, also those of the body itself.
    const count = () => {
      scene.target.drawFrame();
      const statistics = new RenderMemoryStatistics();
      scene.target.collectStatistics(statistics);
      body.collectStatistics(statistics);
      return [statistics.consumers.clipVolumes.totalBytes, statistics.consumers.featureOverrides.count];
    };
    const move = () => scene.target.changeDynamics([scene.createBoxes([box("0x22", [0, 0, 0], [10, 1, 8])])]);
    // The first rounds let everything reach its usual amount. What follows replaces the dynamics
    // once more and opens and closes a second view of the same body; afterwards the figures have
    // to be the same.
    move();
    count();
    move();
    const before = count();
    move();
    const other = scene.system.createOffscreenTarget(new ViewRect(0, 0, 100, 80));
    const otherScene = new Scene();
    otherScene.foreground.push(body);
    other.changeScene(otherScene);
    const decorations = new Decorations();
    decorations.skyBox = scene.system.createSkyBox({ type: "gradient", gradient: SkyGradient.fromJSON() });
    other.changeDecorations(decorations);
    other.drawFrame();
    other.dispose();
    expect(count()).toEqual(before);
  });

  test("draws decorations among the scene, over it and in view coordinates", () => {
    const scene = createScene();
    scene.show(scene.createBoxes([box("0x21", [0, 5, 0], [10, 6, 7])]));
    // Decorations are lit in 3D.
    scene.changePlan({ is3d: false });
    const decorations = new Decorations();
    // Columns of 2 by 1 units, from z = 1 to 7, all in green. Which list they are in decides
    // whether the red box at y = 5 can hide them.
    const create = (id: string, x: number, y: number) =>
      scene.createBoxes([box(id, [x, y, 1], [x + 2, y + 1, 7], lime)]);
    // One before the box, one hidden behind it, one behind it but drawn over it.
    decorations.world = [create("0x31", 0, 1), create("0x32", 3, 10)];
    decorations.worldOverlay = [create("0x33", 5, 10)];
    const createInView = (low: TestBox["low"], high: TestBox["high"]) => {
      const params = createMeshParams(createBoxMesh([box("", low, high, ColorDef.blue)]), 2048);
      const mesh = params && scene.system.createMesh(params);
      if (!mesh) throw new Error("The box makes no mesh");
      return mesh;
    };
    decorations.viewOverlay = [scene.createBatch(createInView([80, 10, 0], [90, 30, 1]), ["0x34"])];
    // These graphics are given in pixels, with y downwards: a strip across the top 5 rows in the
    // background, and a rectangle from column 80 to 90 over everything else.
    decorations.viewBackground = createInView([0, 0, 0], [100, 5, 1]);
    scene.target.changeDecorations(decorations);
    // Down column 40: the strip in row 2, then white, as the red box begins only at row 10, then
    // the box.
    expect([2, 7, 12].map((y) => scene.getColor(40, y))).toEqual([blue, white, red]);
    expect([10, 40, 60, 85].map((x) => scene.getColor(x, 20))).toEqual([green, red, green, blue]);
    expect([10, 40, 60, 85].map((x) => scene.getPixel(x, 20).feature?.elementId)).toEqual([
      "0x31",
      "0x21",
      "0x33",
      "0x34",
    ]);
    // They stay when the view shows a few elements only.
    scene.overrides.isAlwaysDrawnExclusive = true;
    scene.target.overrideFeatureSymbology(scene.overrides);
    // No element is on the list of those that are drawn, so the scene disappears, and with it the
    // red box. The decoration at x = 3 to 5 that it had hidden comes into sight at column 40.
    expect([10, 40, 60, 85].map((x) => scene.getColor(x, 20))).toEqual([green, green, green, blue]);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test.each([1, 4])("shows all of an area that is drawn on a surface, drawn %d times", (antialiasSamples) => {
    using scene = createScene(antialiasSamples);
    // The upper side of the box is at z = 0, which is the plane of the area as well. The area is
    // slightly crooked and lies just within the box, so their triangles are different ones.
    scene.show(scene.createBoxes([box("0x21", [-3.3, -2, -0.3], [13.1, 31.7, 0])]));
    const builder = new GraphicAssembler(scene.system, { type: GraphicType.WorldDecoration });
    builder.setSymbology(ColorDef.blue, ColorDef.blue, 1);
    const corners = [
      [-3, -1],
      [13, -1.2],
      [12.9, 31],
      [-3.1, 30.5],
      [-3, -1],
    ];
    builder.addShape(corners.map(([x, y]) => Point3d.create(x, y)));
    const decorations = new Decorations();
    decorations.world = [expectDefined(builder.finish())];
    scene.target.changeDecorations(decorations);
    const frustum = new Frustum();
    for (const [i, point] of frustum.points.entries()) {
      // Looks down at a slant, past no side of the area.
      const [across, up, back] = [i & 1 ? 8 : 2, i & 2 ? 2 : -2, i & 4 ? -10 : 10];
      point.set(across, 15 + 0.8 * back + 0.6 * up, 0.8 * up - 0.6 * back);
    }
    scene.changePlan({ frustum });
    const image = getImage(scene);
    const isBlue = (at: number) => image[at] === 0 && image[at + 2] === 255;
    const numBlue = Array.from({ length: image.length / 4 }, (_, i) => isBlue(4 * i)).filter(Boolean).length;
    // Each pixel has to be pure blue. A single red one would mean that the surface came through
    // the area that was drawn on it.
    expect(numBlue).toBe(image.length / 4);
  });

  test("draws decorations in their own colours and weights, whatever the view does to its model", () => {
    using scene = createScene();
    const decorations = new Decorations();
    decorations.world = [scene.createBoxes([box("0x31", [0, 0, 0], [4, 1, 8], lime)])];
    const line = new GraphicAssembler(scene.system, { type: GraphicType.WorldDecoration });
    line.setSymbology(ColorDef.red, ColorDef.red, 9);
    line.addLineString([Point3d.create(7, 0, 0), Point3d.create(7, 0, 8)]);
    decorations.world.push(expectDefined(line.finish()));
    scene.target.changeDecorations(decorations);
    // The line is 9 pixels wide around column 70, so 67 is within it only as long as it keeps its
    // width. Column 20 is in the box and shows its own colour.
    const look = () => [20, 67].map((x) => scene.getColor(x, 10));
    const before = look();
    expect(before[1]).toEqual(red);
    scene.changePlan({ thematic: ThematicDisplay.fromJSON({ displayMode: 0, axis: [0, 0, 1], range: [0, 8] }) });
    scene.changeFlags({ thematicDisplay: true, weights: false });
    expect(look()).toEqual(before);
  });

  test.each<[string, ThematicDisplayProps, number[][]]>([
    ["height", { displayMode: 0, axis: [0, 0, 1], range: [0, 8] }, [blue, red]],
    ["depth, also at the end of the range", { displayMode: 0, axis: [0, -1, 0], range: [-1, -1e-5] }, [red, red]],
    ["slope", { displayMode: 2, axis: [0, 0, 1], range: [0, 90] }, [red, red]],
    [
      "sensors",
      {
        displayMode: 1,
        sensorSettings: {
          sensors: [
            { position: [5, 0, 1], value: 0 },
            { position: [5, 0, 7], value: 1 },
          ],
        },
      },
      [blue, red],
    ],
  ])("colours surfaces by their %s", (_, props, expected) => {
    using scene = createScene();
    scene.show(scene.createBoxes([box("0x21", [0, 0, 0], [10, 1, 8])]));
    scene.changePlan({ thematic: ThematicDisplay.fromJSON(props) });
    scene.changeFlags({ thematicDisplay: true });
    // From blue for the lowest value to red for the highest one.
    const shown = [75, 5].map((y) => scene.getColor(50, y));
    shown.forEach((color, i) => {
      // Finds the part that should be strong. The other end of the gradient is the part at 2 minus
      // that index: red is 0, blue 2. The limits leave room for the mixing near the ends.
      const strongest = expected[i].indexOf(255);
      expect(color[strongest]).toBeGreaterThan(230);
      expect(color[2 - strongest]).toBeLessThan(40);
    });
  });

  const multiplied = ThematicGradientTransparencyMode.MultiplySurfaceAndGradient;
  // The last column is the green that is expected below and above the middle. Red has none, so all
  // of it comes from the white behind and equals the transparency. In the third case both are half
  // opaque in the upper part: 0.5 * 0.5 leaves a quarter, so 191 of 255 shine through.
  test.each([
    ["as opaque as they are", ThematicGradientTransparencyMode.SurfaceOnly, lime, true, [0, 0]],
    ["as transparent as the gradient is", multiplied, lime, true, [0, 128]],
    ["as transparent as both together are", multiplied, lime.withTransparency(128), true, [128, 191]],
    ["opaque where the view shows nothing transparent", multiplied, lime, false, [0, 0]],
  ])("draws coloured surfaces %s", (_, transparencyMode, own, transparency, expected) => {
    using scene = createScene();
    scene.show(scene.createBoxes([box("0x21", [0, 0, 0], [10, 1, 8], own)]));
    // Red throughout: opaque in the lower half, half of it to be seen through in the upper one.
    const red = ColorDef.red.tbgr;
    const clear = ColorDef.red.withTransparency(128).tbgr;
    // Two keys at the same value make a sharp step in the middle of the range, at a height of 4.
    // The colour is the same on both sides, only the transparency changes.
    const customKeys = [
      { value: 0, color: red },
      { value: 0.5, color: red },
      { value: 0.5, color: clear },
      { value: 1, color: clear },
    ];
    const gradientSettings = { colorScheme: ThematicGradientColorScheme.Custom, customKeys, transparencyMode };
    scene.changePlan({
      thematic: ThematicDisplay.fromJSON({ displayMode: 0, axis: [0, 0, 1], range: [0, 8], gradientSettings }),
    });
    scene.changeFlags({ thematicDisplay: true, transparency });
    // The background is white.
    [70, 10].forEach((y, i) => {
      const [r, g] = scene.getColor(50, y);
      expect(r).toBeGreaterThan(230);
      expect(Math.abs(g - expected[i])).toBeLessThan(12);
    });
  });

  test("draws lines at even heights on the surfaces of some sub-categories", () => {
    const scene = createScene();
    scene.show(scene.createBoxes([box("0x21", [0, 0, 0], [10, 1, 8], lime)]));
    const majorStyle = { color: { r: 255, g: 0, b: 0 }, pixelWidth: 3 };
    const minorStyle = { color: { r: 0, g: 0, b: 255 }, pattern: LinePixels.Code2 };
    // A line every 2 units, of which every second is a major one. Counted from 0 that makes 4 a
    // major line, red, solid and 3 pixels wide, and 2 and 6 minor ones, blue and dashed.
    const contourDef = { majorStyle, minorStyle, minorInterval: 2, majorIntervalCount: 2 };
    const showContours = (subCategories: Id64String[], showGeometry = true) => {
      const group = {
        contourDef: { ...contourDef, showGeometry },
        subCategories: CompressedId64Set.compressArray(subCategories),
      };
      scene.changePlan({ contours: ContourDisplay.fromJSON({ displayContours: true, groups: [group] }) });
    };
    // Goes through 74 rows from 2 to 75, so the borders of the box stay out of it. The rows are
    // returned and not only counted, as their places show the heights.
    const findRows = (color: number[], x = 50) =>
      Array.from({ length: 74 }, (_, y) => y + 2).filter((y) => String(scene.getColor(x, y)) === String(color));
    showContours(["0x10"]);
    // Heights 2 and 6 are minor lines, 4 is a major one. Each lies between two rows.
    expect(findRows(red)).toEqual([39, 40]);
    expect(findRows(green).length).toBeLessThan(71);
    const dashes = Array.from({ length: 16 }, (_, x) => scene.getColor(x + 40, 20)[2] > 50);
    expect(dashes.filter((isDrawn) => isDrawn)).toHaveLength(10);
    // Heights now count from 2, so major lines are at 2 and 6, around the rows 60 and 20. The
    // setting stays for the rest of the test.
    scene.changePlan({ contourBase: 2 });
    expect(findRows(red), "counted from a height of 2").toEqual([19, 20, 59, 60]);
    // Without its geometry only the lines of the surface remain, and the white background shows
    // between them.
    showContours(["0x10"], false);
    expect(findRows(white).length).toBeGreaterThan(65);
    expect(findRows(green)).toEqual([]);
    // The boxes belong to sub-category 0x10, so a group for another one leaves them as they are,
    // green in all 74 rows.
    showContours(["0x99"]);
    expect(findRows(green)).toHaveLength(74);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("shows the edges of all triangles, which can't be picked", () => {
    const scene = createScene();
    scene.show(scene.createBoxes([box("0x21", [1, 0, 0], [9, 1, 8])]));
    // Three pixels on the diagonal from the lower left to the upper right corner of the front,
    // where its two triangles meet: column 50 goes with row 39. This edge isn't among those of the
    // box, so only the mesh of triangles shows it.
    const findLines = () => [20, 50, 80].map((x) => scene.getColor(x, 79 - (x - 10))).map(String);
    const plain = findLines();
    expect(plain).toEqual([red, red, red].map(String));
    scene.changeFlags({ wiremesh: true });
    expect(findLines().every((color) => color !== String(red))).toBe(true);
    // A pixel away from the diagonal stays as it was. The pick on the diagonal still finds a
    // surface, so the lines are part of the picture only.
    expect(scene.getColor(50, 20)).toEqual(red);
    expect(scene.getPixel(50, 39)).toMatchObject({ type: PixelGeometryType.Surface, feature: { elementId: "0x21" } });
    scene.changeFlags({ wiremesh: false });
    expect(findLines()).toEqual(plain);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("shows the edges of triangles without gaps on a slanted surface", () => {
    using scene = createScene();
    const branch = new GraphicBranch(true);
    branch.add(scene.createBoxes([box("0x21", [1, 4, 0], [9, 5, 8])]));
    const turn = Matrix3d.createRotationAroundAxisIndex(2, Angle.createDegrees(40));
    const transform = Transform.createFixedPointAndMatrix(Point3d.create(5, 4, 0), turn);
    scene.show(scene.system.createGraphicBranch(branch, transform));
    scene.changeFlags({ wiremesh: true });
    // Follows the diagonal, where z = x - 1, in 60 steps and turns each point as the box is
    // turned. It is a gap if the pixel and those above and below it are all plain red. One row of
    // tolerance allows for rounding.
    const gaps = Array.from({ length: 60 }, (_, i) => 2 + 0.1 * i).filter((x) => {
      const seen = transform.multiplyXYZ(x, 4, x - 1);
      const [column, row] = [Math.floor(10 * seen.x), Math.floor(80 - 10 * seen.z)];
      return [-1, 0, 1].every((near) => String(scene.getColor(column, row + near)) === String(red));
    });
    expect(gaps).toEqual([]);
  });

  test("changes the finished picture by effects, in their order", () => {
    using scene = createScene();
    scene.show(scene.createBoxes([box("0x21", [0, 0, 0], [5, 1, 8])]));
    // The vertex part computes where a pixel lies in the picture, and the fragment part reads at 1
    // minus that x, which swaps left and right.
    const vertex = "out vec2 v_at; void effectMain(vec4 position) { v_at = textureCoordFromPosition(position); }";
    const mirror = scene.system.createScreenSpaceEffectBuilder({
      name: "mirror",
      textureCoordFromPosition: true,
      source: {
        vertex,
        fragment: "vec4 effectMain(vec4 sourcePixel) { return sourcePixel; }",
        sampleSourcePixel:
          "in vec2 v_at; vec4 sampleSourcePixel() { return texture(u_diffuse, vec2(1.0 - v_at.x, v_at.y)); }",
      },
    });
    mirror.finish();
    const tint = scene.system.createScreenSpaceEffectBuilder({
      name: "tint",
      source: {
        vertex: "void effectMain(vec4 position) {}",
        fragment: "vec4 effectMain(vec4 sourcePixel) { return sourcePixel * vec4(u_tint, 1.0); }",
      },
    });
    // The value is asked for with the size of the picture. It is 100 wide, so the factor is 0, 1,
    // 0, which keeps the green part alone: white becomes green and red becomes black.
    tint.addUniform({ name: "u_tint", type: "vec3", getValue: ({ width }) => [0, width / 100, 0] });
    tint.finish();
    const look = () => [20, 80].map((x) => scene.getColor(x, 40));
    expect(look()).toEqual([red, white]);
    // Effects are found by their names, and a name that none has is passed over. Mirroring twice
    // gives the first picture again, so both runs really take place one after the other.
    scene.target.screenSpaceEffects = ["mirror", "unknown"];
    expect(look()).toEqual([white, red]);
    const pick = () => [20, 80].map((x) => scene.getPixel(x, 40).feature?.elementId);
    expect(pick()).toEqual([undefined, "0x21"]);
    scene.target.screenSpaceEffects = ["mirror", "mirror"];
    expect(pick()).toEqual(["0x21", undefined]);
    scene.target.screenSpaceEffects = ["mirror", "tint"];
    // The mirror moves white to the left and red to the right, and the tint then makes green and
    // black of them. The tint reads what the mirror has left, not the scene.
    expect(look()).toEqual([green, [0, 0, 0, 255]]);
  });

  test("moves and colours meshes by what they bring along", async () => {
    const scene = createScene();
    // The builder has to be set before the system is asked for a graphic. The scene that a test
    // makes doesn't bring one.
    scene.system.setGraphicBuilder(GraphicAssembler);
    const faceter = PolyfaceBuilder.create();
    const body = Box.createRange(new Range3d(0, 0, 0, 2, 1, 8), true);
    if (body) faceter.addBox(body);
    const polyface = faceter.claimPolyface();
    const { data } = polyface;
    const createChannel = (name: string, type: AuxChannelDataType, end: number[]) => {
      // Repeats the values of one point for all points, three numbers per point for a way and one
      // for a load. The channel has them at the times 0 and 10, and what is between is mixed.
      const repeat = (values: number[]) => Array.from({ length: data.pointCount }, () => values).flat();
      const moments = [new AuxChannelData(0, repeat(end.map(() => 0))), new AuxChannelData(10, repeat(end))];
      return new AuxChannel(moments, type, name);
    };
    // In the end 8 to the right and 1.
    const { Vector, Scalar } = AuxChannelDataType;
    const channels = [createChannel("way", Vector, [8, 0, 0]), createChannel("load", Scalar, [1])];
    // The values are looked up with the same indices as the points, so one entry per point is
    // enough.
    data.auxData = new PolyfaceAuxData(channels, [...data.pointIndex]);
    const scalar = { channelName: "load", range: [0, 1] };
    const analysisStyle = AnalysisStyle.fromJSON({ displacement: { channelName: "way" }, scalar });
    const options = { type: GraphicType.Scene, pickable: { id: "0x21" }, wantEdges: true, analysisStyle };
    const builder = scene.system.createGraphic(options);
    builder?.setSymbology(ColorDef.red, ColorDef.red, 1);
    builder?.addPrimitive({ type: "polyface", polyface });
    const graphic = builder?.finish();
    if (!graphic) throw new Error("The box makes no mesh");
    scene.show(graphic);
    scene.changeFlags({ visibleEdges: true });
    const look = () => [10, 50, 90].map((x) => scene.getColor(x, 40));
    // The mesh carries its channels but the view has no style yet, so the box is at rest and in
    // its own colour. With the style it turns blue, the colour of a load of 0, and stays where it
    // is.
    expect(look()).toEqual([red, white, white]);
    scene.changePlan({ analysisStyle });
    // The gradient goes from blue to red.
    expect(look()).toEqual([blue, white, white]);
    // Half of the time moves the box by 4, from 0..2 to 4..6, so it is under column 50 only. Its
    // colour comes from the middle of the gradient, so just its difference from white is checked.
    // It must be picked at its new place, too.
    scene.target.analysisFraction = 0.5;
    const [left, middle, right] = look();
    expect([left, right]).toEqual([white, white]);
    expect(middle).not.toEqual(white);
    expect(scene.getPixel(50, 40).feature?.elementId).toBe("0x21");
    scene.target.analysisFraction = 1;
    expect(look()).toEqual([white, white, red]);
    graphic.dispose();
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("casts shadows that stay where they are while the view moves", () => {
    const scene = createScene();
    // Light falls straight from above and a little from the left, onto a floor under a table.
    const lights = LightSettings.fromJSON({ solar: { direction: [0.2, 0, -1] } });
    scene.changePlan({ lights, shadowColor: { r: 0, g: 0, b: 0 } });
    scene.changeFlags({ shadows: true });
    const floor = box("0x21", [0, 0, 0], [10, 10, 1]);
    scene.show(scene.createBoxes([floor, box("0x22", [3, 3, 5], [7, 7, 6], lime)]));
    const lookDown = (x: number) => {
      // From above, 10 units wide and 8 high.
      const frustum = Frustum.fromRange({ low: { x, y: 1, z: -5 }, high: { x: x + 10, y: 9, z: 4.5 } });
      scene.changePlan({ frustum });
    };
    for (const x of [0, 1]) {
      lookDown(x);
      // The light goes 0.2 to the right per unit it falls. The table's underside is 4 above the
      // floor and its top 5, so the shadow reaches from 3.8 to 8. The positions 4.5 and 7.5 are
      // dark, 1.5 and 9.5 bright. Moving the view by 1 moves the columns by 10, and the shadow
      // stays on the floor.
      const columns = [15, 45, 75, 95].map((column) => scene.getColor(column - x * 10, 40)[0]);
      expect(columns).toEqual([255, 0, 0, 255]);
    }
    // The ground of a map, which may reach to the horizon, gets shadows but has none.
    for (const [ground, model, expected] of [
      [box("0x22", [3, 3, 5], [7, 7, 6], lime), floor, [255, 255, 255, 255]],
      // It may lie deeper than all that casts shadows.
      [floor, box("0x22", [3, 3, 3], [7.7, 7, 4], lime), [255, 0, 0, 255]],
    ] as const) {
      const branch = new GraphicBranch(true);
      // The flag is turned off for the branch only. In the first pair the table is in it and
      // therefore casts no shadow, so the floor is bright in all four places. In the second the
      // floor is in it.
      branch.setViewFlagOverrides({ shadows: false });
      branch.add(scene.createBoxes([ground]));
      scene.show(scene.createBoxes([model]), scene.system.createGraphicBranch(branch, Transform.createIdentity()));
      lookDown(0);
      expect([15, 45, 75, 95].map((column) => scene.getColor(column, 40)[0])).toEqual(expected);
    }
    // The table is out of the picture, and its shadow isn't.
    scene.changePlan({ frustum: Frustum.fromRange({ low: { x: 0, y: 1, z: -5 }, high: { x: 10, y: 9, z: 2 } }) });
    expect([15, 45, 75, 95].map((column) => scene.getColor(column, 40)[0])).toEqual([255, 0, 0, 255]);
    // A schedule may hide the table.
    scene.overrides.override({ elementId: "0x22", appearance: FeatureAppearance.fromJSON({ transparency: 1 }) });
    scene.target.overrideFeatureSymbology(scene.overrides);
    expect([15, 45, 75, 95].map((column) => scene.getColor(column, 40)[0])).toEqual([255, 255, 255, 255]);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("casts fine shadows near the eye also in long models", () => {
    using scene = createScene();
    scene.changeFlags({ shadows: true });
    const lights = LightSettings.fromJSON({ solar: { direction: [0, 0.5, -1] } });
    scene.changePlan({ lights, shadowColor: { r: 0, g: 0, b: 0 } });
    // The view is 1,000 units deep, and its eye lies 1 before the front. Shadows that were equally
    // fine over the whole depth would be much too coarse for a rail of 0.4 by 0.1.
    scene.lookFromFront({ x: -500, y: 0, z: -400 }, { x: 500, y: 1000, z: 400 }, 0.001);
    // A handrail closely above a road of 900 metres.
    const road = box("0x21", [-50, 0, -2], [50, 900, -1]);
    scene.show(scene.createBoxes([road, box("0x22", [-50, 2, -0.7], [50, 2.4, -0.6], lime)]));
    // The eye is 1 above the road. Row 70 meets it at about y = 2.3, within the shadow of the
    // rail, which reaches from 2.15 to 2.6. Row 76 meets it at about 1.7, before the shadow, where
    // it is bright.
    expect([70, 76].map((row) => scene.getColor(50, row)[0])).toEqual([0, 255]);
  });

  test("lights ground that reaches from the eye into the distance, also with edges", () => {
    using scene = createScene();
    scene.changeFlags({ shadows: true, visibleEdges: true });
    const lights = LightSettings.fromJSON({ solar: { direction: [0, 0.5, -1] } });
    scene.changePlan({ lights, shadowColor: { r: 0, g: 0, b: 0 } });
    scene.lookFromFront({ x: -500, y: 0, z: -400 }, { x: 500, y: 1000, z: 400 }, 0.00001);
    scene.show(scene.createBoxes([box("0x21", [-50, -50, -2], [50, 900, -1.5])]));
    // Thirty rows from just below the horizon down to the near ground. Nothing stands on it, so a
    // red part below 255 would be a shadow that the ground casts on itself.
    const rows = Array.from({ length: 30 }, (_, i) => scene.getColor(50, 45 + i)[0]);
    expect(Math.min(...rows)).toBe(255);
  });

  test("has no sunlight at night, and with shadows alone if wanted", () => {
    using scene = createScene();
    scene.changeFlags({ lighting: true });
    scene.show(scene.createBoxes([box("0x21", [0, 5, 0], [10, 6, 8])]));
    const look = (solar: SolarLightProps) => {
      // The direction rises slightly, so the sun is below the horizon, and the box shows the
      // viewer the side that it shines on. The settings of a case come after the defaults and
      // replace them.
      const lights = { solar: { direction: [0, 1, 0.1], intensity: 1, ...solar }, ambient: { intensity: 0.2 } };
      scene.changePlan({ lights: LightSettings.fromJSON(lights) });
      return scene.getColor(50, 40)[0];
    };
    // Given like this, the direction is used as it is. With a point in time the sun is off while
    // it is below the horizon, and without "always" it is off as long as the view has no shadows.
    // In both cases only the weak light from everywhere is left.
    const [fromBelow, atNight, withShadows] = [look({}), look({ timePoint: 0 }), look({ alwaysEnabled: false })];
    expect(fromBelow).toBe(255);
    expect(atNight).toBeLessThan(200);
    expect(withShadows).toBe(atNight);
    scene.changeFlags({ shadows: true });
    // Shadows bring back the sun that goes with them, but not the one that has set.
    expect([look({ alwaysEnabled: false }), look({ timePoint: 0 })]).toEqual([fromBelow, atNight]);
  });

  test("fills the view with a sky and a grid that follow the camera", () => {
    const scene = createScene();
    // The numbers hold blue in the highest of three bytes and red in the lowest. So 0xff0000 is a
    // blue sky and 0x0000ff a red ground.
    const gradient = SkyGradient.fromJSON({ twoColor: true, skyColor: 0xff0000, groundColor: 0x0000ff });
    const decorations = new Decorations();
    decorations.skyBox = scene.system.createSkyBox({ type: "gradient", gradient });
    scene.target.changeDecorations(decorations);
    scene.lookFromFront(viewLow, viewHigh, 0.25);
    expect([scene.getColor(50, 5), scene.getColor(50, 75)]).toEqual([blue, red]);
    // Looking up by 45 degrees, the horizon leaves the view.
    const frustum = scene.plan.frustum.clone();
    const turn = Matrix3d.createRotationAroundAxisIndex(0, Angle.createDegrees(45));
    // The turn goes about the lower corner at the front and tilts the view upwards, so that even
    // the lowest rows look at the sky.
    scene.changePlan({ frustum: frustum.transformBy(Transform.createFixedPointAndMatrix(viewLow, turn)) });
    expect(scene.getColor(50, 75)).toEqual(blue);

    // A line each 2 units on the plane that the view looks at.
    const grid = { planeTransparency: 1, lineTransparency: 0, refTransparency: 0 };
    // The rows are the axes of the grid's plane: x to the right, z upwards, and a normal that
    // points to the viewer. The plane is upright and is looked at straight on.
    const rMatrix = Matrix3d.createRowValues(1, 0, 0, 0, 0, 1, 0, -1, 0);
    scene.lookFromFront(viewLow, viewHigh);
    const args = { origin: { x: 1.05, y: 0, z: 0 }, rMatrix, spacing: { x: 2, y: 50 }, gridsPerRef: 0, color: lime };
    const lines = new Decorations();
    // No grid may come back, for instance nothing of its plane may be in the view, so undefined is
    // filtered out. Lines lie at 1.05 and then 2 apart, in the columns 10, 30, 50, 70 and 90;
    // across, they are 50 apart and not in the picture.
    lines.world = [scene.system.createPlanarGrid(scene.plan.frustum, { ...args, transparency: grid })].filter(
      (graphic) => !!graphic,
    );
    scene.target.changeDecorations(lines);
    const columns = Array.from({ length: 100 }, (_, x) => x).filter((x) => scene.getColor(x, 40)[0] < 100);
    expect(columns).toEqual([10, 30, 50, 70, 90]);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("draws the lines of a grid straight in a view of 10,000 km", () => {
    const scene = createScene();
    // A fraction of a millionth puts the eye 10 units before the front, at x = 0 and 4 above the
    // grid, while the back is 10,000 km away. Calculated from the far corners in single precision,
    // a line near the eye would jump by whole units.
    scene.lookFromFront({ x: -5e6, y: 0, z: -4e6 }, { x: 5e6, y: 1e7, z: 4e6 }, 1e-6);
    const transparency = { planeTransparency: 1, lineTransparency: 0, refTransparency: 0 };
    const plane = { origin: { x: 0, y: 200, z: -4 }, rMatrix: Matrix3d.createIdentity(), spacing: { x: 4, y: 400 } };
    const grid = { ...plane, gridsPerRef: 0, color: lime, transparency };
    const decorations = new Decorations();
    decorations.world = [scene.system.createPlanarGrid(scene.plan.frustum, grid)].filter((graphic) => !!graphic);
    scene.target.changeDecorations(decorations);
    // The line ahead lies between the two columns in the middle.
    const findLine = (y: number) => [48, 49, 50, 51].filter((x) => scene.getColor(x, y)[0] < 200);
    // The line at x = 0 goes straight away from the eye and has to be in the same two columns in
    // each of the four rows. Its neighbours, 4 units to either side, are far outside of the four
    // columns that are looked at.
    expect([60, 65, 70, 75].map(findLine)).toEqual(Array(4).fill([49, 50]));
    expect(scene.disposeAndCount()).toBe(0);
  });

  test.each([1, 4])("shows paving that lies on a grid, drawn %d times", (samples) => {
    using scene = createScene(samples);
    scene.lookFromFront(viewLow, viewHigh, 0.25);
    const transparency = { planeTransparency: 0, lineTransparency: 0, refTransparency: 0 };
    // The grid lies at a height of 2, in the plane of the upper side of the paving. The paving
    // begins at x = 3, so the grid can be seen alone on the left.
    const plane = { origin: { x: 0, y: 0, z: 2 }, rMatrix: Matrix3d.createIdentity(), spacing: { x: 2, y: 2 } };
    const grid = { ...plane, gridsPerRef: 0, color: lime, transparency };
    const decorations = new Decorations();
    decorations.world = [scene.system.createPlanarGrid(scene.plan.frustum, grid)].filter((graphic) => !!graphic);
    scene.target.changeDecorations(decorations);
    scene.show(scene.createBoxes([box("0x21", [3, 0, 0], [10, 18, 2])]));
    // Surfaces give way to their edges.
    scene.changeFlags({ visibleEdges: true });
    // Checked first, since without a grid the paving would be red anyway and the last line would
    // prove nothing.
    const [besides] = scene.getColor(10, 66);
    expect(besides, "the grid is there").toBeLessThan(200);
    expect([64, 66, 68, 70, 72].map((y) => scene.getColor(50, y))).toEqual(Array(5).fill(red));
  });

  test("surrounds the view with six pictures", async () => {
    const scene = createScene();
    const colors = ["#f00", "#0f0", "#00f", "#ff0", "#0ff", "#f0f"];
    const images = await Promise.all(
      colors.map(async (color) => {
        const canvas = document.createElement("canvas");
        const context = canvas.getContext("2d");
        // Setting the size empties a canvas and resets its state, so the colour has to be set
        // after it.
        canvas.width = canvas.height = 8;
        if (context) context.fillStyle = color;
        context?.fillRect(0, 0, 8, 8);
        const image = new Image();
        image.src = canvas.toDataURL();
        // The picture must be decoded before it is handed on, as an image without its pixels can't
        // be used for a texture. The list keeps the order of the colours, whichever is ready
        // first.
        await image.decode();
        return image;
      }),
    );
    const decorations = new Decorations();
    decorations.skyBox = scene.system.createSkyBox({ type: "cube", images });
    scene.target.changeDecorations(decorations);
    scene.lookFromFront(viewLow, viewHigh, 0.25);
    const { frustum } = scene.plan;
    const look = (axis: 0 | 1 | 2, degrees: number) => {
      const turn = Matrix3d.createRotationAroundAxisIndex(axis, Angle.createDegrees(degrees));
      // Turns the same first frustum each time, not the last one, so the angles don't add up. The
      // turn about axis 2 goes round the horizon, the one about axis 0 up and down.
      scene.changePlan({ frustum: frustum.transformBy(Transform.createFixedPointAndMatrix(viewLow, turn)) });
      // Rounds each part to full or nothing, which gives the notation of the list above. Blending
      // at the borders of a picture can't change the result in the middle of a side.
      const hex = scene
        .getColor(50, 40)
        .slice(0, 3)
        .map((part) => (part > 128 ? "f" : "0"));
      return `#${hex.join("")}`;
    };
    // Right, left, back, front, top, bottom.
    const seen = [look(2, -90), look(2, 90), look(2, 0), look(2, 180), look(0, 90), look(0, -90)];
    expect(seen).toEqual(colors);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("colours the sky by the sun's light in the air, and leaves near bodies as they are", () => {
    const scene = createScene();
    scene.show(scene.createBoxes([box("0x21", [4, 1, 0], [6, 2, 8])]));
    // A view upwards by some degrees, with the horizon near its lower border.
    scene.lookFromFront(viewLow, { ...viewHigh, z: 20 }, 0.25);
    // The sign decides whether the light comes from above or from below the horizon. The pixel is
    // near the upper left corner, beside the body, where only sky is seen.
    const shine = (z: number) => {
      const lights = LightSettings.fromJSON({ solar: { direction: [0, 0.1, z] } });
      scene.changePlan({ lights, atmosphere: AtmosphereSettings.defaults });
      return scene.getColor(5, 2);
    };
    const [r, g, b] = shine(-1);
    // By day the sky has more blue than green and more green than red, each by a clear step. The
    // exact colours are left open.
    expect([b - g > 20, g - r > 20, b > 150]).toEqual([true, true, true]);
    expect(scene.getColor(50, 77)).toEqual(red);
    // With the sun below the horizon the air gives no light, and the white of the background
    // stays.
    expect(shine(1)).toEqual(white);
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("fills shapes with gradients, and leaves what reflects no light in its own colour", async () => {
    const scene = createScene();
    scene.system.setGraphicBuilder(GraphicAssembler);
    scene.changeFlags({ lighting: true });
    const keys = [ColorDef.red, ColorDef.blue].map((color, value) => ({ value, color: color.toJSON() }));
    const gradient = GradientSymb.fromJSON({ mode: GradientMode.Linear, keys });
    const material = scene.system.createRenderMaterial({ diffuse: { color: lime, weight: 0 } });
    // The first shape fills the lower half with the gradient, the second the upper half with the
    // material. Either fill is spread over the same white symbology, so white would mean that it
    // was ignored.
    const fills = [{ gradient }, { material }].map((fill, i) => {
      const builder = scene.system.createGraphic({ type: GraphicType.Scene, wantNormals: i === 1 });
      builder?.activateGraphicParams({ lineColor: ColorDef.white, fillColor: ColorDef.white, ...fill });
      const [low, high] = [i * 4, i * 4 + 4];
      builder?.addShape([
        Point3d.create(0, 0, low),
        Point3d.create(10, 0, low),
        Point3d.create(10, 0, high),
        Point3d.create(0, 0, high),
      ]);
      return builder?.finish();
    });
    const graphics = fills.filter((graphic) => graphic !== undefined);
    scene.show(...graphics);
    const [left, right] = [3, 96].map((x) => scene.getColor(x, 60));
    // At the left end the gradient is red with hardly any blue, and at the right end the other way
    // round. Both pixels are a little inside the shape, so the limits aren't 255 and 0.
    expect([left[0] > 230, left[2] < 25, right[0] < 25, right[2] > 230]).toEqual([true, true, true, true]);
    // The view is lit, but a material whose diffuse weight is 0 reflects nothing that could shade
    // it. It is shown in its plain colour.
    expect(scene.getColor(50, 20)).toEqual(green);
    for (const graphic of graphics) graphic.dispose();
    expect(scene.disposeAndCount()).toBe(0);
  });

  test.each([false, true])("shows a texture upright, and mixes it with light; tinted: %s", (isTinted) => {
    using scene = createScene();
    const colors = new ColorIndex();
    colors.initUniform(ColorDef.from(255, 255, 0));
    const [r, g, b, w] = [red, green, blue, white];
    // The first row is red and green, the second blue and white. The four differ, so a picture
    // that is upside down or mirrored can't pass.
    const source = { width: 2, height: 2, data: Uint8Array.from([...r, ...g, ...b, ...w]) };
    const texture = scene.system.createTexture({ image: { source, transparency: 0 } });
    const corners = [
      [0, 0],
      [1, 0],
      [1, 1],
      [0, 1],
    ];
    const params = createMeshParams(
      {
        points: corners.map(([x, z]) => Point3d.create(1 + x * 8, 0, z * 8)),
        normals: corners.map(() => OctEncodedNormal.encodeXYZ(0, -1, 0)),
        vertIndices: [0, 1, 2, 0, 2, 3],
        colors,
        features: new FeatureIndex(),
        textureMapping: { texture, uvParams: corners.map(([x, y]) => ({ x, y })), isTinted },
      },
      scene.system.maxTextureSize,
    );
    const mesh = params && scene.system.createMesh(params);
    if (!mesh) throw new Error("The corners make no mesh");
    // Another mesh that showed the texture leaves it alone.
    scene.system.createMesh(params)?.dispose();
    scene.show(mesh);
    // The top row comes first.
    const shown = [
      [30, 20],
      [70, 20],
      [30, 60],
      [70, 60],
    ].map(([x, y]) => scene.getColor(x, y).map((value) => Math.round(value / 25.5) * 25.5));
    // Tinting multiplies by the yellow of the mesh, which has no blue. Red and green stay as they
    // are, blue becomes black and white becomes yellow. Otherwise the picture replaces the colour
    // of the mesh.
    expect(shown).toEqual(isTinted ? [r, g, [0, 0, 0, 255], [255, 255, 0, 255]] : [r, g, b, w]);
    mesh.dispose();
  });

  test("shows a picture that is larger than the graphics card takes", async () => {
    using scene = createScene();
    // Half as wide again as the largest texture, with a red and a green half. If the picture were
    // cut off instead of made smaller, green would take only a third of it, and a failed upload
    // would show neither colour.
    const canvas = new OffscreenCanvas(scene.system.maxTextureSize * 1.5, 8);
    const context = canvas.getContext("2d");
    for (const [i, color] of ["#f00", "#0f0"].entries()) {
      if (context) context.fillStyle = color;
      context?.fillRect((i * canvas.width) / 2, 0, canvas.width / 2, 8);
    }
    const image = { source: await createImageBitmap(canvas), transparency: 0 } as const;
    const texture = scene.system.createTexture({ ownership: "external", image });
    const corners = [0, 1, 2, 3].map((i) => Point3d.create((i & 1) * 10, 0, (i >> 1) * 8));
    const picture = scene.system.createTile(texture, corners);
    if (!picture) throw new Error("There is no picture");
    scene.show(picture);
    expect([scene.getColor(10, 40), scene.getColor(90, 40)]).toEqual([red, green]);
    picture.dispose();
    texture.dispose();
  });

  test("hides what is behind the opaque texels of a picture, and shows it behind the others", () => {
    using scene = createScene();
    // The first texel is opaque red, the second black with an alpha of 128. The kind of texture
    // isn't told to be translucent as a whole, so it has to be found out from the texels.
    const source = { width: 2, height: 1, data: Uint8Array.from([...red, 0, 0, 0, 128]) };
    const type = RenderTextureType.TileSection;
    const texture = scene.system.createTexture({ type, ownership: "external", image: { source } });
    const corners = [0, 1, 2, 3].map((i) => Point3d.create((i & 1) * 10, 0, (i >> 1) * 8));
    const picture = scene.system.createTile(texture, corners);
    if (!picture) throw new Error("There is no picture");
    scene.show(picture, scene.createBoxes([box("0x21", [0, 5, 0], [10, 6, 8], lime)]));
    const [left, right] = [scene.getColor(10, 40), scene.getColor(90, 40)];
    expect(left).toEqual(red);
    // Black lets 127 of 255 through, so about half of the green box behind it is left and no other
    // colour.
    expect([right[0], right[1], right[2]]).toEqual([0, expect.closeTo(127, -1), 0]);
    // Without transparency the texel covers the box as if it were opaque. It is then black with
    // full alpha.
    scene.changeFlags({ transparency: false });
    expect(scene.getColor(90, 40)).toEqual([0, 0, 0, 255]);
    picture.dispose();
    texture.dispose();
  });

  test("shows the pictures of a tile, also of unlike sizes, missing ones and those that come later", async () => {
    using scene = createScene();
    const { system } = scene;
    // Stands in for a connection that knows no elements, so a texture that isn't among those of
    // the system can't be loaded from anywhere.
    const varnix = { elements: { getProps: async () => [] } } as unknown as VarnixConnection;
    const addTexture = (key: string, width: number, color: readonly number[]) => {
      const source = { width, height: 1, data: Uint8Array.from(Array.from({ length: width }, () => color).flat()) };
      // The connection and a key own the texture. The signs below name the same keys as their
      // texture ids, and that is how they find them.
      system.createTexture({ ownership: { varnix, key }, image: { source, transparency: 0 } });
    };
    /** Signs from the ground up, 2 wide and high, each an element of its own. */
    const showSigns = async (left: number, textureIds: readonly Id64String[]) => {
      const corners = [0, 2].flatMap((z) => [0, 2].map((x) => [x, 0, z])) as unknown as ImageGraphicProps["corners"];
      const elements = textureIds.map((textureId, i) => ({
        id: `0x2${i}`,
        category: "0x10",
        placement: { origin: [left, 1, 2 * i], angles: {}, bbox: { low: [0, 0, 0], high: [2, 0, 2] } },
        geom: [{ image: { textureId, corners } }],
      }));
      const { bytes } = makeTestTile(elements);
      const document = await parseVxtlDocument({ data: bytes, maxVertexTableSize: 2048, loadEdges: true });
      if (typeof document === "number") throw new Error("The tile can't be read");
      const graphic = expectDefined(await decodeVxtlGraphics({ document, system, varnix, modelId: "0x1" }));
      const ids = elements.map(({ id }) => id);
      return scene.createBatch(graphic, ids, document.rtcCenter);
    };
    // From the ground up, like the signs: row 70 is in the first, 50 in the second and so on. The
    // lists of expected colours therefore read in the order of the ids.
    const look = (x: number) => [70, 50, 30, 10].map((y) => scene.getColor(x, y));
    addTexture("0x1", 2, red);
    addTexture("0x2", 2, green);
    addTexture("0x3", 4, blue);
    // The picture of 0x3 is twice as wide as the others, and 0x4 doesn't exist. Its sign stays
    // white and must not shift the pictures of those after it.
    const first = await showSigns(0, ["0x2", "0x3", "0x4", "0x1"]);
    scene.show(first);
    expect(look(10)).toEqual([green, blue, white, red]);
    addTexture("0x5", 2, blue);
    // 0x5 was added after the first tile was made. The second tile needs it together with two that
    // are in use already, and making room for it must leave the pictures of the first tile where
    // they are.
    scene.show(first, await showSigns(5, ["0x5", "0x2", "0x1", "0x5"]));
    expect(look(10)).toEqual([green, blue, white, red]);
    expect(look(60)).toEqual([blue, green, red, blue]);
    expect(scene.getPixel(60, 30).feature?.elementId).toBe("0x22");
    system.disposeTexturesOf(varnix);
  });

  describe("lays the picture of a material", () => {
    /** Shows a mesh with a square of four colours. Returns its rounded colours, by x and z. */
    const showWithPicture = (scene: TestScene, mesh: MeshArgs, { size = 4, origin = -2 } = {}) => {
      const source = { width: 2, height: 2, data: Uint8Array.from([red, green, blue, white].flat()) };
      const texture = scene.system.createTexture({ image: { source, transparency: 0 } });
      const material = scene.system.createRenderMaterial(
        toMaterialParams({ Map: { Pattern: { TextureId: "0x77", size: [size, size] } } }, new Map([["0x77", texture]])),
      );
      const params = createMeshParams({ ...mesh, material }, scene.system.maxTextureSize);
      const graphic = params && scene.system.createMesh(params);
      if (!graphic) throw new Error("The mesh can't be shown");
      // The picture begins at the model's origin, wherever the tile's is.
      const branch = new GraphicBranch(true);
      branch.add(graphic);
      // The mesh is placed 2 to the left, as a tile would be whose origin isn't that of the model.
      // A picture that began at the tile would be shifted by half its size.
      scene.show(scene.system.createGraphicBranch(branch, Transform.createTranslationXYZ(origin, 0, 0)));
      const look = (x: number, z: number) =>
        scene.getColor(Math.round(x * 10), Math.round(80 - z * 10)).map((part) => Math.round(part / 64) * 64);
      return { look, branch };
    };
    const [r, g, b, w] = [red, green, blue, white].map((color) => color.map((part) => Math.round(part / 64) * 64));

    test("onto bodies, in its own size and upright", () => {
      using scene = createScene();
      const { look, branch } = showWithPicture(scene, createBoxMesh([box("0x21", [0, 0, 0], [10, 1, 8])]));
      // Squares of 4 units with red and green above blue and white. 1, 3 is in the upper left
      // quarter and red; 5, 7 is one picture further in both directions, 1, 3 again, so red as
      // well.
      expect([look(1, 3), look(3, 3), look(1, 1), look(5, 7)]).toEqual([r, g, b, r]);
      branch.dispose();
    });

    test("with a program that was compiled while the picture was on its way", () => {
      using scene = createScene();
      scene.changeFlags({ lighting: true });
      // Compiles what a wall will need before there is one. Links are counted from here on, and
      // the textured wall may add none, or the first frame with the picture would be held up.
      rehearseFrame(scene.system, ["wall"]);
      const link = vi.spyOn(scene.system.context.gl, "linkProgram");
      const wall = { ...createBoxMesh([box("0x21", [0, 0, 0], [10, 1, 8])]), isClosed: false };
      const { look, branch } = showWithPicture(scene, wall);
      expect(look(1, 3)[0]).toBeGreaterThan(0);
      expect(link).not.toHaveBeenCalled();
      branch.dispose();
    });

    test("onto the same place of a wall, wherever the origin of its tile is", () => {
      using scene = createScene();
      // 3 metres don't divide the thousands between these origins.
      const [left, size] = [600_000, 3];
      scene.lookFromFront({ x: left, y: 0, z: 0 }, { x: left + 10, y: 10, z: 8 });
      const places = [0.7, 2.2, 3.7, 5.2, 6.7, 8.2];
      // 600,000 is divisible by 3, so the remainder of the place tells the half: 0.7 is in the
      // left one and blue, 2.2 in the right one and white, and 3.7 is like 0.7. At a height of 0.7
      // the lower row is seen.
      const expected = places.map((x) => ((left + x) % size < size / 2 ? b : w));
      for (const origin of [left, left - 200, left + 400, left + 1100, left - 7321]) {
        // The wall is given relative to the origin, so it stands in the same place in all cases.
        // An origin 200 lower would shift the picture by 2 of its 3 units if it began there.
        const wall = createBoxMesh([box("0x21", [left - origin, 0, 0], [left - origin + 10, 1, 8])]);
        const { look, branch } = showWithPicture(scene, wall, { size, origin });
        const colors = places.map((x) => look(x, 0.7));
        expect(colors, `origin ${origin}`).toEqual(expected);
        branch.dispose();
      }
    });

    test("onto level surfaces along x and y", () => {
      using scene = createScene();
      // One that is drawn rising to the rear, so that the viewer sees it.
      const points = [0, 1, 2, 3].map((i) => Point3d.create(i === 1 || i === 2 ? 10 : 0, i < 2 ? 0 : 8, i < 2 ? 0 : 8));
      const { look, branch } = showWithPicture(scene, {
        ...createBoxMesh([box("0x21", [0, 0, 0], [10, 1, 8])]),
        points,
        normals: points.map(() => OctEncodedNormal.encodeXYZ(0, 0, 1)),
        vertIndices: [0, 1, 2, 0, 2, 3],
        isClosed: true,
        edges: undefined,
      });
      expect([look(1, 3), look(3, 3), look(1, 1), look(3, 1), look(5, 7)]).toEqual([r, g, b, w, r]);
      branch.dispose();
    });

    test("onto ground from above, however its facets slope", () => {
      using scene = createScene();
      const mesh = createBoxMesh([box("0x21", [0, 0, 0], [10, 1, 8])]);
      // Two squares of the box become facets that rise to the rear, and to either side.
      const heightOf = (x: number, y: number) => 0.8 * y + 0.3 * Math.abs(x - 7);
      const points = Array.from({ length: 24 }, (_, i) => {
        // The first four points make a square from x = 2 to 7, the others one from 7 to 12. Within
        // four, the second and third are on the right and the last two at the rear. The two
        // squares meet at x = 7, in the lowest line.
        const [x, y] = [(i < 4 ? 2 : 7) + (i % 4 === 1 || i % 4 === 2 ? 5 : 0), i % 4 >= 2 ? 8 : 0];
        return Point3d.create(x, y, heightOf(x, y));
      });
      const normals = points.map((_, i) => OctEncodedNormal.encodeXYZ(i < 4 ? 0.3 : -0.3, -0.8, 1));
      // Two sides of the box with six indices each. The other points are in the table but not
      // drawn.
      const vertIndices = Array.from(mesh.vertIndices).slice(0, 12);
      const { look, branch } = showWithPicture(scene, {
        ...{ ...mesh, points, normals, vertIndices },
        ...{ isClosed: false, edges: undefined },
      });
      // The mesh is placed 2 to the left, so x on the screen is x + 2 in it, and the height there
      // tells the row. Seen from above, the picture must go on over the fold without being
      // stretched by the slopes: y = 1 is in its lower row, y = 3 in the upper one.
      const colors = [1, 3, 5, 7, 9].map((x) => [1, 3].map((y) => look(x, heightOf(x + 2, y))));
      expect(colors).toEqual([
        [b, r],
        [w, g],
        [b, r],
        [w, g],
        [b, r],
      ]);
      branch.dispose();
    });
  });

  describe("draws a wall with the pictures of its material", () => {
    const createPicture = (scene: TestScene, rgb: readonly number[]) =>
      scene.system.createTexture({
        ownership: "external",
        image: { source: { width: 1, height: 1, data: Uint8Array.of(...rgb, 255) }, transparency: 0 },
      });
    const showWall = (scene: TestScene, textureMapping: TextureMapping) => {
      const corners = [0, 1, 2, 3].map((i) => ({ x: i & 1, y: i >> 1 }));
      const colors = new ColorIndex();
      colors.initUniform(ColorDef.white);
      const params = createMeshParams(
        {
          points: corners.map(({ x, y }) => Point3d.create(x * 10, 0, y * 8)),
          normals: corners.map(() => OctEncodedNormal.encodeXYZ(0, -1, 0)),
          vertIndices: [0, 1, 2, 2, 1, 3],
          colors,
          features: Object.assign(new FeatureIndex(), { type: FeatureIndexType.Uniform }),
          textureMapping: textureMapping.texture && { texture: textureMapping.texture, uvParams: corners },
          material: scene.system.createRenderMaterial({ textureMapping }),
        },
        scene.system.maxTextureSize,
      );
      const mesh = params && scene.system.createMesh(params);
      if (!mesh) throw new Error("The corners make no mesh");
      scene.show(scene.createBatch(mesh, ["0x21"]));
      return scene.getColor(50, 40);
    };

    test("as uneven as they say", () => {
      const scene = createScene();
      scene.changeFlags({ lighting: true });
      // The sun shines from the right.
      scene.changePlan({
        lights: LightSettings.fromJSON({ solar: { direction: [-1, 0.5, 0] }, ambient: { intensity: 0.1 } }),
      });
      const white = createPicture(scene, [255, 255, 255]);
      const look = (map?: RenderTexture, greenUp = false) => {
        const mapping = new TextureMapping(white, undefined, map && { normalMap: map, greenUp });
        return showWall(scene, mapping)[0];
      };
      // Parts of 0 to 255 stand for -1 to 1, so 128 is about 0 and 192 about 0.5. The first map
      // leaves the wall flat, the others lean its normals by about 30 degrees to the right, to the
      // left and along green.
      const [flat, right, left, up] = [
        [128, 128, 255],
        [192, 128, 238],
        [64, 128, 238],
        [128, 192, 238],
      ].map((rgb) => createPicture(scene, rgb));
      const plain = look();
      expect(Math.abs(look(flat) - plain)).toBeLessThan(4);
      // Leaning towards the sun on the right makes the wall brighter, leaning away darker. If the
      // map were read with x turned round, both would fail.
      expect(look(right)).toBeGreaterThan(plain + 20);
      expect(look(left)).toBeLessThan(plain - 20);
      // Without the maps the leaning wall has to look exactly like the plain one. They are turned
      // on again for what follows.
      scene.target.debugControl.displayNormalMaps = false;
      expect(look(left)).toBe(plain);
      scene.target.debugControl.displayNormalMaps = true;
      // The sun now shines from above. Whether more green means up or down differs between maps,
      // so the same one has to be brighter when it is told that green is up.
      scene.changePlan({
        lights: LightSettings.fromJSON({ solar: { direction: [0, 0.5, -1] }, ambient: { intensity: 0.1 } }),
      });
      expect(look(up, true)).toBeGreaterThan(look(up, false) + 20);
      scene.changePlan({
        lights: LightSettings.fromJSON({
          solar: { intensity: 0 },
          ambient: { intensity: 0.55 },
          portrait: { intensity: 0.8 },
        }),
      });
      // There is no sun here, and the light that comes with the viewer falls straight on the flat
      // wall. Leaning still makes a small difference, so strong light may not wash out the relief.
      expect(look(left), "in strong light from everywhere").toBeLessThan(look(flat) - 2);
      for (const texture of [white, flat, right, left, up]) texture.dispose();
      expect(scene.disposeAndCount()).toBe(0);
    });

    test("in the colours that the view and overrides give it", () => {
      const scene = createScene();
      const picture = createPicture(scene, [0, 128, 255]);
      const half = new TextureMapping(picture, new TextureMappingParams({ textureWeight: 0.5 }));
      // Half of the white mesh and half of the picture: 0 and 255 give 128, 128 and 255 give 192.
      // With the full weight, the default, only the picture is left.
      expect(showWall(scene, half)).toEqual([128, 192, 255, 255]);
      expect(showWall(scene, new TextureMapping(picture))).toEqual([0, 128, 255, 255]);
      // A flat single colour replaces the picture as well. The wall stays from the last call of
      // showWall, so only the view changes here.
      scene.changePlan({ monoColor: ColorDef.red, monochromeMode: MonochromeMode.Flat });
      scene.changeFlags({ monochrome: true });
      expect(scene.getColor(50, 40)).toEqual(red);
      scene.changeFlags({ monochrome: false });
      const recolor = (props: FeatureAppearanceProps) => {
        scene.overrides.override({
          elementId: "0x21",
          appearance: FeatureAppearance.fromJSON(props),
          onConflict: "replace",
        });
        scene.target.overrideFeatureSymbology(scene.overrides);
        return scene.getColor(50, 40);
      };
      const rgb = { r: 255, g: 255, b: 0 };
      // An override multiplies the picture by its colour. Yellow takes the blue away and leaves
      // the 128 of green, so the picture is still seen.
      expect(recolor({ rgb })).toEqual([0, 128, 0, 255]);
      picture.dispose();
      expect(scene.disposeAndCount()).toBe(0);
    });
  });

  test("repeats a picture so that it looks equally large from near and far", () => {
    const scene = createScene();
    const source = { width: 2, height: 1, data: Uint8Array.of(...red, ...blue) };
    const texture = scene.system.createTexture({ ownership: "external", image: { source, transparency: 0 } });
    const params = new TextureMappingParams({ useConstantLod: true, constantLodProps: { repetitions: 4 } });
    const material = scene.system.createRenderMaterial({ textureMapping: new TextureMapping(texture, params) });
    const mesh = createBoxMesh([box("0x21", [0, 0, 0], [40, 40, 1])]);
    const ground = createMeshParams({ ...mesh, material }, scene.system.maxTextureSize);
    const graphic = ground && scene.system.createMesh(ground);
    if (!graphic) throw new Error("The box makes no mesh");
    scene.show(scene.createBatch(graphic, ["0x21"]));
    // The views are 10 and 20 units wide. Pictures of a fixed size would look half as large in the
    // second, while here the same columns are expected for both.
    const look = (width: number) => {
      scene.changePlan({
        frustum: Frustum.fromRange({ low: { x: 0, y: 0, z: -5 }, high: { x: width, y: width * 0.8, z: 5 } }),
      });
      return [5, 15, 25, 35].map((x) => (scene.getColor(x, 40)[0] > 200 ? "red" : "blue"));
    };
    // Four pictures over 8 units where 8 units are seen: a column of either colour is 10 pixels wide.
    const columns = ["red", "blue", "red", "blue"];
    expect(look(10)).toEqual(columns);
    expect(look(20)).toEqual(columns);
    texture.dispose();
    expect(scene.disposeAndCount()).toBe(0);
  });

  test("lights the middle of a wall from the viewer, however far away its corners are", () => {
    using scene = createScene();
    scene.changeFlags({ lighting: true });
    // Part of the light comes from where the viewer is, so a wall is brightest where it is looked
    // at straight on.
    scene.changePlan({ lights: LightSettings.fromJSON({ ambient: { intensity: 0.2 }, portrait: { intensity: 0.6 } }) });
    scene.lookFromFront(viewLow, viewHigh, 0.1);
    const look = (size: number) => {
      // A wall around the middle of the view, 0.4 or 1,000 units in size. The corners of the large
      // one are seen at a very flat angle. Light that was worked out at the corners and mixed in
      // between would leave its middle dark.
      scene.show(scene.createBoxes([box("0x21", [5 - size, 1, 4 - size], [5 + size, 2, 4 + size])]));
      return scene.getColor(50, 40)[0];
    };
    const small = look(0.2);
    expect(small).toBeGreaterThan(180);
    expect(Math.abs(look(500) - small)).toBeLessThan(4);
  });

  test("shows highlights in the middle of large shiny walls", () => {
    using scene = createScene();
    scene.system.setGraphicBuilder(GraphicAssembler);
    scene.changeFlags({ lighting: true });
    scene.changePlan({ lights: LightSettings.fromJSON({ solar: { direction: [0, 1, 0] }, specularIntensity: 1 }) });
    scene.lookFromFront(viewLow, viewHigh, 0.1);
    // The black body reflects nothing diffusely, so what is bright is the highlight alone. The
    // high exponent keeps it small.
    const specular = { weight: 0.9, exponent: 300 };
    const material = scene.system.createRenderMaterial({ diffuse: { color: ColorDef.black }, specular });
    const builder = scene.system.createGraphic({ type: GraphicType.Scene, wantNormals: true });
    builder?.activateGraphicParams({ lineColor: ColorDef.black, fillColor: ColorDef.black, material });
    const corners = [-40, 50].flatMap((x) => [-40, 50].map((z) => Point3d.create(x, 5, z)));
    // The corners come by x first and z second, so this order goes round the square. In the order
    // of the list the outline would cross itself.
    builder?.addShape([corners[0], corners[2], corners[3], corners[1]]);
    const wall = builder?.finish();
    scene.show(...(wall ? [wall] : []));
    // The viewer looks along the light, so the reflection goes straight back in the middle. It
    // isn't at a corner of the wall, and highlights that were mixed from the corners would miss
    // it.
    expect(scene.getColor(50, 40)[0]).toBeGreaterThan(200);
    expect(scene.getColor(2, 2)[0]).toBeLessThan(100);
    wall?.dispose();
  });

  test("keeps level ground bright in strong light from everywhere, and shows edges and lines in one colour", () => {
    using scene = createScene();
    const lights = LightSettings.fromJSON({
      solar: { intensity: 0 },
      ambient: { intensity: 0.55 },
      portrait: { intensity: 0.8 },
    });
    scene.changePlan({ lights, monoColor: ColorDef.white, monochromeMode: MonochromeMode.Flat });
    scene.changeFlags({ lighting: true, monochrome: true, visibleEdges: true });
    scene.lookFromFront({ x: 0, y: 0, z: 0 }, { x: 10, y: 10, z: 8 }, 0.3);
    scene.show(scene.createBoxes([box("0x21", [-20, 1, -5], [5, 9, 2])]));
    const row = Array.from({ length: 100 }, (_, x) => scene.getColor(x, 65)[0]);
    // Column 10 is on the level ground, which has to stay bright. The darkest pixel of the row
    // belongs to the edge at x = 5 and has to stand out against it.
    expect(row[10]).toBeGreaterThan(200);
    expect(Math.min(...row)).toBeLessThan(row[10] - 50);
    scene.lookFromFront(viewLow, viewHigh);
    const line = createBlueLine(scene, [Point3d.create(5, 5, 0), Point3d.create(5, 5, 8)]);
    scene.show(line);
    // The line is blue in itself, and its blue part would be 255. Less than 200 shows that it was
    // given another colour, one that can be told from white. It lies at x = 5, between the two
    // columns.
    expect(Math.min(...[49, 50].map((x) => scene.getColor(x, 40)[2]))).toBeLessThan(200);
    line.dispose();
  });

  test("darkens corners, but not what stands before them", () => {
    using scene = createScene();
    scene.changePlan({ ao: AmbientOcclusionSettings.fromJSON({ radius: 2 }) });
    scene.changeFlags({ ambientOcclusion: true });
    scene.lookFromFront(viewLow, viewHigh, 0.5);
    // The step fills the view up to the wall at y = 15, at a height of 2. The third box stands
    // before both and ends at 5.1, just right of the middle.
    const [wall, step] = [box("0x21", [0, 15, 0], [10, 16, 8]), box("0x22", [0, 2, 0], [10, 15, 2])];
    scene.show(scene.createBoxes([wall, step, box("0x23", [0, 0, 0], [5.1, 1, 8])]));
    // Row 61 meets the wall right above the step, so column 60 sees a corner and is darkened.
    // Column 51 is the last one of the box in front. Its neighbours are far behind it and must not
    // darken it.
    const [inFront, atBorder, behind] = [20, 51, 60].map((x) => scene.getColor(x, 61)[0]);
    expect([inFront, atBorder]).toEqual([255, 255]);
    expect(behind).toBeLessThan(225);
  });

  test("darkens no surface at the border of the picture", () => {
    using scene = createScene();
    scene.changeFlags({ shadows: true });
    scene.lookFromFront({ x: 0, y: 0, z: 0 }, { x: 10, y: 10, z: 8 }, 0.3);
    scene.show(scene.createBoxes([box("0x21", [-20, 1, -5], [30, 9, 2])]));
    // Both pixels are on the same ground. Column 0 has no neighbours on its left, and what is read
    // beyond the border must not count as something that casts a shadow.
    expect(scene.getColor(0, 75)).toEqual(scene.getColor(50, 75));
  });

  test("leaves what the sun reaches bright in a parallel view that is very deep", () => {
    using scene = createScene();
    scene.changeFlags({ shadows: true, visibleEdges: true });
    const lights = LightSettings.fromJSON({ solar: { direction: [0.2, 0, -1] } });
    // A depth of 2,000 units for a floor of 1. Positions that are found from depth are coarse
    // here, and with them the floor could fall into its own shadow. Nothing else is there that
    // could cast one.
    const frustum = Frustum.fromRange({ low: { x: 0, y: 1, z: -2000 }, high: { x: 10, y: 9, z: 4.5 } });
    scene.changePlan({ lights, shadowColor: { r: 0, g: 0, b: 0 }, frustum });
    scene.show(scene.createBoxes([box("0x21", [0, 0, 0], [10, 10, 1])]));
    expect(scene.getColor(50, 40)).toEqual(red);
  });

  test("shows the same picture after the context was lost, and at another size", async () => {
    using scene = createScene();
    scene.changeFlags({ lighting: true, visibleEdges: true, ambientOcclusion: true });
    const glass = box("0x22", [5, 1, 2], [9, 2, 7], ColorDef.from(0, 0, 255, 100));
    // Without the same depths, surfaces would hide the line in front of them.
    const line = scene.createBatch(createBlueLine(scene, [Point3d.create(3, 2.99, 2), Point3d.create(5, 2.99, 5)]), [
      "0x23",
    ]);
    scene.show(scene.createBoxes([box("0x21", [2, 3, 1], [6, 4, 6])]), scene.createBoxes([glass]), line);
    scene.hilite("0x21");
    const before = getImage(scene);
    const { context } = scene.system;
    const extension = context.gl.getExtension("WEBGL_lose_context");
    const restored = vi.fn();
    scene.system.onContextRestored.addListener(restored);
    extension?.loseContext();
    // The picture can't be read while the context is lost, and drawing must do nothing rather than
    // throw.
    await vi.waitUntil(() => context.isLost, { timeout: 20_000 });
    scene.target.drawFrame();
    expect(scene.target.readImage()).toBeUndefined();
    // A context can be restored only after the event of its loss has been dealt with. Waiting for
    // another task gives the page the time for it.
    await new Promise((resolve) => setTimeout(resolve, 0));
    extension?.restoreContext();
    await vi.waitUntil(() => restored.mock.calls.length > 0, { timeout: 20_000 });
    // Everything on the graphics card was gone and had to be made again, down to the hilite, the
    // glass and the line just 0.01 before the box. Not one number may differ.
    expect(countDifferences(getImage(scene), before)).toBe(0);
    expect(scene.getPixel(30, 40).feature?.elementId).toBe("0x21");

    scene.target.setViewRect(new ViewRect(0, 0, 200, 160), false);
    // At twice the size the same place is at twice the column and row, so 60, 80 is what 30, 40
    // was.
    expect(scene.getPixel(60, 80).feature?.elementId).toBe("0x21");
    scene.target.setViewRect(new ViewRect(0, 0, 100, 80), false);
    expect(countDifferences(getImage(scene), before)).toBe(0);
    // The change of size is made once for good and once as a temporary one. Both have to give the
    // same picture at the larger size, and the first one again after going back.
    const [lasting, temporary] = [false, true].map((isTemporary) => {
      scene.target.setViewRect(new ViewRect(0, 0, 200, 160), isTemporary);
      const image = getImage(scene);
      scene.target.setViewRect(new ViewRect(0, 0, 100, 80), isTemporary);
      return image;
    });
    expect(countDifferences(temporary, lasting)).toBe(0);
    expect(countDifferences(getImage(scene), before)).toBe(0);
  });
});

/** Boxes of one tile with the ranks of their elements, see `VertexTable`. */
function createRankedBoxes(
  scene: TestScene,
  elements: readonly { readonly part: TestBox; readonly rank: number }[],
): RenderGraphic {
  const mesh = createBoxMesh(elements.map(({ part }) => part));
  // Features are numbered in the order of the elements, so a feature is also the index of its
  // rank. The rank goes into the five bits from bit 27 upwards, which allows 0 to 31 and leaves
  // the lower 27 for the feature. Rank 4 of feature 1 gives 536,870,913.
  mesh.features.featureIDs = mesh.features.featureIDs?.map((feature) => feature | (elements[feature].rank << 27));
  const params = createMeshParams(mesh, scene.system.maxTextureSize);
  const graphic = params && scene.system.createMesh(params);
  if (!graphic) throw new Error("The boxes make no mesh");
  // The ids are listed in the same order as the boxes, because the batch looks up a picked feature
  // by its index.
  return scene.createBatch(
    graphic,
    elements.map(({ part }) => part.id),
  );
}
