import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** What a press means. The state of a button is the bit of its number in `MouseEvent.buttons`. */
export const QoButton = { Data: 0, Reset: 1, Middle: 2 } as const;
export type QoButton = (typeof QoButton)[keyof typeof QoButton];

/** The values are bits. */
export const QoModifierKeys = { None: 0, Control: 1, Shift: 2, Alt: 4 } as const;
export type QoModifierKeys = number;

/** Where the point of an event comes from. */
export const CoordSource = { User: 0, ElemSnap: 1, TentativePoint: 2 } as const;
export type CoordSource = (typeof CoordSource)[keyof typeof CoordSource];

export const InputSource = { Unknown: 0, Mouse: 1, Touch: 2 } as const;
export type InputSource = (typeof InputSource)[keyof typeof InputSource];

/** Whether a tool has handled an event. */
export const EventHandled = { No: 0, Yes: 1 } as const;
export type EventHandled = (typeof EventHandled)[keyof typeof EventHandled];

/** The last press of a button. */
export class QoButtonState {
  readonly downUorPt = Point3d.createZero();
  readonly downRawPt = Point3d.createZero();
  /** In milliseconds since the page was opened. */
  downTime = Number.NEGATIVE_INFINITY;
  isDown = false;
  isDoubleClick = false;
  isDragging = false;
  inputSource: InputSource = InputSource.Unknown;

  init(
    downUorPt: Point3d,
    downRawPt: Point3d,
    downTime: number,
    isDown: boolean,
    isDoubleClick: boolean,
    isDragging: boolean,
    inputSource: InputSource,
  ): void {
    this.downUorPt.setFromPoint3d(downUorPt);
    this.downRawPt.setFromPoint3d(downRawPt);
    this.downTime = downTime;
    this.isDown = isDown;
    this.isDoubleClick = isDoubleClick;
    this.isDragging = isDragging;
    this.inputSource = inputSource;
  }
}

export interface QoButtonEventProps {
  /** In the world: the point for the tool, and the one under the cursor. */
  readonly point: Point3d;
  readonly rawPoint: Point3d;
  readonly viewPoint: Point3d;
  readonly viewport?: ScreenViewport;
  readonly coordsFrom?: CoordSource;
  readonly keyModifiers?: QoModifierKeys;
  readonly button?: QoButton;
  readonly isDown?: boolean;
  readonly isDoubleClick?: boolean;
  readonly isDragging?: boolean;
  readonly inputSource?: InputSource;
  readonly movement?: XAndY;
}

/** A button or a motion, as tools see it. */
export class QoButtonEvent {
  /** In the world, adjusted by snaps and locks. */
  readonly point = Point3d.createZero();
  /** In the world, exactly under the cursor. */
  readonly rawPoint = Point3d.createZero();
  readonly viewPoint = Point3d.createZero();
  /** `undefined` while the cursor is over no view. */
  viewport: ScreenViewport | undefined;
  coordsFrom: CoordSource = CoordSource.User;
  keyModifiers: QoModifierKeys = QoModifierKeys.None;
  button: QoButton = QoButton.Data;
  isDown = false;
  isDoubleClick = false;
  isDragging = false;
  inputSource: InputSource = InputSource.Unknown;
  /** How far the mouse has moved since the last motion, in pixels, even while it holds the cursor in place. */
  movement: XAndY | undefined;

  constructor(props?: QoButtonEventProps) {
    if (props) this.init(props);
  }

  get isValid(): boolean {
    return this.viewport !== undefined;
  }

  get isControlKey(): boolean {
    return (this.keyModifiers & QoModifierKeys.Control) !== 0;
  }

  get isShiftKey(): boolean {
    return (this.keyModifiers & QoModifierKeys.Shift) !== 0;
  }

  get isAltKey(): boolean {
    return (this.keyModifiers & QoModifierKeys.Alt) !== 0;
  }

  init(props: QoButtonEventProps): void {
    this.point.setFromPoint3d(props.point);
    this.rawPoint.setFromPoint3d(props.rawPoint);
    this.viewPoint.setFromPoint3d(props.viewPoint);
    this.viewport = props.viewport;
    this.coordsFrom = props.coordsFrom ?? CoordSource.User;
    this.keyModifiers = props.keyModifiers ?? QoModifierKeys.None;
    this.button = props.button ?? QoButton.Data;
    this.isDown = props.isDown ?? false;
    this.isDoubleClick = props.isDoubleClick ?? false;
    this.isDragging = props.isDragging ?? false;
    this.inputSource = props.inputSource ?? InputSource.Unknown;
    this.movement = props.movement;
  }

  /** Makes it an event of no view. */
  invalidate(): void {
    this.viewport = undefined;
  }

  setFrom(other: QoButtonEvent): void {
    this.init(other);
  }

  clone(): QoButtonEvent {
    return new QoButtonEvent(this);
  }
}

export interface QoWheelEventProps extends QoButtonEventProps {
  /** In pixels, positive away from the hand. */
  readonly wheelDelta?: number;
  /** In milliseconds since 1970. */
  readonly time?: number;
}

export class QoWheelEvent extends QoButtonEvent {
  wheelDelta: number;
  time: number;

  constructor(props?: QoWheelEventProps) {
    super(props);
    this.wheelDelta = props?.wheelDelta ?? 0;
    this.time = props?.time || Date.now();
  }

  override setFrom(other: QoWheelEvent): void {
    super.setFrom(other);
    this.wheelDelta = other.wheelDelta;
    this.time = other.time;
  }

  override clone(): QoWheelEvent {
    return new QoWheelEvent(this);
  }
}

export interface QoTouchEventProps extends QoButtonEventProps {
  readonly touchEvent: TouchEvent;
}

/** One or more fingers. The points are those of the first finger, or of the middle of several. */
export class QoTouchEvent extends QoButtonEvent {
  /** How many fingers lie on the view. */
  touchCount = 0;
  /** How many taps follow each other; 0 for events that aren't taps. */
  tapCount = 0;
  readonly touchEvent: TouchEvent;

  constructor(props: QoTouchEventProps) {
    super(props);
    this.touchEvent = props.touchEvent;
  }

  get isSingleTouch(): boolean {
    return this.touchCount === 1;
  }

  get isTwoFingerTouch(): boolean {
    return this.touchCount === 2;
  }

  get isSingleTap(): boolean {
    return this.tapCount === 1 && this.touchCount === 1;
  }

  get isDoubleTap(): boolean {
    return this.tapCount === 2 && this.touchCount === 1;
  }

  get isTwoFingerTap(): boolean {
    return this.tapCount === 1 && this.touchCount === 2;
  }

  override setFrom(other: QoTouchEvent): void {
    super.setFrom(other);
    this.touchCount = other.touchCount;
    this.tapCount = other.tapCount;
  }

  override clone(): QoTouchEvent {
    const copy = new QoTouchEvent(this);
    copy.touchCount = this.touchCount;
    copy.tapCount = this.tapCount;
    return copy;
  }

  /** Returns where a finger lies in the view, in pixels. */
  static getTouchPosition(touch: Touch, viewport: ScreenViewport): Point2d {
    const { left, top } = viewport.vpDiv.getBoundingClientRect();
    return Point2d.create(touch.clientX - left, touch.clientY - top);
  }

  static findTouchById(touches: TouchList, id: number): Touch | undefined {
    return Array.from(touches).find(({ identifier }) => identifier === id);
  }
}
