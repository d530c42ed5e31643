/*
 * Tells whether an edited value differs from the old one and so needs a commit. `shouldCommit`
 * settles other formats and absent values first, then leaves two present primitives to
 * `arePrimitiveValuesEqual`, which compares objects by their contents.
 */
import { type PropertyValue, PropertyValueFormat, type RawValue } from "#frontend/property/PropertyValue.ts";

/** Returns whether a new value changes anything. 0, false and the empty text are values: only what is absent is none. */
export function shouldCommit(oldValue: PropertyValue, newValue: PropertyValue): boolean {
  // Values of other formats aren't compared: they count as changed even when both are the same
  // object.
  if (oldValue.valueFormat !== PropertyValueFormat.Primitive || newValue.valueFormat !== PropertyValueFormat.Primitive)
    return true;
  if (oldValue.value === undefined || newValue.value === undefined) return oldValue.value !== newValue.value;
  return !arePrimitiveValuesEqual(oldValue.value, newValue.value);
}

export function arePrimitiveValuesEqual(oldValue: RawValue, newValue: RawValue): boolean {
  if (typeof oldValue !== "object" || typeof newValue !== "object") return oldValue === newValue;
  // Two Date objects are never `===`, so their times count. An invalid date has the time NaN and
  // equals nothing.
  if (oldValue instanceof Date) return newValue instanceof Date && oldValue.getTime() === newValue.getTime();
  if (Array.isArray(oldValue) || Array.isArray(newValue)) return areListsEqual(oldValue, newValue);
  if ("x" in oldValue)
    return "x" in newValue && oldValue.x === newValue.x && oldValue.y === newValue.y && oldValue.z === newValue.z;
  if ("className" in oldValue)
    return "className" in newValue && oldValue.className === newValue.className && oldValue.id === newValue.id;
  return false;
}

function areListsEqual(first: RawValue, second: RawValue): boolean {
  if (!Array.isArray(first) || !Array.isArray(second)) return false;
  // Order counts, and items that are separate objects differ even with equal contents.
  return first.length === second.length && first.every((value: RawValue, index) => value === second[index]);
}
