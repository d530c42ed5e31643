import { Logger } from "#core/logging/Logger.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { EditManipulator } from "#frontend/tools/EditManipulator.ts";
import { InteractiveTool } from "#frontend/tools/input/InteractiveTool.ts";
import type { Tool } from "#frontend/tools/input/Tool.ts";
import type { SizeProps } from "#ui/kit/foundation/Rectangle.ts";
import type { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import type { ContentLayoutDef } from "#ui/stage/content/ContentLayoutDef.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
import { getFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { ToolInformation } from "#ui/stage/toolSettings/ToolInformation.ts";
import { ToolSettingsManager } from "#ui/stage/toolSettings/ToolSettingsManager.ts";
import type { ToolUiProvider } from "#ui/stage/toolSettings/ToolUiProvider.ts";
import { ToolUtilities } from "#ui/stage/toolSettings/ToolUtilities.ts";
import type { WidgetState } from "#ui/stage/WidgetState.ts";
import type { WidgetDef } from "#ui/stage/widgets/WidgetDef.ts";
import { activateFrontstage } from "./activateFrontstage.ts";
import { frontstageEvents, getActiveFrontstageDef } from "./activeFrontstage.ts";
import type { FrontstageConfig, FrontstageProvider } from "./FrontstageConfig.ts";
import { FrontstageDef } from "./FrontstageDef.ts";
import { followViews } from "./followViews.ts";
import type { ModalFrontstageInfo } from "./ModalFrontstageInfo.ts";
import { modalFrontstages } from "./modalFrontstages.ts";

const category = getLoggerCategory("InternalFrontstageManager");
const providers = new Map<string, FrontstageProvider>();
/** Keyed by the model and the screen. */
const definitions = new Map<string, FrontstageDef>();
const toolInformation = new Map<string, ToolInformation>();
/** The topmost one is the last. */
const nestedFrontstages: FrontstageDef[] = [];
/** The screen under all nested ones. */
let primaryFrontstage: FrontstageDef | undefined;
let activeToolId = "";
let stopFollowing: (() => void) | undefined;

/** Knows all screens, shows one of them, and follows the active tool. Apps reach it as `UiFramework.frontstages`. */
export const InternalFrontstageManager = {
  ...frontstageEvents,

  /** The last size of the layout's area, for the next layout. */
  nineZoneSize: undefined as SizeProps | undefined,

  /** Follows the running app, its tools and its views. A second call changes nothing. */
  initialize(): void {
    if (stopFollowing) return;
    const removals = [
      VarnixApp.toolAdmin.activeToolChanged.addListener((tool) => {
        // While people drag a handle, they still see the tool that they took it in.
        if (tool instanceof EditManipulator.HandleTool && !tool.supplyToolSettingsProperties()) return;
        ToolSettingsManager.clearToolSettingsData();
        if (tool instanceof InteractiveTool) ToolSettingsManager.initializeDataForTool(tool);
        InternalFrontstageManager.setActiveTool(tool);
      }),
      ToolSettingsManager.initialize(),
      ToolSettingsManager.onSyncToolSettingsProperties.addListener((args) =>
        InternalFrontstageManager.activeToolSettingsProvider?.syncToolSettingsProperties(args),
      ),
      ToolSettingsManager.onReloadToolSettingsProperties.addListener(() => {
        InternalFrontstageManager.activeToolSettingsProvider?.reloadPropertiesFromTool();
        frontstageEvents.onToolSettingsReloadEvent.emit();
      }),
      followViews(),
      UiItemsManager.onUiProviderRegisteredEvent.addListener(() => getActiveFrontstageDef()?.updateWidgetDefs()),
    ];
    stopFollowing = () => {
      for (const remove of removals) remove();
    };
  },

  /** Forgets all screens, and what `initialize` follows. */
  terminate(): void {
    stopFollowing?.();
    stopFollowing = undefined;
    providers.clear();
    definitions.clear();
    toolInformation.clear();
    nestedFrontstages.length = 0;
    primaryFrontstage = undefined;
    activeToolId = "";
  },

  // The screens there are

  /** Takes the place of a screen with the same id, when that is next built. */
  addFrontstage(frontstage: FrontstageProvider | FrontstageConfig): void {
    const isProvider = "frontstageConfig" in frontstage;
    providers.set(frontstage.id, isProvider ? frontstage : { id: frontstage.id, frontstageConfig: () => frontstage });
  },

  /** Forgets a screen, and leaves it if it is shown. */
  async removeFrontstage(frontstageId: string): Promise<void> {
    providers.delete(frontstageId);
    for (const [key, { id }] of definitions) if (id === frontstageId) definitions.delete(key);
    if (InternalFrontstageManager.activeFrontstageId === frontstageId) await activateFrontstage(undefined);
  },

  hasFrontstage(id: string): boolean {
    return providers.has(id);
  },

  get frontstageIds(): readonly string[] {
    return [...providers.keys()];
  },

  findFrontstageProvider(id?: string): FrontstageProvider | undefined {
    return id === undefined ? undefined : providers.get(id);
  },

  /** The screens that were built and not dropped since. */
  get frontstageDefs(): readonly FrontstageDef[] {
    return [...definitions.values()];
  },

  /** Returns a screen as it is for the open model, which is built at the first call. Without an id, the active one. */
  async getFrontstageDef(id?: string): Promise<FrontstageDef | undefined> {
    if (id === undefined) return getActiveFrontstageDef();
    const key = `${getModelPrefix(getFrameworkState().sessionState.varnixConnection?.varnixId)}${id}`;
    const known = definitions.get(key);
    if (known) return known;
    const provider = providers.get(id);
    if (!provider) return undefined;
    const frontstageDef = new FrontstageDef(provider.frontstageConfig(), provider);
    definitions.set(key, frontstageDef);
    return frontstageDef;
  },

  /** Drops the screens that were built for a model. The active one stays until another is shown. */
  clearFrontstageDefsForVarnixId(varnixId?: string): void {
    if (!varnixId) return;
    for (const key of definitions.keys()) if (key.startsWith(getModelPrefix(varnixId))) definitions.delete(key);
  },

  // The active screen

  get activeFrontstageDef(): FrontstageDef | undefined {
    return getActiveFrontstageDef();
  },

  get activeFrontstageId(): string {
    return getActiveFrontstageDef()?.id ?? "";
  },

  /** Shows a screen. Resolves when it is ready, or another one was asked for. */
  async setActiveFrontstage(frontstageId: string): Promise<void> {
    const frontstageDef = await InternalFrontstageManager.getFrontstageDef(frontstageId);
    if (frontstageDef) return activateFrontstage(frontstageDef);
    Logger.logError(category, `setActiveFrontstage: Could not load a FrontstageDef with id of '${frontstageId}'`);
  },

  /** Like `setActiveFrontstage`. Without a definition no screen is shown. */
  setActiveFrontstageDef(frontstageDef: FrontstageDef | undefined): Promise<void> {
    return activateFrontstage(frontstageDef);
  },

  /** Shows other contents in the active screen. */
  async setActiveLayout(contentLayout: ContentLayoutDef, contentGroup: ContentGroup): Promise<void> {
    const frontstageDef = getActiveFrontstageDef();
    if (!frontstageDef) return;
    frontstageDef.setContentLayoutAndGroup(contentLayout, contentGroup);
    await frontstageDef.waitUntilReady();
    await frontstageDef.setActiveContent();
  },

  findWidget(widgetId: string): WidgetDef | undefined {
    return getActiveFrontstageDef()?.findWidgetDef(widgetId);
  },

  /** Returns whether the active screen has this widget. */
  setWidgetState(widgetId: string, state: WidgetState): boolean {
    const widgetDef = InternalFrontstageManager.findWidget(widgetId);
    if (widgetDef) widgetDef.setWidgetState(state);
    else Logger.logError(category, `setWidgetState: Could not find Widget with id of '${widgetId}'`);
    return widgetDef !== undefined;
  },

  // The active tool

  get activeToolId(): string {
    return activeToolId;
  },

  get activeToolInformation(): ToolInformation | undefined {
    return toolInformation.get(activeToolId);
  },

  get activeToolSettingsProvider(): ToolUiProvider | undefined {
    return InternalFrontstageManager.activeToolInformation?.toolUiProvider;
  },

  setActiveTool(tool: Tool): void {
    InternalFrontstageManager.setActiveToolId(tool.toolId);
    const toolClass = VarnixApp.tools.find(tool.toolId);
    const iconElement = toolClass && ToolUtilities.getIcon(toolClass);
    frontstageEvents.onToolIconChangedEvent.emit({ iconSpec: tool.iconSpec, iconElement });
  },

  setActiveToolId(toolId: string): void {
    if (!toolInformation.has(toolId)) toolInformation.set(toolId, new ToolInformation(toolId));
    activeToolId = toolId;
    frontstageEvents.onToolActivatedEvent.emit({ toolId });
  },

  // What covers the active screen

  get activeModalFrontstage(): ModalFrontstageInfo | undefined {
    return modalFrontstages.activeModalFrontstage;
  },

  get modalFrontstageCount(): number {
    return modalFrontstages.modalFrontstageCount;
  },

  openModalFrontstage: modalFrontstages.openModalFrontstage,
  closeModalFrontstage: modalFrontstages.closeModalFrontstage,
  popModalFrontstage: modalFrontstages.popModalFrontstage,

  get activeNestedFrontstage(): FrontstageDef | undefined {
    return nestedFrontstages.at(-1);
  },

  get nestedFrontstageCount(): number {
    return nestedFrontstages.length;
  },

  /** Shows a screen from which people come back to this one. */
  async openNestedFrontstage(frontstageDef: FrontstageDef): Promise<void> {
    const active = getActiveFrontstageDef();
    // People may have left nested screens for another one in the meantime.
    if (active !== nestedFrontstages.at(-1)) {
      nestedFrontstages.length = 0;
      primaryFrontstage = active;
    }
    nestedFrontstages.push(frontstageDef);
    await activateFrontstage(frontstageDef);
  },

  /** Goes back to the screen before the nested one. */
  async closeNestedFrontstage(): Promise<void> {
    if (!nestedFrontstages.pop()) return;
    const below = nestedFrontstages.at(-1) ?? primaryFrontstage;
    if (nestedFrontstages.length === 0) primaryFrontstage = undefined;
    await activateFrontstage(below);
  },
};

function getModelPrefix(varnixId = ""): string {
  return `[${varnixId}]`;
}
