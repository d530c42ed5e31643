export const ArcGisOAuth2EndpointType = { Authorize: "authorize", Token: "token" } as const;
export type ArcGisOAuth2EndpointType = (typeof ArcGisOAuth2EndpointType)[keyof typeof ArcGisOAuth2EndpointType];

/** Where people sign in to an ArcGIS server. */
export class ArcGisOAuth2Endpoint {
  readonly isArcgisOnline: boolean;
  private readonly url: string;
  private readonly loginUrl: string;

  /** `loginUrl` is the address of the page, with all that it has to know. */
  constructor(url: string, loginUrl: string, isArcgisOnline: boolean) {
    this.url = url;
    this.loginUrl = loginUrl;
    this.isArcgisOnline = isArcgisOnline;
  }

  getUrl(): string {
    return this.url;
  }

  /** The page sends `stateData` back with its answer. What can't be written as JSON is left out. */
  getLoginUrl(stateData?: unknown): string {
    try {
      const state = JSON.stringify({ endpointOrigin: new URL(this.url).origin, customData: stateData });
      const url = new URL(this.loginUrl);
      url.searchParams.set("state", state);
      return url.href;
    } catch {
      return this.loginUrl;
    }
  }
}
