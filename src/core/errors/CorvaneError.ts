import { DbResult } from "#core/database/DbResult.ts";
import { ChangeSetStatus } from "./ChangeSetStatus.ts";
import { CorvaneStatus } from "./CorvaneStatus.ts";
import { GeoServiceStatus } from "./GeoServiceStatus.ts";
import type { LoggingMetaData } from "./LoggingMetaData.ts";
import { memberName } from "./memberName.ts";
import { RpcInterfaceStatus } from "./RpcInterfaceStatus.ts";
import { VarnixHubStatus } from "./VarnixHubStatus.ts";
import { VarnixStatus } from "./VarnixStatus.ts";

/** What the base class looks its status names up in. No two of them share an error number. */
const statuses = [
  CorvaneStatus,
  VarnixStatus,
  DbResult,
  ChangeSetStatus,
  VarnixHubStatus,
  RpcInterfaceStatus,
  GeoServiceStatus,
];

/** Any error as plain data: JSON keeps all of it, so it suits log records and messages between processes. */
export interface ErrorProps {
  /** May be empty. */
  message: string;
  stack?: string;
  metadata?: object;
}

/** What every error with a status has in common, one rebuilt from another process's message included. */
export interface StatusError {
  readonly errorNumber: number;
  readonly message?: string;
}

/**
 * An error with a status number and optional metadata for the log.
 * Its static functions read whatever a `catch` may receive, and never throw.
 */
export class CorvaneError extends Error {
  /** A value of one of the status enumerations. */
  readonly errorNumber: number;
  /** Not `private`: consoles print all properties of an error, and this one may be large. */
  readonly #metaData: LoggingMetaData;

  constructor(errorNumber: number, message?: string, metaData?: LoggingMetaData) {
    super(message);
    this.errorNumber = errorNumber;
    this.#metaData = metaData;
  }

  /** The name of the status, so that the error's text form opens with it. */
  override get name(): string {
    return this._initName();
  }

  /** Names the status. A subclass with its own enumeration returns the name from there. */
  protected _initName(): string {
    for (const enumeration of statuses) {
      const name = memberName(enumeration, this.errorNumber);
      if (name !== undefined) return name;
    }
    return `Unknown Error (${this.errorNumber})`;
  }

  getMetaData(): object | undefined {
    return CorvaneError.getMetaData(this.#metaData);
  }

  /** Whether the value is an error with a status, and with this one when `errorNumber` is given. */
  static isError(value: unknown, errorNumber?: number): value is StatusError {
    const actual = read(value, "errorNumber");
    return typeof actual === "number" && (errorNumber === undefined || actual === errorNumber);
  }

  /** The call stack of an error; `undefined` when it has none. */
  static getErrorStack(value: unknown): string | undefined {
    const stack = read(value, "stack");
    return typeof stack === "string" ? stack : undefined;
  }

  /** The object that logging metadata represents. */
  static getMetaData(metaData: LoggingMetaData): object | undefined {
    return typeof metaData === "function" ? metaData() : metaData;
  }

  /** The best text that a caught value has to offer; empty when it has none. */
  static getErrorMessage(value: unknown): string {
    if (typeof value === "string") return value;
    if (typeof value !== "object" || value === null) return "";
    try {
      if (value instanceof Error) return Error.prototype.toString.call(value);
      const message = read(value, "message");
      if (typeof message === "string") return message;
      const shortMessage = read(value, "msg");
      if (typeof shortMessage === "string") return shortMessage;
      const text = String(value);
      return text === "[object Object]" ? "" : text;
    } catch {
      return ""; // No text form, or one that fails.
    }
  }

  /** What the value's own `getMetaData` returns, when that is an object. */
  static getErrorMetadata(value: unknown): object | undefined {
    const getMetaData = read(value, "getMetaData");
    if (typeof getMetaData !== "function") return undefined;
    try {
      const metadata: unknown = getMetaData.call(value);
      return typeof metadata === "object" && metadata !== null ? metadata : undefined;
    } catch {
      return undefined; // An error is being reported already: its faulty metadata must not hide it.
    }
  }

  static getErrorProps(value: unknown): ErrorProps {
    const props: ErrorProps = { message: CorvaneError.getErrorMessage(value) };
    const stack = CorvaneError.getErrorStack(value);
    if (stack) props.stack = stack;
    const metadata = CorvaneError.getErrorMetadata(value);
    if (metadata) props.metadata = metadata;
    return props;
  }
}

/** A member of a value of which nothing is known; `undefined` when it isn't an object or the member can't be read. */
function read(value: unknown, member: string): unknown {
  if (typeof value !== "object" || value === null) return undefined;
  try {
    return (value as Record<string, unknown>)[member];
  } catch {
    return undefined;
  }
}
