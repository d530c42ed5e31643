import { toBase64 } from "#common/ipc/binaryJson.ts";

export interface Credentials {
  readonly user?: string | undefined;
  readonly password?: string | undefined;
}

/** With what a server asks for the user's account on the computer. */
export const ssoMethods: readonly string[] = ["NTLM", "Negotiate"];

/** Whether a server asks for one of these ways to authorize, such as "NTLM". */
export function headersIncludeAuthMethod(headers: Headers, methods: readonly string[]): boolean {
  const offered = headers
    .get("WWW-authenticate")
    ?.split(",")
    .map((part) => part.trim().toLowerCase());
  return methods.some((method) => offered?.includes(method.toLowerCase()));
}

/** Does nothing unless there are both, a user and a password. The password may be empty. */
export function setBasicAuthorization(headers: Headers, credentials: Credentials): void;
export function setBasicAuthorization(headers: Headers, user: string | undefined, password: string | undefined): void;
export function setBasicAuthorization(
  headers: Headers,
  first: Credentials | string | undefined,
  second?: string,
): void {
  const { user, password } = typeof first === "object" ? first : { user: first, password: second };
  if (user === undefined || password === undefined) return;
  headers.set("Authorization", `Basic ${toBase64(new TextEncoder().encode(`${user}:${password}`))}`);
}
