/**
 * Opens the window of a panel, in a fitting place of the screen. Returns `undefined` when it can't be opened.
 * `layout/` hands it to the screens.
 */
export type OpenChildWindow = (popoutId: string, bounds?: Partial<DOMRectInit>) => Window | undefined;
