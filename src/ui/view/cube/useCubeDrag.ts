/*
 * Follows a press from its start to its release and turns the cube by the pixels between moves.
 * The listeners sit on the window, so the drag goes on when the pointer leaves the cube. `end`
 * holds what finishes the current press; a new press and unmounting call it too, so no listeners
 * stay behind.
 */
import { type PointerEvent, type RefObject, useEffect, useRef } from "react";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import type { CubeTurn } from "./CubeTurn.ts";

/** A press that moves less is a click, in pixels. */
const clickDistance = 3;

/** Returns what begins to turn the cube with the pointer, and what tells whether the last press has turned it. */
export function useCubeDrag(turn: CubeTurn, container: RefObject<HTMLElement | null>) {
  const isDragging = useRef(false);
  const end = useRef(() => {});
  useEffect(() => () => end.current(), []);

  const startDrag = ({ clientX, clientY, pointerId }: PointerEvent) => {
    end.current();
    isDragging.current = false;
    const view = getWindow(container.current);
    const cube = container.current?.querySelector(".nav-cube");
    let last = { x: clientX, y: clientY };
    const onMove = (event: globalThis.PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      // Measured from where the press began. The first turn covers the whole way so far, as `last`
      // has not moved until then.
      const distance = Math.hypot(event.clientX - clientX, event.clientY - clientY);
      if (!isDragging.current && distance < clickDistance) return;
      isDragging.current = true;
      cube?.classList.add("cube-dragging");
      turn.drag({ x: event.clientX - last.x, y: event.clientY - last.y });
      last = { x: event.clientX, y: event.clientY };
    };
    const finish = (event?: globalThis.PointerEvent) => {
      if (event && event.pointerId !== pointerId) return;
      view.removeEventListener("pointermove", onMove);
      view.removeEventListener("pointerup", finish);
      view.removeEventListener("pointercancel", finish);
      end.current = () => {};
      cube?.classList.remove("cube-dragging");
      if (isDragging.current) turn.finishDrag();
    };
    view.addEventListener("pointermove", onMove);
    view.addEventListener("pointerup", finish);
    view.addEventListener("pointercancel", finish);
    end.current = finish;
  };
  // The answer stays after the release, until the next press, because the browser sends the click
  // after `pointerup`.
  return { startDrag, wasDragged: () => isDragging.current };
}
