/** Whether all numbers in a record are finite: JSON has none of the others. */
export function hasOnlyNumbers(value: unknown): boolean {
  if (typeof value === "number") return Number.isFinite(value);
  if (typeof value !== "object" || value === null || ArrayBuffer.isView(value)) return true;
  const items: readonly unknown[] = Array.isArray(value) ? value : Object.values(value);
  for (let i = 0; i < items.length; i++) if (!hasOnlyNumbers(items[i])) return false;
  return true;
}
