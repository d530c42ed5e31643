import type { Placement } from "@floating-ui/react";
import { createElement, type ReactNode, type RefObject } from "react";
import type { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ViewClipDecoration } from "#frontend/clip/ViewClipDecoration.ts";
import type { UiLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { BackstageManager } from "#ui/bars/backstage/BackstageManager.ts";
import { initializeBars } from "#ui/bars/initializeBars.ts";
import { getTrivecSnapMode, setTrivecSnapMode } from "#ui/bars/tools/snapModes.ts";
import { CursorPopupManager } from "#ui/dialogs/cursor/CursorPopupManager.ts";
import { mapToPlacement } from "#ui/dialogs/cursor/popupPlaces.ts";
import { contentDialogs, modalDialogs, modelessDialogs } from "#ui/dialogs/DialogManager.ts";
import { UiDataProvidedDialog, type UiDataProvidedDialogProps } from "#ui/dialogs/form/UiDataProvidedDialog.tsx";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { SettingsManager } from "#ui/kit/foundation/SettingsManager.ts";
import type { UiStateStorage } from "#ui/kit/foundation/UiStateStorage.ts";
import { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { registerLayoutTools } from "#ui/layout/frontstage/layoutTools.ts";
import { childWindows } from "#ui/layout/windows/ChildWindowManager.ts";
import type { KeyinEntry } from "#ui/popups/keyins.ts";
import { PopupManager } from "#ui/popups/PopupManager.tsx";
import { TrivecWidgetControl } from "#ui/popups/trivec/TrivecWidget.tsx";
import { InternalContentViewManager } from "#ui/stage/content/InternalContentViewManager.ts";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import { setStageWindows } from "#ui/stage/frontstage/stageWindows.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import type { ToolbarItem } from "#ui/stage/items/ToolbarItem.ts";
import { KeyboardShortcutManager } from "#ui/stage/shortcuts/KeyboardShortcutManager.ts";
import { activeModel } from "#ui/stage/state/activeModel.ts";
import type { CursorMenuPayload, FrameworkState } from "#ui/stage/state/FrameworkState.ts";
import { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
import {
  dispatchFrameworkAction,
  getFrameworkState,
  getStateContainer,
  type StateContainer,
  setStateContainer,
  updateFrameworkState,
} from "#ui/stage/state/frameworkStore.ts";
import { getUiStateStorage, setUiStateStorage } from "#ui/stage/state/uiStateStorage.ts";
import { SyncUiEventDispatcher } from "#ui/stage/sync/SyncUiEventDispatcher.ts";
import { SyncUiEventId } from "#ui/stage/sync/SyncUiEventId.ts";
import { ToolSettingsManager } from "#ui/stage/toolSettings/ToolSettingsManager.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { InternalConfigurableUiManager } from "#ui/stage/widgets/InternalConfigurableUiManager.ts";
import { createClipSideMenu } from "./clips/createClipSideMenu.tsx";
import { showCutsOfViews } from "./clips/showCutsOfViews.ts";
import { getEmphasizeHandler, setEmphasizeHandler } from "./emphasize/emphasizeHandler.ts";
import type { HideIsolateEmphasizeActionHandler } from "./emphasize/HideIsolateEmphasizeActionHandler.ts";
import { followVisibilitySettings, visibilitySettings } from "./settings/visibilitySettings.ts";
import type { UserSettingsProvider } from "./UserSettingsProvider.ts";
import { registerViewControls } from "./views/registerViewControls.ts";

export interface UiFrameworkOptions {
  /** Where the application keeps its state, if that has the framework's part. The framework has a store of its own. */
  readonly stateContainer?: StateContainer;
  /** The name of the framework's part in it; "frameworkState" unless given. */
  readonly frameworkStateKey?: string;
  /** Where layouts and settings are kept; in the page's local storage unless given. */
  readonly uiStateStorage?: UiStateStorage;
}

export interface ShowComponentOptions {
  /** In pixels from the top left of the anchor, or of the whole user interface. */
  readonly location?: XAndY;
  readonly offset?: XAndY;
  readonly placement?: Placement;
  readonly anchorRef?: RefObject<HTMLElement | null>;
  /** Hides the component unless given. */
  readonly onCancel?: () => void;
  readonly id?: string;
}

const origin: XAndY = { x: 0, y: 0 };
const defaultComponentId = "uifw:component";
const settingsProviders = new Map<string, UserSettingsProvider>([[visibilitySettings.providerId, visibilitySettings]]);
let stopFollowingSettings = () => {};
const defaultStateKey = "frameworkState";
/** The pointer is then just inside the menu. */
const contextMenuOffset = -8;
let initialized = false;
let terminateBars = () => {};
let removals: readonly (() => void)[] = [];
registerViewControls();
let frameworkStateKey = defaultStateKey;

/**
 * All that applications and apps do with the user interface, in one place.
 *
 *     await UiFramework.initialize();
 *     UiFramework.frontstages.addFrontstage(reviewScreen);
 *     await UiFramework.frontstages.setActiveFrontstage(reviewScreen.id);
 */
export const UiFramework = {
  localizationNamespace: frameworkTexts.namespace,
  translate: frameworkTexts.translate,
  loggerCategory: getLoggerCategory,
  CONTEXT_MENU_OFFSET: contextMenuOffset,

  frontstages: InternalFrontstageManager,
  /** The contents of the active screen. `dialogs` holds views that float over it, and go with it. */
  content: { ...InternalContentViewManager, dialogs: contentDialogs },
  controls: InternalConfigurableUiManager,
  toolSettings: ToolSettingsManager,
  visibility: UiShowHideManager,
  keyboardShortcuts: KeyboardShortcutManager,
  dialogs: { modal: modalDialogs, modeless: modelessDialogs },
  childWindows,
  backstage: BackstageManager,

  get onUiVisibilityChanged(): QoUiEvent {
    return UiShowHideManager.onUiVisibilityChanged;
  },

  // Its life

  get initialized(): boolean {
    return initialized;
  },

  /** Begins to follow the running app. Its texts are English until this is done. */
  async initialize(options: UiFrameworkOptions = {}): Promise<void> {
    if (initialized) return;
    initialized = true;
    frameworkStateKey = options.frameworkStateKey ?? defaultStateKey;
    if (options.stateContainer) setStateContainer(options.stateContainer, frameworkStateKey);
    if (options.uiStateStorage) setUiStateStorage(options.uiStateStorage);
    VarnixApp.toolAdmin.toolSyncUiEventDispatcher = (eventId, isImmediate = false) => {
      if (isImmediate) SyncUiEventDispatcher.dispatchSyncUiEventNow(eventId);
      else SyncUiEventDispatcher.dispatchSyncUiEvent(eventId);
    };
    setStageWindows(childWindows);
    InternalFrontstageManager.initialize();
    registerLayoutTools();
    terminateBars = initializeBars();
    removals = [
      InternalFrontstageManager.onCloseFloatingContentsEvent.addListener(contentDialogs.closeAll),
      showCutsOfViews(),
      ViewClipDecoration.onSideMenuWanted.addListener((decoration, side, position) => {
        UiFramework.openContextMenu(createClipSideMenu(decoration, side), position, decoration.clipView.canvas);
      }),
    ];
    InternalConfigurableUiManager.register(TrivecWidgetControl.id, TrivecWidgetControl);
    stopFollowingSettings = followVisibilitySettings();
    await Promise.all([
      frameworkTexts.initialize(VarnixApp.localization),
      UiFramework.initializeStateFromUserSettingsProviders(),
    ]);
  },

  /** Closes all that is open, and forgets the application. */
  terminate(): void {
    for (const dialogs of [modalDialogs, modelessDialogs, contentDialogs]) dialogs.closeAll();
    PopupManager.popups = [];
    CursorPopupManager.clearPopups();
    BackstageManager.close();
    KeyboardShortcutManager.shortcutContainer.emptyData();
    SyncUiEventDispatcher.clearConnectionEvents();
    setStateContainer(undefined);
    frameworkStateKey = defaultStateKey;
    setUiStateStorage(undefined);
    stopFollowingSettings();
    frameworkTexts.terminate();
    terminateBars();
    for (const remove of removals) remove();
    InternalFrontstageManager.terminate();
    childWindows.closeAll();
    setStageWindows(undefined);
    UiShowHideManager.terminate();
    setEmphasizeHandler(undefined);
    for (const { id } of [...UiFramework.settingsManager.providers])
      UiFramework.settingsManager.removeSettingsProvider(id);
    initialized = false;
  },

  // The shared state

  /** The container of the application, if it keeps the framework's state. */
  get stateContainer(): StateContainer | undefined {
    return getStateContainer();
  },

  get frameworkStateKey(): string {
    return frameworkStateKey;
  },

  get frameworkState(): FrameworkState {
    return getFrameworkState();
  },

  /** Changes the shared state, and tells of it by a sync UI event with the action's type as its id. */
  dispatchActionToStore(type: string, payload: unknown, immediateSync = false): void {
    dispatchFrameworkAction({ type, payload }, immediateSync);
  },

  onVarnixConnectionChanged: activeModel.onVarnixConnectionChanged,
  getVarnixConnection: activeModel.getVarnixConnection,
  setVarnixConnection: activeModel.setVarnixConnection,
  getActiveVarnixId: activeModel.getActiveVarnixId,
  setActiveVarnixId: activeModel.setActiveVarnixId,

  getNumItemsSelected(): number {
    return getFrameworkState().sessionState.numItemsSelected;
  },

  setNumItemsSelected(count: number): void {
    updateFrameworkState(SessionStateActionId.SetNumItemsSelected, count);
  },

  getDefaultViewState(): ViewState | undefined {
    return getFrameworkState().sessionState.defaultViewState;
  },

  /** Sets what views show that aren't given a view of their own. */
  setDefaultViewState(viewState: ViewState | undefined, immediateSync = false): void {
    updateFrameworkState(SessionStateActionId.SetDefaultViewState, viewState, immediateSync);
  },

  getActiveSelectionScope(): string | undefined {
    return getFrameworkState().sessionState.activeSelectionScope;
  },

  /** Chooses one of the available scopes. An unknown id changes nothing. */
  setActiveSelectionScope(selectionScopeId: string): void {
    const { availableSelectionScopes } = getFrameworkState().sessionState;
    if (availableSelectionScopes.some(({ id }) => id === selectionScopeId))
      updateFrameworkState(SessionStateActionId.SetSelectionScope, selectionScopeId);
  },

  /** Hides, isolates and emphasizes what is selected. */
  get hideIsolateEmphasizeActionHandler(): HideIsolateEmphasizeActionHandler {
    return getEmphasizeHandler();
  },

  /** Replaces how that is done. */
  setHideIsolateEmphasizeActionHandler: setEmphasizeHandler,

  // Menus and dialogs

  getCursorMenuData(): CursorMenuPayload | undefined {
    return getFrameworkState().sessionState.cursorMenuPayload;
  },

  openCursorMenu(menuData: CursorMenuPayload): void {
    updateFrameworkState(SessionStateActionId.UpdateCursorMenu, menuData);
  },

  closeCursorMenu(): void {
    updateFrameworkState(SessionStateActionId.UpdateCursorMenu, undefined);
  },

  get isContextMenuOpen(): boolean {
    return UiFramework.getCursorMenuData() !== undefined;
  },

  /** Opens a menu at a place of the window, or of the anchor, which may be in the window of a panel. */
  openContextMenu(items: CursorMenuPayload["items"], location: XAndY, anchorElement?: HTMLElement): true {
    const { left, top } = anchorElement?.getBoundingClientRect() ?? { left: 0, top: 0 };
    const childWindowId = anchorElement && childWindows.findId(getWindow(anchorElement));
    const position = { x: left + location.x + contextMenuOffset, y: top + location.y + contextMenuOffset };
    UiFramework.openCursorMenu({ position, items, childWindowId });
    return true;
  },

  // What opens at a place, from the top left of the anchor or of the whole user interface

  showToolbar(
    toolbarProps: { readonly items: readonly ToolbarItem[] },
    location: XAndY,
    offset: XAndY,
    onItemExecuted: (item: ToolbarItem) => void,
    onCancel: () => void,
    placement: Placement = "top-end",
    anchor?: HTMLElement,
  ): true {
    const options = { anchor, location, offset, onItemExecuted, onCancel, placement };
    return PopupManager.displayToolbar(toolbarProps.items, options);
  },

  /** Closes the toolbar that `showToolbar` has opened. Returns whether there was one. */
  hideToolbar: (): boolean => PopupManager.hideToolbar(),

  /** Shows an element until people press somewhere else. Components with other ids stay open beside it. */
  showComponent(component: ReactNode, options: ShowComponentOptions = {}): true {
    const { location = origin, offset = origin, placement = "top-end", anchorRef, id = defaultComponentId } = options;
    const onCancel = options.onCancel ?? (() => UiFramework.hideComponent(id));
    const anchor = anchorRef?.current ?? undefined;
    return PopupManager.showComponent(component, { anchor, location, offset, placement, onCancel, id });
  },

  /** Returns whether there was such a component. */
  hideComponent(id = defaultComponentId): boolean {
    return PopupManager.removePopup(id);
  },

  /** Shows settings as those of a tool. */
  openToolSettingsPopup(
    dataProvider: UiLayoutDataProvider,
    location: XAndY,
    offset: XAndY,
    onCancel: () => void,
    placement: Placement = "top-end",
    anchor: HTMLElement = InternalConfigurableUiManager.getWrapperElement(),
  ): true {
    const positions = Object.values(RelativePosition);
    const position = positions.find((known) => mapToPlacement(known) === placement) ?? RelativePosition.Right;
    return PopupManager.openToolSettings(dataProvider, anchor, location, offset, onCancel, position);
  },

  /** Closes the settings that `openToolSettingsPopup` has opened. Returns whether there were any. */
  closeToolSettingsPopup: (): boolean => PopupManager.hideToolSettings(),

  showKeyinPalette(keyins: readonly KeyinEntry[], htmlElement?: HTMLElement): true {
    return PopupManager.showKeyinPalette(keyins, htmlElement);
  },

  getTrivecSnapMode,
  setTrivecSnapMode,

  /** Opens a dialog with the settings and buttons of a provider. */
  openDialog(
    uiDataProvider: UiDataProvidedDialogProps["uiDataProvider"],
    title: string,
    isModal: boolean,
    id: string,
    optionalProps?: Partial<UiDataProvidedDialogProps>,
  ): true {
    const dialog = createElement(UiDataProvidedDialog, { ...optionalProps, uiDataProvider, title, isModal, id });
    (isModal ? modalDialogs : modelessDialogs).open(dialog, id);
    return true;
  },

  /** Closes the dialog with this id. Returns whether there was one. */
  closeDialog(dialogId: string): boolean {
    return modelessDialogs.close(dialogId) || modalDialogs.closeById(dialogId);
  },

  // Settings

  /** Collects the tabs of the settings. */
  settingsManager: new SettingsManager(),
  getUiStateStorage,

  /** Replaces where layouts and settings are kept, and has them read from there. */
  async setUiStateStorage(storage: UiStateStorage, immediateSync = false): Promise<void> {
    setUiStateStorage(storage);
    await UiFramework.initializeStateFromUserSettingsProviders(immediateSync);
  },

  /** Returns what removes it again. */
  registerUserSettingsProvider(provider: UserSettingsProvider): () => void {
    settingsProviders.set(provider.providerId, provider);
    return () => settingsProviders.delete(provider.providerId);
  },

  /** Loads the settings of all providers, one after the other. The first that fails ends it. */
  async initializeStateFromUserSettingsProviders(immediateSync = false): Promise<void> {
    for (const provider of settingsProviders.values()) await provider.loadUserSettings(getUiStateStorage());
    if (immediateSync) SyncUiEventDispatcher.dispatchSyncUiEventNow(SyncUiEventId.UiStateStorageChanged);
    else SyncUiEventDispatcher.dispatchSyncUiEvent(SyncUiEventId.UiStateStorageChanged);
  },
};
