/** A value is missing, or false, zero or empty. */
export class FalsyValueError extends Error {
  readonly valueName: string;

  constructor(valueName: string) {
    super(`"${valueName}" has no value`);
    this.valueName = valueName;
  }
}

/** A value has another type than expected. */
export class InvalidTypeError extends Error {
  readonly valueName: string;
  readonly expectedTypeName: string;

  constructor(valueName: string, expectedTypeName: string) {
    super(`"${valueName}" must be of type ${expectedTypeName}`);
    this.valueName = valueName;
    this.expectedTypeName = expectedTypeName;
  }
}

/** A configuration lacks a property. */
export class ConfigError extends Error {
  readonly propertyName: string;

  constructor(propertyName: string) {
    super(`The configuration needs "${propertyName}"`);
    this.propertyName = propertyName;
  }
}

/** @param expectedTypeName what `typeof` says of a good value */
export function assertPrimitiveType(value: unknown, valueName: string, expectedTypeName: string): void {
  if (!value) throw new FalsyValueError(valueName);
  if (typeof value !== expectedTypeName) throw new InvalidTypeError(valueName, expectedTypeName);
}

export function assertInstanceType(
  value: unknown,
  valueName: string,
  expectedClass: abstract new (...args: never[]) => unknown,
): void {
  if (!value) throw new FalsyValueError(valueName);
  if (!(value instanceof expectedClass)) throw new InvalidTypeError(valueName, expectedClass.name);
}
