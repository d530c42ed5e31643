/*
 * Turns the text of an expression into a tree in two passes. First the whole text is cut into
 * tokens, closed by an end token; then a recursive descent parser walks over them with one shared
 * position. OR binds weakest, AND tighter, and parentheses start again at OR. Comparisons that
 * begin with a constant go to `compareConstants` during reading, so a condition without instance
 * values can come out as a plain boolean, which `evaluateCondition` depends on.
 */
import { PresentationError } from "#common/presentation/PresentationError.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import { compareConstants, joinExpressions } from "./decideConstants.ts";
import type {
  Comparand,
  ComparisonOperator,
  Constant,
  DoublesOperand,
  ExpressionGroup,
  ExpressionNode,
  InstanceValue,
} from "./ExpressionTree.ts";

/**
 * Reads an expression whose variables were replaced; `Expression` in `Ruleset.ts` says what they look like. Anything else
 * throws with its place.
 */
export function parseExpression(source: string): ExpressionNode {
  return new Parser(source).read();
}

interface Token {
  readonly kind: "word" | "field" | "number" | "text" | "sign" | "end";
  readonly text: string;
  readonly at: number;
}

/**
 * The sticky flag makes each match start exactly at `lastIndex`, so no character is skipped
 * unnoticed. Longer signs stand before shorter ones, or `<>` would be read as `<` and `>`. The
 * lookahead after a number refuses `12abc` instead of splitting it into a number and a word.
 */
const tokenPattern =
  /\s*(?:([\p{L}_][\p{L}\p{N}_]*)|\[([^\]]*)\]|(-?(?:0x[0-9a-f]+|(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)(?![\p{L}\p{N}_]))|"((?:[^"]|"")*)"|(<>|>=|<=|[=<>~(),.:]))/iuy;
const operators: ReadonlySet<string> = new Set<ComparisonOperator>(["=", "<>", ">", ">=", "<", "<=", "~"]);
const constantWords: ReadonlyMap<string, boolean | null> = new Map([
  ["TRUE", true],
  ["FALSE", false],
  ["NULL", null],
]);
/** Beyond it, parentheses are no filter that anybody made. */
const maxDepth = 100;

class Parser {
  private readonly tokens: readonly Token[];
  private position = 0;
  private depth = 0;

  /**
   * An unreadable character throws here already, before any mistake in the grammar is found.
   */
  constructor(source: string) {
    this.tokens = tokenize(source);
  }

  read(): ExpressionNode {
    const expression = this.readGroup("OR");
    // Without this check, whatever follows a complete condition would be dropped silently.
    if (this.token.kind !== "end") throw this.createError("AND, OR or the end");
    return expression;
  }

  private get token(): Token {
    // The position can't run past the tokens, because no method steps over the end token.
    return this.tokens[this.position];
  }

  /**
   * Each OR member is itself read as an AND group, which gives the precedence: `a.x = 1 OR a.y = 2
   * AND a.z = 3` joins the first comparison with the AND group of the other two.
   */
  private readGroup(operator: ExpressionGroup["operator"]): ExpressionNode {
    const readMember = () => (operator === "OR" ? this.readGroup("AND") : this.readCondition());
    const members = [readMember()];
    while (this.takeWord(operator)) members.push(readMember());
    return joinExpressions(operator, members);
  }

  private readCondition(): ExpressionNode {
    if (this.takeSign("(")) {
      // Counts the groups open at the moment, not those in the whole text: the 101st nested one
      // throws, which bounds the recursion. Parentheses of value lists and class tests don't
      // count.
      if (++this.depth > maxDepth) throw this.createError("fewer parentheses");
      const inner = this.readGroup("OR");
      this.expectSign(")");
      this.depth--;
      return inner;
    }
    // Must come before `readLeft`, which would take TRUE, FALSE and NULL for aliases, since they
    // are word tokens too.
    if (this.isConstant()) {
      const constant = this.readConstant();
      const operator = this.takeOperator();
      // A constant alone counts by its truth in JavaScript: NULL, 0 and an empty text are false,
      // any other text is true.
      return operator ? compareConstants(constant, operator, this.readComparand()) : Boolean(constant);
    }
    const left = this.readLeft();
    // An alias without a property can only begin a class test, such as `this IS (Schema.Class)`.
    if (left.kind === "property" && left.names.length === 0) return this.readClassTest(left.alias);
    const operator = this.takeOperator();
    if (!operator) throw this.createError("an operator");
    return { kind: "comparison", left, operator, right: this.readComparand() };
  }

  private readLeft(): InstanceValue | DoublesOperand {
    if (!this.takeCall("CompareDoubles")) return this.readInstanceValue();
    const value = this.readInstanceValue();
    this.expectSign(",");
    const number = this.readConstant();
    // The constant is already consumed, so the error points at the token behind it. Ids in
    // hexadecimal and integers read as `BigInt` are refused here as well.
    if (typeof number !== "number") throw this.createError("a number before this");
    this.expectSign(")");
    return { kind: "doubles", value, number };
  }

  private readInstanceValue(): InstanceValue {
    const { kind, text } = this.token;
    if (kind === "field") {
      this.position++;
      return { kind: "field", name: text };
    }
    const alias = this.expectWord("a property");
    const names: string[] = [];
    while (this.takeSign(".")) names.push(this.expectWord("the name of a property"));
    // Unlike AND, OR, IS and the constant words, this name must match in case.
    return alias === "DisplayLabel" && names.length === 0 ? { kind: "label" } : { kind: "property", alias, names };
  }

  private readClassTest(alias: string): ExpressionNode {
    if (!this.takeWord("IS")) throw this.createError('"." and a property, or IS');
    this.expectSign("(");
    const classNames: string[] = [];
    do {
      const schemaName = this.expectWord("the name of a schema");
      // Both `Schema:Class` and `Schema.Class` are accepted and end up with the colon.
      if (!this.takeSign(":")) this.expectSign(".");
      classNames.push(`${schemaName}:${this.expectWord("the name of a class")}`);
    } while (this.takeSign(","));
    this.expectSign(")");
    return { kind: "classTest", alias, classNames };
  }

  /**
   * `()` gives an empty list, while `(1,)` throws, because a comma must be followed by a value.
   */
  private readComparand(): Comparand {
    if (!this.takeSign("(")) return this.readConstant();
    const values: Constant[] = [];
    while (!this.takeSign(")")) {
      if (values.length > 0) this.expectSign(",");
      values.push(this.readConstant());
    }
    return values;
  }

  private isConstant(): boolean {
    const { kind, text } = this.token;
    return kind === "number" || kind === "text" || (kind === "word" && constantWords.has(text.toUpperCase()));
  }

  private readConstant(): Constant {
    if (!this.isConstant()) throw this.createError("a value");
    const { kind, text } = this.token;
    this.position++;
    if (kind === "text") return text;
    if (kind === "number") return readNumber(text);
    return constantWords.get(text.toUpperCase()) ?? null;
  }

  private takeOperator(): ComparisonOperator | undefined {
    const { kind, text } = this.token;
    if (kind !== "sign" || !isOperator(text)) return undefined;
    this.position++;
    return text;
  }

  private takeCall(name: string): boolean {
    const { kind, text } = this.token;
    // Looks one token ahead without moving, so that the same word without a parenthesis is still
    // read as an alias.
    const next = this.tokens.at(this.position + 1);
    if (kind !== "word" || text !== name || next?.kind !== "sign" || next.text !== "(") return false;
    this.position += 2;
    return true;
  }

  private takeWord(word: string): boolean {
    // Checking the kind keeps a quoted "and" from acting as an operator.
    const isThere = this.token.kind === "word" && this.token.text.toUpperCase() === word;
    if (isThere) this.position++;
    return isThere;
  }

  private expectWord(expected: string): string {
    const { kind, text } = this.token;
    if (kind !== "word") throw this.createError(expected);
    this.position++;
    return text;
  }

  private takeSign(sign: string): boolean {
    const isThere = this.token.kind === "sign" && this.token.text === sign;
    if (isThere) this.position++;
    return isThere;
  }

  private expectSign(sign: string): void {
    if (!this.takeSign(sign)) throw this.createError(`"${sign}"`);
  }

  private createError(expected: string): PresentationError {
    const { kind, text, at } = this.token;
    return createSyntaxError(`expected ${expected} instead of ${kind === "end" ? "the end" : `"${text}"`}`, at);
  }
}

function tokenize(source: string): Token[] {
  const tokens: Token[] = [];
  let at = 0;
  // Blanks are only matched in front of a token, so trailing ones would fail as unexpected.
  const end = source.trimEnd().length;
  while (at < end) {
    tokenPattern.lastIndex = at;
    const match = tokenPattern.exec(source);
    if (!match) throw createSyntaxError(`unexpected "${source.slice(at).trimStart().slice(0, 1)}"`, at);
    // One group is defined per match. It is compared with `undefined` because `""` and `[]` give
    // empty strings, which are tokens too.
    const [, word, field, number, text, sign] = match;
    if (word !== undefined) tokens.push({ kind: "word", text: word, at });
    else if (field !== undefined) tokens.push({ kind: "field", text: field, at });
    else if (number !== undefined) tokens.push({ kind: "number", text: number, at });
    else if (text !== undefined) tokens.push({ kind: "text", text: text.replaceAll('""', '"'), at });
    else tokens.push({ kind: "sign", text: sign, at });
    at = tokenPattern.lastIndex;
  }
  tokens.push({ kind: "end", text: "", at });
  return tokens;
}

function createSyntaxError(fault: string, at: number): PresentationError {
  // Offsets count from 0, the message from 1.
  return new PresentationError(PresentationStatus.Error, `Wrong expression: ${fault} at character ${at + 1}`);
}

/** An id in hexadecimal stays a text, as ids are. */
function readNumber(text: string): Constant {
  if (/^0x/i.test(text)) return text.toLowerCase();
  const number = Number(text);
  // Beyond the safe range a number would lose digits: 9007199254740993 would become
  // 9007199254740992. Only plain digits are kept as `BigInt`; `1e20` stays a number.
  return /^-?\d+$/.test(text) && !Number.isSafeInteger(number) ? BigInt(text) : number;
}

function isOperator(text: string): text is ComparisonOperator {
  return operators.has(text);
}
