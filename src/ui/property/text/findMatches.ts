import type { TextMatch } from "#ui/kit/frame/FilteredText.tsx";

/** Finds a text in another one, from left to right and without overlaps. An empty text is found nowhere. */
export function findMatches(text: string, searchText: string, caseSensitive = false): TextMatch[] {
  if (searchText === "") return [];
  const [target, wanted] = caseSensitive ? [text, searchText] : [foldCase(text), foldCase(searchText)];
  const matches: TextMatch[] = [];
  for (let start = target.indexOf(wanted); start >= 0; start = target.indexOf(wanted, start + wanted.length))
    matches.push({ start, end: start + wanted.length });
  return matches;
}

/** Returns a text in lower case whose characters are where they were: a few letters would become two. */
function foldCase(text: string): string {
  const folded = text.toLowerCase();
  if (folded.length === text.length) return folded;
  return Array.from(text, (letter) => {
    const lower = letter.toLowerCase();
    return lower.length === letter.length ? lower : letter;
  }).join("");
}
