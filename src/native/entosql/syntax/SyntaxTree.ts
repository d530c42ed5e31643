// The parts of an EntoSql statement. `at` is where a part begins in the source text, for the messages of faults.

export interface Literal {
  readonly kind: "literal";
  readonly at: number;
  readonly type: "null" | "boolean" | "number" | "text";
  /** As written, a text without its quotes. */
  readonly text: string;
}

export interface Parameter {
  readonly kind: "parameter";
  readonly at: number;
  /** Its name, or its 1-based index as decimal text. */
  readonly key: string;
}

/** A column, with what stands before its dots: an alias, the navigation property or point that it belongs to. */
export interface Path {
  readonly kind: "path";
  readonly at: number;
  readonly names: readonly string[];
}

export interface Call {
  readonly kind: "call";
  readonly at: number;
  readonly name: string;
  readonly isDistinct: boolean;
  /** "*" for `count(*)`. */
  readonly args: readonly Expression[] | "*";
}

export interface Unary {
  readonly kind: "unary";
  readonly at: number;
  readonly operator: "NOT" | "-" | "+" | "~";
  readonly operand: Expression;
}

export interface Binary {
  readonly kind: "binary";
  readonly at: number;
  readonly operator: BinaryOperator;
  readonly left: Expression;
  readonly right: Expression;
}

// biome-ignore format: one line for each rank, the weakest first
export type BinaryOperator =
  | "OR" | "AND"
  | "=" | "<>" | "IS" | "IS NOT"
  | "<" | "<=" | ">" | ">="
  | "&" | "|" | "<<" | ">>"
  | "+" | "-" | "*" | "/" | "%" | "||";

export interface Like {
  readonly kind: "like";
  readonly at: number;
  readonly isNot: boolean;
  readonly operator: "LIKE" | "GLOB";
  readonly operand: Expression;
  readonly pattern: Expression;
  readonly escapeSign: Expression | undefined;
}

export interface Between {
  readonly kind: "between";
  readonly at: number;
  readonly isNot: boolean;
  readonly operand: Expression;
  readonly low: Expression;
  readonly high: Expression;
}

export interface In {
  readonly kind: "in";
  readonly at: number;
  readonly isNot: boolean;
  readonly operand: Expression;
  readonly among: readonly Expression[] | Select;
}

/** Whether a class id belongs to one of some classes or to what derives from them. */
export interface ClassTest {
  readonly kind: "classTest";
  readonly at: number;
  readonly isNot: boolean;
  readonly operand: Expression;
  readonly classes: readonly ClassName[];
}

export interface Case {
  readonly kind: "case";
  readonly at: number;
  readonly operand: Expression | undefined;
  readonly branches: readonly { readonly when: Expression; readonly result: Expression }[];
  readonly otherwise: Expression | undefined;
}

export interface Cast {
  readonly kind: "cast";
  readonly at: number;
  readonly operand: Expression;
  readonly type: string;
}

export interface Collate {
  readonly kind: "collate";
  readonly at: number;
  readonly operand: Expression;
  readonly collation: string;
}

/** A query that gives one value. */
export interface Scalar {
  readonly kind: "scalar";
  readonly at: number;
  readonly select: Select;
}

export interface Exists {
  readonly kind: "exists";
  readonly at: number;
  readonly select: Select;
}

export type Expression =
  | Literal
  | Parameter
  | Path
  | Call
  | Unary
  | Binary
  | Like
  | Between
  | In
  | ClassTest
  | Case
  | Cast
  | Collate
  | Scalar
  | Exists;

/** "Schema.Class" or "alias:Class", perhaps behind the alias of an attached file. */
export interface ClassName {
  readonly at: number;
  readonly names: readonly string[];
  /** Leaves out the classes that derive from it. */
  readonly isOnly: boolean;
}

export type ResultColumn =
  | {
      readonly kind: "expression";
      readonly at: number;
      readonly expression: Expression;
      /** The expression as written: what the column is called without an alias. */
      readonly text: string;
      readonly alias: string | undefined;
    }
  /** "*": all columns, of one source or of all. */
  | { readonly kind: "all"; readonly at: number; readonly source: string | undefined }
  /** "$": a whole instance. */
  | {
      readonly kind: "instance";
      readonly at: number;
      readonly source: string | undefined;
      readonly alias: string | undefined;
    };

export interface From {
  readonly join: "first" | "inner" | "left";
  /** A class, or the name of a `WITH` query; else a query in parentheses. */
  readonly source: ClassName | Select;
  readonly alias: string | undefined;
  readonly on: Expression | undefined;
}

export interface SelectCore {
  readonly at: number;
  /** How its rows join those of the cores before it. */
  readonly compound: "" | "UNION" | "UNION ALL" | "INTERSECT" | "EXCEPT";
  readonly isDistinct: boolean;
  readonly columns: readonly ResultColumn[];
  readonly from: readonly From[];
  readonly where: Expression | undefined;
  readonly groupBy: readonly Expression[];
  readonly having: Expression | undefined;
}

export interface With {
  readonly at: number;
  readonly name: string;
  readonly columns: readonly string[] | undefined;
  readonly select: Select;
}

export interface OrderTerm {
  readonly expression: Expression;
  readonly isDescending: boolean;
  readonly nulls: "" | "FIRST" | "LAST";
}

export interface Select {
  readonly kind: "select";
  readonly at: number;
  readonly withs: readonly With[];
  readonly isRecursive: boolean;
  readonly cores: readonly SelectCore[];
  readonly orderBy: readonly OrderTerm[];
  readonly limit: Expression | undefined;
  readonly offset: Expression | undefined;
}

export interface Insert {
  readonly kind: "insert";
  readonly at: number;
  readonly into: ClassName;
  readonly properties: readonly Path[];
  readonly values: readonly Expression[];
}

export interface Pragma {
  readonly kind: "pragma";
  readonly at: number;
  readonly name: string;
  /** The texts in parentheses behind the name. */
  readonly args: readonly string[];
}

export type Statement = Select | Insert | Pragma;
