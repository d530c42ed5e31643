/** What people see of a widget. The layout says it: see `getWidgetState`. */
export const WidgetState = {
  /** It shows. */
  Open: 0,
  /** It is in the layout, but behind another tab, minimized, or in a collapsed panel. */
  Closed: 1,
  /** It is in no place of the layout. */
  Hidden: 2,
  Floating: 3,
  /** Its content is made again when it is opened. */
  Unloaded: 4,
} as const;
export type WidgetState = (typeof WidgetState)[keyof typeof WidgetState];
