/** Writes a text for use in an expression of a ruleset or a filter. */
export function quoteExpressionText(text: string): string {
  return `"${text.replaceAll('"', '""')}"`;
}
