import { Id64, type Id64String } from "#core/ids/Id64.ts";

export interface CodeProps {
  /** The id of the code spec. */
  readonly spec: Id64String;
  /** The id of the element within which `value` must be unique for `spec`. */
  readonly scope: Id64String;
  readonly value?: string;
}

/** The name that people know an element by. No two elements have the same; those with an empty value have none. */
export class Code implements CodeProps {
  spec: Id64String;
  scope: Id64String;
  value: string;

  constructor(props: CodeProps) {
    this.spec = Id64.fromJSON(props.spec);
    this.scope = Id64.fromJSON(props.scope);
    this.value = props.value ?? "";
  }

  /** Ids that can't be read become invalid, and so does the code. */
  static fromJSON(json?: Partial<CodeProps> | null): Code {
    const value = json?.value;
    return new Code({
      spec: Id64.fromJSON(json?.spec),
      scope: Id64.fromJSON(json?.scope),
      value: typeof value === "string" ? value : "",
    });
  }

  /** The code of an element that has no name, in any model: the first code spec and the root subject are its own. */
  static createEmpty(): Code {
    return new Code({ spec: "0x1", scope: "0x1", value: "" });
  }

  /** Whether there are a spec and a scope; the value may be empty. */
  static isValid(code: CodeProps): boolean {
    return Id64.isValidId64(code.spec) && Id64.isValidId64(code.scope);
  }

  get isValid(): boolean {
    return Code.isValid(this);
  }

  equals(other: CodeProps): boolean {
    return this.spec === other.spec && this.scope === other.scope && this.value === (other.value ?? "");
  }

  toJSON(): CodeProps {
    return { spec: this.spec, scope: this.scope, value: this.value };
  }

  toString(): string {
    return `[spec: ${this.spec}, scope: ${this.scope}, value: ${this.value}]`;
  }
}
