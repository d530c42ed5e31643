/** A part of a text; `end` is behind its last character. */
export interface TextRange {
  readonly start: number;
  readonly end: number;
}

/**
 * Finds what people type by the beginnings of words: "ab" and "addb" match "Add Block". Upper and lower case are the same.
 * Returns the parts of the text that match, or `undefined`. With `contiguous` that is one part, from the start of a word.
 */
export function matchesWords(word: string, text: string | undefined, contiguous = false): TextRange[] | undefined {
  if (!text) return undefined;
  /** Where the rest of the word is known to have no match. */
  const dead = new Set<number>();

  const match = (i: number, j: number): TextRange[] | undefined => {
    if (i === word.length) return [];
    const key = i * (text.length + 1) + j;
    if (j >= text.length || word[i].toLowerCase() !== text[j].toLowerCase() || dead.has(key)) return undefined;
    let rest = match(i + 1, j + 1);
    if (!contiguous)
      for (let next = findWord(text, j + 1); !rest && next < text.length; next = findWord(text, next + 1))
        rest = match(i + 1, next);
    if (rest) return join(j, rest);
    dead.add(key);
    return undefined;
  };
  for (let start = 0; start < text.length; start = findWord(text, start + 1)) {
    const found = match(0, start);
    if (found) return found;
  }
  return undefined;
}

const wordCharacter = /[\p{L}\p{N}]/u;

/** Returns where the next word starts, at `from` or behind; the length of the text when there is none. */
function findWord(text: string, from: number): number {
  for (let i = from; i < text.length; i++)
    if (wordCharacter.test(text[i]) && !wordCharacter.test(text[i - 1] ?? " ")) return i;
  return text.length;
}

/** Puts one character before the ranges. */
function join(start: number, ranges: readonly TextRange[]): TextRange[] {
  const [first, ...others] = ranges;
  if (first?.start === start + 1) return [{ start, end: first.end }, ...others];
  return [{ start, end: start + 1 }, ...ranges];
}
