/** An interface that a peer serves. */
export interface RpcInterfaceEndpoint {
  readonly interfaceName: string;
  readonly interfaceVersion: string;
  /** Whether it serves the interface of that name that is registered here. */
  compatible?: boolean;
}

/** Asks one peer about itself. */
export class RpcControlChannel {
  static readonly channels: RpcControlChannel[] = [];

  /** The interfaces that the peer serves. */
  readonly describeEndpoints: () => Promise<RpcInterfaceEndpoint[]>;

  constructor(describeEndpoints: () => Promise<RpcInterfaceEndpoint[]>) {
    this.describeEndpoints = describeEndpoints;
  }
}
