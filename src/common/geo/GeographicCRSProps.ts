/** A geographic coordinate reference system as plain data. */
export interface GeographicCRSProps {
  readonly horizontalCRS?: {
    readonly id?: string;
    readonly description?: string;
    readonly epsg?: number;
    readonly projection?: { readonly method: string; readonly [parameter: string]: unknown };
    readonly [member: string]: unknown;
  };
  /** "ELLIPSOID" names heights above the ellipsoid. */
  readonly verticalCRS?: { readonly id: string };
  readonly additionalTransform?: object;
}
