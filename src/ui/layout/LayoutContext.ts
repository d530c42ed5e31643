import { createContext, type ReactNode, useContext } from "react";
import { useStore } from "zustand";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { RectangleProps } from "#ui/kit/foundation/Rectangle.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { createNineZoneState } from "#ui/stage/nineZone/createNineZoneState.ts";
import type { LayoutAction } from "#ui/stage/nineZone/LayoutAction.ts";
import type { NineZoneState, PanelSide, TabState, WidgetRecord } from "#ui/stage/nineZone/NineZoneState.ts";
import { TabIdContext } from "#ui/stage/widgets/TabIdContext.ts";
import type { WidgetContentManager } from "./content/WidgetContentManager.ts";
import type { DragManager } from "./drag/DragManager.ts";

/** The layout of a screen, as what is drawn follows it. */
export type LayoutStore = StoreApi<NineZoneState>;
export type LayoutDispatch = (action: LayoutAction) => void;

export function createLayoutStore(state: NineZoneState = createNineZoneState()): LayoutStore {
  return createStore(() => state);
}

/** What the screen hands to the parts of its layout. */
export interface LayoutNodes {
  /** Drawn for each tab, to be its content. `useTabId` tells which tab it is. */
  readonly widgetContent: ReactNode;
  readonly toolSettingsContent?: ReactNode;
  /** Drawn for each tab where it has an icon or a badge. */
  readonly tabIcon?: ReactNode;
  readonly tabBadge?: ReactNode;
  /** Drawn beside the tabs of each widget instead of the standard actions. */
  readonly widgetActions?: ReactNode;
}

export interface LayoutContextValue extends LayoutNodes {
  readonly layout: LayoutStore;
  readonly dispatch: LayoutDispatch;
  /** Returns where the area of the layout is in its window. */
  readonly measure: () => RectangleProps;
  readonly contentManager: WidgetContentManager;
  readonly dragManager: DragManager;
}

export const LayoutContext = createContext<LayoutContextValue | undefined>(undefined);
LayoutContext.displayName = "NineZone";

export const useLayoutContext = (): LayoutContextValue => useSafeContext(LayoutContext);
export const useLayoutDispatch = (): LayoutDispatch => useLayoutContext().dispatch;

/**
 * Returns a part of the layout, and draws the component again when that part changes. Select existing records or plain
 * values: a new object each time never rests.
 */
export function useLayout<T>(selector: (state: NineZoneState) => T): T {
  return useStore(useLayoutContext().layout, selector);
}

export const PanelSideContext = createContext<PanelSide | undefined>(undefined);
export const WidgetIdContext = createContext<string | undefined>(undefined);
WidgetIdContext.displayName = "a widget";

export const usePanelSide = (): PanelSide | undefined => useContext(PanelSideContext);

/** Returns the id of the widget that a component stands in. */
export const useWidgetId = (): string => useSafeContext(WidgetIdContext);
export const useTabId = (): string => useSafeContext(TabIdContext);

/** Returns a widget; `undefined` once it is gone, until it is drawn no more. */
export function useWidgetRecord(): WidgetRecord | undefined {
  const id = useWidgetId();
  return useLayout(({ widgets }) => widgets[id]);
}

export function useTabRecord(): TabState | undefined {
  const id = useTabId();
  return useLayout(({ tabs }) => tabs[id]);
}
