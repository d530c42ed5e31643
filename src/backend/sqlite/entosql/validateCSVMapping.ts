/** Says which column of a CSV file holds which property. */
export interface CSVColumnMapping {
  readonly columnIndex: number;
  readonly propertyName: string;
}

/** Columns are counted in 32 bits, the last number of which means none. */
const maxColumns = 2 ** 32 - 1;

export function validateCSVMapping(mapping: readonly CSVColumnMapping[]): void {
  if (mapping.length === 0) throw new TypeError("mapping must not be empty");
  const columns = new Set<number>();
  for (const entry of mapping) {
    if (typeof entry !== "object" || entry === null) throw new TypeError("mapping must contain only objects");
    const { columnIndex, propertyName } = entry;
    if (!Number.isSafeInteger(columnIndex) || columnIndex < 0 || columnIndex >= maxColumns)
      throw new TypeError("mapping columnIndex values must be non-negative safe integers");
    if (typeof propertyName !== "string" || propertyName === "")
      throw new TypeError("mapping propertyName values must not be empty");
    if (columns.has(columnIndex)) throw new TypeError("mapping must not contain duplicate columnIndex values");
    columns.add(columnIndex);
  }
}
