/*
 * Turns the text of one statement into a syntax tree by recursive descent. The read methods share
 * one cursor over the tokens, which each moves past what it has read, so clauses are found just in
 * the order in which the methods ask for them. Expressions climb through the ranks of the
 * operators: an operand is read first, then operators are added as long as they bind strongly
 * enough. Selects and expressions call one another through `nested`, which limits how deep they
 * go. Names stay lists of parts, with nothing looked up. Since the cursor and the count of
 * parameters belong to the parser, each text needs its own.
 */
import { EntoSqlError } from "./EntoSqlError.ts";
import type {
  BinaryOperator,
  Case,
  ClassName,
  Expression,
  From,
  Insert,
  OrderTerm,
  Parameter,
  Path,
  Pragma,
  ResultColumn,
  Select,
  SelectCore,
  Statement,
  With,
} from "./SyntaxTree.ts";
import { TokenReader } from "./TokenReader.ts";

/** Reads one EntoSql statement. A fault throws an `EntoSqlError`. */
export function parseEntoSql(source: string): Statement {
  return new Parser(source).readStatement();
}

/** How strongly the operators bind, the weakest first; all of them group from the left. */
const operatorRanks = [
  "OR",
  "AND",
  "",
  "= == <> != IS IN LIKE GLOB BETWEEN NOT",
  "< <= > >=",
  "& | << >>",
  "+ -",
  "* / %",
  "||",
  "COLLATE",
];
/**
 * Gives each operator the rank of its line, from 1 for OR to 10 for COLLATE, so 0 is free to mean
 * "no operator". The empty line keeps rank 3 for the NOT that stands before an operand. The NOT at
 * rank 4 is the one behind an operand, as in "a NOT IN (1)".
 */
const ranks = new Map(
  operatorRanks.flatMap((operators, index) => operators.split(" ").map((operator) => [operator, index + 1] as const)),
);
/** Ranks that the parser asks for by name: places in `operatorRanks`, counted from 1. */
const notRank = 3;
const equalityRank = 4;
/**
 * The bounds of BETWEEN are read with one less than this, so they may contain comparisons and all
 * that binds more strongly, but no AND.
 */
const comparisonRank = 5;
/**
 * Equal to the rank of COLLATE, the strongest, so no operator gets into the operand of a sign: "-a
 * || b" is (-a) || b.
 */
const unaryRank = 10;

/** SQLite refuses longer chains of operators. */
const maxChain = 900;

class Parser extends TokenReader {
  /** How many parameters have been met that go by their place. */
  private positional = 0;

  readStatement(): Statement {
    const statement = this.is("PRAGMA") ? this.readPragma() : this.is("INSERT") ? this.readInsert() : this.readSelect();
    this.take(";");
    // Without this check, a second statement or a clause out of order would be dropped silently,
    // as the methods simply stop at what they don't know.
    if (this.token.kind !== "end") throw this.unexpected("the end of the statement");
    return statement;
  }

  private readPragma(): Pragma {
    const at = this.token.start;
    this.expect("PRAGMA");
    const name = this.readName("the name of the pragma");
    const args: string[] = [];
    if (this.take("(")) {
      // `??` keeps an empty text as an argument, since `takeKind` gives `undefined` only if the
      // kind is another.
      args.push(...this.readList(() => this.takeKind("text") ?? this.readName("an argument")));
      this.expect(")");
    }
    // The options are read past and leave no trace in the tree.
    if (this.take("ENTOSQLOPTIONS")) while (this.isName()) this.read();
    return { kind: "pragma", at, name, args };
  }

  private readInsert(): Insert {
    const at = this.token.start;
    this.expect("INSERT");
    this.expect("INTO");
    const into = this.readClassName();
    this.expect("(");
    const properties = this.readList(() => this.readPath());
    this.expect(")");
    this.expect("VALUES");
    this.expect("(");
    // Takes one row of values; a comma and a second row behind it fail at the end of the
    // statement.
    const values = this.readList(() => this.readExpression());
    this.expect(")");
    return { kind: "insert", at, into, properties, values };
  }

  private readSelect(): Select {
    return this.nested(() => {
      const at = this.token.start;
      let withs: With[] = [];
      let isRecursive = false;
      if (this.take("WITH")) {
        isRecursive = this.take("RECURSIVE");
        withs = this.readList(() => this.readWith());
      }
      const cores = [this.readCore("")];
      // `takeCompound` gives "" if no further query follows, which ends the loop; the first core
      // carries the same "" as its `compound`.
      for (let compound = this.takeCompound(); compound; compound = this.takeCompound()) {
        cores.push(this.readCore(compound));
      }
      // ORDER BY, LIMIT and OFFSET are read after all the cores, so they belong to the whole
      // compound and not to its last SELECT.
      const orderBy = this.takeBy("ORDER") ? this.readList(() => this.readOrderTerm()) : [];
      const limit = this.take("LIMIT") ? this.readExpression() : undefined;
      // OFFSET counts only behind a LIMIT. Alone it stays unread, and the caller fails on it.
      const offset = limit && this.take("OFFSET") ? this.readExpression() : undefined;
      return { kind: "select", at, withs, isRecursive, cores, orderBy, limit, offset };
    });
  }

  private takeBy(keyword: string): boolean {
    if (!this.take(keyword)) return false;
    this.expect("BY");
    return true;
  }

  private takeCompound(): SelectCore["compound"] {
    if (this.take("UNION")) return this.take("ALL") ? "UNION ALL" : "UNION";
    return this.take("INTERSECT") ? "INTERSECT" : this.take("EXCEPT") ? "EXCEPT" : "";
  }

  private readWith(): With {
    const at = this.token.start;
    const name = this.readName("the name of a query");
    let columns: string[] | undefined;
    if (this.take("(")) {
      columns = this.readList(() => this.readMember("the name of a column"));
      this.expect(")");
    }
    this.expect("AS");
    return { at, name, columns, select: this.readSelectInParentheses() };
  }

  private readSelectInParentheses(): Select {
    this.expect("(");
    const select = this.readSelect();
    this.expect(")");
    return select;
  }

  private readCore(compound: SelectCore["compound"]): SelectCore {
    const at = this.token.start;
    this.expect("SELECT");
    const isDistinct = this.take("DISTINCT");
    // ALL is the default, so it is taken without being recorded.
    if (!isDistinct) this.take("ALL");
    const columns = this.readList(() => this.readResultColumn());
    const from = this.take("FROM") ? this.readFrom() : [];
    const where = this.take("WHERE") ? this.readExpression() : undefined;
    const groupBy = this.takeBy("GROUP") ? this.readList(() => this.readExpression()) : [];
    const having = this.take("HAVING") ? this.readExpression() : undefined;
    return { at, compound, isDistinct, columns, from, where, groupBy, having };
  }

  private readResultColumn(): ResultColumn {
    const at = this.token.start;
    // Looks ahead without taking anything, because "h.*" and "h.Name" start alike and only the
    // token behind the dot tells them apart.
    const hasSource = this.isName() && this.is(".", this.peek(1));
    const sign = this.peek(hasSource ? 2 : 0);
    if (this.is("*", sign) || this.is("$", sign)) {
      const source = hasSource ? this.read().text : undefined;
      if (hasSource) this.read();
      this.read();
      if (sign.text === "*") return { kind: "all", at, source };
      return { kind: "instance", at, source, alias: this.readAlias() };
    }
    const expression = this.readExpression();
    // The text ends with the last token of the expression, so it must be cut before the alias is
    // read: "a + b total" has the text "a + b" and the alias "total".
    const text = this.source.slice(at, this.taken.end);
    return { kind: "expression", at, expression, text, alias: this.readAlias() };
  }

  private readAlias(): string | undefined {
    if (this.take("AS")) return this.readMember("an alias");
    // Without AS, a reserved word is no alias; otherwise "FROM House WHERE" would call the source
    // WHERE.
    return this.isName() ? this.read().text : undefined;
  }

  private readFrom(): From[] {
    const sources = [this.readFromItem("first")];
    for (let join = this.takeJoin(); join; join = this.takeJoin()) sources.push(this.readFromItem(join));
    return sources;
  }

  private takeJoin(): From["join"] | undefined {
    if (this.take(",")) return "inner";
    const isLeft = this.take("LEFT");
    if (isLeft) this.take("OUTER");
    // After LEFT, the `||` stops before INNER and CROSS are tried, so "LEFT INNER JOIN" fails on
    // the missing JOIN. A comma counts as an inner join above.
    if (isLeft || this.take("INNER") || this.take("CROSS")) this.expect("JOIN");
    else if (!this.take("JOIN")) return undefined;
    return isLeft ? "left" : "inner";
  }

  private readFromItem(join: From["join"]): From {
    const source = this.is("(") ? this.readSelectInParentheses() : this.readClassName();
    const alias = this.readAlias();
    // The first source has nothing to be joined to, so an ON behind it stays unread and fails
    // later.
    const on = join !== "first" && this.take("ON") ? this.readExpression() : undefined;
    return { join, source, alias, on };
  }

  private readClassName(): ClassName {
    const at = this.token.start;
    // ONLY is no reserved word, so it counts as the keyword just if a name follows: "ONLY House"
    // sets `isOnly`, while "ONLY.House" has two names.
    const isOnly = this.is("ONLY") && this.isName(this.peek(1)) && this.take("ONLY");
    const names = [this.readName("the name of a class")];
    for (;;) {
      // "Schema:Class" reads like a name and a parameter without a blank between them.
      const isColonName = this.token.start === this.taken.end && this.token.text.startsWith(":");
      // "b:House" comes as the word "b" and the parameter ":House", whose sign is cut off for the
      // name. The two must touch, so that in "b :House" the parameter stays one. `taken` is set
      // here because a name was read before the loop.
      const colonName = isColonName ? this.takeKind("parameter") : undefined;
      if (colonName) names.push(colonName.slice(1));
      else if (this.take(".") || this.take(":")) names.push(this.readMember("the name of a class"));
      else return { at, names, isOnly };
    }
  }

  private readOrderTerm(): OrderTerm {
    const expression = this.readExpression();
    const isDescending = this.take("DESC");
    if (!isDescending) this.take("ASC");
    let nulls: OrderTerm["nulls"] = "";
    if (this.take("NULLS")) {
      nulls = this.take("FIRST") ? "FIRST" : "LAST";
      // Once NULLS is there, FIRST or LAST must follow; this throws if neither does.
      if (nulls === "LAST") this.expect("LAST");
    }
    return { expression, isDescending, nulls };
  }

  /** Reads an expression whose operators bind more strongly than `above`. */
  private readExpression(above = 0): Expression {
    // Each pair of parentheses, right side or argument costs one level of `nested`. Operators in a
    // row don't, as the loop adds them to `left`; `maxChain` limits those.
    return this.nested(() => {
      let left = this.readOperand();
      for (let length = 0; ; length++) {
        const { keyword, kind, text, start } = this.token;
        // A name in quotes and the end have an empty keyword, which would find the empty line of
        // `operatorRanks` and rank 3. The blank finds nothing and gives 0, which ends the
        // expression whatever `above` is.
        const rank = ranks.get(kind === "symbol" ? text : keyword || " ") ?? 0;
        if (rank <= above) return left;
        if (length === maxChain) throw EntoSqlError.at(start, "Too many operators in a row");
        left = this.readBehind(left, rank);
      }
    });
  }

  private readBehind(left: Expression, rank: number): Expression {
    // The node of an operator points to the operator itself, not to where its left operand starts.
    const at = this.token.start;
    // Must come before the general case, which would read the collation as an expression.
    if (this.take("COLLATE")) {
      return { kind: "collate", at, operand: left, collation: this.readName("a collation") };
    }
    if (rank !== equalityRank || this.token.kind === "symbol") {
      const { keyword, text } = this.read();
      const written = keyword || text;
      const operator = written === "==" ? "=" : written === "!=" ? "<>" : written;
      // Operators of the same rank don't get into the right side, so they group from the left. In
      // "a - b - c", the right side of the first minus is just b, and the loop then makes (a - b)
      // - c.
      return { kind: "binary", at, operator: operator as BinaryOperator, left, right: this.readExpression(rank) };
    }
    if (this.take("IS")) return this.readIs(left, at);
    const isNot = this.take("NOT");
    if (this.take("IN")) return this.readIn(left, at, isNot);
    if (this.take("BETWEEN")) {
      // AND has rank 2 and so ends either bound: "x BETWEEN 1 AND 5 AND y" has the bounds 1 and 5,
      // and the second AND joins the test with y.
      const low = this.readExpression(comparisonRank - 1);
      this.expect("AND");
      return { kind: "between", at, isNot, operand: left, low, high: this.readExpression(comparisonRank - 1) };
    }
    const operator = this.take("LIKE") ? "LIKE" : this.take("GLOB") ? "GLOB" : undefined;
    if (!operator) throw this.unexpected("IN, LIKE or BETWEEN");
    const pattern = this.readExpression(equalityRank);
    // ESCAPE has no rank, so it ends the pattern before it.
    const escapeSign = this.take("ESCAPE") ? this.readExpression(equalityRank) : undefined;
    return { kind: "like", at, isNot, operator, operand: left, pattern, escapeSign };
  }

  private readIs(left: Expression, at: number): Expression {
    const isNot = this.take("NOT");
    // Both "IS (b.House)" and "IS (1 + 2)" open with a parenthesis, so the tokens behind it are
    // checked before any is taken.
    if (this.is("(") && this.isClassName(1)) {
      this.read();
      const classes = this.readList(() => this.readClassName());
      this.expect(")");
      return { kind: "classTest", at, isNot, operand: left, classes };
    }
    return { kind: "binary", at, operator: isNot ? "IS NOT" : "IS", left, right: this.readExpression(equalityRank) };
  }

  /** Whether a class name stands there, which has two parts at least, and no expression. */
  private isClassName(distance: number): boolean {
    const token = this.peek(distance);
    const behind = this.peek(distance + 1);
    const isPath = this.isName(token) && (this.is(".", behind) || behind.text.startsWith(":") || this.isName(behind));
    if (!isPath) return false;
    let end = distance + 1;
    // Runs over all that a class name can consist of. It stops at the end of the text at the
    // latest, since `peek` stays on the last token there. A comma or ")" behind it decides: "(a.b
    // + 1)" is an expression.
    while (/^[.:]/.test(this.peek(end).text) || /^(word|name)$/.test(this.peek(end).kind)) end++;
    return this.is(",", this.peek(end)) || this.is(")", this.peek(end));
  }

  private readIn(operand: Expression, at: number, isNot: boolean): Expression {
    if (this.isQuery(1)) return { kind: "in", at, isNot, operand, among: this.readSelectInParentheses() };
    return { kind: "in", at, isNot, operand, among: this.readArguments() };
  }

  private readArguments(): Expression[] {
    this.expect("(");
    // An empty list is allowed, for "IN ()" as for "now()".
    if (this.take(")")) return [];
    const items = this.readList(() => this.readExpression());
    this.expect(")");
    return items;
  }

  private readOperand(): Expression {
    const { kind, keyword, text, start: at } = this.token;
    // Reads on with rank 3, so "NOT a = b AND c" is (NOT (a = b)) AND c.
    if (this.take("NOT")) return { kind: "unary", at, operator: "NOT", operand: this.readExpression(notRank) };
    if (kind === "number" || kind === "text") {
      this.read();
      return { kind: "literal", at, type: kind, text };
    }
    if (kind === "parameter") return this.readParameter();
    if (kind === "symbol") return this.readSigned(at);
    if (keyword === "CASE") return this.readCase();
    if (this.isName() && this.is("(", this.peek(1))) return this.readCallLike(at);
    // These words aren't reserved, so a dot behind one makes it the start of a path: "null.Id" is
    // read as two names.
    if ((keyword === "NULL" || keyword === "TRUE" || keyword === "FALSE") && !this.is(".", this.peek(1))) {
      this.read();
      return { kind: "literal", at, type: keyword === "NULL" ? "null" : "boolean", text: keyword };
    }
    return this.readPath();
  }

  private readSigned(at: number): Expression {
    if (this.is("(")) {
      if (this.isQuery(1)) return { kind: "scalar", at, select: this.readSelectInParentheses() };
      this.read();
      const inner = this.readExpression();
      this.expect(")");
      // Parentheses get no node of their own; the shape of the tree alone keeps the grouping.
      return inner;
    }
    for (const operator of ["-", "+", "~"] as const) {
      if (this.take(operator)) return { kind: "unary", at, operator, operand: this.readExpression(unaryRank) };
    }
    throw this.unexpected("a value");
  }

  private readParameter(): Parameter {
    const { text, start: at } = this.read();
    if (text[0] !== "?") return { kind: "parameter", at, key: text.slice(1) };
    const index = text.length > 1 ? Number(text.slice(1)) : this.positional + 1;
    if (!(index >= 1 && index <= 32766)) throw EntoSqlError.at(at, `There can't be a parameter "${text}"`);
    // A plain "?" goes one beyond the highest place so far: "?, ?5, ?, ?2" gives the keys 1, 5, 6
    // and 2, and the next "?" would be 7.
    this.positional = Math.max(this.positional, index);
    return { kind: "parameter", at, key: String(index) };
  }

  private readPath(): Path {
    const at = this.token.start;
    const names = [this.readName("a value")];
    // Behind a dot, reserved words are names too, so "h.Order" needs no brackets.
    while (this.take(".")) names.push(this.readMember("the name of a property"));
    return { kind: "path", at, names };
  }

  private readCallLike(at: number): Expression {
    const { text: name, keyword } = this.read();
    // EXISTS and CAST aren't reserved and arrive here like functions. In quotes they have no
    // keyword and are called as plain functions.
    if (keyword === "EXISTS") return { kind: "exists", at, select: this.readSelectInParentheses() };
    if (keyword === "CAST") {
      this.expect("(");
      const operand = this.readExpression();
      this.expect("AS");
      const type = this.readName("a type");
      this.expect(")");
      return { kind: "cast", at, operand, type };
    }
    // The name is taken and "(" is the current token, so `peek(1)` sees what stands behind it. The
    // star needs its own case, as no expression starts with it.
    if (this.is("*", this.peek(1))) {
      this.expect("(");
      this.expect("*");
      this.expect(")");
      return { kind: "call", at, name, isDistinct: false, args: "*" };
    }
    if (!this.is("DISTINCT", this.peek(1))) {
      return { kind: "call", at, name, isDistinct: false, args: this.readArguments() };
    }
    this.expect("(");
    this.expect("DISTINCT");
    // DISTINCT goes with exactly one argument; a comma behind it throws.
    const argument = this.readExpression();
    this.expect(")");
    return { kind: "call", at, name, isDistinct: true, args: [argument] };
  }

  private readCase(): Case {
    const at = this.token.start;
    this.expect("CASE");
    // "CASE x WHEN 1" compares with x, while "CASE WHEN a > 1" has no operand and tests each
    // condition by itself.
    const operand = this.is("WHEN") ? undefined : this.readExpression();
    const branches: { when: Expression; result: Expression }[] = [];
    while (this.take("WHEN")) {
      const when = this.readExpression();
      this.expect("THEN");
      branches.push({ when, result: this.readExpression() });
    }
    if (branches.length === 0) throw this.unexpected("WHEN");
    const otherwise = this.take("ELSE") ? this.readExpression() : undefined;
    this.expect("END");
    return { kind: "case", at, operand, branches, otherwise };
  }
}
