import { EntoSqlError } from "./EntoSqlError.ts";
import { type Token, type TokenKind, tokenize } from "./tokenize.ts";

/** Words that end or join clauses: they name something only in brackets, or behind a dot. */
const reserved = new Set(
  `SELECT FROM WHERE GROUP HAVING ORDER LIMIT OFFSET UNION INTERSECT EXCEPT JOIN INNER LEFT CROSS RIGHT FULL NATURAL
  USING ON AS AND OR NOT IN IS LIKE GLOB BETWEEN ESCAPE COLLATE CASE WHEN THEN ELSE END DISTINCT WITH INSERT PRAGMA
  ENTOSQLOPTIONS`.split(/\s+/),
);

/** Expressions and queries inside one another, at most: enough for any text, and far from the end of the call stack. */
const maxDepth = 200;

/** Walks over the words and signs of a text. What `take…` doesn't find, it leaves; `read…` and `expect` throw then. */
export class TokenReader {
  protected readonly source: string;
  private readonly tokens: readonly Token[];
  private next = 0;
  private depth = 0;

  constructor(source: string) {
    this.source = source;
    this.tokens = tokenize(source);
  }

  protected get token(): Token {
    return this.tokens[this.next];
  }

  /** The token that was taken last. */
  protected get taken(): Token {
    return this.tokens[this.next - 1];
  }

  protected peek(distance: number): Token {
    return this.tokens[Math.min(this.next + distance, this.tokens.length - 1)];
  }

  protected is(keywordOrSymbol: string, token = this.token): boolean {
    return token.keyword === keywordOrSymbol || (token.kind === "symbol" && token.text === keywordOrSymbol);
  }

  protected isName(token = this.token): boolean {
    return token.kind === "name" || (token.kind === "word" && !reserved.has(token.keyword));
  }

  protected isQuery(distance: number): boolean {
    const token = this.peek(distance);
    return this.is("SELECT", token) || this.is("WITH", token);
  }

  protected read(): Token {
    return this.tokens[this.next++];
  }

  protected take(keywordOrSymbol: string): boolean {
    if (!this.is(keywordOrSymbol)) return false;
    this.next++;
    return true;
  }

  protected takeKind(kind: TokenKind): string | undefined {
    return this.token.kind === kind ? this.read().text : undefined;
  }

  protected expect(keywordOrSymbol: string): void {
    if (!this.take(keywordOrSymbol)) throw this.unexpected(keywordOrSymbol);
  }

  protected readName(what: string): string {
    if (!this.isName()) throw this.unexpected(what);
    return this.read().text;
  }

  /** What stands behind a dot or "AS": any word, reserved ones too. */
  protected readMember(what: string): string {
    if (this.token.kind !== "word" && this.token.kind !== "name") throw this.unexpected(what);
    return this.read().text;
  }

  protected readList<T>(readItem: () => T): T[] {
    const items = [readItem()];
    while (this.take(",")) items.push(readItem());
    return items;
  }

  protected nested<T>(read: () => T): T {
    if (++this.depth > maxDepth) throw EntoSqlError.at(this.token.start, "Too many parts inside one another");
    const result = read();
    this.depth--;
    return result;
  }

  protected unexpected(expected: string): EntoSqlError {
    const { kind, start, end } = this.token;
    const found = kind === "end" ? "The text ends" : `Unexpected "${this.source.slice(start, end)}"`;
    return new EntoSqlError(`${found} at position ${start + 1}: ${expected} should stand there`);
  }
}
