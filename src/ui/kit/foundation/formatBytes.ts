const units = ["byte", "kilobyte", "megabyte", "gigabyte", "terabyte"] as const;

/** Returns a size in the unit that suits it, in the page's language: "1.5 MB", "12 MB". */
export function formatBytes(bytes: number): string {
  const power = Math.min(Math.floor(Math.log10(Math.max(bytes, 1)) / 3), units.length - 1);
  const value = bytes / 1000 ** power;
  const format = new Intl.NumberFormat(document.documentElement.lang || undefined, {
    style: "unit",
    unit: units[power],
    unitDisplay: power === 0 ? "long" : "short",
    maximumFractionDigits: value < 10 ? 1 : 0,
  });
  return format.format(value);
}
