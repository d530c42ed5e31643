import { type MouseEvent, type PointerEvent, useEffect, useRef } from "react";

/** How long a button has to be held until its group opens, in milliseconds. */
const longPressTime = 500;
/** From this many pixels on a hand doesn't hold still. */
const stillDistance = 10;
/** From this many pixels on it drags. */
const dragDistance = 20;

/** Returns handlers for a button that call back when it is held for a while, or dragged. */
export function useHolding(onHeld: () => void) {
  const press = useRef<{ readonly x: number; readonly y: number }>(undefined);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isHeld = useRef(false);
  useEffect(() => () => clearTimeout(timer.current), []);
  const release = () => {
    clearTimeout(timer.current);
    press.current = undefined;
  };
  const hold = () => {
    release();
    isHeld.current = true;
    onHeld();
  };
  return {
    /** Whether a click only ends the holding. Those by the keyboard never do. */
    endsHolding: ({ detail }: MouseEvent) => detail > 0 && isHeld.current,
    onPointerDown: ({ clientX, clientY, currentTarget, pointerId }: PointerEvent) => {
      currentTarget.setPointerCapture(pointerId);
      isHeld.current = false;
      press.current = { x: clientX, y: clientY };
      timer.current = setTimeout(hold, longPressTime);
    },
    onPointerMove: ({ clientX, clientY }: PointerEvent) => {
      if (!press.current) return;
      const distance = Math.hypot(clientX - press.current.x, clientY - press.current.y);
      if (distance >= stillDistance) clearTimeout(timer.current);
      if (distance >= dragDistance) hold();
    },
    onPointerUp: release,
    onPointerCancel: release,
  };
}
