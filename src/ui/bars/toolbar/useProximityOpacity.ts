import { type RefObject, useEffect } from "react";
import { calculateProximityScale } from "#ui/kit/foundation/proximity.ts";
import { Point, Rectangle } from "#ui/kit/foundation/Rectangle.ts";
import { useProximityOpacitySetting, useSnapWidgetOpacitySetting } from "./useUiVisibility.ts";

/** Fades the toolbars in an area while the pointer is away from them, if people want that. Nothing is drawn again for it. */
export function useProximityOpacity(area: RefObject<HTMLElement | null>): void {
  const isWanted = useProximityOpacitySetting();
  const isSnapping = useSnapWidgetOpacitySetting();
  useEffect(() => {
    const element = area.current;
    if (!element || !(isWanted || isSnapping)) return;
    const { ownerDocument, style } = element;
    const follow = ({ clientX, clientY, pointerType }: PointerEvent) => {
      // A finger is nowhere until it touches.
      if (pointerType === "touch") return;
      const pointer = new Point(clientX, clientY);
      let distance = Number.POSITIVE_INFINITY;
      for (const toolbar of element.getElementsByClassName("uifw-toolbar")) {
        const bounds = Rectangle.create(toolbar.getBoundingClientRect());
        distance = Math.min(distance, bounds.getShortestDistanceToPoint(pointer));
      }
      style.setProperty("--uifw-proximity", String(calculateProximityScale(distance, isSnapping)));
    };
    ownerDocument.addEventListener("pointermove", follow, { passive: true });
    return () => {
      ownerDocument.removeEventListener("pointermove", follow);
      style.removeProperty("--uifw-proximity");
    };
  }, [area, isWanted, isSnapping]);
}
