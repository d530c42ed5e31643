import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { DaxelError } from "#core/errors/DaxelError.ts";

/**
 * JSON text of any value, for people to read: errors keep their message, identity and cause, and what JSON can't hold fails
 * nothing.
 */
export function toLogText(value: unknown): string {
  const path: unknown[] = [];
  try {
    return (
      JSON.stringify(value, function (this: unknown, _key: string, member: unknown) {
        if (typeof member === "bigint") return String(member);
        if (typeof member !== "object" || member === null) return member;
        // `this` holds the member: what was entered after it has been left again.
        path.length = path.indexOf(this) + 1;
        if (path.includes(member)) return "<cycle>";
        path.push(member);
        if (!(member instanceof Error)) return member;
        const props = {
          ...CorvaneError.getErrorProps(member),
          ...(DaxelError.isError(member) && { daxelErrorId: member.daxelErrorId }),
          ...(member.cause !== undefined && { cause: member.cause }),
        };
        path.push(props);
        return props;
      }) ?? String(value)
    );
  } catch (error) {
    return `<${CorvaneError.getErrorMessage(error)}>`;
  }
}
