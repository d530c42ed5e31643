import { DbResult } from "#core/database/DbResult.ts";
import { ChangeSetStatus } from "./ChangeSetStatus.ts";
import { CorvaneError } from "./CorvaneError.ts";
import { GeoServiceStatus } from "./GeoServiceStatus.ts";
import { RpcInterfaceStatus } from "./RpcInterfaceStatus.ts";
import { VarnixHubStatus } from "./VarnixHubStatus.ts";
import { VarnixStatus } from "./VarnixStatus.ts";

/** Returns the category of the errors it knows, and `undefined` for others. */
export type StatusCategoryHandler = (error: unknown) => StatusCategory | undefined;

/** What an error means to the other end of an RPC call: a kind, and the HTTP status that carries it. */
export class StatusCategory {
  readonly name: string;
  /** The HTTP status of the response. */
  readonly code: number;

  constructor(name: string, code: number) {
    this.name = name;
    this.code = code;
  }

  /** Asked in the order of registration, before the error's own number decides. */
  static readonly handlers = new Set<StatusCategoryHandler>();

  static for(error: unknown): StatusCategory {
    for (const handler of StatusCategory.handlers) {
      const category = handler(error);
      if (category) return category;
    }
    const known = CorvaneError.isError(error) ? categories.get(error.errorNumber) : undefined;
    return known ?? new StatusCategory("UnknownError", 500);
  }
}

const categories = new Map<number, StatusCategory>();

function define(name: string, code: number, ...errorNumbers: number[]): void {
  const category = new StatusCategory(name, code);
  for (const errorNumber of errorNumbers) categories.set(errorNumber, category);
}

define("NoContent", 204, VarnixStatus.NoContent);
define(
  "BadRequest",
  400,
  VarnixStatus.BadArg,
  VarnixStatus.BadRequest,
  VarnixStatus.InvalidId,
  VarnixStatus.ValidationFailed,
  VarnixStatus.WrongClass,
  VarnixStatus.WrongModel,
  VarnixStatus.WrongVarnix,
  RpcInterfaceStatus.IncompatibleVersion,
);
define("NotFound", 404, VarnixStatus.NotFound, VarnixStatus.NoGeometry, VarnixStatus.NoGeoLocation);
define(
  "Conflict",
  409,
  VarnixStatus.AlreadyOpen,
  VarnixStatus.DuplicateName,
  VarnixHubStatus.LockOwnedByAnotherBriefcase,
  VarnixHubStatus.PullIsRequired,
  VarnixHubStatus.LockNotHeld,
  ChangeSetStatus.HasUncommittedChanges,
  ChangeSetStatus.HasLocalChanges,
  ChangeSetStatus.DownloadCancelled,
  DbResult.QO_SQLITE_CONSTRAINT_FOREIGNKEY,
  DbResult.QO_SQLITE_CONSTRAINT_UNIQUE,
);
define("OutOfRange", 422, GeoServiceStatus.OutOfUsefulRange, GeoServiceStatus.OutOfMathematicalDomain);
define("NotImplemented", 501, VarnixStatus.FunctionNotFound);
