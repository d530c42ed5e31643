import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { SyncUiEventId } from "#ui/stage/sync/SyncUiEventId.ts";
import { uiEventDispatcher } from "#ui/stage/sync/UiEventDispatcher.ts";

interface VisibilitySettings {
  /** Whether panels that aren't pinned fold when people work in the content. */
  autoCollapseUnpinnedPanels: boolean;
  /** Whether toolbars and panels hide while the pointer rests over the content. */
  autoHideUi: boolean;
  /** How long it rests until then, in milliseconds. */
  inactivityTime: number;
  /** Whether toolbars are either opaque or faint, with nothing in between. */
  snapWidgetOpacity: boolean;
  /** Whether toolbars fade with the distance of the pointer. */
  useProximityOpacity: boolean;
}

const defaultSettings: Readonly<VisibilitySettings> = {
  autoCollapseUnpinnedPanels: true,
  autoHideUi: false,
  inactivityTime: 3500,
  snapWidgetOpacity: false,
  useProximityOpacity: false,
};

let settings = { ...defaultSettings };
let isVisible = true;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Decides whether the framework's toolbars and panels show, and how toolbars fade. */
export const UiShowHideManager = {
  /** Raised when they hide or show, and when a setting changes. */
  onUiVisibilityChanged: new QoUiEvent(),

  get isUiVisible(): boolean {
    return isVisible;
  },
  set isUiVisible(visible: boolean) {
    if (visible === isVisible) return;
    isVisible = visible;
    UiShowHideManager.onUiVisibilityChanged.emit();
  },

  get autoCollapseUnpinnedPanels(): boolean {
    return settings.autoCollapseUnpinnedPanels;
  },
  set autoCollapseUnpinnedPanels(autoCollapseUnpinnedPanels: boolean) {
    change({ autoCollapseUnpinnedPanels });
  },

  get autoHideUi(): boolean {
    return settings.autoHideUi;
  },
  set autoHideUi(autoHideUi: boolean) {
    change({ autoHideUi });
    if (!autoHideUi) show();
  },

  get inactivityTime(): number {
    return settings.inactivityTime;
  },
  set inactivityTime(inactivityTime: number) {
    change({ inactivityTime });
  },

  get snapWidgetOpacity(): boolean {
    return settings.snapWidgetOpacity;
  },
  set snapWidgetOpacity(snapWidgetOpacity: boolean) {
    change({ snapWidgetOpacity });
  },

  get useProximityOpacity(): boolean {
    return settings.useProximityOpacity;
  },
  set useProximityOpacity(useProximityOpacity: boolean) {
    change({ useProximityOpacity });
  },

  /** A screen is shown: people see all of it first. */
  handleFrontstageReady(): void {
    show();
    hideLater();
  },

  handleContentMouseMove(): void {
    if (!settings.autoHideUi) return;
    show();
    hideLater();
  },

  handleContentMouseLeave(): void {
    clearTimeout(timer);
  },

  /** What the pointer is over stays. */
  handleWidgetMouseEnter(): void {
    show();
  },

  terminate(): void {
    clearTimeout(timer);
    settings = { ...defaultSettings };
    isVisible = true;
  },
};

function show(): void {
  clearTimeout(timer);
  UiShowHideManager.isUiVisible = true;
}

function hideLater(): void {
  if (!settings.autoHideUi) return;
  timer = setTimeout(() => {
    UiShowHideManager.isUiVisible = false;
  }, settings.inactivityTime);
}

function change(changes: Partial<VisibilitySettings>): void {
  settings = { ...settings, ...changes };
  UiShowHideManager.onUiVisibilityChanged.emit();
  uiEventDispatcher.dispatch(SyncUiEventId.ShowHideManagerSettingChange);
}
