import { VarnixsErrorCode, VarnixsErrorImpl } from "#clients/models/VarnixsError.ts";
import { CorvaneRequestError } from "#clients/request/CorvaneRequestError.ts";
import { isNetworkError } from "#clients/request/retryOnNetworkErrors.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { nameFailedApp } from "#common/host/nameFailedApp.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { isPassing } from "#core/time/getRetryPause.ts";
import { text } from "#product/texts.ts";

/** Logs an error, and returns what people should read of it. */
export function reportFailure(error: unknown): string {
  Logger.logError(LogCategory.Frontend, error);
  return describeFailure(error);
}

/** Returns what happened, without the name of the error. It begins with the id of the app that has failed, if one has. */
export function describeFailure(error: unknown): string {
  if (isDiskFull(error)) return text("diskFull");
  if (CorvaneError.isError(error, VarnixHubStatus.NoAnswer) || isUnanswered(error)) return text("noAnswer");
  if (CorvaneError.isError(error, DbResult.QO_SQLITE_READONLY)) return text("fileReadonly");
  if (CorvaneError.isError(error, VarnixStatus.VersionTooNew)) return text("fileTooNew");
  if (CorvaneError.isError(error, DbResult.QO_SQLITE_READONLY_DBMOVED)) return text("fileMoved");
  if (CorvaneError.isError(error, ChangeSetStatus.HasUncommittedChanges)) {
    const app = "app" in error && error.app ? `${error.app}: ` : "";
    return app + text("appIsChanging");
  }
  const message = (error instanceof Error && error.message) || CorvaneError.getErrorMessage(error);
  // As the database says it, whatever number the failure has.
  if (message.includes("database disk image is malformed")) return text("fileDamaged");
  if (message.includes("unable to open database file")) return text("fileClosed");
  return nameFailedApp(error, message);
}

/** Whether a request of this page got no answer, or none in the words of a service. */
export function isUnanswered(error: unknown): boolean {
  if (error instanceof VarnixsErrorImpl)
    return error.originalError
      ? isUnanswered(error.originalError)
      : error.code === VarnixsErrorCode.Unrecognized && isPassing(Number(error.statusCode));
  if (error instanceof CorvaneRequestError) return !error.errorBody && isPassing(Number(error.status));
  return (error instanceof TypeError || error instanceof DOMException) && isNetworkError(error);
}

function isDiskFull(error: unknown): boolean {
  return CorvaneError.isError(error, DbResult.QO_SQLITE_FULL) || Object(error).code === "ENOSPC";
}
