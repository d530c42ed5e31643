import type { PopoutWidgetState } from "#ui/stage/nineZone/NineZoneState.ts";

/** The windows of panels, and what else lies over a screen. */
export interface StageWindows {
  /** Opens the window of a popout widget with its tab, in a fitting place. Returns whether it could. */
  readonly open: (popout: PopoutWidgetState, tabId: string) => boolean;
  readonly find: (childWindowId: string) => { readonly window: Window } | undefined;
  readonly findId: (childWindow: Window) => string | undefined;
  readonly close: (childWindowId: string) => void;
  readonly closeAll: () => void;
  /** Calls back as soon as people have stopped clicking for a moment. Returns what cancels that. */
  readonly afterPause: (callback: () => void) => () => void;
}

let windows: StageWindows | undefined;

/** Returns what opens windows; `undefined` where nothing can. */
export function getStageWindows(): StageWindows | undefined {
  return windows;
}

/** `layout/` hands itself over. */
export function setStageWindows(stageWindows: StageWindows | undefined): void {
  windows = stageWindows;
}
