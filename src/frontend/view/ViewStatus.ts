/** How a change of a view went. Only `Success` means that it was made as asked. */
export const ViewStatus = {
  Success: 0,
  /** The view would show less than the smallest size allowed. */
  MinWindow: 1,
  /** The view would show more than the largest size allowed. */
  MaxWindow: 2,
  InvalidTargetPoint: 3,
  InvalidUpVector: 4,
  InvalidViewport: 5,
  DegenerateGeometry: 6,
  NotGeolocated: 7,
  NotEllipsoidGlobeMode: 8,
} as const;
export type ViewStatus = (typeof ViewStatus)[keyof typeof ViewStatus];
