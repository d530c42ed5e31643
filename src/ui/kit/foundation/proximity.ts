import { createContext, type RefObject, useContext, useEffect, useRef, useState } from "react";
import { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";
import { Point, Rectangle } from "./Rectangle.ts";

/** How near the pointer has to be, in pixels. */
export const PROXIMITY_THRESHOLD_DEFAULT = 100;

/** The elements that the pointer comes near to together. */
export type WidgetElementSet = ReadonlySet<RefObject<Element | null>>;

/** Returns how near something is: 1 at the pointer, 0 from the threshold on. With `snap` there is nothing between. */
export function calculateProximityScale(
  distance: number,
  snap: boolean,
  threshold = PROXIMITY_THRESHOLD_DEFAULT,
): number {
  if (snap) return distance < threshold ? 1 : 0;
  return Math.max(0, 1 - distance / threshold);
}

/** Follows how near the pointer is to the nearest of some elements. */
export function useProximityToMouse(
  elementSet: WidgetElementSet,
  snap = false,
  threshold = PROXIMITY_THRESHOLD_DEFAULT,
): number {
  const { document } = useOwnWindow();
  const [scale, setScale] = useState(1);
  useEffect(() => {
    const follow = ({ pageX, pageY }: PointerEvent) => {
      let distance = Number.MAX_SAFE_INTEGER;
      const pointer = new Point(pageX, pageY);
      for (const { current } of elementSet) {
        if (!current) continue;
        const bounds = Rectangle.create(current.getBoundingClientRect());
        distance = Math.min(distance, bounds.getShortestDistanceToPoint(pointer));
      }
      setScale(calculateProximityScale(distance, snap, threshold));
    };
    document.addEventListener("pointermove", follow);
    return () => document.removeEventListener("pointermove", follow);
  }, [elementSet, snap, threshold, document]);
  return scale;
}

/** Follows whether the pointer is over an element. */
export function useTargeted(element: RefObject<Element | null>): boolean {
  const { document } = useOwnWindow();
  const [isTargeted, setTargeted] = useState(false);
  useEffect(() => {
    const follow = ({ target }: PointerEvent) => setTargeted(element.current?.contains(target as Node | null) === true);
    document.addEventListener("pointermove", follow);
    return () => document.removeEventListener("pointermove", follow);
  }, [element, document]);
  return isTargeted;
}

export interface WidgetOpacityContextProps {
  readonly addRef: (ref: RefObject<Element | null>) => void;
  readonly removeRef: (ref: RefObject<Element | null>) => void;
  readonly proximityScale: number;
}

/** Collects the elements of a group of toolbars, and tells them how near the pointer is. */
export const WidgetOpacityContext = createContext<WidgetOpacityContextProps>({
  addRef: () => {},
  removeRef: () => {},
  proximityScale: 1,
});

/** Returns a reference for an element that takes part, and how near the pointer is to the group. */
export function useWidgetOpacityContext<T extends Element>(): {
  readonly ref: RefObject<T | null>;
  readonly proximityScale: number;
} {
  const { addRef, removeRef, proximityScale } = useContext(WidgetOpacityContext);
  const ref = useRef<T>(null);
  useEffect(() => {
    addRef(ref);
    return () => removeRef(ref);
  }, [addRef, removeRef]);
  return { ref, proximityScale };
}
