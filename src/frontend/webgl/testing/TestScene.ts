import { Frustum } from "#common/frustum/Frustum.ts";
import type { BatchType } from "#common/render/BatchType.ts";
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { Feature } from "#common/render/Feature.ts";
import { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { QPoint3dList } from "#common/render/QPoint3d.ts";
import { createMeshParams, type MeshArgs } from "#common/render/table/createMeshParams.ts";
import { RenderMode, type ViewFlagOverrides, ViewFlags } from "#common/render/ViewFlags.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { Uint32Set } from "#core/ids/Uint32Set.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import { Pixel, type PixelData } from "#frontend/render/Pixel.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { createEmptyRenderPlan, type RenderPlan } from "#frontend/render/RenderPlan.ts";
import type { RenderSystemOptions } from "#frontend/render/RenderSystem.ts";
import { Scene } from "#frontend/render/Scene.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { OffScreenTarget } from "#frontend/webgl/OffScreenTarget.ts";
import { System } from "#frontend/webgl/System.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";

/** A box of a scene: it is the element with the id, in the sub-category 0x10 of the model 0x1. */
export interface TestBox {
  readonly id: string;
  readonly low: readonly [x: number, y: number, z: number];
  readonly high: readonly [x: number, y: number, z: number];
  readonly color: ColorDef;
}

export const box = (id: string, low: TestBox["low"], high: TestBox["high"], color = ColorDef.red): TestBox => ({
  id,
  low,
  high,
  color,
});
export const lime: ColorDef = ColorDef.from(0, 255, 0);
/** What `TestScene.getColor` returns for them. */
export const shownColors = {
  red: [255, 0, 0, 255],
  green: [0, 255, 0, 255],
  blue: [0, 0, 255, 255],
  white: [255, 255, 255, 255],
};

/** What a view of 100 by 80 pixels shows: 10 units wide and 8 high, so that a unit has 10 pixels. */
export const viewLow = { x: 0, y: -1, z: 0 };
export const viewHigh = { x: 10, y: 19, z: 8 };

/** A scene that is seen from the front, in plain colours. */
export function createScene(antialiasSamples = 1): TestScene {
  const scene = new TestScene(100, 80, { antialiasSamples });
  scene.showPlainColors();
  scene.lookFromFront(viewLow, viewHigh);
  return scene;
}

/** Returns boxes as one mesh with edges, and the features of its vertices: the index of each box. */
export function createBoxMesh(boxes: readonly TestBox[], isQuantized = true): MeshArgs {
  const points: Point3d[] = [];
  const normals: number[] = [];
  const vertIndices: number[] = [];
  const segments: number[] = [];
  const colorIndices: number[] = [];
  const features = new FeatureIndex();
  features.type = FeatureIndexType.NonUniform;
  const featureIds: number[] = [];
  boxes.forEach(({ low, high }, box) => {
    for (let axis = 0; axis < 3; axis++) {
      for (const isHigh of [false, true]) {
        const first = points.length;
        const [u, v] = isHigh ? [(axis + 1) % 3, (axis + 2) % 3] : [(axis + 2) % 3, (axis + 1) % 3];
        for (const [cu, cv] of [
          [0, 0],
          [1, 0],
          [1, 1],
          [0, 1],
        ]) {
          const xyz = [0, 0, 0];
          xyz[axis] = isHigh ? high[axis] : low[axis];
          xyz[u] = cu === 1 ? high[u] : low[u];
          xyz[v] = cv === 1 ? high[v] : low[v];
          points.push(Point3d.create(...xyz));
          const normal = [0, 0, 0];
          normal[axis] = isHigh ? 1 : -1;
          normals.push(OctEncodedNormal.encodeXYZ(normal[0], normal[1], normal[2]));
          colorIndices.push(box);
          featureIds.push(box);
        }
        vertIndices.push(first, first + 1, first + 2, first, first + 2, first + 3);
        // Each edge lies in two faces; the faces of two axes have them all.
        if (axis < 2) segments.push(first, first + 1, first + 1, first + 2, first + 2, first + 3, first + 3, first);
      }
    }
  });
  features.featureIDs = Uint32Array.from(featureIds);
  const colors = new ColorIndex();
  const words = Uint32Array.from(boxes, ({ color }) => color.tbgr);
  if (boxes.length === 1) colors.initUniform(boxes[0].color);
  else colors.initNonUniform(words, colorIndices, !boxes[0].color.isOpaque);
  const positions = isQuantized ? QPoint3dList.fromPoints(points) : points;
  return { isClosed: true, points: positions, normals, vertIndices, colors, features, edges: { segments, width: 1 } };
}

/** A render system with one off-screen target, for tests. Counts the objects on the graphics card. */
export class TestScene implements Disposable {
  readonly system: System;
  readonly target: OffScreenTarget;
  readonly overrides = new FeatureOverrides();
  plan: RenderPlan;
  /** The classifier of the scenes that are shown next. */
  volumeClassifier: Scene["volumeClassifier"];
  private readonly owned: RenderGraphic[] = [];
  private numObjects = 0;

  constructor(width = 100, height = 80, options: RenderSystemOptions = { antialiasSamples: 1 }) {
    this.system = System.create(options);
    this.countObjects();
    this.target = this.system.createOffscreenTarget(new ViewRect(0, 0, width, height));
    this.plan = { ...createEmptyRenderPlan(), bgColor: ColorDef.white };
    this.overrides.ignoreSubCategory = true;
    this.target.overrideFeatureSymbology(this.overrides);
  }

  /** Makes a batch of boxes at a place of the world. The scene owns it. */
  createBoxes(
    boxes: readonly TestBox[],
    origin: XYAndZ = { x: 0, y: 0, z: 0 },
    isQuantized = true,
    type?: BatchType,
    modelId?: string,
  ): RenderGraphic {
    const params = createMeshParams(createBoxMesh(boxes, isQuantized), this.system.maxTextureSize);
    const mesh = params && this.system.createMesh(params);
    if (!mesh) throw new Error("The boxes make no mesh");
    return this.createBatch(
      mesh,
      boxes.map(({ id }) => id),
      origin,
      type,
      modelId,
    );
  }

  /** Makes a batch whose features are the elements with these ids, in their order. The scene owns it. */
  createBatch(
    graphic: RenderGraphic,
    ids: readonly string[],
    origin: XYAndZ = { x: 0, y: 0, z: 0 },
    type?: BatchType,
    modelId = "0x1",
  ): RenderGraphic {
    const features = new FeatureTable(ids.length, modelId, type);
    for (const id of ids) features.insert(new Feature(id, "0x10"));
    const range = Range3d.createNull();
    graphic.unionRange(range);
    const batch = this.system.createBatch(graphic, PackedFeatureTable.pack(features), range);
    const branch = new GraphicBranch(true);
    branch.add(batch);
    const placed = this.system.createGraphicBranch(
      branch,
      Transform.createTranslationXYZ(origin.x, origin.y, origin.z),
    );
    this.owned.push(placed);
    return placed;
  }

  show(...graphics: RenderGraphic[]): void {
    const scene = new Scene();
    scene.foreground.push(...graphics);
    scene.volumeClassifier = this.volumeClassifier;
    this.target.changeScene(scene);
  }

  /** Looks at a box of the world from its front (smaller y), z upwards. `fraction` below 1 makes it a camera. */
  lookFromFront(low: XYAndZ, high: XYAndZ, fraction = 1): void {
    const frustum = new Frustum();
    const middle = { x: (low.x + high.x) / 2, z: (low.z + high.z) / 2 };
    for (let corner = 0; corner < 8; corner++) {
      const isFront = corner >= 4;
      const scale = isFront ? fraction : 1;
      frustum.points[corner].set(
        middle.x + ((corner & 1 ? high.x : low.x) - middle.x) * scale,
        isFront ? low.y : high.y,
        middle.z + ((corner & 2 ? high.z : low.z) - middle.z) * scale,
      );
    }
    this.changePlan({ frustum, fraction });
  }

  /** Emphasizes these elements, and no others. */
  hilite(...ids: string[]): void {
    const none = new Uint32Set();
    const elements = new Uint32Set(ids);
    this.target.setHiliteSet({ elements, models: none, subcategories: none, modelSubCategoryMode: "union" });
  }

  changePlan(changes: Partial<RenderPlan>): void {
    this.plan = { ...this.plan, ...changes };
    this.target.changeRenderPlan(this.plan);
  }

  changeFlags(flags: ViewFlagOverrides): void {
    this.changePlan({ viewFlags: this.plan.viewFlags.override(flags) });
  }

  /** Surfaces in their own colours, without edges: for comparing colours. */
  showPlainColors(): void {
    const renderMode = RenderMode.SmoothShade;
    this.changePlan({ viewFlags: new ViewFlags({ renderMode, lighting: false, whiteOnWhiteReversal: false }) });
  }

  /** Draws a frame and returns the colour of a pixel: red, green, blue and alpha. */
  getColor(x: number, y: number): number[] {
    this.target.drawFrame();
    const image = this.target.readImage();
    if (!image) throw new Error("The target has no image");
    const at = (y * image.width + x) * 4;
    return Array.from(image.data.subarray(at, at + 4));
  }

  getPixel(x: number, y: number, excludeNonLocatable = false, excludedElements?: Iterable<string>): PixelData {
    let result: PixelData | undefined;
    this.target.readPixels({
      rect: { left: x, top: y, right: x + 1, bottom: y + 1 },
      selector: Pixel.Selector.All,
      excludeNonLocatable,
      excludedElements,
      receiver: (pixels) => {
        result = pixels?.getPixel(x, y);
      },
    });
    if (!result) throw new Error("No pixels could be read");
    return result;
  }

  /** Disposes of everything and returns how many objects stay on the graphics card. */
  disposeAndCount(): number {
    this.target.dispose();
    for (const graphic of this.owned.splice(0)) graphic.dispose();
    this.system.dispose();
    return this.numObjects;
  }

  /** Fails when anything stays on the graphics card. */
  [Symbol.dispose](): void {
    const numObjects = this.disposeAndCount();
    if (numObjects !== 0) throw new Error(`${numObjects} objects stay on the graphics card`);
  }

  private countObjects(): void {
    const { gl, onRestored } = this.system.context;
    // All others went with the context.
    onRestored.addListener(() => {
      this.numObjects = 0;
    });
    const kinds = ["Buffer", "Framebuffer", "Program", "Renderbuffer", "Texture", "VertexArray"] as const;
    for (const kind of kinds) {
      const create = gl[`create${kind}`].bind(gl);
      const remove = gl[`delete${kind}`].bind(gl) as (object: object | null) => void;
      Object.assign(gl, {
        [`create${kind}`]: () => {
          this.numObjects++;
          return create();
        },
        [`delete${kind}`]: (object: object | null) => {
          if (object) this.numObjects--;
          remove(object);
        },
      });
    }
  }
}
