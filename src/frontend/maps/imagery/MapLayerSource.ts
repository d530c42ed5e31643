import type { MapSubLayerProps } from "#common/display/MapSubLayerSettings.ts";

/** What came of checking an address that people want as a layer. */
export const MapLayerSourceStatus = {
  Valid: 0,
  /** The server refuses the user name and password. */
  InvalidCredentials: 1,
  InvalidFormat: 2,
  /** It serves tiles that don't fit the map. */
  InvalidTileTree: 3,
  InvalidUrl: 4,
  /** The server wants a user name and password. */
  RequireAuth: 5,
  /** The service is of a kind that the format doesn't show. */
  IncompatibleFormat: 6,
  /** The server sends the request to one that may not get the credentials. */
  UntrustedOrigin: 7,
} as const;
export type MapLayerSourceStatus = (typeof MapLayerSourceStatus)[keyof typeof MapLayerSourceStatus];

export interface MapLayerSourceValidation {
  readonly status: MapLayerSourceStatus;
  /** What people can choose from. */
  readonly subLayers?: readonly MapSubLayerProps[];
}

export interface MapLayerSourceProps {
  readonly name?: string;
  readonly url?: string | undefined;
  readonly formatId?: string;
  readonly baseMap?: boolean;
  readonly userName?: string | undefined;
  readonly password?: string | undefined;
}

/** A map service that a layer can be made of. */
export class MapLayerSource {
  readonly name: string;
  readonly url: string;
  readonly formatId: string;
  /** Whether it is meant to lie below all others. */
  readonly baseMap: boolean;
  userName?: string;
  password?: string;

  private constructor(props: MapLayerSourceProps & { readonly name: string; url: string; formatId: string }) {
    this.name = props.name;
    this.url = props.url;
    this.formatId = props.formatId;
    this.baseMap = props.baseMap === true;
    if (props.userName !== undefined) this.userName = props.userName;
    if (props.password !== undefined) this.password = props.password;
  }

  /** `undefined` without a name, an address and a format. The name may be empty. */
  static fromJSON(props: MapLayerSourceProps): MapLayerSource | undefined {
    const { name, url, formatId } = props;
    return typeof name === "string" && url && formatId
      ? new MapLayerSource({ ...props, name, url, formatId })
      : undefined;
  }

  /** Leaves out user name and password. */
  toJSON(): MapLayerSourceProps {
    const { name, url, formatId, baseMap } = this;
    return { name, url, formatId, ...(baseMap && { baseMap }) };
  }
}
