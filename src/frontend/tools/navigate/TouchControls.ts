import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { QoTouchEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { type Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";

/** Returns where the finger was put down that began an event, in pixels; `undefined` without one. */
export function getTouchStartPosition(touchStart: QoTouchEvent | undefined): Point2d | undefined {
  const touch = touchStart?.touchEvent.changedTouches[0];
  return touch && touchStart?.viewport && QoTouchEvent.getTouchPosition(touch, touchStart.viewport);
}

/** How far a finger can push a control, in pixels. */
export function getTouchControlRadius(viewport: ScreenViewport): number {
  return viewport.pixelsFromInches(0.75);
}

export function getTouchZoneLowerLeft({ viewRect: { width, height } }: ScreenViewport): ViewRect {
  return new ViewRect(0, Math.floor(0.5 * height), Math.floor(0.4 * width), height);
}

export function getTouchZoneLowerRight({ viewRect: { width, height } }: ScreenViewport): ViewRect {
  return new ViewRect(Math.ceil(0.6 * width), Math.floor(0.5 * height), width, height);
}

/** Returns how far a finger has pushed a control from where it was put down, in pixels. Small pushes count as none. */
export function getTouchOffset(
  touchStart: QoTouchEvent | undefined,
  lastTouch: QoTouchEvent | undefined,
  radius: number,
): Vector2d {
  const start = getTouchStartPosition(touchStart);
  const viewport = touchStart?.viewport;
  const id = touchStart?.touchEvent.changedTouches[0]?.identifier;
  const touch = lastTouch && id !== undefined && QoTouchEvent.findTouchById(lastTouch.touchEvent.targetTouches, id);
  if (!start || !viewport || !touch) return Vector2d.create(0, 0);
  const now = QoTouchEvent.getTouchPosition(touch, viewport);
  const offset = Vector2d.create(now.x - start.x, now.y - start.y);
  const distance = Math.hypot(offset.x, offset.y);
  const [least, most] = [Math.floor(0.1 * radius) + 0.5, Math.floor(1.2 * radius) + 0.5];
  if (distance <= least) return Vector2d.create(0, 0);
  const scale = Math.min(1, most / distance);
  return Vector2d.create(offset.x * scale, offset.y * scale);
}

/** Draws a control under a finger, or where one can be put down. */
export function drawTouchControl(
  context: DecorateContext,
  zone: ViewRect,
  touchStart: QoTouchEvent | undefined,
  offset: { readonly x: number; readonly y: number },
  isOn: boolean,
): void {
  const radius = getTouchControlRadius(context.viewport);
  const center = getTouchStartPosition(touchStart) ?? {
    x: 0.5 * (zone.left + zone.right),
    y: zone.bottom - 1.5 * radius,
  };
  context.addCanvasDecoration({
    position: { x: Math.floor(center.x) + 0.5, y: Math.floor(center.y) + 0.5 },
    drawDecoration: (canvas) => {
      const drawCircle = (x: number, y: number, size: number, fill: string) => {
        canvas.beginPath();
        canvas.arc(x, y, size, 0, 2 * Math.PI);
        canvas.fillStyle = fill;
        canvas.fill();
        canvas.stroke();
      };
      canvas.strokeStyle = isOn ? "rgba(255,255,0,.9)" : "rgba(255,255,255,.8)";
      canvas.shadowColor = "black";
      canvas.shadowBlur = 5;
      drawCircle(0, 0, radius, "rgba(150,150,150,.15)");
      drawCircle(offset.x, offset.y, 0.4 * radius, touchStart ? "rgba(255,255,255,.6)" : "rgba(255,255,255,.25)");
    },
  });
}
