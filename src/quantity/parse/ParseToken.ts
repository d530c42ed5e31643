/** One piece of a typed text: a number, an operator, or a text such as the label of a unit. */
export class ParseToken {
  readonly value: number | string;
  readonly isNumber: boolean;
  readonly isOperator: boolean;
  /** A text that is no operator. */
  readonly isString: boolean;

  constructor(value: number | string) {
    this.value = typeof value === "string" ? value.trim() : value;
    this.isNumber = typeof value === "number";
    this.isOperator = this.value === "+" || this.value === "-";
    this.isString = !this.isNumber && !this.isOperator;
  }

  /** Whether the token is a text of nothing but punctuation. */
  get isSpecialCharacter(): boolean {
    return typeof this.value === "string" && /^[!@#$%^&*()_+\-=[\]{};':"\\|,.<>/?]+$/.test(this.value);
  }
}
