/** "Formats.AmerFI(8)[Units.FT|'][Units.IN]": a format, a precision, and up to four units with or without a label. */
const formatString =
  /^([\w.:]+)(?:\(\d+\))?(?:\[([^\]|]+)(?:\|[^\]]*)?\])?(?:\[([^\]|]+)(?:\|[^\]]*)?\])?(?:\[([^\]|]+)(?:\|[^\]]*)?\])?(?:\[([^\]|]+)(?:\|[^\]]*)?\])?/;

/** The names in a format string: the format's, then those of its units in order. */
export function* getItemNamesFromFormatString(text: string): Generator<string, void> {
  const names = formatString.exec(text)?.slice(1) ?? [];
  for (const name of names) {
    if (name === undefined) return;
    yield name;
  }
}
