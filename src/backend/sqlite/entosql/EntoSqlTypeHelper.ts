/*
 * Type guards that tell by class or by shape which kind of value an unknown input is.
 */
import type { RelatedElementProps } from "#common/element/RelatedElement.ts";
import { XYZ } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** Finds the type of a value that is to be bound. */
export const EntoSqlTypeHelper = {
  isBlob: (value: unknown): value is Uint8Array => value instanceof Uint8Array,
  isXAndY: (value: unknown): value is XAndY => XYZ.isXAndY(value),
  isXYAndZ: (value: unknown): value is XYAndZ => XYZ.isXYAndZ(value),
  isLowAndHighXYZ: (value: unknown): value is { readonly low: XYAndZ; readonly high: XYAndZ } =>
    isObject(value) && "low" in value && "high" in value && XYZ.isXYAndZ(value.low) && XYZ.isXYAndZ(value.high),
  // Only `id` is looked at, and it must be a string: `{ id: "0x1" }` passes, `{ id: 1 }` does not.
  isNavigationBindingValue: (value: unknown): value is RelatedElementProps =>
    isObject(value) && "id" in value && typeof value.id === "string",
} as const;

function isObject(value: unknown): value is object {
  // Null has to be ruled out here, as the `in` checks of the callers would throw on it.
  return typeof value === "object" && value !== null;
}
