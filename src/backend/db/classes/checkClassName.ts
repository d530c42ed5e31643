import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";

/** Throws unless a text can stand in a query as the name of a class, and as nothing else. */
export function checkClassName(name: string): void {
  if (!/^\[?\w+\]?(?:[.:]\[?\w+\]?){1,2}$/.test(name))
    throw new VarnixError(VarnixStatus.BadArg, `"${name}" is not the name of a class`);
}
