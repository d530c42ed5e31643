import type { KeyboardEvent, PointerEvent } from "react";

const steps: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** Returns the handlers of something that is dragged in its element, or moved by arrow keys. */
export function useDraggedValue(
  onDrag: (event: PointerEvent, element: HTMLElement) => void,
  onStep: (step: { readonly x: number; readonly y: number }) => void,
) {
  return {
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      event.currentTarget.setPointerCapture(event.pointerId);
      onDrag(event, event.currentTarget);
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      if (event.currentTarget.hasPointerCapture(event.pointerId)) onDrag(event, event.currentTarget);
    },
    onKeyDown: (event: KeyboardEvent) => {
      const step = steps[event.key];
      if (!step) return;
      event.preventDefault();
      onStep({ x: step[0], y: step[1] });
    },
  };
}
