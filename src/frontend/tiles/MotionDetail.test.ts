import { afterEach, expect, test, vi } from "vitest";
import { Frustum } from "#common/frustum/Frustum.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisIndex } from "#geometry/foundation/Geometry.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { MotionDetail } from "./MotionDetail.ts";
import type { SceneViewport } from "./TileUser.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a view that stands still gets its full detail back, however fast its frames have become", () => {
  vi.useFakeTimers();
  const frames: (() => void)[] = [];
  vi.stubGlobal("requestAnimationFrame", (callback: () => void) => frames.push(callback));
  const frustum = new Frustum();
  const invalidateScene = vi.fn();
  const viewport = { getWorldFrustum: () => frustum, invalidateScene } as unknown as SceneViewport;
  const detail = new MotionDetail();
  let modifier = detail.getSizeModifier(viewport, true);
  // The last frame that has less detail is fast enough for the next one to have all.
  while (modifier === 1 || modifier > 1.1) {
    frustum.points[0].x++;
    modifier = detail.getSizeModifier(viewport, true);
    detail.noteFrame(viewport);
    for (const callback of frames.splice(0)) callback();
  }
  expect(modifier).toBeGreaterThan(1);
  vi.advanceTimersByTime(1000);
  expect(invalidateScene).toHaveBeenCalledOnce();
  expect(detail.getSizeModifier(viewport, true)).toBe(1);
});

test.each([
  ["of a huge scene lose as much detail as it takes", 500e6, 8],
  ["of others keep their looks, as the machine is busy with something else", 20e6, 2],
])("slow frames %s", (_, bytes, expected) => {
  vi.useFakeTimers();
  const frames: (() => void)[] = [];
  vi.stubGlobal("requestAnimationFrame", (callback: () => void) => frames.push(callback));
  const frustum = new Frustum();
  const viewport = { getWorldFrustum: () => frustum, invalidateScene: () => {} } as unknown as SceneViewport;
  const detail = new MotionDetail();
  let modifier = 0;
  for (let frame = 0; frame < 10; frame++) {
    frustum.points[0].x++;
    modifier = detail.getSizeModifier(viewport, true);
    detail.noteScene(viewport, bytes);
    detail.noteFrame(viewport);
    vi.advanceTimersByTime(400);
    for (const callback of frames.splice(0)) callback();
  }
  expect(modifier).toBe(expected);
});

test("a movement begins with the less detail, the more the scene takes that software has to draw", () => {
  vi.useFakeTimers();
  const frustum = new Frustum();
  const viewport = { getWorldFrustum: () => frustum, invalidateScene: () => {} } as unknown as SceneViewport;
  const detail = new MotionDetail();
  detail.getSizeModifier(viewport, true);
  const modifiers = [20e6, 100e6, 1e9, 20e6].map((bytes) => {
    detail.noteScene(viewport, bytes);
    frustum.points[0].x++;
    const modifier = detail.getSizeModifier(viewport, true);
    // What the view draws while it moves takes less.
    detail.noteScene(viewport, 1e6);
    vi.advanceTimersByTime(1000);
    return modifier;
  });
  expect(modifiers).toEqual([2, 4, 8, 2]);
});

test("crowds lose more detail only between frames that are far apart, also if tiles are chosen in between", () => {
  vi.useFakeTimers();
  let frustum = new Frustum();
  const viewport = { getWorldFrustum: () => frustum, invalidateScene: () => {} } as unknown as SceneViewport;
  const detail = new MotionDetail();
  const choose = () => {
    detail.getSizeModifier(viewport, true);
    return detail.getCrowdModifier(viewport);
  };
  const areLess = [0, 4, 18, 4, 2].map((degrees) => {
    const turn = Matrix3d.createRotationAroundAxisIndex(AxisIndex.X, Angle.createDegrees(degrees));
    frustum = frustum.transformBy(Transform.createOriginAndMatrix(undefined, turn));
    const modifiers = [choose(), choose()];
    detail.noteFrame(viewport);
    return modifiers.map((modifier) => modifier > 1);
  });
  expect(areLess).toEqual([false, false, true, true, false].map((isLess) => [isLess, isLess]));
});

test("a light scene keeps its detail in a slow movement until a frame takes too long", () => {
  vi.useFakeTimers();
  const frames: (() => void)[] = [];
  vi.stubGlobal("requestAnimationFrame", (callback: () => void) => frames.push(callback));
  let frustum = new Frustum();
  const viewport = { getWorldFrustum: () => frustum, invalidateScene: () => {} } as unknown as SceneViewport;
  const detail = new MotionDetail();
  detail.getSizeModifier(viewport, true);
  detail.noteScene(viewport, 5e6);
  const areFull = [30, 100, 30, 30].map((duration) => {
    frustum = frustum.transformBy(Transform.createTranslationXYZ(1, 0, 0));
    const modifier = detail.getSizeModifier(viewport, true);
    detail.noteFrame(viewport);
    vi.advanceTimersByTime(duration);
    for (const callback of frames.splice(0)) callback();
    return modifier === 1;
  });
  expect(areFull).toEqual([true, true, false, false]);
});
