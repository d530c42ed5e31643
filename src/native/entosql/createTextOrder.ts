/** Writes a text so that the bytes of several sort as people expect: in any case, and numbers by their size. */
export type TextOrder = (text: string) => string;

/** @param locale Says which letters are others: "ä" goes with "a" in German, and behind "z" in Swedish. */
export function createTextOrder(locale?: string): TextOrder {
  const { compare } = new Intl.Collator(locale, { sensitivity: "base" });
  const letters = new Map<string, string>();
  const simplify = (letter: string) => {
    let known = letters.get(letter);
    if (known === undefined) {
      const plain = letter
        .normalize("NFD")
        .replace(/\p{M}+/gu, "")
        .replace("ß", "ss");
      known = compare(letter, plain) === 0 ? plain : letter;
      letters.set(letter, known);
    }
    return known;
  };
  return (text) => {
    const lower = text.toLowerCase();
    const isPlain = /^\p{ASCII}*$/u.test(lower);
    const simple = isPlain ? lower : lower.normalize().replace(/\P{ASCII}/gu, simplify);
    // The longer of two numbers is greater.
    return simple.replace(/0*(\d+)/g, (_, digits: string) => String.fromCharCode(48 + digits.length) + digits);
  };
}
