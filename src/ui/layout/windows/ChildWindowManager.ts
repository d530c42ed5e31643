import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { getActiveFrontstageDef } from "#ui/stage/frontstage/activeFrontstage.ts";
import type { FrontstageDef } from "#ui/stage/frontstage/FrontstageDef.ts";
import type { StageWindows } from "#ui/stage/frontstage/stageWindows.ts";
import type { PopoutWidgetState } from "#ui/stage/nineZone/NineZoneState.ts";
import { afterPause } from "./afterPause.ts";

/** The page that windows open with: the host allows no other. */
const popupAddress = "/DaxelPopup.html";

/** How long the page goes on after one of its windows was closed for good, in milliseconds. */
const closingTime = 300;

/** How often the page looks whether a window that is being loaded is still there, in milliseconds. */
const loadingInterval = 500;

/** The window of a panel. */
export interface ChildWindowInfo {
  /** The id of the popout widget that it shows. */
  readonly childWindowId: string;
  readonly tabId: string;
  readonly window: Window & typeof globalThis;
}

/** What the windows need of the screen that they belong to. */
export type ChildWindowScreen = Pick<
  FrontstageDef,
  "saveChildWindowSizeAndPosition" | "dockWidgetContainerByContainerId"
>;

/** Opens and closes the windows of panels. `ChildWindowRenderer` draws what is in them. */
export class ChildWindowManager implements StageWindows {
  /** The windows whose page is loaded. */
  openChildWindows: readonly ChildWindowInfo[] = [];
  readonly onChildWindowsChanged = new QoUiEvent();
  /** Raised while a window that people have closed is still there. */
  readonly onClosePopoutWidget = new QoUiEvent<{ readonly windowId: string }>();
  private readonly getScreen: () => ChildWindowScreen | undefined;
  /** All that were opened, with what ends their listeners. */
  private readonly windows = new Map<string, { readonly info: ChildWindowInfo; readonly listeners: AbortController }>();

  constructor(getScreen: () => ChildWindowScreen | undefined = getActiveFrontstageDef) {
    this.getScreen = getScreen;
  }

  /** Opens the window of a popout widget, where it was the last time. Returns whether it could. */
  readonly open = (popout: PopoutWidgetState, tabId: string): boolean => {
    const { id: childWindowId } = popout;
    const view = window.open(popupAddress, "", getFeatures(popout)) as (Window & typeof globalThis) | null;
    if (!view) return false;
    const info = { childWindowId, tabId, window: view };
    const listeners = new AbortController();
    this.windows.set(childWindowId, { info, listeners });
    const options = { signal: listeners.signal };
    // A window that is closed by then tells nobody.
    const loading = setInterval(() => view.closed && this.onClosed(childWindowId), loadingInterval);
    listeners.signal.addEventListener("abort", () => clearInterval(loading));
    view.addEventListener(
      "load",
      () => {
        clearInterval(loading);
        this.show(info, options);
      },
      options,
    );
    return true;
  };

  readonly find = (childWindowId: string): ChildWindowInfo | undefined => this.windows.get(childWindowId)?.info;

  /** Returns the id of a window; `undefined` for the page's own. */
  readonly findId = (childWindow: Window): string | undefined =>
    [...this.windows.values()].find(({ info }) => info.window === childWindow)?.info.childWindowId;

  readonly close = (childWindowId: string): void => {
    const info = this.forget(childWindowId);
    // What is in it goes back to the page first.
    if (info) queueMicrotask(() => info.window.close());
  };

  readonly afterPause = afterPause;

  readonly closeAll = (): void => {
    for (const childWindowId of [...this.windows.keys()]) this.close(childWindowId);
  };

  private show(info: ChildWindowInfo, options: AddEventListenerOptions): void {
    const { childWindowId, window: view } = info;
    const savePlace = () => this.getScreen()?.saveChildWindowSizeAndPosition(childWindowId, view);
    // Nothing tells of a window that was moved, but people go on elsewhere afterwards.
    for (const type of ["resize", "blur", "pagehide"]) view.addEventListener(type, savePlace, options);
    view.addEventListener("pagehide", () => this.onClosed(childWindowId), options);
    this.openChildWindows = [...this.openChildWindows, info];
    this.onChildWindowsChanged.emit();
  }

  /** The user, the whole app or the system closes the window. */
  private onClosed(childWindowId: string): void {
    this.onClosePopoutWidget.emit({ windowId: childWindowId });
    this.forget(childWindowId);
    // When all windows close at once, the panel has its window again at the next start.
    setTimeout(() => this.getScreen()?.dockWidgetContainerByContainerId(childWindowId), closingTime);
  }

  private forget(childWindowId: string): ChildWindowInfo | undefined {
    const entry = this.windows.get(childWindowId);
    if (!entry) return undefined;
    entry.listeners.abort();
    this.windows.delete(childWindowId);
    this.openChildWindows = this.openChildWindows.filter((other) => other !== entry.info);
    this.onChildWindowsChanged.emit();
    return entry.info;
  }
}

/** Without a place of its own a window stands at the end of the page's, and leaves what is above the content free. */
function getFeatures({ position, size }: PopoutWidgetState): string {
  const contentTop = document.querySelector(".nz-appContent")?.getBoundingClientRect().top ?? 0;
  const width = Math.min(size.width, screen.availWidth);
  const left = position?.x ?? screenX + outerWidth - width;
  const top = position?.y ?? screenY + outerHeight - innerHeight + contentTop;
  const height = Math.min(size.height, screen.availHeight - (position ? 0 : top));
  const entries = Object.entries({ left, top, width, height });
  return ["popup", ...entries.map(([name, pixels]) => `${name}=${Math.round(pixels)}`)].join();
}

/** The windows of the active screen. */
export const childWindows = new ChildWindowManager();
