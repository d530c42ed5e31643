import { PrimitiveTool } from "#frontend/tools/input/PrimitiveTool.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { ClipMaskXYZRangePlanes, ClipPrimitive, ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import {
  addClipPlanesLoops,
  addClipShape,
  drawClipPlanesLoops,
  drawClipShape,
  isFlashed,
  isHilited,
} from "./drawClips.ts";

/** Follows the clips of views. */
export interface ViewClipEventHandler {
  /** Whether a new clip shows its handles at once. */
  selectOnCreate(): boolean;
  /** Whether the outline of a clip goes, too, when people select something else. */
  clearOnDeselect(): boolean;
  onClearClip(viewport: ScreenViewport): void;
}

/** What the tools that clip views are made from. Its static functions make, read and draw clips. */
export abstract class ViewClipTool extends PrimitiveTool {
  protected static readonly _orientationName = "orientation";
  protected readonly clipEventHandler: ViewClipEventHandler | undefined;

  constructor(clipEventHandler?: ViewClipEventHandler) {
    super();
    this.clipEventHandler = clipEventHandler;
  }

  /** Only models in space can be cut open. */
  override isCompatibleViewport(viewport: ScreenViewport | undefined, isSelectedViewChange: boolean): boolean {
    return viewport?.view.isSpatialView() === true && super.isCompatibleViewport(viewport, isSelectedViewChange);
  }

  /** Cuts may also begin beside the models. */
  override isValidLocation({ viewport }: QoButtonEvent, _isButtonEvent: boolean): boolean {
    return viewport !== undefined;
  }

  // Changing clips

  static enableClipVolume(viewport: Viewport): void {
    if (!viewport.viewFlags.clipVolume) viewport.viewFlags = viewport.viewFlags.with("clipVolume", true);
  }

  /** Takes the clip itself, not a copy. */
  static setViewClip(viewport: Viewport, clip?: ClipVector): boolean {
    viewport.view.setViewClip(clip);
    return true;
  }

  /** Keeps what lies on the side of the normal. Planes that are there stay, unless `clearExistingPlanes` is set. */
  static doClipToPlane(viewport: Viewport, origin: Point3d, normal: Vector3d, clearExistingPlanes: boolean): boolean {
    const plane = ClipPlane.createNormalAndPoint(normal, origin);
    if (!plane) return false;
    const clip = clearExistingPlanes ? undefined : viewport.view.getViewClip();
    const existing = clip instanceof ClipVector ? ViewClipTool.isSingleConvexClipPlaneSet(clip) : undefined;
    const planes = existing?.clone() ?? ConvexClipPlaneSet.createEmpty();
    planes.addPlaneToConvexSet(plane);
    return ViewClipTool.doClipToConvexClipPlaneSet(viewport, planes);
  }

  static doClipToConvexClipPlaneSet(viewport: Viewport, planes: ConvexClipPlaneSet): boolean {
    ViewClipTool.enableClipVolume(viewport);
    return ViewClipTool.setViewClip(viewport, ClipVector.createCapture([ClipPrimitive.createCapture(planes)]));
  }

  /** Keeps what lies in a box. A flat one goes up and down without end. */
  static doClipToRange(viewport: Viewport, range: Range3d, transform?: Transform): boolean {
    const isFlat = (length: number) => Math.abs(length) < Geometry.smallMetricDistance;
    if (range.isNull || isFlat(range.xLength()) || isFlat(range.yLength())) return false;
    const mask = isFlat(range.zLength()) ? ClipMaskXYZRangePlanes.XAndY : ClipMaskXYZRangePlanes.All;
    return ViewClipTool.doClipToShape(viewport, ClipShape.createBlock(range, mask, false, false, transform));
  }

  static doClipToShape(viewport: Viewport, shape: ClipShape): boolean {
    ViewClipTool.enableClipVolume(viewport);
    return ViewClipTool.setViewClip(viewport, ClipVector.createCapture([shape]));
  }

  static doClipClear(viewport: Viewport): boolean {
    return ViewClipTool.hasClip(viewport) && ViewClipTool.setViewClip(viewport);
  }

  // Reading clips

  static hasClip(viewport: Viewport): boolean {
    return viewport.view.getViewClip() !== undefined;
  }

  /** Returns the shape of a clip that has nothing else. */
  static isSingleClipShape(clip: ClipVector): ClipShape | undefined {
    const [only, ...others] = clip.clips;
    return others.length === 0 && only instanceof ClipShape ? only : undefined;
  }

  /** Returns the planes of a clip that has nothing else. */
  static isSingleConvexClipPlaneSet(clip: ClipVector): ConvexClipPlaneSet | undefined {
    const [only, ...others] = clip.clips;
    if (!only || others.length > 0 || only instanceof ClipShape) return undefined;
    const sets = only.fetchClipPlanesRef()?.convexSets ?? [];
    return sets.length === 1 ? sets[0] : undefined;
  }

  /** Returns the polygon at a height, in the coordinates of the shape. */
  static getClipShapePoints(shape: ClipShape, z: number): Point3d[] {
    return shape.polygon.map((point) => Point3d.create(point.x, point.y, z));
  }

  /** Returns from where to where a shape goes in its own z. Without an end, it goes to that of the view. */
  static getClipShapeExtents(shape: ClipShape, viewRange: Range3d): Range1d {
    let { zLow, zHigh } = shape;
    if (zLow === undefined || zHigh === undefined) {
      const heights = Range1d.createNull();
      for (const corner of viewRange.isNull ? [] : viewRange.corners())
        heights.extendX((shape.transformToClip?.multiplyPoint3d(corner) ?? corner).z);
      if (heights.isNull) return heights;
      zLow ??= heights.low;
      zHigh ??= heights.high;
    }
    return Range1d.createXX(zLow, zHigh);
  }

  static getClipRayTransformed(origin: Point3d, direction: Vector3d, transform?: Transform): Ray3d {
    const moved = transform?.multiplyPoint3d(origin) ?? origin.clone();
    const turned = transform?.matrix.multiplyVector(direction) ?? direction.clone();
    if (transform) turned.normalizeInPlace();
    return Ray3d.createCapture(moved, turned);
  }

  /** Compares the planes, which have to be in the same order. */
  static areClipsEqual(a: ClipVector, b: ClipVector): boolean {
    if (a === b) return true;
    return a.clips.length === b.clips.length && a.clips.every((clip, i) => hasSamePlanes(clip, b.clips[i]));
  }

  // Drawing clips

  static readonly addClipShape = addClipShape;
  static readonly drawClipShape = drawClipShape;
  static readonly addClipPlanesLoops = addClipPlanesLoops;
  static readonly drawClipPlanesLoops = drawClipPlanesLoops;
  static readonly isHilited = isHilited;
  static readonly isFlashed = isFlashed;
}

function hasSamePlanes(a: ClipPrimitive, b: ClipPrimitive): boolean {
  const [setsA, setsB] = [a, b].map((clip) => clip.fetchClipPlanesRef()?.convexSets);
  if (!setsA || !setsB) return setsA === setsB;
  return (
    setsA.length === setsB.length &&
    setsA.every(({ planes }, i) => {
      const others = setsB[i].planes;
      return planes.length === others.length && planes.every((plane, j) => plane.isAlmostEqual(others[j]));
    })
  );
}
