import { RpcConfiguration } from "#common/rpc/RpcConfiguration.ts";
import { Guid } from "#core/ids/Guid.ts";

export interface SecurityOptions {
  /** Proves to a server on the web that a request comes from its own page. */
  readonly csrfProtection?: {
    readonly enabled: boolean;
    /** "XSRF-TOKEN" unless given. */
    readonly cookieName?: string;
    /** "X-XSRF-TOKEN" unless given. */
    readonly headerName?: string;
  };
}

export interface RequestContextSource {
  readonly applicationId: string;
  readonly applicationVersion: string;
  readonly sessionId: string;
  readonly security?: SecurityOptions;
  getAccessToken(): Promise<string>;
}

/** Sets where RPC requests get their app and the signed-in user from. */
export function setRpcRequestContext(source: RequestContextSource): void {
  RpcConfiguration.requestContext = {
    getId: () => Guid.createValue(),
    serialize: async ({ id, protocol }) => {
      const { applicationId, applicationVersion, sessionId } = source;
      // Renewing a token takes minutes where the network doesn't answer: calls that don't send one needn't wait for that.
      const isTokenSent = protocol.serializedClientRequestContextHeaderNames.authorization !== undefined;
      const csrfToken = findCsrfToken(source.security);
      return {
        id,
        applicationId,
        applicationVersion,
        sessionId,
        authorization: isTokenSent ? await source.getAccessToken() : "",
        ...(csrfToken && { csrfToken }),
      };
    },
  };
}

/** The header with the whole value of the cookie; `undefined` without such a cookie. */
function findCsrfToken(
  security: SecurityOptions | undefined,
): { readonly headerName: string; readonly headerValue: string } | undefined {
  const { enabled, cookieName = "XSRF-TOKEN", headerName = "X-XSRF-TOKEN" } = security?.csrfProtection ?? {};
  if (!enabled || typeof document === "undefined") return undefined;
  const entry = document.cookie.split("; ").find((cookie) => cookie.startsWith(`${cookieName}=`));
  return entry === undefined ? undefined : { headerName, headerValue: entry.slice(cookieName.length + 1) };
}
