/** The side to which something opens. */
export const Direction = { Left: "left", Top: "top", Right: "right", Bottom: "bottom" } as const;
export type Direction = (typeof Direction)[keyof typeof Direction];

export const OrthogonalDirection = { Horizontal: "horizontal", Vertical: "vertical" } as const;
export type OrthogonalDirection = (typeof OrthogonalDirection)[keyof typeof OrthogonalDirection];

/** Whether the panels of a toolbar begin where it begins, or end where it ends. */
export const ToolbarPanelAlignment = { Start: "start", End: "end" } as const;
export type ToolbarPanelAlignment = (typeof ToolbarPanelAlignment)[keyof typeof ToolbarPanelAlignment];

/** Returns how a toolbar lies whose panels open to a side: across it. */
export function getToolbarOrientation(expandsTo: Direction): OrthogonalDirection {
  const isSideways = expandsTo === Direction.Left || expandsTo === Direction.Right;
  return isSideways ? OrthogonalDirection.Vertical : OrthogonalDirection.Horizontal;
}
