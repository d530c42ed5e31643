import { CorvaneError } from "#core/errors/CorvaneError.ts";

/** The error of everything that deals with models. Its number is mostly a `VarnixStatus` or a `DbResult`. */
export class VarnixError extends CorvaneError {}
