import { Guid } from "#core/ids/Guid.ts";
import { StagePanelState } from "#ui/stage/frontstage/FrontstageConfig.ts";
import type { FrontstageDef } from "#ui/stage/frontstage/FrontstageDef.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import { createNineZoneState } from "#ui/stage/nineZone/createNineZoneState.ts";
import type { TabArgs } from "#ui/stage/nineZone/LayoutAction.ts";
import { getWidgetPanelSectionId } from "#ui/stage/nineZone/panels.ts";
import { getPanelSide, StagePanelLocation, StagePanelSection } from "#ui/stage/StagePanelLocation.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import type { WidgetDef } from "#ui/stage/widgets/WidgetDef.ts";

export interface LayoutSetUpArgs {
  /** Shows the tool settings in a panel at first, not above the content. */
  readonly toolSettings?: {
    readonly defaultLocation?: { readonly location: StagePanelLocation; readonly section: StagePanelSection };
  };
}

const { Left, Right, Top, Bottom } = StagePanelLocation;
const locations = [Left, Right, Top, Bottom];
const sections = [StagePanelSection.Start, StagePanelSection.End];

/** The layout that others are built on, and that shows while a screen has none. */
export const defaultNineZone = createNineZoneState();

/** Gives a screen its first layout, with all that its definition says. */
export function initializeNineZoneState(frontstageDef: FrontstageDef, args?: LayoutSetUpArgs): void {
  frontstageDef.batch(() => {
    frontstageDef.nineZoneState = defaultNineZone;
    updateSize(frontstageDef);
    addFrontstageWidgetDefs(frontstageDef, args);
    for (const location of locations) initializePanel(frontstageDef, location);
  });
}

/** Gives a layout the size of the area that it is shown in. */
export function updateSize(frontstageDef: FrontstageDef): void {
  const { nineZoneSize } = InternalFrontstageManager;
  if (nineZoneSize) frontstageDef.dispatch({ type: "RESIZE", size: nineZoneSize });
}

/** Adds the widgets that have no tab yet. */
export function addFrontstageWidgetDefs(frontstageDef: FrontstageDef, { toolSettings }: LayoutSetUpArgs = {}): void {
  for (const location of locations)
    for (const section of sections) addPanelSectionWidgetDefs(frontstageDef, location, section);
  const [toolSettingsDef] = determineNewWidgets(frontstageDef, [frontstageDef.toolSettings ?? []].flat());
  if (!toolSettingsDef) return;
  const { id } = toolSettingsDef;
  if (toolSettings?.defaultLocation) {
    const { location, section } = toolSettings.defaultLocation;
    addWidgetDef(frontstageDef, toolSettingsDef, location, section);
    frontstageDef.dispatch({ type: "TOOL_SETTINGS_ADD_WIDGET", id });
  } else frontstageDef.dispatch({ type: "TOOL_SETTINGS_ADD_DOCKED", id, overrides: toTabArgs(toolSettingsDef) });
}

export function addPanelSectionWidgetDefs(
  frontstageDef: FrontstageDef,
  location: StagePanelLocation,
  section: StagePanelSection,
): void {
  const widgetDefs = frontstageDef.getStagePanelDef(location)?.getPanelSectionDef(section).widgetDefs ?? [];
  for (const widgetDef of determineNewWidgets(frontstageDef, widgetDefs))
    addWidgetDef(frontstageDef, widgetDef, location, section);
}

/** Returns the first widget of each id that has no tab yet. */
export function determineNewWidgets(
  { nineZoneState }: FrontstageDef,
  widgetDefs: readonly WidgetDef[],
): readonly WidgetDef[] {
  const known = new Set(Object.keys(nineZoneState?.tabs ?? {}));
  return widgetDefs.filter(({ id }) => {
    const isNew = !known.has(id);
    known.add(id);
    return isNew;
  });
}

export function addWidgetDef(
  frontstageDef: FrontstageDef,
  widgetDef: WidgetDef,
  location: StagePanelLocation,
  section: StagePanelSection,
): void {
  const side = getPanelSide(location);
  const isFloating = widgetDef.isFloatingStateSupported && widgetDef.defaultState === WidgetState.Floating;
  frontstageDef.dispatch({
    type: "WIDGET_DEF_ADD",
    id: widgetDef.id,
    overrides: { ...toTabArgs(widgetDef), userSized: widgetDef.defaultFloatingSize !== undefined },
    location: isFloating ? "floating" : "panel",
    floatingWidget: {
      id: widgetDef.floatingContainerId || Guid.createValue(),
      preferredPosition: widgetDef.defaultFloatingPosition,
    },
    panelSection: { id: getWidgetPanelSectionId(side, section), side, index: section },
  });
  hideWidgetDef(frontstageDef, widgetDef);
}

/** Hides the widgets that begin hidden, in a layout that comes from the last time. */
export function hideWidgetDefs(frontstageDef: FrontstageDef): void {
  for (const id of Object.keys(frontstageDef.nineZoneState?.tabs ?? {})) {
    const widgetDef = frontstageDef.findWidgetDef(id);
    if (widgetDef) hideWidgetDef(frontstageDef, widgetDef);
  }
}

export function hideWidgetDef(frontstageDef: FrontstageDef, { id, defaultState, initialConfig }: WidgetDef): void {
  if (initialConfig.useSavedState) return;
  if (defaultState === WidgetState.Hidden) frontstageDef.dispatch({ type: "WIDGET_TAB_HIDE", id });
  if (defaultState === WidgetState.Unloaded) frontstageDef.dispatch({ type: "WIDGET_TAB_UNLOAD", id });
}

/** Takes out the tabs that have no widget now. They come back to their places with it, such as when their app starts. */
export function removeMissingWidgets(frontstageDef: FrontstageDef): void {
  const { tabs = {}, toolSettings } = frontstageDef.nineZoneState ?? {};
  const ids = Object.keys(tabs).filter((id) => id !== toolSettings?.tabId && !frontstageDef.findWidgetDef(id));
  if (ids.length > 0) frontstageDef.dispatch({ type: "WIDGET_TABS_REMOVE", ids });
}

/** Gives a panel the sizes and the state that its configuration says. */
export function initializePanel(frontstageDef: FrontstageDef, location: StagePanelLocation): void {
  const panelDef = frontstageDef.getStagePanelDef(location);
  if (!panelDef) return;
  const side = getPanelSide(location);
  const {
    size,
    sizeSpec = size,
    minSize,
    minSizeSpec = minSize,
    maxSize,
    maxSizeSpec = maxSize,
  } = panelDef.initialConfig;
  // The limits first: they hold for the size.
  if (minSizeSpec !== undefined) frontstageDef.dispatch({ type: "PANEL_SET_MIN_SIZE", side, minSize: minSizeSpec });
  if (maxSizeSpec !== undefined) frontstageDef.dispatch({ type: "PANEL_SET_MAX_SIZE", side, maxSize: maxSizeSpec });
  if (sizeSpec !== undefined) frontstageDef.dispatch({ type: "PANEL_SET_SIZE", side, size: sizeSpec });
  frontstageDef.dispatch({ type: "PANEL_SET_PINNED", side, pinned: panelDef.defaultPinned });
  frontstageDef.dispatch({ type: "PANEL_SET_RESIZABLE", side, resizable: panelDef.defaultResizable });
  const collapsed = panelDef.defaultState !== StagePanelState.Open;
  frontstageDef.dispatch({ type: "PANEL_SET_COLLAPSED", side, collapsed });
}

/** Returns the fields of a widget's tab. */
export function toTabArgs(widgetDef: WidgetDef): TabArgs {
  const { label } = widgetDef;
  return {
    allowedPanelTargets: widgetDef.allowedPanelTargets?.map(getPanelSide),
    hideWithUiWhenFloating: widgetDef.hideWithUiWhenFloating,
    canFloat: widgetDef.isFloatingStateSupported,
    canPopout: widgetDef.canPopout,
    isFloatingWidgetResizable: widgetDef.isFloatingStateWindowResizable,
    label: typeof label === "function" ? label() : label,
    preferredFloatingWidgetSize: widgetDef.defaultFloatingSize,
    preferredPanelWidgetSize: widgetDef.preferredPanelSize,
    userSized: false,
  };
}
