/** Reads JSON values of unknown form, and makes plain ones. */
export const JsonUtils = {
  isObject(value: unknown): value is Record<string, unknown> {
    return typeof value === "object" && value !== null;
  },

  asBool(value: unknown, defaultValue = false): boolean {
    return value === undefined || value === null ? defaultValue : Boolean(value);
  },

  /** The number without its fraction. */
  asInt(value: unknown, defaultValue = 0): number {
    return typeof value === "number" ? Math.trunc(value) : defaultValue;
  },

  asDouble(value: unknown, defaultValue = 0): number {
    return typeof value === "number" ? value : defaultValue;
  },

  asString(value: unknown, defaultValue = ""): string {
    return typeof value === "string" ? value : defaultValue;
  },

  asArray(value: unknown, defaultValue?: unknown[]): unknown[] | undefined {
    return Array.isArray(value) ? value : defaultValue;
  },

  /**
   * Plain data with the content of `value`: members that have no JSON form are left out, and list elements that have
   * none become `undefined`. The value must not contain itself.
   */
  toObject(value: unknown): unknown {
    if (typeof value === "boolean" || typeof value === "number" || typeof value === "string") return value;
    if (!JsonUtils.isObject(value)) return undefined;
    if (typeof value.toJSON === "function") return JsonUtils.toObject(value.toJSON());
    if (Array.isArray(value)) return Array.from(value, JsonUtils.toObject);
    const result: Record<string, unknown> = {};
    for (const name of Object.getOwnPropertyNames(value)) {
      const member = JsonUtils.toObject(value[name]);
      if (member === undefined) continue;
      // An assignment would change the prototype.
      if (name === "__proto__") Object.defineProperty(result, name, { value: member, enumerable: true });
      else result[name] = member;
    }
    return result;
  },
} as const;
