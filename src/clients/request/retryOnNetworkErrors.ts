import { Logger } from "#core/logging/Logger.ts";
import { retryPausesMs } from "#core/time/getRetryPause.ts";

export const requestLogCategory = "DaxelLumaro.Request";

const networkErrors =
  /failed to fetch|fetch failed|load failed|network ?error|net::ERR_|socket hang up|other side closed|timeout|timed out|\bE(CONN|AI_AGAIN|NOTFOUND|TIMEDOUT|NETUNREACH|HOSTUNREACH|PIPE)|UND_ERR/i;
const certificateErrors = /certificate|\bCERT_|_CERT_|SELF_SIGNED|UNABLE_TO_(GET|VERIFY)|ERR_TLS/i;

/** Whether a request failed on its way: it may do better later. */
export function isNetworkError(error: unknown): boolean {
  return networkErrors.test(getErrorStrings(error));
}

/** Whether the other side isn't trusted: that stays so. */
export function isCertificateError(error: unknown): boolean {
  return certificateErrors.test(getErrorStrings(error));
}

/** Returns messages and codes of an error and its causes, at most three levels down. */
export function getErrorStrings(error: unknown, levels = 3): string {
  if (!error) return "";
  const { message, code, cause } = Object(error);
  const own = [message, code].filter((text) => typeof text === "string");
  if (cause && levels > 0) own.push(getErrorStrings(cause, levels - 1));
  return own.join(" ");
}

/** Runs a request again after each of the waits, as long as it fails on the network. Throws the last failure. */
export async function retryOnNetworkErrors<T>(
  requestFn: () => Promise<T>,
  contextName: string,
  retryDelaysMs: readonly number[] = retryPausesMs,
): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await requestFn();
    } catch (error) {
      const isNetwork = isNetworkError(error);
      const isCertificate = isCertificateError(error);
      Logger.logWarning(requestLogCategory, `${contextName} failed`, () => ({
        isNetworkError: isNetwork,
        isCertificateError: isCertificate,
        error: Object(error).message ?? String(error),
        ...(Logger.logExceptionCallstacks && { stack: Object(error).stack }),
        attempt,
      }));
      const delay = retryDelaysMs[attempt - 1];
      if (isCertificate || !isNetwork || delay === undefined) throw error;
      const message = `${contextName}: Retrying after network error in ${delay}ms`;
      Logger.logInfo(requestLogCategory, message, { attempt: attempt + 1 });
      await new Promise((resolve) => setTimeout(resolve, delay));
    }
  }
}
