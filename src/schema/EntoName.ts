import { EntoSchemaError, EntoSchemaStatus } from "./EntoSchemaError.ts";

const validName = /^[A-Za-z_][A-Za-z0-9_]*$/;
const encodedCharacter = /_x([0-9A-Fa-f]{4})_/g;

/**
 * The name of a schema, item or property: letters, digits and underscores, no digit first.
 * Any other character of a display text travels as `_xHHHH_`, its UTF-16 code in hexadecimal, as in XML names.
 */
export class EntoName {
  readonly name: string;

  constructor(name: string) {
    if (!EntoName.validate(name))
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoName,
        `"${name}" is not a valid name: use letters, digits and underscores, and no digit first.`,
      );
    this.name = name;
  }

  static validate(text: string): boolean {
    return validName.test(text);
  }

  /** The text that a stored name means, to show to people. */
  static decode(name: string): string {
    if (!name.includes("_x")) return name;
    return name.replace(encodedCharacter, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
  }

  toString(): string {
    return this.name;
  }
}
