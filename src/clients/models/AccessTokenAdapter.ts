import { DaxelError } from "#core/errors/DaxelError.ts";
import { VarnixsErrorCode } from "./VarnixsError.ts";

/** The two words of an access token, as in "Bearer abc". */
export interface Authorization {
  readonly scheme: string;
  readonly token: string;
}

/** Called for each request. */
export type AuthorizationCallback = () => Promise<Authorization>;

export const VarnixsErrorScope = "varnixs";

/** Turns access tokens into what the operations of the hub's client take. */
export const AccessTokenAdapter = {
  toAuthorization(accessToken: string): Authorization {
    const parts = accessToken.split(" ");
    if (parts.length === 2) return { scheme: parts[0], token: parts[1] };
    return DaxelError.throwError({
      daxelErrorId: { scope: VarnixsErrorScope, key: VarnixsErrorCode.InvalidVarnixsRequest },
      message: "Unsupported access token format",
    });
  },

  toAuthorizationCallback(accessToken: string | (() => Promise<string>)): AuthorizationCallback {
    return async () =>
      AccessTokenAdapter.toAuthorization(typeof accessToken === "string" ? accessToken : await accessToken());
  },
} as const;
