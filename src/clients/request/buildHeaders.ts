import { CorrelationIdHttpHeader } from "./CorvaneRequestError.ts";

export interface HeaderProps {
  /** With its type in front. */
  readonly accessToken?: string;
  readonly accept?: string;
  readonly contentType?: string;
  readonly correlationId?: string;
  /** These headers replace others of the same name. */
  readonly headers?: Readonly<Record<string, string>>;
}

/** Collects the headers of a request, each only when it is given. */
export function buildHeaders({
  accessToken,
  accept,
  contentType,
  correlationId,
  headers,
}: HeaderProps): Record<string, string> {
  return {
    ...(accessToken && { Authorization: accessToken }),
    ...(accept && { Accept: accept }),
    ...(contentType && { "Content-Type": contentType }),
    ...(correlationId && { [CorrelationIdHttpHeader]: correlationId }),
    ...headers,
  };
}

/** The media type of the services' answers, in one of their versions. */
export function getAcceptHeader(version: "v1" | "v2" | string): string {
  return `application/vnd.corvane.daxel-platform.${version}+json`;
}
