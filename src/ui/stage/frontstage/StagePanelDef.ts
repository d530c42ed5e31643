import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
import type { PanelSizeSpec } from "#ui/stage/nineZone/NineZoneState.ts";
import { type StagePanelLocation, StagePanelSection } from "#ui/stage/StagePanelLocation.ts";
import type { WidgetConfig } from "#ui/stage/WidgetConfig.ts";
import { WidgetDef } from "#ui/stage/widgets/WidgetDef.ts";
import { type StagePanelConfig, StagePanelState } from "./FrontstageConfig.ts";

const { Start, End } = StagePanelSection;

/** One of the two sections of a panel, with the widgets that begin there. */
export interface PanelSectionDef {
  readonly widgetDefs: readonly WidgetDef[];
}

/** A panel of a screen. */
export class StagePanelDef {
  readonly location: StagePanelLocation;
  readonly initialConfig: StagePanelConfig;
  /** In pixels. */
  size: number | undefined;
  sizeSpec: PanelSizeSpec | undefined;
  panelState: StagePanelState;
  pinned: boolean;
  private readonly own: Readonly<Record<StagePanelSection, readonly WidgetDef[]>>;
  private added: Readonly<Record<StagePanelSection, readonly WidgetDef[]>> = { 0: [], 1: [] };

  constructor(location: StagePanelLocation, config: StagePanelConfig) {
    this.location = location;
    this.initialConfig = config;
    this.panelState = this.defaultState;
    this.pinned = this.defaultPinned;
    this.restoreDefaults();
    const createDefs = (widgets: readonly WidgetConfig[] = []) => widgets.map((widget) => new WidgetDef(widget));
    this.own = { 0: createDefs(config.sections?.start), 1: createDefs(config.sections?.end) };
  }

  get defaultState(): StagePanelState {
    return this.initialConfig.defaultState ?? StagePanelState.Open;
  }

  get defaultPinned(): boolean {
    return this.initialConfig.pinned ?? true;
  }

  get defaultResizable(): boolean {
    return this.initialConfig.resizable ?? true;
  }

  /** The widgets of both sections. */
  get widgetDefs(): readonly WidgetDef[] {
    return [...this.getPanelSectionDef(Start).widgetDefs, ...this.getPanelSectionDef(End).widgetDefs];
  }

  /** The widgets that the screen itself lists. */
  get ownWidgetDefs(): readonly WidgetDef[] {
    return [...this.own[Start], ...this.own[End]];
  }

  getPanelSectionDef(section: StagePanelSection): PanelSectionDef {
    return { widgetDefs: [...this.own[section], ...this.added[section]] };
  }

  /** Goes back to the size and state that the screen gives the panel. */
  restoreDefaults(): void {
    this.size = this.initialConfig.size;
    this.sizeSpec = this.initialConfig.sizeSpec;
    this.panelState = this.defaultState;
    this.pinned = this.defaultPinned;
  }

  /**
   * Asks the items providers for the widgets that begin here, and keeps those it has.
   * `allStageWidgetDefs` collects the widgets of all panels of the screen: an id that is in it already isn't taken again.
   */
  updateDynamicWidgetDefs(
    stageId: string,
    stageUsage: string,
    location: StagePanelLocation,
    section: StagePanelSection | undefined,
    allStageWidgetDefs: WidgetDef[],
  ): void {
    const update = (current: StagePanelSection): readonly WidgetDef[] => {
      if (section !== undefined && section !== current) return this.added[current];
      const known = new Map(this.added[current].map((widgetDef) => [widgetDef.id, widgetDef]));
      const widgetDefs: WidgetDef[] = [];
      for (const config of UiItemsManager.getWidgets(stageId, stageUsage, location, current)) {
        if (allStageWidgetDefs.some(({ id }) => id === config.id)) continue;
        const before = known.get(config.id);
        const isKnown = before?.initialConfig.providerId === config.providerId;
        const widgetDef = before && isKnown ? before : new WidgetDef(config);
        widgetDefs.push(widgetDef);
        allStageWidgetDefs.push(widgetDef);
      }
      return widgetDefs;
    };
    this.added = { 0: update(Start), 1: update(End) };
  }
}
