/** The levels by their numbers: the lower, the more urgent. */
const colors: Readonly<Record<number, string>> = {
  1: "var(--dxu-negative)",
  2: "light-dark(#d97a10, #f0a04a)",
  3: "light-dark(#b59700, #f3cf4f)",
  4: "light-dark(#5f9a3d, #a5d37c)",
};

export interface Priority {
  /** From 1, critical, to 4, low. */
  readonly value?: number;
  readonly text: string;
}

/** Reads "2 - High". What doesn't begin with a level is only a text. */
export function parsePriority(text: string): Priority {
  const parts = text.split("-").map((part) => part.trim());
  const value = Number.parseInt(parts[0], 10);
  return value in colors ? { value, text: parts[1] ?? "" } : { text };
}

export function getPriorityColor(value: number | undefined): string {
  return (value !== undefined && colors[value]) || "var(--dxu-color-icon-muted)";
}
