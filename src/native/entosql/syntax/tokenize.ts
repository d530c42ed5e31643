import { EntoSqlError } from "./EntoSqlError.ts";

/**
 * What a piece of the text is: a bare `word` (keyword or name), a `name` in brackets or double quotes, a `number`,
 * a `text` in single quotes, a `parameter`, a `symbol`, or the `end` of it all.
 */
export type TokenKind = "word" | "name" | "number" | "text" | "parameter" | "symbol" | "end";

export interface Token {
  readonly kind: TokenKind;
  /** A name or text without its quotes, a parameter with its sign; else as written. */
  readonly text: string;
  /** The word in capitals, so that keywords are found whatever their case; empty for all else. */
  readonly keyword: string;
  /** The stretch of the source text, quotes included. */
  readonly start: number;
  readonly end: number;
}

const space = /(?:\s+|--[^\n]*|\/\*[\s\S]*?\*\/)+/y;
const word = /[\p{L}_][\p{L}\p{N}_]*/uy;
const number = /(?:0x[0-9a-f]+|(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?)(?!\w)/iy;
const parameter = /\?\d*|[:@][A-Za-z_]\w*/y;
const symbol = /\|\||<<|>>|<=|>=|<>|!=|==|[-+*/%&|~<>=(),.:;$]/y;
const quoteEnds: Readonly<Record<string, string>> = { "'": "'", '"': '"', "[": "]" };

/** Cuts an EntoSql text into its words and signs; the last token is its `end`. */
export function tokenize(source: string): Token[] {
  const tokens: Token[] = [];
  let position = 0;
  const match = (pattern: RegExp): string | undefined => {
    pattern.lastIndex = position;
    return pattern.exec(source)?.[0];
  };
  const add = (kind: TokenKind, text: string, end: number) => {
    tokens.push({ kind, text, keyword: kind === "word" ? text.toUpperCase() : "", start: position, end });
    position = end;
  };

  for (;;) {
    position += match(space)?.length ?? 0;
    if (position >= source.length) break;
    const quoteEnd = quoteEnds[source[position]];
    if (quoteEnd) {
      const { text, end } = readQuoted(source, position, quoteEnd);
      add(quoteEnd === "'" ? "text" : "name", text, end);
      continue;
    }
    const bare = match(word);
    if (bare) {
      add("word", bare, position + bare.length);
      continue;
    }
    const digits = match(number);
    if (digits) {
      add("number", digits, position + digits.length);
      continue;
    }
    const key = match(parameter);
    if (key) {
      add("parameter", key, position + key.length);
      continue;
    }
    const sign = match(symbol);
    if (!sign) throw EntoSqlError.at(position, `Unexpected "${source[position]}"`);
    add("symbol", sign, position + sign.length);
  }
  add("end", "", position);
  return tokens;
}

/** A quoted piece; a doubled closing quote means the quote itself, but "]" can't occur in a name. */
function readQuoted(source: string, start: number, quote: string): { text: string; end: number } {
  let end = source.indexOf(quote, start + 1);
  while (quote !== "]" && end >= 0 && source[end + 1] === quote) end = source.indexOf(quote, end + 2);
  if (end < 0) throw EntoSqlError.at(start, `${source[start]} without its ${quote}`);
  const inner = source.slice(start + 1, end);
  return { text: quote === "]" ? inner : inner.replaceAll(quote + quote, quote), end: end + 1 };
}
