import { QuantityError, QuantityStatus } from "#quantity/QuantityError.ts";

/** The member that a text of format JSON means, in any case. Anything else is an error that names the attribute. */
export function parseMember<T extends string>(
  members: Readonly<Record<string, T>>,
  text: string,
  formatName: string,
  attribute: string,
): T {
  if (typeof text === "string") {
    const wanted = text.toLowerCase();
    for (const member of Object.values(members)) if (member.toLowerCase() === wanted) return member;
  }
  throw invalidAttribute(formatName, attribute);
}

export function invalidAttribute(formatName: string, attribute: string): QuantityError {
  return new QuantityError(
    QuantityStatus.InvalidJson,
    `The Format ${formatName} has an invalid '${attribute}' attribute.`,
  );
}
