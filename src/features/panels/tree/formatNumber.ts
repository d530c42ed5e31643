/** Writes a number as people do in the language of the page. */
export function formatNumber(value: number): string {
  return value.toLocaleString(document.documentElement.lang || undefined);
}
