import { afterEach, expect, test, vi } from "vitest";
import { Frustum } from "#common/frustum/Frustum.ts";
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { FeatureIndex } from "#common/render/FeatureIndex.ts";
import { createMeshParams } from "#common/render/table/createMeshParams.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { Decorations } from "#frontend/render/Decorations.ts";
import { Scene } from "#frontend/render/Scene.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { OnScreenTarget } from "./OnScreenTarget.ts";
import { TestScene } from "./testing/TestScene.ts";

let scene: TestScene;

afterEach(() => {
  scene[Symbol.dispose]();
  document.body.replaceChildren();
});

/** Shows a red box, 40 by 40 CSS pixels large, in the lower left corner of a canvas of 100 by 80. */
function createTarget(pixelRatio: number): { readonly canvas: HTMLCanvasElement; readonly target: OnScreenTarget } {
  scene = new TestScene(1, 1, { antialiasSamples: 1, devicePixelRatioOverride: pixelRatio });
  const canvas = document.body.appendChild(document.createElement("canvas"));
  canvas.style.cssText = "width: 100px; height: 80px; display: block";
  const target = scene.system.createTarget(canvas);
  expect(target.updateViewRect()).toBe(true);
  target.onResized();
  const drawn = new Scene();
  drawn.foreground.push(scene.createBoxes([{ id: "0x21", low: [0, 0, 0], high: [4, 4, 1], color: ColorDef.red }]));
  target.changeScene(drawn);
  showPlan(target, 0);
  return { canvas, target };
}

function showPlan(target: OnScreenTarget, x: number): void {
  const frustum = Frustum.fromRange({ low: { x, y: 0, z: -1 }, high: { x: x + 10, y: 8, z: 2 } });
  target.changeRenderPlan({ ...scene.plan, frustum, viewFlags: new ViewFlags({ lighting: false }) });
}

/** The colour at a place in CSS pixels. */
function getColor(source: HTMLCanvasElement, x: number, y: number, pixelRatio: number): number[] {
  const copy = document.createElement("canvas");
  copy.width = source.width;
  copy.height = source.height;
  const context = copy.getContext("2d");
  context?.drawImage(source, 0, 0);
  return Array.from(context?.getImageData(x * pixelRatio, y * pixelRatio, 1, 1).data ?? []);
}

test.each([1, 1.5])("draws on its own canvas or on the system's: %s device pixels in a CSS pixel", (pixelRatio) => {
  const { canvas, target } = createTarget(pixelRatio);
  const decorations = new Decorations();
  const drawDecoration = (context: CanvasRenderingContext2D) => {
    context.fillStyle = "#00f";
    context.fillRect(-5, -5, 10, 10);
  };
  decorations.canvasDecorations = [{ position: { x: 80, y: 20 }, drawDecoration, pick: ({ x }) => x > 70 }];
  target.changeDecorations(decorations);
  const look = (source: HTMLCanvasElement) =>
    [
      [20, 60],
      [60, 60],
      [20, 20],
      [83, 23],
    ].map(([x, y]) => getColor(source, x, y, pixelRatio));
  const [red, white, blue] = [
    [255, 0, 0, 255],
    [255, 255, 255, 255],
    [0, 0, 255, 255],
  ];
  target.drawFrame();
  expect(look(canvas)).toEqual([red, white, white, blue]);
  const image = target.readImageToCanvas();
  expect(look(image)).toEqual([red, white, white, blue]);
  const context = image.getContext("2d");
  if (context) drawDecoration(context);
  expect([3, 6].map((x) => getColor(image, x, 3, pixelRatio))).toEqual([blue, white]);

  const shown = target.setRenderToScreen(true);
  if (!shown) throw new Error("There is no canvas to show");
  target.drawFrame();
  expect(look(shown).slice(0, 3)).toEqual([red, white, white]);
  // Its own canvas lies above: only decorations are on it.
  expect(look(canvas)).toEqual([[0, 0, 0, 0], [0, 0, 0, 0], [0, 0, 0, 0], blue]);
  expect(target.pickOverlayDecoration({ x: 80, y: 20 })).toBe(decorations.canvasDecorations[0]);
  expect(target.pickOverlayDecoration({ x: 10, y: 20 })).toBeUndefined();
  target.devicePixelRatioOverride = 2;
  expect(target.updateViewRect()).toBe(true);
  expect(target.viewRect).toMatchObject({ width: 200, height: 160 });
});

test("draws nothing while nothing changes, and asks for a better frame once a view has come to rest", async () => {
  const { target } = createTarget(1);
  target.antialiasSamples = 4;
  const draw = vi.spyOn(scene.system.context.gl, "drawElements");
  const wanted = vi.fn();
  target.onRefinementWanted.addListener(wanted);
  target.drawFrame();
  expect(draw).toHaveBeenCalledTimes(1);
  showPlan(target, 0);
  target.drawFrame();
  expect(draw, "an equal plan").toHaveBeenCalledTimes(1);
  expect(wanted).not.toHaveBeenCalled();

  showPlan(target, 1);
  target.drawFrame();
  expect(draw).toHaveBeenCalledTimes(2);
  await vi.waitUntil(() => wanted.mock.calls.length > 0, { timeout: 20_000 });
  target.drawFrame();
  expect(draw).toHaveBeenCalledTimes(3);
  draw.mockRestore();
});

test("shows images roughly while the view moves, and as before once it has come to rest", async () => {
  const { canvas, target } = createTarget(1);
  const stripes = Array.from({ length: 64 * 64 }, (_, i) => (i % 2 === 0 ? [0, 0, 0, 255] : [255, 255, 255, 255]));
  const source = { width: 64, height: 64, data: Uint8Array.from(stripes.flat()) };
  const texture = scene.system.createTexture({ image: { source, transparency: 0 } });
  // 64 texels on 50 pixels: between the image itself and the next smaller one.
  const corners = [
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 1],
  ];
  const colors = new ColorIndex();
  colors.initUniform(ColorDef.white);
  const params = createMeshParams(
    {
      points: corners.map(([x, y]) => Point3d.create(5 * x, 5 * y, 0)),
      vertIndices: [0, 1, 2, 0, 2, 3],
      colors,
      features: new FeatureIndex(),
      textureMapping: { texture, uvParams: corners.map(([x, y]) => ({ x, y })) },
    },
    scene.system.maxTextureSize,
  );
  const mesh = params && scene.system.createMesh(params);
  if (!mesh) throw new Error("The corners make no mesh");
  const drawn = new Scene();
  drawn.foreground.push(mesh);
  target.changeScene(drawn);
  const look = () => Array.from({ length: 20 }, (_, x) => getColor(canvas, 12 + x, 60, 1)[0]);
  target.drawFrame();
  const before = look();

  const wanted = vi.fn();
  target.onRefinementWanted.addListener(wanted);
  for (const x of [1, 0]) {
    showPlan(target, x);
    target.drawFrame();
  }
  expect(look()).not.toEqual(before);
  await vi.waitUntil(() => wanted.mock.calls.length > 0, { timeout: 20_000 });
  target.drawFrame();
  expect(look()).toEqual(before);
  mesh.dispose();
});

test("draws in haste as long as frames take, however long that is", async () => {
  const { target } = createTarget(1);
  target.antialiasSamples = 4;
  const { gl } = scene.system.context;
  const smooth = vi.spyOn(gl, "renderbufferStorageMultisample");
  const wait = vi.spyOn(gl, "clientWaitSync").mockReturnValue(gl.TIMEOUT_EXPIRED);
  const wanted = vi.fn();
  target.onRefinementWanted.addListener(wanted);
  target.drawFrame();
  // Longer than a view needs to be at rest.
  await vi.waitUntil(() => wait.mock.calls.length > 30, { timeout: 20_000 });
  expect(wanted).not.toHaveBeenCalled();
  showPlan(target, 1);
  target.drawFrame();
  expect(smooth).not.toHaveBeenCalled();

  wait.mockRestore();
  await vi.waitUntil(() => wanted.mock.calls.length > 0, { timeout: 20_000 });
  target.drawFrame();
  expect(smooth).toHaveBeenCalled();
  smooth.mockRestore();
});

test("waits a moment for the model with the first frame, before a plain background", async () => {
  const { canvas, target } = createTarget(1);
  const wanted = vi.fn();
  target.onRefinementWanted.addListener(wanted);
  const empty = new Scene();
  empty.isComplete = false;
  target.changeScene(empty);
  target.drawFrame();
  expect(canvas.style.backgroundColor).toBe("rgb(255, 255, 255)");
  expect(target.readImage()).toBeUndefined();
  expect(target.hasPicture).toBe(false);

  await vi.waitUntil(() => wanted.mock.calls.length > 0, { timeout: 20_000 });
  target.drawFrame();
  expect(target.hasPicture).toBe(true);
  expect(canvas.style.backgroundColor).toBe("");
  expect(getColor(canvas, 20, 60, 1)).toEqual([255, 255, 255, 255]);
});
