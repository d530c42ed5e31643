/** One record of a CSV file. */
export interface CSVRecord {
  readonly fields: readonly string[];
  /** The line on which it begins, counted from 1. */
  readonly line: number;
}

/**
 * Reads CSV text record by record. Fields in double quotes may have commas, line breaks, and quotes written twice. Empty
 * lines count as nothing.
 */
export function* readCSV(text: string): Generator<CSVRecord> {
  const field = /(?:"([^"]*(?:""[^"]*)*)"|([^",\r\n]*))(,|\r\n|\n|\r|$)/y;
  let fields: string[] = [];
  let line = 1;
  let first = line;
  while (field.lastIndex < text.length || fields.length > 0) {
    const match = field.exec(text);
    if (!match) throw new SyntaxError(`Line ${line} has a quote that isn't closed, or stands within a field`);
    const [whole, quoted, plain, end] = match;
    fields.push(quoted?.replaceAll('""', '"') ?? plain);
    line += whole.match(/\r\n|\n|\r/g)?.length ?? 0;
    if (end === ",") continue;
    if (fields.length > 1 || whole !== end) yield { fields, line: first };
    fields = [];
    first = line;
  }
}
