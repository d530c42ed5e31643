/** Stands around a key in a text. The engine drops it from all that people typed, so nothing else is taken for a key. */
const mark = "\u0001";

/** Writes a key, "namespace:key", so that the page puts the text of its language in its place. */
export function markLocalizationKey(key: string): string {
  return `${mark}${key}${mark}`;
}

/** Puts the translations of all keys in a text into their place. */
export function translateLocalizationKeys(text: string, translate: (key: string) => string): string {
  if (!text.includes(mark)) return text;
  // Every second part stands between two marks.
  return text
    .split(mark)
    .map((part, i) => (i % 2 === 0 ? part : translate(part)))
    .join("");
}

/** Takes the marks out of a text of the model. */
export function dropLocalizationMarks(text: string): string {
  return text.includes(mark) ? text.replaceAll(mark, "") : text;
}
