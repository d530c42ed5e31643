/** Where a text matches what was searched: ranges of characters, both ends included. */
export interface FuzzyMatch {
  readonly value: string;
  readonly indices: readonly (readonly [number, number])[];
}

class FuzzySearchResult<T> {
  readonly item: T;
  /** The text that matches. */
  readonly matchedValue: string;
  readonly matches: readonly FuzzyMatch[];
  boldMask: boolean[] | undefined;

  constructor(item: T, matchedValue: string, matches: readonly FuzzyMatch[]) {
    this.item = item;
    this.matchedValue = matchedValue;
    this.matches = matches;
  }

  /** Says for each character of the text whether to show it in bold. */
  getBoldMask(): readonly boolean[] {
    if (this.boldMask) return this.boldMask;
    const [match] = this.matches;
    const mask = new Array<boolean>((match?.value ?? this.matchedValue).length).fill(false);
    for (const [start, end] of match?.indices ?? []) mask.fill(true, start, end + 1);
    this.boldMask = mask;
    return mask;
  }
}

/** The best result first. */
export class FuzzySearchResults<T> implements Iterable<FuzzySearchResult<T>> {
  readonly results: readonly FuzzySearchResult<T>[];

  constructor(results: readonly FuzzySearchResult<T>[] = []) {
    this.results = results;
  }

  get length(): number {
    return this.results.length;
  }

  getResult(index: number): FuzzySearchResult<T> | undefined {
    return this.results[index];
  }

  [Symbol.iterator](): Iterator<FuzzySearchResult<T>> {
    return this.results[Symbol.iterator]();
  }
}

/**
 * Finds the items whose text has all words of a pattern, whatever their order and case. A word also matches letters with
 * others in between, "vrot" in "view rotate"; such matches come last.
 */
export function fuzzySearch<T>(
  items: Iterable<T>,
  getText: (item: T) => string,
  pattern: string,
): FuzzySearchResults<T> {
  const words = pattern.toLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 0) return new FuzzySearchResults();
  const found: { readonly result: FuzzySearchResult<T>; readonly cost: number }[] = [];
  for (const item of items) {
    const text = getText(item);
    const matches = words.map((word) => findWord(text.toLowerCase(), word));
    if (!matches.every((match) => match !== undefined)) continue;
    const indices = matches.flatMap(({ ranges }) => ranges).toSorted(([a], [b]) => a - b);
    const cost = matches.reduce((sum, match) => sum + match.cost, 0);
    found.push({ result: new FuzzySearchResult(item, text, [{ value: text, indices }]), cost });
  }
  found.sort((a, b) => a.cost - b.cost || a.result.matchedValue.length - b.result.matchedValue.length);
  return new FuzzySearchResults(found.map(({ result }) => result));
}

interface WordMatch {
  readonly ranges: readonly (readonly [number, number])[];
  readonly cost: number;
}

function findWord(text: string, word: string): WordMatch | undefined {
  for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1))
    if (at === 0 || !/[\p{L}\p{N}]/u.test(text[at - 1]))
      return { ranges: [[at, at + word.length - 1]], cost: at === 0 ? 0 : 1 };
  const inside = text.indexOf(word);
  if (inside >= 0) return { ranges: [[inside, inside + word.length - 1]], cost: 10 };
  const ranges: [number, number][] = [];
  let at = -1;
  for (const letter of word) {
    const next = text.indexOf(letter, at + 1);
    if (next < 0) return undefined;
    const last = ranges.at(-1);
    if (last && next === last[1] + 1) last[1] = next;
    else ranges.push([next, next]);
    at = next;
  }
  return { ranges, cost: 100 * ranges.length };
}
