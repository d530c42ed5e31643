import { type PointerEvent, type RefObject, useLayoutEffect, useRef, type WheelEvent } from "react";
import type { DrawingMap, MapPlace } from "./DrawingMap.ts";
import type { MapPicture } from "./MapPicture.ts";

export interface MapSurfaceProps {
  readonly map: DrawingMap;
  /** What lies below the frame. It goes along from one surface to the next. */
  readonly picture: MapPicture;
  /** Names it as a button. */
  readonly label?: string;
  /** Called when it is pressed and not dragged. Without it, the map itself can be moved and zoomed. */
  readonly onClick?: () => void;
  readonly ref: RefObject<HTMLDivElement | null>;
}

/** A press that moves less is a click, in pixels. */
const clickDistance = 3;

/** The map with a frame around what the view shows. Both are dragged with the pointer. */
export function MapSurface({ map, picture, label, onClick, ref }: MapSurfaceProps) {
  useLayoutEffect(() => {
    if (!ref.current) return;
    ref.current.prepend(picture.element);
    placeViewWindow(ref.current, map.place, map);
  }, [ref, map, picture]);

  const drag = useRef({ last: { x: 0, y: 0 }, distance: 0, isView: false });
  const onPointerDown = (event: PointerEvent) => {
    if (!event.isPrimary || event.button !== 0) return;
    const isView = (event.target as Element).matches(".drawing-view-window");
    drag.current = { last: { x: event.clientX, y: event.clientY }, distance: 0, isView };
    event.currentTarget.setPointerCapture(event.pointerId);
  };
  const onPointerMove = (event: PointerEvent) => {
    if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
    const { current } = drag;
    const step = { x: event.clientX - current.last.x, y: event.clientY - current.last.y };
    const wasClick = current.distance < clickDistance;
    current.distance += Math.hypot(step.x, step.y);
    if (current.distance < clickDistance) return;
    current.last = { x: event.clientX, y: event.clientY };
    if (!current.isView) {
      if (!onClick) map.panMap(step);
      return;
    }
    if (wasClick) map.beginMove();
    map.moveView(step);
  };
  const onWheel = ({ deltaY, clientX, clientY, currentTarget }: WheelEvent) => {
    if (onClick) return;
    const { left, top, width, height } = currentTarget.getBoundingClientRect();
    map.zoom(deltaY < 0, { x: clientX - left - width / 2, y: clientY - top - height / 2 });
  };
  return (
    <div ref={ref} className="drawing-canvas">
      <button
        type="button"
        className="drawing-container"
        tabIndex={onClick ? 0 : -1}
        aria-hidden={!onClick}
        aria-label={label}
        onPointerDown={onPointerDown}
        onPointerMove={onPointerMove}
        onLostPointerCapture={() => map.endMove()}
        onWheel={onWheel}
        onClick={() => {
          if (drag.current.distance < clickDistance) onClick?.();
          drag.current.distance = 0;
        }}
      >
        <span className="drawing-view-window" />
      </button>
    </div>
  );
}

/** Shows the map's present place. */
export function placeViewWindow(surface: HTMLElement, place: MapPlace, map: DrawingMap): void {
  const { origin, rotation, mapOrigin, mapExtents, drawingZoom } = place;
  surface.style.width = `${mapExtents.x}px`;
  surface.style.height = `${mapExtents.y}px`;
  surface.classList.toggle("is-turned", !rotation.isIdentity);
  const frame = surface.querySelector<HTMLElement>(".drawing-view-window");
  if (!frame) return;
  const mapRotation = map.getMapRotation(rotation);
  const offset = mapRotation.multiplyVector(mapOrigin.vectorTo(origin));
  const turn = mapRotation.multiplyMatrixMatrixTranspose(rotation);
  // The y axis of the page points down.
  const angle = -Math.atan2(turn.coffs[3], turn.coffs[0]);
  const [x, y] = [offset.x * drawingZoom, -offset.y * drawingZoom];
  frame.style.width = `${map.viewExtents.x * drawingZoom}px`;
  frame.style.height = `${map.viewExtents.y * drawingZoom}px`;
  frame.style.transform = `translate(-50%, -50%) translate(${x}px, ${y}px) rotate(${angle}rad)`;
}
