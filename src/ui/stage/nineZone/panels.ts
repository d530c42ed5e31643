import { produce } from "immer";
import type { SizeProps } from "#ui/kit/foundation/Rectangle.ts";
import { LayoutError } from "./LayoutError.ts";
import { getWidgetLocation, isPanelWidgetLocation, type PanelWidgetLocation } from "./locations.ts";
import type { NineZoneState, PanelSide, PanelSizeSpec, PanelState, WidgetRecord } from "./NineZoneState.ts";
import { addWidgetState } from "./widgetRecords.ts";

/** The size of a panel that opens for the first time, in pixels, when it has no smallest one. */
const defaultPanelSize = 200;

export const isHorizontalPanelSide = (side: PanelSide): boolean => side === "top" || side === "bottom";

/** Returns the id of the widget that forms a section. Saved layouts hold these ids. */
export function getWidgetPanelSectionId(side: PanelSide, sectionIndex: number): string {
  return `${side}${sectionIndex === 0 ? "Start" : "End"}`;
}

export function updatePanelState(state: NineZoneState, side: PanelSide, fields: Partial<PanelState>): NineZoneState {
  return produce(state, ({ panels }) => void Object.assign(panels[side], fields));
}

/** Shows a panel. One without a size gets one. */
export function expandPanel(state: NineZoneState, side: PanelSide): NineZoneState {
  const { size, minSize } = state.panels[side];
  return updatePanelState(state, side, { collapsed: false, size: size || minSize || defaultPanelSize });
}

export function insertPanelWidget(
  state: NineZoneState,
  side: PanelSide,
  id: string,
  tabIds: readonly string[],
  sectionIndex: number,
  widgetArgs?: Partial<WidgetRecord>,
): NineZoneState {
  const { widgets, maxWidgetCount } = state.panels[side];
  if (widgets.length >= maxWidgetCount) throw new LayoutError("Max widget count exceeded", () => ({ maxWidgetCount }));
  return produce(addWidgetState(state, id, tabIds, widgetArgs), ({ panels }) => {
    panels[side].widgets.splice(sectionIndex, 0, id);
  });
}

/** Adds the section `sectionIndex` to a panel that doesn't have it yet. */
export function addPanelWidget(
  state: NineZoneState,
  side: PanelSide,
  id: string,
  tabIds: readonly string[],
  sectionIndex: number,
): NineZoneState {
  const isBeforeOthers = sectionIndex === 0;
  return insertPanelWidget(state, side, id, tabIds, isBeforeOthers ? 0 : state.panels[side].widgets.length);
}

export function removePanelWidget(state: NineZoneState, id: string, location?: PanelWidgetLocation): NineZoneState {
  const found = location ?? getWidgetLocation(state, id);
  if (!isPanelWidgetLocation(found)) throw new LayoutError("Panel widget not found");
  return produce(state, ({ panels, widgets }) => {
    const sections = panels[found.side].widgets;
    sections.splice(found.index, 1);
    delete widgets[id];
    // A panel shows the content of at least one widget.
    const rest = sections.map((sectionId) => widgets[sectionId]);
    if (rest[0] && rest.every((widget) => widget?.minimized)) rest[0].minimized = false;
  });
}

/** Returns the size of a panel in pixels. Where the limits cross, the largest one holds. */
export function getPanelSize(
  preferredSizeSpec: PanelSizeSpec | undefined,
  side: PanelSide,
  minSizeSpec: PanelSizeSpec | undefined,
  maxSizeSpec: PanelSizeSpec | undefined,
  appSize: SizeProps,
): number | undefined {
  if (preferredSizeSpec === undefined) return undefined;
  const toPixels = (spec: PanelSizeSpec) => getPanelPixelSizeFromSpec(side, appSize, spec);
  const preferred = Math.max(toPixels(preferredSizeSpec), toPixels(minSizeSpec ?? 0));
  return maxSizeSpec === undefined ? preferred : Math.min(preferred, toPixels(maxSizeSpec));
}

export function getPanelPixelSizeFromSpec(side: PanelSide, appSize: SizeProps, spec: PanelSizeSpec): number {
  if (typeof spec === "number") return spec;
  return ((isHorizontalPanelSide(side) ? appSize.height : appSize.width) * spec.percentage) / 100;
}
