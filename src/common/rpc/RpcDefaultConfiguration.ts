import { RpcConfiguration } from "./RpcConfiguration.ts";
import { RpcDirectProtocol } from "./RpcDirectProtocol.ts";

/** What an interface gets when nothing else is assigned: calls are served in the same process. */
export class RpcDefaultConfiguration extends RpcConfiguration {
  readonly protocol = new RpcDirectProtocol(this);
}
