/** Statuses of the model library. Its errors have the range 0x10001 to 0x13fff to themselves. */
export const VarnixStatus = {
  Success: 0,
  AlreadyOpen: 0x10001,
  BadArg: 0x10002,
  BadModel: 0x10003,
  BadRequest: 0x10004,
  DuplicateName: 0x10005,
  FunctionNotFound: 0x10006,
  InvalidId: 0x10007,
  /** The operation succeeded and has nothing to answer. */
  NoContent: 0x10008,
  NoGeometry: 0x10009,
  NotFound: 0x1000a,
  SQLiteError: 0x1000b,
  ValidationFailed: 0x1000c,
  VersionTooNew: 0x1000d,
  VersionTooOld: 0x1000e,
  WrongClass: 0x1000f,
  WrongModel: 0x10010,
  /** A model file of another kind than the one asked for. */
  WrongVarnix: 0x10011,
  /** Also a member of `GeoServiceStatus`, with this same value. */
  NoGeoLocation: 0x10042,
} as const;
export type VarnixStatus = (typeof VarnixStatus)[keyof typeof VarnixStatus];
