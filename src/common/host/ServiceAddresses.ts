/**
 * Where the cloud services are, and with what a person signs in there. Addresses end without a slash.
 * Access tokens are sent only to the origins of these addresses. The page asks most of them itself: they must let the origin
 * http://page.lumaro.localhost read their answers (CORS).
 */
export interface ServiceAddresses {
  /** The identity provider. */
  readonly issuer: string;
  readonly clientId: string;
  /** What is asked for at the sign-in, separated by blanks. */
  readonly scopes: string;
  /** To which the identity provider may send the browser back after the sign-in. */
  readonly redirectUris: readonly string[];
  /** Projects, rights and models. It has no path: `/daxels`, `/varnixs` and `/accesscontrol` follow it. */
  readonly api: string;
  /** The history, checkpoints and locks of shared models. */
  readonly hub: string;
  /** Databases that projects share. */
  readonly containers: string;
  /** Apps to install. */
  readonly marketplace: string;
  /** Settings of the product and its service keys. */
  readonly settings: string;
  /** Makes new projects. */
  readonly provisionApiUrl: string;
  /** Maps of projects' sites: their boundaries, pins and pictures. */
  readonly mapService: string;
  /** The coordinate systems that people chose for projects. */
  readonly crs: string;
  /** The Orrery service: terrain, and 3D tiles of the whole earth. */
  readonly orrery: string;
}

/** Where the services of this machine are. */
export function getLocalServiceAddresses(origin: string): ServiceAddresses {
  return {
    issuer: `${origin}/idp`,
    clientId: "lumaro-local",
    scopes: "openid profile email organization offline_access",
    redirectUris: ["http://127.0.0.1/signin-callback"],
    api: origin,
    hub: `${origin}/hub`,
    containers: `${origin}/containers`,
    marketplace: `${origin}/marketplace`,
    settings: `${origin}/settings`,
    provisionApiUrl: `${origin}/provisioning`,
    mapService: `${origin}/map`,
    crs: `${origin}/crs`,
    orrery: `${origin}/maps/terrain`,
  };
}
