import type { TextMatch } from "#ui/kit/frame/FilteredText.tsx";

/** Finds a text in another one, from left to right and without overlaps. An empty text is found nowhere. */
export function findMatches(text: string, searchText: string, caseSensitive = false): TextMatch[] {
  if (searchText === "") return [];
  const [target, typed] = caseSensitive ? [text, searchText] : [foldCase(text), foldCase(searchText)];
  // Some programs write an accent as a sign of its own, which keyboards don't.
  const wanted = ["NFC", "NFD"].map((form) => typed.normalize(form)).find((form) => target.includes(form));
  if (wanted === undefined) return [];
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
