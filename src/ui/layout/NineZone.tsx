/*
 * Sets up one layout. It makes a content manager and a drag manager that stay the same while the
 * component is mounted, and hands them down in one context with the store, the dispatch function
 * and the nodes to draw. Sizes go the other way: a measuring element dispatches `RESIZE` when its
 * size changes, and `measure` reads the place of the same element on demand.
 */
import { type ReactNode, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { Rectangle, type SizeProps } from "#ui/kit/foundation/Rectangle.ts";
import { useLayoutResizeObserver } from "#ui/kit/foundation/useLayoutResizeObserver.ts";
import { WidgetContentManager } from "./content/WidgetContentManager.ts";
import { WidgetContentRenderers } from "./content/WidgetContentRenderers.tsx";
import { DraggedTabs } from "./drag/DraggedTabs.tsx";
import { DragManager } from "./drag/DragManager.ts";
import { useCursor } from "./drag/useCursor.ts";
import { LayoutContext, type LayoutDispatch, type LayoutNodes, type LayoutStore } from "./LayoutContext.ts";
import { ChildWindowRenderer } from "./windows/ChildWindowRenderer.tsx";
import "./NineZone.css";

export interface NineZoneProps extends LayoutNodes {
  readonly layout: LayoutStore;
  readonly dispatch: LayoutDispatch;
  readonly children?: ReactNode;
}

/** The root of a layout: hands it to everything inside, and keeps its size that of the element around. */
export function NineZone({
  layout,
  dispatch,
  widgetContent,
  toolSettingsContent,
  tabIcon,
  tabBadge,
  widgetActions,
  children,
}: NineZoneProps) {
  const measurer = useRef<HTMLDivElement>(null);
  const [contentManager] = useState(() => new WidgetContentManager());
  const [dragManager] = useState(() => new DragManager());
  // A drag that still runs when the layout goes ends as cancelled. This also gives the pointer
  // back and takes the listeners off the page's root.
  useEffect(() => () => dragManager.cancel(), [dragManager]);
  const measure = useCallback(() => measurer.current?.getBoundingClientRect() ?? new Rectangle(), []);
  // Stays the same object until one of its parts changes. A new one at each draw would draw
  // everything that reads the context again.
  const context = useMemo(
    () => ({
      layout,
      dispatch,
      widgetContent,
      toolSettingsContent,
      tabIcon,
      tabBadge,
      widgetActions,
      measure,
      contentManager,
      dragManager,
    }),
    [
      layout,
      dispatch,
      widgetContent,
      toolSettingsContent,
      tabIcon,
      tabBadge,
      widgetActions,
      measure,
      contentManager,
      dragManager,
    ],
  );
  // Puts the parking element into the document. Contents can then move to and from it with
  // `moveBefore`, which needs both places connected; otherwise frames would load their pages anew.
  // The callback is kept, as React would run a new one at each draw and append the parking again.
  const keepParking = useCallback(
    (element: HTMLElement | null) => element?.append(contentManager.parking),
    [contentManager],
  );
  return (
    <LayoutContext value={context}>
      <Measurer ref={measurer} dispatch={dispatch} />
      {children}
      <WidgetContentRenderers />
      <DraggedTabs />
      <ChildWindowRenderer />
      <Cursor />
      <div ref={keepParking} hidden />
    </LayoutContext>
  );
}

interface MeasurerProps {
  readonly ref: React.RefObject<HTMLDivElement | null>;
  readonly dispatch: LayoutDispatch;
}

/** Covers the area of the layout, and tells the layout its size. */
function Measurer({ ref, dispatch }: MeasurerProps) {
  const last = useRef<SizeProps>(undefined);
  const tell = useCallback(
    (width: number, height: number) => {
      // A layout that isn't shown has no size, and keeps its last one.
      if (width === 0 || height === 0) return;
      // The layout effect and the observer can tell the same size: 800 by 600 told twice
      // dispatches one `RESIZE`.
      if (width === last.current?.width && height === last.current.height) return;
      last.current = { width, height };
      dispatch({ type: "RESIZE", size: { height, width } });
    },
    [dispatch],
  );
  // Before anything is placed by it.
  useLayoutEffect(() => {
    if (ref.current) tell(ref.current.clientWidth, ref.current.clientHeight);
  }, [ref, tell]);
  useLayoutResizeObserver(ref, tell);
  return <div ref={ref} className="nz-measurer" />;
}

/** Draws nothing, and nothing again when the cursor changes. */
function Cursor() {
  useCursor();
  return null;
}
