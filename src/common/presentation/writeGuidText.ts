/** Writes the text of a GUID that a query reads as bytes, with its hyphens. `value` is the expression for these. */
export function writeGuidText(value: string): string {
  const parts = [
    [1, 8],
    [9, 4],
    [13, 4],
    [17, 4],
    [21, 12],
  ];
  return `(${parts.map(([start, length]) => `substr(hex(${value}), ${start}, ${length})`).join(" || '-' || ")})`;
}
