/*
 * Reads the whole value with a guarded query, then cuts out the requested stretch. A closed file,
 * a failing query, a value that isn't bytes and a range outside them each end in a response with
 * its own status or message instead of an exception.
 */
import type { DbBlobRequest } from "#common/query/DbRequest.ts";
import { type DbBlobResponse, DbResponseKind, DbResponseStatus } from "#common/query/DbResponse.ts";
import { QueryParamType } from "#common/query/QueryParamType.ts";
import { prepareQuery } from "#native/entosql/prepareQuery.ts";
import type { QueriedFile } from "#native/entosql/QueriedFile.ts";
import { queryQuota } from "./queryQuota.ts";

/** Reads a stretch of the bytes that an instance has in a property. */
export function readBlob(file: QueriedFile, request: DbBlobRequest): DbBlobResponse {
  const start = performance.now();
  const respond = (status: DbResponseStatus, rawBlobSize: number, rest: Partial<DbBlobResponse>): DbBlobResponse => {
    const time = performance.now() - start;
    const { timeLimit, memoryLimit: memLimit } = queryQuota;
    const memUsed = rest.data?.length ?? 0;
    const stats = { cpuTime: time, totalTime: time, memUsed, prepareTime: 0, timeLimit, memLimit };
    return { status, kind: DbResponseKind.BlobIO, stats, rawBlobSize, ...rest };
  };
  const fail = (status: DbResponseStatus, error: string) => respond(status, 0, { error });

  if (!file.isOpen) return respond(DbResponseStatus.NotOpen, 0, {});
  let value: unknown;
  try {
    value = readValue(file, request);
  } catch (error) {
    return fail(DbResponseStatus.Error_BlobIO_OpenFailed, error instanceof Error ? error.message : String(error));
  }
  // Also reached when no row has the id, as `readValue` then returns `undefined`.
  if (!(value instanceof Uint8Array)) {
    const { className, instanceId, accessString } = request;
    return fail(
      DbResponseStatus.Error_BlobIO_OpenFailed,
      `${className} ${instanceId} has no bytes in "${accessString}"`,
    );
  }
  const { offset = 0, count = 0 } = request.range ?? {};
  // Without a count of at least 1 the stretch goes to the end. Of 10 bytes, offset 4 with count 3
  // gives 4 to 7, and with count 0 gives 4 to 10; offset 8 with count 5 would end at 13 and fails.
  const end = count >= 1 ? offset + count : value.length;
  // Negated as a whole, so that NaN fails too. An offset equal to the length passes and gives no
  // bytes.
  if (!(offset >= 0 && offset <= end && end <= value.length)) {
    const range = `${offset} to ${end} of ${value.length} bytes`;
    return fail(DbResponseStatus.Error_BlobIO_OutOfRange, `There is no stretch from ${range}`);
  }
  // `subarray` is a view on the value's memory, not a copy; the size beside it is that of the
  // whole value.
  return respond(DbResponseStatus.Done, value.length, { data: value.subarray(offset, end) });
}

function readValue(file: QueriedFile, { className, accessString, instanceId }: DbBlobRequest): unknown {
  // Names alone: the query has to be what it says.
  if (!/^\w+([.:]\w+){1,2}$/.test(className) || !/^\w+(\.\w+)*$/.test(accessString))
    throw new Error(`"${accessString}" of "${className}" is no property`);
  // Parameters can stand for values only, so the names become part of the text and the id alone is
  // bound.
  const query = prepareQuery(file, `SELECT ${accessString} FROM ${className} WHERE EntoInstanceId=?`, {
    isGuarded: true,
  });
  const rows = query.open({ 1: { type: QueryParamType.Id, value: instanceId } });
  const row = rows.next();
  rows.return?.();
  return row.done ? undefined : query.createRowReader({}).read(row.value)[0];
}
