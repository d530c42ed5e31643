import { CorvaneError } from "#core/errors/CorvaneError.ts";

/** How the gateway names its failures. */
export const WSStatus = {
  Success: 0,
  WSERROR_BASE: 98304,
  Unknown: 98305,
  LoginFailed: 98306,
  SslRequired: 98307,
  NotEnoughRights: 98308,
  RepositoryNotFound: 98309,
  SchemaNotFound: 98310,
  ClassNotFound: 98311,
  PropertyNotFound: 98312,
  InstanceNotFound: 98313,
  FileNotFound: 98314,
  NotSupported: 98315,
  TooManyBadLoginAttempts: 98318,
  LoginRequired: 98319,
} as const;

/** A failure of the web-service gateway. Its number is a `WSStatus`. */
export class KyteError extends CorvaneError {
  /** The status of the answer; `undefined` if there was no answer. */
  readonly status?: number;

  constructor(errorNumber: number, message: string, status?: number) {
    super(errorNumber, message);
    this.status = status;
  }

  /** Reads the error in an answer: {"errorId", "errorMessage"}. */
  static async parse(response: Response): Promise<KyteError> {
    const body: unknown = await response.json().catch(() => undefined);
    const { errorId, errorMessage } = Object(body);
    const isKnown = typeof errorId === "string" && Object.hasOwn(WSStatus, errorId);
    const fallback = response.status === 401 ? WSStatus.LoginRequired : WSStatus.Unknown;
    const number = isKnown ? WSStatus[errorId as keyof typeof WSStatus] : fallback;
    const message = typeof errorMessage === "string" ? errorMessage : `The gateway answered ${response.status}`;
    return new KyteError(number, message, response.status);
  }

  /** Whether the same request may succeed later. */
  static shouldRetry(error: unknown): boolean {
    return !(error instanceof KyteError) || error.status === undefined || error.status >= 500;
  }
}
