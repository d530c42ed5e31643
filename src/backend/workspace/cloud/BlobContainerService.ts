/** Whom a container belongs to. It is deleted together with them. */
export interface ContainerScope {
  readonly daxelId: string;
  readonly varnixId?: string;
}

export interface ContainerMetadata {
  readonly label: string;
  readonly description?: string;
  /** What the container is for, such as "settings". */
  readonly containerType?: string;
}

/** Where a container is, as its service tells. */
export interface ContainerPlace {
  readonly baseUri: string;
  readonly containerId: string;
  readonly provider: string;
}

export interface RequestTokenProps {
  readonly containerId: string;
  readonly accessLevel: "read" | "write";
  /** Says who asks. */
  readonly userToken: string;
}

export interface ContainerToken {
  readonly token: string;
  readonly baseUri: string;
  readonly provider: string;
}

/** The service that makes containers and lets people into them. */
export interface BlobContainerService {
  /** Only administrators may make containers. */
  create(props: {
    readonly scope: ContainerScope;
    readonly metadata: ContainerMetadata;
    readonly userToken: string;
  }): Promise<ContainerPlace>;
  requestToken(props: RequestTokenProps): Promise<ContainerToken | undefined>;
  /** The containers of one type that belong to a project as a whole. */
  queryContainers(props: {
    readonly daxelId: string;
    readonly containerType: string;
    readonly userToken: string;
  }): Promise<readonly ContainerPlace[]>;
}

/** The service of this process. Set by the code that starts the process. */
export const BlobContainer: { service?: BlobContainerService } = {};
