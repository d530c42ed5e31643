import { easeInOut } from "#frontend/viewport/Animator.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { requestFrame } from "#ui/kit/foundation/requestFrame.ts";
import { interpolateRotations } from "#ui/view/cube/cubeRotations.ts";

export const MapMode = { Closed: 0, Opened: 1 } as const;
export type MapMode = (typeof MapMode)[keyof typeof MapMode];

/** What the map shows, and where on it the view is. */
export interface MapPlace {
  /** The middle of the view. */
  readonly origin: Point3d;
  /** From the world to the view. */
  readonly rotation: Matrix3d;
  /** What is in the middle of the map. */
  readonly mapOrigin: Point3d;
  /** In pixels. */
  readonly mapExtents: XAndY;
  /** Pixels of the map in a metre. */
  readonly drawingZoom: number;
}

export interface DrawingMapOptions {
  /** The one that shows the map. */
  readonly window: Window;
  /** In seconds. */
  readonly animationTime: number;
  readonly onAnimationEnd: (() => void) | undefined;
  /** Called with each change, to draw the map. */
  readonly onDraw: (place: MapPlace) => void;
  /** Moves the view: gets its new lowest corner and rotation. */
  readonly onMoveView: (origin: Point3d, rotation: Matrix3d, isComplete: boolean) => void;
}

const mapSizes: Readonly<Record<MapMode, XAndY>> = {
  [MapMode.Closed]: { x: 96, y: 96 },
  [MapMode.Opened]: { x: 384, y: 288 },
};

/** Pixels a second, reached when the view lies this many pixels beyond the edge. */
const scrollSpeed = 80;
const fastScrollDistance = 30;
const wheelZoom = 1.1;

/** Returns the size of the box around a turned view. */
export function findRotatedWindowDimensions({ x, y }: XAndY, { coffs }: Matrix3d): Vector3d {
  const [cos, sin] = [coffs[0], coffs[3]];
  return Vector3d.create(Math.abs(x * cos) + Math.abs(y * sin), Math.abs(x * sin) + Math.abs(y * cos));
}

/** A map of a drawing with a frame around what the view shows, which people move over it. */
export class DrawingMap {
  /** May change at any time. */
  options: DrawingMapOptions;
  private _mode: MapMode;
  private turnsWithView: boolean;
  private extents: XAndY = { x: 1, y: 1 };
  private start: MapPlace;
  private end: MapPlace;
  /** How much of the way from `start` to `end` is behind; 1 when nothing moves by itself. */
  private fraction = 1;
  private isMoving = false;
  /** Whether the map has begun somewhere. One that is open from the start begins where the view is. */
  private isPlaced = false;
  /** In pixels a second. */
  private panningDirection = Vector3d.createZero();
  private lastStepTime: number | undefined;
  private cancelFrame: (() => void) | undefined;

  constructor(options: DrawingMapOptions, mode: MapMode, turnsWithView: boolean) {
    this.options = options;
    this._mode = mode;
    this.turnsWithView = turnsWithView;
    const [origin, rotation] = [Point3d.createZero(), Matrix3d.createIdentity()];
    this.start = this.end = { origin, rotation, mapOrigin: origin, mapExtents: mapSizes[mode], drawingZoom: 1 };
  }

  dispose(): void {
    this.cancelFrame?.();
    if (this.fraction < 1) this.options.onAnimationEnd?.();
    this.cancelFrame = undefined;
    this.fraction = 1;
  }

  get mode(): MapMode {
    return this._mode;
  }

  get place(): MapPlace {
    const { start, end } = this;
    if (this.fraction === 1) return end;
    const fraction = easeInOut(this.fraction);
    const mix = (a: number, b: number) => a + fraction * (b - a);
    return {
      origin: start.origin.interpolate(fraction, end.origin),
      rotation: interpolateRotations(start.rotation, end.rotation, fraction),
      mapOrigin: start.mapOrigin.interpolate(fraction, end.mapOrigin),
      mapExtents: {
        x: mix(start.mapExtents.x, end.mapExtents.x),
        y: mix(start.mapExtents.y, end.mapExtents.y),
      },
      drawingZoom: mix(start.drawingZoom, end.drawingZoom),
    };
  }

  get isIdle(): boolean {
    return this.fraction === 1;
  }

  /** The view's width and height, in metres. */
  get viewExtents(): XAndY {
    return this.extents;
  }

  /** Returns the rotation from the world to the map. */
  getMapRotation(rotation = this.place.rotation): Matrix3d {
    return this.turnsWithView ? rotation : identity;
  }

  /** Takes over where the view is, unless it follows the map just now. The closed map goes along. */
  follow(origin: Point3d, extents: XAndY, rotation: Matrix3d): void {
    if (!this.isIdle || this.isMoving) return;
    this.extents = { x: extents.x, y: extents.y };
    const middle = origin.plus(rotation.multiplyTransposeXYZ(extents.x / 2, extents.y / 2, 0));
    const goesAlong = this._mode === MapMode.Closed || !this.isPlaced;
    this.isPlaced = true;
    this.jumpTo({
      origin: middle,
      rotation: rotation.clone(),
      ...(goesAlong && { mapOrigin: middle, drawingZoom: this.getClosedZoom(rotation) }),
    });
  }

  /** The view fills a third of the closed map. */
  private getClosedZoom(rotation: Matrix3d): number {
    const { x, y } = this.getWindowSize(rotation);
    const size = mapSizes[MapMode.Closed];
    return Math.max(size.x, size.y) / (3 * Math.max(x, y));
  }

  /** Returns how much of the map the view covers, in metres. */
  private getWindowSize(rotation: Matrix3d): XAndY {
    return this.turnsWithView ? this.extents : findRotatedWindowDimensions(this.extents, rotation);
  }

  // Moving the view

  beginMove(): void {
    this.isMoving = this.isIdle;
  }

  /** Moves the view over the map, by pixels. Beyond its edge the map scrolls by itself. */
  moveView(distance: XAndY): void {
    if (!this.isMoving) return;
    const wasScrolling = !this.panningDirection.isAlmostZero;
    this.panningDirection = this.getPanningDirection();
    this.jumpTo({ origin: this.end.origin.plus(this.toWorld(distance)) });
    this.moveMainView(false);
    if (wasScrolling || this.panningDirection.isAlmostZero) return;
    this.lastStepTime = undefined;
    this.cancelFrame = requestFrame(this.options.window, () => this.scroll());
  }

  endMove(): void {
    if (!this.isMoving) return;
    this.moveMainView(true);
    this.isMoving = false;
    if (this._mode === MapMode.Closed) this.animateTo({ mapOrigin: this.end.origin });
  }

  private getPanningDirection(): Vector3d {
    const { origin, mapOrigin, mapExtents, drawingZoom, rotation } = this.end;
    const offset = mapOrigin.vectorTo(origin);
    const onMap = this.getMapRotation(rotation).multiplyVector(offset);
    const size = this.getWindowSize(rotation);
    const beyond = Math.hypot(
      Math.max(0, Math.abs(onMap.x) - (mapExtents.x / drawingZoom - size.x) / 2),
      Math.max(0, Math.abs(onMap.y) - (mapExtents.y / drawingZoom - size.y) / 2),
    );
    const speed = (Math.min(beyond * drawingZoom, fastScrollDistance) / fastScrollDistance) * scrollSpeed;
    return offset.scaleToLength(speed) ?? Vector3d.createZero();
  }

  private scroll(): void {
    this.cancelFrame = undefined;
    if (!this.isMoving || this.panningDirection.isAlmostZero) {
      this.panningDirection = Vector3d.createZero();
      return;
    }
    const { origin, mapOrigin, drawingZoom } = this.end;
    const step = this.panningDirection.scale(this.takeElapsed() / 1000 / drawingZoom);
    this.jumpTo({ origin: origin.plus(step), mapOrigin: mapOrigin.plus(step) });
    this.moveMainView(false);
    this.cancelFrame = requestFrame(this.options.window, () => this.scroll());
  }

  private moveMainView(isComplete: boolean): void {
    const { origin, rotation } = this.place;
    const half = rotation.multiplyTransposeXYZ(this.extents.x / 2, this.extents.y / 2, 0);
    this.options.onMoveView(origin.minus(half), rotation, isComplete);
  }

  // Moving the map

  /** Moves the map below the pointer, by pixels. */
  panMap(distance: XAndY): void {
    if (this.isIdle) this.jumpTo({ mapOrigin: this.end.mapOrigin.minus(this.toWorld(distance)) });
  }

  /** Zooms by a step. The point this many pixels from the middle of the map stays where it is. */
  zoom(isCloser: boolean, pointer: XAndY = { x: 0, y: 0 }): void {
    if (!this.isIdle) return;
    const { mapOrigin, drawingZoom } = this.end;
    const newZoom = isCloser ? drawingZoom * wheelZoom : drawingZoom / wheelZoom;
    const before = this.toWorld(pointer);
    const after = before.scale(drawingZoom / newZoom);
    this.jumpTo({ mapOrigin: mapOrigin.plus(before).minus(after), drawingZoom: newZoom });
  }

  /** Turns a distance on the map, in pixels, into one in the world. */
  private toWorld({ x, y }: XAndY): Vector3d {
    const { rotation, drawingZoom } = this.end;
    return this.getMapRotation(rotation).multiplyTransposeXYZ(x / drawingZoom, -y / drawingZoom, 0);
  }

  setTurnsWithView(turnsWithView: boolean): void {
    this.turnsWithView = turnsWithView;
    this.options.onDraw(this.place);
  }

  /** Turns the view back, about its middle. */
  unrotate(): void {
    if (this.isIdle) this.animateTo({ rotation: identity });
  }

  /** Opens or closes the large map. Returns whether it does: not while something moves by itself. */
  setMode(mode: MapMode): boolean {
    if (!this.isIdle || this.isMoving || mode === this._mode) return false;
    this._mode = mode;
    const mapExtents = mapSizes[mode];
    if (mode === MapMode.Opened) this.animateTo({ mapExtents });
    else
      this.animateTo({
        mapExtents,
        mapOrigin: this.end.origin,
        drawingZoom: this.getClosedZoom(this.end.rotation),
      });
    return true;
  }

  // Steps

  private jumpTo(change: Partial<MapPlace>): void {
    this.start = this.end = { ...this.end, ...change };
    this.options.onDraw(this.end);
  }

  private animateTo(change: Partial<MapPlace>): void {
    this.start = this.end;
    this.end = { ...this.end, ...change };
    this.fraction = 0;
    this.lastStepTime = undefined;
    this.cancelFrame?.();
    this.step();
  }

  private step(): void {
    this.cancelFrame = undefined;
    const movesView = !this.end.rotation.isAlmostEqual(this.start.rotation);
    this.fraction = Math.min(this.fraction + this.takeElapsed() / (1000 * this.options.animationTime), 1);
    this.options.onDraw(this.place);
    if (movesView) this.moveMainView(this.isIdle);
    if (this.isIdle) {
      this.start = this.end;
      this.options.onAnimationEnd?.();
    } else this.cancelFrame = requestFrame(this.options.window, () => this.step());
  }

  /** Milliseconds since the last step. */
  private takeElapsed(): number {
    const now = performance.now();
    const elapsed = this.lastStepTime === undefined ? 16 : now - this.lastStepTime;
    this.lastStepTime = now;
    return elapsed;
  }
}

const identity = Matrix3d.createIdentity();
