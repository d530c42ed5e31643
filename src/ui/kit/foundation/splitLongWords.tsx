import type { ReactNode } from "react";

/** In characters: words up to this length cost no time that anybody notices. */
const longWord = 200;

/**
 * Returns a text to be shown on several lines, in pieces where it has very long words. To end a line within a word, browsers
 * lay out the rest of the word again: a word of 50,000 letters takes them a minute, and its pieces nothing.
 */
export function splitLongWords(text: string): ReactNode {
  if (text.length <= longWord || text.split(/\s/).every((word) => word.length <= longWord)) return text;
  // Whole characters, also those of two units.
  const pieces = text.match(/.{1,100}/gsu) ?? [];
  // biome-ignore lint/suspicious/noArrayIndexKey: they have nothing else
  return pieces.map((piece, index) => <span key={index}>{piece}</span>);
}
