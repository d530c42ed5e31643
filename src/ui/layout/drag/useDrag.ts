import {
  type PointerEvent,
  type RefCallback,
  useCallback,
  useLayoutEffect,
  useMemo,
  useSyncExternalStore,
} from "react";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { Point } from "#ui/kit/foundation/Rectangle.ts";
import { useLayoutContext } from "#ui/layout/LayoutContext.ts";
import type { DropTarget } from "#ui/stage/nineZone/LayoutAction.ts";
import type { DragInfo, DragItem, DragResult } from "./DragManager.ts";

/** How far the pointer goes before it drags, in pixels. */
const dragThreshold = 4;

export interface DragCallbacks {
  readonly onDragStart?: () => void;
  readonly onDrag?: (info: DragInfo) => void;
  readonly onDragEnd?: (info: DragInfo, result: DragResult) => void;
}

/** Calls back while an item is dragged, by whichever element. */
export function useDragItem(item: DragItem, callbacks: DragCallbacks): void {
  const { dragManager } = useLayoutContext();
  const latest = useLatestRef({ item, callbacks });
  useLayoutEffect(() => {
    const isOwn = (dragged: DragItem) => isSameDragItem(latest.current.item, dragged);
    const removers = [
      dragManager.onDragStart.addListener((dragged) => isOwn(dragged) && latest.current.callbacks.onDragStart?.()),
      dragManager.onDrag.addListener((dragged, info) => isOwn(dragged) && latest.current.callbacks.onDrag?.(info)),
      dragManager.onDragEnd.addListener(
        (dragged, info, result) => isOwn(dragged) && latest.current.callbacks.onDragEnd?.(info, result),
      ),
    ];
    return () => {
      for (const remove of removers) remove();
    };
  }, [dragManager, latest]);
}

/**
 * Returns the handler by which an element starts to drag, once the pointer has moved a little with its button down.
 * `onStart` is called just before, with where the button went down.
 */
export function useDragHandle(
  item: DragItem,
  onStart?: (point: Point) => void,
): (event: PointerEvent<HTMLElement>) => void {
  const { dragManager } = useLayoutContext();
  const latest = useLatestRef({ item, onStart });
  return useCallback(
    ({ nativeEvent: press, currentTarget, button, clientX, clientY }) => {
      if (button !== 0) return;
      const start = new Point(clientX, clientY);
      const listeners = new AbortController();
      const { signal } = listeners;
      const view = currentTarget.ownerDocument.defaultView;
      view?.addEventListener("pointerup", () => listeners.abort(), { signal, capture: true });
      view?.addEventListener("pointercancel", () => listeners.abort(), { signal, capture: true });
      view?.addEventListener(
        "pointermove",
        (move) => {
          if (move.pointerId !== press.pointerId || start.getDistanceTo(Point.create(move)) < dragThreshold) return;
          listeners.abort();
          latest.current.onStart?.(start);
          dragManager.handleDragStart(latest.current.item, start, move);
          dragManager.handleDrag(move.clientX, move.clientY);
        },
        { signal, capture: true },
      );
    },
    [dragManager, latest],
  );
}

/** Returns the item that is dragged now, if any. */
export function useDraggedItem(): DragItem | undefined {
  const { dragManager } = useLayoutContext();
  const subscribe = useCallback(
    (onChange: () => void) => dragManager.onDragUpdate.addListener(onChange),
    [dragManager],
  );
  return useSyncExternalStore(subscribe, () => dragManager.draggedItem?.item);
}

/** Makes an element a drop target. Returns its reference, and whether the pointer is over it. */
export function useTarget(target: DropTarget): readonly [ref: RefCallback<HTMLElement>, isTargeted: boolean] {
  const { dragManager } = useLayoutContext();
  const key = JSON.stringify(target);
  // biome-ignore lint/correctness/useExhaustiveDependencies: equal targets are one
  const stable = useMemo(() => target, [key]);
  const ref = useCallback<RefCallback<HTMLElement>>(
    (element) => (element ? dragManager.addTarget(element, stable) : undefined),
    [dragManager, stable],
  );
  const subscribe = useCallback(
    (onChange: () => void) => dragManager.onDragUpdate.addListener(onChange),
    [dragManager],
  );
  return [ref, useSyncExternalStore(subscribe, () => dragManager.isTargeted(stable))];
}

function isSameDragItem(a: DragItem, b: DragItem): boolean {
  if (a.type !== b.type || a.id !== b.id) return false;
  return a.type !== "resizeHandle" || b.type !== "resizeHandle" || a.widgetId === b.widgetId;
}
